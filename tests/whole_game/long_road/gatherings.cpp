/*
 * Plays the events that run by the server's clock and not by his own pace. meetOthers takes the
 * king's gifts and strikes the giant, while joinWar stands apart because it needs a deadline: it
 * looks at the war, waits for it or comes back later, enters the field, lets takeTowers fight and
 * returns to the city. What the server tells arrives in callbacks that write to local variables,
 * so the code lets time pass or waits for a condition before it reads them.
 */
#include "traveller.h"

#include "core/days.h"
#include "guild/model/guild_mgr.h"
#include "guild_war/model/war_mgr.h"
#include "hub/model/king_gift_mgr.h"
#include "task/model/task_mgr.h"
#include "world_boss/model/world_boss_mgr.h"

// Where he meets others at a set hour: the king's gifts, the giants, the guild war. He walks there without a map.

namespace vq
{

namespace
{

// The beasts first, because nobody reaches the giant before they have fallen.
void strikeGiant(Traveller& lord)
{
    constexpr int mostBlows = 3;
    WorldBossMgr& giants = lord.get<WorldBossMgr>();
    // liveDay empties deeds each morning, so a giant noted there keeps him away for the rest of
    // that day.
    if (!lord.has("WORLDBOSS") || lord.deeds.contains("giant") || !lord.occurs("giants"))
        return;
    lord.act("look for a giant", giants.view);
    if (!giants.present())
        return;

    Owner hunting;
    std::map<std::string, BossOnMap> foes;
    int blows = 0;
    // The handlers are in place before login, so that the first list of foes can't be missed. The
    // wait after login relies on foes being empty until then.
    giants.on(hunting, giants::enter, [&](auto& told) {
        for (const BossOnMap& foe : told.bossList)
            foes[foe.BossId] = foe;
    });
    giants.on(hunting, giants::health, [&](auto& told) { foes[told.BossId].BossHp = told.BossHp.value(); });
    giants.on(hunting, giants::strike, [&](auto&) { ++blows; });
    giants.login();
    lord.visit.waitFor("the giants' map", [&] { return !foes.empty(); });
    while (blows < mostBlows && giants.present()) {
        const BossOnMap* next = nullptr;
        // A giant is kept only until a living beast turns up, and the first such beast stays. With
        // a giant at 500, a beast at 0 and a beast at 80, the last one is chosen; the giant's turn
        // comes when the beasts are all at 0.
        for (const auto& [id, foe] : foes)
            if (foe.BossHp > 0 && (!next || next->isGiant()))
                next = &foe;
        if (!next)
            break;
        // before holds the count from ahead of this blow. The second condition covers a foe that
        // others fell first, for which no blow of his may be told. next stays valid meanwhile,
        // since a std::map doesn't move its entries when others are added.
        const auto isDone = [&, before = blows] { return blows > before || next->BossHp == 0; };
        lord.act(
            "giant " + next->BossId,
            [&] {
                giants.attackBoss(next->BossId);
                lord.visit.waitFor("the blow", isDone);
            },
            isDone);
        lord.visit.pass(worldBossRules(lord.tables()).revives + 2);
    }
    giants.leave();
}

// He takes one tower after the other until he falls or the war is over.
void takeTowers(Traveller& lord)
{
    // Seconds granted for a walk. walkTo sends the move and lets the time pass without testing
    // whether he has arrived, so a value that is too small has him act on the way.
    constexpr double toExit = 8, acrossTheMap = 30;
    GuildWarMgr& war = lord.get<GuildWarMgr>();
    const auto grid = lord.visit.device().packs.load(fmt::format("maps/{}_map.mpt", warMapId), WalkGrid::read).value();
    const auto walkTo = [&](int place, double seconds) {
        const WarMap::Dot& dot = *warMap(lord.tables()).find(place);
        // The table gives places in pixels, but the move is sent in cells of the grid.
        const Cell cell = grid.netPixel2Grid({dot.x, dot.y});
        war.actorMove({{float(cell.x), float(cell.y)}});
        lord.visit.pass(seconds);
    };
    const std::int64_t guild = lord.get<GuildMgr>().info.group.gid;
    const auto now = [&] { return lord.game().serverTime.now(); };

    // Waits until one second after the camp time. If the war starts at 1000 and the camp lasts 60,
    // he sets out at 1061; a latecomer gets 0 and goes at once.
    lord.visit.pass(std::max(war.startTime() + warCampTime + 1 - now(), 0.0));
    walkTo(campOf(war.groupOf(guild)), toExit);
    war.actorJump({}, [] {});
    lord.visit.pass(1);
    // The first revival ends his war, and so does a lack of time for another walk: with the finish
    // at 1800 he no longer sets out at 1770.
    while (war.revives == 0 && now() + acrossTheMap < war.finishTime()) {
        const auto tower =
            std::ranges::find_if(war.field.towers, [&](const auto& it) { return it.second.gid != guild; });
        if (tower == war.field.towers.end())
            break;
        // Copied before the walk, because the towers may change hands or entries while time
        // passes.
        const int place = tower->first;
        walkTo(place, acrossTheMap);
        // The condition is constantly true, so the attempt counts whatever comes of it. The loop
        // looks at the owners again after the pause.
        lord.act(
            "war", [&] { war.seizeTower(place); }, [] { return true; });
        lord.visit.pass(warRules(lord.tables()).score_tower_time + 2);
    }
}

WarView lookAtWar(Traveller& lord)
{
    WarView told;
    lord.act("look at the war", [&](Owner& owner, Traveller::Then then) {
        lord.get<GuildWarMgr>().getMainViewInfo({}, owner, [&told, then](const WarView& view) {
            told = view;
            then();
        });
    });
    return told;
}

// In seconds, as far as the calendar tells. Nobody in his guild votes, so the last hour that is offered will be chosen.
double untilWar(const WarView& told)
{
    // Any other phase gives infinity, which lies beyond every finite deadline, so joinWar gives
    // up. During the vote option_timer must not be empty; its last entry has the greatest key.
    switch (told.time_part) {
    case WarPhase::war:
        return 0;
    case WarPhase::beforeWar:
        return double(told.timer);
    case WarPhase::vote:
        return double(told.option_timer.rbegin()->second);
    default:
        return std::numeric_limits<double>::infinity();
    }
}

// He hasn't the time to wait long at one.
void takeKingsGifts(Traveller& lord)
{
    constexpr int longestWait = 30;
    KingGiftMgr& king = lord.get<KingGiftMgr>();
    const auto next = [&] {
        for (const auto& [bid, box] : king.boxes)
            if (lord.me().table<GiftKind>().at(std::to_string(box.type)).open_time <= longestWait)
                return bid;
        // Zero means that no box opens soon enough, so it can't serve as the id of a real box.
        return 0;
    };
    while (king.state->phase == GiftState::Phase::running && mayTakeBox(lord.me())) {
        const int bid = next();
        if (bid == 0)
            return;
        // Other boxes must be picked up first, and the reply tells when they open. If that is at
        // 1000 and it is now 985, he waits 16 seconds, one more than needed, before he takes the
        // content.
        if (king.boxes.get(bid).type != opensAtOnce) {
            double opens = 0;
            lord.act("wait at a gift", [&](Owner& owner, Traveller::Then then) {
                king.pickUp({bid}, owner, [&opens, then](const PickedUp& told) {
                    opens = double(told.end_time);
                    then();
                });
            });
            lord.visit.pass(std::max(opens - lord.game().serverTime.now(), 0.0) + 1);
        }
        lord.act("king's gift", king.getBox, {bid});
    }
}

}

// latest is a moment on the device's clock, not a duration. liveDay passes the present moment to
// join only a war that is already on, and a later one to let him wait for it.
void joinWar(Traveller& lord, double latest)
{
    if (!lord.has("UNIONWAR") || !lord.get<GuildMgr>().isMember())
        return;
    const auto now = [&] { return lord.visit.device().clock.now(); };
    WarView told = lookAtWar(lord);
    if (const double begins = now() + untilWar(told); begins > now()) {
        constexpr double worthWaiting = 300;
        if (begins > latest)
            return;
        // A war 200 seconds away is waited for on the spot; for one 2000 seconds away he leaves
        // and comes back. Either way he arrives a second late on purpose and must look again,
        // because the first view still shows the old phase.
        begins < now() + worthWaiting ? lord.visit.pass(begins + 1 - now()) : lord.visit.comeBack(begins + 1 - now());
        told = lookAtWar(lord);
    }
    if (!told.isOn())
        return;
    GuildWarMgr& war = lord.get<GuildWarMgr>();
    war.enter();
    // takeTowers reads the towers and his revivals, so it starts only when the war's scene has
    // replaced the city's.
    lord.visit.waitFor("the field", [&] { return lord.game().scenes.getScene()->getSceneId() == GuildWarMgr::SCENE; });
    takeTowers(lord);
    war.leave();
    lord.game().user.enterCityScene();
    lord.await("the way home", [&] { return lord.game().scenes.getScene()->getSceneId() == User::cityScene; });
}

void meetOthers(Traveller& lord)
{
    if (!lord.get<TaskMgr>().isFinishNoviceGuide())
        return;
    takeKingsGifts(lord);
    strikeGiant(lord);
}

}
