/*
 * Shows three heroes that are won by days of coming or by VIP level, and claims them. Everything
 * about the selected one is drawn by choose(), which runs on a tap, after a claim and when a VIP
 * level changes; the bar and the marks follow the days on their own. A claim goes to GiftMgr if
 * the hero is reached, and otherwise a box explains what is missing. The red dot uses the same
 * rules as the button.
 */
#include "gift/view/pages.h"
#include "hero/model/hero_mgr.h"
#include "hero/view/look.h"
#include "scene/figure.h"
#include "scene/gpu/filters.h"
#include "ui/lists/claimable_row.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/rich_text.h"
#include "ui/windows/message_box.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

namespace
{

// Three heroes for days on which the player has come: how many those are, and the chosen hero with what comes along.
class TotalLoginView final : public View
{
public:
    explicit TotalLoginView(Game& its) : View(its, "total_login"), mgr_(its.get<GiftMgr>()) {}

    void build() override
    {
        for (int index = 1; index <= totalLogins; ++index) {
            const std::string mark = fmt::format("mark_{}", index);
            label(fmt::format("day_{}", index)).tr("word_manyday", totalLogin(game.books, index).condition_day);
            picture(mark).onClick([this, index](const Touch&) { choose(index); });
        }
        picture("rays").run(forever(rotateBy(24, 360)));
        button("look").onClicked([this] { game.get<HeroMgr>().openHero(row().giving_hero); });
        mgr_.gifts.login_days.bind(*this, [this](int days) { showDays(days); });
        // Opens at the first hero not yet taken: with 1 and 2 taken, at 3. It stops at the last
        // one even if that is taken, so chosen_ always names a row.
        while (chosen_ < totalLogins && isTaken(chosen_))
            ++chosen_;
        choose(chosen_);
        // Draws the same choice again, since either level can make a hero claimable without any
        // change in the days.
        const auto refresh = [this](auto&&...) { choose(chosen_); };
        game.user.actorInfo.user_info.vip_lv.bindWrites(*this, refresh);
        game.get<VipMgr>().vip.svip_lv.bindWrites(*this, refresh);
    }

private:
    // Follows chosen_, so it has to be set before anything about the new choice is read.
    const TotalLogin& row() const { return totalLogin(game.books, chosen_); }
    bool isTaken(int index) const { return isTotalLoginTaken(game.books, index); }

    void showDays(int days)
    {
        label("days").tr("TOTALLOGIN_tips2", days);
        part<QEProgressBar>("bar").updateScale(float(totalLoginRate(game.books, days)));
        for (int index = 1; index <= totalLogins; ++index) {
            // Only the days count here. A hero open to a VIP may thus be claimable while his mark
            // is still grey.
            const bool reached = days >= totalLogin(game.books, index).condition_day;
            picture(fmt::format("mark_{}", index)).filter(reached ? Filter() : greyFilter());
        }
    }

    void choose(int index)
    {
        // Set first, as row() reads it in the lines below.
        chosen_ = index;
        picture("chosen").pos(picture(fmt::format("mark_{}", index)).pos());
        const std::string& hero = row().giving_hero;
        part<Figure>("figure").costume(largeModelOf(hero)).loop("idle");
        label("hero").setString("hero_name_" + hero);
        showQuality(label("quality"), game.device.tables.get<HeroKind>().at(hero).quality);
        label("asks").tr("total_login_asks", row().condition_day);
        // Resized on each choice, as another hero may bring a different number of goods.
        part<Node>("goods").size(showRewardIcons(part<Node>("goods"), row().reward), part<Node>("goods").size().height);
        part<QERichText>("vip").tr("YD_tips9", row().condition_vip, row().condition_svip).visible(!isTaken(index));
        // Only a taken hero disables the button. One out of reach just turns it grey, so that a
        // tap still gets to explain().
        button("claim").setLabelString(isTaken(index) ? "word_aReceive" : "word_receive").setIsEnabled(!isTaken(index));
        // Until there is something to collect it is grey, but says when.
        button("claim").filter(reachesTotalLogin(game.books, index) ? Filter() : greyFilter());
        button("claim").onClicked([this] { claim(); });
        picture("shine").visible(canGetTotalLogin(game.books, index));
    }

    void claim()
    {
        // Asked at the tap and not when the button was drawn, so days or levels gained since then
        // count.
        if (!reachesTotalLogin(game.books, chosen_))
            return explain();
        // After the first or second hero the window moves on to the next; after the third it
        // closes.
        mgr_.requestGetTotalLoginReward({chosen_}, *this,
                                        [this](auto&) { chosen_ < totalLogins ? choose(chosen_ + 1) : closeView(); });
    }

    // What is still missing, and that VIPs needn't wait.
    void explain()
    {
        // With 7 days asked and 3 reached, the text says 4. The number is above 0 here, because
        // claim() comes this way only when the days don't suffice.
        createMsgBox(game,
                     {.text = tr("YD_tips6", row().condition_day - mgr_.gifts.login_days, row().condition_vip,
                                 row().condition_svip, tr("hero_name_" + row().giving_hero)),
                      .type = MsgBoxType::eLvUpVip},
                     *this, [this](const MsgBoxAnswer& answer) {
                         // Any button with a tag above 0 leads to the VIP page; other answers just
                         // leave this window as it is.
                         if (answer.btnTag > 0)
                             game.routes.goTo("more_vip");
                     });
    }

    GiftMgr& mgr_;
    int chosen_ = 1;
};

}

void registerTotalLogin(Features& features)
{
    features.view<TotalLoginView>(GiftMgr::totalLoginView);
    // One claimable hero is enough for the dot.
    features.redDots.push_back({RedDot::REWARD_COM, "rwd_total_login",
                                [](Game& game) -> Value {
                                    bool waits = false;
                                    for (int index = 1; index <= totalLogins; ++index)
                                        waits |= canGetTotalLogin(game.books, index);
                                    return waits;
                                },
                                [](Game& game, RedDotWatch& watch) {
                                    // Together these are the player's values that canGetTotalLogin
                                    // reads: the days, what is taken, and both levels. Without one
                                    // of them the dot would miss a change.
                                    const Gifts& gifts = game.get<GiftMgr>().gifts;
                                    watch.on(gifts.login_days).on(gifts.login_days_fn);
                                    watch.on(game.user.actorInfo.user_info.vip_lv).on(game.get<VipMgr>().vip.svip_lv);
                                }});
}

}
