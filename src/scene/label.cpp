/*
 * Keeps a text's layout and its node's size in step. Changes to words, style or flow end in
 * arrange(), which takes on the text's size unless a box was given; a size from outside arrives in
 * onResize() and becomes that box.
 */
#include "scene/label.h"

#include "scene/text_breaks.h"

namespace vq
{

Label::Label(std::string_view words, float fontSize, Color letters)
{
    color(letters);
    style_.size = fontSize;
    text(words);
}

Label& Label::text(std::string_view words)
{
    std::string shown = shownText(words);
    const std::size_t end = shown.size();
    block_.set(std::move(shown), {{end, style_, {}}});
    arrange();
    return *this;
}

Label& Label::style(const TextStyle& style)
{
    style_ = style;
    // Passes a copy, since text() refers to the block that is about to be refilled.
    return text(std::string(text()));
}

Label& Label::align(Vec2 place)
{
    flow_.align = place.x;
    alignY_ = place.y;
    arrange();
    return *this;
}

Label& Label::wrap(float width)
{
    boxed_ = false;
    flow_.width = width;
    arrange();
    return *this;
}

void Label::arrange()
{
    block_.arrange(flow_);
    if (boxed_)
        return;
    arranging_ = true;
    size(block_.size());
    arranging_ = false;
}

void Label::onResize()
{
    if (arranging_)
        return;
    boxed_ = true;
    flow_.width = size().width;
    arrange();
}

void Label::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    // A text 40 high in a box of 100, aligned at 0.5, is raised by 30.
    const float below = (size().height - block_.size().height) * alignY_;
    block_.draw(canvas, at * Matrix{1, 0, 0, 1, 0, below}, shade);
}

}
