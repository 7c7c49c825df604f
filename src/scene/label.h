#pragma once

#include "scene/node.h"
#include "scene/text_block.h"

namespace vq
{

// A text on the stage, in any language. Its letters take the node's colour. It has the text's size, known at once,
// until it is given another: then lines wrap at the width and the text stands in that box as it is aligned.
class Label : public Node
{
public:
    Label() : Label(std::string_view()) {}
    explicit Label(std::string_view text, float fontSize = 20, Color letters = Color());

    Label& text(std::string_view text);
    const std::string& text() const { return block_.text(); }

    Label& style(const TextStyle& style);
    const TextStyle& style() const { return style_; }

    // Where the text stands in its box: (0, 0) left bottom, (1, 1) right top. Lines are aligned alike.
    Label& align(Vec2 place);
    Label& align(float x, float y) { return align(Vec2{x, y}); }
    // Lines wrap at this width, and the label grows downwards with them; 0 means one line a paragraph.
    Label& wrap(float width);

    // The room that the text itself takes.
    const Size& textSize() const { return block_.size(); }

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;
    void onResize() override;

private:
    void arrange();

    TextStyle style_;
    TextBlock block_;
    TextBlock::Flow flow_;
    float alignY_ = 0.5f;
    bool boxed_ = false;     // somebody gave it a size
    bool arranging_ = false; // the size that changes is the label's own doing
};

}
