/*
 * Carries out the steps that gain a hero or strengthen him, working on the player's data through
 * the Ledger. A step typically looks up the hero, requires its conditions, pays and then changes
 * him. Steps that alter his strength end in weighed(), which recomputes the power only where the
 * ledger decides; giveExp shifts the power by a difference instead. soulStonesOf and trainingOf
 * read the hero's present state, so a step must ask them before it changes him.
 */
#include "hero/rules/growth.h"

#include "core/exp_levels.h"
#include "hero/rules/ranks.h"
#include "hero/rules/skills.h"
#include "hero/rules/team.h"
#include "lord/rules/lord.h"
#include "lord/rules/power.h"
#include "sim/tables.h"
#include "vip/rules/vip.h"
#include "wardrobe/rules/suits.h"

namespace vq
{

namespace
{

constexpr std::int64_t mostComposed = 100; // in one go

struct SoulStoneRow {
    static constexpr auto table = "hero_soulstone";
    std::vector<std::vector<std::int64_t>> stones; // by quality and star
    static void fields(auto& f) { f("stones", &SoulStoneRow::stones, needed); }
};

struct HeroUnlock {
    static constexpr auto table = "hero_unlock";
    int unlock = 0;
    static void fields(auto& f) { f("unlock", &HeroUnlock::unlock); }
};

Hero& owned(Ledger& me, const std::string& id)
{
    return me.need(me.mine<Heroes>().had.find(id));
}

// His power is the server's to say. What it doesn't tell stays as it was.
Hero& weighed(Ledger& me, Hero& hero)
{
    if (me.decides())
        hero.sword = heroPower(me.tables(), hero);
    return hero;
}

Attributes asAttributes(const UnitBonus& bonus)
{
    return {.atk_p = bonus.atk_p, .def_p = bonus.def_p, .atk_m = bonus.atk_m, .def_m = bonus.def_m, .hp = bonus.hp};
}

// Takes the item that his rank wants at this place out of the bag and marks the place as filled.
// The caller must have checked that the place is free and the item fits, and must weigh the hero
// afterwards.
void wear(Ledger& me, Hero& hero, int position)
{
    const std::string& item = rankOf(me.tables(), hero).item(position);
    me.pay({{item, 1}});
    hero.military[slotKey(position)].state = MitState::HAS_USER;
    me.note("wear", item);
}

}

bool gainHero(Ledger& me, const std::string& id)
{
    if (me.mine<Heroes>().had.contains(id))
        return false;
    me.mine<Heroes>().had.set(id, newHero(me.tables(), id));
    return true;
}

int giveExp(Ledger& me, const std::string& id, std::int64_t exp)
{
    Hero& hero = owned(me, id);
    const auto& levels = me.table<HeroLevel>();
    const int before = hero.lv;
    // Only the difference is added, so a stored power that deviates from the computed one keeps
    // its distance: with 1050 stored, a computed rise from 1000 to 1030 gives 1080.
    const std::int64_t power = heroPower(me.tables(), hero);
    // Negative experience counts as 0, and what exceeds the room left under the lord's level is
    // lost.
    hero.exp += std::clamp<std::int64_t>(exp, 0, roomForExp(hero, levels, me.mine<Lord>().lv));
    // The level never falls, even if the table would place his experience lower.
    hero.lv = std::max(before, levelAt(levels, hero.exp));
    hero.sword += heroPower(me.tables(), hero) - power; // not every answer tells it
    return hero.lv - before;
}

Attributes lordsShare(Ledger& me, const std::string& id)
{
    return asAttributes(heroBonus(lordAttributes(me), me.table<HeroKind>().at(id).hero_coe));
}

Value heroTeam(Ledger& me, const Hero& hero, int teamPos)
{
    // Of the lord's share only the health is taken over. What the suits give is worked out from
    // the hero's own attributes and added to it.
    TeamSupport support{{.hp = lordsShare(me, hero.id).hp}};
    const Attributes own = allAttributes(me.tables(), hero);
    support.hero.add(suitsShare(me, me.table<HeroKind>().at(hero.id), own));
    if (const auto soldiers = findRow(me.tables().get<sim::SoldierRow>("soldier"), hero.soldier_id, 1))
        support.soldiers =
            asAttributes(soldierBonus(me.tables(), lordAttributes(me), static_cast<int>(soldiers->type)));
    // This is the overload that takes the tables, not a call to itself.
    return heroTeam(me.tables(), hero, teamPos, support);
}

std::int64_t heroesStrength(Ledger& me)
{
    std::int64_t sum = 0;
    for (const auto& [id, hero] : me.mine<Heroes>().had)
        if (hero.battle_on == 1)
            sum += hero.sword;
    return sum;
}

// Quality and star count from 1, so quality 2 and star 3 read stones[1][2]. The callers take 0 to
// mean that there is no such step, not that it is free.
std::int64_t soulStonesFor(Tables& tables, const std::string& id, int quality, int star)
{
    const SoulStoneRow* row = tables.get<SoulStoneRow>().find(id);
    if (!row || quality < 1 || quality > std::ssize(row->stones))
        return 0;
    const auto& byStar = row->stones[std::size_t(quality) - 1];
    return star >= 1 && star <= std::ssize(byStar) ? byStar[std::size_t(star) - 1] : 0;
}

SoulStones soulStonesOf(Ledger& me, const std::string& id)
{
    const HeroKind& kind = me.need(me.table<HeroKind>().find(id));
    SoulStones stones{kind.soulstone, me.count(kind.soulstone)};
    // A hero who isn't there yet is priced at his kind's own quality and star, an owned one at his
    // next star. At max_star `needed` stays 0, so suffice() is false however many stones are held.
    if (const Hero* hero = me.mine<Heroes>().had.find(id); !hero)
        stones.needed = soulStonesFor(me.tables(), id, kind.quality, kind.star);
    else if (hero->star < hero->max_star)
        stones.needed = soulStonesFor(me.tables(), id, hero->quality, hero->star + 1);
    return stones;
}

bool isOpenHero(Tables& tables, const std::string& id)
{
    const HeroUnlock* row = tables.get<HeroUnlock>().find(id);
    // A hero without a row counts as closed.
    return row && row->unlock == 1;
}

Training trainingOf(Tables& tables, const Hero& hero)
{
    // Tries "2_1", "2_2" and so on for quality 2 until a row is missing. The numbers must
    // therefore follow each other without a gap, or the stages behind it are never found.
    for (int number = 1;; ++number) {
        const TrainingStage* stage = tables.get<TrainingStage>().find(fmt::format("{}_{}", hero.quality, number));
        if (!stage)
            return {};
        if (hero.brech >= stage->lower_limit && hero.brech <= stage->upper_limit)
            return {number, stage};
    }
}

Hero& summonHero(Ledger& me, const SummonHero& asked)
{
    const std::string& id = asked.hero_id;
    // The price must be read before he joins: once he is owned, soulStonesOf answers with the
    // price of his next star.
    const SoulStones stones = soulStonesOf(me, id);
    me.require(isOpenHero(me.tables(), id) && stones.needed > 0);
    // Fails for a hero who is there already, so he can't be paid for twice.
    me.require(gainHero(me, id));
    me.pay({{stones.item, stones.needed}});
    return owned(me, id);
}

Hero& feedHero(Ledger& me, const FeedHero& meal)
{
    Hero& hero = owned(me, meal.hero_idu);
    // Asked before the draught is used up, so that none is spent on a hero who can't take in any
    // experience.
    me.require(roomForExp(hero, me.table<HeroLevel>(), me.mine<Lord>().lv) > 0, "hero_tips1");
    const ItemKind& draught = useUp(me, meal.item_id, meal.item_num, {ItemType::EXPH});
    // Five draughts of 60 make 300, which giveExp may cut. It also updates the power, so weighed()
    // isn't needed here.
    giveExp(me, hero.id, draught.gives("hero_exp") * meal.item_num);
    return hero;
}

Hero& raiseStar(Ledger& me, const OfHero& asked)
{
    Hero& hero = owned(me, asked.hero_idu);
    const SoulStones stones = soulStonesOf(me, asked.hero_idu);
    // Nothing needed means that he is at his highest star or that the table has no price for the
    // next.
    me.require(stones.needed > 0, "hero_tips11");
    me.pay({{stones.item, stones.needed}});
    ++hero.star;
    return weighed(me, hero);
}

Hero& raiseSkill(Ledger& me, const OfSkill& asked)
{
    Hero& hero = owned(me, asked.hero_idu);
    const int level = hero.skillLevel(asked.skill_id);
    // Level 0 means that he hasn't mastered the skill; it can't be learned this way.
    me.require(level > 0);
    const SkillUpgrade& next = me.need(nextUpgrade(me.tables(), asked.skill_id, level), "hero_tips4");
    me.require(next.allows(hero, level), "hero_sktips_1");
    me.pay({{next.need_item, next.item_num}});
    ++hero.skills[asked.skill_id];
    return weighed(me, hero);
}

void activateTeamSkill(Ledger& me, const OfSkill& asked)
{
    Hero& hero = owned(me, asked.hero_idu);
    me.require(std::ranges::any_of(teamSkills(me.tables(), hero), [&](const HeroSkill& skill) {
        return skill.id == asked.skill_id && canActivate(hero, skill);
    }));
    // heroPower doesn't count team skills, so the hero isn't weighed again.
    hero.skill_m[asked.skill_id] = 1;
}

Hero& wearItem(Ledger& me, const WearItem& asked)
{
    Hero& hero = owned(me, asked.hero_idu);
    // The range is checked first because the lines below look up the place by this number.
    if (asked.position < 1 || asked.position > rankSlots)
        me.refuse();
    me.require(!hero.wears(asked.position) && rankOf(me.tables(), hero).item(asked.position) == asked.item_id);
    me.require(me.need(me.table<ItemKind>().find(asked.item_id)).need_herolv <= hero.lv, "hero_too_young");
    wear(me, hero, asked.position);
    return weighed(me, hero);
}

Hero& wearAll(Ledger& me, const OfHero& asked)
{
    Hero& hero = owned(me, asked.hero_idu);
    // The places are chosen once, before the first item leaves the bag, and the hero is weighed
    // once after the last.
    const std::vector<int> positions = wearableSlots(me.tables(), me.mine<Bag>(), hero);
    me.require(!positions.empty(), "msg_code_8");
    for (const int position : positions)
        wear(me, hero, position);
    return weighed(me, hero);
}

Hero& riseInRank(Ledger& me, const OfHero& asked)
{
    Hero& hero = owned(me, asked.hero_idu);
    me.require(canRise(me.tables(), hero));
    ++hero.military_lv;
    // The worn items go with the old rank and don't return to the bag. The places are now those of
    // the new rank, which is why the rank is raised first.
    hero.military = emptySlots();
    if (const std::string skill = skillOfRank(me.tables(), hero.id, hero.military_lv); !skill.empty())
        hero.skills.try_emplace(skill, 1);
    return weighed(me, hero);
}

Hero& hearOfRank(Ledger& me, const OfHero& asked, const RankRisen& told)
{
    // Makes the step as usual, then lets the answer overrule it. If no places are told, they stay
    // empty as riseInRank left them.
    Hero& hero = riseInRank(me, asked);
    hero.military_lv = told.military_lv;
    if (!told.military.empty())
        hero.military = readWire<RankSlots>(Value(told.military), "military");
    return hero;
}

void composeItem(Ledger& me, const ComposeItem& asked)
{
    const Recipe& recipe = me.need(recipeOf(me.tables(), asked.item_id));
    me.require(asked.num_item <= mostComposed);
    me.pay(recipe.need_item, asked.num_item);
    me.pay({{"G", recipe.need_gold}}, asked.num_item);
    me.grant({{asked.item_id, asked.num_item}});
}

void composeAll(Ledger& me, const ComposeAll& asked)
{
    // Only refuses items without a recipe; the costs come from the plan.
    me.need(recipeOf(me.tables(), asked.item_id));
    me.require(asked.item_num >= 1 && asked.item_num <= mostComposed);
    const ComposePlan plan = planCompose(me.tables(), me.mine<Bag>(), asked.item_id, asked.item_num);
    // With in_com 1 the missing materials are paid for in diamonds, which takes the SVIP level and
    // a plan whose missing parts are for sale. Otherwise the bag must cover everything. What the
    // plan uses and its gold are paid either way.
    if (asked.in_com == 1) {
        me.require(me.mine<Vip>().svip_lv >= svipOfBuying && plan.forSale);
        me.pay({{"D", plan.diamonds}});
    } else {
        me.require(plan.covered(), "bk_tips4");
    }
    me.pay(plan.uses);
    me.pay({{"G", plan.gold}});
    me.grant({{asked.item_id, asked.item_num}});
}

Hero& endTraining(Ledger& me, const TrainHero& asked, const Trained& outcome)
{
    Hero& hero = owned(me, asked.hero_id);
    me.pay(outcome.del_item_list);
    if (outcome.break_flag)
        hero.star = me.need(trainingOf(me.tables(), hero).stage).advance_star;
    hero.quality = outcome.quality;
    // A told value wins. Without one, a breakthrough starts again from 0 and any other training
    // leaves it as it was.
    hero.brech = outcome.brech.value_or(outcome.break_flag ? 0 : hero.brech);
    return weighed(me, hero);
}

}
