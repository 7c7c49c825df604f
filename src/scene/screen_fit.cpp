#include "scene/screen_fit.h"

namespace vq
{

ScreenFit fitScreen(int pixelWidth, int pixelHeight, const Insets& covered)
{
    const auto width = static_cast<float>(pixelWidth), height = static_cast<float>(pixelHeight);
    const float longer = std::max(width, height), shorter = std::min(width, height);

    float scale = 1;
    if (pixelWidth == 2048 && pixelHeight == 1536)
        scale = 2;
    else if (pixelWidth == 2208 && pixelHeight == 1242)
        scale = 1.656f;
    else if (shorter > 768 || shorter < 640)
        scale = longer / shorter > 1.6f ? shorter / 640 : longer / 1024;
    // A window may be narrower than any phone; what is laid out for 960 x 640 still has to be seen whole.
    // No phone covers more of an edge than this.
    const auto part = [](float edge, float length) { return std::clamp(edge, 0.0f, length / 8); };
    const float side = part(std::max(covered.left, covered.right), width);
    const float bottom = part(covered.bottom, height), top = part(covered.top, height);
    scale = std::min({scale, (width - 2 * side) / 960, (height - top - bottom) / 640});
    return {{width / scale, height / scale}, scale, {side / scale, bottom / scale, side / scale, top / scale}};
}

}
