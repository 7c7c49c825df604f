/*
 * Describes each kind of festival task as an Activity, which the general activity pages can show
 * without knowing the festival. The table `taskWays` holds what is fixed for a kind: its picture,
 * where its button leads and an optional text. themeTask() joins this with functions that read
 * ThemeActivityMgr whenever they are called, so steps, clock and texts follow the current state
 * and nothing is stored here. registerThemeTasks() hands over all kinds, including the common
 * goal, which has no page of its own.
 */
#include "activity/view/steps_page.h"
#include "festival/view/pages.h"
#include "seven_day/model/seven_day_mgr.h"

namespace vq
{

namespace
{

// Where the tasks of a kind lead.
struct TaskWay {
    // This must be the entry's position in the table plus one, because themeTask() finds the entry
    // by position.
    int kind;
    const char *picture, *route;
    const char* says = nullptr; // "Topped up so far: 300", where a bar would only show how much of a step that is
};
// The order counts and there may be no gap: kind 7 is read from index 6, and `collection` has to
// be the eighth. If the table were shorter than `lastThemeKind`, the rest would be filled with
// kind 0 and registered too.
constexpr TaskWay taskWays[lastThemeKind] = {
    {1, "go_guild", "guild"},
    {2, "go_campaign", "dungeon_entry"},
    {3, "go_arena", "arena_npc"},
    {4, "go_island", "res_island"},
    {5, "go_expedition", "expedition"},
    {6, "go_guild", "guild"},
    {7, "go_gift", "cumulative_payment", "theme_topped_up"},
    {collection, "go_theme", ""},
    {9, "go_gift", "", "theme_spent"},
    {10, "go_guild", "guild"},
    {11, "go_dungeon", "dnf_npc"},
    {12, "go_expedition", "ancient_expedition"},
    {13, "go_mount", "mount"},
};

// When the festival is over they stay, for whoever still has them before him.
std::vector<ActivityStep> stepsOf(Game& game, int kind)
{
    const ThemeActivityMgr& themes = game.get<ThemeActivityMgr>();
    // There are no steps when the feature is switched off or the festival has no times for this
    // kind.
    if (!game.device.config.OPEN_THEME_ACTIVITY || !themes.festival.task_time_arr.contains(kind))
        return {};
    std::vector<ActivityStep> steps;
    for (const ThemeStep& it : themes.theme().steps(kind)) {
        // Steps are counted from 1 in the order of the theme's table, and getReward() is asked
        // with the same number.
        const int index = int(steps.size()) + 1;
        const Claimable state = themeStep(game.books, {kind, index});
        const bool isLate = !themes.festival.timesOf(kind).runs(game.books.now());
        // Progress stops at the goal, so 130 of 100 shows as 100. The order of the states matters:
        // a finished step stays ready even when the time has run out, and only an unfinished one
        // becomes ended.
        steps.push_back({.index = index,
                         .target = it.condition,
                         .reached = std::min(state.progress, state.goal),
                         .rewards = it.reward,
                         .state = state.taken     ? StepState::taken
                                  : state.ready() ? StepState::ready
                                  : isLate        ? StepState::ended
                                                  : StepState::locked});
    }
    return steps;
}

std::optional<Activity::Clock> timeOf(Game& game, int kind)
{
    const ThemeClock clock = clockOf(game.get<ThemeActivityMgr>().festival.timesOf(kind), game.serverTime.now());
    // The text is formed later, when `clock` is gone, so the function takes its own copy of the
    // pointer `says`.
    return Activity::Clock{
        clock.until, [says = clock.says](double left) { return fmt::format("{} {}", tr(says), getAtvTimerStr(left)); }};
}

std::function<std::string(Game&)> diamondsOf(const TaskWay& way)
{
    if (!way.says)
        return {};
    // The reference is kept for as long as the activity lives. It must therefore lead into the
    // constant table, as it does from themeTask(), and not to a local TaskWay.
    return
        [&way](Game& game) { return tr(way.says, game.get<ThemeActivityMgr>().festival.state.task.get(way.kind).num); };
}

}

std::string taskPage(int kind)
{
    return kind == collection ? collectionPage : fmt::format("app.View.ThemeActivity.ThemeTask{}", kind);
}

Activity themeTask(int kind)
{
    // Only kinds from 1 to `lastThemeKind` are valid; nothing checks this here.
    const TaskWay& way = taskWays[kind - 1];
    return {.page = kind == collection ? "" : taskPage(kind),
            .picture = way.picture,
            .name = fmt::format("theme_task_{}", kind),
            .about = fmt::format("theme_about_{}", kind),
            .asks = fmt::format("theme_step_{}", kind),
            .steps = [kind](Game& game) { return stepsOf(game, kind); },
            .claim =
                [kind](Game& game, const ActivityStep& step) {
                    game.get<ThemeActivityMgr>().getReward({kind, step.index});
                },
            .watch =
                [](Game& game, RedDotWatch& watch) {
                    const ThemeActivityMgr& themes = game.get<ThemeActivityMgr>();
                    watch.on(themes.festival.state.task).on(themes.told);
                },
            .dot = {RedDot::THEME_ACTIVITY, fmt::format("theme_task_{}", kind)},
            .unlock = "THEME_ACTIVITY",
            .ends = [kind](Game& game) -> std::optional<double> {
                // The activity ends at the time when the rewards do, which can be later than the
                // end of the tasks themselves.
                return double(game.get<ThemeActivityMgr>().festival.timesOf(kind).reward_time);
            },
            .wordsOf = [](Game& game, const std::string& key) { return game.get<ThemeActivityMgr>().wordsOf(key); },
            .standing = diamondsOf(way),
            .clock = [kind](Game& game) { return timeOf(game, kind); },
            .go = way.route,
            .inOrder = true};
}

void registerThemeTasks(Features& features)
{
    for (const TaskWay& way : taskWays)
        registerActivity(features, themeTask(way.kind));
}

}
