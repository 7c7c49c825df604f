/*
 * Lays the pictures of a pack out on one sheet, with their names below. The catalogue adds
 * animation frames to the still pictures, and drawSheet filters that manifest, places the matches
 * in rows and then paints them. Placing comes first because the surface can be made only once its
 * full size is known. A cell keeps just a name and a place, so painting looks the picture up in
 * the same manifest again.
 */
#include "sheet.h"

#include "builder.h"
#include "core/files.h"

#include "painter.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <fnmatch.h>

namespace vq::art
{

using nlohmann::json;

namespace
{

// The catalogue of the pack, with the frames of its animations unfolded again.
json catalogue(const std::filesystem::path& pack)
{
    json manifest = json::parse(readFile(pack / "pictures.json"));
    const json animations = json::parse(readFile(pack / "animations.json"));
    for (auto& [name, row] : animations.items())
        for (size_t i = 0; i < row["boxes"].size(); ++i) {
            // Seven numbers: the index into the row's atlases, then x, y, width and height there,
            // then the margins trimmed off at the left and top.
            const std::vector<int> box = row["boxes"][i];
            // Numbers go up in steps of the hold, from 1: with a hold of 3, boxes 0, 1 and 2
            // become name_1, name_4 and name_7.
            manifest["pictures"][fmt::format("{}_{}", name, i * row["hold"].get<size_t>() + 1)] = {
                {"atlas", row["atlases"][box[0]]},
                {"size", row["size"]},
                {"scale", row.value("scale", 2.0)},
                {"frame", {box[1], box[2], box[3], box[4]}},
                {"trim", {box[5], box[6]}}};
        }
    return manifest;
}

}

void drawSheet(const std::filesystem::path& pack, const std::filesystem::path& out, const std::string& pattern,
               double scale)
{
    constexpr double sheetWidth = 1280, gap = 8, caption = 11;
    const json manifest = catalogue(pack);
    std::map<std::string, Surface> pages;

    struct Cell {
        std::string name;
        double x, y, w, h;
    };
    std::vector<Cell> cells;
    double x = gap, y = gap, rowHeight = 0;
    for (auto& [name, picture] : manifest["pictures"].items()) {
        std::string withAtlas = fmt::format("{}/{}", picture["atlas"].get<std::string>(), name);
        // Without flags "*" matches a slash too, so a pattern can pick a whole atlas.
        if (fnmatch(pattern.c_str(), name.c_str(), 0) != 0 && fnmatch(pattern.c_str(), withAtlas.c_str(), 0) != 0)
            continue;
        double w = picture["size"][0].get<double>() * scale, h = picture["size"][1].get<double>() * scale;
        double room = std::max(w, 5.5 * static_cast<double>(name.size()));
        // The test x > gap keeps a picture wider than the sheet from leaving an empty row before
        // it. The sheet is widened for it below.
        if (x + room > sheetWidth && x > gap)
            x = gap, y += rowHeight + caption + gap, rowHeight = 0;
        cells.push_back({name, x, y, w, h});
        x += room + gap, rowHeight = std::max(rowHeight, h);
    }
    if (cells.empty())
        throw Error(fmt::format("no picture is named {}", pattern));

    double width = sheetWidth;
    for (const Cell& cell : cells)
        width = std::max(width, cell.x + cell.w + gap);
    Surface sheet = newSurface(static_cast<int>(width), static_cast<int>(y + rowHeight + caption + gap));
    cairo_t* context = cairo_create(sheet.get());
    cairo_set_source_rgb(context, 0.47, 0.5, 0.45);
    cairo_paint(context);
    for (const Cell& cell : cells) {
        const json& picture = manifest["pictures"][cell.name];
        const std::string& atlas = picture["atlas"].get_ref<const std::string&>();
        auto page = pages.find(atlas);
        if (page == pages.end())
            page = pages.emplace(atlas, readPicture(pack / manifest["atlases"][atlas]["file"])).first;
        const json& frame = picture["frame"];
        double unit = picture.value("scale", 2.0);
        double left = picture.contains("trim") ? picture["trim"][0].get<double>() : 0;
        double top = picture.contains("trim") ? picture["trim"][1].get<double>() : 0;

        cairo_save(context);
        cairo_translate(context, cell.x, cell.y);
        // At scale 1 and unit 2, a frame of 100 atlas pixels covers 50 on the sheet.
        cairo_scale(context, scale / unit, scale / unit);
        // Puts the frame's corner at the trim offset, so that the rectangle cuts out this frame
        // and none of its neighbours.
        cairo_set_source_surface(context, page->second.get(), left - frame[0].get<double>(),
                                 top - frame[1].get<double>());
        cairo_rectangle(context, left, top, frame[2], frame[3]);
        cairo_fill(context);
        cairo_restore(context);

        cairo_set_source_rgb(context, 0, 0, 0);
        cairo_set_font_size(context, 9);
        cairo_move_to(context, cell.x, cell.y + cell.h + caption - 2);
        cairo_show_text(context, cell.name.c_str());
    }
    cairo_destroy(context);
    if (cairo_surface_write_to_png(sheet.get(), out.c_str()) != CAIRO_STATUS_SUCCESS)
        throw Error(fmt::format("can't write {}", out.string()));
}

}
