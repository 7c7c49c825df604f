/*
 * Draws a player's head and a power number. The head is laid out once for 80 units, the picture
 * under its frame, and onResize scales both together, so show only changes the picture. The power
 * is laid out anew by each show, as its width follows the digits.
 */
#include "ui/icons/player_head.h"

#include "scene/clip.h"
#include "scene/gpu/filters.h"
#include "scene/shapes.h"

namespace vq
{

namespace
{

constexpr float headSide = 80, edge = 5;
constexpr Vec2 headMiddle{headSide / 2, headSide / 2};

}

QEPlayerHead::QEPlayerHead(const Options& options) : body_(add<Node>())
{
    body_.size(headSide, headSide);
    if (options.round) {
        auto& hole = body_.add<Mask>();
        // The disc's radius is 80 / 2 - 5 = 35, just what the 70-unit picture fills, so the
        // picture's corners stay hidden.
        hole.shapes().add<Disc>(headSide / 2 - edge, Color()).pos(headMiddle);
        image_ = &hole.add<ServerImage>();
        body_.add<Sprite>("head_ring").pos(headMiddle);
    } else {
        image_ = &body_.add<ServerImage>();
        body_.add<Sprite>("hero_frame_color1").pos(headMiddle);
    }
    image_->size(headSide - 2 * edge, headSide - 2 * edge).pos(headMiddle);
    size(headSide, headSide);
}

QEPlayerHead& QEPlayerHead::show(Game& game, const PlayerPicture& player, bool grey)
{
    PlayerPicture shown = player;
    if (player.head > 0 && game.user.actorInfo.head_icon == 0) // here a chosen lord's head goes before any portrait
        shown.img.clear();
    image_->show(game, shown.portrait(), shown.drawn()).filter(grey ? greyFilter() : Filter());
    return *this;
}

void QEPlayerHead::onResize()
{
    body_.setScale(size().width / headSide, size().height / headSide).pos(size().width / 2, size().height / 2);
}

QEPower::QEPower(const Options& options)
    : icon_(add<Sprite>(options.icon)),
      number_(add<QELabel>(TextOptions{.color = options.color, .face = "bold", .outline = options.outline}))
{
    icon_.setScale(0.8f);
    show(0);
}

QEPower& QEPower::show(std::int64_t power)
{
    // This 0.8 must match the scale set in the constructor. An icon 50 wide counts as 40, so the
    // number begins at 44.
    const Size picture{icon_.size().width * 0.8f, icon_.size().height * 0.8f};
    number_.plain(std::to_string(power)).anchor(0, 0.5f).pos(picture.width + 4, picture.height / 2);
    icon_.pos(picture.width / 2, picture.height / 2);
    size(picture.width + 4 + number_.textSize().width, picture.height);
    return *this;
}

}
