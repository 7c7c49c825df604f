#pragma once

#include "core/enum_values.h"
#include "core/errors.h"
#include "core/function_ref.h"
#include "core/value.h"

#include <array>
#include <charconv>
#include <cmath>
#include <concepts>
#include <functional>
#include <limits>
#include <map>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <variant>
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
//     takeOver(letter, newer);                     // in place too, and only what differs is heard of
//
// A member that the value leaves out, or that is null, keeps the struct's own default unless it is `needed`.
// Members may be numbers, texts, bools, enums, Values, records, and optionals, vectors, arrays and maps of these. What
// may be one record or another is a variant of them: it is the first of which no needed member is missing. An enum is a
// number outside, or one of the words that a function beside it gives in the enum's order:
//
//     enum class Season { spring, summer };
//     constexpr auto wordsOf(Season) { return std::array{"spring", "summer"}; }
//
// An empty list stands for an empty map and the other way round, since some writers can't tell them apart.
//
// Our own files are read strictly. What a server sends is read by readWire and patchWire, which take it as it is meant:
// a number may be a text and a text a number, "" is no value, a list may stand for a map by place and the other way
// round, and a number out of range, or one that an enum doesn't name, is the nearest one that will do. A member or an
// entry that makes no sense is left out alone, unless it is `needed`, and the log tells of it. readBooked reads loosely
// too, but throws at anything that makes no sense. An enum in our own tables may hold a number without a name; in a
// player's request the server refuses that.
//
// Make a member that is only handed back, shown or ignored a Value: that stays as it came.

namespace vq
{

// ---- What may follow a member in fields()

struct Needed {
};
inline constexpr Needed needed;

// A number in whose place some servers send a word. The word is ignored.
struct OrWord {
};
inline constexpr OrWord orWord;

// An id, a time or a number from 1, in whose place some servers send 0 for "none". In a map of ids by place, 0 says
// that the place is free. A record that needs this id and has 0 there counts as none.
struct OrZero {
};
inline constexpr OrZero orZero;

// A map or a Value that gets all fields which no other member names. A map by numbers gets only those named by a
// number.
struct AllElse {
};
inline constexpr AllElse allElse;

// The ways in which a member may leave the books that both sides keep.
enum class Mark { none, apart, clientOnly, serverOnly, unread };
inline constexpr Mark apart = Mark::apart;           // it travels, but both sides may hold different values by design
inline constexpr Mark clientOnly = Mark::clientOnly; // the client adds it: it never travels, and no reload wipes it
inline constexpr Mark serverOnly = Mark::serverOnly; // the server stores it and tells nobody
inline constexpr Mark unread = Mark::unread; // a server tells it, and the client doesn't look: it may be anything

// A whole number from the wire that lies outside becomes the nearest limit, also each one in a list or a map.
struct Range {
    std::int64_t least = -(1LL << 53), most = 1LL << 53;
};
constexpr Range within(std::int64_t least, std::int64_t most)
{
    return {least, most};
}

// Whom a record is written for. Each leaves out the members that are none of his business.
enum class WrittenFor { wire, store, comparison, itself };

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
struct IsVariant : std::false_type {
};
template <class... Ts>
struct IsVariant<std::variant<Ts...>> : std::true_type {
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

// An open set (core/bindable_array.h). It keeps its bindings when it is filled anew.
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

struct Place;

// The parts that a reader has left out, as they make no sense. The log hears of them in one line.
class LeftOut
{
public:
    LeftOut() = default;
    LeftOut(const LeftOut&) = delete;
    ~LeftOut();

    void add(const Place& place, const DataError& fault);
    void forget() { places_.clear(); }
    bool empty() const { return places_.empty(); }
    // The record with what `before` has in place of these parts.
    Value mended(Value record, const Value& before) const;

private:
    std::vector<Value::json_pointer> places_;
    std::string first_; // fault
};

// The place in the data that is being read, for the text of an error.
struct Place {
    const Place* outer = nullptr;
    std::string_view name;
    const Range* range = nullptr; // of a record's member
    bool fromWire = outer && outer->fromWire;
    bool fromPlayer = outer && outer->fromPlayer;        // a request, which the server reads
    LeftOut* leftOut = outer ? outer->leftOut : nullptr; // without it, anything wrong ends the reading

    std::string text() const;
    Value::json_pointer pointer() const; // from the outermost record
};

// All that follows one member in fields().
struct Marks {
    bool needed = false, orWord = false, orZero = false;
    Mark mark = Mark::none;
    Range range;

    template <class... Given>
    explicit Marks(Given... given)
    {
        (take(given), ...);
    }
    bool isWritten(WrittenFor reader) const;

private:
    void take(Needed) { needed = true; }
    void take(OrWord) { orWord = true; }
    void take(OrZero) { orZero = true; }
    void take(Mark given) { mark = given; }
    void take(Range given) { range = given; }
    template <class Other>
    void take(Other)
    {
    } // what concerns only the bytes of a socket
};

// What observers are still to hear of a change that is made already.
using News = std::vector<std::function<void()>>;
void spread(const News& news);

// All work on a Value is done by these, and compiled once. The templates below only say which of them a type needs.
[[noreturn]] void wrong(const Place& place, std::string_view expected, const Value& found);
[[noreturn]] void missing(const Place& place, std::string_view field);
bool readBool(const Value& value, const Place& place);
std::int64_t readWhole(const Value& value, Range limits, const Place& place);
std::uint64_t readUnsigned(const Value& value, const Place& place);
double readNumber(const Value& value, const Place& place);
std::string readText(const Value& value, const Place& place);
std::int64_t readNumbered(const Value& value, const std::int64_t* numbers, std::size_t count, const Place& place);
std::size_t readWord(const Value& value, const char* const* words, std::size_t count, const Place& place);
std::int64_t readWholeKey(std::string_view text, Range limits, const Place& place);

using Step = FunctionRef<void(const Value& item, const Place& place)>;
// The place of an entry is named by its key.
void eachItem(const Value& list, const Place& place, Step step);
void eachEntry(const Value& map, const Place& place, Step step);
void needLength(const Value& list, std::size_t length, const Place& place);
void needRecord(const Value& value, const Place& place);
// Whether it names nothing: null, 0 or an empty text.
bool isZero(const Value& told);
// Whether a record that needs this field stands for none: it is empty, or `orZero` allows the 0 that the field has.
bool isBare(const Value& record, std::string_view field, const Marks& marks);
// Ids by place, without those that name nothing.
Value withoutZeros(const Value& ids);
// Calls `step` with the member that `place` names, unless it is left out or null. With `whole`, a needed one must be
// there.
void withMember(const Value& record, const Place& place, const Marks& marks, bool isText, bool whole, Step step);

void append(Value& list, Value item);
void put(Value& map, std::string_view key, Value item);
void putAll(Value& map, const Value& more);
void dropWords(Value& map);
// Leaves a null out.
void putField(Value& record, std::string_view name, Value item);

// The limits of a whole number. One from the wire stays so small that the sum of a few still fits the type.
template <std::integral T>
Range limitsOf(const Place& place)
{
    constexpr std::int64_t least = std::numeric_limits<T>::min();
    constexpr std::int64_t most = std::min<std::uint64_t>(std::numeric_limits<T>::max(), INT64_MAX);
    constexpr bool canOverflow = std::signed_integral<T> && sizeof(T) >= sizeof(int);
    return canOverflow && place.fromWire ? within(least / 4, most / 4) : within(least, most);
}

template <class Key>
Key readKey(std::string_view text, const Place& place)
{
    if constexpr (std::integral<Key>)
        return static_cast<Key>(readWholeKey(text, limitsOf<Key>(place), place));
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

template <class T>
constexpr bool holdsText = std::is_assignable_v<T&, std::string>;

template <class... Options>
constexpr bool isAllElse = (std::same_as<Options, AllElse> || ...);
template <class... Options>
constexpr bool isOrZero = (std::same_as<Options, OrZero> || ...);

// Whether what a server sends is a record that stands for none (see isBare).
template <class T>
bool isNothing(const Value& value, const Place& place)
{
    bool nothing = false;
    if constexpr (Record<T>) {
        auto field = [&](const char* name, auto, auto... option) {
            const Marks marks(option...);
            nothing = nothing || (marks.needed && isBare(value, name, marks));
        };
        if (place.fromWire)
            T::fields(field);
    }
    return nothing;
}

// Reads a member in whose place 0 may stand.
template <class T>
void readOrZero(T& target, const Value& value, const Place& place)
{
    if constexpr (IsObservable<T>::value) {
        auto fresh = typename T::value_type();
        readOrZero(fresh, value, place);
        target = std::move(fresh);
    } else if (place.fromWire && isZero(value)) {
        target = T();
    } else {
        read(target, place.fromWire && Map<T> ? withoutZeros(value) : value, place);
    }
}

// What an `allElse` member of this type gets: the fields that no other member names.
template <Record T, class Member>
Value elseIn(const Value& value)
{
    Value others = value;
    auto drop = [&](const char* name, auto, auto...) {
        if (others.is_object())
            others.erase(name);
    };
    T::fields(drop);
    if constexpr (requires { requires std::integral<typename Member::key_type>; })
        dropWords(others);
    return others;
}

// Reads the members that the value holds; `whole` also asks for the needed ones.
template <Record T>
void readFields(T& target, const Value& value, const Place& place, bool whole)
{
    needRecord(value, place);
    auto field = [&](const char* name, auto member, auto... option) {
        const Marks marks(option...);
        if constexpr (isAllElse<decltype(option)...>)
            read(target.*member, elseIn<T, std::remove_cvref_t<decltype(target.*member)>>(value), place);
        else
            withMember(value, {&place, name, &marks.range}, marks, holdsText<decltype(target.*member)>, whole,
                       [&](const Value& found, const Place& at) {
                           if constexpr (isOrZero<decltype(option)...>)
                               readOrZero(target.*member, found, at);
                           else
                               read(target.*member, found, at);
                       });
    };
    T::fields(field);
}

template <Record T>
bool hasNeeded(const Value& value)
{
    bool all = true;
    auto field = [&](const char* name, auto, auto... option) {
        all = all && (!Marks(option...).needed || value.contains(name));
    };
    T::fields(field);
    return all;
}

template <class... Ts>
void readOneOf(std::variant<Ts...>& target, const Value& value, const Place& place)
{
    const bool isKnown = ((hasNeeded<Ts>(value) && (read(target.template emplace<Ts>(), value, place), true)) || ...);
    if (!isKnown)
        wrong(place, "one of several records", value);
}

// A target that can't be read stays as it was.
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
        if (isNothing<typename T::value_type>(value, place))
            return target.reset();
        typename T::value_type fresh{};
        read(fresh, value, place);
        target = std::move(fresh);
    } else if constexpr (IsVariant<T>::value) {
        readOneOf(target, value, place);
    } else if constexpr (std::same_as<T, bool>) {
        target = readBool(value, place);
    } else if constexpr (Worded<T>) {
        constexpr auto words = wordsOf(T{});
        target = static_cast<T>(readWord(value, words.data(), words.size(), place));
    } else if constexpr (std::is_enum_v<T>) {
        constexpr auto& numbers = numbersOf<T>;
        target = static_cast<T>(readNumbered(value, numbers.data(), numbers.size(), place));
    } else if constexpr (std::same_as<T, std::uint64_t>) {
        target = readUnsigned(value, place);
    } else if constexpr (std::integral<T>) {
        target = static_cast<T>(readWhole(value, limitsOf<T>(place), place));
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
            if (isNothing<typename T::mapped_type>(given, at))
                return;
            auto key = readKey<typename T::key_type>(at.name, place);
            typename T::mapped_type item{};
            read(item, given, at);
            fresh[std::move(key)] = std::move(item);
        });
        target = std::move(fresh);
    } else {
        static_assert(Record<T>, "this type can't be read: give it a static fields()");
        T fresh;
        readFields(fresh, value, place, true);
        target = std::move(fresh);
    }
}

template <class T>
Value write(const T& source, WrittenFor reader)
{
    if constexpr (IsObservable<T>::value) {
        return write(source.get(), reader);
    } else if constexpr (IsOptional<T>::value) {
        return source ? write(*source, reader) : Value();
    } else if constexpr (IsVariant<T>::value) {
        return std::visit([reader](const auto& it) { return write(it, reader); }, source);
    } else if constexpr (Worded<T>) {
        return wordsOf(source)[static_cast<std::size_t>(source)];
    } else if constexpr (std::is_enum_v<T>) {
        return static_cast<std::underlying_type_t<T>>(source);
    } else if constexpr (IsVector<T>::value || IsArray<T>::value) {
        Value list = Value::array();
        for (const auto& item : source)
            append(list, write(static_cast<const typename T::value_type&>(item), reader));
        return list;
    } else if constexpr (Map<T>) {
        Value map = Value::object();
        for (const auto& [key, item] : source)
            put(map, writeKey(key), write(item, reader));
        return map;
    } else if constexpr (Record<T>) {
        Value map = Value::object();
        auto field = [&](const char* name, auto member, auto... option) {
            if constexpr (isAllElse<decltype(option)...>)
                putAll(map, write(source.*member, reader));
            else if (Marks(option...).isWritten(reader))
                putField(map, name, write(source.*member, reader));
        };
        T::fields(field);
        return map;
    } else {
        return source;
    }
}

template <class T>
bool same(const T& one, const T& other)
{
    if constexpr (std::is_scalar_v<T> || std::same_as<T, std::string>)
        return one == other;
    else
        return write(one, WrittenFor::itself) == write(other, WrittenFor::itself);
}

// Makes the target like the other, and tells whether they differed. Records and open sets stay in place with all that
// is bound to them, and nobody hears anything until the news is spread. A reload leaves `clientOnly` members alone.
template <class T>
bool settle(T& target, const T& fresh, bool isReload, News& news)
{
    if constexpr (IsObservable<T>::value) {
        const bool differs = !same(target.get(), fresh.get());
        if (differs)
            news.push_back(target.setQuietly(fresh.get()));
        return differs;
    } else if constexpr (OpenSet<T>) {
        using Entry = typename T::mapped_type;
        return target.settleQuietly(
            fresh, news, [&](Entry& entry, const Entry& newer) { return settle(entry, newer, isReload, news); });
    } else if constexpr (Record<T>) {
        bool differs = false;
        auto field = [&](const char*, auto member, auto... option) {
            if (!isReload || Marks(option...).mark != clientOnly)
                differs |= settle(target.*member, fresh.*member, isReload, news);
        };
        T::fields(field);
        return differs;
    } else {
        const bool differs = !same(target, fresh);
        if (differs)
            target = fresh;
        return differs;
    }
}

template <Record T>
void patch(T& target, const Value& value, const Place& place)
{
    T trial;
    readFields(trial, value, place, false);
    if (place.leftOut)
        place.leftOut->forget();
    readFields(target, value, place, false);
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
T readWire(const Value& value, std::string_view name = {})
{
    T result{};
    record::LeftOut leftOut;
    record::read(result, value, record::Place{.name = name, .fromWire = true, .leftOut = &leftOut});
    return result;
}

// The same for what changes the books of both sides: it throws when anything is wrong.
template <class T>
T readBooked(const Value& value, std::string_view name = {})
{
    T result{};
    record::read(result, value, record::Place{.name = name, .fromWire = true});
    return result;
}

// One field of a record of which nothing else matters here.
template <class T>
T readField(const Value& record, std::string_view name, T otherwise = {})
{
    record::LeftOut leftOut;
    const record::Place whole{.fromWire = true, .leftOut = &leftOut};
    record::withMember(record, {&whole, name}, record::Marks(), record::holdsText<T>, false,
                       [&](const Value& found, const record::Place& at) { record::read(otherwise, found, at); });
    return otherwise;
}

template <class T>
Value writeRecord(const T& source, WrittenFor reader = WrittenFor::wire)
{
    return record::write(source, reader);
}

// For a record or an entry that a reply brings whole. What the client has added to it stays.
template <class T>
void takeOver(T& target, const T& fresh)
{
    record::News news;
    record::settle(target, fresh, true, news);
    record::spread(news);
}

// Either the whole value is good and every member takes its new state, or nothing changes.
template <record::Record T>
void updateRecord(T& target, const Value& value, std::string_view name = {})
{
    takeOver(target, readRecord<T>(value, name));
}

template <record::Record T>
void patchRecord(T& target, const Value& value, std::string_view name = {})
{
    record::patch(target, value, record::Place{nullptr, name});
}

template <record::Record T>
void patchWire(T& target, const Value& value, std::string_view name = {})
{
    record::LeftOut leftOut;
    record::patch(target, value, record::Place{.name = name, .fromWire = true, .leftOut = &leftOut});
}

}
