/*
 * Checks what happens to windows that are open while the server's day changes. The first suite
 * uses up some of a day's offers, keeps windows open over midnight, and compares their words with
 * those of the same windows opened afresh. The second leaves a question about a purchase open, and
 * expects it to go away at midnight without a charge. Both build on Night, which holds the visit,
 * opens windows and counts the time to midnight; the tables of guests and buyers supply the cases.
 */
#include "arena/model/arena_mgr.h"
#include "core/days.h"
#include "game/views.h"
#include "guild/model/boss_mgr.h"
#include "guild/model/treasure_mgr.h"
#include "island/model/challenge_mgr.h"
#include "scene/text/label.h"
#include "scene/text/rich_text.h"
#include "surprise/model/box_mgr.h"
#include "tour/visit.h"
#include "tower/model/tower_mgr.h"
#include "ui/widgets/button.h"
#include "vip/model/vip_mgr.h"

#include <gtest/gtest.h>

#include <regex>
#include <set>

namespace vq
{

namespace
{

// The way into a window. What has a dot in its name is a view, everything else a route.
struct Way {
    std::string name;
    Value params = Value::object();
};

// Somebody who has windows open that sell or give.
struct Guest {
    // The saved account with which the visit begins. Each row of the table gets a visit of its
    // own.
    const char* account;
    std::vector<Way> windows;
    void (*uses)(Visit& visit) = [](Visit&) {}; // some of what the day has for him
};

// The test framework prints a case in this way. Only the first window is named, so a guest needs
// at least one.
std::ostream& operator<<(std::ostream& out, const Guest& guest)
{
    return out << guest.account << " at " << guest.windows.front().name << guest.windows.front().params.dump();
}

using Words = std::multiset<std::string>;

// All that a player reads there, and what he can press, without the time that runs on.
void read(const Node& node, Words& all)
{
    // Turns "2 h 15 min left" into "T left" and "1:05:09" into "T". Without this, two readings
    // taken a few seconds apart would differ. All other numbers stay and are compared.
    static const std::regex clock("([0-9]+ h )?[0-9]+ min|[0-9]+:[0-9][0-9](:[0-9][0-9])?");
    if (const auto* label = dynamic_cast<const Label*>(&node))
        all.insert(std::regex_replace(label->text(), clock, "T"));
    else if (const auto* rich = dynamic_cast<const RichText*>(&node))
        all.insert(std::regex_replace(rich->text(), clock, "T"));
    else if (const auto* button = dynamic_cast<const QEButton*>(&node))
        all.insert(button->getIsEnabled() ? "a button" : "a grey button");
    // What lies inside a hidden child isn't read either, since the player can't see it.
    for (const auto& child : node.children())
        if (child->visible())
            read(*child, all);
}

// Repeated words count: two of "a" and one "b" without a single "a" leave "a | b". The difference
// needs sorted input, which a multiset gives by itself.
std::string without(const Words& some, const Words& others)
{
    std::vector<std::string> left;
    std::ranges::set_difference(some, others, std::back_inserter(left));
    return fmt::format("{}", fmt::join(left, " | "));
}

// A visit that lasts into the next day.
struct Night {
    explicit Night(const char* account) : visit(account) {}

    void open(const Way& way)
    {
        if (way.name.find('.') != std::string::npos)
            visit.open(way.name, way.params);
        else
            visit.game().routes.goTo(way.name, way.params);
        // Gives the answers of the server time to come in before anything is read or the next
        // window is opened.
        visit.wait(1.5);
    }
    // Reckoned from the server's clock at each call, so it must be asked anew after every wait.
    // Once midnight has passed it means the next one.
    double untilMidnight()
    {
        const double now = visit.game().serverTime.now();
        return double(nextDayStart(now)) - now;
    }

    Visit visit;
};

struct Midnight : testing::TestWithParam<Guest>, Night {
    Midnight() : Night(GetParam().account) {}

    // By the paths of the windows, those behind others too. News of a raid is left out, since it can come at any time.
    std::map<std::string, Words> words()
    {
        std::map<std::string, Words> all;
        // Views that share a path are read into one entry. Those covered by others are included,
        // since they too must have followed the new day.
        for (const BaseView* view : visit.views().all())
            read(*view, all[view->path()]);
        all.erase("app.city.view.AttacedTipView");
        return all;
    }
};

// A window that is open at midnight shows afterwards what one does that is opened then.
TEST_P(Midnight, bringsTheNewDayIntoOpenWindows)
{
    // Everything before midnight has to fit into this. Four windows take 4 * 1.5 = 6, and the wait
    // before them 1 more, which leaves about half.
    constexpr double beforeIt = 14;
    visit.pass(untilMidnight() - beforeIt);
    // Comes before the windows are opened, so that they show a day partly used up. Otherwise a
    // window that never renews itself could pass unnoticed.
    GetParam().uses(visit);
    visit.wait(1);
    visit.tidy();
    for (const Way& way : GetParam().windows)
        open(way);
    visit.wait(untilMidnight() + 3);
    // Must be read before the loop below opens the same windows again.
    const auto stayed = words();
    visit.checkBooks();
    for (const Way& way : GetParam().windows) {
        SCOPED_TRACE(way.name);
        visit.tidy();
        open(way);
        const auto fresh = words();
        // With no words at all the loop below would check nothing and the test would pass.
        EXPECT_FALSE(fresh.empty());
        for (const auto& [path, now] : fresh) {
            ASSERT_TRUE(stayed.contains(path)) << path;
            // No word can be left over on both sides, so the two agree when both are empty.
            // Otherwise the failure shows the outdated words on the left and the new ones on the
            // right.
            EXPECT_EQ(without(stayed.at(path), now), without(now, stayed.at(path))) << path;
        }
    }
}

Way store(int tab)
{
    return {"Shop", {{"tab_index", tab}}};
}

Way activity(const char* tab)
{
    return {"activity_gather", {{"tabIndex", tab}}};
}

// The dot in the name makes Night open it as a view and not as a route.
Way festival(int tab)
{
    return {"app.View.ThemeActivity.ThemeActivityView", {{"tab", tab}}};
}

// The windows of one row are open at the same time. An account that comes up in several rows
// starts afresh in each, so different tabs of one window can be tried apart from each other.
const Guest guests[] = {
    {"shopper", {store(1), activity("LODIN"), {"total_login"}}},
    {"shopper", {store(2), activity("TASK_DAILY"), {"cumulative_payment"}}},
    {"shopper", {store(3), activity("POWERGIVING")}},
    {"shopper", {store(4), activity("IATASK")}},
    {"coinCollector", {{"dungeon_shop"}}},
    {"climber", {{"challenge_dungeon"}}},
    {"gladiator", {{"arena_shop"}, {"cross_arena_shop"}}},
    {"traveller", {{"expedition"}, {"expedition_shop"}}},
    {"islandVeteran", {{"26"}, {"city_medal_reward"}}},
    {"guildLife",
     {{"guild_technology"}, {"guild_shop"}, {"guildBoss"}, {"guild_daily"}},
     [](Visit& visit) {
         visit.get<GuildTreasureMgr>().lottery();
         visit.get<GuildBossMgr>().addSummonBoss();
     }},
    {"guildGifts", {{"guild_gifts"}, {"city_guild_help"}}},
    {"warLeader", {{"guild_war_shop"}}},
    {"boxFinder",
     {{"app.View.dungeon.MysteryboxHelpView"}},
     [](Visit& visit) { visit.get<MisteryBoxMgr>().buyHelpNum(); }},
    {"vipPatron",
     {{"vip_gifts"}, {"app.vip.view.VipLotteryView"}},
     [](Visit& visit) { visit.get<VipMgr>().getVipLotteryItem(); }},
    {"vipPatron", {activity("PAYMENT_RANKING")}},
    {"pioneer", {{"newActivity"}, activity("MONTH_CARD")}},
    {"day3", {{"sevenDayTask", {{"tabIndex", 1}}}, {"newlogin"}}},
    {"fairgoer", {festival(0)}},
    {"fairgoer", {festival(3)}},
    {"fairgoer_week2", {festival(1)}},
    {"regular", {{"summon"}}},
    {"manufacturer", {{"city_diamonds"}}},
    {"fairyFriend", {{"city_fairies"}}},
    {"lord60", {{"world_boss"}, {"activities"}}},
};
INSTANTIATE_TEST_SUITE_P(Windows, Midnight, testing::ValuesIn(guests));

// Somebody who is asked whether to pay for what the new day brings by itself.
struct Buyer {
    const char* account;
    Way window;
    const char* button;
    // Unlike a guest's, this runs after the window is opened, because it may tap something there.
    void (*uses)(Visit& visit) = [](Visit&) {};
};

std::ostream& operator<<(std::ostream& out, const Buyer& buyer)
{
    return out << buyer.account << " at " << buyer.window.name << buyer.window.params.dump();
}

struct MidnightQuestion : testing::TestWithParam<Buyer>, Night {
    MidnightQuestion() : Night(GetParam().account) {}
};

TEST_P(MidnightQuestion, endsWithWhatItAsksAbout)
{
    visit.pass(untilMidnight() - 14);
    visit.tidy();
    open(GetParam().window);
    GetParam().uses(visit);
    visit.wait(1);
    // Counted after the preparation, so that whatever that has cost doesn't matter.
    const std::int64_t diamonds = visit.game().user.getItem("D");
    visit.tap(GetParam().button);
    // Nothing below means anything unless the question has really come up.
    ASSERT_TRUE(visit.find("btn_msgbox_confirm"));
    // Just before midnight the question must still stand. This shows that it is the new day that
    // ends it, and not some shorter limit.
    visit.wait(untilMidnight() - 1);
    EXPECT_TRUE(visit.find("btn_msgbox_confirm"));
    visit.waitFor(
        "the end of the question", [&] { return !visit.find("btn_msgbox_confirm"); }, 10);
    EXPECT_TRUE(visit.findText("sale_over"));
    // The question has to end as a refusal: nobody has confirmed, so nothing may be paid.
    EXPECT_EQ(visit.game().user.getItem("D"), diamonds);
}

// Each row names a window, the button there that brings up the question, and at times a step to be
// taken first, such as entering a tower or buying once.
const Buyer buyers[] = {
    {"shopper", activity("IATASK"), "redraw"},
    {"climber",
     {"challenge_dungeon"},
     "buy",
     [](Visit& visit) {
         visit.tap("DG7/enter");
         visit.get<ChallengeDungeonMgr>().buyTimes();
     }},
    {"climber", {"challenge_dungeon"}, "cards/5/reset"},
    {"gladiator", {"ARENA"}, "more", [](Visit& visit) { visit.get<ArenaMgr>().BuyTimes(); }},
    {"islandVeteran",
     {WorldChallengeMgr::mainView},
     "more_tries",
     [](Visit& visit) { visit.get<WorldChallengeMgr>().buyTry(); }},
    {"boxFinder",
     {"app.View.dungeon.MysteryboxHelpView"},
     "more",
     [](Visit& visit) { visit.get<MisteryBoxMgr>().buyHelpNum(); }},
};
INSTANTIATE_TEST_SUITE_P(Questions, MidnightQuestion, testing::ValuesIn(buyers));
}

}
