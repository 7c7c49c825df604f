/*
 * Connects the world boss to the game. registerWorldBoss hands Features the manager, the scene,
 * the jump targets and the red dot, then calls the registrations for windows and spoils. Its
 * callbacks look up WorldBossMgr when they run, so they follow its state at that moment.
 * askToInspire and inspireText take their bonus from the same rules.
 */
#include "world_boss/view/world_boss.h"

#include "session/model/client_data_mgr.h"
#include "ui/named.h"
#include "ui/windows/spend_diamonds.h"
#include "world_boss/model/world_boss_mgr.h"
#include "world_boss/view/boss_scene.h"

namespace vq
{

void askToInspire(Game& game, Owner& owner)
{
    const WorldBossMgr& giants = game.get<WorldBossMgr>();
    const BossRules& rules = worldBossRules(game.device.tables);
    if (!giants.present())
        return game.prompts->showMsg("world_boss_closed");
    // The bonus is a fraction: 1 stands for 100%, and from there on no more is sold.
    if (rules.bonus(giants.inspired) >= 1)
        return game.prompts->showMsg("boss_fully_inspired");
    // A function and not a finished offer, so that each call takes price and count from inspired
    // as it stands then. Once the giant has gone, about turns to -1, which tells that case from a
    // count.
    const auto offer = [&giants, &rules] {
        return Spending{.num = rules.inspirePrice(giants.inspired),
                        .tips = "WB_tips13",
                        .promptKey = "BossSelectViewInspire",
                        .about = giants.present() ? giants.inspired.get() : -1};
    };
    spendDiamonds(game, offer, owner, [&giants] { giants.inspire(); });
}

std::string inspireText(Game& game, int inspired)
{
    const double bonus = worldBossRules(game.device.tables).bonus(inspired);
    // 100 * 0.29 comes out just below 29, so it is rounded and not cut off; 0.4 gives 40.
    return named("WB_tips12", inPercent(std::lround(100 * bonus)));
}

void registerWorldBoss(Features& features)
{
    features.manager<WorldBossMgr>();
    features.scene<WorldBossScene>(WorldBossMgr::scene, {"hub_floors*", "hub_things*"});
    features.scenes.at(WorldBossMgr::scene).resourcesOf = [](Game& game, const ViewArgs&) {
        const WorldBoss* giant = game.get<WorldBossMgr>().present();
        return std::vector<std::string>{"large_" + creatureOf(game.device.tables, giant ? giant->id : "")};
    };
    registerBossWindows(features);
    registerBossSpoils(features);

    features.target("func_world_boss_map",
                    [](Game& game, const Value&) { game.get<WorldBossMgr>().directGoToScene(); });
    // Whoever comes back from his fight finds the giant gone, now and then.
    features.target("func_back_to_world_boss", [](Game& game, const Value&) {
        if (!game.get<WorldBossMgr>().enterScene())
            game.user.enterCityScene();
    });
    features.redDots.push_back({RedDot::WORLDBOSS_DOT, "",
                                [](Game& game) {
                                    const WorldBossMgr& giants = game.get<WorldBossMgr>();
                                    Value lit{{"bind_world_boss_give", false}};
                                    for (const auto& [number, boss] : giants.bosses) {
                                        lit[std::to_string(number)] = giants.isUnread(number);
                                        // One unread boss is enough for the shared entry: with 1
                                        // read and 2 unread, "1" is false while "2" and
                                        // bind_world_boss_give are true.
                                        if (giants.isUnread(number))
                                            lit["bind_world_boss_give"] = true;
                                    }
                                    return lit;
                                },
                                [](Game& game, RedDotWatch& watch) {
                                    watch.on(game.get<WorldBossMgr>().bosses).on(game.get<ClientDataMgr>().data);
                                }});
}

}
