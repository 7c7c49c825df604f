#include "chat/model/chat_mgr.h"
#include "guild_war/view/war_scene.h"
#include "server/engine/server.h"
#include "tour/companion.h"
#include "tour/unsteady_line.h"

#include <gmock/gmock.h>

namespace vq
{

namespace
{

class InTheWar : public testing::Test
{
protected:
    InTheWar() { visit.pass(301); }

    static GuildWarScene* fieldOf(Game& game) { return dynamic_cast<GuildWarScene*>(game.scenes.getScene()); }
    GuildWarScene& enter(Game& game)
    {
        game.get<GuildWarMgr>().enter();
        visit.waitFor("the field", [&] { return fieldOf(game) != nullptr; });
        return *fieldOf(game);
    }

    void awaitWords(const char* key)
    {
        visit.waitFor(key, [&] { return visit.findText(key) != nullptr; });
    }

    Visit visit{"warLeader"};
    Game& game = visit.game();
    GuildWarMgr& war = visit.get<GuildWarMgr>();
};

TEST_F(InTheWar, theHornsSoundOnceInTheCity)
{
    const auto sounds = [&] { return visit.findText("union_war_start_tips1", "marquee") != nullptr; };
    visit.waitFor("the horns", sounds, 60);
    visit.waitFor("silence", [&] { return !sounds(); });
    visit.comeBack();
    for (int second = 0; second < 60; ++second) {
        visit.wait(1);
        ASSERT_FALSE(sounds());
    }
    EXPECT_EQ(std::ranges::count(visit.get<ChatMgr>().at(CHAT_CHANNEL_TYPE::WORLD).messages.get(),
                                 SYSTEM_MSG_TYPE::GUILD_WAR_ATV, &ChatRecord::kind),
              1);
}

TEST_F(InTheWar, aServerThatCantBeReachedLeadsHomeWithAWord)
{
    visit.server().extend([](server::Actions& actions) {
        actions.on("GroupResAction.view", [](server::Call& call) {
            WarView told{.time_part = WarPhase::war, .timer = 600, .index = 1, .is_gp = 1};
            told.group_list[1] = {.gid = 1, .g_name = "Nobody"};
            told.host = "127.0.0.1", told.port = 1;
            call.answer(writeRecord(told));
        });
    });
    war.enter();
    visit.wait(1);
    EXPECT_EQ(game.scenes.getScene()->getSceneId(), "TransitionScene");
    visit.waitFor("the city", [&] { return game.scenes.getScene()->getSceneId() == User::cityScene; });
    visit.wait();
    EXPECT_TRUE(visit.findText("group_war_unreachable"));
    EXPECT_EQ(war.getState(), GuildWarMgr::STATE_UNLOGIN);
}

TEST_F(InTheWar, lordsSeeEachOtherAndALostLineComesBack)
{
    Companion other(visit, "warEnemy");
    GuildWarScene &mine = enter(game), &his = enter(other.game);
    const std::string me = game.user.uid(), him = other.game.user.uid();
    const auto sees = [&](GuildWarScene& scene, const std::string& uid, const std::function<bool(Cell)>& isThere) {
        visit.waitFor(
            "the other",
            [&] {
                const CamelotActor* actor = scene.map().crowd.find(uid);
                return actor && isThere(actor->getGridPos());
            },
            60);
    };
    sees(mine, him, [](Cell) { return true; });
    const Cell before = his.map().getLordActor()->getGridPos();
    const auto free = his.map().grid.freeAround(before, 3, 5);
    const auto goal = std::ranges::find_if(free, [&](Cell cell) { return !his.map().findPath(before, cell).empty(); });
    ASSERT_NE(goal, free.end());
    his.map().playerRunTo(*goal);
    sees(mine, him, [&](Cell cell) { return cell == *goal; });

    visit.ask("TestAction.fail", {{"how", "socket"}});
    visit.waitFor("the cut", [&] { return war.getState() == GuildWarMgr::STATE_UNLOGIN; });
    visit.waitFor(
        "the new entry", [&] { return war.getState() == GuildWarMgr::STATE_LOGIN; }, 60);
    EXPECT_EQ(fieldOf(game), &mine);
    EXPECT_TRUE(mine.map().crowd.find(him));
    EXPECT_TRUE(his.map().crowd.find(me));

    // Who goes by himself is gone at once, and may come back after a minute.
    war.setKickGame({});
    visit.waitFor("my leaving", [&] { return !his.map().crowd.find(me); });
    EXPECT_EQ(visit.ask("GroupResAction.checkLogin").at("msg"), "guild_war_exile");
    war.leave();
    war.login();
    visit.waitFor("his way home", [&] { return game.scenes.getScene()->getSceneId() == User::cityScene; });
    awaitWords("group_war_1002");
}

TEST_F(InTheWar, whomHisLeaderSendsHomeIsToldAndGoes)
{
    Companion ally(visit, "warAlly");
    enter(game), enter(ally.game);
    const auto scene = [&]() -> BaseScene& { return *ally.game.scenes.getScene(); };
    war.setKickGame({ally.game.user.uid()});
    visit.waitFor("the word", [&] { return scene().views.top() != nullptr; });
    EXPECT_TRUE(fieldOf(ally.game)) << "he reads it there";
    scene().views.closeAll();
    visit.waitFor("the city", [&] { return scene().getSceneId() == User::cityScene; });
    EXPECT_FALSE(fieldOf(game)->map().crowd.find(ally.game.user.uid()));
}

TEST_F(InTheWar, nobodyIsLeftOnAFieldWhoseStandingsAreRefused)
{
    int refusals = 100;
    visit.server().extend([&refusals](server::Actions& actions) {
        actions.on("GroupResAction.ranking", [&refusals](server::Call& call) {
            call.require(refusals-- <= 0, "msg_code_235");
            call.answer(writeRecord(WarRanking()));
        });
    });
    enter(game);
    war.setRanking(true);
    visit.waitFor("the way home", [&] { return game.scenes.getScene()->getSceneId() == User::cityScene; });
    awaitWords("msg_code_235");
    visit.views().closeAll();

    refusals = 2;
    enter(game);
    war.setRanking(true);
    visit.waitFor("the standings", [&] { return visit.views().get(GuildWarMgr::RANKING) != nullptr; });
    visit.wait();
    visit.tap("ok");
    visit.waitFor("the city", [&] { return game.scenes.getScene()->getSceneId() == User::cityScene; });
}

TEST_F(InTheWar, aLostFightIsToldInItsOwnWarOnly)
{
    const auto isToldThere = [&] {
        war.pendingMessage = "Ivo has beaten you";
        enter(game);
        const bool told = visit.findText("Ivo has beaten you") != nullptr;
        game.user.enterCityScene();
        visit.waitFor("the city", [&] { return game.scenes.getScene()->getSceneId() == User::cityScene; });
        visit.wait(5); // until the words have gone
        return told;
    };
    isToldThere(); // the first time he comes from no fight
    EXPECT_TRUE(isToldThere());
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        UnsteadyLine::Mishap mishap;
        if (request.url.ends_with(action::viewWar.name))
            mishap.retold = [](const std::string& body) {
                Value reply = Value::parse(body);
                reply["info"]["start_time"] = 1;
                return reply.dump();
            };
        return mishap;
    };
    EXPECT_FALSE(isToldThere()) << "this is another one";
}

TEST_F(InTheWar, theServerLetsNobodyLeaveHisCampOrActFromAfar)
{
    GuildWarScene& scene = enter(game);
    const Cell camp = scene.map().getLordActor()->getGridPos();
    war.seizeTower(100);
    awaitWords("group_war_1008");
    war.actorJump({100, 100}, [] { FAIL() << "the exits are closed"; });
    awaitWords("group_war_1006");
    war.actorMove({{100, 100}});
    war.leave();
    war.login();
    visit.waitFor("the new entry", [&] { return war.getState() == GuildWarMgr::STATE_LOGIN; });
    const Cell now = scene.map().getLordActor()->getGridPos();
    EXPECT_LT(std::hypot(now.x - camp.x, now.y - camp.y), 22) << "he went as far as the moat";
}

TEST_F(InTheWar, anEnemyIsMeantWhateverStandsBeforeHim)
{
    GuildWarScene& scene = enter(game);
    WalkingMap& map = scene.map();
    const std::int64_t own = war.field.lords.get(game.user.uid()).gid;
    const auto some = [&](bool ofMine) {
        return std::ranges::find_if(
                   war.field.lords,
                   [&](const auto& it) { return it.first != game.user.uid() && (it.second.gid == own) == ofMine; })
            ->first;
    };
    std::vector<std::string> tapped;
    game.events.addTaskListener(scene, GuildTower::EVENT_ON_CLICK, [&](auto&) { tapped.emplace_back("tower"); });
    game.events.addTaskListener(scene, GuildWarActor::EVENT_ON_CLICK,
                                [&](const TaskEvent& tap) { tapped.push_back(tap.event.get<std::string>("actor")); });

    const WarMap::Dot& middle = *warMap(game.device.tables).find(middleTower);
    const Cell tower = map.grid.netPixel2Grid({middle.x, middle.y});
    const std::string enemy = some(false), mate = some(true);
    CamelotActor &foe = *map.crowd.find(enemy), &friendly = *map.crowd.find(mate);
    const Cell behind{tower.x, tower.y - 3};
    map.lookAtGrid(tower, 0);
    friendly.mapMoveTo(behind);
    visit.tapAt(friendly.touchArea().worldBounds().centre(), 0);
    foe.mapMoveTo({behind.x, behind.y - 1});
    friendly.mapMoveTo(behind);
    visit.tap(foe.touchArea(), 0);
    auto [fallen, lord] = *std::ranges::find_if(
        war.field.lords, [&](const auto& it) { return it.first != enemy && it.second.gid != own; });
    map.crowd.find(fallen)->mapMoveTo(behind);
    lord.hp = 0;
    war.field.lords.set(fallen, lord);
    visit.tap(foe.touchArea(), 0);
    EXPECT_THAT(tapped, testing::ElementsAre("tower", enemy, enemy)) << "nor does a fallen one hide him";
}

TEST_F(InTheWar, whoHasNoWayToTheLightStaysWhereHeIs)
{
    GuildWarScene& scene = enter(game);
    scene.switchPortal(true);
    WalkingMap& map = scene.map();
    CamelotActor& lord = *map.getLordActor();
    const int camp = campOf(war.groupOf(war.field.lords.get(game.user.uid()).gid));
    const WarMap::Dot& middle = *warMap(game.device.tables).find(camp);
    const Cell light = map.grid.netPixel2Grid({middle.x, middle.y});
    const auto isCutOff = [&](Cell cell) {
        lord.mapMoveTo(cell);
        return scene.canOpenFormation() && map.findPath(cell, light).empty();
    };
    constexpr int farthest = 30;
    std::optional<Cell> moat;
    for (int x = -farthest; x <= farthest && !moat; ++x)
        for (int y = -farthest; y <= farthest && !moat; ++y)
            if (const Cell cell{light.x + x, light.y + y}; cell != light && isCutOff(cell))
                moat = cell;
    ASSERT_TRUE(moat);
    EXPECT_FALSE(map.playerRunTo({1, 1}));
    EXPECT_EQ(lord.getGridPos(), *moat);
}

TEST_F(InTheWar, diamondsBuyBootsAndTheBooksAgree)
{
    GuildWarScene& scene = enter(game);
    const std::int64_t before = game.user.getItem("D");
    war.buyBuff();
    visit.waitFor("the boots", [&] { return war.speedsBought == 1; });
    EXPECT_EQ(game.user.getItem("D"), before - 10);
    EXPECT_TRUE(war.field.lords.get(game.user.uid()).blessings.contains(boughtBlessing));
    EXPECT_GT(war.speedAgain, game.serverTime.now());
    war.buyBuff();
    awaitWords("group_war_1012");
    EXPECT_TRUE(scene.canOpenFormation());

    visit.wait(war.speedAgain - game.serverTime.now() + 1);
    war.buyBuff();
    war.leave(); // the answer finds nobody
    visit.wait();
    war.login();
    visit.waitFor("the new entry", [&] { return war.getState() == GuildWarMgr::STATE_LOGIN; });
    EXPECT_EQ(war.speedsBought, 2);
    visit.checkBooks();
}

}

}
