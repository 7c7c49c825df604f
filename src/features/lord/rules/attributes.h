#pragma once

#include <array>
#include <cstdint>

namespace vq
{

// The lord's four attributes, or what something adds to them.
struct LordAttributes {
    std::int64_t t_attack = 0;
    std::int64_t t_def = 0;
    std::int64_t t_hp = 0;
    std::int64_t t_wisdom = 0;

    std::int64_t total() const { return t_attack + t_def + t_hp + t_wisdom; }

    friend LordAttributes operator+(const LordAttributes& a, const LordAttributes& b)
    {
        return {a.t_attack + b.t_attack, a.t_def + b.t_def, a.t_hp + b.t_hp, a.t_wisdom + b.t_wisdom};
    }
    friend LordAttributes operator-(const LordAttributes& a, const LordAttributes& b)
    {
        return {a.t_attack - b.t_attack, a.t_def - b.t_def, a.t_hp - b.t_hp, a.t_wisdom - b.t_wisdom};
    }
    bool operator==(const LordAttributes&) const = default;

    static void fields(auto& f)
    {
        f("t_attack", &LordAttributes::t_attack);
        f("t_def", &LordAttributes::t_def);
        f("t_hp", &LordAttributes::t_hp);
        f("t_wisdom", &LordAttributes::t_wisdom);
    }
};

// One of the four. Its text is "boss_" and its name; tables write "t_" in front.
struct LordAttributeKind {
    const char* name;
    std::int64_t LordAttributes::*of;
};
// In the order in which they are shown.
inline constexpr std::array<LordAttributeKind, 4> lordAttributeKinds{{{"hp", &LordAttributes::t_hp},
                                                                      {"wisdom", &LordAttributes::t_wisdom},
                                                                      {"def", &LordAttributes::t_def},
                                                                      {"attack", &LordAttributes::t_attack}}};

}
