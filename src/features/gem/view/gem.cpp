/*
 * Opens the gem workshop as a window of three tabs and sells gems in a second window with sliders.
 * In the shop a slider writes its count into one shared map, from which the total on the button
 * and the order are both worked out. A successful purchase sends an event and shows the shop
 * afresh. Registration at the end ties the views to their route names and gives the three tab dots
 * their conditions.
 */
#include "gem/view/gem.h"

#include "bag/model/item_mgr.h"
#include "gem/view/workshop.h"
#include "ui/icons/icon.h"
#include "ui/named.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/slider_bar.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

// Used twice each: on a tab, and in the row that decides when the dot is lit. Both must name the
// same dot.
const RedDotId settingDot{RedDot::EQUIP_CAN_INSERT_GEM, "EQUIP_CAN_INSERT_GEM"};
const RedDotId composingDot{RedDot::GEM_CAN_COMPOSE, "GEM_CAN_COMPOSE"};
const RedDotId forgingDot{RedDot::EQUIP_CAN_FORGE, "EQUIP_CAN_FORGE"};

// The workshop: a page each for setting gems, composing them and forging sockets. It always opens on the first.
class GemTabView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        setTitleName("gem_workshop");
        game.get<UserLordMgr>().celebrateAfter(*this);
        // Called once per tab, so the pages don't share a choice: a piece picked for setting gems
        // isn't picked for forging.
        const auto choice = [] { return std::make_shared<WorkshopChoice>(); };
        setTabs({{.text = "gem_setting", .page = gemInsertPage, .args = choice(), .redDots = {settingDot}},
                 {.text = "word_synthesis", .page = gemComposePage, .args = choice(), .redDots = {composingDot}},
                 {.text = "forge_tips11", .page = gemForgePage, .args = choice(), .redDots = {forgingDot}}});
    }

    void show(const ViewArgs&) override { TabbedWindow::show({}); }
};

// The jeweller's counter: a slider for each kind of gem, and one price for all that was chosen.
class GemBuyView final : public View
{
public:
    explicit GemBuyView(Game& its) : View(its, "gem_buy"), items_(its.get<UserItemMgr>()) {}

    void build() override
    {
        button("buy").onClicked([this] { buy(); });
    }

    void show(const ViewArgs&) override
    {
        constexpr int levelOnSale = 2;
        std::vector<std::string> gems;
        for (int kind = 1; kind <= gemKinds; ++kind)
            gems.push_back(GemGrade{kind, levelOnSale}.id());
        // Must come before the list is filled, since fillRow takes its starting count from this
        // map. It also sets the sliders back to 0 after a purchase.
        countInfo_.clear();
        list("gems").show(std::move(gems), [this](ListRow& row, const std::string& id) { fillRow(row, id); });
        showTotal();
    }

private:
    void fillRow(ListRow& row, const std::string& id)
    {
        // The price of one divides the diamonds he has, so it must not be 0. With 250 diamonds and
        // a price of 100 the slider ends at 2; with 50 the quotient 0 is raised to 1.
        const ItemPrice& price = items_.priceOf(id);
        row.part<QEIcons>("icon").show({.id = id});
        row.label("name").setString("item_name_" + id);
        row.part<QERichText>("price").setString(
            named("word_price2", fmt::format("<a img=D_28_28></a> {}", price.diamonds(1))));
        // No more than he can pay for, but always one: then he is shown the way to more diamonds.
        const auto most =
            static_cast<int>(std::clamp<std::int64_t>(game.books.count("D") / price.diamonds(1), 1, price.D_num_limit));
        const auto choose = [this, &row, id, most](int count) {
            countInfo_[id] = count;
            row.part<QERichText>("count").setString(
                named("castle_number", fmt::format("<color=darkgreen>{}/{}</color>", count, most)));
            showTotal();
        };
        // Reading with [] enters a 0 for a gem not seen yet, which is why chosen() has to drop
        // zeros.
        const int chosen = static_cast<int>(countInfo_[id]);
        row.part<QESliderBar>("slider").setRange(0, most).setBarValue(chosen).onChanged(row, choose);
        // Run once by hand, so that the count label is filled before the slider is touched.
        choose(chosen);
    }

    Items chosen() const
    {
        // Works on a copy; the map itself keeps its zeros for the rows.
        Items gems = countInfo_;
        std::erase_if(gems, [](const auto& it) { return it.second == 0; });
        return gems;
    }

    void showTotal()
    {
        std::int64_t total = 0;
        // Asks the price for the whole count instead of multiplying the price of one.
        for (const auto& [id, count] : chosen())
            total += items_.priceOf(id).diamonds(count);
        button("buy").setLabelString(convertNumber(static_cast<double>(total)));
    }

    void buy()
    {
        if (chosen().empty())
            return;
        items_.buyItems({.item = chosen()}, *this, [this](auto&) {
            game.events.dispatchEvent({GemMgr::GEM_BUY_SUCCESS, {{"view", path()}}});
            show({});
        });
    }

    UserItemMgr& items_;
    Items countInfo_;
};

// The dot needs both the unlocked workshop and something to do there. The second function lists
// the data that make it look again; a check that comes to depend on other data needs an entry
// there, or its dot goes stale.
RedDotRow workshopRow(const RedDotId& dot, bool (*waits)(Ledger&))
{
    return {dot.id, dot.extId,
            [waits](Game& game) { return game.unlocks.whyLocked("GEM").empty() && waits(game.books); },
            [](Game& game, RedDotWatch& watch) {
                const Lord& lord = game.get<UserLordMgr>().lord;
                watch.on(lord.lv).on(lord.equip_on).on(lord.equip_bag).on(game.get<UserItemMgr>().bag.item_list);
            }};
}

}

void registerGems(Features& features)
{
    features.manager<GemMgr>();
    features.view<GemTabView>("app.View.Gem.gemTabView");
    features.view<GemBuyView>("app.View.Gem.GemBuyView");
    registerSocketPages(features);
    registerGemComposing(features);
    features.redDots.push_back(workshopRow(settingDot, checkHaveEquipCanInsertGem));
    features.redDots.push_back(workshopRow(composingDot, checkHaveCanComposeGem));
    features.redDots.push_back(workshopRow(forgingDot, checkCanForge));
}

}
