/*
 * Shows the festival as a window of tabs, together with its topic page and the clock that tells
 * which phase it is in. The window chooses its tabs once, from the festival's times and the
 * theme's row, and afterwards only asks again which of them to show. It reads everything from
 * ThemeActivityMgr, whose shops it hands to the shop page. The registration at the end makes the
 * manager, the windows and the way into them known to the program.
 */
#include "festival/view/festival.h"

#include "festival/view/pages.h"
#include "seven_day/model/seven_day_mgr.h"
#include "shop/view/shop.h"
#include "ui/widgets/countdown.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

// All that the festival has to offer at the moment, a tab each.
class ThemeActivityView final : public TabbedWindow
{
public:
    explicit ThemeActivityView(Game& its) : TabbedWindow(its, "launch_window"), themes_(its.get<ThemeActivityMgr>()) {}

    void build() override
    {
        const ThemeActivity& it = themes_.festival;
        const Theme& theme = themes_.theme();
        setTitleName("theme_" + it.theme_id);
        // It stays with its festival: the next one has other pages.
        it.time_arr.bind(*this, [this, id = it.theme_id](const ThemePeriod& time) {
            // The id is the copy taken when the window was built; `it.theme_id` would change along
            // with the festival and always seem to match. New times for the same theme leave the
            // window open.
            if (time.theme_id == id)
                return;
            game.prompts->showMsg("activity_alreadyEnd");
            closeView();
        });
        std::vector<WindowTab> tabs{{.text = "word_CurrentTopic", .page = topicPage}};
        // A tab appears when its part of the festival has begun. One that ends while the window is open stays, and says
        // so.
        const auto addFor = [&](std::int64_t start, std::int64_t end, WindowTab tab) {
            // Asked again at each update, so a tab that isn't due yet is already in the list, but
            // hidden. The end is only tested while building. With a start of 1000 and an end of
            // 2000, a window opened at 900 shows the tab from 1001 on, and one opened at 2000
            // doesn't have it.
            tab.shown = [this, start] { return start < game.books.now(); };
            if (game.books.now() < end)
                tabs.push_back(std::move(tab));
        };
        addFor(it.shop1.start, it.shop1.end, shopTab("mt4_panel_1", themes_.mountBox));
        if (it.task_time_arr.contains(collection))
            tabs.push_back(
                {.text = themes_.wordsOf("theme_task_8"), .page = collectionPage, .redDots = {dotOf(collection)}});
        if (!theme.rank.empty())
            addFor(it.rank_time.start_time, it.rank_time.end_time,
                   {.text = "theme_ranking", .page = themeRankPage, .redDots = {placeDot}});
        addFor(it.eggs_start, it.eggs_end, {.text = "eggs_name_1", .page = eggPage});
        if (!theme.lottery.empty())
            tabs.push_back({.text = "lottery_name_1", .page = wheelPage});
        // The common goal was added above and must not get a second tab. A kind that has times but
        // no steps in this theme gets none, as its page would be empty. The map yields the kinds
        // in rising order.
        for (const auto& [kind, time] : it.task_time_arr)
            if (kind != collection && !theme.steps(kind).empty())
                tabs.push_back({.text = themes_.wordsOf(fmt::format("theme_task_{}", kind)),
                                .page = taskPage(kind),
                                .redDots = {dotOf(kind)}});
        if (!theme.mount_store.empty())
            tabs.push_back(shopTab("mount_panel_1", themes_.mountStore));
        if (!theme.store.empty())
            tabs.push_back(shopTab("store_name_1", themes_.store));
        addFor(it.king_start, it.king_end, {.text = "kingGift_tips4", .page = kingPage});
        setTabs(std::move(tabs));
        // Without this a part that begins while the window is open would stay hidden, since time
        // alone doesn't make the tabs ask `shown` again.
        themes_.told.bindWrites(*this, [this](double) { updateTabs(); });
    }

private:
    // The key is the plain one, without `wordsOf`: kind 8 is "theme_task_8" even where the tab's
    // text has words of the theme.
    static RedDotId dotOf(int kind) { return {RedDot::THEME_ACTIVITY, fmt::format("theme_task_{}", kind)}; }
    static WindowTab shopTab(const char* text, Shop& shop)
    {
        // The page gets a pointer to the shop, which is a member of the manager and so must
        // outlive the page.
        return {.text = text, .page = shopPage, .args = ShopArgs{&shop, true}};
    }

    ThemeActivityMgr& themes_;
};

// What the festival is about, and how long it goes on.
class ThemeTopic final : public View
{
public:
    explicit ThemeTopic(Game& its) : View(its, "theme_topic") {}

    void build() override
    {
        const std::string& theme = game.get<ThemeActivityMgr>().festival.theme_id;
        picture("banner").picture("themact_pic_" + theme);
        label("name").setString("theme_" + theme);
        label("about").setString("theme_" + theme + "_about");
        // `theme` is a reference to the festival's own field, but the capture copies the string,
        // so the button keeps the rules of the theme that the page was built for.
        button("rules").onClicked([this, theme] { showRules(game, {theme + "_rule"}); });
        showTime();
    }

private:
    void showTime()
    {
        // Passes itself on as what to do when the countdown ends, and so moves from phase to
        // phase. The chain stops at the last one, which starts no countdown.
        showThemeClock(*this, game.get<ThemeActivityMgr>().festival.time_arr.get(), [this] { showTime(); });
    }
};

}

// An end belongs to the next phase: with `end_time` 1000 and `reward_time` 1500, 999 counts down
// to 1000, 1000 counts down to 1500, and 1500 has nothing left to count.
ThemeClock clockOf(const ThemeTimes& period, double now)
{
    if (now < double(period.end_time))
        return {"duel_tips5", double(period.end_time)};
    if (now < double(period.reward_time))
        return {"theme_claims", double(period.reward_time)};
    return {"activity_alreadyEnd"};
}

void showThemeClock(View& page, const ThemeTimes& period, std::function<void()> turned)
{
    const ThemeClock clock = clockOf(period, page.game.serverTime.now());
    page.label("phase").setString(clock.says);
    auto& left = page.part<QECountdown>("left");
    // Set both ways, because the same page comes through here again at each change of phase and
    // the countdown must go once nothing is left.
    left.visible(clock.until > 0);
    if (clock.until > 0)
        left.format(getAtvTimerStr).until(page.game.serverTime, clock.until, std::move(turned));
}

void registerFestival(Features& features)
{
    features.manager<ThemeActivityMgr>(true);
    features.view<ThemeActivityView>(ThemeActivityMgr::view);
    features.view<ThemeTopic>(topicPage);
    registerShopWindow(features, shopPage);
    registerThemeTasks(features);
    registerThemeGames(features);
    registerThemeGatherings(features);
    // Goes through the manager and not straight to the window, so that the newest state is asked
    // for as well.
    features.target("view_theme_activity",
                    [](Game& game, const Value&) { game.get<ThemeActivityMgr>().openThemeActivityView(); });
}

}
