/*
 * Draws three views of a lord's nobility: the ladder of titles, the store of offers, and a banner
 * with news of prestige. The ladder and the store read the nobility record that PeerageMgr keeps,
 * redraw when it is written, and send the player's wishes back through that manager without
 * touching the record themselves. The banner takes all that it tells from the arguments it is
 * opened with. registerPeerage binds each view to the name by which it is opened.
 */
#include "peerage/view/peerage.h"

#include "lord/model/lord_mgr.h"
#include "peerage/model/peerage_mgr.h"
#include "scene/animation.h"
#include "ui/icons/icon.h"
#include "ui/look.h"
#include "ui/view.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/rich_text.h"

#include <numeric>

namespace vq
{

namespace
{

constexpr const char* peerageShopView = "app.View.Peerage.PeerageShopView";

std::string nameOfTitle(int title)
{
    return tr(fmt::format("prestige_name_{}", title));
}

// The arms of a title. Those of the great ones glitter.
void showArms(Sprite& arms, int title)
{
    // Title 7 gets a still picture, title 8 and those above it the animation too.
    constexpr int firstGreatTitle = 8;
    // Rows and arms are filled again at each refresh, so old children go first. Otherwise
    // animations would pile up, and a row used again for a low title would keep its glitter.
    arms.picture(fmt::format("lord_peerage_{}", title)).removeAllChildren();
    if (title >= firstGreatTitle)
        arms.addChild(getPlayingAnimation("peerage_animate")).pos(arms.size().vec() * 0.5f);
}

std::vector<int> numbersFrom(int first, int last)
{
    // Both ends count: 2 to 5 gives 2, 3, 4, 5. When last lies below first, max makes the list
    // empty, where a negative number cast to size_t would ask for an enormous one.
    std::vector<int> numbers(static_cast<std::size_t>(std::max(0, last - first + 1)));
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

// The ladder of titles with the lord's way up it; beside it his prestige, how he gets more, whether he shows his title,
// and the way to the store.
class PeerageView final : public View
{
public:
    explicit PeerageView(Game& its) : View(its, "peerage"), peerage_(its.get<PeerageMgr>()) {}

    void build() override
    {
        picture("bust").picture(fmt::format("lord_bust_{}001", lookOf(game.get<UserLordMgr>().lord).figure()));
        list("titles").show(numbersFrom(lowestListed, topPeerage(game.device.tables)),
                            [this](ListRow& row, int title) { fillTitle(row, title); });
        peerage_.nobility.bind(*this, [this](const Nobility& now) { showStanding(now); });
        button("shop").onClicked([this] { peerage_.openView(peerageShopView); });
        // The tick moves only when the server has agreed.
        part<QECheckBoxGroup>("show").onSelectChanged(*this, [this](int, bool shown) {
            // The box has already changed when this runs, so it is set back and only the wish is
            // sent. A tap on an empty box gives shown = true: the box is emptied again, the
            // request carries true, and showStanding ticks it once the record says so.
            part<QECheckBoxGroup>("show").setCheckedAt(0, !shown);
            peerage_.showNobility({shown});
        });
    }

    // Nothing is drawn here. The record is asked for at each opening, and showStanding draws
    // whatever the binding in build hands it.
    void show(const ViewArgs&) override { peerage_.getNobilityView(); }

private:
    static constexpr int lowestListed = 2;

    void showStanding(const Nobility& now)
    {
        showArms(picture("arms"), now.lv);
        label("title").plain(nameOfTitle(now.lv));
        part<QERichText>("prestige")
            .setString(fmt::format("{} <color=grassgreen>{}</color>", tr("prestige_tips5"), now.exp));
        part<QECheckBoxGroup>("show").setCheckedAt(0, now.show == 1);
        // The exchange stores the new level and compares it with the one before. So a mere gain of
        // prestige leaves the player's own mark and place in the list alone, and only a change of
        // title moves them.
        if (std::exchange(shownLv_, now.lv) != now.lv) {
            // The mark goes to the next title, or stays on the top one. The list's first item is
            // title 2, hence the subtraction: at level 4 title 5 is marked, which is item 3.
            marked_ = std::min(now.lv + 1, topPeerage(game.device.tables));
            list("titles").scrollToItem(std::to_string(marked_ - lowestListed));
        }
        // This comes after marked_ is set, because fillTitle reads it to choose the row's
        // background.
        list("titles").refresh();
    }

    void fillTitle(ListRow& row, int title)
    {
        const Nobility& now = peerage_.nobility.get();
        const std::int64_t need = prestigeNeed(game.device.tables, title);
        // At level 4 the titles up to 4 are reached, 5 is next, and those from 6 on are neither,
        // so they show their need without a bar.
        const bool reached = title <= now.lv, next = title == now.lv + 1;
        row.picture("back").picture(title == marked_ ? "row_selected" : "row").size(row.size());
        showArms(row.picture("emblem"), title);
        QELabel& name = row.label("name").plain(nameOfTitle(title));
        // The height is worked out from the row, not from the label's present place, so filling
        // the row again doesn't push the name further each time.
        name.pos(name.pos().x, row.size().height / 2 + (next ? 15 : 0));
        row.label("need")
            .setString(reached ? "prestige_tips13" : std::to_string(need))
            .color(colorOf(reached ? "darkgreen" : "brown"));
        auto& bar = row.part<QEProgressBar>("bar");
        bar.setRate(static_cast<double>(now.exp), static_cast<double>(need));
        // Prestige may exceed the need, so the scale stops at 1: 30 of 120 gives 0.25, and 150 of
        // 120 still gives 1.
        bar.updateScale(std::min(1.0f, static_cast<float>(now.exp) / static_cast<float>(need)));
        bar.visible(next);
        // The whole list is refreshed, since the row that was marked before has to lose its
        // background as well.
        row.onClicked([this, title] { marked_ = title, list("titles").refresh(); });
    }

    PeerageMgr& peerage_;
    int shownLv_ = 0, marked_ = 0;
};

// The store of the peers: a card for each offer, which says so when it takes a higher title.
class PeerageShopView final : public View
{
public:
    explicit PeerageShopView(Game& its) : View(its, "peerage_shop"), peerage_(its.get<PeerageMgr>()) {}

    void build() override
    {
        // Offers are looked up by number in fillCard, so the table's ids have to run from 1 to its
        // size without a gap.
        list("offers").show(numbersFrom(1, static_cast<int>(game.device.tables.get<PeerageOffer>().size())),
                            [this](ListRow& card, int id) { fillCard(card, id); });
        // A new level can open offers that were closed, so each write of the record fills the
        // cards again.
        peerage_.nobility.bindWrites(*this, [this](const Nobility&) { list("offers").refresh(); });
    }

private:
    void fillCard(ListRow& card, int id)
    {
        const PeerageOffer& offer = game.device.tables.get<PeerageOffer>().at(std::to_string(id));
        // An empty text means that the title suffices. For an offer from title 5 on, level 4 gets
        // the message and level 5 the empty text.
        const std::string lacking = peerage_.nobility->lv < offer.prestige_title_lv
                                        ? tr("prestige_tips7", nameOfTitle(offer.prestige_title_lv))
                                        : "";
        card.part<QEIcons>("icon").show({.id = offer.item, .num = offer.num});
        card.label("name").setString("item_name_" + offer.item);
        card.label("lacking").plain(lacking);
        card.picture("coin").picture(offer.god_type + "_40_40");
        card.label("price").plain(std::to_string(offer.price));
        // The click holds the same text as the card shows, so the two can't disagree. A refill
        // replaces both.
        card.button("buy").onClicked([this, id, lacking] {
            if (lacking.empty())
                peerage_.nobilityShop({id});
            else
                game.prompts->showMsg(lacking);
        });
    }

    PeerageMgr& peerage_;
};

// A banner with the lord's arms, which tells how much prestige he has gained or to which title he has risen.
class AddPeerageValueView final : public View
{
public:
    explicit AddPeerageValueView(Game& its) : View(its, "peerage_news") {}

    void build() override
    {
        picture("rays").run(forever(rotateBy(1, 20)));
        part<Node>("effect").addChild(getPlayingAnimation("lord_peerage_effect"));
        button("close").onClicked([this] { closeView(); });
        game.controls.registerControlID("btn_popup_ok", {.ctrl = &button("close")});
    }

    void show(const ViewArgs& args) override
    {
        const auto news = args.as<PrestigeNews>();
        // From 3 to 4 is a rise; from 3 to 3 only the gained prestige is told, and the kept title
        // stands alone.
        const bool risen = news.lv > news.formerLv;
        showArms(picture("arms"), news.lv);
        part<QEAtlasNum>("level").roll(news.lv);
        part<QERichText>("words").setString(risen ? "prestige_tips8" : tr("prestige_tips10", news.addExp));
        part<Node>("rise").visible(risen);
        label("former").plain(nameOfTitle(news.formerLv));
        label("reached").plain(nameOfTitle(news.lv));
        label("kept").plain(nameOfTitle(news.lv)).visible(!risen);
        game.device.music.playEffect(risen ? "Lord_levelup" : "reward");
    }
};

}

void registerPeerage(Features& features)
{
    features.manager<PeerageMgr>(true);
    features.view<PeerageView>("app.View.Peerage.PeerageView");
    features.view<PeerageShopView>(peerageShopView);
    features.view<AddPeerageValueView>(PeerageMgr::newsView);
}

}
