/*
 * Plays the jobs, harvests and soldiers of a city through whole games and checks what the client
 * makes of the server's answers. A case enters an account with comeAs, gives orders to the
 * CityMgr, lets time go by with wait or pass, and then reads the town, the books and the event
 * counts in `heard`. The fixture is itself the Owner to which orders and listeners are bound.
 * Cases about odd servers or bad lines install their own server actions or a mishap before the
 * order in question goes out, since what has left already is not touched by them.
 */
#include "bag/model/item_mgr.h"
#include "city/model/city_mgr.h"
#include "city/rules/actions.h"
#include "city/rules/army.h"
#include "city/rules/works.h"
#include "server/engine/server.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "vip/rules/vip.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// The manager in a whole game. When a visit ends, the client's books are compared with the server's.
class CityManager : public testing::Test, public Owner
{
protected:
    // Replaces the visit and hooks the counters to the new game. The counts in `heard` are kept,
    // so a case that enters repeatedly and compares them has to clear them itself.
    void comeAs(const std::string& account)
    {
        // The old visit is destroyed before the new one is built. The listeners follow afterwards,
        // so events raised during construction are not counted.
        visit.emplace(account);
        for (const char* name :
             {CityEvent::BUILDING_BUILD, CityEvent::BUILDING_LVUP, CityEvent::TECHNOLOGY_LVUP,
              CityEvent::TECHNOLOGY_UNLOCK, CityEvent::SOLDIER_LV_UP, CityEvent::TRAIN_SOLDIER, CityEvent::COLLECT_RES})
            visit->game().events.addTaskListener(*this, name, [this, name](const TaskEvent&) { ++heard[name]; });
    }
    CityMgr& city() { return visit->get<CityMgr>(); }
    // Comes by value with its own `now`, so ask again after time has passed instead of keeping
    // one.
    Town town() { return city().town(); }
    // Returns the first job of the kind and fails the case if there is none. The copy keeps the
    // slot, end and amount the job had at this moment, which later checks compare with the changed
    // town.
    Job running(JobKind kind)
    {
        const auto jobs = town().jobs();
        const auto found = std::ranges::find(jobs, kind, &Job::kind);
        require(found != jobs.end(), "no such job runs");
        return *found;
    }
    std::int64_t held(const std::string& id) { return visit->game().books.count(id); }

    // Empty until comeAs, because the account is known only inside the case.
    std::optional<Visit> visit;
    // Reading with [] enters a zero for an event that was not heard, so a check for 0 works
    // without a lookup.
    std::map<std::string, int> heard;
};

TEST_F(CityManager, ALevelRisesOnceHoweverItsJobEnds)
{
    comeAs("lord60");
    // The three endings are time running out, diamonds, and speed-up items. The second one repeats
    // its order with the same old Job, which must neither raise the level again nor disturb
    // anything.
    const std::function<void(const Job&)> endings[] = {
        [&](const Job& job) { visit->pass(double(job.left(town().now))); },
        [&](const Job& job) { city().finishNow(job, *this), visit->wait(), city().finishNow(job, *this); },
        [&](const Job& job) { city().speedUp(job, "SPDB2", 20, *this); },
    };
    // Each round takes the next plot: 2, 3 and 4 rise from 19 to 20, and `risen` counts to 3 with
    // them.
    int slot = 2, risen = 0;
    for (const auto& end : endings) {
        city().upgrade(slot, false, *this);
        visit->wait();
        // The order has been answered here, but the level must not show before the job is over.
        EXPECT_EQ(town().getBuildLvByIdu(slot), 19);
        end(running(JobKind::build));
        visit->wait(2);
        EXPECT_EQ(town().getBuildLvByIdu(slot++), 20);
        EXPECT_EQ(heard[CityEvent::BUILDING_LVUP], ++risen);
    }
    EXPECT_EQ(held("SPDB2"), 2);
    // An upgrade at once runs no job, yet it has to be announced like the others and makes the
    // fourth event. None of them counts as a new building.
    city().upgrade(41, true, *this);
    visit->wait();
    EXPECT_EQ(heard[CityEvent::BUILDING_LVUP], 4);
    EXPECT_EQ(heard[CityEvent::BUILDING_BUILD], 0);
}

// A job's end must be remembered, not derived anew from the clock; otherwise a clock that steps
// back would start and finish the same job twice.
TEST_F(CityManager, AJobThatHasEndedDoesNotRunAgainWhenAReplySetsTheClockBack)
{
    comeAs("lord60");
    city().upgrade(2, false, *this);
    visit->wait();
    visit->pass(double(running(JobKind::build).left(town().now)));
    visit->wait(0.2);
    ASSERT_EQ(heard[CityEvent::BUILDING_LVUP], 1);
    int begun = 0;
    city().jobStarted.bind(*this, [&](const Job&) { ++begun; });
    // Two seconds back lies before the end of the job, which then looks unfinished to whoever
    // compares times.
    visit->game().serverTime.reset(double(town().now) - 2);
    // Touches the city's books while the clock is behind, so that whatever follows them has a
    // reason to look again.
    visit->game().books.change([](Ledger& me) { me.mine<CityBuffs>().guild.set(int(TechType::gold), 0.1); });
    // Four seconds carry the clock past the old end a second time.
    visit->wait(4);
    EXPECT_EQ(begun, 0);
    EXPECT_EQ(heard[CityEvent::BUILDING_LVUP], 1);
}

TEST_F(CityManager, AJobThatIsOverWhenItsAnswerComesIsToldOfToo)
{
    comeAs("");
    // This server ends the new building in the second in which it is ordered, so the client learns
    // of the job when nothing is left of it. The event must come all the same.
    visit->server().extend([](server::Actions& actions) {
        actions.on(action::addBuilding, [](server::Call& call, const NewBuilding& order) {
            // The ordinary handling runs first; setEnd then overrides the end that it has set.
            addBuilding(call, order);
            setEnd(call, JobKind::build, order.index, call.now());
            BuildingSite site{order.index, order.build_id, 1};
            // Start and end are equal, a job of zero seconds.
            site.start_time = site.time = call.now();
            return CityAnswer<Scheduled>{{.building = site}};
        });
    });
    city().build(69, "B3", false, *this);
    visit->wait(2);
    EXPECT_EQ(heard[CityEvent::BUILDING_BUILD], 1);
}

TEST_F(CityManager, EveryJobGoesOnWhileTheGameIsClosed)
{
    comeAs("city_busy");
    // Kept by value, because the game that they come from is replaced by the return.
    const std::vector<Job> before = town().jobs();
    ASSERT_EQ(before.size(), 7u);
    visit->comeBack(100);
    const std::vector<Job> after = town().jobs();
    ASSERT_EQ(after.size(), before.size());
    // Compared pairwise, so the order of the jobs has to survive too. The ends are points in time
    // and must not shift by the 100 seconds of absence.
    for (std::size_t i = 0; i < after.size(); ++i)
        EXPECT_TRUE(after[i].is(before[i]) && after[i].end == before[i].end) << i;
    EXPECT_GT(town().productionAt(town().slotOf("B3"))->buff_speed, 0);
    visit->comeBack(3 * 24 * 3600);
    // After three days the jobs that end by themselves are gone. Those that wait to be collected
    // remain, with a rest of 0 and not a negative one.
    for (const Job& job : town().jobs())
        EXPECT_TRUE(rowOf(job.kind).collected && job.left(town().now) == 0);
    EXPECT_EQ(town().getMaxQueueNum(), 1);
}

TEST_F(CityManager, DiamondsFinishEachKindOfJobForItsPrice)
{
    comeAs("city_busy");
    // Taken before the first order, since the sums below count the gains of the whole loop.
    const int footmen = city().soldiers.get("S6").curnum, archers = town().soldierLv("S7"),
              arrows = town().techLv("TC9");
    for (const JobKind kind : {JobKind::train, JobKind::cure, JobKind::soldierUpgrade, JobKind::research}) {
        const Job job = running(kind);
        // The price is reckoned just before the order. It depends on the time left, which may
        // shrink by a second until the server charges, hence the tolerance of 1 below.
        const std::int64_t left = held("D") - town().getNeedDiamond(job);
        city().finishNow(job, *this);
        visit->wait();
        EXPECT_FALSE(town().workAt(job.slot));
        EXPECT_NEAR(double(held("D")), double(left), 1);
    }
    // 120 footmen come from the barracks and 300 from the hospital.
    EXPECT_EQ(city().soldiers.get("S6").curnum, footmen + 120 + 300);
    EXPECT_EQ(town().soldierLv("S7"), archers + 1);
    EXPECT_EQ(town().techLv("TC9"), arrows + 1);
    // The cure has no event among those that comeAs counts, so three names cover the four kinds.
    for (const char* event : {CityEvent::TRAIN_SOLDIER, CityEvent::SOLDIER_LV_UP, CityEvent::TECHNOLOGY_LVUP})
        EXPECT_EQ(heard[event], 1) << event;
}

// The same order buys the next level once its job is over: it goes out no more, nor shortly before, and not again.
TEST_F(CityManager, AnOrderToFinishAJobBuysNoFurtherLevel)
{
    // Three ways for an order to come too late: it queues behind a request whose answer is 16
    // seconds late, it leaves 9.5 seconds late itself, or its first two tries are lost.
    enum Line { busy, slow, cutOff };
    for (const JobKind kind : {JobKind::soldierUpgrade, JobKind::research})
        for (const Line is : {busy, slow, cutOff}) {
            SCOPED_TRACE(is);
            const bool isCutOff = is == cutOff;
            comeAs("city_busy");
            const Job job = running(kind);
            // Leaves 4 seconds on the job, or 7 when cut off, so that it ends while the order is
            // held up. With 9.5 seconds of delay the slow order would go out 5.5 seconds after the
            // end.
            visit->pass(double(job.left(town().now)) - (isCutOff ? 7 : 4));
            const std::int64_t diamonds = held("D");
            // Counted down by the mishap below with each order: 2 and 1 are lost, and from 0 on
            // the orders get through.
            int lost = isCutOff ? 2 : 0;
            UnsteadyLine::of(visit->device()).mishap = [&lost, is](const HttpRequest& request) {
                const bool isOrder = request.url.ends_with("soldierLvUp") || request.url.ends_with("StudyTech");
                const bool isLate = isOrder ? lost-- > 0 : is == busy;
                return UnsteadyLine::Mishap{.leavesLate = isOrder && is == slow ? 9.5 : 0.0,
                                            .late = isLate ? 16.0 : 0.0,
                                            .lost = isOrder && isLate};
            };
            if (is == busy)
                city().dismiss("S4", 1, false, *this); // the order waits for its answer
            city().finishNow(running(kind), *this);
            // Longer than two answers of 16 seconds one after the other, so a repeated order has
            // had its chance too.
            visit->wait(40);
            if (isCutOff)
                visit->comeBack(); // nobody knew whether it had been done
            const int level = kind == JobKind::research ? town().techLv(job.subject) : town().soldierLv(job.subject);
            // job.amount is the level to which the job leads. One more would mean that the order
            // had bought the next level, and the diamonds would show it as well.
            EXPECT_EQ(level, job.amount);
            EXPECT_EQ(held("D"), diamonds);
        }
}

// Ours takes such an order for one to finish the last job. Another server buys the level, and must be believed.
TEST_F(CityManager, TheNextLevelThatIsOrderedJustAfterTheLastOneIsPaidOnceOrNotAtAll)
{
    for (const bool isOurs : {true, false}) {
        SCOPED_TRACE(isOurs);
        comeAs("city_busy");
        // The first round's events would otherwise be added to the second's.
        heard.clear();
        if (!isOurs)
            visit->server().extend([](server::Actions& actions) {
                actions.on(action::studyNow, [](server::Call& call, const StudyTech& order) {
                    Building& institute = *call.mine<City>().building_list.find(order.build_idu);
                    // Takes the finished job out of studyNow's sight, so that the order is carried
                    // out as a purchase of the next level, and puts the end back afterwards.
                    const auto end = std::exchange(institute.end_time, 0);
                    studyNow(call, order);
                    institute.end_time = end;
                    return CityAnswer<>();
                });
            });
        const Job job = running(JobKind::research);
        visit->pass(double(job.left(town().now)));
        // Price of the level after the one that has just been reached; it must be read before the
        // order changes the plan.
        const std::int64_t diamonds = held("D"), price = town().getNeedDiamond(*town().planResearch(job.subject));
        city().study(job.subject, true, *this);
        visit->wait(2);
        EXPECT_EQ(visit->findText("city_just_done") != nullptr, isOurs);
        // The bool counts as 0 or 1: the other server adds one level on top of the job's.
        EXPECT_EQ(town().techLv(job.subject), job.amount + !isOurs);
        EXPECT_EQ(held("D"), diamonds - (isOurs ? 0 : price));
        // One event is due to the job that ended, a second one to the level that was bought.
        EXPECT_EQ(heard[CityEvent::TECHNOLOGY_LVUP], isOurs ? 1 : 2);
    }
}

TEST_F(CityManager, AJobMovesWithItsBuildingAndACureShrinksWithItsPatients)
{
    comeAs("city_busy");
    // Both are copies from before the changes, so the later ends can be measured against them.
    const Job site = town().getTimeQueue().at(1), cure = running(JobKind::cure);
    city().move(site.slot, 82, *this);
    visit->wait();
    EXPECT_EQ(town().constructionAt(82).value().end, site.end);
    // The construction turns up on plot 82 and disappears from its old one; neither may be taken
    // for a finished building.
    EXPECT_EQ(heard[CityEvent::BUILDING_BUILD], 0);
    city().dismiss("S6", 150, true, *this);
    visit->wait();
    // 150 of the 300 patients leave, so half of the whole cure time falls away. The 4 seconds
    // allow for rounding.
    EXPECT_NEAR(double(cure.end - running(JobKind::cure).end), double(cure.total) / 2, 4);

    visit->comeBack(); // and knows no more who is being healed
    // Cuts the answer to the dismissal down to a bare success, so that it tells nothing about the
    // new end of the cure.
    UnsteadyLine::of(visit->device()).mishap = [](const HttpRequest& request) {
        const bool isBrief = request.url.ends_with("fireSoldier");
        return UnsteadyLine::Mishap{
            .retold = [isBrief](const std::string& body) { return isBrief ? R"({"msg": "success"})" : body; }};
    };
    // With the 150 from before, 225 of 300 are gone, which takes three quarters off the original
    // time.
    city().dismiss("S6", 75, true, *this);
    visit->wait();
    EXPECT_NEAR(double(cure.end - running(JobKind::cure).end), double(cure.total) * 3 / 4, 4);
}

TEST_F(CityManager, WhoCollectsTooEarlyHearsOfTheTrueEnd)
{
    comeAs("city_busy");
    for (const JobKind kind : {JobKind::train, JobKind::cure}) {
        const Job job = running(kind);
        // Shortens the job in the client's books by just what was left, so it looks ready there
        // while the server still counts on.
        city().decreaseColdTime(job, job.left(town().now)); // by help of which the server knows nothing
        ASSERT_EQ(running(kind).left(town().now), 0);
        city().collect(job);
        visit->wait();
        // The refused collection must bring back the server's end, or the client would go on
        // offering what isn't ready.
        EXPECT_EQ(running(kind).end, job.end);
    }
}

// Else his next try would buy the whole next level.
TEST_F(CityManager, WhoFinishesAJobThatIsOverOnItsServerHearsOfItAndPaysNothing)
{
    for (const JobKind kind : {JobKind::soldierUpgrade, JobKind::research}) {
        comeAs("city_busy");
        const Job job = running(kind);
        constexpr std::int64_t longer = 600;
        // A negative decrease: the client now believes in 600 seconds more than the server.
        city().decreaseColdTime(job, -longer);
        // `job` is the copy from before the change, so this runs to the end as the server knows
        // it, with the client still counting.
        visit->pass(double(job.left(town().now)));
        const std::int64_t diamonds = held("D");
        // The first try is to bring the news, and the second must not turn into a purchase.
        for (int tries = 0; tries < 2; ++tries) {
            city().finishNow(job, *this);
            visit->wait(6);
        }
        EXPECT_FALSE(town().workAt(job.slot));
        EXPECT_EQ(held("D"), diamonds);
    }
}

TEST_F(CityManager, HarvestsShowAtOnceAndGoOutTogether)
{
    comeAs("lord60");
    for (const int slot : {69, 70, 71}) {
        const Production made = city().productionAt(slot).value();
        const std::int64_t before = held(made.letter);
        city().harvest(slot);
        // The second call finds the field empty and must add nothing.
        city().harvest(slot);
        EXPECT_EQ(held(made.letter), before + made.amount);
        EXPECT_FALSE(city().productionAt(slot)->ripe);
        // Three harvests half a second apart: each shows in the books at once, and after 1.5
        // seconds none has been reported yet. The single event further down stands for all three.
        visit->wait(0.5);
    }
    EXPECT_EQ(heard[CityEvent::COLLECT_RES], 0);
    visit->wait(3);
    EXPECT_EQ(heard[CityEvent::COLLECT_RES], 1);
}

// Builders empty a field or reset it, so a ripe harvest has to be booked before them, while an
// unripe rest has to outlast them.
TEST_F(CityManager, WhatIsRipeIsFetchedBeforeTheBuildersComeAndTheRestStays)
{
    comeAs("lord60");
    const Production made = city().productionAt(70).value();
    const std::int64_t before = held(made.letter);
    city().demolish(70, *this);
    visit->wait();
    EXPECT_EQ(held(made.letter), before + made.amount);

    city().harvest(71);
    visit->wait(2);
    visit->pass(100);
    // Grown in about 100 seconds since the last harvest.
    const std::int64_t begun = city().productionAt(71)->amount;
    ASSERT_GT(begun, 0);
    city().upgrade(71, true, *this);
    visit->wait();
    EXPECT_GE(city().productionAt(71)->amount, begun);
    // One for the demolished field and one for the harvest of 71. The upgrade adds none, as its
    // field had no more than a rest.
    EXPECT_EQ(heard[CityEvent::COLLECT_RES], 2);
}

// What lies above the stores' limit is lost with the day.
TEST_F(CityManager, ARipeFieldThatIsRaisedOverFullStoresKeepsItsHarvest)
{
    comeAs("");
    visit->server().extend([](server::Actions& actions) {
        // A whole store's worth of each resource is granted on top of what lord60 has, which
        // leaves no room for a harvest.
        actions.prepared("hoarder", [](server::Call& call) {
            call.begin("lord60");
            for (const char* letter : resourceLetters)
                call.grant({{letter, townOf(call).getStoreLimit(letter)}});
        });
    });
    visit->enter("hoarder");
    // Once for diamonds and once by time, because the level rises by different ways in the two.
    for (const auto& [slot, atOnce] : {std::pair(70, true), {71, false}}) {
        const std::int64_t ripe = city().productionAt(slot)->amount;
        ASSERT_GT(ripe, 0);
        city().upgrade(slot, atOnce, *this);
        visit->wait();
        if (!atOnce)
            visit->pass(double(running(JobKind::build).left(town().now)));
        // Whatever doesn't fit has to stay in the field instead of going into stores that spill.
        EXPECT_GE(city().productionAt(slot)->amount, ripe);
    }
}

TEST_F(CityManager, NoRequestOvertakesAHarvest)
{
    comeAs("lord60");
    city().harvest(69);
    // The pending harvest is pushed out ahead of the refresh, and the look at the city is held
    // until it is answered. Sent together, the look could still show the field as ripe.
    city().refresh();
    EXPECT_EQ(visit->game().network.waiting(), 2) << "the harvest and the soldiers, but not the city";
    visit->wait();
    EXPECT_EQ(heard[CityEvent::COLLECT_RES], 1);
    EXPECT_FALSE(visit->game().loading.held());
}

TEST_F(CityManager, ALateLookAtTheCityDoesNotFillAgainWhatWasHarvestedSince)
{
    comeAs("lord60");
    UnsteadyLine& line = UnsteadyLine::of(visit->device());
    // Delays the answer alone: the server has looked already, and its picture reaches the client 3
    // seconds later.
    line.mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.late = request.url.ends_with("UserAction.getMainCity") ? 3.0 : 0.0};
    };
    city().refresh();
    // The harvest must come after the server's look, else the late picture would be right.
    visit->waitFor("the look, as the server saw it", [&] { return line.keptBack() == 1; });
    city().harvest(69);
    // Outlasts both the late picture and the sending of the harvest.
    visit->wait(7);
    EXPECT_FALSE(city().productionAt(69)->ripe);
}

TEST_F(CityManager, ACureThatALookAtTheCityTellsOfBeforeItsOwnAnswerHealsItsPatients)
{
    comeAs("city_busy");
    city().finishNow(running(JobKind::cure), *this);
    visit->wait();
    // Read after the old cure is finished, for that one may bring soldiers home as well.
    const int archers = city().soldiers.get("S8").curnum;
    UnsteadyLine& line = UnsteadyLine::of(visit->device());
    line.mishap = [](const HttpRequest& request) {
        // What would set the soldiers right afterwards is refused.
        return UnsteadyLine::Mishap{.late = request.url.ends_with("cureSoldier") ? 1.9 : 0.0,
                                    .refused = request.url.ends_with("getUserSoldier")};
    };
    city().cure({{"S8", 150}}, false, *this);
    city().refresh();
    // The cure's own answer is 1.9 seconds late, so the job that appears here comes from the look
    // at the city.
    visit->waitFor("the cure", [&] { return town().job(JobKind::cure, town().slotOf(BuildId::hospital)).has_value(); });
    city().finishNow(running(JobKind::cure), *this);
    visit->wait(3);
    // The patients have to be known from the order itself, since the job was finished before its
    // answer came.
    EXPECT_EQ(city().soldiers.get("S8").curnum, archers + 150);
}

TEST_F(CityManager, SoldiersWhoAreMissingFromALookAlreadyAreDismissedOnce)
{
    comeAs("city_busy");
    const int before = city().soldiers.get("S6").curnum;
    // The look at the soldiers is asked first but leaves 0.3 seconds later, so the dismissal
    // overtakes it and its list lacks the ten already.
    UnsteadyLine::of(visit->device()).mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.leavesLate = request.url.ends_with("getUserSoldier") ? 0.3 : 0.0};
    };
    // The server hears both within one of its seconds.
    const double now = visit->device().clock.now();
    // Moves to a tenth past the next full second: from 12.7 it waits 0.4 until 13.1, and 0.3
    // seconds later it is still the same second. Times in whole seconds then can't tell which
    // request came first.
    visit->wait(std::ceil(now) - now + 0.1);
    city().sendGetUserSoldierMsgToServer();
    city().dismiss("S6", 10, false, *this);
    visit->wait(2);
    EXPECT_EQ(city().soldiers.get("S6").curnum, before - 10);
}

TEST_F(CityManager, ARefusedHarvestIsTakenBack)
{
    comeAs("");
    // Only the client believes in this sawmill.
    city().city.building_list.set(69, {.build_id = "B3", .start_time = town().now - 3600});
    // Hands the client an amount of wood as if the server had stated it `time` seconds from now.
    // The clock is set for the call and put back, so the message bears another time without the
    // game moving.
    const auto tell = [&, now = visit->game().serverTime.now()](double time, int wood) {
        visit->game().serverTime.reset(now + time);
        visit->game().network.applyBlocks({.info = {{"money", {{"W", wood}}}}});
        visit->game().serverTime.reset(now);
    };
    tell(0, 2000);
    city().harvest(69);
    tell(-10, 1700); // comes late
    // The field gave 900 on top of 2000. Had the older message been believed, it would be 2600.
    EXPECT_EQ(held("W"), 2900);
    visit->wait(2);
    // The server knows no sawmill there and refuses, so the 900 go and the field is ripe again.
    EXPECT_EQ(held("W"), 2000);
    EXPECT_TRUE(city().productionAt(69)->ripe);
    city().refresh();
    visit->wait();
    // The next look at the city replaces the client's list, and the invented building is gone.
    EXPECT_FALSE(town().at(69));
}

TEST_F(CityManager, WhatTheStoresCannotHoldIsLostWithTheDay)
{
    comeAs("");
    visit->get<UserItemMgr>().usePack({"RES9", 5});
    visit->wait();
    // Packs may fill the stores beyond their limit; the surplus lasts until the day ends.
    EXPECT_EQ(held("W"), 102'000);
    visit->pass(24 * 3600);
    visit->wait();
    EXPECT_EQ(held("W"), town().getStoreLimit("W"));
    // Stone lay below its limit and is left as it was.
    EXPECT_EQ(held("S"), 2000);
}

TEST_F(CityManager, TheStoresSpillWhenTheSignInSaysThatTheDayEnds)
{
    comeAs("");
    visit->server().extend([](server::Actions& actions) {
        // Adds an end of day ten minutes ahead to each sign-in. The client must go by this moment
        // and not by a midnight of its own.
        actions.onEnter([](server::Call& call) { call.answer({{dayEndField, call.now() + 600}}); });
    });
    visit->comeBack();
    const std::int64_t end = city().storesSpill();
    EXPECT_NEAR(double(end - town().now), 600, 5);
    visit->pass(700);
    // 100 seconds after the spill, the next one is a full day after the last, not a day from now.
    EXPECT_EQ(city().storesSpill(), end + 24 * 3600);
}

TEST_F(CityManager, ATechnologyIsUnlockedWhenItHappens)
{
    comeAs("city_young");
    city().study("TC1", true, *this);
    visit->wait();
    // TC1 opens nothing new, so a finished study alone must not raise the event. TC5 opens TC8 and
    // raises it once.
    EXPECT_EQ(heard[CityEvent::TECHNOLOGY_UNLOCK], 0);
    ASSERT_FALSE(town().techIsUnlocked("TC8"));
    city().study("TC5", true, *this);
    visit->wait();
    EXPECT_TRUE(town().techIsUnlocked("TC8"));
    EXPECT_EQ(heard[CityEvent::TECHNOLOGY_UNLOCK], 1);
}

TEST_F(CityManager, TheFallenAreWoundedAsFarAsThereAreBedsTheHigherGradesFirst)
{
    comeAs("lord60");
    visit->game().books.change([](Ledger& me) {
        const int beds = townOf(me).hospitalBeds();
        addSoldiers(me, "S1", beds), addSoldiers(me, "S11", beds);
        const int militia = soldiersOf(me, "S1").sum;
        // S11 outranks S1 and takes beds - 30 of the beds. The 30 that remain go to S1, so of its
        // 100 fallen 30 are wounded and 70 die. S20 appears in neither list.
        const Casualties toll = loseSoldiers(me, {{"S1", 100}, {"S11", beds - 30}, {"S20", 5}});
        EXPECT_EQ(toll.wounded, (Items{{"S11", beds - 30}, {"S1", 30}}));
        EXPECT_EQ(toll.dead, (Items{{"S1", 70}}));
        // `sum` still includes the wounded and falls by the 70 dead, while `curnum` counts those
        // fit for service and falls by 100.
        EXPECT_EQ(soldiersOf(me, "S1").sum, militia - 70);
        EXPECT_EQ(soldiersOf(me, "S1").curnum, militia - 100);
    });
    // The losses were made up in the client's books. Fetching the server's state again makes the
    // two agree before the visit ends.
    city().refresh();
    visit->wait();
}

TEST_F(CityManager, ThePoolHoldsAsMuchAsTheServerSaysWhenVipTimeIsOver)
{
    comeAs("lord60");
    visit->server().extend([](server::Actions& actions) {
        actions.prepared("patron", [](server::Call& call) {
            call.begin("lord60");
            call.mine<ActorInfo>().user_info.vip_lv = getMaxVipLv(call.tables());
            // VIP time ends after ten minutes, in the middle of the first stretch below.
            call.mine<Vip>().until = call.now() + 600;
            measurePool(call, 0);
        });
    });
    const auto told = [&] { return visit->ask("UserAction.getMainCity")["info"]["building_list"]; };
    visit->enter("patron");
    // The next second may have begun when the server is asked.
    const auto expectTheSame = [&] {
        const ExpPool mine = town().expPool();
        const double his = told()[std::to_string(town().slotOf(BuildId::expPool))]["left"];
        // The tolerance is what the pool gains in one second, bonus included, and 1 for rounding.
        EXPECT_NEAR(double(mine.produce), his, mine.speed * (1 + mine.bonus) + 1);
    };
    // Half of the 1200 seconds falls under VIP and half does not, so one rate for the whole
    // stretch would miss the server's figure.
    visit->pass(1200);
    expectTheSame();
    visit->comeBack(600);
    expectTheSame();
}

TEST_F(CityManager, AnyAnswerMayNameABuildingAsItStandsNow)
{
    comeAs("lord60");
    const int before = town().getBuildLvByIdu(3);
    // Adds building 3 at level 2 to whatever is answered, next to the content that belongs to the
    // request.
    UnsteadyLine::of(visit->device()).mishap = [&](const HttpRequest&) {
        return UnsteadyLine::Mishap{.retold = [&](const std::string& body) {
            Value reply = Value::parse(body);
            reply["info"]["building"] = {{"build_idu", "3"}, {"build_id", town().at(3)->build_id}, {"build_lv", "2"}};
            return reply.dump();
        }};
    };
    city().upgrade(2, false, *this);
    visit->wait();
    // Taken off before the refresh, so that the city is told truthfully again.
    UnsteadyLine::of(visit->device()).mishap = {};
    EXPECT_EQ(town().getBuildLvByIdu(3), 2);
    // The addition must not push aside what the same answer says about plot 2.
    EXPECT_NE(town().constructionAt(2), std::nullopt);
    city().refresh();
    visit->wait();
    EXPECT_EQ(town().getBuildLvByIdu(3), before);
}

TEST_F(CityManager, WhatIsLackingIsBoughtAndUsedInOneStep)
{
    comeAs("");
    visit->get<UserItemMgr>().usePack({"RES8", 2});
    visit->wait();
    city().useBuff("SG2", 0, *this);
    visit->wait();
    // The steps cost 12 and 40 diamonds, which leaves 48 of 100.
    EXPECT_EQ(held("D"), 100 - 12 - 40);
    EXPECT_EQ(held("W"), 12'000);
    EXPECT_DOUBLE_EQ(armyShares(town(), Stance::attacking).at("def_p"), 0.1);
    // The buff lasts an hour and has to stop counting by the clock, without news from the server.
    visit->pass(3600);
    EXPECT_DOUBLE_EQ(armyShares(town(), Stance::attacking).at("def_p"), 0);
}

}

}
