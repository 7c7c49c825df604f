/*
 * Covers a piece of land with one drifting cloud for each tile and answers whether a point lies
 * under them. The constructor fills places_ and puffs_ side by side, so one index means the same
 * cloud in both. The clouds hang below a node of their own, which lets showBlink() tint them
 * together without touching the prices.
 */
#include "island/view/map/fog.h"

#include "core/chance.h"
#include "ui/widgets/label.h"

namespace vq
{

namespace
{

constexpr int blinkTag = 1;
constexpr float cloudScale = 0.7f;
constexpr Size cloud{130 * cloudScale, 95 * cloudScale};

// A few steps away and back, never twice the same way.
ActionPtr drift(Vec2 home)
{
    constexpr float reach = 5;
    constexpr double seconds = 5;
    constexpr Vec2 ways[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
    std::vector<ActionPtr> steps;
    // Adding 1 to 7 modulo 8 can't give the same direction again: from 6, a step of 5 leads to 3.
    // Each goal is reckoned from home, so the cloud never wanders off.
    for (int i = 0, way = anyFrom(0, 7); i < 6; ++i, way = (way + anyFrom(1, 7)) % 8) {
        steps.push_back(moveTo(seconds, home + ways[way] * reach));
        steps.push_back(wait(anyFrom(1, 3)));
    }
    return forever(sequence(std::move(steps)));
}

}

Fog::Fog(const std::vector<IslandTile>& tiles, const IslandProduce& hidden, std::string_view picture,
         const Items* price)
    : clouds_(add<Node>())
{
    clouds_.colorReachesChildren(true);
    for (const IslandTile tile : tiles) {
        const Vec2 at = getMapPosByTile(tile);
        places_.push_back(at);
        const Rect own{at.x - cloud.width / 2, at.y - cloud.height / 2, cloud.width, cloud.height};
        area_ = area_.empty() ? own : area_.unitedWith(own);
        Sprite& puff = clouds_.add<Sprite>(fmt::format("fog_{}", anyFrom(1, 4)));
        puff.pos(at).setScale(cloudScale).run(drift(at));
        puffs_.push_back(&puff);
    }
    const Vec2 middle = getMapPosByTile(hidden.pos);
    clouds_.add<Sprite>(picture)
        .anchor(0.5f, 0.3f)
        .pos(middle)
        .setScale(pieceScale * 0.9f)
        .color(rgb(0x8fa6d4))
        .opacity(70);
    if (price)
        addPrice(middle - Vec2{0, 14}, *price);
}

void Fog::addPrice(Vec2 at, const Items& price)
{
    constexpr float lineHeight = 20;
    // Centres the lines on the given point: three of them stand at 20, 0 and -20 from it.
    float y = at.y + lineHeight * float(price.size() - 1) / 2;
    for (const auto& [id, amount] : price) {
        Node& row = add<Node>().pos(at.x, std::exchange(y, y - lineHeight)).setScale(pieceScale).name("price");
        row.add<Sprite>(id + "_28_28").pos(-26, 0);
        row.add<QELabel>(QELabel::Options{
                             .size = "qe_22", .color = "white", .face = "bold", .outline = "darkblue", .align = "left"})
            .plain(convertNumber(double(amount)))
            .anchor(0, 0.5f)
            .pos(-8, 0);
    }
}

bool Fog::covers(Vec2 point) const
{
    // The common rectangle quickly rules out far points; then each cloud is tried at its home,
    // regardless of drift. Gaps between clouds aren't covered.
    return area_.contains(point) && std::ranges::any_of(places_, [&](Vec2 at) {
               return std::abs(point.x - at.x) <= cloud.width / 2 && std::abs(point.y - at.y) <= cloud.height / 2;
           });
}

void Fog::makeRoom(Vec2 building)
{
    constexpr Rect over{-60, -15, 120, 75}; // from its feet, where a cloud's middle would be in the way
    // Only the picture is hidden. The place stays in places_, so covers() still answers true
    // there.
    for (std::size_t i = 0; i < places_.size(); ++i)
        if (over.contains(places_[i] - building))
            puffs_[i]->visible(false);
}

void Fog::showBlink(bool on)
{
    // Stopping midway would leave a tint behind, so the colour is reset too. A second call doesn't
    // add a second blink.
    clouds_.stop(blinkTag);
    clouds_.color(Color());
    if (on)
        clouds_.run(forever(sequence(tintTo(0.5, rgb(0xb8c4e0)), tintTo(0.5, Color()))), blinkTag);
}

void Fog::rest(bool resting)
{
    if (resting == bool(resting_))
        return;
    visible(!resting);
    resting_ = resting ? pause() : Hold();
}

void Fog::onAfterUnlock()
{
    // Paused clouds couldn't run the farewell, so they are woken first. The node removes itself at
    // the end.
    rest(false);
    showBlink(false);
    while (Node* price = child("price"))
        price->removeNow();
    run(sequence(together(fadeOut(1), moveBy(1, {0, 14})), removal()));
}

}
