#include "core/record.h"

namespace vq
{

void record::wrong(const Place& place, std::string_view expected, const Value& found)
{
    const std::string path = place.text();
    throw DataError(fmt::format("{}{}{}, not {}", path, path.empty() ? "" : ": ", expected, found.type_name()));
}

void record::missing(const Place& place, std::string_view field)
{
    throw DataError(fmt::format("{}: is missing", Place{&place, field}.text()));
}

std::string record::Place::text() const
{
    const std::string path = outer ? outer->text() : std::string();
    return path.empty() || name.empty() ? path + std::string(name) : path + "." + std::string(name);
}

bool record::readBool(const Value& value, const Place& place)
{
    if (!value.is_boolean() && !(value.is_number_integer() && (value == 0 || value == 1)))
        wrong(place, "true or false", value);
    return value.is_boolean() ? value.get<bool>() : value == 1;
}

std::int64_t record::readWhole(const Value& value, std::int64_t least, std::int64_t most, const Place& place)
{
    constexpr double exact = 9007199254740992.0; // up to here a double knows every whole number
    std::optional<std::int64_t> whole;
    if (value.is_number_float()) {
        if (const double number = value.get<double>(); number == std::floor(number) && std::abs(number) < exact)
            whole = static_cast<std::int64_t>(number);
    } else if (value.is_number_unsigned() ? value.get<std::uint64_t>() <= INT64_MAX : value.is_number_integer()) {
        whole = value.get<std::int64_t>();
    }
    if (!whole || *whole < least || *whole > most)
        wrong(place, "a whole number", value);
    return *whole;
}

std::uint64_t record::readUnsigned(const Value& value, const Place& place)
{
    return value.is_number_unsigned() ? value.get<std::uint64_t>() : readWhole(value, 0, INT64_MAX, place);
}

double record::readNumber(const Value& value, const Place& place)
{
    if (!value.is_number())
        wrong(place, "a number", value);
    return value.get<double>();
}

std::string record::readText(const Value& value, const Place& place)
{
    if (!value.is_string())
        wrong(place, "text", value);
    return value.get_ref<const std::string&>();
}

std::int64_t record::readWholeKey(std::string_view text, std::int64_t least, std::int64_t most, const Place& place)
{
    std::int64_t key = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), key);
    if (fault != std::errc() || end != text.data() + text.size() || key < least || key > most)
        wrong(place, "whole numbers as keys", Value(text));
    return key;
}

void record::eachItem(const Value& list, const Place& place, Step step)
{
    if (!list.is_array() && !(list.is_object() && list.empty()))
        wrong(place, "a list", list);
    for (std::size_t i = 0; i < list.size(); ++i)
        step(list[i], Place{&place, std::to_string(i)});
}

void record::eachEntry(const Value& map, const Place& place, Step step)
{
    if (map.is_array() && map.empty())
        return;
    if (!map.is_object())
        wrong(place, "a map", map);
    for (const auto& [key, item] : map.get_ref<const Value::object_t&>())
        step(item, Place{&place, key});
}

void record::needLength(const Value& list, std::size_t length, const Place& place)
{
    if (!list.is_array() || list.size() != length)
        wrong(place, fmt::format("a list of {}", length), list);
}

void record::needRecord(const Value& value, const Place& place)
{
    if (!value.is_object() && !(value.is_array() && value.empty()))
        wrong(place, "a record", value);
}

const Value* record::findField(const Value& record, const char* name)
{
    const auto found = record.find(name);
    return found == record.end() || found->is_null() ? nullptr : &*found;
}

void record::append(Value& list, Value item)
{
    list.push_back(std::move(item));
}

void record::put(Value& map, std::string_view key, Value item)
{
    map[std::string(key)] = std::move(item);
}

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
