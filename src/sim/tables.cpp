#include "sim/tables.h"

namespace vq::sim
{

Target readTarget(std::string_view text)
{
    const std::size_t line = text.find('_');
    if (line == text.npos)
        throw DataError(fmt::format("target: units and teams joined by _, not \"{}\"", text));
    return {readRecord<TargetUnits>(text.substr(0, line), "target"),
            readRecord<TargetTeams>(text.substr(line + 1), "target")};
}

BattleTables::BattleTables(const std::function<Value(std::string_view)>& table)
{
    auto load = [&](auto& rows, const char* name) {
        rows = std::remove_reference_t<decltype(rows)>(table(name), name);
    };
    load(heroes, "hero");
    load(soldiers, "soldier");
    load(skills, "skill");
    load(buffs, "skill_buff");
    load(lordSkills, "skill_lord_effect");
    load(scripts, "SkillAnimationConfig");
    load(heroFrames, "HeroAnimationConfig");
    load(atkParams, "skill_atk_params");
}

}
