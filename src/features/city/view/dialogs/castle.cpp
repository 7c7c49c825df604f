/*
 * Shows two windows about what strengthens the city: the items that improve it for a time, and the
 * hourly output of each resource. MainBuildingGainView rebuilds its sorted list whenever an item
 * has been used, while a plain redraw only refreshes the rows. ResThroughputView takes its figures
 * once, in show(), from the town's producers and the server's report, sums them by resource letter
 * in yields_, and lets choose() switch the details between letters.
 */
#include "bag/model/item_mgr.h"
#include "city/rules/requests.h"
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/item_row.h"
#include "city/view/dialogs/jobs.h"
#include "city/view/map/building_look.h"
#include "ui/widgets/progress_bar.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// The items that make the city or its army better for a while: those that run first, with the time they have left. It
// is opened with the item to show, if any.
class MainBuildingGainView final : public CityDialog
{
public:
    explicit MainBuildingGainView(Game& its) : CityDialog(its, "castle_buffs"), items_(its.get<UserItemMgr>()) {}

    void show(const ViewArgs& args) override { setFirstIndex(args.as<std::string>()); }

private:
    // Gives a job only while the effect lasts; one that ends at this very moment counts as over. A
    // start at 1000 and an end at 4600 give a total of 3600, which the bar drains.
    std::optional<Job> running(const std::string& id) const
    {
        const Gain gain = city.buffs.gain_list.get(id);
        if (gain.end_time <= game.books.now())
            return {};
        return Job{.end = gain.end_time, .total = gain.end_time - gain.start_time};
    }

    void setFirstIndex(const std::string& first)
    {
        chosen_ = first;
        listed_.clear();
        // Items of type SG are listed even when the player has none. Others appear only while they
        // run, or if they carry a buff and at least one is in the bag.
        for (const auto& [id, kind] : game.books.table<ItemKind>())
            if (kind.type == ItemType::SG || running(id) ||
                (city.town().tables.buffOf(id) && items_.getItemById(id) > 0))
                listed_.push_back(id);
        // False sorts before true, so running items come first, then those in the bag, then those
        // to be bought, each group by its configured order.
        std::ranges::stable_sort(listed_, {}, [this](const std::string& id) {
            return std::tuple(!running(id), items_.getItemById(id) == 0, items_.getConfigById(id).sort);
        });
        list("buffs").show(listed_, [this](ListRow& row, const std::string& id) { fill(row, id); });
        // If the wanted item is not in the list, the list is not scrolled to any row.
        if (const auto place = std::ranges::find(listed_, first); place != listed_.end())
            list("buffs").scrollToItem(std::to_string(place - listed_.begin()), QEScrollList::At::first);
    }

    // Keeps the order of the rows, so nothing moves under the player's finger when the city
    // changes.
    void redraw() override { list("buffs").refresh(); }

    std::int64_t priceOf(const std::string& id) const
    {
        // An item with no purchase price is shown with 0.
        return items_.priceOf(id).D_purchase > 0 ? items_.priceOf(id).diamonds(1) : 0;
    }

    void fill(ListRow& row, const std::string& id)
    {
        showItemRow(row, game, id, priceOf(id), [this, id] { btnUseItemFun(id); });
        row.part<Node>("chosen").visible(id == chosen_);
        followJob(row.part<QEProgressBar>("bar"), game, running(id), BarRuns::draining);
    }

    void btnUseItemFun(const std::string& id)
    {
        const auto use = [this, id] { city.useBuff(id, 0, *this, [this, id] { used(id); }); };
        // An item in the bag is used at once. Otherwise the diamonds are checked before the
        // question is asked, so nobody confirms a purchase that he cannot pay for.
        if (items_.getItemById(id) > 0)
            return use();
        if (!game.user.checkItem("D", priceOf(id)))
            return offerTopUp(game, this);
        const MsgBoxOptions question{.text = "recharge_tips2",
                                     .needItem = ItemCount{"D", int(priceOf(id))},
                                     .promptKey = "recharge_tips2_prompt_key"};
        askToConfirm(game, question, *this, [use] { use(); });
    }

    // Who taps on uses the same once more, but none that has come under his finger, nor what he would have to buy.
    void used(const std::string& id)
    {
        QEScrollList& buffs = list("buffs");
        // The pair holds a copy of listed_, which is needed because setFirstIndex() clears and
        // refills the original.
        const auto before = std::pair(listed_, buffs.scrolled());
        setFirstIndex(id);
        // If the order or the scroll position has changed, another item may lie under the finger;
        // if none is left, the next tap would buy. Either way the list is kept from taking it.
        if (std::pair(listed_, buffs.scrolled()) != before || items_.getItemById(id) == 0)
            game.stage.keepOff(buffs);
    }

    UserItemMgr& items_;
    std::string chosen_;
    std::vector<std::string> listed_; // in the order of their rows
};

std::string hourly(double perSecond)
{
    // Rounds after multiplying, so small speeds are not lost: 0.0004 a second is 1.44 an hour and
    // shows as 1.
    return convertNumber(std::round(perSecond * 3600)) + "/h";
}

// What the city makes in an hour, resource by resource: how much, where that comes from, and the buildings that make
// it. It is opened with the server's report.
class ResThroughputView final : public View
{
public:
    explicit ResThroughputView(Game& its) : View(its, "castle_production"), city_(its.get<CityMgr>()) {}

    void show(const ViewArgs& args) override
    {
        const auto report = args.as<CastleReport>();
        const Town town = city_.town();
        // The sums below are built up with +=, so a second show() must begin from nothing.
        yields_.clear();
        for (const auto& [slot, building] : town.city.building_list)
            if (const auto made = town.productionAt(slot)) {
                // Producers of one resource are added together, and each is also kept by itself
                // for the list at the bottom.
                yields_[made->letter].base += made->base_speed + made->buff_speed;
                yields_[made->letter].producers.push_back({slot, building.build_id, town.getBuildLvByIdu(slot), *made});
            }
        // The report may lack this part or the next; an empty set then leaves the share at 0.
        for (const auto& [letter, speed] : report.vip_buff.value_or(Properties()))
            yields_[letter].vip = speed;
        for (const auto& [letter, speed] : report.tech_add.value_or(Properties()))
            yields_[letter].tech = speed;
        const int level = town.getBuildLvByIdu(report.build_idu);
        picture("castle").picture(buildingIcon(game.device.tables, BuildId::castle, level));
        label("level").tr("city_at_level", buildingName(BuildId::castle), level);
        list("resources")
            .show(std::vector<std::string>(resourceLetters.begin(), resourceLetters.end()),
                  [this](ListRow& row, const std::string& letter) { fillResource(row, letter); });
        // Comes last because it draws the details from the finished sums and refreshes the rows to
        // mark the chosen one.
        choose("G");
    }

private:
    struct Producer {
        int slot = 0;
        std::string kind;
        int lv = 1;
        Production made;
    };
    // Amounts a second. Research counts in `tech` and nowhere else.
    struct Yield {
        double base = 0, vip = 0, tech = 0;
        std::vector<Producer> producers;
    };

    void fillResource(ListRow& row, const std::string& letter)
    {
        // A letter that nothing produces gets an empty entry here, so its figures read as 0.
        const Yield& yield = yields_[letter];
        row.picture("back").picture(letter == chosen_ ? "row_selected" : "row");
        row.picture("icon").picture(letter + "_80_80").size(58, 58);
        row.label("name").tr(letter == "R" ? "word_grainYield" : "castle_production_" + letter);
        // Without a producer the row shows 0, even if the report names a vip or tech speed for
        // this resource.
        row.label("total").plain(hourly(yield.producers.empty() ? 0 : yield.base + yield.vip + yield.tech));
        row.onClicked([this, letter] { choose(letter); });
    }

    void choose(const std::string& letter)
    {
        // Stored before the refresh, since fillResource() compares each row with chosen_ to pick
        // its background.
        chosen_ = letter;
        list("resources").refresh();
        const Yield& yield = yields_[letter];
        picture("resource").picture(letter + "_80_80");
        const std::vector<std::string> figures{named("castle_yield", hourly(yield.base + yield.vip + yield.tech)),
                                               named("castle_vipResource", hourly(yield.vip)),
                                               named("castle_baseOutput", hourly(yield.base)),
                                               named("castle_satResource", hourly(yield.tech)),
                                               named("castle_resourceAssembly", hourly(yield.vip + yield.tech)),
                                               named("castle_arcResource", hourly(0))};
        list("figures").show(figures, [](ListRow& cell, const std::string& line) { cell.label("line").plain(line); });
        label("empty").visible(yield.producers.empty());
        // The producers with the highest level come first.
        list("producers")
            .show(
                yield.producers, [this](ListRow& cell, const Producer& producer) { fillProducer(cell, producer); },
                [](const Producer& a, const Producer& b) { return a.lv > b.lv; });
    }

    void fillProducer(ListRow& cell, const Producer& producer)
    {
        const double extra = producer.made.extra_speed();
        cell.picture("building").picture(producer.kind + "_94_94");
        cell.label("grade").plain(fmt::format("{} {}", tr("word_grade"), producer.lv));
        // The base speed stands alone and the extra follows in green, but only if there is any: an
        // extra of 0.5 a second is 1800 an hour in the brackets.
        cell.part<QERichText>("output").setString(
            hourly(producer.made.base_speed) +
            (extra > 0 ? coloured("darkgreen", " (+" + convertNumber(std::round(extra * 3600)) + ")") : ""));
        // The city and the slot are captured on their own, because the window is closed before the
        // city opens the building's choices.
        cell.onClicked([this, &city = city_, slot = producer.slot] {
            closeView();
            city.openBuildSelectView(slot);
        });
    }

    CityMgr& city_;
    std::map<std::string, Yield> yields_;
    std::string chosen_;
};

}

void registerCastleDialogs(Features& features)
{
    features.view<MainBuildingGainView>("app.city.view.MainBuildingGainView");
    features.view<ResThroughputView>("app.city.view.ResThroughputView");
}

}
