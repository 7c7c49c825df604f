/*
 * Answers two requests: a player's own statistics, and the profile of a lord whose uid is asked
 * for. Both are gathered on demand from the blocks and tables of other features, and nothing is
 * kept here. `profileOf` runs with the call standing for the lord who is looked at, so the helpers
 * that read `call.mine` find his belongings and not those of the one who asks. His attributes are
 * worked out once, for the lord's part, and handed on to each of his heroes.
 */
#include "city/rules/town.h"
#include "hero/rules/attributes.h"
#include "lord/rules/actions.h"
#include "lord/rules/power.h"
#include "mount/rules/mounts.h"
#include "server/engine/day.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/island/islands.h"
#include "server/features/lord/lord.h"

namespace vq::server
{

namespace
{

// What his guild does for him: as much help as his embassy can take, and what its knowledge is worth in his city.
Figures guildFigures(Call& call)
{
    const Guild* guild = guildOf(call, call.uid());
    if (!guild)
        return {};
    const BuildingEffect& embassy = townOf(call).effectOf(BuildId::embassy);
    // These rates are read from his own city's buffs, not from the guild's record, and are keyed
    // by the number of the technology.
    const auto rate = [&rates = call.mine<CityBuffs>().guild](TechType type) { return rates.get(int(type)); };
    return {{"can_help_time", embassy.can_help_num},           {"help_time", embassy.help_time},
            {"add_member_num", guild->extraMembers},           {"build_rate", rate(TechType::buildTime)},
            {"s_type1", rate(forTroops(TechType::attack, 1))}, {"s_type3", rate(forTroops(TechType::attack, 3))}};
}

LordStatistics statisticsOf(Call& call)
{
    LordStatistics told;
    told.base["win"] = static_cast<double>(call.deeds("battle", "win"));
    told.base["lose"] = static_cast<double>(call.deeds("battle", "lose"));
    // The comparison adds 1 or 0, so this counts the achievements with at least one star: levels
    // 3, 0 and 1 make 2.
    for (const auto& [id, goal] : call.table<LordAchievement>())
        told.base["achievement"] += achievementLevel(call, id) > 0;
    const Town town = townOf(call);
    // Slots without a yield are passed over, and buildings with the same letter add up. Each is
    // rounded before it is added: two that come to 10.4 make 20, not 21.
    for (const auto& [slot, building] : town.city.building_list)
        if (const auto yield = town.productionAt(slot))
            told.city_res[yield->letter]["p_speed"] += std::round(hour * (yield->base_speed + yield->extra_speed()));
    told.island = islandFigures(call);
    told.group = guildFigures(call);
    return told;
}

// A lord without wings is told with an empty text instead of "0", and one without a title with no
// value at all instead of an empty one.
ProfileLord profileOfLord(Call& call)
{
    const Lord& lord = call.mine<Lord>();
    const LordLook look = lookOf(lord);
    return {.name = lord.name,
            .lv = lord.lv,
            .sword = lord.sword,
            .fashion = look.clothes,
            .weapon = look.sword,
            .wing = look.wing > 0 ? std::to_string(look.wing) : "",
            .propertys = lordAttributes(call),
            .skills = {lord.have_skill.begin(), lord.have_skill.end()},
            .title = lord.title->empty() ? std::nullopt : std::optional(lord.title.get())};
}

ProfileHero profileOfHero(Call& call, const Hero& hero, const LordAttributes& lord)
{
    // What the lord gives depends on the coefficient of the hero's kind, and goes only into
    // attack, defence and hp. The other figures are the hero's own.
    const UnitBonus bonus = heroBonus(lord, call.table<HeroKind>().at(hero.id).hero_coe);
    const Attributes has = allAttributes(call.tables(), hero);
    return {.lv = hero.lv,
            .sword = hero.sword,
            .quality = hero.quality,
            .star = hero.star,
            .mi_lv = hero.military_lv,
            .propertys = {{"atk_p", has.atk_p + bonus.atk_p},
                          {"def_p", has.def_p + bonus.def_p},
                          {"atk_m", has.atk_m + bonus.atk_m},
                          {"def_m", has.def_m + bonus.def_m},
                          {"hp", has.hp + bonus.hp},
                          {"crit", has.crit},
                          {"crit_r", has.crit_r},
                          {"aegis", has.aegis},
                          {"aegis_r", has.aegis_r},
                          {"hit_r", has.hit_r},
                          {"hit", has.hit}},
            .skills = hero.skills,
            .skill_m = {hero.skill_m.begin(), hero.skill_m.end()}};
}

ProfileCity profileOfCity(Call& call)
{
    ProfileCity city;
    const Town town = townOf(call);
    // A row stands for one building at one level, so only the row of the level that the town
    // really has is taken. With rows for levels 1 to 3 and the building at 2, one entry of 2 comes
    // out; a level without a row leaves the building out.
    for (const auto& [id, row] : call.table<BuildingRow>())
        if (row.lv == town.levelOf(row.build_id))
            (row.type == SlotType::resources ? city.resources : city.function)[row.build_id] = row.lv;
    return city;
}

// Nothing of one who goes on foot.
Value profileOfRide(const Stable& stable)
{
    if (stable.on->empty())
        return Value::object();
    return writeRecord(ProfileRide{stable.on, stable.gr_d, {stable.sp_.begin(), stable.sp_.end()}, stable.add_});
}

Profile profileOf(Call& call)
{
    // Comes before anything is read, so that all parts of the profile show the same state.
    makeWhole(call);
    const auto& worn = call.mine<Lord>().dressOn;
    Profile profile{.lord_data = profileOfLord(call),
                    .ride_data = profileOfRide(call.mine<Stable>()),
                    .dress_data = writeRecord(ProfileDress{{worn.begin(), worn.end()}, getAllAttrByFashion(call)}),
                    .city_data = profileOfCity(call)};
    // Must follow the lord's part, whose attributes go into the figures of each hero.
    for (const auto& [id, hero] : call.mine<Heroes>().had)
        profile.hero_data[id] = profileOfHero(call, hero, profile.lord_data.propertys);
    return profile;
}

}

void addProfiles(Actions& actions)
{
    actions.on(action::viewStatistics, statisticsOf);
    actions.on(action::viewProfile, [](Call& call, const OfPlayer& asked) {
        const std::string& other = asked.fid_w;
        // A lord counts as known only if he bears the uid that was asked for and has a level. The
        // empty text is ruled out by itself, since it would match a lord whose uid is empty.
        call.require(!other.empty() && call.of<Lord>(other).uid == other && call.of<Lord>(other).lv > 0,
                     "lord_unknown");
        // Because the call changes hands here, `makeWhole` works on the other lord too.
        return call.as(other, profileOf);
    });
}

}
