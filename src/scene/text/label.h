#pragma once

#include "scene/node.h"
#include "scene/text/text_block.h"

namespace vq
{

// A text on the stage, in any language. It has the text's size, known at once, until it is given another: then its
// lines wrap in that box and stand in it as they are aligned. Its colour is the node's own.
class Label : public Node
{
public:
    Label() : Label(std::string_view()) {}
    explicit Label(std::string_view text, float fontSize = 20, Color letters = Color())
        : Label(text, TextStyle{.size = fontSize, .color = letters})
    {
    }
    Label(std::string_view text, const TextStyle& style);

    Label& text(std::string_view text);
    const std::string& text() const { return block_.text(); }

    Label& style(const TextStyle& style);
    TextStyle style() const;
    // Fills the letters with a picture, for titles; an empty one ends that.
    Label& fill(Picture picture);

    // Where the text stands in its box: (0, 0) left bottom, (1, 1) right top. Lines are aligned alike.
    Label& align(Vec2 place);
    Label& align(float x, float y) { return align(Vec2{x, y}); }
    // Lines wrap at this width, so that they look well, and the label gets as high as they need; 0 means one line a
    // paragraph.
    Label& wrap(float width) { return flow(width, false); }
    // Letters get smaller where a line would be wider than this. With a `height`, the text first takes as many lines as
    // fit into that.
    Label& shrink(float width, float height = 0)
    {
        flow_.height = height;
        return flow(width, true);
    }
    // What goes beyond so many lines becomes an ellipsis.
    Label& maxLines(int lines);
    Label& lineSpacing(float units);
    // For a text that is still being written: a line keeps its words while the next one grows.
    Label& typed();

    // The room that the text itself takes.
    Size textSize() const { return {block_.textWidth(), block_.size().height}; }
    // How the text came out, and where its origin is.
    const TextBlock& block() const { return block_; }
    Vec2 origin() const;

    // For carets: where the one before the character at `byte` stands, and which place is nearest to a point.
    Rect caret(std::size_t byte) const;
    std::size_t byteAt(Vec2 point) const { return block_.byteAt(point - origin()); }

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;
    void onResize() override;

private:
    Label& set(std::string shown);
    Label& flow(float width, bool shrink);
    Label& arrange();

    TextStyle style_;
    TextBlock block_;
    TextBlock::Flow flow_;
    float alignY_ = 0.5f;
    bool boxed_ = false;     // somebody gave it a size
    bool arranging_ = false; // the size that changes is the label's own doing
};

}
