/*
 * Two windows in which the player feeds experience items to a hero. The first lists the kinds of
 * item; a tap there shows where to get more, uses the last one, or opens the second window, where
 * a slider sets how many. Both share a base that draws the hero and works out how much experience
 * he can still take. Items are spent through HeroMgr::lvUp, and the windows redraw in refresh when
 * the hero or the bag changes.
 */
#include "core/exp_levels.h"
#include "hero/view/item_access.h"
#include "hero/view/look.h"
#include "hero/view/windows.h"
#include "lord/rules/lord.h"
#include "ui/named.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/slider_bar.h"

namespace vq
{

namespace
{

// Both windows show the hero with his level and experience above what he is given.
class Meal : public HeroWindow
{
protected:
    using HeroWindow::HeroWindow;

    // Depends on the lord's level as well as on the hero, so it is worked out at each call and not
    // kept.
    std::int64_t room() const { return roomForExp(hero, tables().get<HeroLevel>(), game.books.mine<Lord>().lv); }

    void showEater(int levelsGained = 0)
    {
        part<QEIcons>("head").show(portraitOf(hero));
        label("name").tr("city_at_level", tr("hero_name_" + hero.id), hero.lv);
        showExp(part<QEProgressBar>("exp"), hero, levelsGained);
        if (levelsGained > 0)
            part<QEIcons>("head").showLevelUp(levelsGained, 0);
    }
};

// The four items that give experience. The last of a kind is used at a tap; of more, the player is asked how many.
class HeroUseExpView final : public Meal
{
public:
    explicit HeroUseExpView(Game& its) : Meal(its, "hero_use_exp") {}

    void build() override
    {
        for (const char* id : expItems) {
            part<QEIcons>(id).onClicked([this, id] { use(id); });
            label(std::string(id) + "_gives")
                .plain("+" + convertNumber(double(tables().get<ItemKind>().at(id).gives("hero_exp"))));
        }
    }

private:
    void introduce() override { shownLevel_ = hero.lv; }

    void refresh() override
    {
        // The exchange stores the new level as it reads the old one, so a rise is shown once: from
        // 12 to 14 gives 2, and the next refresh gives 0. introduce sets the level first, so
        // turning to another hero is no rise.
        showEater(hero.lv - std::exchange(shownLevel_, hero.lv));
        for (const char* id : expItems) {
            const std::int64_t held = game.books.count(id);
            part<QEIcons>(id).show({.id = id, .num = held, .grey = held == 0});
            picture(std::string(id) + "_more").visible(held == 0 && offersWays(id));
        }
    }

    bool offersWays(const std::string& id) const { return tables().get<ItemKind>().at(id).quick_buy; }

    void use(const std::string& id)
    {
        const std::int64_t held = game.books.count(id);
        if (held == 0 && offersWays(id))
            showWays(game, id);
        // Asked before the room is, so a missing item leads to the ways of getting it even when
        // the hero is full.
        if (held == 0)
            return;
        if (room() == 0)
            return game.prompts->showMsg("hero_tips1");
        if (held == 1)
            return heroes.lvUp({hero.id, id}, *this,
                               [this](const auto&) { label("uses").plain(fmt::format("x{}", ++uses_)); });
        // The window for the count takes this one's place, while a single use above leaves it
        // open.
        heroes.openView(feedView, FeedHero{hero.id, id});
        closeView();
    }

    int shownLevel_ = 0;
    // Uses since this window was made; it isn't reset when the window turns to another hero.
    int uses_ = 0;
};

// How many of one item, with the levels and the experience that they bring. No more are offered than he can take.
class HeroUseExpView2 final : public Meal
{
public:
    explicit HeroUseExpView2(Game& its) : Meal(its, "hero_feed") {}

    void build() override
    {
        slider().onChanged(*this, [this](int) { preview(); });
        button("ok").onClicked([this] {
            heroes.lvUp({hero.id, item_, slider().getNum()});
            closeView();
        });
    }

    void show(const ViewArgs& args) override
    {
        const auto meal = args.as<FeedHero>();
        // Must be set before turnTo, since refresh looks the item up by it.
        item_ = meal.item_id;
        turnTo(meal.hero_idu);
        slider().setBarValue(slider().getMaxNum());
    }

private:
    QESliderBar& slider() const { return part<QESliderBar>("count"); }
    std::int64_t each() const { return tables().get<ItemKind>().at(item_).gives("hero_exp"); }

    void refresh() override
    {
        // The last one may hold more than he needs.
        const std::int64_t most = mostToUse(std::min(game.books.count(item_), mostAtOnce), each(), room() + each() - 1);
        showEater();
        part<QEIcons>("item").show({.id = item_});
        // With room for 250 and 100 in each item, the limit above is 250 + 99 = 349, so a third
        // item still fits though only half of it is needed.
        slider().setRange(1, static_cast<int>(most));
        preview();
    }

    void preview()
    {
        const int count = slider().getNum();
        // Shows what he really gains: three items of 100 with room for 250 give 250, not 300.
        const std::int64_t gain = std::min(room(), count * each());
        // hero.exp counts from the first level on, not from the start of his present one, so the
        // sum can be looked up directly.
        const int levels = levelAt(tables().get<HeroLevel>(), hero.exp + gain) - hero.lv;
        label("chosen").plain(named("castle_number", fmt::format("{}/{}", count, game.books.count(item_))));
        label("levels").plain(levels > 0 ? fmt::format("{} +{}", tr("word_grade"), levels) : "");
        label("gain").plain("+" + convertNumber(double(gain)));
        button("ok").setIsEnabled(count > 0);
    }

    std::string item_;
};

}

void registerUseExp(Features& features)
{
    features.view<HeroUseExpView>(useExpView);
    features.view<HeroUseExpView2>(feedView);
}

}
