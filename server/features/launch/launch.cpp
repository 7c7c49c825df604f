/*
 * Runs the activities of a world's first weeks: races for limited rewards, goals, rankings and a
 * reward for each opening day. Whatever is measured becomes one number where more is better, so
 * launchSteps can treat levels, stages and places alike. While the launch lasts, that number is
 * taken live; a job set at the lord's entry writes it into his courses at the end, and from then
 * on the written value counts. Claims stay open for a while after that. Views and claims both
 * build their steps through launchSteps, so they agree on what is ready.
 */
#include "launch/rules/actions.h"

#include "campaign/rules/campaign.h"
#include "city/rules/town.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/activities.h"
#include "server/features/city/prepared.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/invented_lords/nature.h"
#include "server/features/island/islands.h"
#include "server/features/launch/launch.h"
#include "server/features/lord/lord.h"
#include "server/features/mail.h"
#include "server/features/towers/rivals.h"
#include "server/features/vip.h"

// A young world's first weeks.

namespace vq::server
{

namespace
{

constexpr auto launchOver = "launch.over";

// ---- How far somebody has come. More is better, and a tier is reached by whoever has as much as it needs.

constexpr std::int64_t worstPlace = 1'000'000;

// Chapter 3, section 7 gives 307. goalsTold takes this apart again, so sections must stay below
// 100.
std::int64_t valueOfStage(const StageRow& stage)
{
    return stage.chapter_index * 100 + stage.section;
}

std::int64_t farthestStage(Call& call)
{
    std::int64_t farthest = 0;
    // Looks for the highest cleared stage, not the number of them. With none cleared the result is
    // 0.
    for (const auto& [id, stage] : call.tables().get<StageRow>(namesOf(DungeonType::NOR).table))
        if (boolClearStage(call, id))
            farthest = std::max(farthest, valueOfStage(stage));
    return farthest;
}

std::int64_t measureOf(Call& call, const std::string& what)
{
    if (what == "lord_lv")
        return call.mine<Lord>().lv;
    if (what == "B1_lv")
        return townOf(call).castleLv();
    // Payments before the launch began don't count.
    if (what == "D_payment")
        return call.deeds("payment", "", launchStart(call));
    if (what == "barrier_challenge")
        return farthestStage(call);
    if (what == "isres_medal")
        return medalsOf(call, call.uid());
    if (what == "dungeon_challenge")
        return towersClimbed(call)[call.uid()];
    // Any other name is taken for the tower ranking. Places are turned round so that more is
    // better: place 1 gives 999999 and place 10 gives 999990. Somebody without a place gets 0,
    // behind all the others.
    const int place = towerRankOf(call, call.uid());
    return place > 0 ? worstPlace - place : 0;
}

std::int64_t neededFor(Call& call, const LaunchGroup& group, const LaunchTier& tier)
{
    // Must be turned round as in measureOf. A tier for the first 10 needs 999990, which place 3
    // reaches with 999997.
    if (group.isRanking())
        return worstPlace - tier.number();
    // A condition that names a stage is measured like farthestStage; otherwise its plain number
    // counts.
    if (const StageRow* stage = findStage(call.tables(), tier.condition))
        return valueOfStage(*stage);
    return tier.number();
}

// ---- Races

// How many rewards players have taken, by "GROUP_TIER".
struct LaunchStock {
    // Shared by the whole world, unlike the courses, which belong to one lord.
    static constexpr auto block = "launchStock";
    std::map<std::string, int> taken;
    static void fields(auto& f) { f("taken", &LaunchStock::taken); }
};

std::string stockKey(const std::string& race, int tier)
{
    return fmt::format("{}_{}", race, tier);
}

// How far those invented lords are who care for such a race: few enough to leave something for players.
std::vector<std::int64_t> rivalsIn(Call& call, const LaunchGroup& race)
{
    constexpr double eager = 0.15;
    std::map<std::string, int> climbed;
    // Fetched for this race alone, since the others go by level.
    if (race.picture == "dungeon_challenge")
        climbed = towersClimbed(call);
    std::vector<std::int64_t> rivals;
    // The dice depend on the uid and a fixed word, not on the race, so the races share the same
    // eager lords.
    for (const std::string& uid : inventedLords())
        if (diceOf(uid, "launch").happens(eager)) {
            const int level = call.of<Lord>(uid).lv;
            // Must use the same scale as measureOf, because countStock compares both with the same
            // targets. Whoever has climbed nothing gets 0.
            rivals.push_back(race.picture == "lord_lv" ? level
                             : race.picture == "B1_lv" ? castleOf(call, level)
                                                       : climbed[uid]);
        }
    return rivals;
}

// ---- One activity

// What he does after the end doesn't count any more.
std::int64_t standingIn(Call& call, const std::string& key, const LaunchGroup& group)
{
    // After the end this relies on the launchOver job, which writes the measure.
    return call.now() < launchStart(call) + launchLasts ? measureOf(call, group.picture)
                                                        : courseOf(call, "launch " + key).measure;
}

// Of a race: how many rewards others have left of each.
void countStock(Call& call, const std::string& key, const LaunchGroup& race, std::vector<ActivityStep>& steps)
{
    const std::vector<std::int64_t> rivals = rivalsIn(call, race);
    for (ActivityStep& step : steps) {
        // An invented lord claims nothing, so reaching the target counts as having taken the
        // reward. With a limit of 20, 6 such rivals and 5 claims, 9 are left.
        const auto ahead = std::ranges::count_if(rivals, [&](std::int64_t rival) { return rival >= step.target; });
        const int gone = call.shared<LaunchStock>().taken[stockKey(key, step.index)];
        // Rivals keep growing after players have claimed, so the sum can pass the limit; then 0
        // are left.
        step.left = std::max<std::int64_t>(0, race.list[std::size_t(step.index - 1)].num_limit - ahead - gone);
    }
}

std::vector<ActivityStep> launchSteps(Call& call, const std::string& key, const LaunchGroup& group)
{
    const bool isOver = call.now() >= launchStart(call) + launchLasts;
    const std::int64_t standing = standingIn(call, key, group);

    std::vector<ActivityStep> steps;
    // Starts at the maximum so that the first tier has nothing above it. The tiers must run from
    // the best place down.
    std::int64_t better = std::numeric_limits<std::int64_t>::max(); // what the tier above a place in a ranking needs
    for (const LaunchTier& tier : group.list) {
        const std::int64_t needed = neededFor(call, group, tier);
        const int index = int(steps.size()) + 1;
        ActivityStep step = stepOf(courseOf(call, "launch " + key),
                                   {.index = index, .target = needed, .reached = standing, .rewards = tier.reward});
        // In a ranking nothing is ready before the end, and then only the best tier reached. With
        // tiers for places 1, 3 and 10, place 2 stands at 999998: it misses 999999, wins at
        // 999997, and is locked out of the tier at 999990.
        if (group.isRanking() && step.state == StepState::ready && (!isOver || standing >= better))
            step.state = StepState::locked;
        better = needed;
        steps.push_back(std::move(step));
    }
    // Rankings need no stock, as a place belongs to one lord.
    if (isRace(key) && !group.isRanking())
        countStock(call, key, group, steps);
    return steps;
}

bool isClosed(Call& call, const std::string& key, const LaunchGroup& group)
{
    // Groups can close at different times, while isLaunchOver ends the whole view.
    return call.now() >= launchStart(call) + launchClosesAfter(key, group);
}

bool isLaunchOver(Call& call)
{
    return call.now() >= launchStart(call) + launchLasts + launchClaims;
}

// ---- What a client is told

int codeOf(StepState state)
{
    return state == StepState::taken ? 2 : state == StepState::ready ? 1 : 0;
}

LaunchEntry raceTold(Call& call, const std::string& key, const LaunchGroup& race)
{
    LaunchEntry told;
    for (const ActivityStep& step : launchSteps(call, key, race)) {
        const int limit = race.list[std::size_t(step.index - 1)].num_limit;
        // Tells how many are gone, those of invented lords included. Where no stock was counted,
        // this comes to 0.
        told.list[step.index] = {.fn = codeOf(step.state), .get = limit - step.left.value_or(limit)};
    }
    told.last_time = secondsTo(call, launchStart(call) + launchLasts);
    // Here the client gets seconds left, whereas end_time in goalsTold is a moment.
    if (race.isRanking())
        told.close_time = launchStart(call) + launchClosesAfter(key, race) - call.now();
    return told;
}

LaunchEntry goalsTold(Call& call, const std::string& key, const LaunchGroup& group)
{
    LaunchEntry told{.i = group.type_sort};
    for (const ActivityStep& step : launchSteps(call, key, group)) {
        told.list[step.index] = {.fn = codeOf(step.state),
                                 .condition = group.list[std::size_t(step.index - 1)].condition,
                                 .reward = step.rewards};
        // One step that is ready marks the whole entry.
        if (told.list[step.index].fn == 1)
            told.fn = 1;
    }
    told.last_time = secondsTo(call, launchStart(call) + launchLasts);
    told.end_time = launchStart(call) + launchClosesAfter(key, group);
    told.server_time = call.now();
    const std::int64_t standing = standingIn(call, key, group);
    // 307 is told as BR3_7 and CP3. With no stage cleared, the plain 0 is told instead.
    if (key == "barrier_challenge" && standing > 0) {
        told.now = fmt::format("BR{}_{}", standing / 100, standing % 100);
        told.chapter = fmt::format("CP{}", standing / 100);
    } else if (!group.isRanking()) {
        told.now = std::to_string(standing);
    } else if (standing > 0) {
        // Turns the measure back into a place. Without a place, now stays unset.
        told.now = std::to_string(worstPlace - standing);
    }
    return told;
}

LaunchTold tellLaunch(Call& call)
{
    LaunchEntries all;
    if (!isLaunchOver(call)) {
        for (const auto& [key, group] : call.table<LaunchGroup>())
            all[key] = isRace(key) ? raceTold(call, key, group) : goalsTold(call, key, group);
        all["activation_code"] = {.i = 100};
    }
    return {std::move(all)};
}

LaunchEntries topUpsTold(Call& call)
{
    const std::string key = "D_payment";
    // Once the launch is over the entry still goes out, with no time left, instead of being
    // dropped as in tellLaunch.
    return {{key, isLaunchOver(call) ? LaunchEntry{.last_time = 0}
                                     : goalsTold(call, key, call.table<LaunchGroup>().at(key))}};
}

LaunchWon claimLaunch(Call& call, const ClaimLaunch& asked)
{
    const LaunchGroup& group = call.need(call.table<LaunchGroup>().find(asked.type));
    // Claims have their own end, later than that of the launch for groups that allow it.
    call.require(!isClosed(call, asked.type, group), "activity_alreadyEnd");
    const Items won =
        claimStep(call, courseOf(call, "launch " + asked.type), launchSteps(call, asked.type, group), asked.index);
    // Counted after the claim has gone through, for countStock takes these off what others can
    // still get.
    ++call.shared<LaunchStock>().taken[stockKey(asked.type, asked.index)];
    return {won};
}

// At the end it will be written down how far he has come.
void awaitEnd(Call& call)
{
    ActivityCourse& course = courseOf(call, "launch");
    const std::int64_t left = launchStart(call) + launchLasts - call.now();
    // Runs at each entry, but began is 0 only the first time, so the job is set once. A lord who
    // first enters after the end gets none.
    if (left > 0 && std::exchange(course.began, call.now()) == 0)
        call.later(left, launchOver);
}

// Writes to a lord who has won a reward in a ranking: he may be away, and it can be taken only for a short time.
void tellPlace(Call& call)
{
    // The measures must be written by now, because launchSteps reads them once the launch is over.
    for (const auto& [key, group] : call.table<LaunchGroup>())
        if (group.isRanking() && std::ranges::any_of(launchSteps(call, key, group), &ActivityStep::waits)) {
            const std::int64_t place = worstPlace - courseOf(call, "launch " + key).measure;
            sendLetter(call, call.uid(),
                       {.type = MSG_TYPE::ACTIVITY,
                        .subject = "launch_rank_subject",
                        .content = "launch_rank_content",
                        .words = {std::to_string(place)}});
            // One letter is enough, even if he has won in several rankings.
            return;
        }
}

// ---- The opening days

// Each reward waits for one day.
OpeningDays openingDays(Call& call)
{
    // Days count from 1. Thirty hours after the start it is day 2, and overTime is 18 hours.
    const std::int64_t today = 1 + (call.now() - launchStart(call)) / secondsADay;
    const ActivityCourse& course = courseOf(call, "server_start");
    OpeningDays told{.overTime = launchStart(call) + today * secondsADay - call.now()};
    // Taken is asked first, so a claimed day stays taken when it has passed.
    for (const auto& [key, row] : call.table<OpeningDay>())
        told.list[std::stoi(key)] = course.taken.contains(std::stoi(key)) ? OpeningDays::taken
                                    : row.day > today                     ? OpeningDays::ahead
                                    : row.day == today                    ? OpeningDays::ready
                                                                          : OpeningDays::expired;
    return told;
}

LaunchWon claimOpeningDay(Call& call, const ClaimOpeningDay& asked)
{
    const auto days = openingDays(call).list;
    const auto day = days.find(asked.index);
    // An index that the table doesn't have is refused before its state is read.
    call.require(day != days.end());
    call.require(day->second != OpeningDays::taken, "claim_taken");
    call.require(day->second != OpeningDays::expired, "activity_alreadyEnd");
    call.require(day->second == OpeningDays::ready, "claim_locked");
    // This mark is what makes a second claim fail.
    courseOf(call, "server_start").taken[asked.index] = call.now();
    const Items& reward = call.table<OpeningDay>().at(std::to_string(asked.index)).reward;
    call.grant(reward);
    return {reward};
}

}

std::int64_t launchStart(Call& call)
{
    return dayStart(double(worldOpening(call)));
}

void addLaunchActivities(Actions& actions)
{
    actions.onEnter([](Call& call) {
        call.answer({{"serv_start_time", launchStart(call)}, {"fourteenpayView", writeRecord(topUpsTold(call))}});
        // Without this answer the client isn't told of any launch activity.
        if (!isLaunchOver(call))
            call.answer({{"newServerActivity", 1}});
        awaitEnd(call);
    });
    actions.on(action::viewLaunch, tellLaunch);
    actions.on(action::viewLaunchTopUps, topUpsTold);
    actions.on(action::claimLaunch, claimLaunch);
    actions.on(action::viewOpeningDays, openingDays);
    actions.on(action::claimOpeningDay, claimOpeningDay);

    // All measures are written first, then tellPlace looks for a place won. The other way round it
    // would judge by values not yet written.
    actions.job(launchOver, [](Call& call) {
        for (const auto& [key, group] : call.table<LaunchGroup>())
            courseOf(call, "launch " + key).measure = measureOf(call, group.picture);
        tellPlace(call);
    });
}

void addLaunch(Actions& actions)
{
    addLaunchActivities(actions);
    addInvitations(actions);

    // Came on the world's first day and has made the most of it.
    actions.prepared("pioneer", [](Call& call) {
        // Must come first, since the steps after it build on that lord.
        call.begin("outmatched");
        setLordLevel(call, 46);
        raiseCity(call, {.castle = 12, .producers = 2});
        enterStanding(call, call.table<TowerRow>().at("DG6"), 10);
        countTopUp(call, "2", 325);
    });
}

}
