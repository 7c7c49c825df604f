#pragma once

#include "core/record.h"

namespace vq
{

// What a type looks like outside, as data: for whoever says the same thing in another way than writeRecord.
struct WireShape {
    enum class Kind { anything, truth, number, text, list, map, record, choice };
    using Get = const WireShape& (*)(); // a record may hold others of its own kind

    struct Member {
        std::string name;
        Get shape;
        record::Marks marks;
        Value usual; // what it is when it is left out; null for nothing
    };

    Kind kind = Kind::anything;
    Get item = nullptr; // of a list or a map
    std::vector<Member> members;
    std::vector<Get> choice; // of records
};

template <class T>
const WireShape& shapeOf();

namespace record
{

template <class... Ts>
WireShape drawChoice(const std::variant<Ts...>*)
{
    return {.kind = WireShape::Kind::choice, .choice = {&shapeOf<Ts>...}};
}

template <class T>
WireShape drawShape()
{
    using Kind = WireShape::Kind;
    if constexpr (std::same_as<T, Value>) {
        return {};
    } else if constexpr (IsVariant<T>::value) {
        return drawChoice(static_cast<const T*>(nullptr));
    } else if constexpr (std::same_as<T, bool>) {
        return {Kind::truth};
    } else if constexpr (Worded<T> || std::same_as<T, std::string>) {
        return {Kind::text};
    } else if constexpr (std::is_enum_v<T> || std::is_arithmetic_v<T>) {
        return {Kind::number};
    } else if constexpr (IsVector<T>::value || IsArray<T>::value) {
        return {Kind::list, &shapeOf<typename T::value_type>};
    } else if constexpr (Map<T>) {
        return {Kind::map, &shapeOf<typename T::mapped_type>};
    } else {
        WireShape shape{Kind::record};
        const T usual;
        auto field = [&](const char* name, auto member, auto... option) {
            using Member = std::remove_cvref_t<decltype(usual.*member)>;
            shape.members.push_back({name, &shapeOf<Member>, Marks(option...), write(usual.*member, WrittenFor::wire)});
        };
        T::fields(field);
        return shape;
    }
}

}

template <class T>
const WireShape& shapeOf()
{
    if constexpr (record::IsObservable<T>::value || record::IsOptional<T>::value) {
        return shapeOf<typename T::value_type>();
    } else {
        static const WireShape shape = record::drawShape<T>();
        return shape;
    }
}

}
