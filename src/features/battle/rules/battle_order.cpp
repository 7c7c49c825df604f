/*
 * Turns an order into request parameters as the row of its kind says, and the answer into results
 * that the client can apply. startParams() and endParams() share paramsOf(), and asOrderFields()
 * undoes the renaming. After a battle readResult() parses the answer; dropsOf() and sufferLosses()
 * work on what it returns.
 */
#include "battle/rules/battle_order.h"

#include "city/rules/city.h"
#include "sim/start_data.h"

namespace vq
{

namespace
{

Value paramsOf(const std::optional<BattleKind::Fields>& fields, const BattleOrder& order)
{
    const Value all = writeRecord(order);
    Value params{{"pk_type", order.battle_type}};
    const auto put = [&](const std::string& name, const Value& value) {
        // Null and empty strings are left out, but 0 and false still travel.
        if (!value.is_null() && value != "")
            params[name] = value;
    };
    // A string in the row names a field of the order, other values go as they are: {"rank":
    // "b_id", "n": 3} with b_id "7" gives rank "7" and n 3.
    if (!fields)
        for (const auto& [name, value] : all.items())
            put(name, value);
    else
        for (const auto& [name, source] : *fields)
            put(name, source.is_string() ? all.value(source.get<std::string>(), Value()) : source);
    return params;
}

}

Value startParams(const BattleKind& kind, const BattleOrder& order)
{
    return paramsOf(kind.start, order);
}

Value endParams(const BattleKind& kind, const BattleOrder& order)
{
    return paramsOf(kind.end, order);
}

Value asOrderFields(const BattleKind::Fields& fields, const Value& params)
{
    Value renamed = Value::object();
    for (const auto& [name, source] : fields)
        if (source.is_string() && params.contains(name))
            renamed[source.get<std::string>()] = params[name];
    return renamed;
}

std::optional<SetFormation> formationIn(const BattleKind& kind, const BattleOrder& order)
{
    if (!order.form_json || kind.fought == BattleKind::Fought::byServer)
        return {};
    return SetFormation{kind.formation, saveNumber(kind.formation, order.form.value_or(1)), *order.form_json};
}

BattleServerResult readResult(const Value& info)
{
    auto result = readWire<BattleServerResult>(info, "battle result");
    // The heroes come by their ids, or as a list.
    for (auto& [key, hero] : std::exchange(result.hero_list, {})) {
        // In a list the key is no id, so a hero's own id wins and the key only fills a gap.
        if (hero.id.empty())
            hero.id = key;
        result.hero_list[hero.id] = hero;
    }
    result.info = info;
    return result;
}

Items dropsOf(const BattleServerResult& result)
{
    Items drops = result.item_list;
    drops.erase("lord_exp");
    return drops;
}

void sufferLosses(Ledger& me, const Value& start, const BattleServerResult& result)
{
    const auto own = result.soldier_dead_array.find(ownCamp);
    if (own == result.soldier_dead_array.end())
        return;
    std::map<int, std::string> kinds; // by place
    if (start.contains("campList"))
        for (const sim::BattleTeamRecord& team : sim::readStartData(start).camps[0])
            if (team.hasSoldiers())
                kinds[team.teamPos] = soldierKindOf(team.soldier.id);
    for (const auto& [place, losses] : own->second) {
        Soldiers* kind = me.mine<SoldierList>().find(losses.soldier_id.value_or(kinds[place]));
        if (!kind)
            continue;
        // Losses can't exceed the soldiers fit, and the wounded go first: of 10 fit, hurt 8 and
        // dead 5 become 8 and 2. So curnum falls to 0, wnum rises by 8 and sum falls by 2.
        const int fit = std::max(kind->curnum, 0);
        const int hurt = std::min(losses.hurt, fit), dead = std::min(losses.dead, fit - hurt);
        kind->curnum -= dead + hurt, kind->wnum += hurt, kind->sum -= dead;
    }
}

std::string soldierKindOf(const std::string& id)
{
    return id.substr(0, id.find('_'));
}

}
