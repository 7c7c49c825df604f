/*
 * Finds pictures, animations and figures by name and keeps the textures of their atlases near a
 * memory budget. reload() reads the catalogues into entries that point at atlases; get(), frames()
 * and puppet() look names up and load an atlas when it is first needed. Loading goes through
 * begin(), unpack() and finish(): unpacking may happen on a worker, and finish() makes the
 * texture. preload() and loadAhead() do this in the background, and whoever needs an atlas
 * meanwhile shares the unpacking under way. Textures are counted by their shared pointers, so what
 * only its atlas still holds may go when room is needed.
 */
#include "scene/pictures.h"

#include "core/log.h"
#include "core/record.h"
#include "scene/puppet.h"

#include <charconv>

namespace vq
{

namespace
{

Pictures* currentPictures = nullptr;

constexpr const char* fallback = "default";
constexpr std::size_t mostBytes = 100 << 20;        // above it, pictures that closed windows have left go
constexpr std::size_t mostAhead = 92 << 20;         // so that a window still finds room
constexpr std::size_t mostInWindow = 24 << 20;      // what most windows need to unpack their pictures and show them
constexpr std::size_t mostWhileLoading = 110 << 20; // with what is being unpacked
constexpr int largestAtlas = 2048;                  // pixels a side: what every phone can draw from
constexpr int mostFrames = 10000;

// What is too much for one page of the atlas "ui" stands on "ui-2", "ui-3", ...; its name means them all.
bool means(std::string_view name, std::string_view page)
{
    if (name.ends_with('*'))
        return page.starts_with(name.substr(0, name.size() - 1));
    return page == name || page.substr(0, page.rfind('-')) == name;
}

// The catalogue that the art builder writes beside the atlases.
struct AtlasRow {
    std::string file;
    std::array<std::size_t, 2> size{};
    bool large = false; // its pictures are never drawn small
    // Four bytes a pixel, and a fifth for the copy of half the width and height that decode() adds
    // unless the atlas is large: 1024 by 1024 pixels take 5 MiB, or 4 without it.
    std::size_t bytes() const { return size[0] * size[1] * (large ? 4 : 5); }
    static void fields(auto& f)
    {
        f("file", &AtlasRow::file, needed);
        f("size", &AtlasRow::size);
        f("large", &AtlasRow::large);
    }
};
struct PictureRow {
    std::string atlas;
    std::array<float, 4> frame{};
    std::array<float, 2> size{};
    std::array<float, 2> trim{};
    std::array<float, 4> slice{};
    float scale = 2; // pixels a design unit: pictures are painted for screens twice as fine as the design
    static void fields(auto& f)
    {
        f("atlas", &PictureRow::atlas, needed);
        f("frame", &PictureRow::frame, needed);
        f("size", &PictureRow::size, needed);
        f("trim", &PictureRow::trim);
        f("slice", &PictureRow::slice);
        f("scale", &PictureRow::scale);
    }
};
// An animation's pictures, each shown for `hold` frames: its atlas, its place there (x, y, width, height) and its trim.
struct AnimationRow {
    int frames = 0;
    int hold = 1;
    std::vector<std::string> atlases;
    std::array<float, 2> size{};
    float scale = PictureRow().scale;
    std::vector<std::array<float, 7>> boxes;
    static void fields(auto& f)
    {
        f("frames", &AnimationRow::frames, needed);
        f("hold", &AnimationRow::hold);
        f("atlases", &AnimationRow::atlases);
        f("size", &AnimationRow::size);
        f("scale", &AnimationRow::scale);
        f("boxes", &AnimationRow::boxes);
    }
};
struct Catalogue {
    std::map<std::string, AtlasRow> atlases;
    std::map<std::string, PictureRow> pictures;
    std::map<std::string, std::vector<std::string>> puppets; // and their atlases
    static void fields(auto& f)
    {
        f("atlases", &Catalogue::atlases, needed);
        f("pictures", &Catalogue::pictures, needed);
        f("puppets", &Catalogue::puppets);
    }
};

}

Pictures::Pictures(const Packs& packs, Workers& workers) : packs_(packs), workers_(workers)
{
    currentPictures = this;
    reload();
}

Pictures::~Pictures()
{
    currentPictures = nullptr;
}

Pictures& Pictures::current()
{
    require(currentPictures != nullptr, "there are no pictures without a device");
    return *currentPictures;
}

void Pictures::reload()
{
    auto catalogue = packs_.load("pictures.json", [](const std::string& text) {
        auto read = readRecord<Catalogue>(Value::parse(text), "pictures.json");
        for (const auto& [name, row] : read.pictures)
            if (!read.atlases.contains(row.atlas) || row.scale <= 0)
                throw DataError(fmt::format("pictures.json: {} has no good place in an atlas {}", name, row.atlas));
        return read;
    });
    // What was known before stays, so without a new catalogue the old entries still work.
    if (!catalogue) {
        printError("there is no catalogue of pictures");
        return;
    }
    // A node that still shows an old picture keeps its atlas in memory.
    for (const auto& [name, row] : catalogue->atlases)
        atlases_[name] = {row.file, row.large, row.bytes(), packs_.has(row.file)};
    missing_.clear();
    // Frame and trim are in pixels, the size in design units, and the trim counts from the top
    // while the result counts from the bottom. With a scale of 2, a size of 50 by 40, a frame of
    // 80 by 60 pixels and a trim of 10 and 6, the picture is 40 by 30 and stands at x = 5, y = 40
    // - 3 - 30 = 7.
    const auto entry = [this](const PictureRow& row) {
        const float width = row.frame[2] / row.scale, height = row.frame[3] / row.scale;
        const Size size{row.size[0], row.size[1]};
        const Rect frame{row.trim[0] / row.scale, size.height - row.trim[1] / row.scale - height, width, height};
        const Insets slice{row.slice[0], row.slice[1], row.slice[2], row.slice[3]};
        // Entries point into atlases_, so an atlas must stay at its address as long as they are
        // there. The texture is filled in by get().
        return Entry{&atlases_[row.atlas], row.frame, Picture{nullptr, {}, size, frame, slice}};
    };
    entries_.clear();
    for (const auto& [name, row] : catalogue->pictures)
        entries_[name] = entry(row);
    puppets_.clear();
    for (const auto& [name, atlases] : catalogue->puppets)
        puppets_[name].atlases = atlases;

    auto animations = packs_.load("animations.json", [&](const std::string& text) {
        auto read = readRecord<std::map<std::string, AnimationRow>>(Value::parse(text), "animations.json");
        for (const auto& [name, row] : read) {
            // find() divides by `hold`, and the first number of a box is an index into the row's
            // own list of atlases.
            bool good = row.hold > 0 && row.frames <= mostFrames && row.scale > 0;
            for (const auto& box : row.boxes)
                good = good && box[0] >= 0 && box[0] < static_cast<float>(row.atlases.size());
            for (const std::string& atlas : row.atlases)
                good = good && catalogue->atlases.contains(atlas);
            if (!good)
                throw DataError(fmt::format("animations.json: {} has frames that stand nowhere", name));
        }
        return read;
    });
    animations_.clear();
    if (animations)
        for (const auto& [name, row] : *animations) {
            Animation& animation = animations_[name] = {row.frames, row.hold, {}, nullptr};
            for (const auto& [atlas, x, y, width, height, left, top] : row.boxes)
                animation.boxes.push_back(entry({.atlas = row.atlases[static_cast<std::size_t>(atlas)],
                                                 .frame = {x, y, width, height},
                                                 .size = row.size,
                                                 .trim = {left, top},
                                                 .scale = row.scale}));
        }
}

void Pictures::lookAgain()
{
    for (auto& [name, atlas] : atlases_)
        atlas.isHere = packs_.has(atlas.file);
    // Only names that can be found now are forgotten, which needs isHere brought up to date above.
    // The others stay reported and aren't printed again.
    std::erase_if(missing_,
                  [this](const std::string& name) { return has(name) || hasFrames(name) || hasPuppet(name); });
}

std::string_view Pictures::bare(std::string_view name)
{
    // "ui/button.png" becomes "button". Without a slash rfind() gives npos, and adding 1 makes it
    // 0, so nothing is cut; without a dot the rest of the name stays whole.
    name.remove_prefix(std::min(name.size(), name.rfind('/') + 1));
    return name.substr(0, name.rfind('.'));
}

const Pictures::Entry* Pictures::find(std::string_view name) const
{
    name = bare(name);
    if (auto found = entries_.find(name); found != entries_.end())
        return found->second.atlas->isHere ? &found->second : nullptr;
    // "city_bird_3" is the third frame of an animation.
    const std::size_t cut = std::min(name.rfind('_'), name.size());
    const auto animation = animations_.find(name.substr(0, cut));
    std::size_t number = 0;
    // Without an underscore the range is empty, and without digits nothing is written: `number`
    // stays 0, which no frame has, as they count from 1.
    std::from_chars(name.data() + std::min(cut + 1, name.size()), name.data() + name.size(), number);
    if (animation == animations_.end() || number == 0)
        return nullptr;
    // With a hold of 2, frames 3 and 4 both give (3 - 1) / 2 = (4 - 1) / 2 = 1, the second box.
    const std::size_t box = (number - 1) / static_cast<std::size_t>(animation->second.hold);
    const auto& boxes = animation->second.boxes;
    return box < boxes.size() && boxes[box].atlas->isHere ? &boxes[box] : nullptr;
}

const Pictures::Animation* Pictures::findFrames(std::string_view name) const
{
    const auto found = animations_.find(name);
    const auto isHere = [](const Entry& box) { return box.atlas->isHere; };
    return found != animations_.end() && std::ranges::all_of(found->second.boxes, isHere) ? &found->second : nullptr;
}

bool Pictures::hasPuppet(std::string_view name) const
{
    const auto found = puppets_.find(name);
    return found != puppets_.end() && std::ranges::all_of(found->second.atlases, [this](const std::string& page) {
               const auto atlas = atlases_.find(page);
               return atlas != atlases_.end() && atlas->second.isHere;
           });
}

Picture Pictures::get(std::string_view name)
{
    const Entry* entry = find(name);
    if (entry && load(*entry->atlas)) {
        if (usage_)
            usage_->flagRes(bare(name), entry->atlas->file);
        Picture picture = entry->picture;
        // The copy shares the texture, and as long as somebody keeps it, unused() passes the atlas
        // over.
        picture.texture = entry->atlas->texture;
        const auto& [x, y, width, height] = entry->frame;
        picture.area = TextureArea::of(*picture.texture, x, y, x + width, y + height);
        return picture;
    }
    // emplace() tells whether the name is new, so it is printed once until reload() or lookAgain()
    // forgets it.
    if (missing_.emplace(name).second)
        printError("there is no picture {}", name);
    if (name != fallback)
        return get(fallback);
    // Without any picture at all the game still runs: its pictures are invisible.
    static const std::uint8_t clear[4] = {};
    return {std::make_shared<Texture>(1, 1, clear), {}, {40, 40}, {0, 0, 40, 40}, {}};
}

Pictures::Frames Pictures::frames(std::string_view name)
{
    if (!findFrames(name)) {
        if (missing_.emplace(name).second)
            printError("can not find animation id = {}", name);
        static const auto none = std::make_shared<const std::vector<Picture>>();
        return none;
    }
    Animation& animation = animations_.find(name)->second;
    // The list is built on first use and shared from then on. Six frames with a hold of 2 come
    // from three boxes, each twice in a row. The pictures in it hold their textures, so the
    // atlases stay until unused() drops the list.
    if (!animation.frames) {
        std::vector<Picture> frames;
        for (int i = 1; i <= animation.count; ++i)
            if (const std::string frame = fmt::format("{}_{}", name, i);
                check(has(frame), "there is no frame " + frame))
                frames.push_back(get(frame));
        animation.frames = std::make_shared<const std::vector<Picture>>(std::move(frames));
    }
    return animation.frames;
}

std::shared_ptr<const Puppet> Pictures::puppet(std::string_view name)
{
    const auto textureOf = [this](const std::string& page) {
        const auto atlas = atlases_.find(page);
        if (atlas == atlases_.end() || !load(atlas->second))
            throw DataError(fmt::format("a puppet without its atlas {}", page));
        return atlas->second.texture;
    };
    // A figure that failed once stands in missing_ and isn't read again until its name is
    // forgotten there.
    if (const auto found = puppets_.find(name); hasPuppet(name) && !missing_.contains(name)) {
        std::shared_ptr<const Puppet>& puppet = found->second.puppet;
        if (!puppet)
            puppet = packs_
                         .load(fmt::format("puppets/{}.json", name),
                               [&](const std::string& text) {
                                   return std::make_shared<const Puppet>(Puppet::read(text, textureOf));
                               })
                         .value_or(nullptr);
        if (puppet)
            return puppet;
    } else if (found != puppets_.end() && !hasPuppet(name)) {
        return nullptr; // its pack is still to come
    }
    if (missing_.emplace(name).second)
        printError("there is no figure {}", name);
    return nullptr;
}

Image Pictures::decode(const Unpacking& atlas) const
{
    auto image = packs_.load(atlas.file, [this](const std::string& bytes) {
        return unseen_ ? measureImage(bytes, largestAtlas) : readForeignImage(bytes, largestAtlas, workers_);
    });
    if (!image)
        throw DataError(fmt::format("the atlas {} can't be read", atlas.file));
    if (!atlas.isShownLarge)
        addHalf(*image);
    return *std::move(image);
}

bool Pictures::load(Atlas& atlas)
{
    atlas.awaited = false;
    // A higher number means asked for later; makeRoom() goes by it. It is counted even if the
    // texture is there already, as that is a use, too.
    atlas.asked = ++asked_;
    if (atlas.texture || atlas.broken)
        return !atlas.broken;
    makeRoom(atlas.bytes);
    // If a preload is at it, this is the same unpacking: unpack() waits for it or does it here at
    // once, and after finish() the preload no longer touches the atlas.
    const auto unpacking = begin(atlas);
    unpack(*unpacking);
    finish(atlas, *unpacking);
    keepMemoryWarm();
    return !atlas.broken;
}

void Pictures::expect(std::span<const std::string> names)
{
    std::vector<Atlas*> atlases;
    std::size_t more = 0;
    for (const std::string& name : names)
        if (const Entry* const entry = find(name);
            entry && !entry->atlas->texture && !entry->atlas->broken && !std::ranges::count(atlases, entry->atlas)) {
            atlases.push_back(entry->atlas);
            more += entry->atlas->bytes;
        }
    if (atlases.size() < 2)
        return;
    makeRoom(more);
    std::vector<std::shared_ptr<Unpacking>> unpackings;
    for (Atlas* const atlas : atlases)
        unpackings.push_back(begin(*atlas));
    // Only the unpacking is spread over threads; the textures are made below, one after another on
    // the calling thread.
    workers_.together(atlases.size(), [&](std::size_t i) { unpack(*unpackings[i]); });
    for (std::size_t i = 0; i < atlases.size(); ++i) {
        atlases[i]->asked = ++asked_;
        finish(*atlases[i], *unpackings[i]);
    }
    keepMemoryWarm();
}

std::shared_ptr<Pictures::Unpacking> Pictures::begin(Atlas& atlas)
{
    // The atlas holds the unpacking weakly: it lives as long as somebody works on it, and if it
    // was given up, a new one begins.
    auto unpacking = atlas.unpacking.lock();
    if (!unpacking)
        atlas.unpacking = unpacking = std::make_shared<Unpacking>(atlas.file, atlas.isShownLarge);
    return unpacking;
}

void Pictures::unpack(Unpacking& unpacking) const
{
    // Who comes second waits here until the first is through and then finds the image. guard()
    // keeps an exception from leaving call_once, which would otherwise let the next caller try
    // again.
    std::call_once(unpacking.once, [&] { guard("picture", [&] { unpacking.image = decode(unpacking); }); });
}

void Pictures::finish(Atlas& atlas, Unpacking& unpacked)
{
    // From here on a preload that still holds this unpacking sees that the atlas has moved on and
    // leaves it alone.
    atlas.unpacking.reset();
    atlas.broken = !unpacked.image;
    // The exchange takes the pixels out of the shared unpacking, so they don't stay in memory with
    // it, whoever still holds it.
    if (unpacked.image)
        atlas.texture = upload(*std::exchange(unpacked.image, std::nullopt));
}

// A group of atlases on its way. Those that still wait stand from the smallest to the largest.
struct Pictures::Preload {
    std::vector<Atlas*> waiting;
    std::size_t unpacking = 0; // bytes that those under way will take
    int done = 0;
    int total = 0;
    Progress progress;
    bool isAhead = false;
};

std::vector<Pictures::Atlas*> Pictures::atlasesOf(const std::vector<std::string>& names)
{
    std::set<Atlas*> wanted;
    for (const std::string& name : names) {
        // A pattern that matches nothing is not reported, nor is a name whose atlas isn't here
        // yet; find() is asked only when no page or figure has matched.
        bool known = name.ends_with('*');
        const auto puppet = puppets_.find(name);
        for (auto& [page, atlas] : atlases_)
            if (!atlas.isHere)
                known = known || means(bare(name), page);
            else if (means(bare(name), page) ||
                     (puppet != puppets_.end() && std::ranges::count(puppet->second.atlases, page) > 0)) {
                wanted.insert(&atlas);
                known = true;
            }
        if (known)
            continue;
        if (const Entry* entry = find(name))
            wanted.insert(entry->atlas);
        else
            printError("{} not exist!!!", name);
    }
    std::vector<Atlas*> atlases(wanted.begin(), wanted.end());
    std::ranges::stable_sort(atlases, {}, &Atlas::bytes);
    return atlases;
}

void Pictures::preload(Owner& owner, const std::vector<std::string>& names, Progress progress)
{
    const auto preload = std::make_shared<Preload>();
    preload->waiting = atlasesOf(names);
    std::erase_if(preload->waiting, [](const Atlas* atlas) { return atlas->texture || atlas->broken; });
    preload->total = static_cast<int>(preload->waiting.size());
    if (preload->total == 0)
        return progress(0, 0);
    preload->progress = std::move(progress);
    unpackMore(owner, preload);
}

void Pictures::loadAhead(Owner& owner, const std::vector<std::string>& names)
{
    const auto preload = std::make_shared<Preload>();
    preload->waiting = atlasesOf(names);
    // The mark is set or cleared for each atlas, those with a texture included, so that makeRoom()
    // takes what was named last only after the others.
    for (auto& [page, atlas] : atlases_)
        atlas.isWantedSoon = std::ranges::count(preload->waiting, &atlas) > 0;
    preload->isAhead = true;
    preload->progress = [](int, int) {};
    unpackMore(owner, preload);
}

// A window has taken memory that stood ready for its pictures. On another thread, as much is got from the system again,
// so that the next window finds it ready, too.
void Pictures::keepMemoryWarm()
{
    if (unseen_ || std::exchange(isWarming_, true))
        return;
    // With 60 MiB in use the room is the full 24, with 90 it is 108 - 90 = 18, and from 100 on it
    // stays at 8.
    const auto warm = [this](std::optional<bool>) {
        // The fuller it is, the more the next window will take over from closed ones.
        const std::size_t room = std::min(mostInWindow, mostBytes + mostInWindow / 3 - std::min(mostBytes, bytes()));
        workers_.run(
            work_, [room] { return warmMemory(room), true; }, [this](std::optional<bool>) { isWarming_ = false; });
    };
    // An empty job goes first, so the room is reckoned when it reports back and not in the middle
    // of the load that called.
    workers_.run(
        work_, [] { return true; }, warm);
}

// Unpacking takes twice the memory of the texture that comes of it. So the more is there already, the fewer atlases are
// unpacked side by side.
void Pictures::unpackMore(Owner& owner, const std::shared_ptr<Preload>& preload)
{
    // Some may have been loaded meanwhile, as somebody needed them at once.
    preload->done += static_cast<int>(
        std::erase_if(preload->waiting, [](const Atlas* atlas) { return atlas->texture || atlas->broken; }));
    while (!preload->waiting.empty()) {
        Atlas* const atlas = preload->waiting.back();
        const std::size_t most = preload->isAhead ? 0 : mostWhileLoading;
        // One is let through if none is under way, or an atlas that exceeds the limit alone would
        // never come. With 60 MiB in use and 10 under way, one of 15 gives 60 + 2 * 25 = 110 and
        // starts; one of 16 gives 112 and waits for the next report. Ahead, the limit of 0 leaves
        // one at a time.
        if (preload->unpacking > 0 && this->bytes() + 2 * (preload->unpacking + atlas->bytes) > most)
            return;
        // Loading ahead stops short of the limit at which makeRoom() would take textures away.
        if (preload->isAhead && this->bytes() + atlas->bytes > mostAhead)
            break;
        preload->waiting.pop_back();
        const std::size_t bytes = atlas->bytes;
        preload->unpacking += bytes;
        const auto unpacking = begin(*atlas);
        workers_.run(
            owner, [this, unpacking] { return unpack(*unpacking), true; },
            [this, &owner, preload, atlas, bytes, unpacking](std::optional<bool>) {
                // load() or expect() may have finished the atlas meanwhile; then this result isn't
                // used, and only the counts below go on.
                if (atlas->unpacking.lock() == unpacking) {
                    makeRoom(bytes);
                    finish(*atlas, *unpacking);
                    // Until load() is called for it, makeRoom() leaves it alone.
                    atlas->awaited = !preload->isAhead;
                }
                preload->unpacking -= bytes;
                // The next are started before the report, and those that others have loaded are
                // added to `done` there, so a preload's last report has `done` equal to `total`.
                unpackMore(owner, preload);
                preload->progress(++preload->done, preload->total);
            });
    }
    if (preload->isAhead && preload->unpacking == 0)
        keepMemoryWarm();
}

void Pictures::releaseUnused(std::string_view atlas)
{
    for (Atlas* each : unused(atlas))
        each->texture.reset();
}

void Pictures::clearOut()
{
    // The textures go first, so that there is memory to give back.
    releaseUnused();
    if (!unseen_)
        returnMemory();
}

// A scene that is being built has yet to show most of what was loaded for it. Of the others those go first that nobody
// has asked for in a long time. Last go the windows that are opened most, and of these what takes longest to load.
void Pictures::makeRoom(std::size_t more)
{
    std::size_t needed = bytes() + more;
    if (needed <= mostBytes)
        return;
    std::vector<Atlas*> going = unused();
    std::erase_if(going, [](const Atlas* atlas) { return atlas->awaited; });
    // Those not wanted soon share the key 0 and go by when they were asked for; the others follow
    // from small to large. With two unwanted, asked for as 5 and 9, and two wanted of 4 and 8 MiB,
    // the order is 5, 9, 4 MiB, 8 MiB.
    std::ranges::sort(
        going, {}, [](const Atlas* atlas) { return std::pair(atlas->isWantedSoon ? atlas->bytes : 0, atlas->asked); });
    // If all that may go isn't enough, the budget is exceeded rather than a picture taken that is
    // in use.
    for (std::size_t i = 0; i < going.size() && needed > mostBytes; ++i) {
        needed -= going[i]->bytes;
        going[i]->texture.reset();
    }
}

std::vector<Pictures::Atlas*> Pictures::unused(std::string_view atlas)
{
    // The caches of frames and figures hold textures, too. Those that nobody else holds go first,
    // or their atlases would count as used below.
    for (auto& [name, animation] : animations_)
        if (animation.frames.use_count() == 1)
            animation.frames.reset();
    for (auto& [name, entry] : puppets_)
        if (entry.puppet.use_count() == 1)
            entry.puppet.reset();
    const auto kept = [this](std::string_view page) {
        return std::ranges::any_of(kept_, [&](const std::string& name) { return means(name, page); });
    };
    std::vector<Atlas*> found;
    // A count of 1 is the atlas's own pointer; without a texture it is 0, so what isn't loaded
    // isn't listed.
    for (auto& [page, each] : atlases_)
        if (each.texture.use_count() == 1 && (atlas.empty() || means(atlas, page)) && !kept(page))
            found.push_back(&each);
    return found;
}

std::size_t Pictures::bytes() const
{
    std::size_t sum = 0;
    for (const auto& [name, atlas] : atlases_)
        sum += atlas.texture ? atlas.texture->bytes() : 0;
    return sum;
}

}
