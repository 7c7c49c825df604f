/*
 * Checks the trails of fifteen stages at three depths: the plain rules of progress, the chest
 * tables, and whole runs against a test server. Traveller plays for the server cases: form()
 * places the best heroes left, fight() takes the start data from the server, plays the battle out
 * in the local simulation and sends the statistics back, and open() claims the chest. The order
 * matters, because a won stage bars the next fight until its chest is open. The last case meets
 * the same rule on the screen, where a late answer is added.
 */
#include "core/days.h"
#include "core/table_files.h"
#include "expedition/model/expedition_mgr.h"
#include "server/engine/server.h"
#include "serverlib/test_server.h"
#include "sim/battle.h"
#include "tour/tower_steps.h"
#include "tour/unsteady_line.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

TEST(TrailProgress, TheNextStageWaitsUntilTheChestIsOpen)
{
    using enum StageState;
    // Progress is the number of stages won and whether the last one's chest is open. With {4,
    // false} the next stage is still 4, with {4, true} it is 5. A map has five stages, so {5,
    // true} leads to stage 6 on page 2, yet {15, true} stays on page 3 although its next number is
    // 16. Before the first victory the flag makes no difference.
    const struct {
        TrailProgress progress;
        int next, page;
        StageState fourth, fifth;
    } cases[] = {{{0, false}, 1, 1, hidden, hidden},           {{0, true}, 1, 1, hidden, hidden},
                 {{4, false}, 4, 1, chestWaits, hidden},       {{4, true}, 5, 1, chestOpened, toFight},
                 {{5, false}, 5, 1, chestOpened, chestWaits},  {{5, true}, 6, 2, chestOpened, chestOpened},
                 {{15, true}, 16, 3, chestOpened, chestOpened}};
    for (const auto& it : cases) {
        SCOPED_TRACE(fmt::format("{} {}", it.progress.pass, it.progress.opened));
        EXPECT_EQ(it.progress.next(), it.next);
        EXPECT_EQ(it.progress.page(), it.page);
        EXPECT_EQ(stateOf(it.progress, 4), it.fourth);
        EXPECT_EQ(stateOf(it.progress, 5), it.fifth);
    }
}

// Whatever else a chest holds is a surprise.
TEST(ExpeditionTables, FewThingsLieInAChestForCertain)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    const std::pair<int, Items> chests[] = {
        {2, {{"RES4", 1}}}, {3, {{"MRRB2", 1}, {"EPG", 180}}}, {14, {{"RES4", 3}}}, {15, {{"MRRB4", 1}, {"EPG", 900}}}};
    for (const auto& [stage, things] : chests)
        EXPECT_EQ(expeditionStage(tables, 1, stage).must_reward, things) << stage;
}

// Two numberings belong together: formation type "4" goes with battle type "9" for the expedition,
// "5" with "14" for the ruins. Mixing them would place one army and send another to fight.
struct Traveller : TestPlayer {
    using TestPlayer::TestPlayer;

    Value view() { return call("AttackExpeditionAction.view")["info"]; }
    Value army(const char* type = "4") { return call("AttackAction.viewFormation", {{"type", type}})["info"]; }

    // The best who are still on their feet, in any place.
    bool form(const char* type, const char* number)
    {
        // The losses lie under another key for each trail. The type is compared as a std::string
        // because comparing two char pointers would compare addresses.
        const Value told = army(type);
        const Value states =
            told.value(type == std::string("4") ? "expedition_herolist" : "theme_expedition_herolist", Value());
        // A hero of whom the server tells no losses counts as unhurt, one with no health left is
        // passed over. The weight is strength times health plus 0.2: 1000 at half health gives
        // 700, so an unhurt hero of 800, with 960, goes first.
        std::vector<std::pair<double, std::string>> standing;
        for (const auto& [id, hero] : info["heroView"]["had"].items())
            if (const double hp = states.value(id, Value::object()).value("rate_hp", 1.0); hp > 0)
                standing.emplace_back(hero["sword"].get<double>() * (0.2 + hp), id);
        std::ranges::sort(standing, std::greater());
        // So many as his level allows.
        for (std::size_t most = 6; most >= 4; --most) {
            // Six heroes are tried first, then five, then four, until the server accepts. The best
            // goes to slot 2, the next to slot 1 and so on. If fewer are standing, the same
            // smaller formation is simply sent again.
            Value placed = Value::object();
            for (const int slot : {2, 1, 3, 5, 7, 9})
                if (const std::size_t next = placed.size(); next < std::min(most, standing.size()))
                    placed[std::to_string(slot)] = {{"heroidu", standing[next].second}, {"hero_pos", 0}};
            if (!placed.empty() &&
                call("AttackAction.setFormation",
                     {{"type", type}, {"form", number}, {"form_json", placed.dump()}})["msg"] == "success")
                return true;
        }
        // Reached when nobody is standing or when the server has turned down all three sizes;
        // stagesWon() takes both as the end of the run.
        return false;
    }

    // As a player who uses each skill as soon as he can.
    bool fight(const char* type = "9")
    {
        // Static, so the tables are read once and serve the battles of all travellers.
        static const sim::BattleTables tables(tablesIn(inSource("content") / "tables"));
        const Value begun = call("AttackAction.attackPreInfo", {{"pk_type", type}});
        // A refused start gives false just as a defeat does. That is how a test sees that a closed
        // chest blocks the way.
        if (begun["msg"] != "success")
            return false;
        sim::Battle battle(tables, sim::readStartData(begun["info"]));
        for (; !battle.state().over; battle.mainLoop())
            battle.autoBattle();
        const Value result = call(
            "AttackAction.attack",
            {{"pk_type", type}, {"attack_json", sim::writeExact(sim::writeStatistics(battle.state().statistics))}});
        // A lost battle is reported with "success" as well; whether it was won stands in the info.
        EXPECT_EQ(result["msg"], "success");
        return result["info"]["win"] == 1;
    }
    // The index comes from the pass count in the view handed in, so that view must be fresh: an
    // old one would name an earlier chest.
    std::string open(const Value& info)
    {
        return call("AttackExpeditionAction.openBox", {{"index", std::to_string(info["pass"].get<int>())}})["msg"];
    }
};

TEST(Expedition, KeepsItsLossesOverNightAndHealsThemWithAReset)
{
    TestServer server;
    Traveller lord(server, "traveller90");
    EXPECT_EQ(lord.view()["npc_list"].size(), 15u);
    const int soldiers = lord.army()["soldier_num"];
    ASSERT_TRUE(lord.fight());
    EXPECT_FALSE(lord.fight()) << "the chest waits";
    EXPECT_EQ(lord.open(lord.view()), "success");
    EXPECT_EQ(lord.open(lord.view()), "claim_locked");
    // Fights on until the first soldiers are missing, but not beyond ten stages. One stage is
    // already won, so pass starts at 1 and goes up with each further victory; it must equal the
    // server's own count below.
    int left = soldiers, pass = 1;
    for (; pass < 10 && left == soldiers; ++pass) {
        ASSERT_TRUE(lord.fight());
        EXPECT_EQ(lord.open(lord.view()), "success");
        left = lord.army()["soldier_num"];
    }
    EXPECT_LT(left, soldiers);

    EXPECT_EQ(lord.call("AttackExpeditionAction.buySoldier", {{"num", "7"}})["msg"], "success");
    EXPECT_EQ(lord.army()["soldier_num"], left + 7);
    // A night neither heals nor takes anything: the losses, the seven soldiers bought and the
    // progress stay.
    lord.call("TestAction.pass", {{"seconds", std::to_string(secondsADay)}});
    EXPECT_EQ(lord.army()["soldier_num"], left + 7);
    EXPECT_EQ(lord.view()["pass"], pass);

    EXPECT_EQ(lord.call("AttackExpeditionAction.reset")["msg"], "success");
    // Back to the first number, not to seven more: what was bought goes with the losses. The
    // second reset is refused.
    EXPECT_EQ(lord.army()["soldier_num"], soldiers);
    EXPECT_EQ(lord.view()["pass"], 0);
    EXPECT_EQ(lord.call("AttackExpeditionAction.reset")["msg"], "expedition_no_reset");
}

// A whole run. It ends when nobody is left standing.
int stagesWon(Traveller& lord, bool ancient)
{
    int lost = 0;
    for (int won = 0; won < stagesOfATrail;) {
        if (!lord.form(ancient ? "5" : "4", ancient ? "400" : "300"))
            return won;
        if (lord.fight(ancient ? "14" : "9")) {
            ++won;
            // The chest has to be opened at once. Otherwise the next fight would be refused and
            // count as one more defeat.
            EXPECT_EQ(lord.call(ancient ? "AttackExpeditionAction.themeOpenBox" : "AttackExpeditionAction.openBox",
                                {{"index", std::to_string(won)}})["msg"],
                      "success");
        } else if (++lost > 20) {
            return won;
        }
    }
    return stagesOfATrail;
}

TEST(Expedition, CanBeWonAtEveryLevel)
{
    for (const char* who : {"traveller25", "traveller50", "traveller90"})
        for (const bool ancient : {false, true}) {
            SCOPED_TRACE(fmt::format("{} {}", who, ancient ? "among ruins" : "on the expedition"));
            // Up to five runs for each player and trail, and no more once one has reached the end.
            // A single run may fail, but not before its tenth stage.
            int farthest = 0;
            for (int run = 0; run < 5 && farthest < stagesOfATrail; ++run) {
                TestServer server;
                server::loadDice(run); // other foes each time
                Traveller lord(server, who);
                lord.call(ancient ? "AttackExpeditionAction.themeView" : "AttackExpeditionAction.view");
                const int won = stagesWon(lord, ancient);
                EXPECT_GE(won, 10) << "whoever only lets his heroes fight still comes far";
                farthest = std::max(farthest, won);
            }
            EXPECT_EQ(farthest, stagesOfATrail);
        }
}

TEST(ExpeditionPlay, TheLastChestOfAMapLeadsToTheNext)
{
    Visit visit("traveller");
    visit.game().routes.goTo("expedition");
    awaitView(visit, ExpeditionMgr::MAP);
    visit.tap("stage5/tap");
    visit.wait(2);
    startFight(visit);
    watchResult(visit);
    visit.tap("close");
    awaitView(visit, ExpeditionMgr::MAP);
    // The fifth stage is won but its chest is closed, so the next map stays hidden, and a reset
    // now warns that the chest would be lost.
    EXPECT_FALSE(visit.find("stage6"));
    visit.tap("reset");
    EXPECT_TRUE(visit.findText(
        fmt::format("{}<br/><color=red>{}</color>", tr("Expedition_tips5"), tr("expedition_chest_lost"))));
    visit.tapText("word_cancel");
    visit.tap("chest5");
    visit.wait(4);
    EXPECT_TRUE(visit.find("stage6"));
    EXPECT_EQ(visit.get<ExpeditionMgr>().resetsLeft(), 1);

    // The new map is slow.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.late = request.url.ends_with("AttackExpeditionAction.view") ? 2.0 : 0};
    };
    visit.tap("reset");
    visit.tap("btn_msgbox_confirm");
    // The view's answer is still two seconds away, so the reset is already counted before the new
    // map arrives. The wait after it outlasts the delay, so that the late answer still finds the
    // visit running.
    EXPECT_EQ(visit.get<ExpeditionMgr>().resetsLeft(), 0);
    visit.wait(3);
}

}

}
