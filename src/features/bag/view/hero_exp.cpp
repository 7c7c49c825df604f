#include "bag/view/pages.h"
#include "core/exp_levels.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"
#include "ui/widgets/progress_bar.h"
#include "ui/windows/item_count_box.h"

namespace vq
{

namespace
{

// Which hero gets an item that gives experience. It is opened with the item's id.
class BagUseExpView final : public View
{
public:
    explicit BagUseExpView(Game& its) : View(its, "bag_heroes"), heroes_(its.get<HeroMgr>()) {}

    void show(const ViewArgs& args) override
    {
        item_ = args.as<std::string>();
        label("cap").tr("bag_hero_cap", lordLevel());
        list("heroes").show(
            heroes_.heroes.had, [this](ListRow& row, const Hero& hero) { fill(row, hero); },
            [](const Hero& a, const Hero& b) { return a.lv > b.lv; });
    }

private:
    int lordLevel() const { return game.get<UserLordMgr>().getLordLv(); }
    const Table<HeroLevel>& levels() const { return game.device.tables.get<HeroLevel>(); }

    void fill(ListRow& row, const Hero& hero)
    {
        row.part<QEIcons>("head").show({.id = hero.id, .lv = hero.lv});
        row.label("name").setString("hero_name_" + hero.id);
        const std::int64_t begin = expAt(levels(), hero.lv), end = expAt(levels(), hero.lv + 1);
        const auto learned = static_cast<double>(hero.exp - begin), span = static_cast<double>(end - begin);
        auto& bar = row.part<QEProgressBar>("exp");
        bar.setRate(learned, span, span == 0);
        bar.updateScale(span == 0 ? 1 : static_cast<float>(learned / span));
        row.onClicked([this, id = row.key()] { feed(id); });
    }

    // As much as there is and as he can take.
    void feed(const std::string& id)
    {
        const UserItemMgr& items = game.get<UserItemMgr>();
        const std::int64_t held = items.mostUseable(item_), each = items.getConfigById(item_).gives("hero_exp");
        const std::int64_t room = roomForExp(heroes_.heroes.had.get(id), levels(), lordLevel());
        if (held == 0 || room == 0)
            return game.prompts->showMsg(held == 0 ? "buy_this" : "hero_full");
        // The last one may hold more than he needs.
        const int most = static_cast<int>(mostToUse(held, each, room + each - 1));
        askItemCount(game, {.id = item_, .most = most, .num = most}, *this, [this, id](int count) {
            heroes_.lvUp({id, item_, count});
        });
    }

    HeroMgr& heroes_;
    std::string item_;
};

}

void registerHeroExp(Features& features)
{
    features.manager<HeroMgr>(true);
    features.view<BagUseExpView>("app.View.Bag.BagUseExpView");
}

}
