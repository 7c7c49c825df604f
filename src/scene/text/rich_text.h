#pragma once

#include "scene/node.h"
#include "scene/text/text_block.h"

namespace vq
{

// A part of a rich text: words with a look, or a picture or a node that stands between them.
struct TextPart {
    std::string text;
    TextStyle style;
    std::string link;           // heard when somebody taps it
    std::string picture;        // by name, in place of the text
    float scale = 1;            // of the picture
    std::unique_ptr<Node> node; // in place of the text
    bool centred = false;       // with its whole line
};

// Reads markup into parts, starting from a look:
//
//     Pay <font color='#01a6c9' size=24>{1}</font> for this?<br/>
//     <color=QEColor.orange link=ann>[Ann]</color> <a img=icon_gold scale=0.5></a>
//     <div align='center'>The end</div>
//
// What an element does is said by its attributes: color, size, bold, effectType (1 outline, 2 shadow), link, img with
// scale, align; its name only joins its two ends. Whatever else looks like markup is text. Words of players go in
// through `plainText`, so that nothing in them is obeyed.
using ColorNames = std::function<std::optional<Color>(std::string_view)>;
std::vector<TextPart> readMarkup(std::string_view markup, const TextStyle& style, const ColorNames& colors);

// A text of many looks, with pictures, living nodes and links. Its size is known at once.
class RichText : public Node
{
public:
    RichText() = default;
    explicit RichText(std::vector<TextPart> parts) { show(std::move(parts)); }

    RichText& show(std::vector<TextPart> parts);
    // Lines wrap at this width; 0 means one line a paragraph.
    RichText& wrap(float width) { return flow(width, false); }
    // Letters and pictures get smaller where a line would be wider than this, or the lines higher than such a room.
    RichText& shrink(float width, float height = 0)
    {
        flow_.height = height;
        return flow(width, true);
    }
    // Where lines stand: 0 left, 0.5 centre, 1 right.
    RichText& align(float place);
    RichText& lineSpacing(float units);

    // Without the markup; U+FFFC stands for a picture or node.
    const std::string& text() const { return block_.text(); }
    Size textSize() const { return {block_.textWidth(), block_.size().height}; }
    const TextBlock& block() const { return block_; } // how the text came out

    // Links take touches only once somebody listens.
    void onLink(std::function<void(const std::string& link)> step);

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override { block_.draw(canvas, at, shade); }

private:
    struct Guest {
        Weak<Node> node;
        std::size_t span;
        Vec2 scale; // its own
    };

    RichText& flow(float width, bool shrink);
    RichText& arrange();
    std::string linkAt(Vec2 world) const;

    TextBlock block_;
    TextBlock::Flow flow_;
    std::vector<std::string> links_; // of each part
    std::vector<Guest> guests_;      // the pictures and nodes between the words
};

}
