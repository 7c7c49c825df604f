/*
 * Paints nodes into textures of their own and writes pictures to PNG files. pictureOf does the
 * painting through the current canvas, for snapshot as well as for the sprite that fadeAway leaves
 * in a node's place. Saving a texture first turns its premultiplied colours into plain ones and
 * then goes the way of saving raw bytes.
 */
#include "scene/gpu/capture.h"

#include "core/log.h"
#include "scene/sprite.h"
#include "scene/stage.h"

#include <SDL_image.h>

namespace vq
{

namespace
{

// What stands inside `all`, in the node's own units.
Picture pictureOf(Node& node, Rect all, float pixelsPerUnit)
{
    all.x = std::floor(all.x * pixelsPerUnit) / pixelsPerUnit;
    all.y = std::floor(all.y * pixelsPerUnit) / pixelsPerUnit;
    // The corner was moved down to a whole pixel, by less than one, and the extra pixel makes up
    // for that. At 2 pixels a unit, 1.3 to 4.3 becomes 7 pixels from 1 on, up to 4.5.
    const int width = static_cast<int>(std::ceil(all.width * pixelsPerUnit) + 1);
    const int height = static_cast<int>(std::ceil(all.height * pixelsPerUnit) + 1);
    const Size size{static_cast<float>(width) / pixelsPerUnit, static_cast<float>(height) / pixelsPerUnit};
    auto texture = std::make_shared<Texture>(width, height, nullptr);
    const Matrix at{1, 0, 0, 1, -all.x, -all.y};
    Canvas& canvas = Canvas::current();
    // Each step doubles the fineness until it reaches 1: 0.25 is drawn from 0.5, and that from 1.
    // So pixelsPerUnit must be above 0, or this wouldn't end.
    if (pixelsPerUnit < 1) {
        // Halving is what a texture does well; more at once would skip pixels.
        const Picture fine = pictureOf(node, all, pixelsPerUnit * 2);
        canvas.pushTarget(*texture, size);
        canvas.quad(*fine.texture, at, fine.frame, fine.area, Color());
        canvas.popTarget();
    } else {
        canvas.pushTarget(*texture, size);
        // The inverse takes the node's place in its parent out again, so the picture is in the
        // node's own units.
        node.render(canvas, at * node.toParent().inverse());
        canvas.popTarget();
    }
    return {texture, {}, node.size(), {all.x, all.y, size.width, size.height}, {}};
}

}

Picture snapshot(Node& node, float pixelsPerUnit)
{
    return pictureOf(node, node.boundsAt(Matrix()).grownBy(1), pixelsPerUnit); // with the smooth edges
}

// What shrinks and fades is a sprite with the node's picture, which is removed when both are over.
// The layer must be on a stage, as its size is read before the guard.
void fadeAway(Node& node, Node& layer, double seconds, float shrunk)
{
    // Only what is on the screen is painted, as a list may go on far beyond. If that fails, the node goes all the same.
    const Size& screen = layer.stage()->size();
    const Rect seen = node.toWorld().inverse().around({0, 0, screen.width, screen.height});
    guard("picture of what goes", [&] {
        const Rect all = node.boundsAt(Matrix()).grownBy(1).cutBy(seen);
        auto picture = std::make_unique<Sprite>(pictureOf(node, all, 1)); // one pixel a unit is enough, as it moves
        picture->pos(layer.fromWorld(node.worldOf({node.size().width / 2, node.size().height / 2})));
        picture->run(sequence(together(ease(Ease::sineIn, scaleTo(seconds, shrunk)), fadeOut(seconds)), removal()));
        layer.addChild(std::move(picture), 1);
    });
}

bool savePng(const std::filesystem::path& file, int width, int height, const std::vector<std::uint8_t>& rgba)
{
    using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;
    // The surface uses the bytes in place, without a copy, so rgba must hold width * height * 4 of
    // them and outlive it.
    const Surface surface(SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::uint8_t*>(rgba.data()), width, height, 32,
                                                             width * 4, SDL_PIXELFORMAT_RGBA32),
                          &SDL_FreeSurface);
    const bool saved = surface && IMG_SavePNG(surface.get(), file.c_str()) == 0;
    if (!saved)
        printError("the picture {} can't be written: {}", file.string(), SDL_GetError());
    return saved;
}

bool savePng(const std::filesystem::path& file, const Texture& texture)
{
    std::vector<std::uint8_t> pixels = texture.read();
    // A part of 64 with alpha 128 becomes 64 * 255 / 128 = 127. Added light can exceed its alpha,
    // hence the limit of 255; pixels with alpha 0 stay as they are, which also avoids dividing by
    // 0.
    for (std::size_t i = 0; i < pixels.size(); i += 4)
        for (std::size_t part = i; pixels[i + 3] > 0 && part < i + 3; ++part)
            pixels[part] = static_cast<std::uint8_t>(std::min(255, pixels[part] * 255 / pixels[i + 3]));
    return savePng(file, texture.width(), texture.height(), pixels);
}

}
