/*
 * Plays what lies over the city (icons, the folding rows, red dots, task trackers, the purse) and
 * checks what the player sees and can tap. A Visit stands for the running game: the tests change
 * the model through visit.get or tap nodes by name, then look the nodes up again. The times given
 * to tap and wait are part of the checks, since slides, countdowns and the pause between two taps
 * depend on them. The check of the red dots starts from the JSON content instead and asks the
 * registered features for each dot found there.
 */
#include "city/model/city_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "places.h"
#include "server/engine/server.h"
#include "server/features/mail.h"
#include "tour/city_visit.h"
#include "ui/widgets/red_dot.h"

#include <gtest/gtest.h>

#include <fstream>

namespace vq
{

namespace
{

using Kind = TrackedTask::Kind;
using State = TrackedTask::State;

// All that icons and layouts show a red dot for, with the file that says so.
void collectDots(const Value& value, const std::string& file, std::vector<std::pair<RedDotId, std::string>>& found)
{
    // The key extId alone marks an object as a dot. The search still goes on into its children, so
    // a dot nested in another is found too.
    if (value.is_object() && value.contains("extId"))
        found.emplace_back(readRecord<RedDotId>(value), file);
    if (value.is_structured())
        for (const Value& child : value)
            collectDots(child, file, found);
}

TEST(Overlay, someFeatureAnswersForEveryRedDot)
{
    Visit visit("lord60");
    std::vector<std::pair<RedDotId, std::string>> shown;
    // The listing of a folder doesn't descend, so main_icon is named beside its parent. A folder
    // that doesn't exist is skipped without a word.
    for (const char* folder : {"content/layouts", "content/tables/main_icon", "content/tables"})
        if (const std::filesystem::path path = inSource(folder); std::filesystem::exists(path))
            for (const auto& file : std::filesystem::directory_iterator(path))
                if (file.path().extension() == ".json")
                    collectDots(Value::parse(std::ifstream(file.path())), file.path().filename(), shown);
    // With no files found the loop below would have nothing to check and pass, so a least number
    // of dots is asked for first.
    ASSERT_GT(shown.size(), 20u);
    for (const auto& [dot, file] : shown) {
        // A row with an extId of its own answers for just that one. A row without one answers for
        // whatever its condition yields in this game, so the state of the account counts here. The
        // dot is captured by name because not every compiler lets a lambda capture a structured
        // binding by default.
        const bool isAnswered = std::ranges::any_of(visit.features.redDots, [&, &dot = dot](const RedDotRow& row) {
            return row.id == dot.id &&
                   (row.extId == dot.extId || (row.extId.empty() && row.condition(visit.game()).contains(dot.extId)));
        });
        EXPECT_TRUE(isAnswered) << file << ": " << dot.extId;
    }
}

TEST(Overlay, anIconStandsWhileItsFeatureIsOpenAndOnOffer)
{
    Visit visit("lord60");
    auto& ui = visit.get<CommunicateUIMgr>();
    EXPECT_EQ(ui.getIcon("flash_sale"), nullptr);

    int taps = 0;
    // Puts a counter in place of the view's target, so the tap is seen to arrive without the sale
    // being opened.
    visit.features.targets["app.View.Sale.LimitSaleView"] = [&](Game&, const Value&) { ++taps; };
    ui.offers.set("FLASH_SALE", {.until = visit.game().serverTime.now() + 600});
    // Of 600 seconds 589.5 are left, and the clock shows them as 00:09:50, the begun second still
    // counted.
    visit.wait(10.5);
    EXPECT_NE(visit.findText("00:09:50", "flash_sale"), nullptr);
    visit.tap("flash_sale");
    EXPECT_EQ(taps, 1);
    ui.offers.remove("FLASH_SALE");
    EXPECT_EQ(ui.getIcon("flash_sale"), nullptr);

    visit.enter();
    // The manager is fetched anew after entering. The offer itself is set, so only the lord's
    // level can keep the icon away.
    visit.get<CommunicateUIMgr>().offers.set("FLASH_SALE", {});
    EXPECT_EQ(visit.find("flash_sale"), nullptr) << "a new lord is below its level";
}

TEST(Overlay, aMessageHidesNothingThatThePlayerTaps)
{
    // Nodes that must stay free, by the account that shows them.
    const std::map<std::string, std::vector<const char*>> inSight{
        {"", {"plate", "purse_R", "diamondCenter", "back_in"}}, {"day1", {"sevenday"}}};
    for (const auto& [account, names] : inSight) {
        Visit visit(account);
        visit.game().prompts->showMsg("castle_tips17");
        visit.wait();
        const Node* words = visit.findText("castle_tips17");
        ASSERT_NE(words, nullptr);
        // Measures the parent of the words, so the box around them counts and not just the
        // letters.
        const Rect message = words->parent()->worldBounds();
        for (const char* name : names)
            EXPECT_TRUE(message.cutBy(visit.part(name).worldBounds()).empty()) << name;
    }
}

TEST(Overlay, theBottomRowFoldsWithItsPanelAndComesBackWithoutIt)
{
    Visit visit;
    const Vec2 home = visit.part("pack").worldPos();
    // After 0.1 seconds the panel is still sliding. If the second tap counted, it would close the
    // panel again and "set" would be gone.
    visit.tap("reduceMore", 0.1);
    visit.tap("reduceMore");
    EXPECT_NE(visit.find("set"), nullptr) << "a tap during the slide doesn't count";
    visit.tap("reduceBottom", 1.2);
    EXPECT_EQ(visit.find("pack"), nullptr);
    visit.tap("reduceBottom", 1.2);
    EXPECT_EQ(visit.part("pack").worldPos(), home);
    EXPECT_EQ(visit.find("set"), nullptr);

    // Breaks off the fold after 0.4 seconds, where the taps above allow 1.2. An icon that comes in
    // the middle of it must bring the row back to its exact place, not to where the slide had got.
    visit.tap("reduceBottom", 0.4);
    visit.get<CommunicateUIMgr>().addNewIcon();
    visit.wait();
    EXPECT_EQ(visit.part("pack").worldPos(), home);

    visit.tap("reduceMore");
    // The change of scene closes the panel. If the button still held it for open, the next tap
    // would be spent on closing it.
    visit.game().routes.goTo("camelot");
    visit.wait(3);
    EXPECT_EQ(visit.find("set"), nullptr);
    visit.tap("reduceMore");
    EXPECT_NE(visit.find("set"), nullptr) << "one tap brings it up in the next scene too";
}

TEST(Overlay, theSecondRowMakesWayForWhatRisesFromTheMap)
{
    Visit visit;
    visit.tap("reduceMore");
    tapBuilding(visit, "B1");
    EXPECT_EQ(visit.find("set"), nullptr);
    EXPECT_NE(visit.find("ring"), nullptr);
}

// Letters wait behind "More", and all icons behind the folded row.
TEST(Overlay, whoeverHidesIconsCallsInTheirPlace)
{
    Visit visit("lord60");
    const auto calls = [&](const char* button) { return getBindRedDot(visit.part(button))->visible(); };
    EXPECT_FALSE(calls("reduceMore"));
    // Gives the test's server an action that sends a letter to whoever calls it. The letter
    // reaches the game some time after the answer, hence the wait below.
    visit.server().extend([](server::Actions& actions) {
        actions.on("Test.write", [](server::Call& call) {
            server::sendLetter(call, call.uid(), {.subject = "mail_arena_subject", .content = "mail_arena_content"});
        });
    });
    visit.ask("Test.write");
    visit.waitFor(
        "the letter", [&] { return calls("reduceMore"); }, 2);
    visit.tap("reduceMore");
    EXPECT_FALSE(calls("reduceMore")) << "Mail has its own";
    // The dot hangs on the first child of the mail node, not on the node itself.
    EXPECT_TRUE(getBindRedDot(*visit.part("mail").children().front()));
    visit.tap("reduceMore");
    visit.tap("reduceBottom", 1.2);
    EXPECT_TRUE(calls("reduceBottom"));
    visit.tap("reduceBottom", 1.2);
    EXPECT_FALSE(calls("reduceBottom"));
}

TEST(Overlay, theTrackerTellsOneTapASecondAndLosesItsLastRowToo)
{
    Visit visit("lord19");
    auto& ui = visit.get<CommunicateUIMgr>();
    std::string tapped;
    ui.taskTapped.bind(ui, [&](const TrackedTask& task) { tapped += task.id + " "; });
    // The branch task is given first, yet the main task must get the higher row.
    ui.tracked = TrackedTasks{{{.kind = Kind::branch, .id = "BQ_0"}, {.kind = Kind::main, .id = "MQ_0"}}};
    EXPECT_GT(visit.part("MQ_0").worldPos().y, visit.part("BQ_0").worldPos().y);
    // The first tap on BQ_0 comes 0.5 seconds after the one on the main task and is dropped. The
    // second comes 1.1 seconds after it and counts, so each id is told once.
    visit.tap("task_main_rend", 0.5);
    visit.tap("BQ_0", 0.6);
    visit.tap("BQ_0");
    EXPECT_EQ(tapped, "MQ_0 BQ_0 ");

    // A new player's task on the map sends the list away.
    ui.tracked = TrackedTasks{{{.id = "MQ_0", .type = 3}}, false};
    visit.wait();
    EXPECT_EQ(visit.find("MQ_0"), nullptr);
    visit.tap("btn_menu_mini_task");
    EXPECT_NE(visit.find("MQ_0"), nullptr);
    ui.tracked = TrackedTasks();
    EXPECT_EQ(visit.find("away"), nullptr);
}

TEST(Overlay, theTwoTrackersLightTheirRowsByRulesOfTheirOwn)
{
    Visit visit;
    // The last two columns say whether the row is lit in the list and in the panel. The same task
    // can differ between them: type 3, accepted and with the guide not over, is lit in the list
    // only.
    const struct {
        TrackedTask task;
        bool guideOver, inList, inPanel;
    } cases[] = {
        {{.state = State::offered}, true, true, true},
        {{.state = State::accepted, .type = 1}, true, true, false},
        {{.state = State::accepted, .type = 3}, true, false, false},
        {{.state = State::accepted, .type = 3}, false, true, false},
        {{.state = State::accepted, .type = 23}, false, true, true},
        {{.opensAt = 9}, true, false, false},
        {{.kind = Kind::branch, .state = State::complete}, false, true, false},
        {{.kind = Kind::growth, .state = State::complete}, false, true, true},
    };
    for (const auto& each : cases) {
        // Both functions may return nothing, so the cases here must be ones that get a line. The
        // pointer difference prints the index of the failing case.
        EXPECT_EQ(lineInList(each.task, each.guideOver)->light, each.inList) << &each - cases;
        EXPECT_EQ(lineInPanel(each.task, each.guideOver, true)->light, each.inPanel) << &each - cases;
    }
    // A branch task that isn't open yet gets no line at all, while the case with opensAt above
    // gets one that is merely unlit.
    EXPECT_FALSE(lineInList({.kind = Kind::branch, .opensAt = 9}, true));
}

TEST(Overlay, onlyWhatIsAboveTheWarehousesLimitIsRed)
{
    Visit visit;
    auto& purse = visit.game().user.score();
    const std::int64_t held = purse.get("G"), limit = visit.get<CityMgr>().town().getStoreLimit("G");
    const Node& gold = visit.part("overlay/purse_G/G");
    const Color calm = gold.color();
    // Exactly the limit is still calm; one more turns the number red and sets overflowTold.
    purse.set("G", limit);
    EXPECT_EQ(gold.color(), calm);
    EXPECT_FALSE(visit.get<CommunicateUIMgr>().overflowTold);
    purse.set("G", limit + 1);
    EXPECT_NE(gold.color(), calm);
    EXPECT_TRUE(visit.get<CommunicateUIMgr>().overflowTold);
    purse.set("G", held);
    EXPECT_EQ(gold.color(), calm);
}

}

}
