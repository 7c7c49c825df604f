/*
 * Turns markup into parts of text with their styles, links and pictures, and shows such parts as
 * one block with nodes standing among the letters. readMarkup() cuts the markup into parts, show()
 * joins them to one string with a span for each, and arrange() lays that out and moves the nodes
 * to the room left for them. Spans and links have the same order, so the index of a touched span
 * finds its link.
 */
#include "scene/text/rich_text.h"

#include "scene/sprite.h"
#include "scene/text/plain_text.h"

#include <charconv>

namespace vq
{

// ---- Markup

namespace
{

constexpr std::string_view blanks = " \t\r\n";
constexpr std::string_view pictureSign = "\ufffc";
constexpr float linkTolerance = 20;
constexpr int mostNested = 16; // deeper ones stay text

// For nothing but blanks, begin is the text's length and the count wraps around or is 0; substr()
// then gives an empty view.
std::string_view trimmed(std::string_view text)
{
    const std::size_t begin = std::min(text.find_first_not_of(blanks), text.size());
    return text.substr(begin, text.find_last_not_of(blanks) + 1 - begin);
}

// What follows the digits is ignored, so "24px" gives 24; zero, negative numbers and anything from
// 1000 up give the other value.
float number(std::string_view text, float otherwise)
{
    float value = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), value);
    return fault == std::errc() && value > 0 && value < 1000 ? value : otherwise;
}

bool isName(char letter)
{
    // The cast matters: bytes of UTF-8 beyond ASCII may be negative as char, and isalnum() isn't
    // defined for those.
    return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_';
}

// Reads by recursion: read() finds elements, show() works out their look and reads what is inside
// them with it. The parts come out in the order of the text.
class MarkupReader
{
public:
    explicit MarkupReader(const ColorNames& colors) : colors_(colors) {}

    // What the elements around a text say of it.
    struct Look {
        TextStyle style;
        std::string link, picture;
        float scale = 1;
        bool centred = false;
    };

    // In "Hi <b bold=true>you</b>!" the element begins at 3 and is 20 long, so the parts are "Hi
    // ", a bold "you", and "!" from 23 on. A < that begins no element stays in the text, and the
    // search goes on behind it.
    void read(std::string_view text, const Look& look, int depth = 0)
    {
        std::size_t read = 0;
        for (std::size_t at = text.find('<'); at != std::string_view::npos;) {
            const std::optional<Element> element = depth < mostNested ? elementAt(text.substr(at)) : std::nullopt;
            if (element) {
                add(text.substr(read, at - read), look);
                show(*element, look, depth);
                read = at + element->length;
            }
            at = text.find('<', element ? read : at + 1);
        }
        add(text.substr(read), look);
    }

    std::vector<TextPart> parts;

private:
    // Views into the markup, so it must outlive them. The length reaches from the < of the start
    // tag past the > of the end tag.
    struct Element {
        std::string_view attributes, inside;
        std::size_t length;
    };

    // The element that the text begins with, if it is one.
    static std::optional<Element> elementAt(std::string_view text)
    {
        const std::size_t close = text.find('>');
        if (close == std::string_view::npos)
            return {};
        const std::string_view head = trimmed(text.substr(1, close - 1));
        if (head == "br" || head == "br/" || head == "br /")
            return Element{{}, "\n", close + 1};
        const auto nameEnd = std::find_if_not(head.begin(), head.end(), isName) - head.begin();
        const std::string_view name = head.substr(0, static_cast<std::size_t>(nameEnd));
        // A tag without any attribute, other than a line break, is no element and stays visible.
        if (name.empty() || head.find('=') == std::string_view::npos)
            return {};
        const std::size_t end = findEnd(text, close + 1, name);
        if (end == std::string_view::npos)
            return {};
        // In <color=red> the name is an attribute as well.
        const bool both = head.size() > name.size() && head[name.size()] == '=';
        return Element{both ? head : head.substr(name.size()), text.substr(close + 1, end - close - 1),
                       text.find('>', end) + 1};
    }

    void show(const Element& element, const Look& outer, int depth)
    {
        // A copy, so that what the attributes change ends with the element.
        Look look = outer;
        for (std::string_view rest = trimmed(element.attributes); !rest.empty(); rest = trimmed(rest))
            rest = readAttribute(rest, look);
        // Only the outermost centred element makes a block; one inside it goes on in the same
        // line.
        const bool block = look.centred && !outer.centred;
        if (block && !atLineStart_)
            add("\n", outer);
        if (look.picture.empty())
            read(element.inside, look, depth + 1);
        else
            add(pictureSign, look);
        // The line feed waits until more text comes, so a block at the end leaves no empty line
        // below it.
        newLine_ = newLine_ || block;
    }

    // The end tag that belongs to an element of this name, past others of its kind inside.
    static std::size_t findEnd(std::string_view text, std::size_t from, std::string_view name)
    {
        // In "<a x=1>1<a x=2>2</a>3</a>" the count goes to 2, back to 1 at the first end tag and
        // to 0 at the second, which is the one wanted.
        int open = 1;
        for (std::size_t at = text.find('<', from); at != std::string_view::npos; at = text.find('<', at + 1)) {
            std::string_view tag = text.substr(at + 1);
            const bool ends = tag.starts_with('/');
            tag.remove_prefix(ends ? 1 : 0);
            // The name must end here too: for "b", a tag "br" doesn't count.
            if (!tag.starts_with(name) || tag.size() == name.size() || isName(tag[name.size()]))
                continue;
            if (!ends)
                ++open;
            else if (tag[name.size()] == '>' && --open == 0)
                return at;
        }
        return std::string_view::npos;
    }

    // Obeys the first attribute and gives what comes after it.
    std::string_view readAttribute(std::string_view text, Look& look) const
    {
        const std::size_t equals = text.find_first_of(std::string("=").append(blanks));
        // A word without = is skipped. Each call takes at least one character away, which is what
        // ends the loop in show().
        if (equals == std::string_view::npos || text[equals] != '=')
            return equals == std::string_view::npos ? "" : text.substr(equals);
        const std::string_view key = text.substr(0, equals);
        text.remove_prefix(equals + 1);
        const bool quoted = text.starts_with('\'') || text.starts_with('"');
        // From "red" in quotes followed by size=20, end is 4, the value is red and the rest begins
        // after the closing quote. If that quote is missing, the value is all that remains.
        const std::size_t end = std::min(quoted ? text.find(text.front(), 1) : text.find_first_of(blanks), text.size());
        const std::string_view value = quoted ? text.substr(1, end - 1) : text.substr(0, end);

        if (key == "color")
            look.style.color = colors_(value).value_or(look.style.color);
        else if (key == "size")
            look.style.size = number(value, look.style.size);
        else if (key == "bold")
            look.style.face = value == "true" ? Face::bold : Face::plain;
        else if (key == "effectType" && value == "1")
            look.style.outline = 2;
        else if (key == "effectType" && value == "2")
            look.style.shadow = {1, -1};
        else if (key == "link")
            look.link = value;
        else if (key == "img")
            look.picture = value;
        else if (key == "scale")
            look.scale = number(value, 1);
        else if (key == "align")
            look.centred = value == "center";
        return text.substr(std::min(end + (quoted ? 1 : 0), text.size()));
    }

    void add(std::string_view text, const Look& look)
    {
        if (text.empty())
            return;
        // A lone line feed does the job of the waiting one. So two centred blocks in a row, where
        // show() adds a line feed before the second, get one break between them and not two.
        if (std::exchange(newLine_, false) && text != "\n")
            parts.push_back({.text = "\n", .style = look.style});
        atLineStart_ = text.back() == '\n';
        parts.push_back({.text = std::string(text),
                         .style = look.style,
                         .link = look.link,
                         .picture = look.picture,
                         .scale = look.scale,
                         .centred = look.centred});
    }

    const ColorNames& colors_;
    bool atLineStart_ = true;
    bool newLine_ = false; // a centred block has ended: what comes next stands below it
};

}

std::vector<TextPart> readMarkup(std::string_view markup, const TextStyle& style, const ColorNames& colors)
{
    // Cut before reading: an element that loses its end tag by this is shown as text.
    MarkupReader reader(colors);
    reader.read(markup.substr(0, longestText), {.style = style});
    return std::move(reader.parts);
}

// ---- The node

RichText& RichText::show(std::vector<TextPart> parts)
{
    // The list is emptied first, then the nodes of the former text leave the stage; those that are
    // already gone are passed over.
    for (const Guest& guest : std::exchange(guests_, {}))
        if (guest.node)
            guest.node->removeSelf();
    links_.clear();
    std::string text;
    std::vector<TextBlock::Span> spans;
    for (TextPart& part : parts) {
        if (!part.picture.empty()) {
            part.node = std::make_unique<Sprite>(part.picture);
            part.node->setScale(part.scale);
        }
        Size room;
        if (part.node) {
            const Rect bounds = part.node->bounds();
            room = {bounds.width, bounds.height};
            const Vec2 scale = part.node->scale();
            // The span's index is taken before the span is added below. The scale is kept as it
            // was at first, for arrange() to start from.
            guests_.push_back({Weak<Node>(&addChild(std::move(part.node))), spans.size(), scale});
            text += pictureSign;
        } else {
            // plainText() closes open isolates and wraps text that runs to the left, so a part
            // can't turn its neighbours around; shownText() then brings back the signs that it
            // hid.
            text += shownText(plainText(part.text));
        }
        // A span ends where the joined text now ends, and begins where the one before it ended.
        spans.push_back({text.size(), part.style, room, part.centred});
        links_.push_back(std::move(part.link));
    }
    block_.set(std::move(text), std::move(spans));
    return arrange();
}

RichText& RichText::flow(float width, bool shrink)
{
    flow_.width = width;
    flow_.shrink = shrink;
    return arrange();
}

RichText& RichText::align(float place)
{
    flow_.align = place;
    return arrange();
}

RichText& RichText::lineSpacing(float units)
{
    flow_.spacing = units;
    return arrange();
}

RichText& RichText::arrange()
{
    block_.arrange(flow_);
    size(block_.size());
    for (const Guest& guest : guests_) {
        if (!guest.node)
            continue;
        if (flow_.shrink)
            guest.node->setScale(guest.scale.x * block_.shrunk(), guest.scale.y * block_.shrunk());
        // Always from the first scale, so repeated layouts don't add up: 2 at a shrinkage of 0.5
        // gives 1 each time.
        const Rect room = block_.roomOf(guest.span);
        // The node's anchor goes to the same place in its room: with an anchor of (0.5, 0.5), a
        // room of 30 by 20 at (40, 10) puts it at (55, 20).
        guest.node->pos(Vec2{room.x, room.y} + guest.node->anchor() * Vec2{room.width, room.height});
    }
    return *this;
}

// Empty both beside the text and on a part without a link.
std::string RichText::linkAt(Vec2 world) const
{
    const std::optional<std::size_t> part = block_.spanAt(fromWorld(world));
    return part ? links_[*part] : std::string();
}

void RichText::onLink(std::function<void(const std::string&)> step)
{
    // The link is the one under the finger when the touch began, kept in the closure until it
    // ends. A finger that has moved too far by then follows none.
    onTouch([this, step = std::move(step), link = std::string()](Touch& touch) mutable {
        if (touch.began())
            link = linkAt(touch.at());
        else if (touch.ended() && distance(touch.at(), touch.finger.start) <= linkTolerance)
            step(std::string(link)); // it may show another text
        return !link.empty();
    });
}

}
