/*
 * Shows two popups on a common base, one for a new VIP level and one that greets the player.
 * `registerVipNews` registers both views and has every scene listen for EnterCity, which opens the
 * greeting while the first-login flag is set. The level popups come from `celebrateVipAfter`: it
 * remembers the level at the time of the call and compares it with the current one after the
 * window's exit.
 */
#include "chat/view/invite.h"
#include "game/game_scene.h"
#include "game/plot_event.h"
#include "scene/particles.h"
#include "task/model/task_mgr.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/rich_text.h"
#include "vip/view/pages.h"
#include "vip/view/vip.h"

namespace vq
{

namespace
{

constexpr auto levelUpView = "app.vip.view.VipLvupView", greetingView = "app.vip.view.VipLoginRewardView";

// What both popups have: the crown with a level, and a tap that ends them.
class VipNews : public View
{
public:
    using View::View;

protected:
    // Both `show` methods call this, so the layouts of both views need the parts that are named
    // here.
    void crown(int level)
    {
        picture("dark").color(rgb(0x120803));
        part<QEAtlasNum>("level").number(level);
        picture("rays").run(forever(rotateBy(24, 360)));
        part<Node>("confetti").add<Particles>("reward");
        part<Node>("glass").onClick([this](const Touch&) { closeView(); });
        game.controls.registerControlID("btn_popup_ok", {.ctrl = &part<Node>("go_on")});
    }
};

// A new VIP level: how much more a visit brings, the time that comes with it, and what is open to him now. Opened with
// the level.
class VipLvupView final : public VipNews
{
public:
    explicit VipLvupView(Game& its) : VipNews(its, "vip_level_up") {}

    void show(const ViewArgs& args) override
    {
        // Nothing below 1 gets through, so the look at `level - 1` never goes under 0.
        const int level = std::max(1, args.as<int>());
        crown(level);
        const VipLevel &now = vipLevel(game.device.tables, level), &before = vipLevel(game.device.tables, level - 1);
        label("before").plain(fmt::format("VIP {}", level - 1));
        label("after").plain(fmt::format("VIP {}", level));
        std::vector<std::string> news;
        // A level that leaves the points as they were, say 10 and 10, gets no line about them.
        if (now.login_score != before.login_score)
            news.push_back(tr("vip_daily_points", before.login_score, now.login_score));
        // `giving_time` counts seconds: 7200 is told as 2 hours.
        if (now.giving_time > 0)
            news.push_back(tr("vip_time_gain", now.giving_time / 3600));
        news.push_back(tr("vip_gift_waits"));
        part<QERichText>("news").setString(fmt::format("{}", fmt::join(news, "<br/>")));

        std::vector<Privilege> gained = privilegesOf(now.effect);
        const std::vector<Privilege> had = privilegesOf(before.effect);
        // Only keys are compared: a privilege that he had before with a smaller value doesn't
        // count as gained.
        std::erase_if(gained, [&](const Privilege& it) { return std::ranges::count(had, it.key, &Privilege::key); });
        part<Node>("unlocked").visible(!gained.empty());
        showPrivileges(gained);
    }

private:
    void showPrivileges(const std::vector<Privilege>& gained)
    {
        constexpr float step = 180;
        Node& row = part<Node>("privileges");
        // Shrinks the row to fit a width of 880: four privileges take 720 and keep scale 1, six
        // take 1080 and get about 0.81. The inner `max` keeps the divisor above 0 when nothing was
        // gained.
        row.setScale(std::min(1.0f, 880 / (step * std::max(1.0f, static_cast<float>(gained.size())))));
        // Centers the row on 0: three privileges stand at -180, 0 and 180.
        float x = -step * (static_cast<float>(gained.size()) - 1) / 2;
        for (const Privilege& privilege : gained) {
            row.add<Sprite>(fmt::format("vip_{}", privilege.place)).pos(x, 0).setScale(1.3f);
            row.add<QELabel>(TextOptions{.size = "qe_16", .outline = "darkbrown", .wrap = step - 12, .align = "top"})
                .setString("vip_" + privilege.key)
                .anchor(0.5f, 1)
                .pos(x, -32);
            x += step;
        }
    }
};

// The day's first visit: the points that it has brought, and what the next one will.
class VipLoginRewardView final : public VipNews
{
public:
    explicit VipLoginRewardView(Game& its) : VipNews(its, "vip_greeting") {}

    void show(const ViewArgs&) override
    {
        const ActorInfo& player = game.user.actorInfo;
        const UserInfo& user = player.user_info;
        crown(user.vip_lv);
        part<QERichText>("points").tr("VIP_Login_tips1", loginPoints(game.device.tables, user.vip_lv, user.vip_login));
        // The days and the next score are bound, so their texts follow a change while the popup is
        // open; the points above are worked out once.
        user.vip_login.bind(*this, [this](int days) { part<QERichText>("days").tr("VIP_Login_tips2", days); });
        user.vip_next_score.bind(*this, [this](int next) { part<QERichText>("next").tr("VIP_Login_tips3", next); });
        part<Node>("svip").visible(player.svip_lv > 0);
        if (player.svip_lv > 0) {
            // The seconds are wrapped as a "free_time" privilege below, so that `amountOf` puts
            // them into words.
            const auto seconds = static_cast<double>(getConfigBySvipLv(game.device.tables, player.svip_lv).vip_time);
            part<QERichText>("svip_level").tr("VIP_Login_tips5", player.svip_lv);
            part<QERichText>("svip_time").tr("VIP_Login_tips6", amountOf({.key = "free_time", .value = seconds}));
        }
    }
};

// Not while the tutorial runs.
void greetOnce(GameScene& scene)
{
    scene.game.events.addTaskListener(scene, PlotEvent::EnterCity, [&game = scene.game](const TaskEvent&) {
        // A reference, so that the 0 written below reaches the player's data and the next
        // EnterCity doesn't greet him again.
        int& isFirst = game.user.actorInfo.isFirstLogin;
        // While the tutorial holds the greeting back the flag stays set, and a later EnterCity can
        // still show it.
        if (isFirst != 0 && (game.device.config.SKIP_GUIDE || game.get<TaskMgr>().isGuideTaskOver())) {
            isFirst = 0;
            game.device.local.set(firstEnterCamelot, 1);
            game.scenes.openSeq(greetingView);
            game.events.dispatchEvent({VipMgr::dayGreeted});
        }
    });
}

}

// Call it before the window can raise the level: `before` is taken at once, and levels reached
// earlier aren't celebrated.
void celebrateVipAfter(Game& game, Node& window)
{
    VipMgr& vips = game.get<VipMgr>();
    window.life().bind(vips, [&game, &vips, before = game.user.actorInfo.user_info.vip_lv.get()](Node::Life life) {
        if (life != Node::Life::exit)
            return;
        // The window may be leaving with its whole scene.
        game.timers.performWithDelay(
            vips,
            [&game, before] {
                // Read only now, after the exit: from 3 to 5 it opens popups for 4 and 5, in that
                // order. The cap keeps the popups within the levels of the tables, and without a
                // rise the loop doesn't run.
                const int last = std::min<int>(game.user.actorInfo.user_info.vip_lv, getMaxVipLv(game.device.tables));
                for (int level = before + 1; level <= last; ++level)
                    game.scenes.openSeq(levelUpView, level);
            },
            0);
    });
}

void registerVipNews(Features& features)
{
    features.view<VipLvupView>(levelUpView);
    features.view<VipLoginRewardView>(greetingView);
    features.inEveryScene.push_back(greetOnce);
}

}
