#pragma once

#include "game/features.h"
#include "hero/model/hero_mgr.h"
#include "ui/view.h"

// The windows about heroes. Unless told otherwise, each is opened with the hero's id.

namespace vq
{

inline constexpr const char* attributeHelpView = "app.hero.view.HeroArbDesc";
inline constexpr const char* starUpView = "app.hero.view.HeroStarLvUpView";
inline constexpr const char* breachView = "app.hero.view.HeroBreachView";
inline constexpr const char* useExpView = "app.hero.view.HeroUseExpView";
inline constexpr const char* rankListView = "app.hero.view.HeroRankListView";
inline constexpr const char* rankUpView = "app.hero.view.HeroMilitaryUpgradeResult";

// How many of an item that gives experience: opened with a FeedHero, whose count doesn't matter.
inline constexpr const char* feedView = "app.hero.view.HeroUseExpView2";
// One of a hero's places for a rank item: opened with an AtHero.
inline constexpr const char* rankItemView = "app.hero.view.HeroRankItemView";

inline constexpr std::array expItems{"EXPH1", "EXPH2", "EXPH3", "EXPH4"};

// A window that shows one hero, and follows him and the bag.
class HeroWindow : public View
{
public:
    HeroWindow(Game& its, std::string layoutName) : View(its, std::move(layoutName)), heroes(its.get<HeroMgr>()) {}

    void show(const ViewArgs& args) override { turnTo(args.as<std::string>()); }
    void turnTo(const std::string& id);

protected:
    // Once for each hero that it turns to.
    virtual void introduce() {}
    // After that, and once in each frame in which he or what the player holds has changed.
    virtual void refresh() {}
    void refreshSoon();

    Tables& tables() const { return game.device.tables; }

    HeroMgr& heroes;
    Hero hero; // one who isn't here yet is shown as he would join
    bool owned = false;
    Owner whileShown; // ends when it turns to another

private:
    void read(std::string id);
};

void registerHeroList(Features& features);
void registerHeroMain(Features& features);
void registerAttributeHelp(Features& features);
void registerRankWindows(Features& features);
void registerRankItem(Features& features);
void registerItemAccess(Features& features);
void registerStarUp(Features& features);
void registerBreach(Features& features);
void registerUseExp(Features& features);
void registerGrowthResult(Features& features);

}
