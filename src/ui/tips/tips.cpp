/*
 * Builds a card from the top down and places it beside a node. Each row method hangs its parts at
 * depth_ and then calls next, so the order of calls is the order of rows. The width has to be
 * settled before the first row, as parts are wrapped and placed by it at once. standBeside comes
 * last: it turns depth_ into the card's size, adds the background and finds the place. showTips
 * first takes an earlier card off the same scene.
 */
#include "ui/tips/tips.h"

#include "game/scene_manager.h"
#include "scene/stage.h"
#include "ui/widgets/button.h"
#include "ui/widgets/countdown.h"

namespace vq
{

namespace
{

constexpr const char* nodeName = "tips";
constexpr float margin = 16;
constexpr float iconSide = 72, iconGap = 12;
constexpr float timeWidth = 80;       // of "00:00:00"
constexpr float mostForAmount = 0.7f; // of a row: its name needs the rest
constexpr float fromScreenEdge = 20, fromObject = 20;
constexpr float narrowestText = 42, widestText = 422; // of a card that has nothing else

// The scene, or whatever else covers the stage, that a node belongs to.
Node& sceneOf(Node& node)
{
    Node* above = &node;
    while (above->parent() && above->parent()->parent())
        above = above->parent();
    return *above;
}

// The corner is the upper left one and y grows upwards. A card too large for the room keeps its
// left and upper edges in sight.
Vec2 keepWhole(Vec2 leftTop, Size card, const Rect& room)
{
    return {std::max(room.x, std::min(leftTop.x, room.right() - card.width)),
            std::min(room.top(), std::max(leftTop.y, room.y + card.height))};
}

}

QEIconTips::QEIconTips() : card_(add<Node>()), rows_(card_.add<Node>()), depth_(margin)
{
    name(nodeName).anchor(0, 0);
    // The touch that closes the card goes on to what lies below.
    onTouch([this](Touch&) {
        close();
        return false;
    });
    card_.stopTouches();
    onKey([this](const std::string& key) {
        if (key == "back")
            close();
        return key == "back";
    });
}

// Rows hang below their origin, hence the minus. With an anchor of 0, 0.5 or 1, x is the part's
// left edge, middle or right edge.
Node& QEIconTips::put(std::unique_ptr<Node> part, float x, float anchorX)
{
    part->anchor(anchorX, 1).pos(x, -depth_);
    return rows_.addChild(std::move(part));
}

// align is both the anchor and, doubled, the index into sides, so it has to be 0, 0.5 or 1.
// Callers advance the row themselves.
QERichText& QEIconTips::words(std::string_view text, std::string_view color, float x, float width, float align)
{
    constexpr std::array sides{"left", "centre", "right"};
    auto words = std::make_unique<QERichText>(TextOptions{.text = std::string(text),
                                                          .size = "qe_18",
                                                          .color = std::string(color),
                                                          .wrap = width,
                                                          .align = sides[std::size_t(align * 2)]});
    return static_cast<QERichText&>(put(std::move(words), x, align));
}

void QEIconTips::next(float height, float gap)
{
    depth_ += height + gap;
}

void QEIconTips::head(const Head& head)
{
    auto icon = std::make_unique<QEIcons>(QEIcons::Options{.style = head.style});
    icon->show(head.icon).size(iconSide, iconSide);
    put(std::move(icon), margin);
    const float x = margin + iconSide + iconGap;
    const float note =
        head.note.empty() ? 0 : words(head.note, "ricewhite", width_ - margin, 0, 1).textSize().width + 8;
    QERichText& title = words(head.title, head.color, x, width_ - margin - x - note);
    float height = title.textSize().height;
    QERichText* under = nullptr;
    if (!head.under.empty()) {
        under = &words(head.under, "grassgreen", x, width_ - margin - x);
        height += under->textSize().height;
    }
    // Beside the middle of the icon, unless they are higher than that.
    const float top = -depth_ - std::max(0.0f, (iconSide - height) / 2);
    // Their height is known only once they are wrapped, so the texts are moved now: 40 of text
    // beside an icon of 72 goes down by 16.
    title.pos(x, top);
    if (under)
        under->pos(x, top - title.textSize().height);
    next(std::max(iconSide, height));
}

void QEIconTips::line()
{
    auto line = std::make_unique<Sprite>("line");
    line->size(width_ - 2 * margin, line->size().height).opacity(110);
    put(std::move(line), margin);
    next(2, 8);
}

void QEIconTips::title(std::string_view text, std::string_view color)
{
    next(words(text, color, margin, width_ - 2 * margin).textSize().height, 4);
}

void QEIconTips::text(std::string_view text, std::string_view color)
{
    next(words(text, color, margin, width_ - 2 * margin).textSize().height);
}

void QEIconTips::only(std::string_view text)
{
    QERichText& all = words(text, "ricewhite", margin, widestText);
    all.wrap(std::ceil(all.textSize().width) + 1); // or a centred line would stand in the middle of the widest card
    // Changes the width of the whole card, so no row may stand before this one. The shortest word
    // still gets 42 + 32 = 74.
    width_ = std::max(all.size().width, narrowestText) + 2 * margin;
    all.pos((width_ - all.size().width) / 2, -depth_);
    next(all.textSize().height);
}

void QEIconTips::value(std::string_view name, std::string_view amount, std::string_view added, std::string_view color)
{
    // right moves inwards past each part on that side, so the order of the three calls matters. On
    // a card of 370 it starts at 354; an addition 30 wide brings it to 316, an amount of 60 to
    // 248, and the name wraps within 232.
    float right = width_ - margin, height = 0;
    std::vector<QERichText*> parts;
    auto add = [&](std::string_view text, std::string_view its, float x, float width, float align) {
        if (text.empty())
            return;
        parts.push_back(&words(text, its, x, width, align));
        height = std::max(height, parts.back()->textSize().height);
        right -= align * (parts.back()->textSize().width + 8);
    };
    add(added, "grassgreen", right, 0, 1);
    add(amount, color, right, (width_ - 2 * margin) * mostForAmount, 1);
    add(name, "lightbrown", margin, right - margin, 0);
    for (QERichText* part : parts)
        part->pos(part->pos().x, -depth_ - (height - part->textSize().height) / 2);
    next(height, 4);
}

void QEIconTips::columns(const std::vector<std::string>& texts, std::string_view color)
{
    const float column = (width_ - 2 * margin) / float(texts.size());
    float x = margin + column / 2, height = 0;
    for (const std::string& text : texts) {
        height = std::max(height, words(text, color, x, column - 8, 0.5f).textSize().height);
        x += column;
    }
    next(height, 4);
}

void QEIconTips::icons(const std::vector<IconData>& icons, IconType style)
{
    // The last icon of a row needs no gap, so one is added to the room: (338 + 12) / 84 gives 4 on
    // a card of 370. The loop advances by this count, so a card needs a width of at least 104.
    const std::size_t most = std::size_t((width_ - 2 * margin + iconGap) / (iconSide + iconGap));
    for (std::size_t from = 0; from < icons.size(); from += most) {
        const std::size_t count = std::min(most, icons.size() - from);
        float x = (width_ - float(count) * (iconSide + iconGap) + iconGap) / 2;
        for (std::size_t i = from; i < from + count; ++i) {
            auto icon = std::make_unique<QEIcons>(QEIcons::Options{.style = style});
            icon->show(icons[i]).size(iconSide, iconSide);
            put(std::move(icon), std::exchange(x, x + iconSide + iconGap));
        }
        next(iconSide, 8);
    }
}

void QEIconTips::countDown(std::string_view name, const ServerTime& clock, double end, std::function<void()> then)
{
    auto clockIcon = std::make_unique<Sprite>("icon_clock");
    clockIcon->setScale(0.6f);
    const float height = clockIcon->size().height * 0.6f;
    auto time = std::make_unique<QECountdown>(TextOptions{.size = "qe_18", .color = "grassgreen"});
    time->until(clock, end, std::move(then));
    // A fixed width is kept for the time, so the icon stands still while the digits change.
    const float left = width_ - margin - timeWidth - 6;
    put(std::move(time), width_ - margin, 1);
    put(std::move(clockIcon), left, 1);
    next(std::max(height, words(name, "lightbrown", margin, left - height - 8 - margin).textSize().height));
}

void QEIconTips::button(std::string_view text, std::function<void()> step, bool enabled)
{
    auto button = std::make_unique<QEButton>(QEButton::Options{.text = std::string(text), .enabled = enabled});
    button->name(std::string(text));
    button->onClicked([this, step = std::move(step)] {
        close();
        step();
    });
    next(2, 0);
    const float height = button->size().height;
    put(std::move(button), width_ / 2, 0.5f);
    next(height);
}

Vec2 QEIconTips::placeBeside(const Rect& it, Size card, const Rect& room)
{
    const Rect free = room.grownBy(-fromScreenEdge);
    const float left = it.x - fromObject - card.width, right = it.right() + fromObject;
    // Left, else right, else pushed back into the room. In a room from 0 to 1000, a card of 370
    // finds no side free beside an object from 300 to 700: x becomes 610, which overlaps it, so
    // the card goes below or, failing that, above.
    const float x = left >= free.x ? left : std::min(right, std::max(free.x, free.right() - card.width));
    float top = it.top();
    if (x < it.right() && x + card.width > it.x) // there is no room on either side
        top = it.y - fromObject - card.height >= free.y ? it.y - fromObject : it.top() + fromObject + card.height;
    // For a card taller than the room the upper limit would fall under the lower one, which
    // std::clamp does not allow; the inner max prevents that.
    return {x, std::clamp(top, free.y + card.height, std::max(free.y + card.height, free.top()))};
}

void QEIconTips::standBeside(const Node& it, const TipsOptions& options)
{
    // depth_ still includes the gap after the last row; the usual 6 gives way to the margin.
    const Size card{width_, depth_ - 6 + margin};
    const Rect room = it.stage()->safeArea();
    const float scale = std::min(1.0f, (room.height - 2 * fromScreenEdge) / card.height);
    // Anchored at its upper left corner, the card shrinks without moving that corner, which is the
    // point that gets placed below.
    card_.size(card).anchor(0, 1).setScale(scale);
    card_.add<Sprite>("tip").size(card).pos(card.width / 2, card.height / 2).z(-1);
    rows_.anchor(0, 0).pos(0, card.height);
    const Rect place = it.toWorld().around({0, 0, it.size().width, it.size().height});
    const Size shown{card.width * scale, card.height * scale};
    card_.pos(options.at ? keepWhole(*options.at, shown, room) : placeBeside(place, shown, room));
    enableTouch(!options.bolClick);
    card_.opacity(0).run(fadeIn(0.12));
}

void explain(QEIconTips& tips, std::string_view text)
{
    tips.only(text);
}

QEIconTips& showTips(Node& beside, std::unique_ptr<QEIconTips> tips, const TipsOptions& options)
{
    Node& scene = sceneOf(beside);
    for (const auto& other : scene.children())
        if (other->name() == nodeName) {
            // Each showing clears the one before, so one match is enough. The loop has to end
            // here, as the removal changes the list it walks.
            other->removeNow();
            break;
        }
    tips->size(beside.stage()->size()).pos(scene.fromWorld({0, 0}));
    tips->standBeside(beside, options);
    // tip points to the node itself, which stays where it is when its unique_ptr moves on into the
    // scene.
    beside.life().bind(*tips, [tip = tips.get()](Node::Life) { tip->close(); });
    return static_cast<QEIconTips&>(scene.addChild(std::move(tips), SceneManager::MASK_TIPS));
}

}
