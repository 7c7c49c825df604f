#include "battle/rules/actions.h"
#include "guild/rules/actions.h"
#include "hero/rules/growth.h"
#include "tour/formation_steps.h"
#include "tour/stand_in.h"
#include "tour/unsteady_line.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// Shared by the victory and the defeat walk, which differ in the level they pass: 2 against 110.
// The wait at the end lets the result window play its timed parts before a picture is taken.
void fight(Visit& visit, int level)
{
    openSparring(visit, level, {.hero_exp = 120});
    visit.tap("duel");
    watchUntil(visit, UserBattleMgr::resultView);
    visit.wait(5);
}

const Walk victory{"result-victory", "lord60", [](Visit& visit) {
                       fight(visit, 2);
                       visit.picture("spoils");
                       visit.tap("damage_analysis");
                       visit.picture("analysis");
                       // A tap on a leader in the analysis opens the tip with that team's name,
                       // soldiers, losses and damage.
                       visit.tap("leader");
                       visit.picture("one-team");
                   }};

const Walk lineLost{"result-line-lost", "lord60", [](Visit& visit) {
                        // Asked for each request. Only the one that ends the battle has its answer
                        // replaced by an empty text; the others get a default mishap.
                        UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
                            UnsteadyLine::Mishap mishap;
                            if (request.url.ends_with(action::endBattle.name))
                                mishap.retold = [](const std::string&) { return ""; };
                            return mishap;
                        };
                        openSparring(visit, 2);
                        visit.tap("duel");
                        const auto isAsked = [&] { return visit.findText("request_kept") != nullptr; };
                        visit.waitFor("the question", isAsked, 200);
                        visit.wait();
                        // Taken away before the question is cancelled, so that what is sent on the
                        // way back is answered as usual.
                        UnsteadyLine::of(visit.device()).mishap = {};
                        visit.tapText("word_cancel");
                        visit.comeBack();
                        visit.wait(2);
                        visit.picture("news");
                    }};

// The first tap on duel meets a question, and the walk goes to adjust the team. After closing that
// window it taps again and this time chooses to fight as things are.
const Walk wornOut{"result-worn-out", "worn_army", [](Visit& visit) {
                       openSparring(visit, 110);
                       visit.tap("duel");
                       visit.picture("too-few-soldiers");
                       visit.tapText("word_adjustS");
                       visit.picture("short-team");
                       visit.tap("frame_close");
                       visit.tap("duel");
                       visit.tapText("word_battle");
                       watchUntil(visit, UserBattleMgr::resultView);
                       visit.wait();
                       // Closing the result puts up the hospital message when one of the player's
                       // own teams has an hdead above 0.
                       visit.tap("close");
                       visit.picture("no-beds");
                   }};

// The player's side of payExp: it books the same amounts in his own ledger. Each hero in the list
// must have exp_obtain, as it is read without a check; payExp sets it for all it lists.
void gainExp(Ledger& me, const BattleOrder&, const BattleServerResult& result)
{
    for (const auto& [id, hero] : result.hero_list)
        giveExp(me, id, *hero.exp_obtain);
}

void payExp(server::Call& call, const server::Fight& fight, BattleServerResult& result)
{
    // The sum grows from hero to hero: the first gets 2,000,000, the second 4,000,000, the third
    // 6,000,000.
    std::int64_t exp = 0;
    for (const std::string& id : fight.heroes()) {
        giveExp(call, id, exp += 2'000'000);
        // Asked for after giveExp, so that it is drawn up with the experience already given. It
        // replaces the whole entry, which is why exp_obtain is set afterwards.
        result.hero_list[id] = server::heroResult(call, id);
        result.hero_list[id].exp_obtain = exp;
    }
    // Two of the three places for stars get filled, so the picture shows an empty one as well.
    result.star = 2;
}

const Walk levelUp{"result-level-up", "tactician", [](Visit& visit) {
                       standIn(visit, BattleType::eveDebug, {.settle = payExp});
                       openSparring(visit, 2, {.rule = gainExp});
                       visit.tap("duel");
                       watchUntil(visit, UserBattleMgr::resultView);
                       visit.wait(3.1);
                       visit.picture("");
                   }};

// Who can neither be beaten nor beat anybody.
server::BattleSide dummy(server::Call& call, const BattleOrder&)
{
    Value team = heroTeam(call.tables(), grownHero(call.tables(), "H7", 5), 2);
    // With a billion hit points and no attack of either sort, the battle can only run until its
    // time is up. The other properties of the grown hero stay.
    team["property"].update({{"hp", 1e9}, {"hp_max", 1e9}, {"atk_p", 0}, {"atk_m", 0}});
    return {Value::array({team})};
}

const Walk timeUp{"result-time-up", "lord60", [](Visit& visit) {
                      standIn(visit, BattleType::eveDebug, {.opponent = dummy});
                      openSparring(visit, 2);
                      visit.tap("duel", 5);
                      visit.tap("skip", 0.4);
                      visit.picture("battle");
                      watchUntil(visit, UserBattleMgr::resultView);
                      visit.wait(5);
                      visit.picture("");
                  }};

HarmRank rankHarm(server::Call&)
{
    HarmRank ranking{.my_rank = 2};
    // Lowered before each row is written: Rosalind has 78130, lord60 65060, and so on down to
    // Piers with 12780. That makes lord60 second, in keeping with my_rank. Six rows reach past the
    // three medals, so numbered places are shown too.
    int harm = 91200;
    for (const char* name : {"Rosalind", "lord60", "Bertram the Bold", "Ivo", "Maud", "Piers"})
        ranking.rows[int(ranking.rows.size())] = {name, harm -= 13070};
    return ranking;
}

const Walk guildBoss{"result-guild-boss", "lord60", [](Visit& visit) {
                         standIn(visit, BattleType::pveBoss);
                         visit.server().extend(
                             [](server::Actions& actions) { actions.on(action::rankBossHarm, rankHarm); });
                         // The boss is reached through the formation window with its battle type,
                         // not through openSparring.
                         visit.get<FormationMgr>().toOpenView(FormationPath::eFormationPreWar,
                                                              {.battle = {{.battle_type = BattleType::pveBoss}}});
                         visit.wait();
                         dragTeam(visit, "slot8", "slot9");
                         visit.tap("duel");
                         watchUntil(visit, UserBattleMgr::resultView);
                         visit.wait(5);
                         visit.picture("ranking");
                     }};

const Walk defeat{"result-defeat", "lord60", [](Visit& visit) {
                      fight(visit, 110);
                      visit.picture("tips");
                  }};

}

}
