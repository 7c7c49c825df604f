/*
 * Works out what an arena costs and pays, and what its answers change in the player's ledger.
 * Prices, sections and rewards are looked up in tables; the ArenaKind picks the row or the table,
 * and its abroad flag picks the branch. The place that hearOfArena stores is what lackingPlace
 * later reads for the shop. The right to admire is one counter per arena, shared by beginArenaDay,
 * canAdmire and admire.
 */
#include "arena/rules/actions.h"

#include "city/rules/town.h"
#include "session/rules/session.h"
#include "task/rules/measures.h"

namespace vq
{

// ---- Tables

const ArenaRules& arenaRules(Tables& tables, const ArenaKind& arena)
{
    return tables.get<ArenaRules>().at(arena.feature);
}

int getPriceByNum(Tables& tables, int bought)
{
    // Here bought counts the tries before this one: a step with max 5 still covers bought 4, the
    // fifth try, but no longer bought 5.
    const auto& steps = tables.get<ArenaTryPrice>();
    const auto step = std::ranges::find_if(steps, [&](const auto& it) { return it.row.max > bought; });
    return (step == steps.end() ? *steps.begin() : *step).row.price;
}

void payForTry(Ledger& me, int bought)
{
    me.pay({{"D", getPriceByNum(me.tables(), bought)}});
}

int getSectionByRank(Tables& tables, std::optional<int> rank)
{
    const auto& sections = tables.get<ArenaSection>();
    // No rank means the last section, whereas rank 0 is looked up like any other number.
    if (!rank)
        return int(sections.size());
    const auto section = std::ranges::find_if(
        sections, [&](const auto& it) { return it.row.lower_ranking <= *rank && *rank <= it.row.higher_ranking; });
    return section == sections.end() ? 0 : int(section - sections.begin()) + 1;
}

std::string arenaNpcName(Tables& tables, std::optional<int> rank)
{
    return fmt::format("Arena_NPC_{}", getSectionByRank(tables, rank));
}

const Table<ArenaReward>& arenaRewards(Tables& tables, const ArenaKind& arena)
{
    return tables.get<ArenaReward>(arena.rewards);
}

Items ArenaReward::all() const
{
    Items sum = reward;
    for (const auto& [id, count] : res)
        sum[id] += count;
    return sum;
}

// ---- Who stands there

AvatarLook ArenaFighter::look() const
{
    const std::string mount = mounts_id.value_or(""); // "MT1_3" is number 3
    const std::size_t cut = mount.find('_');
    const AvatarLook plain;
    return {.c = fashion_id.value_or(plain.c),
            .m = cut == std::string::npos ? plain.m : std::atoi(mount.c_str() + cut + 1),
            .w = wing_id.value_or(plain.w),
            .wp = weapon_id.value_or(plain.wp)};
}

const ArenaFighters& ArenaInfo::opponents() const
{
    // The result is a reference, so the empty case needs an object that outlives the call.
    static const ArenaFighters nobody;
    return list_rank ? *list_rank : pk_list ? *pk_list : nobody;
}

// The pointers lead into the given map, which has to outlive them.
std::array<std::vector<const ArenaFighter*>, 2> arenaGroups(const ArenaFighters& opponents, int ownRank)
{
    constexpr std::size_t aside = 3;
    std::array<std::vector<const ArenaFighter*>, 2> groups;
    // Without a place of his own, ownRank 0, everybody starts in group 1, on the right.
    for (const auto& [place, fighter] : opponents)
        groups[ownRank > 0 && fighter.rank > ownRank ? 0 : 1].push_back(&fighter);
    // Hands over the fourth of a crowded side until the other has three. With one on the left and
    // five on the right, two cross over and both sides have three.
    for (const auto& [from, to] : {std::pair(0u, 1u), {1u, 0u}})
        while (groups[from].size() > aside && groups[to].size() < aside) {
            groups[to].push_back(groups[from][aside]);
            groups[from].erase(groups[from].begin() + aside);
        }
    // Beyond six opponents, the rest are dropped here.
    for (auto& group : groups)
        group.resize(std::min(group.size(), aside));
    return groups;
}

// ---- What follows for the player

void hearOfArena(Ledger& me, const ArenaKind& arena, const ArenaInfo& told)
{
    if (!told.my_info)
        return;
    me.setHeld(arenaRules(me.tables(), arena).coin, told.my_info->scores);
    // The cross arena stops here, so that its rank can't overwrite the home place.
    if (arena.abroad)
        return;
    me.setHeld("ASH", told.my_info->scores2);
    me.mine<ArenaPlace>().rank = told.my_info->rank;
}

void settleArenaBattle(Ledger& me, const ArenaKind& arena, const BattleServerResult& result)
{
    me.grant(dropsOf(result));
    if (arena.abroad)
        return;
    ActorInfo& info = me.mine<ActorInfo>();
    info.arena_attack = info.arena_attack + 1;
    Observable<int>& ended = result.won() ? info.arena_attack_win : info.arena_attack_failure;
    ended = ended + 1;
}

std::int64_t arenaRestPrice(Ledger& me, std::int64_t seconds)
{
    return townOf(me).getNeedDiamond({}, std::max<std::int64_t>(0, seconds));
}

void endRest(Ledger& me, std::int64_t restsUntil)
{
    // Both are seconds on one clock: with a rest until 1000, he pays at 400 for 600 seconds.
    me.require(restsUntil > me.now());
    me.pay({{"D", arenaRestPrice(me, restsUntil - me.now())}});
}

void beginArenaDay(Ledger& me, const ArenaKind& arena)
{
    ActorInfo& info = me.mine<ActorInfo>();
    (arena.abroad ? info.cross_arena_red : info.arena_red) = 1;
}

bool canAdmire(Ledger& me, const ArenaKind& arena)
{
    const ActorInfo& info = me.mine<ActorInfo>();
    return (arena.abroad ? info.cross_arena_red : info.arena_red) == 1 && isFeatureOpen(me, arena.feature);
}

void admire(Ledger& me, const ArenaKind& arena, const Admired& admired)
{
    // Either way the counter leaves the 1 that canAdmire looks for: across worlds it drops to 0,
    // at home it goes from 1 to 2.
    ActorInfo& info = me.mine<ActorInfo>();
    if (arena.abroad)
        info.cross_arena_red = 0;
    else
        info.arena_red = info.arena_red + 1;
    me.grant(admired.item_list);
}

std::optional<ShopNeed> lackingPlace(Ledger& me, const ShopGood& good)
{
    // A smaller number is a better place: for need_rank 100, place 80 will do, while 150 gets the
    // need back, and so does 0, no place at all.
    const int place = me.mine<ArenaPlace>().rank;
    if (good.need_rank == 0 || (place > 0 && place <= good.need_rank))
        return std::nullopt;
    return ShopNeed{"news_activity_type_4", good.need_rank};
}

}
