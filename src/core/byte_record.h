#pragma once

#include "core/record.h"

#include <bit>
#include <cstdint>

// Records as the bytes of a socket message: the fields in their order, without names, numbers with the most significant
// byte first. Texts, lists and maps begin with their length, in two bytes unless the field says otherwise:
//
//     struct Attack {
//         std::uint8_t stp = 0;
//         std::uint16_t langid = 0;
//         std::string boss;
//
//         static void fields(auto& f)
//         {
//             f("stp", &Attack::stp);
//             f("langid", &Attack::langid, lastUnless(0));
//             f("boss", &Attack::boss, mini);
//         }
//     };
//
//     Attack attack = readBytes<Attack>(body);
//     std::string body = writeBytes(attack);
//
// A message may also be a single number or list. Its last field may be a std::optional, which not everybody is told.
//
// One that is cut short counts as far as it goes, and the fault is reported: "boss: the message ends before it does".
// The field that is cut and those after it keep the struct's own defaults, so what mustn't be taken for a figure that
// was told is a std::optional. readBytes throws only when nothing can be read at all.

namespace vq
{

struct Mini {
};
struct Large {
};
inline constexpr Mini mini;   // a length of one byte
inline constexpr Large large; // a length of four

// Nothing follows the field when it has another value: a refusal carries its reason only.
template <class T>
struct LastUnless {
    T value;
};
template <class T>
constexpr LastUnless<T> lastUnless(T value)
{
    return {value};
}

namespace wire
{

template <class T>
using BitsOf = std::conditional_t<sizeof(T) == 1, std::uint8_t,
                                  std::conditional_t<sizeof(T) == 2, std::uint16_t,
                                                     std::conditional_t<sizeof(T) == 4, std::uint32_t, std::uint64_t>>>;

template <class... Options>
using LengthOf =
    std::conditional_t<(std::same_as<Options, Mini> || ...), std::uint8_t,
                       std::conditional_t<(std::same_as<Options, Large> || ...), std::uint32_t, std::uint16_t>>;

template <class T, class Option>
bool endsHere(const T& value, Option option)
{
    if constexpr (requires { value != option.value; })
        return value != static_cast<T>(option.value);
    else
        return false;
}

class Reader
{
public:
    explicit Reader(std::string_view all) : rest_(all) {}

    std::string_view take(std::size_t length);
    std::size_t left() const { return rest_.size(); }

    template <class T>
    T number()
    {
        BitsOf<T> bits = 0;
        for (const char byte : take(sizeof(T)))
            bits = static_cast<BitsOf<T>>(std::uint64_t(bits) << 8 | static_cast<unsigned char>(byte));
        if constexpr (std::same_as<T, bool>)
            return bits != 0;
        else
            return std::bit_cast<T>(bits);
    }

    template <class Length, class T>
    void read(T& target)
    {
        if constexpr (std::is_arithmetic_v<T>) {
            target = number<T>();
        } else if constexpr (record::IsOptional<T>::value) {
            if (!rest_.empty())
                read<Length>(target.emplace());
        } else if constexpr (std::same_as<T, std::string>) {
            target = take(number<Length>());
        } else if constexpr (record::IsVector<T>::value) {
            for (auto left = number<Length>(); left > 0; --left)
                read<std::uint16_t>(target.emplace_back());
        } else if constexpr (record::Map<T>) {
            for (auto left = number<Length>(); left > 0; --left) {
                typename T::key_type key{};
                read<std::uint16_t>(key);
                read<std::uint16_t>(target[key] = {});
            }
        } else {
            bool ended = false;
            auto field = [&](const char* name, auto member, auto... options) {
                if (ended)
                    return;
                field_ = name;
                std::remove_cvref_t<decltype(target.*member)> whole{};
                read<LengthOf<decltype(options)...>>(whole);
                target.*member = std::move(whole);
                ended = (endsHere(target.*member, options) || ...);
            };
            T::fields(field);
        }
    }

private:
    std::string_view rest_;
    const char* field_ = "";
};

class Writer
{
public:
    std::string all;

    template <class T>
    void number(T value)
    {
        const auto bits = std::bit_cast<BitsOf<T>>(value);
        for (int shift = static_cast<int>(sizeof(T)) * 8 - 8; shift >= 0; shift -= 8)
            all += static_cast<char>(bits >> shift);
    }

    template <class Length>
    void length(std::size_t length)
    {
        if (!std::in_range<Length>(length))
            throw DataError(fmt::format("{} bytes or entries don't fit the message's field", length));
        number(static_cast<Length>(length));
    }

    template <class Length, class T>
    void write(const T& source)
    {
        if constexpr (std::is_arithmetic_v<T>) {
            number(source);
        } else if constexpr (record::IsOptional<T>::value) {
            if (source)
                write<Length>(*source);
        } else if constexpr (std::same_as<T, std::string>) {
            length<Length>(source.size());
            all += source;
        } else if constexpr (record::IsVector<T>::value) {
            length<Length>(source.size());
            for (const auto& item : source)
                write<std::uint16_t>(item);
        } else if constexpr (record::Map<T>) {
            length<Length>(source.size());
            for (const auto& [key, item] : source) {
                write<std::uint16_t>(key);
                write<std::uint16_t>(item);
            }
        } else {
            bool ended = false;
            auto field = [&](const char*, auto member, auto... options) {
                if (ended)
                    return;
                write<LengthOf<decltype(options)...>>(source.*member);
                ended = (endsHere(source.*member, options) || ...);
            };
            T::fields(field);
        }
    }
};

}

// What follows the last field is left alone: a newer server may say more.
template <class T>
T readBytes(std::string_view message)
{
    T result{};
    wire::Reader reader(message);
    try {
        reader.read<std::uint16_t>(result);
    } catch (const DataError& cut) {
        if (!record::Record<T> || reader.left() == message.size())
            throw;
        report(cut.what());
    }
    return result;
}

template <class T>
std::string writeBytes(const T& source)
{
    wire::Writer writer;
    writer.write<std::uint16_t>(source);
    return std::move(writer.all);
}

}
