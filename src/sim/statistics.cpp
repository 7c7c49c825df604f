/*
 * Builds the JSON record of a finished battle and turns JSON values into compact text.
 * writeStatistics lays out both camps through writeCamp, which has byPlace turn one figure at a
 * time into a map keyed by place, and adds the replay. writeExact knows nothing of that layout and
 * calls itself for whatever is nested in the value it gets.
 */
#include "sim/statistics.h"

namespace vq::sim
{

namespace
{

// The places at which `member` was set, as a map from place to value.
template <class T>
Value byPlace(const BattleStatistics::Camp& camp, std::optional<T> BattleStatistics::Team::*member)
{
    // Starting as an object, a camp without any such figure gives {} and not null. The test below
    // asks whether the optional is set, so a damage of 0 is still written.
    Value map = Value::object();
    for (std::size_t place = 1; place < camp.size(); ++place)
        if (camp[place].*member)
            map[std::to_string(place)] = *(camp[place].*member);
    return map;
}

Value writeCamp(const BattleStatistics::Camp& camp)
{
    using Team = BattleStatistics::Team;
    return {{"soldierDead", byPlace(camp, &Team::soldierDead)}, {"heroDead", byPlace(camp, &Team::heroDead)},
            {"output", byPlace(camp, &Team::output)},           {"soldier", byPlace(camp, &Team::soldier)},
            {"residualHP", byPlace(camp, &Team::residualHp)},   {"residualAnger", byPlace(camp, &Team::residualAnger)}};
}

}

Value writeStatistics(const BattleStatistics& statistics)
{
    // The seed shares one object with the events, whose keys count from 1: replay[0] goes under
    // "1".
    Value replay{{"seed", statistics.seed}};
    for (std::size_t i = 0; i < statistics.replay.size(); ++i)
        replay[std::to_string(i + 1)] = writeReplayEvent(statistics.replay[i]);
    Value record{{"1", writeCamp(statistics.camps[0])}, {"2", writeCamp(statistics.camps[1])},
                 {"lordUse", Value::object()},          {"replay", std::move(replay)},
                 {"winner", statistics.winner},         {"time", statistics.time}};
    if (statistics.fps)
        record["fps"] = *statistics.fps;
    return record;
}

std::string writeExact(const Value& value)
{
    if (value.is_number_float())
        return fmt::format("{}", value.get<double>());
    if (!value.is_structured())
        return value.dump();
    std::string text;
    // For an array, items() gives the indexes as keys, which are dropped below; an object's key
    // goes through dump() to be quoted and escaped.
    for (const auto& [key, item] : value.items()) {
        // Text is empty only before the first item, since even an empty nested value adds two
        // brackets.
        text += text.empty() ? "" : ",";
        text += (value.is_object() ? Value(key).dump() + ":" : "") + writeExact(item);
    }
    return value.is_object() ? "{" + text + "}" : "[" + text + "]";
}

}
