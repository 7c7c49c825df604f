#pragma once

#include "scene/geometry.h"

#include <optional>
#include <string_view>

// The game's colours and type sizes by name. They are data: tables/color.json and tables/font_size.json.

namespace vq
{

// "orange", "QEColor.orange" or "#f66b06". An unknown name is white and gives a line in the log.
Color colorOf(std::string_view name);
// The same for markup, which may say anything: nothing when there is no such colour.
std::optional<Color> findColor(std::string_view name);
// The colour of an item, hero or piece of equipment of quality 1 to 6.
Color getColorByQuality(int quality);
// "#F66B06", as markup writes it.
std::string convertColor2(Color color);

// "qe_22" or a number written as text. Anything else is 20 and gives a line in the log.
float fontSizeOf(std::string_view name);

// A place in a box: "centre", "left", "top-right". Throws for any other word.
Vec2 placeOf(std::string_view words);

}
