#include "atlas.h"

#include "builder.h"
#include "core/files.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <fmt/format.h>
#include <optional>

namespace vq::art
{

using nlohmann::json;

namespace
{

constexpr int largestPage = 2048;
constexpr int border = 1; // pixels around each picture that repeat its edge, so that neighbours don't bleed in
constexpr int laying = 8; // raised when pictures are laid in another way, so that no atlas stays as it was

// The pixels that a picture takes with its border. They are even: the game also draws from the page at half its size,
// and no pixel of that may belong to two pictures.
constexpr int roomFor(int length)
{
    return (length + 2 * border + 1) / 2 * 2;
}

// Drivers tell textures apart whose sides are powers of two, and a call draws only from several of one kind. So no page
// has such a side, unless a picture fills it.
int sideOf(int used)
{
    return std::has_single_bit(static_cast<unsigned>(used)) && used < largestPage ? used + 2 : used;
}

struct Box {
    int x = 0, y = 0, w = 0, h = 0;
    bool operator==(const Box&) const = default;
};

struct Placed {
    Surface surface{nullptr, cairo_surface_destroy};
    Box trimmed;             // what is left of the picture without its empty edges
    std::optional<Box> spot; // where that lies on the page
    bool stretches = false;
};

uint32_t* row(cairo_surface_t* surface, int y)
{
    return reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(surface) +
                                       static_cast<ptrdiff_t>(y) * cairo_image_surface_get_stride(surface));
}

Box whole(cairo_surface_t* surface)
{
    return {0, 0, cairo_image_surface_get_width(surface), cairo_image_surface_get_height(surface)};
}

// The part of a picture that isn't empty, and one empty pixel around it for a smooth edge.
Box withoutEmptyEdges(cairo_surface_t* surface)
{
    int width = cairo_image_surface_get_width(surface), height = cairo_image_surface_get_height(surface);
    int left = width, top = height, right = 0, bottom = 0;
    for (int y = 0; y < height; ++y) {
        const uint32_t* pixels = row(surface, y);
        for (int x = 0; x < width; ++x)
            if (pixels[x] >> 24) {
                left = std::min(left, x), right = std::max(right, x + 1);
                top = std::min(top, y), bottom = y + 1;
            }
    }
    if (right <= left)
        return {0, 0, 1, 1};
    left = std::max(0, left - 1), top = std::max(0, top - 1);
    return {left, top, std::min(width, right + 1) - left, std::min(height, bottom + 1) - top};
}

// How far down a page is covered already, in steps from left to right.
class Skyline
{
public:
    explicit Skyline(int width) : steps_{{0, 0, width}} {}

    // The highest spot where a picture of this size has room on a page of this height.
    std::optional<Box> place(int w, int h, int height)
    {
        std::optional<Box> best;
        size_t first = 0;
        for (size_t i = 0; i < steps_.size(); ++i)
            if (const Box spot{steps_[i].left, depthBelow(i, w), w, h};
                spot.y + h <= height && (!best || spot.y < best->y))
                best = spot, first = i;
        if (best)
            cover(first, *best);
        return best;
    }

private:
    struct Step {
        int left, depth, width;
        int right() const { return left + width; }
    };

    // What so wide a picture has above it when it begins with this step.
    int depthBelow(size_t step, int width) const
    {
        const int right = steps_[step].left + width;
        if (right > steps_.back().right())
            return largestPage;
        int depth = 0;
        for (; step < steps_.size() && steps_[step].left < right; ++step)
            depth = std::max(depth, steps_[step].depth);
        return depth;
    }

    void cover(size_t first, const Box& spot)
    {
        const int right = spot.x + spot.w;
        size_t next = first;
        while (next < steps_.size() && steps_[next].right() <= right)
            ++next;
        if (next < steps_.size() && steps_[next].left < right)
            steps_[next] = {right, steps_[next].depth, steps_[next].right() - right};
        const auto at = steps_.erase(steps_.begin() + ptrdiff_t(first), steps_.begin() + ptrdiff_t(next));
        steps_.insert(at, {spot.x, spot.y + spot.h, spot.w});
    }

    std::vector<Step> steps_;
};

using Pile = std::vector<Placed*>;

// Places what fits on a page of this width and height, in the order given: best the highest first. Returns how many are
// placed.
size_t fillPage(const Pile& pictures, int width, int height)
{
    Skyline covered(width);
    size_t count = 0;
    for (Placed* picture : pictures) {
        const auto room = covered.place(roomFor(picture->trimmed.w), roomFor(picture->trimmed.h), height);
        picture->spot.reset();
        if (room)
            picture->spot = {room->x + border, room->y + border, picture->trimmed.w, picture->trimmed.h}, ++count;
    }
    return count;
}

// The size of page that is used when all spots are.
Box usedBy(const Pile& pictures)
{
    Box used;
    for (const Placed* picture : pictures)
        if (const auto& spot = picture->spot) {
            used.w = std::max(used.w, spot->x - border + roomFor(spot->w));
            used.h = std::max(used.h, spot->y - border + roomFor(spot->h));
        }
    used.w = sideOf(used.w), used.h = sideOf(used.h);
    return used;
}

// Places all on the smallest page that holds them, or what fits on the largest one.
void fillSmallestPage(const Pile& pictures)
{
    constexpr int stride = 16;
    const bool isFilled = std::any_of(pictures.begin(), pictures.end(), [](const Placed* picture) {
        return std::max(roomFor(picture->trimmed.w), roomFor(picture->trimmed.h)) == largestPage;
    });
    const int largest = isFilled ? largestPage : largestPage - 2;
    int best = largest, least = largest * largest + 1;
    for (int width = stride; width <= largest; width += stride)
        if (fillPage(pictures, width, std::min(largest, least / width)) == pictures.size())
            if (const Box used = usedBy(pictures); used.w * used.h < least)
                best = width, least = used.w * used.h;
    fillPage(pictures, best, largest);
}

void copyOnto(cairo_surface_t* page, const Placed& picture)
{
    const Box &from = picture.trimmed, &to = *picture.spot;
    for (int y = -border; y < roomFor(to.h) - border; ++y) {
        const uint32_t* source = row(picture.surface.get(), from.y + std::clamp(y, 0, from.h - 1)) + from.x;
        uint32_t* target = row(page, to.y + y) + to.x;
        std::memcpy(target, source, static_cast<size_t>(from.w) * 4);
        std::fill(target - border, target, source[0]);
        std::fill(target + to.w, target + roomFor(to.w) - border, source[from.w - 1]);
    }
}

json list(const Box& box)
{
    return {box.x, box.y, box.w, box.h};
}

// Packing takes longer than all the rest of laying, so each page is packed once for all checkouts.
std::string fileOf(cairo_surface_t* page, Packing packing, const std::filesystem::path& cache)
{
    const Box all = whole(page);
    const std::string_view pixels(reinterpret_cast<const char*>(row(page, 0)), static_cast<size_t>(all.w * all.h) * 4);
    const auto kept = cache / "pages" / fmt::format("{}-{}-{}-{}", sha256(pixels), all.w, int(packing), laying);
    if (!isKept(kept))
        keepFile(kept, packed(page, packing));
    return readFile(kept);
}

Pile highestFirst(Pile pile)
{
    std::stable_sort(pile.begin(), pile.end(), [](auto* a, auto* b) { return a->trimmed.h > b->trimmed.h; });
    return pile;
}

// Cuts the pictures, in their order, into piles that each fill a page of this side.
std::vector<Pile> inPiles(const Pile& all, int side)
{
    std::vector<Pile> piles(1);
    for (Placed* picture : all) {
        piles.back().push_back(picture);
        if (Pile tried = highestFirst(piles.back()); tried.size() > 1 && fillPage(tried, side, side) < tried.size()) {
            piles.back().pop_back();
            piles.push_back({picture});
        }
    }
    return piles;
}

// Adds pages to those of a name: NAME, NAME-2, ... Each is as small as its pictures allow.
void layPages(const std::string& name, Pile left, Pages pages, const std::filesystem::path& cache,
              const std::filesystem::path& out, json& atlases, std::map<const Placed*, std::string>& pageOf)
{
    for (size_t number = atlases.size() + 1; !left.empty(); ++number) {
        fillSmallestPage(left);
        if (std::none_of(left.begin(), left.end(), [](auto* p) { return p->spot.has_value(); }))
            throw Error(fmt::format("{}: a picture is larger than a page", name));

        std::string page = number == 1 ? name : fmt::format("{}-{}", name, number);
        const Box used = usedBy(left);
        Surface surface = newSurface(used.w, used.h);
        std::vector<Placed*> rest;
        bool stretches = false;
        for (Placed* picture : left) {
            if (!picture->spot) {
                rest.push_back(picture);
                continue;
            }
            copyOnto(surface.get(), *picture);
            pageOf[picture] = page;
            stretches |= picture->stretches;
        }
        cairo_surface_mark_dirty(surface.get());
        const Packing packing = pages.dense && !stretches ? Packing::dense : Packing::ready;
        std::string file = fmt::format("atlas/{}.{}", page, packing == Packing::dense ? "webp" : "zst");
        keepFile(out / file, fileOf(surface.get(), packing, cache));
        atlases[page] = {{"file", file}, {"size", {used.w, used.h}}};
        if (pages.large)
            atlases[page]["large"] = true;
        left = std::move(rest);
    }
}

}

json layAtlas(const std::string& name, const std::vector<const Picture*>& pictures, const std::filesystem::path& cache,
              const std::filesystem::path& out, Pages pages)
{
    // What the atlas is made of. While it stays the same, so does the atlas. Each pack has a record of its own.
    json made = json::array({laying, pages.side, pages.large, pages.dense});
    for (const Picture* picture : pictures)
        made.push_back({picture->name, picture->digest, picture->slice.value_or(std::array<double, 4>{})});
    std::filesystem::path record = cache / "atlases" / sha256(std::filesystem::absolute(out / name).string());
    if (isKept(record)) {
        json last = json::parse(readFile(record), nullptr, false);
        auto isThere = [&](const json& atlas) { return std::filesystem::exists(out / atlas["file"]); };
        if (last.is_object() && last["made"] == made &&
            std::all_of(last["atlases"].begin(), last["atlases"].end(), isThere))
            return last;
    }

    // Pictures that look the same share their place: an animation that holds a pose costs nothing.
    std::map<std::string, Placed> places;
    Pile all;
    for (const Picture* picture : pictures) {
        Placed& place = places[picture->digest];
        if (!place.surface) {
            all.push_back(&place);
            place.surface = readPicture(paintedFile(*picture, cache));
            place.trimmed = withoutEmptyEdges(place.surface.get());
        }
        if (picture->slice)
            place.trimmed = whole(place.surface.get()), place.stretches = true;
    }
    std::map<const Placed*, std::string> pageOf;
    json result = {{"made", made}, {"atlases", json::object()}, {"pictures", json::object()}};
    for (const Pile& pile : pages.side > 0 ? inPiles(all, pages.side) : std::vector<Pile>{all})
        layPages(name, highestFirst(pile), pages, cache, out, result["atlases"], pageOf);

    for (const Picture* picture : pictures) {
        const Placed& place = places[picture->digest];
        json entry = {
            {"atlas", pageOf[&place]}, {"frame", list(*place.spot)}, {"size", {picture->size.w, picture->size.h}}};
        if (place.trimmed != whole(place.surface.get()))
            entry["trim"] = {place.trimmed.x, place.trimmed.y};
        if (double scale = pixelsPerUnit(*picture); scale != 2)
            entry["scale"] = scale;
        if (picture->slice)
            entry["slice"] = *picture->slice;
        result["pictures"][picture->name] = entry;
    }
    keepFile(record, result.dump());
    return result;
}

}
