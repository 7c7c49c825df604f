#include "ui/widgets/server_image.h"

#include "game/game.h"

namespace vq
{

namespace
{

// The middle of a picture, in the shape of the room that it has to fill.
Picture cutTo(Picture picture, Size room)
{
    // A picture of 200 by 100 for a room of 50 by 50 has scale min(4, 2) = 2, so the 100 by 100 in
    // its middle is kept, from left 50.
    const float scale = std::min(picture.size.width / room.width, picture.size.height / room.height);
    const float width = room.width * scale, height = room.height * scale;
    const float left = (picture.size.width - width) / 2, top = (picture.size.height - height) / 2;
    picture.area = TextureArea::of(*picture.texture, left, top, left + width, top + height);
    picture.size = room;
    picture.frame = {0, 0, room.width, room.height};
    return picture;
}

}

ServerImage& ServerImage::show(Game& game, std::string_view address, std::string_view standIn)
{
    // Drops the request before, whose picture could otherwise arrive late and cover the new one.
    asked_.end();
    const Size room = size();
    const std::string url = pictureUrl(address, game.network.serverUrl());
    const std::string_view name = address.substr(address.starts_with('#') ? 1 : 0);
    const bool ships = url.empty() && Pictures::current().has(name);
    picture(ships ? name : standIn).size(room);
    if (!url.empty())
        game.device.serverPictures.get(asked_, url, [this, room](const Picture* arrived) {
            if (arrived)
                picture(cutTo(*arrived, room)).size(room);
        });
    return *this;
}

}
