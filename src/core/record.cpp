/*
 * Does the work on a Value that the templates of the header ask for: reads single values, walks
 * lists and maps, and finds the members of a record. Each reader is told its Place, a chain of
 * links on the stack that says whether to read strictly or loosely and where faults are noted.
 * Strict reading throws DataError at what doesn't fit, loose reading converts and clamps first. A
 * fault climbs to the nearest readPart, which drops that part if the Place has a LeftOut, and
 * otherwise passes it on.
 */
#include "core/record.h"

#include "core/log.h"
#include "core/parsing.h"

#include <algorithm>

namespace vq
{

namespace
{

constexpr double exact = 9007199254740992.0; // up to here a double knows every whole number

// What a server writes where it has nothing to say.
bool isBlank(const Value& value)
{
    return value.is_null() || value == false || (value.is_string() && value.get_ref<const std::string&>().empty());
}

// An empty list and an empty map are the same everywhere.
bool isEmpty(const Value& value, const record::Place& place)
{
    return (value.is_structured() && value.empty()) || (place.fromWire && (isBlank(value) || value == 0));
}

// "12" is a number and no word, while an empty text counts as a word here.
bool isWord(const Value& value)
{
    return value.is_string() && !numberIn(value.get_ref<const std::string&>());
}

// Null, false and "" give 0, true gives 1, "12" gives 12. Other texts, lists and maps throw.
double looseNumber(const Value& value, const record::Place& place)
{
    if (value.is_number())
        return value.get<double>();
    if (isBlank(value) || value == true)
        return value == true;
    const auto number = value.is_string() ? numberIn(value.get_ref<const std::string&>()) : std::nullopt;
    if (!number)
        record::wrong(place, "a number", value);
    return *number;
}

std::int64_t looseWhole(const Value& value, Range limits, const record::Place& place)
{
    // Items of a list or a map have no range of their own, so the search goes outwards to the
    // member that holds them.
    const record::Place* member = &place;
    while (!member->range && member->outer)
        member = member->outer;
    const Range range = member->range ? *member->range : Range();
    // Clamped while it is still a double, as casting one that doesn't fit an int64 is undefined.
    // The cast cuts off the fraction: 3.7 becomes 3.
    const auto whole = static_cast<std::int64_t>(std::clamp(looseNumber(value, place), -exact, exact));
    // The limits of the type come last and win over the member's range, so that the caller's cast
    // loses nothing.
    return std::clamp(std::clamp(whole, range.least, range.most), limits.least, limits.most);
}

// The text must be a number to its very end: "5 " and "5.0" are none, nor is one too large for 64
// bits.
std::optional<std::int64_t> wholeIn(std::string_view text)
{
    std::int64_t whole = 0;
    const char* const end = text.data() + text.size();
    const auto [last, fault] = std::from_chars(text.data(), end, whole);
    return fault == std::errc() && last == end ? std::optional(whole) : std::nullopt;
}

// The members of a list are named by their places.
const Value* memberOf(const Value& record, std::string_view name)
{
    if (record.is_array()) {
        // As an unsigned number, -1 is larger than the size of a list, so a name that is no number
        // finds nothing.
        const auto place = static_cast<std::size_t>(wholeIn(name).value_or(-1));
        return place < record.size() ? &record[place] : nullptr;
    }
    const auto found = record.find(name);
    return found == record.end() ? nullptr : &*found;
}

// Reads one part. With a `leftOut`, a part that makes no sense is noted there, and the rest is read all the same.
void readPart(const Value& part, const record::Place& place, record::Step step)
{
    if (!place.leftOut)
        return step(part, place);
    // Parts lie within parts, and the innermost one that can do without the fault catches it, so
    // as little as possible is lost. Errors of other kinds pass through.
    try {
        step(part, place);
    } catch (const DataError& fault) {
        place.leftOut->add(place, fault);
    }
}

// A list with gaps travels as a map from the numbers of its places. Items with other keys come last.
void eachNumbered(const Value& map, const record::Place& place, record::Step step)
{
    std::vector<std::pair<std::int64_t, const Value::object_t::value_type*>> items;
    for (const auto& entry : map.get_ref<const Value::object_t&>())
        items.emplace_back(wholeIn(entry.first).value_or(INT64_MAX), &entry);
    // By number, 2 comes before 10, which sorting by text would turn around. The stable sort keeps
    // entries without a number in the order of the map.
    std::ranges::stable_sort(items, {}, [](const auto& item) { return item.first; });
    for (const auto& [number, entry] : items)
        readPart(entry->second, {&place, entry->first}, step);
}

}

// Reports once, when the reading is over: three parts make the first fault "and 2 more". After
// forget() there is nothing to tell.
record::LeftOut::~LeftOut()
{
    if (places_.size() == 1)
        report("left out: " + first_);
    else if (!places_.empty())
        report(fmt::format("left out: {}, and {} more", first_, places_.size() - 1));
}

void record::LeftOut::add(const Place& place, const DataError& fault)
{
    if (places_.empty())
        first_ = fault.what();
    // Kept as a pointer of its own, because the Place and the names in it are gone once the
    // reading returns.
    places_.push_back(place.pointer());
}

Value record::LeftOut::mended(Value record, const Value& before) const
{
    // Not in a list, where the same entry may have had another place before.
    for (const auto& place : places_)
        if (before.contains(place) && before.at(place.parent_pointer()).is_object())
            record[place] = before.at(place);
    return record;
}

// The default covers `unread` too: it is written for everyone, and only withMember passes over it
// when reading from the wire.
bool record::Marks::isWritten(WrittenFor reader) const
{
    switch (mark) {
    case Mark::apart:
        return reader != WrittenFor::comparison;
    case Mark::clientOnly:
        return reader == WrittenFor::itself;
    case Mark::serverOnly:
        return reader == WrittenFor::itself || reader == WrittenFor::store;
    default:
        return true;
    }
}

// Called after settle has changed everything, so an observer never sees a record that is half old
// and half new.
void record::spread(const News& news)
{
    for (const auto& tell : news)
        tell();
}

void record::wrong(const Place& place, std::string_view expected, const Value& found)
{
    const std::string path = place.text();
    throw DataError(fmt::format("{}{}{}, not {}", path, path.empty() ? "" : ": ", expected, found.type_name()));
}

void record::missing(const Place& place, std::string_view field)
{
    throw DataError(fmt::format("{}: is missing", Place{&place, field}.text()));
}

// Joins the names from the outside in, as in "items.3.gold". An empty name adds no dot, so a
// record read without a name gives just "gold".
std::string record::Place::text() const
{
    const std::string path = outer ? outer->text() : std::string();
    return path.empty() || name.empty() ? path + std::string(name) : path + "." + std::string(name);
}

// The outermost name is only a label for messages and no key in the data, so it isn't part of the
// pointer.
Value::json_pointer record::Place::pointer() const
{
    return outer ? outer->pointer() / std::string(name) : Value::json_pointer();
}

bool record::readBool(const Value& value, const Place& place)
{
    // The two words come first, as looseNumber would throw at them. Otherwise all but 0 is true,
    // so "0" is false and 2 is true.
    if (place.fromWire)
        return value == "true" || (value != "false" && looseNumber(value, place) != 0);
    if (!value.is_boolean() && !(value.is_number_integer() && (value == 0 || value == 1)))
        wrong(place, "true or false", value);
    return value.is_boolean() ? value.get<bool>() : value == 1;
}

std::int64_t record::readWhole(const Value& value, Range limits, const Place& place)
{
    if (place.fromWire)
        return looseWhole(value, limits, place);
    std::optional<std::int64_t> whole;
    if (value.is_number_float()) {
        // Some writers turn 3 into 3.0, which is taken; 3.5 isn't, nor is anything from 2^53 on,
        // where a double may stand for its neighbour.
        if (const double number = value.get<double>(); number == std::floor(number) && std::abs(number) < exact)
            whole = static_cast<std::int64_t>(number);
    } else if (value.is_number_unsigned() ? value.get<std::uint64_t>() <= INT64_MAX : value.is_number_integer()) {
        whole = value.get<std::int64_t>();
    }
    if (!whole || *whole < limits.least || *whole > limits.most)
        wrong(place, "a whole number", value);
    return *whole;
}

std::uint64_t record::readUnsigned(const Value& value, const Place& place)
{
    // Only a value that is held as unsigned may use all 64 bits. The rest goes through readWhole,
    // where -5 from the wire becomes 0 and the same in a file throws.
    return value.is_number_unsigned() ? value.get<std::uint64_t>() : readWhole(value, within(0, INT64_MAX), place);
}

double record::readNumber(const Value& value, const Place& place)
{
    if (place.fromWire)
        return std::clamp(looseNumber(value, place), -exact, exact);
    if (!value.is_number())
        wrong(place, "a number", value);
    return value.get<double>();
}

std::string record::readText(const Value& value, const Place& place)
{
    // Must come before isEmpty, which takes a 0 from the wire for nothing: here it becomes "0" and
    // not an empty text.
    if (place.fromWire && value.is_number())
        return value.is_number_float() ? fmt::to_string(value.get<double>()) : value.dump();
    if (place.fromWire && isEmpty(value, place))
        return {};
    if (!value.is_string())
        wrong(place, "text", value);
    return value.get_ref<const std::string&>();
}

// Strict even for the wire: if keys were moved to the nearest limit, two entries could fall on one
// key and the later would wipe out the earlier.
std::int64_t record::readWholeKey(std::string_view text, Range limits, const Place& place)
{
    const std::optional<std::int64_t> key = wholeIn(text);
    if (!key || *key < limits.least || *key > limits.most)
        wrong(place, "whole numbers as keys", Value(text));
    return *key;
}

void record::eachItem(const Value& list, const Place& place, Step step)
{
    if (isEmpty(list, place))
        return;
    if (place.fromWire && list.is_object())
        return eachNumbered(list, place, step);
    if (!list.is_array())
        wrong(place, "a list", list);
    // The Place only refers to the text of the number, which lives as long as this call. A step
    // must not keep it.
    for (std::size_t i = 0; i < list.size(); ++i)
        readPart(list[i], {&place, std::to_string(i)}, step);
}

void record::eachEntry(const Value& map, const Place& place, Step step)
{
    if (isEmpty(map, place))
        return;
    // The places become the keys: a list of two gives the entries "0" and "1".
    if (place.fromWire && map.is_array())
        return eachItem(map, place, step);
    if (!map.is_object())
        wrong(place, "a map", map);
    for (const auto& [key, item] : map.get_ref<const Value::object_t&>())
        if (!place.fromWire || !item.is_null())
            readPart(item, {&place, key}, step);
}

// The reader of a fixed array steps through its target without looking for the end, so the length
// has to be right before the first item.
void record::needLength(const Value& list, std::size_t length, const Place& place)
{
    if (!list.is_array() || list.size() != length)
        wrong(place, fmt::format("a list of {}", length), list);
}

// From the wire a list passes as well, since memberOf finds its members by place, and so does a
// blank, which is a record without members.
void record::needRecord(const Value& value, const Place& place)
{
    if (!value.is_object() && !isEmpty(value, place) && !(place.fromWire && value.is_array()))
        wrong(place, "a record", value);
}

bool record::isZero(const Value& told)
{
    return isBlank(told) || told == 0 || told == "0";
}

bool record::isBare(const Value& record, std::string_view field, const Marks& marks)
{
    if (isZero(record) || record.empty())
        return true;
    // A field that isn't there doesn't make the record bare. It is left for withMember to call
    // missing.
    const auto found = record.find(field);
    return marks.orZero && found != record.end() && isZero(*found);
}

Value record::withoutZeros(const Value& ids)
{
    // Always a map, even when a list comes in, so that the others keep their places: 5, 0, 7
    // becomes "0": 5 and "2": 7.
    Value kept = Value::object();
    for (const auto& [place, id] : ids.items())
        if (!isZero(id))
            kept[place] = id;
    return kept;
}

void record::withMember(const Value& record, const Place& place, const Marks& marks, bool isText, bool whole, Step step)
{
    if (place.fromWire && (marks.mark == clientOnly || marks.mark == unread))
        return;
    const Value* const found = memberOf(record, place.name);
    // Comes before the check for needed members, so a word is passed over in silence even there.
    if (found && place.fromWire && marks.orWord && isWord(*found))
        return;
    if (found && !found->is_null() && (isText || !place.fromWire || *found != ""))
        return marks.needed ? step(*found, place) : readPart(*found, place, step);
    if (marks.needed && whole)
        missing(*place.outer, place.name);
}

void record::append(Value& list, Value item)
{
    list.push_back(std::move(item));
}

void record::put(Value& map, std::string_view key, Value item)
{
    map[std::string(key)] = std::move(item);
}

void record::putAll(Value& map, const Value& more)
{
    // A key that is in the map already gets the new item.
    for (const auto& [key, item] : more.items())
        put(map, key, item);
}

void record::dropWords(Value& map)
{
    for (auto entry = map.begin(); map.is_object() && entry != map.end();)
        entry = wholeIn(entry.key()) ? std::next(entry) : map.erase(entry);
}

void record::putField(Value& record, std::string_view name, Value item)
{
    // Readers take a member that is left out like one that is null, so nothing is lost by it.
    if (!item.is_null())
        put(record, name, std::move(item));
}

std::int64_t record::readNumbered(const Value& value, const std::int64_t* numbers, std::size_t count,
                                  const Place& place)
{
    const std::int64_t number = readWhole(value, limitsOf<int>(place), place);
    // Files may hold a number that the enum doesn't name; it passes as it is.
    if (!place.fromWire && !place.fromPlayer)
        return number;
    // Of 1, 2 and 5, a 4 from the wire becomes 5. Between two that are equally near the first in
    // the list wins. There must be at least one number.
    const std::int64_t* const nearest =
        std::ranges::min_element(numbers, numbers + count, {}, [&](std::int64_t it) { return std::abs(it - number); });
    // A player's request isn't bent to the nearest number but refused.
    if (place.fromPlayer && *nearest != number)
        throw DataError(
            fmt::format("{}: one of {}, not {}", place.text(), fmt::join(numbers, numbers + count, ", "), number));
    return *nearest;
}

// The place of the word in the list is the value of the enum, so the order of the words matters.
// There is no nearest word: an unknown one throws, from the wire too.
std::size_t record::readWord(const Value& value, const char* const* words, std::size_t count, const Place& place)
{
    if (!value.is_string())
        wrong(place, "text", value);
    const auto& text = value.get_ref<const std::string&>();
    const auto found = std::find(words, words + count, text);
    if (found == words + count)
        throw DataError(
            fmt::format("{}: one of {}, not \"{}\"", place.text(), fmt::join(words, words + count, ", "), text));
    return static_cast<std::size_t>(found - words);
}

}
