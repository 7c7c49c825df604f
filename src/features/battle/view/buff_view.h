#pragma once

#include "battle/view/effect_kit.h"

namespace vq
{

// How a buff shows on the field: a row of skill_buff2 for each buff.
struct BuffLook : EffectLook {
    static constexpr auto table = "skill_buff2";

    // At each place a team shows the buff that came last.
    enum class Place { none, teamUp, teamUnder, head, body, feet };
    // What it does to the figures themselves.
    enum class Func { none, gold, petrifaction, ice, outline, poison, slowDown, floating };

    Place pos = Place::none;
    float deltax = 0, deltay = 0;
    Func func = Func::none;
    std::vector<BuffLook> other; // shown with it

    static void fields(auto& f)
    {
        EffectLook::fields(f);
        f("pos", &BuffLook::pos);
        f("deltax", &BuffLook::deltax);
        f("deltay", &BuffLook::deltay);
        f("func", &BuffLook::func);
        f("other", &BuffLook::other);
    }
};
constexpr auto wordsOf(BuffLook::Place)
{
    return std::array{"none", "team_up", "team_under", "head", "body", "feet"};
}
constexpr auto wordsOf(BuffLook::Func)
{
    return std::array{"none", "gold", "petrifaction", "ice", "outline", "poison", "slowDown", "floating"};
}

// The buffs that one team shows.
class BuffViews
{
public:
    struct Shown {
        std::string buffId;
        const BuffLook* look;
        const Effect* effect; // null for one that only changes the figures
        bool heroOnly;
        float age = 0;
    };

    void add(const std::string& buffId, const BuffLook& look, bool heroOnly, EffectKit& kit);
    void remove(std::string_view buffId);
    void pass(float seconds);

    // The last one at a place that reaches the hero, or the soldiers.
    const Shown* at(BuffLook::Place place, bool ofHero) const;
    bool does(BuffLook::Func func, bool ofHero) const;
    // The look of the last one that gives them any.
    Filter filter(bool ofHero) const;
    bool empty() const { return shown_.empty(); }

private:
    std::vector<Shown> shown_; // in the order of their coming
};

}
