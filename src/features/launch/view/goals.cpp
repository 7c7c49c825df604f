/*
 * Turns launches into Activity rows made of callbacks and registers them with the features.
 * launchRow builds the part shared by goals, races and top-ups, and the register functions add
 * texts, links and a dress function where a row needs one; the opening days fill a row of their
 * own from ServerStartMgr. The callbacks keep a key and not a Launch, and look the launch up
 * through launchOf at each call, so they follow what the manager holds at that moment. stepsOf
 * settles the states a row offers, while placeBefore reads the manager's steps directly, as it
 * needs just index and target.
 */
#include "activity/view/steps_page.h"
#include "campaign/rules/stages.h"
#include "city/model/city_mgr.h"
#include "core/time_text.h"
#include "launch/model/launch_mgr.h"
#include "launch/view/pages.h"
#include "seven_day/model/seven_day_mgr.h"
#include "tower/rules/floors.h"
#include "ui/named.h"

// The activities of a young world as rows: its goals for everybody, its races, and its opening days.

namespace vq
{

namespace
{

// The launch is returned by value, so stepsOf can alter states without touching the manager's own.
// For the same reason a result that is kept doesn't follow later news.
Launch launchOf(Game& game, const std::string& key)
{
    return game.get<NewServerActivityMgr>().launches.get(key);
}

// Whether he can still do something for it.
bool counts(Game& game, const Launch& launch)
{
    // A launch without this moment is read as 0 and therefore as over. The comparison is strict:
    // with counts at 1000 it holds at 999 and no longer at 1000.
    return launch.counts.value_or(0) > game.serverTime.now();
}

// First the time in which he can still do something for it, then that in which he can collect.
std::optional<Activity::Clock> clockOfLaunch(Game& game, const std::string& key, bool isDecided)
{
    // With counts at 1000 and ends at 1200, a call at 900 gives a clock to 1000, and a call at
    // 1000 gives one to 1200. isDecided changes nothing but the words of the first phase. If
    // counts is past or unset and ends is unset too, there is no clock.
    const Launch launch = launchOf(game, key);
    // The inner function lives on in the Clock, so it copies the pointer; the words passed below
    // are literals, which last as long as the program. The text is made anew from the seconds left
    // at each call.
    const auto clock = [](double until, const char* words) {
        return Activity::Clock{until, [words](double left) { return tr(words, getAtvTimerStr(left)); }};
    };
    // Reading *launch.counts depends on this test: an unset value is taken as 0, which is not
    // later than the server's time.
    if (counts(game, launch))
        return clock(*launch.counts, isDecided ? "race_decided" : "activity_ends");
    if (launch.ends)
        return clock(*launch.ends, "activity_tips1");
    return {};
}

// Once nothing counts any more, what he hasn't reached is over. Places are only decided then.
std::vector<ActivityStep> stepsOf(Game& game, const std::string& key, bool isDecided)
{
    const Launch launch = launchOf(game, key);
    std::vector<ActivityStep> steps = launch.steps;
    // Ready and taken steps keep their state, so what was earned can still be told from what was
    // missed. Without a counts moment nothing changes, because no deadline is known to have
    // passed. Places must stay locked here, since dressGoal uses that state to choose the control
    // of an undecided place.
    if (launch.counts && !counts(game, launch) && !isDecided)
        for (ActivityStep& step : steps)
            if (step.state == StepState::locked)
                step.state = StepState::ended;
    return steps;
}

// What all of them have in common.
Activity launchRow(const std::string& key, bool isDecided)
{
    // The callbacks outlive this call, so they capture key and isDecided by value. The same
    // isDecided has to reach stepsOf and clockOfLaunch, or the words of the clock would not fit
    // the states of the steps.
    return {.steps = [key, isDecided](Game& game) { return stepsOf(game, key, isDecided); },
            .claim =
                [key](Game& game, const ActivityStep& step) {
                    game.get<NewServerActivityMgr>().getReward({key, step.index});
                },
            .watch = [](Game& game, RedDotWatch& watch) { watch.on(game.get<NewServerActivityMgr>().launches); },
            .refresh = [](Game& game) { game.get<NewServerActivityMgr>().updateData(); },
            .ends = [key](Game& game) { return launchOf(game, key).ends; },
            .clock = [key, isDecided](Game& game) { return clockOfLaunch(game, key, isDecided); }};
}

// ---- Places in a ranking

// A prize is for one place, or for all places after those of the prize before it.
void dressAsPlace(ClaimableRow& row, std::int64_t before, std::int64_t place)
{
    constexpr std::int64_t medals = 3;
    // A prize for place 10 after one for place 3 covers 4 to 10: 3 + 1 < 10, so the title names
    // both ends and the badge reads "4-10". With before 0 and place 1, 1 < 1 fails, so the title
    // names one place and the row gets the picture result_medal_1.
    row.title = before + 1 < place ? tr("launch_places", before + 1, place) : tr("launch_place", place);
    if (place <= medals)
        row.picture = fmt::format("result_medal_{}", place);
    else
        row.badge = fmt::format("{}-{}", before + 1, place);
}

// The neighbour is found by its index and not by its position, so the order of the steps doesn't
// matter. The first prize finds none and gets 0, which makes its range begin at place 1.
std::int64_t placeBefore(const std::vector<ActivityStep>& steps, int index)
{
    const auto before = std::ranges::find(steps, index - 1, &ActivityStep::index);
    return before == steps.end() ? 0 : before->target;
}

// ---- Goals

// The activities whose steps ask for a place and for a stage, not for a number.
constexpr std::string_view ofPlaces = "dungeon_rank", ofStages = "barrier_challenge";

// The key does more than find the launch: registerGoals also builds the page, the name, the texts
// and the red dot from it. An empty route means that standingIn adds no link, and way is then not
// read.
struct Goal {
    const char *key, *picture;
    const char* standing; // how far he has come
    const char* route = "";
    const char* way = ""; // and the words that lead there
    std::vector<std::string> rules;
};

// The array must keep its static lifetime, because the standing callbacks hold references to its
// elements.
const std::array goals{
    Goal{"lord_lv", "go_level", "activity_rankOfLord", "", "", {"lord_lv_tips1", "lord_lv_tips2", "lord_lv_tips3"}},
    Goal{"B1_lv", "go_city", "activity_castleClass", "", "", {"B1_lv_tips1", "B1_lv_tips2"}},
    Goal{"barrier_challenge",
         "go_campaign",
         "activity_currentChapter",
         "",
         "",
         {"barrier_challenge_tips1", "barrier_challenge_tips2"}},
    Goal{"isres_medal",
         "go_island",
         "activity_medalCount",
         "island_entry",
         "word_OT",
         {"isres_medal_tips1", "isres_medal_tips2"}},
    Goal{"dungeon_rank",
         "go_dungeon",
         "activity_currentRanking",
         "dungeon_ranking",
         "word_viewRanking",
         {"dungeon_rank_tips1", "dungeon_rank_tips2", "dungeon_rank_tips3"}},
};

// For this goal launch.now holds a stage's key, not a number. An unknown or empty one gives an
// empty text, which standingText then shows as "0".
std::string chapterText(Game& game, const Launch& launch)
{
    const StageRow* stage = findStage(game.device.tables, launch.now);
    return stage
               ? tr("launch_chapter", stage->chapter_index, tr(fmt::format("chapter_name_CP{}", stage->chapter_index)))
               : std::string();
}

// The first date is the server's current day, so the span shrinks as the launch goes on. Without
// an end there is no span, and the standing text stays on one line.
std::string periodOf(Game& game, const Launch& launch)
{
    if (!launch.ends)
        return {};
    const auto date = [](double moment) { return getTimeString(moment, TimeForm::date, "."); };
    return fmt::format("<br/><a size=16>{}-{}{}</a>", date(game.serverTime.now()), date(*launch.ends),
                       launch.isHongKongTime ? " (HK Time)" : "");
}

// "Your level: 46"
std::string standingText(const char* caption, const std::string& now)
{
    return named(caption, now.empty() ? "0" : now);
}

// ofPlaces and ofStages are string views, so == compares characters and not pointers. A player
// without a place gets a text of its own, since standingText would turn the empty value into place
// "0".
std::string standingIn(Game& game, const Goal& goal)
{
    const Launch launch = launchOf(game, goal.key);
    std::string text = goal.key == ofPlaces && launch.now.empty()
                           ? tr("word_nRanking")
                           : standingText(goal.standing, goal.key == ofStages ? chapterText(game, launch) : launch.now);
    if (*goal.route)
        text += fmt::format("  <a color=darkgreen link={}>[{}]</a>", goal.route, tr(goal.way));
    return text + periodOf(game, launch);
}

// Fills what differs from row to row. A place that is still locked shows a claim control without
// words while the launch counts and an ended one afterwards, because stepsOf leaves its state
// alone.
void dressGoal(Game& game, const std::string& key, const ActivityStep& step, ClaimableRow& row)
{
    const Launch launch = launchOf(game, key);
    if (key == ofPlaces) {
        // If the step before has target 3 and this one 10, the row stands for places 4 to 10.
        dressAsPlace(row, placeBefore(launch.steps, step.index), step.target);
        if (step.state == StepState::locked) // until it is decided there is nothing to do but wait
            row.control = counts(game, launch) ? ClaimControl::claim : ClaimControl::ended, row.words = "";
    } else if (key == ofStages) {
        // The step's index leads to a stage key in conditions, and that key to the stage. If
        // either lookup fails, this function sets no title, note or badge.
        const auto condition = launch.conditions.find(step.index);
        if (const StageRow* stage =
                condition == launch.conditions.end() ? nullptr : findStage(game.device.tables, condition->second)) {
            row.title = tr("launch_ask_barrier_challenge", tr(stage->name()));
            row.note = tr(namesOf(stage->mode()).title);
            // Chapter 3, section 5 gives "3-5".
            row.badge = fmt::format("{}-{}", stage->chapter_index, stage->section);
        }
    } else {
        row.badge = std::to_string(step.target);
    }
}

// ---- Races

struct Race {
    const char *key, *picture, *route;
    const char* dot;
    // Tells launchRow that places are decided at the deadline, and gives the race a standing line.
    // dressRace asks LaunchGroup::isRanking() instead, so this table and that one have to agree on
    // which race is a ranking.
    bool isRanking = false;
};
constexpr std::array races{
    Race{"2", "go_level", "dungeon_entry", "open_server_1"}, Race{"3", "go_city", "castle_upgrade", "open_server_2"},
    Race{"5", "go_dungeon", "dnf_npc", "open_server_3"}, Race{"6", "go_rank", "dnf_npc", "open_server_4", true}};

void dressRace(Game& game, const std::string& key, const ActivityStep& step, ClaimableRow& row)
{
    const LaunchGroup& race = game.books.table<LaunchGroup>().at(key);
    // Steps are numbered from 1 and the list from 0, so step 1 reads entry 0. An index of 0 would
    // wrap round to a huge position.
    const LaunchTier& tier = race.list.at(std::size_t(step.index - 1));
    row.first = tier.reward_sort;
    // This must come before the stock is handled, because that text is put in front of the note
    // set here. With 12 left of 50, the note names the 12 and the 50 first and the reward's value
    // after the dot.
    row.note = tr("news_activity_tips5", tier.reward_value);
    if (step.left)
        row.note = tr("news_activity_tips2", *step.left, tier.num_limit) + " · " + row.note;
    if (!counts(game, launchOf(game, key)) && step.state == StepState::ended)
        row.words = ""; // also what was sold out before
    // The ranking is tested first, so it gets places whatever its picture is. The picture compared
    // below belongs to the LaunchGroup, not to the Race entry with its "go_" names.
    if (race.isRanking()) {
        dressAsPlace(row, placeBefore(launchOf(game, key).steps, step.index), step.target);
    } else if (race.picture == "dungeon_challenge") {
        // The target is a floor's number: 12 becomes the key "DG12", whose name goes into the
        // title, while the badge keeps the bare 12.
        row.title = tr("launch_ask_5", tr(towerName(fmt::format("DG{}", step.target))));
        row.badge = std::to_string(step.target);
    } else {
        row.badge = std::to_string(step.target);
    }
}

}

std::string goalPage(const std::string& launch)
{
    return "app.newServerActivity.view." + launch;
}

// Race "5" gives a name ending in "race5". Rows must take their page from here, as registerRaces
// does, so that they match whoever asks for it by key.
std::string racePage(const std::string& launch)
{
    return "app.openServerActivity.view.race" + launch;
}

// Texts are found by key: "lord_lv" needs launch_about_lord_lv and launch_ask_lord_lv, so a new
// entry in goals needs both texts as well.
void registerGoals(Features& features)
{
    for (const Goal& goal : goals) {
        const std::string key = goal.key;
        Activity row = launchRow(key, key == ofPlaces);
        row.page = goalPage(key);
        row.picture = goal.picture;
        row.name = key;
        row.about = "launch_about_" + key;
        row.asks = "launch_ask_" + key;
        row.dot = {RedDot::REWARD_NEWSERVER, key};
        // goal is a reference into the static array, not a copy made by the loop, so it is still
        // there when the callback runs later.
        row.standing = [&goal](Game& game) { return standingIn(game, goal); };
        row.rules = goal.rules;
        row.inOrder = true;
        row.dress = [key](Game& game, const ActivityStep& step, ClaimableRow& it) { dressGoal(game, key, step, it); };
        registerActivity(features, std::move(row));
    }

    // The top-ups stand apart from the table because their standing puts a picture after the
    // amount, and they have a red dot and a button of their own. They set no dress function.
    const std::string key = "D_payment";
    Activity topUps = launchRow(key, false);
    topUps.page = goalPage(key);
    topUps.picture = "go_payment";
    topUps.name = key;
    topUps.about = "launch_about_D_payment";
    topUps.asks = "launch_ask_D_payment";
    topUps.dot = {RedDot::REWARD_COM, "reward_com_fourteen_payment"};
    topUps.standing = [key](Game& game) {
        const Launch launch = launchOf(game, key);
        return standingText("activity_cumulativeValue", launch.now) + " <a img=D_20_20></a>" + periodOf(game, launch);
    };
    topUps.rules = {"D_payment_tips1", "D_payment_tips2", "D_payment_tips3"};
    topUps.go = "payDiamond";
    topUps.goWords = "word_PAYMENT";
    registerActivity(features, std::move(topUps));
}

void registerRaces(Features& features)
{
    for (const Race& race : races) {
        const std::string key = race.key;
        Activity row = launchRow(key, race.isRanking);
        row.page = racePage(key);
        row.picture = race.picture;
        row.name = "news_activity_type_" + key;
        row.about = "launch_about_" + key;
        row.asks = "launch_ask_" + key;
        row.dot = {RedDot::REWARD_ACTIVITIES, race.dot};
        row.rules = {"news_activity_rule_2"};
        row.go = race.route;
        row.dress = [key](Game& game, const ActivityStep& step, ClaimableRow& it) { dressRace(game, key, step, it); };
        // The other races have no standing line. This one shows fixed words with a link to the
        // ranking and doesn't read the launch.
        if (race.isRanking)
            row.standing = [](Game&) {
                return fmt::format("{} <a color=darkgreen link=dungeon_ranking>[{}]</a>",
                                   named("island_myRank", tr("rankingList_tips2")), tr("function_desc_ISRANKING"));
            };
        registerActivity(features, std::move(row));
    }
    features.target("view_castle_upgrade", [](Game& game, const Value&) {
        game.get<CityMgr>().openView("view.BuildLvUpCommonView", castleSlot);
    });
}

// launchRow isn't used here, because the days come from ServerStartMgr with their own claim, news
// and clock. No ends is set either.
void registerOpeningDays(Features& features)
{
    registerActivity(
        features,
        {.page = "app.serverStartActivity.view.ServerStartView",
         .picture = "go_theme",
         .name = "NewserverEvent_2",
         .about = "NewserverEvent_6",
         .asks = "NewserverEvent_4",
         .steps =
             [](Game& game) {
                 // The manager keeps the days under an index; the row wants a plain list, so the
                 // index is dropped and the order of the container is kept.
                 std::vector<ActivityStep> steps;
                 for (const auto& [index, day] : game.get<ServerStartMgr>().days)
                     steps.push_back(day);
                 return steps;
             },
         .claim = [](Game& game, const ActivityStep& step) { game.get<ServerStartMgr>().getReward({step.index}); },
         .watch = [](Game& game, RedDotWatch& watch) { watch.on(game.get<ServerStartMgr>().days); },
         .dot = {RedDot::REWARD_ACTIVITIES, "activities_rwd_server_start"},
         .refresh = [](Game& game) { game.get<ServerStartMgr>().getUserData(); },
         .standing = [](Game& game) { return tr("NewserverEvent_3", game.get<ServerStartMgr>().today()); },
         // The server's clock: a day's reward is there until its midnight.
         .clock = [](Game& game) -> std::optional<Activity::Clock> {
             const double until = game.get<ServerStartMgr>().dayEnds;
             // The clock hands over the seconds left, but the text shows the present. With 3600
             // left, until - left is the current moment, which gives the date, and 86400 - 3600 =
             // 82800 seconds since midnight give 23:00.
             const auto says = [until](double left) {
                 return tr("server_time", getTimeString(until - left, TimeForm::date, "-"),
                           getTimeString(secondsADay - left));
             };
             return Activity::Clock{until, says};
         },
         .dress =
             [](Game&, const ActivityStep& step, ClaimableRow& row) {
                 row.badge = std::to_string(step.target);
                 // Both assignments belong to the if, joined by the comma. A day still to come
                 // keeps a claim control without words; a missed one says that it has expired.
                 if (step.state == StepState::locked)
                     row.control = ClaimControl::claim, row.words = "";
                 else if (step.state == StepState::ended)
                     row.words = "word_Expired";
             },
         .inOrder = true});
}

}
