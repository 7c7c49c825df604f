/*
 * Runs the smithy's page, where one chosen piece is strengthened or advanced. `show` sets the kind
 * of work and copies the pieces that suit it into `pieces_`; showWork then builds an Upgrade for
 * the chosen one through strengthenStep or advanceStep and hands it to the panel, whose button
 * sends the order to LordEquipMgr. The answer itself only sets off the hammer and the scrolling.
 * New figures arrive through the bindings on slots, bag and `forgeRest`, which lead back to
 * showWork, so the page need not be told what an order changed.
 */
#include "lord/model/equip_mgr.h"
#include "lord/model/way_back.h"
#include "lord/view/parts.h"
#include "scene/particles.h"
#include "ui/icons/icon.h"
#include "ui/lists/piece_list.h"
#include "ui/look.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/upgrade_panel.h"
#include "ui/windows/buy_missing.h"
#include "ui/windows/spend_diamonds.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

namespace
{

// 120 with a bonus of 15 reads "120 +15", the second part in green; with a bonus of 0 it is just
// "120".
std::string withBonus(std::int64_t base, std::int64_t bonus)
{
    return bonus > 0 ? fmt::format("{} <color=darkgreen>+{}</color>", base, bonus) : std::to_string(base);
}

// What a piece gives now, and what it would give as that one.
std::vector<Upgrade::Line> compare(Tables& tables, const LordEquip& now, const LordEquip& next)
{
    // The base depends on the id alone, the bonus on id and strengthening. So one function serves
    // both kinds of work: strengthening changes only `streng`, advancing only the id.
    const LordAttributes base = equipKind(tables, now.id).base, nextBase = equipKind(tables, next.id).base;
    const LordAttributes bonus = strengthBonus(tables, now.id, now.streng);
    const LordAttributes nextBonus = strengthBonus(tables, next.id, next.streng);
    std::vector<Upgrade::Line> lines;
    // A kind that is in neither base is left out. One that comes only with the next piece is
    // listed with a base of 0 for now.
    for (const auto& [name, of] : lordAttributeKinds)
        if (base.*of > 0 || nextBase.*of > 0)
            lines.push_back(
                {std::string("boss_") + name, withBonus(base.*of, bonus.*of), withBonus(nextBase.*of, nextBonus.*of)});
    return lines;
}

// The smithy: the lord's pieces on the left, the chosen one on the anvil, and below it what the smith would make of it
// at what price. It either strengthens or advances.
class ForgingHouseView final : public LordView
{
public:
    explicit ForgingHouseView(Game& its) : LordView(its, "forging_house") {}

    void build() override
    {
        mgr.celebrateAfter(*this);
        part<Node>("embers").add<Particles>("forge_embers").size(60, 4);
        // The slots report by number, so the key is taken from the piece; the bag's own index is
        // the key already.
        lord.equip_on.bindUpdate(*this, [this](int, const LordEquip& piece) { changed(piece.eq_idu); });
        lord.equip_bag.bindUpdate(*this, [this](const std::string& idu, const LordEquip&) { changed(idu); });
        smith_.forgeRest.bindWrites(*this, [this](const auto&) { showWork(); });
        part<PieceList>("pieces").onChosen([this](const std::string& idu) { chosen_ = idu, showWork(); });
        button("change").onClicked([this] { show(AtForge{ForgeWork::advance, chosen_}); });
        button("buy").onClicked([this] { buyTheRest(); });
    }

    void show(const ViewArgs& args) override
    {
        const auto at = args.as<AtForge>();
        work_ = at.type;
        setTitleName(strengthening() ? "word_strengthen" : "word_advanced");
        // Which pieces are offered depends on the work, so they are gathered anew each time, also
        // when the "change" button calls this to go over to advancing.
        pieces_.updateTo({});
        for (const auto& [slot, piece] : lord.equip_on)
            note(piece.eq_idu);
        for (const auto& [idu, piece] : lord.equip_bag)
            note(idu);
        offerPieces();
        // The wanted key may not be on offer, for instance a relic when advancing; then
        // firstChoice decides.
        part<PieceList>("pieces").choose(pieces_.contains(at.idu) ? at.idu : firstChoice());
    }

private:
    bool strengthening() const { return work_ == ForgeWork::strengthen; }
    // Worn pieces first.
    std::tuple<bool, int, int> placeOf(const LordEquip& piece) const
    {
        // Tuples compare from left to right and false comes before true, which puts worn pieces in
        // front. The minus puts the more strengthened first among equals: -7 is less than -3.
        return {piece.eq_idu.empty(), equipKind(tables, piece.id).sort, -piece.streng};
    }

    // The first worn piece, or else the last one from the bag.
    std::string firstChoice() const
    {
        // Of equals this gives the first smallest and the last largest, the same two that end up
        // at the ends of the stably sorted list. If even the smallest is not worn, none is. With
        // no pieces both are end iterators, so emptiness has to be tested before they are read.
        const auto [first, last] =
            std::ranges::minmax_element(pieces_, {}, [this](const auto& it) { return placeOf(it.second); });
        return pieces_.empty() ? "" : first->second.eq_idu.empty() ? last->first : first->first;
    }

    void note(const std::string& idu)
    {
        // The piece is looked up anew, so one that has gone from both slots and bag gives null and
        // leaves `pieces_`. Relics can be strengthened but not advanced.
        const LordEquip* piece = findEquipByIdu(lord, idu);
        if (piece && (strengthening() || equipKind(tables, piece->id).slot != relicSlot))
            pieces_.set(idu, *piece);
        else
            pieces_.remove(idu);
    }

    void changed(const std::string& idu)
    {
        // `pieces_` has to be brought up to date first, since both the list and showWork read from
        // it. The work is drawn again only if the change concerns the chosen piece.
        note(idu);
        offerPieces();
        if (idu == chosen_)
            showWork();
    }

    void offerPieces()
    {
        std::vector<ListedPiece> listed;
        for (const auto& [idu, piece] : pieces_) {
            const EquipKind kind = equipKind(tables, piece.id);
            listed.push_back({.key = idu,
                              .icon = {.id = piece.id},
                              .name = "item_name_" + piece.id,
                              .quality = kind.quality,
                              .note = strengthening() ? fmt::format("({}/{})", piece.streng, kind.intensify_limit)
                                                      : tr("lord_level", kind.need_lordlv),
                              .ribbon = piece.eq_idu.empty() ? "" : "forging_worn",
                              .dots = dotsOf(piece)});
        }
        // The order is looked up through each key, so whatever is listed has to be in `pieces_`
        // still.
        std::ranges::stable_sort(listed, {}, [this](const ListedPiece& it) { return placeOf(pieces_.get(it.key)); });
        part<PieceList>("pieces").offer(std::move(listed));
    }

    // Only a piece that he wears can have a red dot.
    std::vector<RedDotId> dotsOf(const LordEquip& piece) const
    {
        if (piece.eq_idu.empty())
            return {};
        return {forgeDot(work_, equipKind(tables, piece.id).slot)};
    }

    void showWork()
    {
        // Null when nothing is chosen or the chosen piece has left `pieces_`; then only the
        // "empty" label shows.
        const LordEquip* piece = pieces_.find(chosen_);
        label("empty").visible(!piece);
        part<Node>("work").visible(piece != nullptr);
        if (!piece)
            return;
        // Ends what advanceStep bound for the piece shown before. Otherwise its materials would go
        // on switching the "buy" button for the new one.
        watching_.endTies();
        // Both are hidden before the step is built, because the steps show them only where they
        // apply. Hiding them afterwards would undo that.
        button("change").visible(false);
        button("buy").visible(false);
        Upgrade upgrade = strengthening() ? strengthenStep(*piece) : advanceStep(*piece);
        // The order is made at the click, from what is chosen then.
        upgrade.go = [this] { send(smith_.orderFor(chosen_, work_)); };
        // Has to come before the upgrade is moved into the panel, as it still reads `atLimit`. The
        // rest matters only to a piece that can be strengthened further.
        showRest(strengthening() && upgrade.atLimit.empty());
        auto& panel = part<UpgradePanel>("upgrade");
        panel.show(game, std::move(upgrade));
        bindRedDot(panel.button(), {{}, {-8, -8}}).reSet();
        bindRedDot(panel.button(), {dotsOf(*piece)});
    }

    void showOnAnvil(const std::string& id, const std::string& addition)
    {
        part<QEIcons>("piece").show({.id = id});
        label("piece_name").plain(tr("item_name_" + id) + addition);
    }

    Upgrade strengthenStep(const LordEquip& piece)
    {
        const EquipKind kind = equipKind(tables, piece.id);
        showOnAnvil(piece.id, piece.streng > 0 ? fmt::format(" +{}", piece.streng) : "");
        Upgrade upgrade{.now = fmt::format("{} ({}/{})", tr("castle_nowrRank"), piece.streng, kind.intensify_limit),
                        .next =
                            fmt::format("{} ({}/{})", tr("castle_nextLevel"), piece.streng + 1, kind.intensify_limit),
                        .lines = compare(tables, piece, {piece.id, piece.streng + 1}),
                        .access = {{"way", LordAccessWay::forgingHouseStreng}, {"idu", chosen_}},
                        .button = "word_strengthen"};
        // No further step means that the limit is reached. A piece with a row in EquipAdvance then
        // gets the button that leads to advancing, another one only a different tip.
        if (const auto step = nextStrengthening(tables, piece)) {
            upgrade.price = step->price;
        } else {
            const bool advances = tables.get<EquipAdvance>().find(piece.id) != nullptr;
            upgrade.atLimit = advances ? "forging_tips1" : "forging_tips5";
            button("change").visible(advances);
        }
        // Decided when the work is drawn; a write to `forgeRest` draws it again, so this does not
        // outlast the block.
        if (smith_.forgeRest->blocked)
            upgrade.instead = [this] { askToCool(); };
        return upgrade;
    }

    Upgrade advanceStep(const LordEquip& piece)
    {
        const EquipAdvance* step = tables.get<EquipAdvance>().find(piece.id);
        // Without a step the piece stands in for its own successor, so both columns can still be
        // filled, with the same figures.
        const std::string& becomes = step ? step->advance_eq_id : piece.id;
        const auto levelOf = [this](const std::string& id) {
            return " " + tr("lord_level", equipKind(tables, id).need_lordlv);
        };
        showOnAnvil(becomes, levelOf(becomes));
        // The comparison keeps the strengthening: a piece at +5 is set against the next one at +5.
        Upgrade upgrade{.now = tr("forging_currentEf") + levelOf(piece.id),
                        .next = tr("forging_advancedEf") + levelOf(becomes),
                        .lines = compare(tables, piece, {becomes, piece.streng}),
                        .access = {{"way", LordAccessWay::forgingHouseLvUp}, {"idu", chosen_}},
                        .button = "word_advanced",
                        .atLimit = step ? "" : "forging_tips3"};
        // From here on `step` is read without a test.
        if (!step)
            return upgrade;
        upgrade.price = step->price();
        upgrade.gate = tr("forging_InGrade", step->lord_lv);
        upgrade.gateOpen = lord.lv >= step->lord_lv;
        // Buying is offered only if nothing but material can be lacking: his level has to suffice,
        // and his svip level too. Each material is watched by itself, but a change in one checks
        // the whole list again, since another may still be short.
        if (upgrade.gateOpen && game.get<VipMgr>().vip.svip_lv >= svipToBuyMissing)
            for (const auto& [id, need] : step->need_item)
                bindHeld(game, watching_, id, [this, step](std::int64_t) {
                    button("buy").visible(!missingOf(game.books, step->need_item).empty());
                });
        return upgrade;
    }

    void showRest(bool matters)
    {
        const auto rest = smith_.forgeRest.get();
        // `until` may lie in the past, so it is compared with the server's time. A rest that runs
        // out on screen is hidden by the countdown itself, without waiting for a write to
        // `forgeRest`.
        const bool rests = matters && rest.until > game.serverTime.now();
        part<Node>("rest").visible(rests);
        part<QECountdown>("left")
            .until(game.serverTime, rest.until, [this] { part<Node>("rest").visible(false); })
            .color(colorOf(rest.blocked ? "lightred" : "grassgreen"));
    }

    void askToCool()
    {
        // A function and not a finished offer: the price depends on the time that is left, which
        // shrinks while the question is open.
        const auto offer = [this] {
            const int price = forgeRestPrice(smith_.forgeRest->until - game.serverTime.now());
            const int vip = game.user.actorInfo.user_info.vip_lv;
            return Spending{.num = price,
                            .tips = tr("word_cI", price) + "<br/>" + tr("vip_Reduction_tips1", vip),
                            .promptKey = "forgingHouse_finish_immed",
                            .about = smith_.forgeRest->blocked};
        };
        spendDiamonds(game, offer, *this, [this] { smith_.delForgingCd({}); });
    }

    void buyTheRest()
    {
        // `at` needs a row for this piece. The button shows only after advanceStep has found one.
        const EquipAdvance& step = tables.get<EquipAdvance>().at(pieces_.get(chosen_).id);
        const Items missing = missingOf(game.books, step.need_item);
        DoForging order = smith_.orderFor(chosen_, ForgeWork::advance);
        order.in_up = 1;
        // The order is captured by value, because the local one is gone by the time he agrees.
        buyMissing(game, {missing, diamondsFor(tables, missing), step.consume_g, "one_click_buy_item_promt"}, *this,
                   [this, order] { send(order); });
    }

    void send(const DoForging& order)
    {
        smith_.doForging(order, *this, [this](const Forged&) {
            strikeAnvil(picture("hammer"), part<Node>("piece"), strengthening() ? 1 : 3);
            if (!list("pieces").getItem(chosen_)) // an advanced piece has moved up
                list("pieces").scrollToItem(chosen_);
        });
    }

    LordEquipMgr& smith_ = game.get<LordEquipMgr>();
    ForgeWork work_ = ForgeWork::strengthen;
    // These are copies. `note` is what keeps them level with the lord's own slots and bag.
    BindableArray<LordEquip> pieces_; // all that the smith can work on, by key
    // A key and not a pointer, since the copy it stands for is replaced on changes and may be
    // removed.
    std::string chosen_;
    Owner watching_; // the materials of the chosen one
};

}

void registerForgingHouse(Features& features)
{
    features.view<ForgingHouseView>("app.lord.view.ForgingHouseView");
    features.target("view_forging", [](Game& game, const Value& params) {
        const auto at = readRecord<AtForge>(params);
        // Each kind of work has its own unlock, and the page stays shut while that is missing. The
        // "change" button calls `show` directly and does not pass through here.
        if (game.unlocks.boolUnlock(at.type == ForgeWork::advance ? "ADVANCE" : "INTENSIFY"))
            game.get<LordEquipMgr>().forgingView(at);
    });
}

}
