/*
 * Shows the pond where blossoms are spent on calls and the fairies who came are collected, and
 * registers the feature's manager, views and link targets. build() ties the widgets to the
 * manager's fields; a touch passes local checks such as price and room, then becomes a request to
 * SpriteMgr, and the screen changes when those fields do. Collecting needs one order: notePads()
 * stores where the icons sit before the request goes out, because showLeaving() starts its flights
 * there after the rows have gone. The two tips functions at the end also serve the warehouse view.
 */
#include "fairy/view/fairy.h"

#include "fairy/model/sprite_mgr.h"
#include "hero/rules/attributes.h"
#include "shop/view/shop.h"
#include "ui/view.h"
#include "ui/widgets/cost_row.h"
#include "ui/windows/spend_diamonds.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

// The pond where fairies are called: those who have come and wait on their lily pads, and below them the five callers,
// of whom each may wake the next.
class SummonSpriteView final : public View
{
public:
    explicit SummonSpriteView(Game& its) : View(its, "fairy_summon") {}

    void build() override
    {
        // Those already waiting count as seen before the list draws its first row; otherwise
        // opening the view would play the arrival stamp and sound for them too.
        for (const auto& [idu, fairy] : fairies_.fairies.FairyView)
            seen_.insert(idu);
        list("waiting").show(fairies_.fairies.FairyView,
                             [this](ListRow& row, const Fairy& fairy) { showFairy(row, fairy); });
        fairies_.fairies.FairyView.bindUpdateTo(*this, [this] { showEmpty(); });
        showEmpty();
        bindHeld(game, *this, lotusBlossom,
                 [this](std::int64_t held) { label("blossoms").plain(convertNumber(double(held))); });
        bindHeld(game, *this, fairyDust,
                 [this](std::int64_t held) { label("dust").plain(convertNumber(double(held))); });
        part<QEIcons>("blossom").show({.id = lotusBlossom});
        part<QEIcons>("sparkle").show({.id = fairyDust});
        fairies_.collected.bind(*this, [this](const std::vector<Fairy>& gone) { showLeaving(gone); });
        connectCallers();
        button("king").onClicked([this] { inviteKing(); });
        button("king").onLongPressedShowTips(
            SummonTips{"Spirit_call_6", "D", kingsCall(tables()).king_summon_diamond, tr("advanced_summon_tips")});
        button("automatic").onClicked([this] { callMany(); });
        button("collect").onClicked([this] { collectAll(); });
        button("warehouse").onClicked([this] { fairies_.openWarehouseSpriteView(); });
        button("exchange").onClicked([this] { fairies_.openExchangeSpriteView(); });
    }

private:
    Tables& tables() const { return game.device.tables; }

    void showEmpty() { label("empty").visible(fairies_.fairies.FairyView.empty()); }

    void showFairy(ListRow& row, const Fairy& fairy)
    {
        const bool sleepy = fairy.id == sleepyFairy;
        row.part<QEIcons>("icon").show({.id = fairy.id});
        // insert() reports true the first time an idu turns up, so a row that is drawn again for
        // the same fairy stays quiet.
        if (seen_.insert(fairy.idu).second) {
            row.part<QEIcons>("icon").showStampEft();
            game.device.music.playEffect("click_hero_activation");
        }
        row.label("name").setString("item_name_" + fairy.id).color(colorOf(colorOfItem(fairy.id)));
        row.picture("stays").visible(!sleepy);
        row.picture("leaves").visible(sleepy);
        QEButton& pad = row.button("pad");
        // The fairy is captured by copy: a click may come long after the reference given to this
        // method has ended.
        pad.onClicked([this, fairy] { collect(fairy); });
        pad.onLongPressedShowTips(tipsOf(game, fairy));
    }

    // ---- Calling

    void connectCallers()
    {
        for (int caller = 1; caller <= fairyCallers; ++caller) {
            const Items& price = priceOfCall(tables(), caller);
            QEButton& face = button(fmt::format("caller_{}", caller));
            face.onClicked([this, caller] { call(caller); });
            face.onLongPressedShowTips(SummonTips{fmt::format("Spirit_call_{}", caller), lotusBlossom,
                                                  price.at(lotusBlossom), caller > 1 ? tr("fairy_caller_sleeps") : ""});
            // A sleeping one lets the touch through.
            part<Node>(fmt::format("bed_{}", caller)).onClick([this](const Touch&) {
                game.prompts->showMsg("fairy_caller_sleeps");
            });
            label(fmt::format("price_{}", caller)).plain(convertNumber(double(price.at(lotusBlossom))));
        }
        fairies_.fairies.FairySummon.bind(*this, [this](auto&) {
            for (int caller = 1; caller <= fairyCallers; ++caller)
                button(fmt::format("caller_{}", caller)).setIsEnabled(fairies_.fairies.isAwake(caller));
        });
        fairies_.fairies.FairyKing.bind(*this, [this](int here) {
            picture("crown").visible(here == 1);
            button("king").setIsEnabled(here != 1);
        });
    }

    // Whether he can pay for a call and there is a pad for her.
    bool mayCall(int caller)
    {
        // Blossoms are checked before room, and the first failure gives the one message shown.
        // Holding exactly the price is enough.
        if (game.books.count(lotusBlossom) < priceOfCall(tables(), caller).at(lotusBlossom)) {
            game.prompts->showMsg("Spirit_tips_23");
            return false;
        }
        if (!fairies_.fairies.mayWait())
            game.prompts->showMsg("Spirit_tips9");
        return fairies_.fairies.mayWait();
    }

    void call(int caller)
    {
        // Only a call to kingsCaller while FairyKing is 1 goes out as CallFairy::king; the same
        // caller without him, or another with him, is an ordinary call.
        const bool king = caller == kingsCaller && fairies_.fairies.FairyKing == 1;
        if (!mayCall(caller))
            return;
        fairies_.fairyCall({king ? CallFairy::king : CallFairy::one, caller});
        game.stage.keepDoubleTap();
    }

    // The highest VIP level that doesn't allow many calls in one go.
    int lastWithoutMany() const
    {
        // Looks one level ahead and stops before the first that allows it. If levels 1 to 3 give 0
        // and level 4 gives 1, the result is 3; if no level does, it is the highest one.
        int level = 0;
        while (level < getMaxVipLv(tables()) && vipLevel(tables(), level + 1).effect.fairy_open <= 0)
            ++level;
        return level;
    }

    void callMany()
    {
        if (vipEffects(game.books).fairy_open <= 0)
            game.prompts->showMsg(tr("copy_tips11", lastWithoutMany()));
        else if (mayCall(1))
            fairies_.fairyCall({CallFairy::automatic, {}});
    }

    // His call costs blossoms besides, so whoever lacks them is always asked.
    void inviteKing()
    {
        // A function instead of a finished offer: price and blossoms are read when it is called.
        // With a price of 100, 40 held gives red and an empty promptKey, while 100 held gives dark
        // green and the named key.
        const auto offer = [this] {
            const std::int64_t price = priceOfCall(tables(), kingsCaller).at(lotusBlossom);
            const std::int64_t held = game.books.count(lotusBlossom);
            const std::string has =
                fmt::format("<color={}>{}</color>", held < price ? "red" : "darkgreen", convertNumber(double(held)));
            return Spending{.num = kingsCall(tables()).king_summon_diamond,
                            .tips = tr("Spirit_tips17", convertNumber(double(price)), Markup{has}),
                            .promptKey = held < price ? "" : "sprite_summon_6_need_diamond"};
        };
        spendDiamonds(game, offer, *this, [this] { fairies_.buyKingCall(); });
    }

    // ---- Collecting

    void collect(const Fairy& fairy)
    {
        // The sleepy one doesn't move into the warehouse, so she can be collected even when it is
        // full.
        if (fairy.id != sleepyFairy && !fairies_.fairies.hasRoom())
            return game.prompts->showMsg("Spirit_tips10");
        notePads();
        fairies_.collectFairyOne({fairy.idu});
    }

    void collectAll()
    {
        const auto& waiting = fairies_.fairies.FairyView;
        if (waiting.empty())
            return game.prompts->showMsg("Spirit_tips12");
        // With a full warehouse, one sleepy fairy among the waiting is enough to send the request;
        // without one, nobody could leave her pad.
        const bool someLeave =
            std::ranges::any_of(waiting, [](const auto& entry) { return entry.second.id == sleepyFairy; });
        if (!fairies_.fairies.hasRoom() && !someLeave)
            return game.prompts->showMsg("Spirit_tips10");
        notePads();
        fairies_.collectFairy();
    }

    // Notes where the fairies sit: when the answer comes, they are gone from the list.
    void notePads()
    {
        pads_.clear();
        // Rows that the list doesn't hand out are left without an entry; showLeaving() then uses
        // the place of the list itself.
        for (const auto& [idu, fairy] : fairies_.fairies.FairyView)
            if (const ListRow* row = list("waiting").getItem(idu))
                pads_[idu] = content().fromWorld(row->part<QEIcons>("icon").worldPos());
    }

    void showLeaving(const std::vector<Fairy>& gone)
    {
        std::int64_t sleepy = 0;
        for (const Fairy& fairy : gone) {
            const auto pad = pads_.find(fairy.idu);
            const Vec2 from = pad == pads_.end() ? content().fromWorld(list("waiting").worldPos()) : pad->second;
            if (fairy.id == sleepyFairy)
                ++sleepy, scatterBlossoms(from);
            else
                flyHome(fairy, from);
        }
        // Two sleepy fairies at 5 blossoms each would be told as 2 and 10.
        if (sleepy > 0)
            game.prompts->showMsg(
                tr("Spirit_tips18", sleepy, sleepy * farewellOf(tables(), sleepyFairy).at(lotusBlossom)));
    }

    void flyHome(const Fairy& fairy, Vec2 from)
    {
        constexpr double flight = 0.5;
        // The icon belongs to content(), not to a row, so its flight doesn't depend on the list
        // being redrawn; removal() ends the sequence and takes the node away.
        auto& icon = content().add<QEIcons>(QEIcons::Options{.style = IconType::SPRITE});
        icon.show({.id = fairy.id}).size(64, 64).pos(from).z(5);
        icon.run(sequence(
            together(ease(Ease::sineInOut, moveTo(flight, placeOf(button("warehouse")))), scaleTo(flight, 0.6f)),
            removal()));
    }

    void scatterBlossoms(Vec2 from)
    {
        // The remainder below spreads the side swing without chance: i = 0, 1, 2, 3 gives 40, 107,
        // 174 and 91.
        constexpr int blossoms = 10;
        constexpr double step = 0.1, flight = 0.8;
        const Vec2 to = placeOf(part<Node>("blossom"));
        // The starts are 0.1 s apart, so the tenth blossom leaves at 0.9 s and lands at 1.7 s.
        // Until its turn it waits with opacity 0.
        for (int i = 0; i < blossoms; ++i) {
            // Each takes a way of its own.
            const float aside = 40 + float(i * 67 % 150);
            auto& blossom = content().add<Sprite>("FA_80_80");
            blossom.setScale(0.35f).pos(from).opacity(0).z(5);
            blossom.run(sequence(wait(step * i), fadeIn(0),
                                 ease(Ease::sineIn, bezierTo(flight, from - Vec2{aside, 0}, to + Vec2{aside, 0}, to)),
                                 removal()));
        }
    }

    // Flying nodes are children of content(), so world positions have to be turned into its
    // coordinates before use.
    Vec2 placeOf(const Node& part) { return content().fromWorld(part.worldPos()); }

    SpriteMgr& fairies_ = game.get<SpriteMgr>();
    std::set<std::string> seen_; // those who come later drop onto their pads
    std::map<std::string, Vec2> pads_;
};

}

FairyTips tipsOfWorn(Game& game, const Fairy& fairy)
{
    // Quality 0 marks those without a level, so lv is 0 for them, whatever the record says.
    FairyTips tips{.id = fairy.id, .lv = FairyGrade::of(fairy.id).quality > 0 ? fairy.lv : 0};
    const Attributes gift = fairyAttributes(game.device.tables, fairy.id, fairy.lv);
    for (const Attribute& attribute : attributeList)
        if (gift.*attribute.of > 0)
            tips.attributes.emplace_back(attribute.id, fmt::format("{}", gift.*attribute.of));
    return tips;
}

FairyTips tipsOf(Game& game, const Fairy& fairy)
{
    Tables& tables = game.device.tables;
    FairyTips tips = tipsOfWorn(game, fairy);
    if (!canLearn(tables, fairy))
        return tips;
    const int quality = FairyGrade::of(fairy.id).quality;
    // fairy.exp is a running total, while the tips count from the present level. If that level
    // begins at 100 and the next at 250, a total of 130 shows as 30 of 150. Those who can't learn
    // returned above, so lv + 1 isn't looked up for them.
    const std::int64_t began = fairyExpAt(tables, quality, fairy.lv);
    tips.exp = fairy.exp - began;
    tips.need = fairyExpAt(tables, quality, fairy.lv + 1) - began;
    return tips;
}

void registerFairies(Features& features)
{
    features.manager<SpriteMgr>();
    features.view<SummonSpriteView>(SpriteMgr::summonView);
    registerFairyWarehouse(features);
    registerShopWindow(features, SpriteMgr::exchangeView);
    features.target("view_sprite_summon",
                    [](Game& game, const Value&) { game.get<SpriteMgr>().openSummonSpriteView(); });
    features.target("view_fairy_warehouse", [](Game& game, const Value& params) {
        game.get<SpriteMgr>().openWarehouseSpriteView(params.value("hero_id", ""));
    });
}

}
