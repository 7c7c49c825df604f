#pragma once

#include "core/errors.h"
#include "core/function_ref.h"
#include "core/value.h"

#include <array>
#include <charconv>
#include <cmath>
#include <concepts>
#include <limits>
#include <map>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

// Typed records: a struct says once what each member is called outside, and can then be read, written and merged.
//
//     struct Letter {
//         std::string from;
//         int gold = 0;
//         Observable<bool> read{false};
//
//         static void fields(auto& f)
//         {
//             f("from", &Letter::from, needed);
//             f("gold", &Letter::gold);
//             f("read", &Letter::read);
//         }
//     };
//
//     Letter letter = readRecord<Letter>(value);   // throws DataError: "gold: a whole number, not text"
//     Value value = writeRecord(letter);
//     updateRecord(letter, value);                 // in place: whoever observes a field hears of its change
//     patchRecord(letter, value);                  // the same, but what the value leaves out stays as it is
//     mergeRecord(letter, value);                  // and so in all that it holds: null takes an entry of a map away
//
// A member that the value leaves out, or that is null, keeps the struct's own default unless it is `needed`.
// Members may be numbers, texts, bools, enums, Values, records, and optionals, vectors, arrays and maps of these. An
// enum is a number outside, or one of the words that a function beside it gives in the enum's order:
//
//     enum class Season { spring, summer };
//     constexpr auto wordsOf(Season) { return std::array{"spring", "summer"}; }
//
// An empty list stands for an empty map and the other way round, since some writers can't tell them apart.

namespace vq
{

struct Needed {
};
inline constexpr Needed needed;

template <class T>
class Observable;

namespace record
{

struct AnyFields {
    template <class... Args>
    void operator()(Args&&...)
    {
    }
};

template <class T>
concept Record = requires(AnyFields& f)
{
    T::fields(f);
};

template <class T>
struct IsObservable : std::false_type {
};
template <class T>
struct IsObservable<Observable<T>> : std::true_type {
};

template <class T>
struct IsVector : std::false_type {
};
template <class T>
struct IsVector<std::vector<T>> : std::true_type {
};

template <class T>
struct IsArray : std::false_type {
};
template <class T, std::size_t N>
struct IsArray<std::array<T, N>> : std::true_type {
};

template <class T>
struct IsOptional : std::false_type {
};
template <class T>
struct IsOptional<std::optional<T>> : std::true_type {
};

// An open set that keeps its bindings when it is filled anew.
template <class T>
concept OpenSet = requires(T set, std::map<typename T::key_type, typename T::mapped_type> fresh)
{
    set.updateTo(fresh);
};

template <class T>
concept Worded = std::is_enum_v<T> && requires(T value)
{
    wordsOf(value);
};

template <class T>
concept Map = requires
{
    typename T::mapped_type;
}
&&!std::same_as<T, Value>;

// The place in the data that is being read, for the text of an error.
struct Place {
    const Place* outer = nullptr;
    std::string_view name;

    std::string text() const;
};

// All work on a Value is done by these, and compiled once. The templates below only say which of them a type needs.
[[noreturn]] void wrong(const Place& place, std::string_view expected, const Value& found);
[[noreturn]] void missing(const Place& place, std::string_view field);
bool readBool(const Value& value, const Place& place);
std::int64_t readWhole(const Value& value, std::int64_t least, std::int64_t most, const Place& place);
std::uint64_t readUnsigned(const Value& value, const Place& place);
double readNumber(const Value& value, const Place& place);
std::string readText(const Value& value, const Place& place);
std::size_t readWord(const Value& value, const char* const* words, std::size_t count, const Place& place);
std::int64_t readWholeKey(std::string_view text, std::int64_t least, std::int64_t most, const Place& place);

using Step = FunctionRef<void(const Value& item, const Place& place)>;
// The place of an entry is named by its key.
void eachItem(const Value& list, const Place& place, Step step);
void eachEntry(const Value& map, const Place& place, Step step);
void needLength(const Value& list, std::size_t length, const Place& place);
void needRecord(const Value& value, const Place& place);
// Null when the record leaves it out, or says null.
const Value* findField(const Value& record, const char* name);

void append(Value& list, Value item);
void put(Value& map, std::string_view key, Value item);

template <std::integral T>
constexpr std::int64_t mostOf = std::min<std::uint64_t>(std::numeric_limits<T>::max(), INT64_MAX);

template <class Key>
Key readKey(std::string_view text, const Place& place)
{
    if constexpr (std::integral<Key>)
        return static_cast<Key>(readWholeKey(text, std::numeric_limits<Key>::min(), mostOf<Key>, place));
    else
        return Key(text);
}

template <class Key>
std::string writeKey(const Key& key)
{
    if constexpr (std::integral<Key>)
        return std::to_string(key);
    else
        return std::string(key);
}

template <class T>
void read(T& target, const Value& value, const Place& place);

// Reads the members that the value holds; `whole` also asks for the needed ones.
template <Record T>
void readFields(T& target, const Value& value, const Place& place, bool whole)
{
    needRecord(value, place);
    auto field = [&](const char* name, auto member, auto... option) {
        constexpr bool isNeeded = (std::same_as<decltype(option), Needed> || ...);
        if (const Value* found = findField(value, name))
            read(target.*member, *found, Place{&place, name});
        else if (isNeeded && whole)
            missing(place, name);
    };
    T::fields(field);
}

template <class T>
void read(T& target, const Value& value, const Place& place)
{
    if constexpr (std::same_as<T, Value>) {
        target = value;
    } else if constexpr (IsObservable<T>::value) {
        auto fresh = typename T::value_type();
        read(fresh, value, place);
        target = std::move(fresh);
    } else if constexpr (IsOptional<T>::value) {
        read(target.emplace(), value, place);
    } else if constexpr (std::same_as<T, bool>) {
        target = readBool(value, place);
    } else if constexpr (Worded<T>) {
        constexpr auto words = wordsOf(T{});
        target = static_cast<T>(readWord(value, words.data(), words.size(), place));
    } else if constexpr (std::is_enum_v<T>) {
        std::underlying_type_t<T> number{};
        read(number, value, place);
        target = static_cast<T>(number);
    } else if constexpr (std::same_as<T, std::uint64_t>) {
        target = readUnsigned(value, place);
    } else if constexpr (std::integral<T>) {
        target = static_cast<T>(readWhole(value, std::numeric_limits<T>::min(), mostOf<T>, place));
    } else if constexpr (std::floating_point<T>) {
        target = static_cast<T>(readNumber(value, place));
    } else if constexpr (std::same_as<T, std::string>) {
        target = readText(value, place);
    } else if constexpr (IsVector<T>::value) {
        T fresh;
        eachItem(value, place, [&](const Value& given, const Place& at) {
            typename T::value_type item{};
            read(item, given, at);
            fresh.push_back(std::move(item));
        });
        target = std::move(fresh);
    } else if constexpr (IsArray<T>::value) {
        needLength(value, target.size(), place);
        auto next = target.begin();
        eachItem(value, place, [&](const Value& given, const Place& at) { read(*next++, given, at); });
    } else if constexpr (OpenSet<T>) {
        std::map<typename T::key_type, typename T::mapped_type> fresh;
        read(fresh, value, place);
        target.updateTo(std::move(fresh));
    } else if constexpr (Map<T>) {
        T fresh;
        eachEntry(value, place, [&](const Value& given, const Place& at) {
            read(fresh[readKey<typename T::key_type>(at.name, place)], given, at);
        });
        target = std::move(fresh);
    } else {
        static_assert(Record<T>, "this type can't be read: give it a static fields()");
        T fresh;
        readFields(fresh, value, place, true);
        target = std::move(fresh);
    }
}

// Lays changes over a value. Only what really changes is written, so nobody hears of anything else.
template <class T>
void merge(T& target, const Value& change, const Place& place)
{
    if constexpr (std::same_as<T, Value>) {
        target.merge_patch(change);
    } else if constexpr (IsObservable<T>::value) {
        auto fresh = target.get();
        merge(fresh, change, place);
        if constexpr (std::is_arithmetic_v<decltype(fresh)>)
            if (fresh == target.get())
                return;
        target = std::move(fresh);
    } else if constexpr (OpenSet<T> || Map<T>) {
        if (!change.is_object())
            return read(target, change, place);
        for (const auto& [name, item] : change.items()) {
            const auto key = readKey<typename T::key_type>(name, place);
            if constexpr (OpenSet<T>) {
                if (item.is_null()) {
                    target.remove(key);
                    continue;
                }
                auto fresh = target.get(key);
                merge(fresh, item, Place{&place, name});
                if constexpr (std::is_arithmetic_v<decltype(fresh)>)
                    if (target.contains(key) && fresh == target.get(key))
                        continue;
                target.set(key, std::move(fresh));
            } else if (item.is_null()) {
                target.erase(key);
            } else {
                merge(target[key], item, Place{&place, name});
            }
        }
    } else if constexpr (Record<T>) {
        if (!change.is_object())
            wrong(place, "a record", change);
        auto field = [&](const char* name, auto member, auto...) {
            if (const auto found = change.find(name); found == change.end())
                return;
            else if (found->is_null())
                target.*member = T().*member;
            else
                merge(target.*member, *found, Place{&place, name});
        };
        T::fields(field);
    } else {
        read(target, change, place);
    }
}

template <class T>
Value write(const T& source)
{
    if constexpr (IsObservable<T>::value) {
        return write(source.get());
    } else if constexpr (IsOptional<T>::value) {
        return source ? write(*source) : Value();
    } else if constexpr (Worded<T>) {
        return wordsOf(source)[static_cast<std::size_t>(source)];
    } else if constexpr (std::is_enum_v<T>) {
        return static_cast<std::underlying_type_t<T>>(source);
    } else if constexpr (IsVector<T>::value || IsArray<T>::value) {
        Value list = Value::array();
        for (const auto& item : source)
            append(list, write(static_cast<const typename T::value_type&>(item)));
        return list;
    } else if constexpr (Map<T>) {
        Value map = Value::object();
        for (const auto& [key, item] : source)
            put(map, writeKey(key), write(item));
        return map;
    } else if constexpr (Record<T>) {
        Value map = Value::object();
        auto field = [&](const char* name, auto member, auto...) {
            Value value = write(source.*member);
            if (!value.is_null())
                put(map, name, std::move(value));
        };
        T::fields(field);
        return map;
    } else {
        return source;
    }
}

}

template <class T>
T readRecord(const Value& value, std::string_view name = {})
{
    T result{};
    record::read(result, value, record::Place{nullptr, name});
    return result;
}

template <class T>
Value writeRecord(const T& source)
{
    return record::write(source);
}

// Either the whole value is good and every member takes its new state, or nothing changes.
template <record::Record T>
void updateRecord(T& target, const Value& value, std::string_view name = {})
{
    T fresh = readRecord<T>(value, name);
    auto field = [&](const char*, auto member, auto...) { target.*member = std::move(fresh.*member); };
    T::fields(field);
}

template <record::Record T>
void patchRecord(T& target, const Value& value, std::string_view name = {})
{
    const record::Place place{nullptr, name};
    T fresh;
    record::readFields(fresh, value, place, false);
    auto field = [&](const char* key, auto member, auto...) {
        if (record::findField(value, key))
            target.*member = std::move(fresh.*member);
    };
    T::fields(field);
}

// Wrong changes change nothing.
template <record::Record T>
void mergeRecord(T& target, const Value& change, std::string_view name = {})
{
    const record::Place place{nullptr, name};
    T trial = target;
    record::merge(trial, change, place);
    record::merge(target, change, place);
}

}
