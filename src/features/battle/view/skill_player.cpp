/*
 * Turns a skill's script into a list of cues, each a picture with its start time and sound.
 * Planner walks a track step by step and adds up the time. planScript runs it over the main track
 * twice: first to learn when the hit falls and how much of that is flight, then with the flights
 * stretched or shortened so that the hit meets the fight's own moment.
 */
#include "battle/view/skill_player.h"

#include "battle/view/field_space.h"

namespace vq
{

namespace
{

constexpr auto frame = static_cast<float>(sim::frameTime);

// Works out when and where each picture of a skill's script is seen.
class Planner
{
public:
    Planner(EffectKit& kit, const Cast& cast, std::vector<Cue>& cues) : kit_(kit), cast_(cast), cues_(cues) {}

    // Answers when the track's hit falls, if it has one, and how much of that was flight.
    std::pair<float, float> plan(const ScriptTrack& track, float flightFactor)
    {
        float now = track.delay, flown = 0;
        std::optional<std::pair<float, float>> hit;
        for (std::size_t i = 1; i < track.steps.size(); ++i) {
            // A copy, since the patch for a cast that faces the front changes it. The patch is
            // read from the original, not from the record being written.
            StepLook step = track.steps[i];
            if (cast_.facesFront && !step.turn.is_null())
                patchRecord(step, track.steps[i].turn, "turn");
            // The first trigger counts. Its frames run from the start of its step, and `flown`
            // holds just the flights before that step.
            if (step.hitTrigger && !hit)
                hit = {now + static_cast<float>(*step.hitTrigger) * frame, flown};
            Show show = showOf(step, flightFactor);
            // A negative age is a wait: -0.5 begins half a second from now.
            show.age = -now;
            // For further targets the pictures at the caster's place are left out, as the first
            // cast shows them. Their time still counts below.
            if (cast_.isFirst || step.pos == "target" || flies(step))
                cues_.push_back({show, soundOf(track.steps[i], show)});
            // `next` comes before the picture's own duration, so the following step can begin
            // while this one is still seen.
            const float takes = !show.effect     ? step.delay
                                : step.next      ? static_cast<float>(*step.next) * frame
                                : show.lasts > 0 ? show.lasts
                                                 : show.effect->length;
            now += takes;
            // A flight with `next` takes a fixed time that the factor can't change, so it doesn't
            // count as flight.
            flown += flies(step) && !step.next ? takes : 0;
        }
        return hit.value_or(std::pair(0.0f, 0.0f));
    }

private:
    static bool flies(const StepLook& step) { return step.action != sim::ScriptAction::none && step.speed > 0; }

    static std::string_view soundOf(const StepLook& step, const Show& show)
    {
        if (step.disableSound)
            return {};
        // The step's own sound goes before that of the effect.
        return step.sound.empty() && show.effect ? show.effect->sound : step.sound;
    }

    Show showOf(const StepLook& step, float flightFactor) const
    {
        if (step.id.empty())
            return {};
        const Vec2 shift{step.deltax, step.deltay}, to = cast_.to + shift;
        Show show{.effect = &kit_.get(step),
                  .at = step.startPos          ? to + FieldSpace::vec(*step.startPos)
                        : step.pos == "target" ? to
                                               : cast_.from + shift,
                  .flipped = cast_.facesFront,
                  .under = step.layer == 0};
        if (flies(step)) {
            show.way = to - show.at;
            // A way of 600 at speed 1200 takes 0.5 seconds, or 0.6 with a factor of 1.2. At least
            // one frame is kept, so that a flight with no way to go doesn't last the effect's full
            // length instead.
            show.lasts = std::max(show.way.length() / step.speed * flightFactor, frame);
            show.arch = step.action == sim::ScriptAction::moveBezier ? step.bezierY / 2 : 0;
        } else if (step.repeatTimes > 1) {
            show.lasts = show.effect->length * static_cast<float>(step.repeatTimes);
        }
        return show;
    }

    EffectKit& kit_;
    const Cast& cast_;
    std::vector<Cue>& cues_;
};

}

std::vector<Cue> planScript(EffectKit& kit, const ScriptLook& script, const Cast& cast)
{
    std::vector<Cue> cues;
    Planner planner(kit, cast, cues);
    // The fight lets a skill land on all its targets at once, however far each is.
    const auto [hit, flown] = planner.plan(script, 1);
    // With a hit at 0.8, 0.4 of it flight, and a landing after 1.0, the factor is 1 + 0.2 / 0.4 =
    // 1.5: the flight takes 0.6 and the hit falls at 1.0. The floor of 0.1 keeps flights from
    // shrinking to nothing or below when the landing comes very early.
    const float factor = flown > 0 && cast.landsAfter > 0 ? std::max(1 + (cast.landsAfter - hit) / flown, 0.1f) : 1;
    // The first pass was for measuring; its cues would show everything twice.
    cues.clear();
    planner.plan(script, factor);
    // The other tracks share the factor, so their flights keep pace with the main one. Their own
    // hits aren't used.
    for (const ScriptTrack& track : script.tracks)
        planner.plan(track, factor);
    return cues;
}

}
