/*
 * Keeps a hero's window in step with the hero it shows. turnTo ties the window to one hero and
 * draws him; later changes to the heroes, the bag or the score come through refreshSoon, which
 * reads him again before drawing.
 */
#include "hero/view/hero.h"

#include "hero/model/red_dots.h"
#include "hero/rules/team.h"
#include "hero/view/windows.h"

namespace vq
{

void HeroWindow::turnTo(const std::string& id)
{
    // Drops the ties made for the former hero; otherwise each turn would add three more.
    whileShown.endTies();
    read(id);
    const auto changed = [this](const auto&...) { refreshSoon(); };
    heroes.heroes.had.bindUpdate(whileShown, changed);
    game.books.mine<Bag>().item_list.bindUpdate(whileShown, changed);
    game.user.score().bindUpdate(whileShown, changed);
    introduce();
    refresh();
}

void HeroWindow::refreshSoon()
{
    constexpr int refreshTag = 1201;
    // Several changes before the waiting call runs lead to one refresh.
    if (!running(refreshTag))
        performWithDelay(
            [this] {
                read(hero.id);
                refresh();
            },
            0, refreshTag);
}

void HeroWindow::read(std::string id)
{
    const Hero* his = heroes.heroes.had.find(id);
    owned = his != nullptr;
    hero = owned ? *his : newHero(tables(), id);
}

void registerHeroes(Features& features)
{
    features.manager<HeroMgr>(true);
    addHeroRedDots(features);
    for (const auto add :
         {registerHeroList, registerHeroMain, registerAttributeHelp, registerRankWindows, registerRankItem,
          registerItemAccess, registerStarUp, registerBreach, registerUseExp, registerGrowthResult})
        add(features);
}

}
