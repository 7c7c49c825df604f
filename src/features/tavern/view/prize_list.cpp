/*
 * Lists what a summon for gold or for diamonds can bring, one row for each id, with the bool from
 * the view's arguments choosing the list.
 */
#include "hero/model/hero_mgr.h"
#include "tavern/rules/summon.h"
#include "tavern/view/tavern.h"
#include "ui/icons/icon.h"
#include "ui/view.h"

namespace vq
{

namespace
{

// All that gold, or diamonds, can bring. An item tells about itself; a hero opens his window.
class SummonCheckRewardView final : public View
{
public:
    explicit SummonCheckRewardView(Game& its) : View(its, "summon_prizes") {}

    void show(const ViewArgs& args) override
    {
        list("prizes").show<std::string>(possiblePrizes(game.device.tables, args.as<bool>()),
                                         [this](ListRow& row, const std::string& id) { fill(row, id); });
    }

private:
    // A row has a part for items and one for heroes in the same layout. Both get their visibility
    // each time, so the row is right whatever it showed before.
    void fill(ListRow& row, const std::string& id)
    {
        const bool hero = isHero(game.device.tables, id);
        row.part<QEIcons>("item").visible(!hero);
        row.part<QEIcons>("head").onClicked([this, id] { game.get<HeroMgr>().openHero(id); }).visible(hero);
        row.part<QEIcons>(hero ? "head" : "item").show({.id = id});
    }
};

}

void registerPrizeList(Features& features)
{
    features.view<SummonCheckRewardView>(prizeListView);
}

}
