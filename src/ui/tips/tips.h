#pragma once

#include "core/clock.h"
#include "ui/icons/icon.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

// How a card stands, where not as usual.
struct TipsOptions {
    bool bolClick = false;  // no touch closes it: whoever opened it does
    std::optional<Vec2> at; // its left top corner on the screen; it is moved as far as it takes to be seen whole
};

// The card that tells about what the player has just touched. It stands beside that and leaves at the next touch,
// which may already open another one.
//
// A card is a stack of rows, from top to bottom. What it tells about is a record, and a function beside the record says
// which rows it gets:
//
//     void explain(QEIconTips& tips, const MountTips& mount);
//     showTips(icon, MountTips{...});
//
// All words are keys, or markup as it stands.
class QEIconTips : public Node
{
public:
    struct Head {
        IconData icon;
        IconType style = IconType::ITEM;
        std::string title;
        std::string color = "goldwhite"; // of the title
        std::string note;                // at the right: a level
        std::string under;               // below the title, in green
    };

    QEIconTips();

    // Before its first row, for a card that isn't as wide as most.
    void setTipWidth(float width) { width_ = width; }

    void head(const Head& head);
    // Between two parts of the card.
    void line();
    void title(std::string_view text, std::string_view color = "goldwhite");
    void text(std::string_view text, std::string_view color = "ricewhite");
    // A name on the left and what it amounts to on the right, with what has been added to that in green.
    void value(std::string_view name, std::string_view amount, std::string_view added = {},
               std::string_view color = "ricewhite");
    // The only row of its card, which is then as wide as the words need.
    void only(std::string_view text);
    // Side by side, each in the middle of its column.
    void columns(const std::vector<std::string>& texts, std::string_view color = "ricewhite");
    // As many in a row as fit.
    void icons(const std::vector<IconData>& icons, IconType style = IconType::ITEM);
    // Counts down to a moment of the server's clock; `then` follows at zero.
    void countDown(std::string_view name, const ServerTime& clock, double end, std::function<void()> then = {});
    // Closes the card before it does its work.
    void button(std::string_view text, std::function<void()> step, bool enabled = true);

    void close() { removeSelf(); }
    // Puts the finished card beside something on the stage.
    void standBeside(const Node& it, const TipsOptions& options = {});
    // What it then covers of the screen, with all its rows.
    Rect place() const { return card_.worldBounds(); }

    // The left top corner of a card of this size beside something on a screen of that size: on its left where there is
    // room, as high as its upper edge where there is room, and always whole.
    static Vec2 placeBeside(const Rect& it, Size card, const Rect& room);

private:
    // Puts a part `x` units from the left, its upper edge where the next row begins.
    Node& put(std::unique_ptr<Node> part, float x, float anchorX = 0);
    QERichText& words(std::string_view text, std::string_view color, float x, float width, float align = 0);
    void next(float height, float gap = 6);

    Node& card_;
    Node& rows_; // its origin is the card's left top corner
    float width_ = 370;
    float depth_; // of the rows so far
};

// A text and nothing else.
void explain(QEIconTips& tips, std::string_view text);

QEIconTips& showTips(Node& beside, std::unique_ptr<QEIconTips> tips, const TipsOptions& options = {});

template <class Facts>
QEIconTips& showTips(Node& beside, const Facts& facts, const TipsOptions& options = {})
{
    auto tips = std::make_unique<QEIconTips>();
    explain(*tips, facts);
    return showTips(beside, std::move(tips), options);
}

}
