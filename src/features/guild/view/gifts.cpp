/*
 * Lists the gifts that the guild has brought, to be opened one by one or cleared away.
 * GuildGiftMgr holds them: the window asks for them when shown, the list draws what the manager
 * has, and the buttons only call the manager. A row is in one of two states, still waiting or done
 * with, and goes from the first to the second when its gift is opened or its time runs out. The
 * red dot depends on the manager's count of waiting gifts.
 */
#include "bag/rules/items.h"
#include "guild/model/gift_mgr.h"
#include "guild/view/parts.h"
#include "ui/lists/claimable_row.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

std::string chestOf(Ledger& me, const GuildGift& gift)
{
    // A kind without an icon gets the wooden box. A gift whose reward is known has been opened, so
    // that box becomes reward_box_wood_open.
    const std::string& chest = kindOf(me, gift.item).iconName;
    return (chest.empty() ? "reward_box_wood" : chest) + (gift.reward ? "_open" : "");
}

// The boxes that the guild has brought the player, those that go soonest first: to open, or to clear away.
class GuildGiftView final : public GuildView
{
public:
    explicit GuildGiftView(Game& its) : GuildView(its, "guild_gifts"), gifts_(its.get<GuildGiftMgr>()) {}

    void build() override
    {
        list("gifts").show(
            gifts_.gifts, [this](ListRow& row, const GuildGift& it) { showGift(row, it); },
            [](const GuildGift& a, const GuildGift& b) { return a.time < b.time; });
        // The list follows the gifts by itself, but the label for an empty list doesn't, so it is
        // set again after an update and after each removal.
        gifts_.gifts.bindUpdateTo(*this, [this] { showEmpty(); });
        gifts_.gifts.bindRemove(*this, [this](int, const GuildGift&) { showEmpty(); });
        button("top_up").onClicked([this] { game.routes.goTo("payDiamond"); });
        button("rules").onClicked([this] {
            showRules(game, {"union_gift_tips1", "union_gift_tips2", "union_gift_tips3"});
        });
        button("clear").onClicked([this] {
            // With nothing to clear, the player gets a message and the manager isn't called.
            if (gifts_.gifts.empty())
                game.prompts->showMsg("union_gift_tips11");
            else
                gifts_.cleanAllGift();
        });
        showEmpty();
    }

    void show(const ViewArgs&) override { gifts_.getGiftView(); }

private:
    void showEmpty() { label("empty").visible(gifts_.gifts.empty()); }

    void showGift(ListRow& row, const GuildGift& gift)
    {
        // Type and index are copied, so the row's action holds no reference to a gift that may be
        // gone by the time of the tap.
        const OfGift which{gift.type, gift.index};
        const bool waits = gift.waits(game.serverTime.now());
        ClaimableRow it{.title = "item_name_" + gift.item, .picture = chestOf(game.books, gift)};
        if (waits) {
            it.control = ClaimControl::claim;
            it.act = [this, which] { gifts_.getOneGift(which); };
            it.until = double(gift.time);
            // The refresh fills the row again; by then the gift no longer waits, and the row turns
            // into one that can be cleared away.
            it.timeIsUp = [this] { list("gifts").refresh(); };
        } else {
            // A gift that doesn't wait was either opened, and then shows what it brought, or it
            // has expired, and then has a note and no rewards.
            it.note = gift.reward ? "" : "word_Expired";
            it.rewards = gift.reward.value_or(Items());
            it.control = ClaimControl::go;
            it.words = "word_Eliminate";
            it.act = [this, which] { gifts_.clearGift(which); };
        }
        showClaimable(game, row, it);
    }

    GuildGiftMgr& gifts_;
};

}

void registerGuildGifts(Features& features)
{
    features.manager<GuildGiftMgr>(true);
    features.view<GuildGiftView>(GuildGiftMgr::GIFTS);
    // The test and the watch have to name the same value: the dot is judged by "waiting" and is
    // looked at again when that changes.
    features.redDots.push_back({RedDot::GUILD_TIP, "guild_gift_tip",
                                [](Game& game) { return game.get<GuildGiftMgr>().waiting > 0; },
                                [](Game& game, RedDotWatch& watch) { watch.on(game.get<GuildGiftMgr>().waiting); }});
}

}
