#pragma once

#include "battle/view/effect_kit.h"
#include "sim/tables.h"

// The skills' scripts as the display reads them. The fight reads its times from the same rows, see sim/skill_script.h.

namespace vq
{

struct StepLook : EffectLook {
    std::optional<int> next; // frames until the following step; without it, until this one is over
    std::optional<int> hitTrigger;
    std::string pos; // "target", or else at the caster
    sim::ScriptAction action = sim::ScriptAction::none;
    float speed = 0;
    std::optional<sim::Point> startPos; // a flight out of the sky: how far from the target it begins
    float deltax = 0, deltay = 0;
    float bezierY = 400; // twice the height of an arched flight
    int repeatTimes = 1;
    float delay = 0; // of a step without an id
    int layer = 1;   // 0: under the figures
    std::string sound;
    bool disableSound = false;
    Value turn; // the fields that differ for a caster who faces front

    static void fields(auto& f)
    {
        EffectLook::fields(f);
        f("next", &StepLook::next);
        f("hit_trigger", &StepLook::hitTrigger);
        f("pos", &StepLook::pos);
        f("action", &StepLook::action);
        f("speed", &StepLook::speed);
        f("startPos", &StepLook::startPos);
        f("deltax", &StepLook::deltax);
        f("deltay", &StepLook::deltay);
        f("bezierY", &StepLook::bezierY);
        f("repeatTimes", &StepLook::repeatTimes);
        f("delay", &StepLook::delay);
        f("layer", &StepLook::layer);
        f("sound", &StepLook::sound);
        f("disableSound", &StepLook::disableSound);
        f("turn", &StepLook::turn);
    }
};

// Steps that follow each other. The first of a script is the wind-up, which the hero's pose shows.
struct ScriptTrack {
    float delay = 0;
    std::vector<StepLook> steps;

    static void fields(auto& f)
    {
        f("delay", &ScriptTrack::delay);
        f("steps", &ScriptTrack::steps, needed);
    }
};

struct ScriptLook : ScriptTrack {
    static constexpr auto table = "SkillAnimationConfig";

    std::string colour = "white";    // of the wind-up, of the skill's name, and of what it does for friends
    std::vector<ScriptTrack> tracks; // that run beside the steps

    static void fields(auto& f)
    {
        ScriptTrack::fields(f);
        f("colour", &ScriptLook::colour);
        f("tracks", &ScriptLook::tracks);
    }
};

struct Cast {
    Vec2 from, to;
    bool facesFront = false;
    float landsAfter = 0; // seconds, as the fight counts them; flights take as long as makes the hit fall then
    bool isFirst = true;  // of the skill's targets: what happens at the caster is shown once
};

// A step at its time: the age of its show says how long it still waits. For a mere sound the show has no effect.
struct Cue {
    Show show;
    std::string_view sound;
};

std::vector<Cue> planScript(EffectKit& kit, const ScriptLook& script, const Cast& cast);

}
