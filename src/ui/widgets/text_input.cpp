/*
 * Lets the player write into a field: what is typed goes into one UTF-8 string at a byte offset,
 * the caret, and the label, placeholder and caret sprite are drawn from these two. Typing and
 * erasing redraw and then tell the listener, while text set by code is only redrawn. Writing lasts
 * as long as a node laid over the stage is held, and that node ends it on a touch outside the
 * field. A password shows bullets, so places in the label and in the text are converted into each
 * other.
 */
#include "ui/widgets/text_input.h"

#include "game/device.h"
#include "scene/stage.h"
#include "scene/text/plain_text.h"
#include "ui/look.h"

namespace vq
{

namespace
{

constexpr Vec2 fieldEdge{12, 6};
constexpr float caretWidth = 2;
constexpr int blinkTag = 1;
constexpr std::string_view bullet = "\u2022";

int characters(std::string_view text)
{
    int count = 0;
    for (std::size_t at = 0; at < text.size(); at = characterAfter(text, at))
        ++count;
    return count;
}

}

QETextInput::QETextInput(const Options& options)
    : options_(options), back_(add<Sprite>(options.image)), room_(add<ClipRect>(Size{})),
      label_(room_.add<QELabel>(TextOptions{.size = options.font, .color = options.color, .align = "top-left"})),
      placeHolder_(room_.add<QELabel>(
          TextOptions{.text = options.placeHolder, .size = options.font, .color = options.color, .align = "left"})),
      caret_(room_.add<Sprite>("plain"))
{
    label_.typed().anchor(0, 1);
    placeHolder_.anchor(0, 0.5f).opacity(130);
    caret_.anchor(0, 0).color(colorOf(options.color)).visible(false);
    setText(options.text);
    size(150, 36);
    onClick([this](const Touch& touch) {
        // Found first, as startEditing moves a long text to show its end.
        const std::size_t tapped = textPlace(label_.byteAt(label_.fromWorld(touch.at())));
        // This puts the caret at the end, so the tapped place is set after it. If writing is
        // already under way it returns at once, and the tap just moves the caret.
        startEditing();
        at_ = std::min(tapped, text_.size());
        placeCaret();
    });
}

QETextInput& QETextInput::onEdit(Owner& owner, std::function<void(Edit)> handler)
{
    edited_.bind(owner, std::move(handler));
    return *this;
}

void QETextInput::setText(std::string_view text)
{
    // Emptied first, so that insert measures the limits against nothing. While the player is
    // writing, the caret then ends up behind the new text.
    text_.clear();
    at_ = 0;
    insert(text);
    if (!editing())
        at_ = 0; // its beginning is what one reads first
    refresh();
}

// Takes as much of the text as there is room for.
void QETextInput::insert(std::string_view text)
{
    std::string fresh = shownText(text);
    if (!options_.lines)
        std::ranges::replace(fresh, '\n', ' ');
    // Both limits cut between whole characters. With maxBytes 10 and 8 bytes held, "éé" gives next
    // = 2, which fits, then 4, which would make 12, so one is taken. Nothing is redrawn here; the
    // callers do that.
    int free = options_.maxLength > 0 ? options_.maxLength - characters(text_) : std::numeric_limits<int>::max();
    std::size_t end = 0;
    while (end < fresh.size() && free-- > 0) {
        const std::size_t next = characterAfter(fresh, end);
        if (options_.maxBytes > 0 && text_.size() + next > static_cast<std::size_t>(options_.maxBytes))
            break;
        end = next;
    }
    text_.insert(at_, fresh, 0, end);
    at_ += end;
}

void QETextInput::erase(std::size_t from, std::size_t to)
{
    text_.erase(from, to - from);
    at_ = from;
}

void QETextInput::typed(const std::string& utf8)
{
    insert(utf8);
    changed();
}

void QETextInput::editKey(const std::string& key)
{
    // Steps by whole characters, so that erasing can't leave half a UTF-8 sequence behind.
    const std::size_t before = characterBefore(text_, at_), after = characterAfter(text_, at_);
    if (key == "backspace" && at_ > 0) {
        erase(before, at_);
        return changed();
    }
    if (key == "delete" && at_ < text_.size()) {
        erase(at_, after);
        return changed();
    }
    if (key == "return") {
        if (options_.lines)
            return typed("\n");
        edited_.raise(Edit::returned);
        return stopEditing();
    }
    at_ = key == "left" ? before : key == "right" ? after : key == "home" ? 0 : key == "end" ? text_.size() : at_;
    placeCaret();
}

void QETextInput::changed()
{
    refresh();
    edited_.raise(Edit::changed);
}

void QETextInput::startEditing()
{
    if (editing() || !stage())
        return;
    Node& outside = stage()->root().add<Node>();
    outside.anchor(0, 0).size(stage()->size()).z(std::numeric_limits<int>::max());
    outside.onTouch([this](Touch& touch) {
        if (!containsWorld(touch.at()))
            stopEditing();
        return false;
    });
    // From here on editing() is true, which placeCaret needs to show the caret.
    outside_ = outside;
    if (const auto& window = Device::current().window)
        window->startText(*this, worldBounds());
    at_ = text_.size();
    placeCaret();
    edited_.raise(Edit::began);
}

void QETextInput::stopEditing()
{
    if (!editing())
        return;
    outside_->removeSelf();
    // Dropped before the rest, so that placeCaret hides the caret and a further call, as from a
    // listener or onExit, returns at once.
    outside_ = {};
    if (const auto& window = Device::current().window)
        window->stopText(*this);
    at_ = 0;
    placeCaret();
    edited_.raise(Edit::ended);
}

void QETextInput::onResize()
{
    back_.size(size()).pos(size().width / 2, size().height / 2);
    room_.anchor(0, 0).size(size().width - 2 * fieldEdge.x, size().height - 2 * fieldEdge.y).pos(fieldEdge);
    if (options_.lines)
        label_.wrap(room_.size().width - caretWidth);
    placeHolder_.shrink(room_.size().width);
    placeHolder_.pos(0,
                     options_.lines ? room_.size().height - placeHolder_.size().height / 2 : room_.size().height / 2);
    placeCaret();
}

void QETextInput::refresh()
{
    std::string shown = text_;
    if (options_.password) {
        shown.clear();
        for (int i = characters(text_); i > 0; --i)
            shown += bullet;
    }
    label_.plain(shown);
    placeHolder_.visible(text_.empty());
    placeCaret();
}

std::size_t QETextInput::shownPlace(std::size_t byte) const
{
    // A password shows one bullet of 3 bytes for each character. In "aéb" the place before b is
    // byte 3, after 2 characters, so it is byte 6 in the label. textPlace goes back by walking 6 /
    // 3 = 2 characters from the start, to byte 3.
    return options_.password ? bullet.size() * static_cast<std::size_t>(characters(text_.substr(0, byte))) : byte;
}

std::size_t QETextInput::textPlace(std::size_t shownByte) const
{
    if (!options_.password)
        return shownByte;
    std::size_t at = 0;
    for (std::size_t i = 0; i < shownByte / bullet.size(); ++i)
        at = characterAfter(text_, at);
    return at;
}

// The text moves so far that the caret stays in sight.
void QETextInput::placeCaret()
{
    const Size& room = room_.size();
    const Size words = label_.size();
    const float top = options_.lines ? room.height : (room.height + words.height) / 2;
    const Rect caret = label_.caret(shownPlace(at_));
    const float bottom = top - words.height + caret.y;
    // Moves the text only as far as needed. In a room 126 wide a caret at x 200 gives 126 - 2 -
    // 200 = -76, so it stands at 124, just inside the right edge. With several lines, a caret
    // below the lower edge lifts the text by that much.
    const Vec2 shift{std::min(0.0f, room.width - caretWidth - caret.x), std::max(0.0f, options_.lines ? -bottom : 0)};
    label_.pos(Vec2{0, top} + shift);
    caret_.size(caretWidth, caret.height).pos(Vec2{caret.x, bottom} + shift);
    caret_.visible(editing());
    // Started anew on each call, so the caret stays lit for the first half second after a key.
    caret_.stop(blinkTag);
    if (editing())
        caret_.run(forever(sequence(wait(0.5), hide(), wait(0.5), show())), blinkTag);
}

}
