/*
 * Keeps a text, its style and the rules for its flow, and lays the text out anew after each change
 * of them. Setters store their value and end in arrange(), which gives the node the text's size
 * unless somebody else has given it one. The colour lives in the node, so the stored style has a
 * neutral one and style() puts the two together again.
 */
#include "scene/text/label.h"

#include "scene/text/plain_text.h"

namespace vq
{

Label::Label(std::string_view words, const TextStyle& look)
{
    color(look.color);
    style_ = look;
    style_.color = Color();
    set(shownText(words));
}

Label& Label::text(std::string_view words)
{
    // Compared as it is shown, so that a text that stays the same costs no new layout.
    std::string shown = shownText(words);
    return shown == text() ? *this : set(std::move(shown));
}

Label& Label::style(const TextStyle& look)
{
    color(look.color);
    style_ = look;
    style_.color = Color();
    return set(text());
}

Label& Label::set(std::string shown)
{
    const std::size_t end = shown.size();
    block_.set(std::move(shown), {{end, style_, {}}});
    return arrange();
}

TextStyle Label::style() const
{
    TextStyle look = style_;
    look.color = color();
    return look;
}

Label& Label::fill(Picture picture)
{
    block_.fill(std::move(picture));
    return *this;
}

Label& Label::align(Vec2 place)
{
    flow_.align = place.x;
    alignY_ = place.y;
    return arrange();
}

Label& Label::maxLines(int lines)
{
    flow_.maxLines = lines;
    return arrange();
}

Label& Label::lineSpacing(float units)
{
    flow_.spacing = units;
    return arrange();
}

Label& Label::typed()
{
    flow_.typed = true;
    return arrange();
}

Label& Label::flow(float width, bool shrink)
{
    // Gives up a size set from outside: the label follows its text again.
    boxed_ = false;
    flow_.width = width;
    flow_.shrink = shrink;
    return arrange();
}

Label& Label::arrange()
{
    block_.arrange(flow_);
    if (!boxed_) {
        // Without this mark onResize() would take the label's own size for a given one and wrap
        // the text at it from then on.
        arranging_ = true;
        size(block_.size());
        arranging_ = false;
    }
    return *this;
}

void Label::onResize()
{
    if (arranging_)
        return;
    boxed_ = true;
    flow_.width = size().width;
    arrange();
}

// Where the text's left bottom corner stands in the label.
Vec2 Label::origin() const
{
    // A text 120 wide in a label 200 wide, aligned at 0.5, begins at 40.
    return {(size().width - block_.size().width) * flow_.align, (size().height - block_.size().height) * alignY_};
}

Rect Label::caret(std::size_t byte) const
{
    Rect caret = block_.caret(byte);
    caret.x += origin().x;
    caret.y += origin().y;
    return caret;
}

void Label::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    block_.draw(canvas, at * Matrix{1, 0, 0, 1, origin().x, origin().y}, shade);
}

}
