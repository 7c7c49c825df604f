#pragma once

#include "scene/node.h"
#include "scene/pictures.h"

#include <filesystem>

namespace vq
{

// A node with its descendants as one picture, upright and unscaled: a title that is drawn once, a view that stands
// still behind a dialog. It has the node's size; what sticks out of the node is there too. With few pixels a unit the
// picture is soft.
Picture snapshot(Node& node, float pixelsPerUnit = 2);

// For what is gone at once, with all that it did: its picture stays in `layer` for a moment, above what has no z, fades
// and may shrink.
void fadeAway(Node& node, Node& layer, double seconds, float shrunk = 1);

// Pixels from the top left row by row, not premultiplied. Tells whether the file was written; the log says why not.
bool savePng(const std::filesystem::path& file, int width, int height, const std::vector<std::uint8_t>& rgba);
bool savePng(const std::filesystem::path& file, const Texture& texture);

}
