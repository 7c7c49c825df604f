/*
 * Spends what he has gathered on his heroes and on himself. growHeroes calls new heroes and raises
 * stars, then feeds, promotes and teaches the strongest; growLord sees to equipment, suit, gems,
 * skills and mount. The helpers ask the rules whether a step is allowed before they act, and many
 * take one step per call, since sit repeats both methods until a round brings no deed. Because
 * deeds change the bag and the heroes, loops over these run on copies and look up the current
 * state by id.
 */
#include "traveller.h"

#include "bag/model/item_mgr.h"
#include "city/model/city_mgr.h"
#include "city/rules/works.h"
#include "formation/rules/formation.h"
#include "gem/model/gem_mgr.h"
#include "hero/model/hero_mgr.h"
#include "hero/rules/growth.h"
#include "hero/rules/ranks.h"
#include "hero/rules/skills.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/skill_mgr.h"
#include "mount/model/mount_mgr.h"
#include "wardrobe/model/suit_mgr.h"

namespace vq
{

namespace
{

// The hero must be one that he owns, because the result of the search is used without a test for
// absence.
const Hero& heroOf(Traveller& lord, const std::string& id)
{
    return *lord.get<HeroMgr>().heroes.had.find(id);
}

std::int64_t roomOf(Traveller& lord, const std::string& id)
{
    return roomForExp(heroOf(lord, id), lord.me().table<HeroLevel>(), lord.get<UserLordMgr>().getLordLv());
}

void feed(Traveller& lord, const std::string& id)
{
    const auto& bag = lord.get<UserItemMgr>().bag.item_list;
    // held is the amount at the time of copying. It stays right because each kind of item is fed
    // only once in this loop.
    for (const auto& [item, held] : Items(bag.begin(), bag.end())) {
        const ItemKind& food = kindOf(lord.me(), item);
        if (food.type != ItemType::EXPH || heroOf(lord, id).lv >= lord.get<UserLordMgr>().getLordLv())
            continue;
        // Rounds down, so that no experience is wasted. With room for 1000 and 300 from each item,
        // he feeds 3 of 5; with room for 200 he feeds none. The room is computed anew for each
        // item, since the one before has used some of it.
        if (const std::int64_t count = std::min(held, roomOf(lord, id) / food.gives("hero_exp")); count > 0)
            lord.act("feed " + id, lord.get<HeroMgr>().lvUp, {id, item, count});
    }
}

void pourPool(Traveller& lord, const std::string& id)
{
    CityMgr& city = lord.get<CityMgr>();
    const ExpPool pool = city.town().expPool();
    const Hero& hero = heroOf(lord, id);
    // He pours only when the pool holds more than a tenth of its limit: at a limit of 1000, 100 is
    // too little and 101 is enough. A hero who has reached the lord's level gets nothing.
    if (pool.produce * 10 <= pool.exp_limit || hero.lv >= lord.get<UserLordMgr>().getLordLv())
        return;
    const std::int64_t amount = pourAmount(lord.me().table<HeroLevel>(), hero.lv, hero.exp, pool.produce);
    lord.act("pour " + id, [&](Owner& owner, Traveller::Then then) {
        // A refused pour never calls then, so it isn't reported as done.
        city.pour(id, amount, owner, [then](bool poured) { poured ? then() : void(); });
    });
}

// Composes missing items, puts on all that fit and then rises in rank. The order matters: each
// part reads what the one before has left, so a single call can lead from a missing item to the
// new rank.
void promote(Traveller& lord, const std::string& id)
{
    HeroMgr& heroes = lord.get<HeroMgr>();
    const Bag& bag = lord.get<UserItemMgr>().bag;
    for (int place = 1; place <= rankSlots; ++place) {
        if (slotState(lord.tables(), bag, heroOf(lord, id), place) != MitState::NO_ITEM_BUT_COMPOSE)
            continue;
        const std::string item = rankOf(lord.tables(), heroOf(lord, id)).item(place);
        // The price in gold is that of the whole plan for the item. It is planned anew for each
        // place, because the last composition has used up gold and perhaps parts.
        if (kindOf(lord.me(), item).need_herolv <= heroOf(lord, id).lv &&
            lord.canPay({{"G", planCompose(lord.tables(), bag, item).gold}}))
            lord.act("compose " + item, heroes.onePointCombine, {item});
    }
    if (!wearableSlots(lord.tables(), bag, heroOf(lord, id)).empty())
        lord.act("equip " + id, heroes.militarySetAll, {id});
    if (canRise(lord.tables(), heroOf(lord, id)))
        lord.act("promote " + id, heroes.militaryUpgrade, {id});
}

void teach(Traveller& lord, const std::string& id)
{
    HeroMgr& heroes = lord.get<HeroMgr>();
    // Raising a skill changes the hero's own map, hence the copy. Each skill rises by one level at
    // most, so the copied level is still the current one when its turn comes.
    for (const auto& [skill, level] : std::map(heroOf(lord, id).skills)) {
        const SkillUpgrade* step = nextUpgrade(lord.tables(), skill, level);
        if (step && !heroes.skillsLocked && step->allows(heroOf(lord, id), level) &&
            lord.canPay({{step->need_item, step->item_num}}))
            lord.act("skill " + skill, heroes.lvUpSkill, {id, skill});
    }
    for (const HeroSkill& skill : teamSkills(lord.tables(), heroOf(lord, id)))
        if (canActivate(heroOf(lord, id), skill))
            lord.act("skill " + skill.id, heroes.activateSkill, {id, skill.id});
}

void arm(Traveller& lord)
{
    LordEquipMgr& smith = lord.get<LordEquipMgr>();
    const Lord& self = lord.get<UserLordMgr>().lord;
    // Wearing a piece takes it out of the bag, hence the copy. self is a live reference, so a
    // second piece for the same slot is compared with the one that he has just put on.
    for (const auto& [idu, piece] : std::map(self.equip_bag.begin(), self.equip_bag.end()))
        if (isWorthWearing(lord.tables(), self, piece.id))
            lord.act("wear " + piece.id, smith.setLordEquip, {idu});
    for (const auto& [slot, piece] : std::map(self.equip_on.begin(), self.equip_on.end())) {
        // Advancing goes before strengthening. The choice alone doesn't prove that strengthening
        // is possible, so the next line asks again.
        const ForgeWork work = smith.canForge(piece, ForgeWork::advance) ? ForgeWork::advance : ForgeWork::strengthen;
        if (smith.canForge(piece, work))
            lord.act("forge " + piece.id, smith.doForging, smith.orderFor(piece.eq_idu, work));
    }
}

// One gem of each kind into each piece that he wears, the best first; forged while he has tools. Of the others he makes
// better ones.
void adorn(Traveller& lord)
{
    UserLordMgr& self = lord.get<UserLordMgr>();
    GemMgr& jeweller = lord.get<GemMgr>();
    if (!lord.has("GEM"))
        return;
    for (const auto& [slot, worn] : std::map(self.lord.equip_on.begin(), self.lord.equip_on.end())) {
        for (int kind = 1; kind <= gemKinds; ++kind)
            for (int level = topGemLevel; level >= 1; --level) {
                // Fetched again for every gem, because each one that is set fills a socket and
                // changes which is the first free one.
                const LordEquip& piece = self.lord.equip_on.get(slot);
                const std::string gem = GemGrade{kind, level}.id();
                // Levels run downwards, so the best gem of a kind is set first and bars the lesser
                // ones. If he has levels 5 and 3 of one kind, 5 goes in and 3 is left over.
                if (lord.me().count(gem) > 0 && checkCanInsertGem(lord.me(), piece) &&
                    std::ranges::none_of(piece.gem, [&](auto& set) { return GemGrade::of(set.second).kind == kind; }))
                    lord.act("gem " + gem, jeweller.gemInsertView,
                             {SetGem::set, piece.eq_idu, gem, firstFreeSocket(piece)});
            }
        if (canForgeSockets(lord.me(), self.lord.equip_on.get(slot)))
            lord.act("sockets " + worn.id, jeweller.forgeGem, jeweller.orderFor(worn.eq_idu));
    }
    // Upwards, so that new gems count at the next level within the same call. The top level is
    // left out, as nothing lies above it.
    for (int level = 1; level < topGemLevel; ++level)
        for (int kind = 1; kind <= gemKinds; ++kind) {
            const std::string gem = GemGrade{kind, level}.id();
            // The division rounds down to whole compositions: if 4 gems make one, he uses 8 of 11
            // and keeps 3.
            if (const std::int64_t spare = lord.me().count(gem) / gemsPerComposition * gemsPerComposition; spare > 0)
                lord.act("compose " + gem, jeweller.composeGem, {gem, spare});
        }
}

void learn(Traveller& lord)
{
    const UserLordMgr& self = lord.get<UserLordMgr>();
    const LordSkillMgr& skills = lord.get<LordSkillMgr>();
    for (const SkillTier& tier : skillTiers(lord.tables())) {
        // Leaves the loop at the first tier above his level, which relies on the tiers being
        // sorted by lord_lv.
        if (!lord.has("LORD_SKILL") || tier.lord_lv > self.getLordLv())
            return;
        // If he has chosen nothing in this tier, he takes its first skill, so a tier must have at
        // least one.
        const std::string known = tier.chosen(self.lord), skill = known.empty() ? tier.skills[0] : known;
        // A new skill is looked up at level 1, a known one at the level after his own: at 3 he
        // asks for 4. A null result means there is no such level, and the tier is skipped.
        const LordSkillLevel* next =
            lordSkillLevel(lord.tables(), skill, known.empty() ? 1 : *self.lord.have_skill.find(skill) + 1);
        if (!next || next->lord_lv > self.getLordLv() || !lord.canPay(next->need_item))
            continue;
        if (known.empty())
            lord.act("learn " + skill, skills.unlockLordSkill, {skill});
        else
            lord.act("learn " + skill, skills.lordSkillLvUp, {skill});
    }
}

}

std::vector<std::string> favourites(Traveller& lord, int more)
{
    std::vector<std::string> ids = lord.get<HeroMgr>().owned();
    // Strongest first; heroes of equal strength keep the order in which owned() gave them.
    std::ranges::stable_sort(ids, std::greater(), [&](const std::string& id) { return heroOf(lord, id).sword; });
    // Cuts the list but never lengthens it, which would add empty ids. With a limit of 5 and one
    // more, 8 heroes become 6, while 4 stay 4.
    ids.resize(std::min(ids.size(), std::size_t(heroLimit(lord.me()) + more)));
    return ids;
}

std::vector<std::string> stonesOfFavourites(Traveller& lord)
{
    std::vector<std::string> stones;
    for (const std::string& id : favourites(lord))
        stones.push_back(soulStonesOf(lord.me(), id).item);
    return stones;
}

void growHeroes(Traveller& lord)
{
    HeroMgr& heroes = lord.get<HeroMgr>();
    for (const std::string& id : heroes.notOwned())
        if (isOpenHero(lord.tables(), id) && soulStonesOf(lord.me(), id).suffice())
            lord.act("call " + id, heroes.summon, {id});
    // Asked after the calls above, so heroes who have just joined are considered too.
    for (const std::string& id : heroes.owned())
        if (soulStonesOf(lord.me(), id).suffice())
            lord.act("star " + id, heroes.lvUpStar, {id});
    // One hero beyond the limit is raised as well. The list is settled before the loop, so
    // strength gained in it changes the order only at the next call.
    for (const std::string& id : favourites(lord, 1)) {
        feed(lord, id);
        pourPool(lord, id);
        promote(lord, id);
        teach(lord, id);
    }
}

void growLord(Traveller& lord)
{
    // Comes before adorn, so that gems go into the pieces he has just put on and not into those
    // they replaced.
    arm(lord);
    if (lord.has("LORD_SUIT"))
        for (const SuitPart* part : getItemBySuitId(lord.tables(), openSuit))
            if (canActivate(lord.me(), *part))
                lord.act("suit " + part->icon, lord.get<SuitMgr>().activeHandle, {part->suit_id, part->icon});
    adorn(lord);
    learn(lord);
    if (!lord.has("MOUNT_INTENSIFY"))
        return;
    MountMgr& stable = lord.get<MountMgr>();
    // Training gets its turn only when the mount can't be enhanced, so a call brings one deed for
    // the mount at most.
    if (bolLvUpMount(lord.me()))
        lord.act("mount", stable.enhanceMount);
    else if (bolCultureMount(lord.me()))
        lord.act("mount", stable.trainMount, {TrainMount::rapidly});
}

}
