/*
 * Shows one text bubble at a time beside a target node. The bubble measures its text to find its
 * own size, is put into a screen-sized layer under the stage's root, and is then placed by trying
 * four positions around the target. The layer carries the name by which the next call finds and
 * removes it, and closing removes the layer with the bubble in it.
 */
#include "ui/tool_tip.h"

#include "game/scene_manager.h"
#include "scene/sprite.h"
#include "scene/stage.h"

namespace vq
{

namespace
{

constexpr const char* tipName = "tool tip";
constexpr float widest = 400;
constexpr float gap = 12;
constexpr Vec2 edge{18, 14};

}

void placeBeside(Node& node, const Node& target)
{
    const Rect at = target.worldBounds();
    const Size& own = node.size();
    const Size& screen = node.stage()->size();
    // Distances from the target's edge to the node's centre: a node 200 wide stands 12 + 100 = 112
    // away.
    const float beside = gap + own.width / 2, above = gap + own.height / 2;
    const Vec2 sides[] = {{at.right() + beside, at.centre().y},
                          {at.x - beside, at.centre().y},
                          {at.centre().x, at.top() + above},
                          {at.centre().x, at.y - above}};
    const auto inside = [&](Vec2 centre) {
        // For a node larger than the screen the upper bound would fall below the lower one, which
        // std::clamp doesn't allow; std::max keeps them in order.
        return Vec2{std::clamp(centre.x, own.width / 2, std::max(own.width / 2, screen.width - own.width / 2)),
                    std::clamp(centre.y, own.height / 2, std::max(own.height / 2, screen.height - own.height / 2))};
    };
    // Along the side it may move, away from it it may not.
    const auto* free = std::ranges::find_if(sides, [&](const Vec2& centre) {
        const Vec2 moved = inside(centre);
        // The first two places are right and left, where x must stay untouched; for the other two
        // it is y. The address tells which pair it is, so the centre has to be taken by reference.
        return &centre < sides + 2 ? moved.x == centre.x : moved.y == centre.y;
    });
    const Vec2 centre = inside(free == std::end(sides) ? sides[3] : *free);
    node.anchor(0.5f, 0.5f).pos(node.parent()->fromWorld(centre));
}

QEToolTip::QEToolTip(std::string_view keyOrText)
{
    auto& text = add<QERichText>(TextOptions{.text = std::string(keyOrText), .wrap = widest, .align = "left"});
    const Size words = text.textSize();
    size(words.width + 2 * edge.x, words.height + 2 * edge.y);
    text.wrap(words.width + 1).pos(size().width / 2, size().height / 2);
    add<Sprite>("tip").size(size()).pos(size().width / 2, size().height / 2).z(-1);
}

QEToolTip& QEToolTip::open(Node& target, std::string_view keyOrText)
{
    Node& root = target.stage()->root();
    if (Node* old = root.child(tipName))
        old->removeNow();
    Node& layer = root.add<Node>().name(tipName).anchor(0, 0).size(target.stage()->size()).z(SceneManager::MASK_TIPS);
    auto& tip = layer.add<QEToolTip>(keyOrText);
    // Comes after the bubble has joined the layer, since the placing reads its stage and its
    // parent.
    placeBeside(tip, target);
    layer.onTouch([&tip](Touch& touch) {
        if (touch.began() && !tip.containsWorld(touch.at()))
            tip.close();
        return false;
    });
    tip.onTouch([](Touch&) { return true; });
    target.life().bind(tip, [&tip](Life) { tip.close(); });
    tip.opacity(0).run(fadeIn(0.1));
    return tip;
}

}
