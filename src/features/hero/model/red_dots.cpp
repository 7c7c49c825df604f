/*
 * Works out which heroes light which red dot. Each check gives an object that holds just the lit
 * keys: a hero's id, or his id and a position where an item can be worn. The tests in
 * ofOwnedHeroes share the loop in heroesFor, while calling heroes and filling places have loops of
 * their own. The dots are registered with one common watcher on the heroes, the skill lock and the
 * bag's items.
 */
#include "hero/model/red_dots.h"

#include "game/features.h"
#include "hero/model/hero_mgr.h"
#include "hero/rules/growth.h"
#include "hero/rules/ranks.h"
#include "hero/rules/skills.h"

namespace vq
{

namespace
{

using Waits = bool (*)(Game&, const Hero&);

constexpr std::pair<RedDot, Waits> ofOwnedHeroes[] = {
    {RedDot::HERO_UP_STAR, [](Game& game, const Hero& hero) { return soulStonesOf(game.books, hero.id).suffice(); }},
    {RedDot::HERO_UP_ASCEND, [](Game& game, const Hero& hero) { return canRise(game.device.tables, hero); }},
    {RedDot::HERO_ATV_TSKL, [](Game& game, const Hero& hero) { return canActivateAny(game.device.tables, hero); }},
    {RedDot::HERO_UP_SKILL,
     [](Game& game, const Hero& hero) {
         // The lock holds for all heroes at once, so while it lasts no hero lights this dot,
         // whatever his skills and the bag would allow.
         return !game.get<HeroMgr>().skillsLocked && canRaiseSkill(game.device.tables, game.books.mine<Bag>(), hero);
     }},
};

Value heroesFor(Game& game, Waits waits)
{
    const HeroMgr& heroes = game.get<HeroMgr>();
    Value lit = Value::object();
    // The result of find is dereferenced unchecked, so owned() may name only heroes that are in
    // `had`.
    for (const std::string& id : heroes.owned())
        if (waits(game, *heroes.heroes.had.find(id)))
            lit[id] = true;
    return lit;
}

Value heroesToCall(Game& game)
{
    Value lit = Value::object();
    for (const std::string& id : game.get<HeroMgr>().notOwned())
        if (isOpenHero(game.device.tables, id) && soulStonesOf(game.books, id).suffice())
            lit[id] = true;
    return lit;
}

Value placesToFill(Game& game)
{
    Value lit = Value::object();
    for (const auto& [id, hero] : game.get<HeroMgr>().heroes.had)
        for (const int position : wearableSlots(game.device.tables, game.books.mine<Bag>(), hero))
            lit[fmt::format("{}_{}", id, position)] = true;
    return lit;
}

void watchHeroes(Game& game, RedDotWatch& watch)
{
    const HeroMgr& heroes = game.get<HeroMgr>();
    watch.on(heroes.heroes.had).on(heroes.skillsLocked).on(game.books.mine<Bag>().item_list);
}

}

void addHeroRedDots(Features& features)
{
    features.redDots.push_back({RedDot::HERO_CALL, "", heroesToCall, watchHeroes});
    features.redDots.push_back({RedDot::HERO_RANK, "", placesToFill, watchHeroes});
    // The init-capture copies the function pointer, so the stored check doesn't depend on the
    // loop's variables.
    for (const auto& [id, waits] : ofOwnedHeroes)
        features.redDots.push_back({id, "", [ask = waits](Game& game) { return heroesFor(game, ask); }, watchHeroes});
}

}
