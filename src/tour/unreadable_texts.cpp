#include "tour/unreadable_texts.h"

#include "game/base_view.h"
#include "scene/clip.h"
#include "scene/sprite.h"
#include "scene/stage.h"
#include "scene/text/label.h"
#include "scene/text/plain_text.h"
#include "scene/text/rich_text.h"
#include "ui/lists/scroll_view.h"
#include "ui/maps/pan_map.h"
#include "ui/widgets/button.h"
#include "ui/widgets/progress_bar.h"

#include <ranges>

namespace vq
{

namespace
{

constexpr float smallestLetters = 11; // design units, on a screen that is 640 of them high
constexpr float mostShrunk = 0.6f;
constexpr std::size_t aPreview = 80; // bytes: the beginning of a letter is cut on purpose
constexpr float touching = 4;        // so far two texts may run into one another
constexpr float margin = 2;          // so far a text stays from the edges of what it is written on
constexpr float largestBadge = 60;   // what is larger stands there by itself, like a hero

struct Seen {
    const Node* node;
    const BaseView* view; // that it belongs to
    std::string text;
    Rect ink; // what shows of it on the screen, without the room above and below the letters
    bool moves = false;
};

template <class T>
const T* around(const Node* node)
{
    while (node && !dynamic_cast<const T*>(node))
        node = node->parent();
    return dynamic_cast<const T*>(node);
}

bool isInside(const Node* node, const Node* outer)
{
    while (node && node != outer)
        node = node->parent();
    return node;
}

// Whether a line ends where the language parts no words.
bool breaksWord(const std::string& text, const TextBlock& block)
{
    std::size_t begin = 0;
    for (const std::size_t next : lineBreaks(text)) {
        if (block.caret(begin).y != block.caret(characterBefore(text, next)).y)
            return true;
        begin = next;
    }
    return false;
}

// What a text is written on: a row, a band, a panel, a button, or all that a page can show.
struct Board {
    const BaseView* view;
    const ClipRect* window; // that it is seen through
    Rect place;
    bool isPage; // whose edges nobody sees
};

// What a text beside it must not run into.
struct Button {
    const Node* node;
    const BaseView* view;
    const ClipRect* window;
    Rect place;
};

Rect placeOf(const Node& node)
{
    return node.toWorld().around({0, 0, node.size().width, node.size().height});
}

// Where a picture has pixels.
Rect placeOf(const Sprite& sprite)
{
    const auto& [texture, area, whole, frame, slice] = sprite.picture();
    if (slice.any() || whole.width <= 0 || whole.height <= 0)
        return placeOf(static_cast<const Node&>(sprite));
    const Vec2 scale{sprite.size().width / whole.width, sprite.size().height / whole.height};
    return sprite.toWorld().around(
        {frame.x * scale.x, frame.y * scale.y, frame.width * scale.x, frame.height * scale.y});
}

// The texts of a screen, from the back to the front, and what is wrong with them. Those on a map are left out: they may
// be half out of sight, far away and behind one another. What is on its way, a toast or a card that turns over, is only
// read for what it says, not for where it is.
class Reader
{
public:
    explicit Reader(Stage& stage) : screen_{0, 0, stage.size().width, stage.size().height}, safe_(stage.safeArea())
    {
        look(stage.root(), screen_, false);
        for (std::size_t i = 0; i < seen_.size(); ++i)
            for (std::size_t k = i + 1; k < seen_.size(); ++k) {
                const Seen &below = seen_[i], &above = seen_[k];
                const Rect both = below.ink.cutBy(above.ink);
                if (below.view && below.view == above.view && !below.moves && !above.moves && both.width > touching &&
                    both.height > touching && !isInside(above.node, below.node))
                    tell(fmt::format("\"{}\" runs over", above.text), below);
            }
        for (const Seen& text : seen_)
            for (const Button& button : buttons_) {
                const Rect both = text.ink.cutBy(button.place);
                if (button.view == text.view && button.window == around<ClipRect>(text.node) && !text.moves &&
                    !isInside(text.node, button.node) && both.width > touching && both.height > touching &&
                    both.width < text.ink.width)
                    tell("runs into a button:", text);
            }
    }

    std::vector<std::string> faults;

private:
    void look(const Node& node, const Rect& inside, bool moves)
    {
        if (!node.visible() || node.opacity() < 50 || dynamic_cast<const PanMap*>(&node))
            return;
        const Rect place = placeOf(node);
        const bool clips = dynamic_cast<const ClipRect*>(&node) != nullptr;
        if (const auto* const page = dynamic_cast<const UIScrollView*>(node.parent()))
            boards_.push_back({around<BaseView>(&node), page, place.unitedWith(placeOf(*page)), true});
        // A window takes the touches of all that lies behind it, and hides it from the reader as well.
        if (node.takesTouches() && dynamic_cast<const BaseView*>(&node))
            std::erase_if(seen_, [&](const Seen& text) { return place.contains(text.ink.centre()); });
        moves = !dynamic_cast<const BaseView*>(&node) && (moves || node.running());
        std::vector<const Node*> children;
        for (const auto& child : node.children())
            children.push_back(child.get());
        std::ranges::stable_sort(children, {}, [](const Node* child) { return child->z(); });
        const auto front = std::ranges::find_if(children, [](const Node* child) { return child->z() >= 0; });
        const auto lookAt = [&](auto from, auto to) {
            for (; from != to; ++from)
                look(**from, clips ? inside.cutBy(place) : inside, moves);
        };
        lookAt(children.begin(), front);
        if (const auto* label = dynamic_cast<const Label*>(&node))
            read(node, label->text(), label->block(), label->origin(), label->style().size, inside, moves);
        else if (const auto* rich = dynamic_cast<const RichText*>(&node))
            read(node, rich->text(), rich->block(), {}, 0, inside, moves);
        else if (const auto* sprite = dynamic_cast<const Sprite*>(&node))
            look(*sprite, inside, moves);
        lookAt(front, children.end());
    }

    void look(const Sprite& sprite, const Rect& inside, bool moves)
    {
        const Rect place = placeOf(sprite);
        const BaseView* const view = around<BaseView>(&sprite);
        const ClipRect* const window = around<ClipRect>(&sprite);
        if (sprite.picture().slice.any()) {
            // A text stands on the whole bar, however full that is.
            const auto* const bar = around<QEProgressBar>(&sprite);
            boards_.push_back({view, window, bar ? placeOf(*bar) : place, false});
            if (const auto* const button = around<QEButton>(&sprite); button && !moves)
                buttons_.push_back({button, view, window, place.cutBy(inside)});
            return;
        }
        const bool isLine = std::min(sprite.size().width, sprite.size().height) <= touching; // through an old price
        if (moves || isLine || std::max(place.width, place.height) > largestBadge)
            return;
        for (const Seen& text : seen_) {
            const Rect both = text.ink.cutBy(place).cutBy(inside);
            const bool isBetweenWords = isInside(&sprite, text.node);
            const bool movesAlong = around<ClipRect>(text.node) == window; // else the text can be pulled from under it
            if (text.view == view && !text.moves && movesAlong && !isBetweenWords && both.width > touching &&
                both.height > touching)
                tell("lies under a sign:", text);
        }
    }

    // The smallest one that a text stands on.
    const Board* boardOf(const Seen& text) const
    {
        const Board* nearest = nullptr;
        for (const Board& board : boards_)
            if (board.view == text.view && board.window == around<ClipRect>(text.node) &&
                board.place.contains(text.ink.centre()) &&
                (!nearest || board.place.width * board.place.height <= nearest->place.width * nearest->place.height))
                nearest = &board;
        return nearest;
    }

    // A plate may be just as high as what stands in its middle. All else keeps clear of the edges, but for a page's,
    // which nobody sees. Over the letters a line has some room of its own.
    static bool hasRoom(const Rect& ink, const Board& board, float air)
    {
        const float below = ink.y - board.place.y, above = board.place.top() - ink.top();
        const float beside = std::min(ink.x - board.place.x, board.place.right() - ink.right());
        if (board.isPage || std::abs(below - above) <= touching)
            return beside >= (board.isPage ? -touching : margin) && std::min(below, above) + air >= -touching;
        return std::min({beside, below, above + air}) >= margin;
    }

    void read(const Node& node, const std::string& text, const TextBlock& block, Vec2 origin, float size,
              const Rect& inside, bool moves)
    {
        Rect ink = block.ink();
        ink = node.toWorld().around({ink.x + origin.x, ink.y + origin.y, ink.width, ink.height});
        const float air = std::min(ink.height / 8, 3.0f);
        const Seen seen{.node = &node,
                        .view = around<BaseView>(&node),
                        .text = text,
                        .ink = Rect{ink.x, ink.y + air, ink.width, ink.height - 2 * air}.cutBy(inside),
                        .moves = moves};
        if (ink.width < 2 || !inside.contains(ink.centre()))
            return;
        // Some shrink the letters, others the whole text.
        const float shrunk = block.shrunk() * (moves ? 1 : std::min(1.0f, std::abs(node.scale().y)));
        const float scale = std::abs(node.toWorld().apply({0, 1}).y - node.toWorld().apply({0, 0}).y);
        if (block.cut() && text.size() < aPreview)
            tell("is cut off:", seen);
        if (breaksWord(text, block))
            tell("breaks a word:", seen);
        if (shrunk < mostShrunk ||
            (shrunk < 1 && !moves && size > 0 && size * block.shrunk() * scale < smallestLetters))
            tell(fmt::format("shrank to {:.0f} %:", 100 * shrunk), seen);
        if (!moves && !around<ClipRect>(&node) &&
            (ink.x < safe_.x - touching || ink.right() > safe_.right() + touching))
            tell("leaves the screen:", seen);
        const Board* const board = moves ? nullptr : boardOf(seen);
        if (board && !hasRoom(ink, *board, air))
            tell("has no room in its place:", seen);
        seen_.push_back(seen);
    }

    void tell(const std::string& fault, const Seen& seen)
    {
        faults.push_back(fmt::format("{} {} \"{}\"", seen.view ? seen.view->path() : "", fault, seen.text));
    }

    Rect screen_, safe_;
    std::vector<Seen> seen_;
    std::vector<Board> boards_;
    std::vector<Button> buttons_;
};

}

std::vector<std::string> unreadableTexts(Stage& stage)
{
    return Reader(stage).faults;
}

}
