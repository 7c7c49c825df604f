/*
 * Lists the items that serve one need and uses or buys them. The arguments fix the mode, which
 * decides what is offered, how many pieces are suggested and which step follows the count:
 * speedUp, usePack or eat. The path runs from a row's button to btnUseItemFun, then mostly through
 * askCount to the step, which may first ask for a confirmation. Changes in the bag or in the
 * lord's stamina bring a redraw, and for a job that is over the redraw closes the view.
 */
#include "bag/model/item_mgr.h"
#include "bag/rules/trades.h"
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/item_row.h"
#include "city/view/dialogs/jobs.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/stamina_mgr.h"
#include "ui/notices/gain_item.h"
#include "ui/notices/harvest_view.h"
#include "ui/tips/tips.h"
#include "ui/widgets/progress_bar.h"
#include "ui/windows/item_count_box.h"
#include "ui/windows/message_box.h"
#include "vip/rules/vip.h"
#include "vip/view/more_vip.h"

namespace vq
{

namespace
{

using Mode = UseItemArgs::Mode;

// Holds only for buying. Items already in the bag are limited by their number and by mostAtOnce.
constexpr int mostToBuyAtOnce = 100;

// How many pieces fill a gap, rounded up: a gap of 250 with 100 each gives (250 + 99) / 100 = 3.
// Nothing to fill, or an item that gives nothing of the kind, makes 0, which also avoids a
// division by zero.
std::int64_t piecesFor(std::int64_t gap, std::int64_t each)
{
    return each > 0 && gap > 0 ? (gap + each - 1) / each : 0;
}

// Spends items on the need of the moment: packs for a resource that is short, speed-ups for a job, food for the lord.
// What the player lacks is bought and used in one step.
class UseItemView final : public CityDialog
{
public:
    explicit UseItemView(Game& its) : CityDialog(its, "use_item"), items_(its.get<UserItemMgr>()) {}

    void build() override
    {
        // One handler serves signals with different arguments, so it takes any and ignores them.
        const auto soon = [this](const auto&...) { redrawSoon(); };
        items_.bag.item_list.bindUpdate(*this, soon);
        lord().power.bindWrites(*this, soon);
        lord().use_power_potion.bindWrites(*this, soon);
        button("rules").onClicked([this] {
            showTips(button("rules"),
                     tr("pB_tips1", vipEffects(game.books).power_time) + "\n" + tr("pB_tips2") + "\n" + tr("pB_tips3"));
        });
    }

    void show(const ViewArgs& args) override
    {
        args_ = args.as<UseItemArgs>();
        part<Node>("energy").visible(args_.mode == Mode::energy);
        // The ids are gathered once for each opening. A redraw refreshes the rows but doesn't add
        // or drop any, so an item that is used up keeps its row and can then be bought.
        const std::vector<std::string> ids = offered();
        label("empty").visible(ids.empty());
        list("items").show(ids, [this](ListRow& row, const std::string& id) {
            showItemRow(row, game, id, priceOf(id, 1), [this, id] { btnUseItemFun(id); });
        });
        redraw();
    }

private:
    const Lord& lord() const { return game.get<UserLordMgr>().lord; }
    std::optional<Job> job() const
    {
        const Town town = city.town();
        // Looked up anew at each call, because a job can end or be shortened while the view is
        // open. Construction is found by its place in the town, other work through the city. A job
        // whose end has come counts as none.
        const auto found =
            args_.job == JobKind::build ? town.constructionAt(args_.build_idu) : city.workAt(args_.build_idu);
        return args_.mode == Mode::speedUp && found && found->end > town.now ? found : std::nullopt;
    }

    // 0 for what isn't sold.
    std::int64_t priceOf(const std::string& id, std::int64_t count) const
    {
        // For the lord's food only the stamina potion has a price. It goes by the potion's own
        // rule rather than by the item's price in the shop.
        if (args_.mode == Mode::energy)
            return id == staminaPotion ? diamondsFor(game.books, id, count) : 0;
        return items_.priceOf(id).D_purchase > 0 ? items_.priceOf(id).diamonds(count) : 0;
    }

    // Besides the items of the type, those that serve every job, or give every resource.
    std::vector<std::string> offered() const
    {
        std::vector<std::string> ids;
        // Purses are left out of the items of the type. Packs of the general resource type get in
        // only if they give the resource that is short.
        for (const auto& [id, kind] : game.books.table<ItemKind>())
            if ((kind.type == args_.itemType && kind.pack != ItemKind::purse) ||
                (args_.mode == Mode::speedUp && kind.type == ItemType::SPD) ||
                (args_.mode == Mode::resource && kind.type == ItemType::RESP && kind.gives(args_.id) > 0))
                ids.push_back(id);
        // Items with the same sort number stay in the order of the table.
        std::ranges::stable_sort(ids, {}, [this](const std::string& id) { return items_.getConfigById(id).sort; });
        return ids;
    }

    void redraw() override
    {
        // As show ends with a redraw, a view opened for a job that is already over closes at once.
        if (args_.mode == Mode::speedUp && !job())
            return closeView();
        followJob(part<QEProgressBar>("progress"), game, job());
        list("items").refresh();
        part<QERichText>("stock").setString(args_.mode == Mode::resource && !args_.id.empty() ? stock() : "");
        if (args_.mode != Mode::energy)
            return;
        const int allowed = vipEffects(game.books).power_time, left = game.get<StaminaMgr>().potionsLeft();
        part<QERichText>("today").setString(
            named("purchase_today", coloured(left > 0 ? "darkgreen" : "red", fmt::format("{}/{}", left, allowed))));
        part<QERichText>("power").setString(
            named("word_currentManual", fmt::format("<a img=icon_energy scale=0.6></a> {}/{}", lord().power.get(),
                                                    staminaRule(game.device.tables).power_restore)));
    }

    std::string stock() const
    {
        const std::int64_t held = game.user.getItem(args_.id);
        // Red tells that less is held than needed. With no amount given, num is 0, and the part
        // after the slash is left out too.
        const std::string amount = coloured(held < args_.num ? "red" : "brown", convertNumber(double(held)));
        return fmt::format("<a img={}_28_28></a> {}{}", args_.id, amount,
                           args_.num > 0 ? " / " + convertNumber(double(args_.num)) : "");
    }

    void btnUseItemFun(const std::string& id)
    {
        const ItemKind& kind = items_.getConfigById(id);
        if (args_.mode == Mode::energy)
            return eat(id, kind.gives("P"));
        // The gap is what is still missing now, not when the view was opened. If it has been
        // filled meanwhile, the count is 0 and askCount suggests one piece.
        if (args_.mode == Mode::resource)
            return askCount(id, piecesFor(args_.num - game.user.getItem(args_.id), kind.gives(args_.id)),
                            &UseItemView::usePack);
        // The last minutes of the builders' work are free, so no items are needed for those.
        const Town town = city.town();
        // With 1000 left, 300 of it free, and an item that gives 60, the gap is 700 and 12 pieces
        // are suggested. If less is left than is free, the gap is negative and piecesFor makes it
        // 0.
        const std::int64_t free = args_.job == JobKind::build ? town.vip.free_time : 0;
        askCount(id, piecesFor((job() ? job()->left(town.now) : 0) - free, kind.gives("time")), &UseItemView::speedUp);
    }

    // Suggests needNum pieces and passes the chosen count to `use`, which is speedUp or usePack.
    void askCount(const std::string& id, std::int64_t needNum, void (UseItemView::*use)(const std::string&, int))
    {
        ItemCountOptions options{.id = id, .most = int(std::min(items_.getItemById(id), mostAtOnce))};
        options.viewId = "app.city.view.CityUseItemView";
        // With none in the bag the box becomes one for buying. The options are replaced as a
        // whole, so the price and the view's id must be set after that.
        if (options.most == 0) {
            options = {.titleName = "word_buy", .id = id, .most = mostToBuyAtOnce, .coin = "D"};
            options.price = [this, id](int count) { return priceOf(id, count); };
            options.viewId = "app.city.view.CityBuyItemsView";
        }
        // The suggestion stays between one and what can be had: a need of 12 with 5 in the bag
        // gives 5, and a need of 0 gives 1. The clamp needs `most` to be at least 1, which is why
        // an empty bag is dealt with above.
        options.num = int(std::clamp<std::int64_t>(needNum, 1, options.most));
        askItemCount(game, options, *this, [this, id, use](int count) { (this->*use)(id, count); });
    }

    // Goes on at once, or when the player has agreed to a warning.
    void unless(bool worthAWarning, const MsgBoxOptions& warning, std::function<void()> step)
    {
        if (!worthAWarning)
            return step();
        askToConfirm(game, warning, *this, [step] { step(); });
    }

    void speedUp(const std::string& id, int count)
    {
        // The job may have ended while the player chose the count.
        const auto running = job();
        if (!running)
            return;
        // Warns only if some of the time would be wasted. Items that end the job exactly go
        // through without a question.
        const bool tooMuch = items_.getConfigById(id).gives("time") * count > running->left(city.town().now);
        unless(tooMuch, {.text = "castle_tips9"}, [this, id, count, running] {
            // Must be read before the request, which may change the bag. The callback is given the
            // city and takes only the game and the id along, not the view, since the view closes
            // once the job is over.
            const bool bought = items_.getItemById(id) == 0;
            city.speedUp(*running, id, count, city, [&its = game, id, bought] {
                if (bought)
                    flyItem(its, id);
            });
        });
    }

    void usePack(const std::string& id, int count)
    {
        const Town town = city.town();
        const ItemKind& pack = items_.getConfigById(id);
        // Any resource in the pack can overflow, not just the one that is short. With 96000 in
        // store and a limit of 100000, ten packs of 500 make 101000 and bring the warning.
        const bool overflows = std::ranges::any_of(resourceLetters, [&](const char* letter) {
            return pack.gives(letter) > 0 &&
                   pack.gives(letter) * count + town.purse.get(letter) > town.getStoreLimit(letter);
        });
        unless(overflows, {.text = "castle_tips8", .promptKey = "itemFull_prompt_key"},
               [this, id, count, gain = pack.gives(args_.id) * count] {
                   items_.usePack({id, count}, *this, [this, gain](const auto&) { showGain(gain); });
               });
    }

    // The amount stands in the middle for a moment, and then flies to its counter.
    void showGain(std::int64_t amount)
    {
        Node& gain = part<Node>("gain").visible(true).setScale(0.4f);
        picture("gain_icon").picture(args_.id + "_80_80");
        label("gain_amount").plain("+" + convertNumber(double(amount)));
        // The view stays for another half second, in which no second item should be tapped.
        list("items").enableTouch(false);
        gain.run(ease(Ease::backOut, scaleTo(0.2, 1)));
        // The place is taken now and handed on by value, so the flight doesn't need this view,
        // which closes right after it has begun.
        performWithDelay(
            [this, amount, from = gain.worldPos()] {
                HarvestView::play(game, {.id = args_.id, .amount = amount, .from = from});
                closeView();
            },
            0.5);
    }

    void eat(const std::string& id, std::int64_t each)
    {
        const StaminaMgr& stamina = game.get<StaminaMgr>();
        const std::int64_t room = staminaRule(game.device.tables).power_max - lord().power;
        // Food is refused if even one piece would go over the lord's maximum.
        if (each > room)
            return game.prompts->showMsg("boss_tips9");
        if (const std::int64_t held = items_.getItemById(id); held > 0) {
            // With room for 120, pieces of 50 and 5 in the bag, min(5, 120 / 50) allows 2. The max
            // keeps an item that gives nothing from dividing by zero.
            const auto most = int(std::min(held, room / std::max<std::int64_t>(each, 1)));
            askItemCount(game, {.id = id, .most = most, .num = most}, *this,
                         [this, id](int count) { items_.useItem(id, count); });
        } else if (stamina.potionsLeft() == 0) {
            // Reached only with none in the bag, so this limit and the price below concern a piece
            // that has to be bought. The limit is checked first: diamonds wouldn't help when no
            // potions are left.
            offerMoreVip(game, id);
        } else if (!game.user.checkItem("D", priceOf(id, 1))) {
            offerTopUp(game, this);
        } else {
            stamina.addLordStamina({id, 1, 1});
        }
    }

    UserItemMgr& items_;
    UseItemArgs args_;
};

}

void registerUseItem(Features& features)
{
    features.view<UseItemView>("app.city.view.UseItemView");
}

}
