/*
 * Builds nodes from the JSON text of a layout and puts them into their places. The constructor
 * parses the text and checks the head; addTo then makes the parts, parents before their children,
 * and notes each in placed_. arrange walks that list in the same order, so a parent has its size
 * before its children are measured against it, and it can run again after a resize. Along the way
 * a path like "/children/2" is kept, from which a fault gets its line.
 */
#include "ui/layout.h"

#include "core/log.h"
#include "core/parsing.h"
#include "ui/look.h"

#include <algorithm>

namespace vq
{

namespace
{

const std::map<std::string, float, std::less<>> edges = {
    {"left", 0}, {"bottom", 0}, {"centre", 0.5f}, {"right", 1}, {"top", 1}, {"full", 1}, {"half", 0.5f},
};

// Splits a text at its first sign: "full-32" gives part 1 and offset -32, which in a parent of 480
// makes 448. Without a sign the whole text must be an edge, and the offset stays 0.
Measure readMeasure(const Value& value)
{
    if (value.is_number())
        return {0, value.get<float>()};
    require(value.is_string(), "a number or a text like \"left+16\" is needed");
    const std::string text = value;
    const std::size_t sign = text.find_first_of("+-");
    const auto edge = edges.find(text.substr(0, sign));
    Measure measure;
    if (edge == edges.end())
        throw DataError(fmt::format("\"{}\" begins with no edge", text));
    measure.part = edge->second;
    if (sign != std::string::npos) {
        // from_chars reads a minus but refuses a plus, so only the plus is stepped over.
        const char* from = text.data() + sign + (text[sign] == '+');
        const auto [end, fault] = std::from_chars(from, text.data() + text.size(), measure.offset);
        // The number must reach the end of the text, so "left+16px" is refused.
        if (fault != std::errc() || end != text.data() + text.size())
            throw DataError(fmt::format("\"{}\" ends in no number", text));
    }
    return measure;
}

std::pair<Measure, Measure> readPair(const Value& value)
{
    if (!value.is_array() || value.size() != 2)
        throw DataError("two lengths are needed");
    return {readMeasure(value[0]), readMeasure(value[1])};
}

Vec2 readAnchor(const Value& value)
{
    if (value.is_array() && value.size() == 2)
        return {value[0].get<float>(), value[1].get<float>()};
    require(value.is_string(), "an anchor is two numbers or a word like \"top-left\"");
    return placeOf(value.get_ref<const std::string&>());
}

// Finds the line on which the value at a path like "/children/2/size" begins, for the text of an error. The file is
// known to be good JSON.
class LineFinder
{
public:
    explicit LineFinder(std::string_view text) : text_(text) {}

    // Goes down one key or list place for each piece of the path, then counts the line breaks
    // before the value. An empty path gives the line where the whole value begins. The cursor at_
    // isn't set back, so a finder is good for one search.
    int find(const std::string& path)
    {
        std::size_t from = 1;
        while (from < path.size()) {
            const std::size_t to = std::min(path.find('/', from), path.size());
            enter(path.substr(from, to - from));
            from = to + 1;
        }
        blanks();
        return 1 + static_cast<int>(std::count(text_.begin(), text_.begin() + static_cast<std::ptrdiff_t>(at_), '\n'));
    }

private:
    // Commas and colons count as blanks, so the other methods go from key to value and from one
    // entry to the next without looking for them.
    void blanks() { at_ = std::min(text_.find_first_not_of(" \t\r\n,:", at_), text_.size()); }

    std::string_view string()
    {
        const std::size_t start = ++at_;
        // A backslash takes the next character with it, so an escaped quote doesn't end the
        // string. The text comes back raw, and at_ stands behind the closing quote.
        while (text_[at_] != '"')
            at_ += text_[at_] == '\\' ? 2 : 1;
        return text_.substr(start, at_++ - start);
    }

    // Steps over one value of any kind. Brackets raise and lower the depth, and the value ends
    // when the depth is 0 and a separator or closing bracket follows.
    void skip()
    {
        blanks();
        int depth = 0;
        do {
            const char c = text_[at_];
            if (c == '"') {
                string();
                // This goes to the loop's condition, so a string that is itself the value ends the
                // loop. Brackets inside strings never reach the depth count.
                continue;
            }
            depth += c == '{' || c == '[' ? 1 : c == '}' || c == ']' ? -1 : 0;
            ++at_;
        } while (depth > 0 || (at_ < text_.size() && !std::strchr(",}] \n\r\t", text_[at_])));
    }

    void enter(const std::string& key)
    {
        blanks();
        const bool list = text_[at_++] == '[';
        // For place 2 of a list, entries 0 and 1 are skipped and at_ stops before the third. In a
        // record string() has already read the matching key, so at_ stops behind it.
        for (int place = 0;; ++place) {
            blanks();
            if (at_ >= text_.size() || text_[at_] == '}' || text_[at_] == ']')
                return;
            if (list ? std::to_string(place) == key : string() == key)
                return;
            skip();
        }
    }

    std::string_view text_;
    std::size_t at_ = 0;
};

// What every part may say, whatever its kind.
bool isCommon(std::string_view field)
{
    static const auto common = layout::fieldNames<PartOptions>();
    // "children" is read by addAll and is no field of PartOptions, so it is named here; otherwise
    // add would refuse it as misspelt.
    return field == "children" || common.contains(field);
}

// Gathers values at any depth but not the keys of records: { "button": "take" } gives "take".
void collectWords(const Value& value, std::vector<std::string>& words)
{
    if (value.is_string())
        words.push_back(value);
    else if (value.is_structured())
        for (const Value& each : value)
            collectWords(each, words);
}

// The widget that a part names; none when it names no kind. A word can be a kind here and an option there:
// { "button": "buy", "icon": "gem" } is a button.
std::string kindOf(const Value& part)
{
    // A later kind replaces an earlier one only if it has the earlier one as an option. So button
    // wins over icon whichever of them comes first.
    std::string kind;
    for (const auto& [key, value] : part.items())
        if (const WidgetKind* found = findWidgetKind(key);
            found && !isCommon(key) && (kind.empty() || found->fields.contains(kind)))
            kind = key;
    return kind;
}

}

Layout::Layout(std::string_view text, std::string file)
{
    try {
        sheet_ = std::make_shared<const Sheet>(file, parsePacked(text), std::string(text));
    } catch (const Value::parse_error& error) {
        const auto line = std::ranges::count(text.substr(0, error.byte), '\n') + 1;
        throw DataError(fmt::format("{}:{}: {}", file, line, error.what()));
    }
    checkHead();
}

void Layout::checkHead() const
{
    if (!head().is_object())
        refuse("", "a layout is a record");
    try {
        // The result is dropped: this only makes a malformed size fail now, with its line, and not
        // later when a room is known.
        sizeIn({});
    } catch (const std::exception& error) {
        refuse("/size", error.what());
    }
}

void Layout::refuse(const std::string& path, std::string_view why) const
{
    const int line = sheet_->text.empty() ? 1 : LineFinder(sheet_->text).find(path);
    throw DataError(fmt::format("{}:{}: {}", sheet_->file, line, why));
}

Size Layout::sizeIn(Size room) const
{
    const auto size = head().find("size");
    if (size == head().end())
        return {};
    const auto [width, height] = readPair(*size);
    return {width.in(room.width), height.in(room.height)};
}

std::vector<std::string> Layout::words() const
{
    std::vector<std::string> words;
    collectWords(head(), words);
    return words;
}

void Layout::addTo(Node& parent, const Insets& covered)
{
    addAll(parent, head(), "", whole);
    arrange(covered);
}

void Layout::addAll(Node& parent, const Value& all, const std::string& path, int within)
{
    const auto parts = all.find("children");
    if (parts == all.end())
        return;
    if (!parts->is_array())
        refuse(path + "/children", "children are a list");
    for (std::size_t i = 0; i < parts->size(); ++i)
        add(parent, (*parts)[i], path + "/children/" + std::to_string(i), within);
}

void Layout::add(Node& parent, const Value& part, const std::string& path, int within)
{
    if (!part.is_object())
        refuse(path, "a part is a record");
    const std::string kindName = kindOf(part);
    if (kindName.empty())
        refuse(path, "this part names no kind of widget");
    // kindOf returns only names that findWidgetKind knows, so this is not null.
    const WidgetKind& kind = *findWidgetKind(kindName);

    // Options of the widget and of the part stand side by side; a misspelt one belongs to neither.
    for (const auto& [key, value] : part.items())
        if (key != kindName && !kind.fields.contains(key) && !isCommon(key))
            refuse(path + "/" + key, fmt::format("a {} has no {}", kindName, key));
    try {
        const auto options = readRecord<PartOptions>(part);
        std::unique_ptr<Node> made = kind.make(part);
        Placed placed{.within = within};
        if (!options.at.is_null())
            std::tie(placed.x, placed.y) = readPair(options.at);
        if (!options.size.is_null()) {
            std::tie(placed.width, placed.height) = readPair(options.size);
            placed.sized = true;
        }
        // Noted before arrange changes the size, so that each pass scales from the widget's own
        // measure and not from the last result.
        if (options.cover)
            placed.cover = made->size();
        if (!options.anchor.is_null())
            made->anchor(readAnchor(options.anchor));
        made->name(part.at(kindName)).visible(options.visible).rotation(options.rotation).opacity(options.opacity);
        made->markLaidOut();
        if (options.scale != 1)
            made->setScale(options.scale);
        Node& node = parent.addChild(std::move(made), options.z);
        placed.node = node;
        placed_.push_back(std::move(placed));
        // An index stays good while placed_ grows with the children, where a pointer into it might
        // not.
        const int place = static_cast<int>(placed_.size()) - 1;
        addAll(kind.room ? kind.room(node) : node, part, path, kind.room ? roomOfItsOwn : place);
    } catch (const DataError& error) {
        // A fault from a deeper part already has its file and line; it passes through unchanged,
        // or each parent would put its own line before it.
        if (std::string_view(error.what()).starts_with(sheet_->file + ":"))
            throw;
        // A list gets its row without the file's lines. So the row is made here once more, to find the line of the
        // fault.
        if (const auto row = part.find("row"); row != part.end() && row->is_object()) {
            // Only a trial: if the row fails here, the inner refuse names the exact line. If it
            // doesn't, the whole part is refused below.
            Node room;
            addAll(room, *row, path + "/row", roomOfItsOwn);
        }
        refuse(path, error.what());
    } catch (const std::exception& error) {
        refuse(path, error.what());
    }
}

void Layout::arrange(const Insets& covered)
{
    for (Placed& placed : placed_) {
        // The node may have been removed from its parent since it was made.
        if (!placed.node || !placed.node->parent())
            continue;
        const Size& room = placed.node->parent()->size();
        const Size& own = placed.cover;
        const bool covers = own.width > 0 && own.height > 0;
        // The parent's entry comes earlier in placed_, so its covered edges are already worked out
        // in this pass.
        Insets edges = placed.within == whole          ? covered
                       : placed.within == roomOfItsOwn ? Insets()
                                                       : placed_[static_cast<std::size_t>(placed.within)].covered;
        // A part that fills its parent takes the covered edges into itself and hands them on to
        // its children; others move aside. With 44 covered at the left of a room of 800, a "full"
        // part stays 800 wide and its child at "left+16" stands at 60, while a "full-32" part gets
        // 756 - 32 = 724.
        const bool wide = covers || placed.width.fills(), high = covers || placed.height.fills();
        placed.covered = {wide ? edges.left : 0, high ? edges.bottom : 0, wide ? edges.right : 0, high ? edges.top : 0};
        edges = {wide ? 0 : edges.left, high ? 0 : edges.bottom, wide ? 0 : edges.right, high ? 0 : edges.top};
        const Size safe{room.width - edges.left - edges.right, room.height - edges.bottom - edges.top};
        if (placed.sized)
            placed.node->size(placed.width.in(safe.width), placed.height.in(safe.height));
        if (covers) {
            // The larger ratio leaves no gap and keeps the shape: a picture of 400 by 400 in a
            // room of 800 by 400 grows to 800 by 800. It also overrides a size set just above.
            const float scale = std::max(room.width / own.width, room.height / own.height);
            placed.node->size(own.width * scale, own.height * scale);
        }
        placed.node->pos(edges.left + placed.x.in(safe.width), edges.bottom + placed.y.in(safe.height));
    }
}

}
