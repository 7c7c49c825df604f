/*
 * Lets the player tick many goods and sell them or take them apart in one go. The name of the deal
 * selects an entry of `deals`, which settles what is listed, what it brings and whether a question
 * comes first. All ticks and numbers live in `Picks`, which may be shared with the window outside.
 * Every control changes only that object, and its change then repaints the goods, the sum and the
 * buttons.
 */
#include "bag/model/picks.h"
#include "bag/view/pages.h"
#include "ui/lists/free_places.h"
#include "ui/widgets/check_box.h"
#include "ui/windows/message_box.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

// What can be done with many things at once.
struct Deal {
    // Decides for a kind of item whether it can be part of the deal. `lastingPicks` hands it on to
    // the picks, and the page lists what they take.
    std::function<bool(const ItemKind&)> takes;
    std::string coin; // what it brings
    std::string button;
    std::string question = {}; // asked first
    std::string rules = {};    // explains it
};

// The keys are the values that `PickArgs::deal` may have; any other makes `at` throw. Pages keep
// pointers to the entries, which stay valid because the map is constant.
const std::map<std::string, Deal> deals = {
    {"sale", {[](const ItemKind& kind) { return kind.sell && kind.type != ItemType::EQ; }, "G", "word_sell"}},
    {"rank",
     {[](const ItemKind& kind) { return kind.resolve.contains("EPG"); }, "EPG", "word_split", "equipment_split_tip3",
      "equipment_split_tip1"}},
    {"lord",
     {[](const ItemKind& kind) { return kind.resolve.contains("DSC") && kind.type != ItemType::EQ; }, "DSC",
      "word_split", "equipment_split_tip3", "equipment_split_tip2"}},
};

// Goods to tick, singly or by quality, what all of them bring together, and the button that does the deal.
class PickPage final : public View
{
public:
    explicit PickPage(Game& its) : View(its, "pick_page"), items_(its.get<UserItemMgr>()) {}

    void build() override
    {
        // Boxes are counted from 0 and qualities from 1, so the first box stands for quality 1.
        // `show` goes the other way when it ticks the boxes again.
        part<QECheckBoxGroup>("qualities").onSelectChanged(*this, [this](int box, bool on) {
            picks_->pickQuality(box + 1, on);
        });
        button("rules").onClicked([this] { showRules(game, {deal_->rules}); });
        button("go").onClicked([this] { confirm(); });
    }

    void show(const ViewArgs& args) override
    {
        const auto given = args.as<PickArgs>();
        deal_ = &deals.at(given.deal);
        picks_ = given.picks ? given.picks : lastingPicks(items_, given.deal).picks;
        for (const int quality : picks_->qualities())
            part<QECheckBoxGroup>("qualities").setCheckedAt(quality - 1);
        part<QEIcons>("coin").show({.id = deal_->coin});
        button("go").setLabelString(deal_->button);
        button("rules").visible(!deal_->rules.empty());
        list("goods").show(
            items_.goods,
            [this](ListRow& row, const Goods& goods) {
                IconData icon = iconOf(row.key(), goods);
                icon.check = icon.grey = picks_->has(row.key());
                row.widget<QEIcons>().show(icon);
                row.onClicked([this, key = row.key()] { picks_->pick(key, !picks_->has(key)); });
            },
            // What is least worth keeping comes first when things are taken apart.
            [this, before = inOrder(items_)](const Goods& a, const Goods& b) {
                // Swapping the two arguments turns the order round and still keeps equals equal,
                // which negating the result would not.
                return isSale() ? before(a, b) : before(b, a);
            },
            [this](const Goods& goods) { return picks_->takes(goods); });
        list("picks").show(picks_->counts, [this](ListRow& row, const std::int64_t& count) { fill(row, count); });
        // Ticks don't change the goods themselves, so the list of goods has to be refreshed from
        // here.
        picks_->counts.bindUpdate(*this, [this](const std::string&, const std::int64_t&) { refresh(); });
        refresh();
    }

private:
    bool isSale() const { return deal_ == &deals.at("sale"); }

    void fill(ListRow& row, std::int64_t count)
    {
        const std::string key = row.key();
        const Goods goods = items_.goods.get(key);
        row.part<QEIcons>("icon").show({.id = goods.id});
        row.label("count").plain(fmt::format("{} / {}", count, goods.num));
        // Makes a handler that reads the count when it runs, not when the row is filled, so
        // repeated steps add up. The buttons keep the count between 1 and what the bag holds: with
        // 3 of 3 picked, `more` is off.
        auto step = [this, key](std::int64_t by) {
            return [this, key, by] { picks_->setCount(key, picks_->counts.get(key) + by); };
        };
        row.button("less").onClicked(step(-1)).onLongPressed(step(-1), 0.1).setIsEnabled(count > 1);
        row.button("more").onClicked(step(1)).onLongPressed(step(1), 0.1).setIsEnabled(count < goods.num);
        row.button("drop").onClicked([this, key] { picks_->pick(key, false); });
    }

    void refresh()
    {
        list("goods").refresh();
        showFreePlaces(list("places"), list("goods"));
        label("empty").visible(
            std::ranges::none_of(items_.goods, [this](const auto& each) { return picks_->takes(each.second); }));
        const bool any = picks_->counts.size() > 0;
        label("hint").visible(!any);
        button("go").setIsEnabled(any);
        label("worth").plain(convertNumber(static_cast<double>(picks_->worth()[deal_->coin])));
    }

    void confirm()
    {
        // A sale has no question and goes ahead at once.
        if (deal_->question.empty())
            return go();
        askToConfirm(game, {.text = deal_->question, .type = MsgBoxType::eQuery, .promptKey = "equip_resolve"}, *this,
                     [this] { go(); });
    }

    void go()
    {
        // Taking apart is tied to the picks, not to the page, since they may outlive it. They are
        // emptied once the answer has come.
        if (isSale())
            items_.sellItems({picks_->all()});
        else
            items_.resolveEquip({picks_->all()}, *picks_,
                                [picks = picks_.get()](const NoAnswer&) { picks->counts.updateTo({}); });
    }

    UserItemMgr& items_;
    const Deal* deal_ = nullptr;
    std::shared_ptr<Picks> picks_;
};

}

PickArgs lastingPicks(UserItemMgr& items, const std::string& deal)
{
    // Both functions look into `items` whenever the picks ask, so the manager has to outlive the
    // picks. A sale counts the selling price, the other deals what the item resolves into.
    const auto brings = [&items, isSale = deal == "sale"](const std::string& id) {
        return isSale ? items.priceOf(id).sale() : items.getConfigById(id).resolve;
    };
    return {deal, std::make_shared<Picks>(items, Picks::Rules{deals.at(deal).takes, brings})};
}

void registerPickPage(Features& features)
{
    features.view<PickPage>(pickPage);
}

}
