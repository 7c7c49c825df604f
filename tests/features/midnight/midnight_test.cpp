/*
 * Opens a window shortly before midnight, lets the day change under it, and compares what it then
 * says with the same window opened anew. The comparison is made on the words and buttons found in
 * the tree of nodes, collected as a sorted bag, so neither the place nor the order on the screen
 * matters. A table of accounts and windows at the end turns this one test into one for each row. A
 * new window needs no more than a row there, with an account that can open it.
 */
#include "core/days.h"
#include "game/views.h"
#include "scene/text/label.h"
#include "scene/text/rich_text.h"
#include "tour/visit.h"
#include "ui/widgets/button.h"
#include "ui/widgets/red_dot.h"

#include <gtest/gtest.h>

#include <regex>
#include <set>

namespace vq
{

namespace
{

// A window that sells or gives, and who is there. What has a dot in its name is a view, everything else a route.
struct Window {
    const char *account, *way;
    Value params = Value::object();
};

// The test library prints the parameter through this, so a failure names the account and the
// window.
std::ostream& operator<<(std::ostream& out, const Window& window)
{
    return out << fmt::format("{} {} {}", window.account, window.way, window.params.dump());
}

using Words = std::multiset<std::string>;

// All that a player reads there, and what he can press, without the time that runs on.
void read(const Node& node, Words& all)
{
    // Replaces running times, so "Ends in 3 h 20 min" becomes "Ends in T" and "12:05:09" becomes
    // "T". The two readings are taken at different moments and would otherwise differ by the
    // seconds between them.
    static const std::regex clock("([0-9]+ h )?[0-9]+ min|[0-9]+:[0-9][0-9](:[0-9][0-9])?");
    // Leaves out everything below a hidden node as well.
    if (!node.visible())
        return;
    if (const auto* label = dynamic_cast<const Label*>(&node))
        all.insert(std::regex_replace(label->text(), clock, "T"));
    else if (const auto* rich = dynamic_cast<const RichText*>(&node))
        all.insert(std::regex_replace(rich->text(), clock, "T"));
    else if (const auto* button = dynamic_cast<const QEButton*>(&node))
        all.insert(button->getIsEnabled() ? "a button" : "a grey button");
    else if (dynamic_cast<const QERedDot*>(&node))
        all.insert("a red dot");
    // Goes on below labels and buttons too; a button itself adds just its state, and a caption
    // counts if it is a node of its own.
    for (const auto& child : node.children())
        read(*child, all);
}

// What is in the first bag and not in the second. set_difference needs sorted input, which a
// multiset gives, and it counts repeats: three buttons against two leave "a button" once.
std::string without(const Words& some, const Words& others)
{
    std::vector<std::string> left;
    std::ranges::set_difference(some, others, std::back_inserter(left));
    return fmt::format("{}", fmt::join(left, " | "));
}

struct Midnight : testing::TestWithParam<Window> {
    void open()
    {
        const auto& [account, way, params] = GetParam();
        if (std::string_view(way).find('.') != std::string_view::npos)
            visit.open(way, params);
        else
            visit.game().routes.goTo(way, params);
        visit.wait(2);
    }
    Words words()
    {
        Words all;
        for (const BaseView* view : visit.views().all())
            read(*view, all);
        return all;
    }
    // Measured from the server's clock at the moment of the call, so after midnight it means the
    // following one.
    double untilMidnight()
    {
        const double now = visit.game().serverTime.now();
        return double(nextDayStart(now)) - now;
    }

    // The parameter is already set when the fixture is made, so each test signs in with the
    // account of its own row.
    Visit visit{GetParam().account};
};

// A window that is open at midnight shows afterwards what one does that is opened then.
TEST_P(Midnight, bringsTheNewDayIntoAnOpenWindow)
{
    // Stops five seconds short. Opening takes two of them, so the window stands for about three
    // before the day changes.
    visit.pass(untilMidnight() - 5);
    visit.tidy();
    open();
    // With no window open both readings would be empty and agree, so the test must end here.
    ASSERT_FALSE(visit.views().all().empty());
    visit.wait(untilMidnight() + 3);
    const Words stayed = words();
    // Compared before the window is opened again, while the client's books are still as the change
    // of day left them.
    visit.checkBooks();
    visit.tidy();
    open();
    const Words fresh = words();
    // The two differences have no word in common, so they are equal only if both are empty.
    // Compared this way, a failure prints the words that differ and not the whole window.
    EXPECT_EQ(without(stayed, fresh), without(fresh, stayed));
}

Value inStore(int tab)
{
    return {{"tab_index", tab}};
}

// Unlike the store, these windows take the tab by name and under another key.
Value activity(const char* tab)
{
    return {{"tabIndex", tab}};
}

// What a row leaves out as parameters becomes an empty object. An entry such as "26" has no dot
// and is therefore a route.
const Window windows[] = {
    {"shopper", "Shop", inStore(1)},
    {"shopper", "Shop", inStore(2)},
    {"shopper", "Shop", inStore(3)},
    {"shopper", "Shop", inStore(4)},
    {"coinCollector", "dungeon_shop"},
    {"gladiator", "arena_shop"},
    {"gladiator", "cross_arena_shop"},
    {"traveller", "expedition_shop"},
    {"islander", "26"},
    {"guildLife", "guild_shop"},
    {"warLeader", "guild_war_shop"},
    {"boxFinder", "app.View.dungeon.MysteryboxHelpView"},
    {"vipPatron", "vip_gifts"},
    {"vipPatron", "app.vip.view.VipLotteryView"},
    {"islander", "city_medal_reward"},
    {"shopper", "loginReward"},
    {"shopper", "activity_gather", activity("POWERGIVING")},
    {"vipPatron", "activity_gather", activity("PAYMENT_RANKING")},
    {"shopper", "activity_gather", activity("TASK_DAILY")},
    {"shopper", "activity_gather", activity("IATASK")},
    {"pioneer", "activity_gather", activity("MONTH_CARD")},
    {"pioneer", "newActivity"},
    {"day3", "sevenDayTask", {{"tabIndex", 1}}},
    {"day3", "newlogin"},
    {"shopper", "total_login"},
    {"shopper", "cumulative_payment"},
    {"fairgoer", "theme_activity"},
    {"fairgoer", "app.View.ThemeActivity.ThemeActivityView", {{"tab", 3}}},
    {"fairgoer_week2", "app.View.ThemeActivity.ThemeActivityView", {{"tab", 1}}},
    {"regular", "summon"},
    {"manufacturer", "city_diamonds"},
    {"fairyFriend", "city_fairies"},
    {"guildLife", "guild_technology"},
    {"guildLife", "guildBoss"},
    {"guildLife", "guild_daily"},
    {"guildGifts", "guild_gifts"},
    {"guildLife", "city_guild_help"},
    {"gladiator", "ARENA"},
    {"gladiator", "CROSS_ARENA"},
    {"climber", "challenge_dungeon"},
    {"traveller", "expedition"},
    {"lord60", "world_boss"},
    {"lordTired", "buyItem", {{"id", "PW1"}}},
    {"lord60", "activities"},
};
INSTANTIATE_TEST_SUITE_P(Windows, Midnight, testing::ValuesIn(windows));

}

}
