/*
 * Lists the player's heroes with their level and experience so that one of them can be fed the
 * item whose id the view was opened with. A tap checks that the item is still there and that the
 * hero has room, and then hands both to the feeding view.
 */
#include "bag/view/pages.h"
#include "hero/view/look.h"
#include "hero/view/windows.h"
#include "lord/rules/lord.h"
#include "ui/named.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

namespace
{

// Which hero gets an item that gives experience. It is opened with the item's id.
class BagUseExpView final : public View
{
public:
    explicit BagUseExpView(Game& its) : View(its, "bag_heroes"), heroes_(its.get<HeroMgr>()) {}

    // A hero who has been fed keeps his place.
    void show(const ViewArgs& args) override
    {
        item_ = args.as<std::string>();
        label("cap").plain(named("word_heroLvCap", lordLevel()));
        // The order is taken once, at opening, and the comparison looks up places in that copy. A
        // hero who isn't in it comes last.
        const auto place = [order = heroes_.owned()](const Hero& hero) {
            return std::ranges::find(order, hero.id) - order.begin();
        };
        list("heroes").show(
            heroes_.heroes.had, [this](ListRow& row, const Hero& hero) { fill(row, hero); },
            [place](const Hero& a, const Hero& b) { return place(a) < place(b); });
    }

private:
    int lordLevel() const { return game.books.mine<Lord>().lv; }

    void fill(ListRow& row, const Hero& hero)
    {
        auto& head = row.part<QEIcons>("head");
        auto& bar = row.part<QEProgressBar>("exp");
        // The portrait still holds what the row showed before, so this must be read before
        // `head.show`. For the same hero the bar gets the levels gained, from 7 to 9 that is 2.
        // For another one running animations are stopped and it gets 0.
        const bool same = head.data().id == hero.id;
        if (!same)
            bar.stopAll();
        showExp(bar, hero, same ? hero.lv - head.data().lv : 0);
        head.show(portraitOf(hero));
        row.label("name").setString("hero_name_" + hero.id);
        row.onClicked([this, id = row.key()] { feed(id); });
    }

    void feed(const std::string& id)
    {
        if (game.books.count(item_) == 0)
            game.prompts->showMsg("buy_this");
        else if (roomForExp(heroes_.heroes.had.get(id), game.device.tables.get<HeroLevel>(), lordLevel()) == 0)
            game.prompts->showMsg("hero_full");
        else
            heroes_.openView(feedView, FeedHero{id, item_});
    }

    HeroMgr& heroes_;
    std::string item_;
};

}

void registerHeroExp(Features& features)
{
    features.view<BagUseExpView>("app.View.Bag.BagUseExpView");
}

}
