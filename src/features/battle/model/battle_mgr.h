#pragma once

#include "battle/model/battle_args.h"
#include "battle/rules/battle_order.h"
#include "game/server_action.h"
#include "guild/rules/boss.h"

namespace vq
{

// A battle that a feature wants, and what the feature does about it. Every step may be left out. They are called long
// after the window that asked has gone, so they belong to a manager.
struct BattleRequest {
    BattleOrder order;

    // What the result changes besides the soldiers; the server has called the same rule. Without one the drops go into
    // the bag.
    std::function<void(Ledger& me, const BattleOrder&, const BattleServerResult&)> rule;
    // What follows, before the result is shown: events, other requests.
    std::function<void(const BattleOrder&, const BattleServerResult&)> done;
    // The start or the result was refused; the player has been told.
    std::function<void()> refused;
    // Whether a lost battle may be fought again. If not, it has told the player why.
    std::function<bool()> mayFightAgain;
    // When he is back in the scene that he came from: opens the windows that he left.
    std::function<void()> back;

    // Nobody watches: a worker fights it, heroes use their skills as soon as they can, and the player stays where he
    // is.
    bool unwatched = false;
    std::int64_t hero_exp = 0; // what the result shows for each hero where the server doesn't say
    Items earned;              // what a victory brings besides its drops, shown with them
    std::string scene_id;      // where to come back to; the scene that he is in unless told
};

// A battle that is only watched.
struct BattleReplay {
    BattleType battle_type = BattleType::pvpArena;
    Value start; // with its "replay"
    std::string map_id, enemyName, guildName;
    std::function<void()> back;
};

// One battle, from the request until the next battle takes its place.
struct LastBattle {
    BattleRequest request;
    Value start; // with the player's uses of skills once it is over
    std::optional<sim::BattleStatistics> statistics;
    std::optional<BattleServerResult> result;
    std::optional<HarmRank> harmRank;
    std::string enemyName, guildName;
    int watchedFrom = ownCamp; // the enemy's camp for an attack on the player
    bool isHistory = false;    // it was fought some other time
    bool isPast = false;       // he, or somebody else, has seen it before
    bool timeUp = false;       // both armies still stood
    bool isTest = false;       // no server hears of it
};

// Leads every battle from the request to the way back: asks for the start data, opens the scene, reports the record,
// hands the result to whoever asked, and shows it.
//
// The way back to a scene other than the city is the route "back_to_" and the scene's name, with `win` after a result.
class UserBattleMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "battle";
    static constexpr const char *resultView = "app.View.dungeon.BattleResultView",
                                *analysisView = "app.View.dungeon.BattleDamageAnalysis";
    explicit UserBattleMgr(Game& its);
    void onLogin(const LoginBlocks& blocks, Hold) override;

    // Starts a battle of any kind, also one that the server fights. Formation screens call it with the player's choice.
    void startBattleToServer(BattleRequest request);
    // Start data that is at hand already, as the prologue's.
    void startBattle(BattleRequest request, Value start);
    // A stored battle by its key; `more` are further parameters.
    void pkPlayBack(BattleReplay replay, const std::string& pk_key, Value more = Value::object());
    void playBack(BattleReplay replay);

    // Null before the first one.
    const LastBattle* last() const { return last_.get(); }

    // ---- For the result's windows
    void replayLastBattle();
    void fightAgain();
    void showDamageAnalysis();
    void quitBattleScene();

    // The tasks set this while the news of a completed task waits; the result comes after TASK_COMPLETE_EFT_OVER.
    bool bShowTaskComplete = false;
    // For developers: no battle is reported, and each leads out at its end.
    bool direct_fight = false;
    void startTestBattle(BattleRequest request, Value start);

private:
    // Parameters, and the battle that they are for.
    struct Asked : std::map<std::string, Value> {
        Asked() = default;
        Asked(const Value& params, std::shared_ptr<LastBattle> its);
        std::shared_ptr<LastBattle> battle;
    };

    std::shared_ptr<LastBattle> plan(BattleRequest request) const;
    std::shared_ptr<LastBattle> plan(const BattleReplay& replay) const;
    const BattleKind& kindOf(const LastBattle& battle) const;
    void begun(const std::shared_ptr<LastBattle>& battle, const Value& start);
    void fightUnwatched(const std::shared_ptr<LastBattle>& battle);
    void watch(const std::shared_ptr<LastBattle>& battle, const Value& start);
    void show(std::shared_ptr<LastBattle> battle, bool isReplay);
    void battleEnd(const BattleOutcome& outcome, bool isReplay);
    void report(const std::shared_ptr<LastBattle>& battle, const std::optional<std::string>& record);
    void settle(Ledger& me, const LastBattle& battle, const Value& info) const;
    void settled(const std::shared_ptr<LastBattle>& battle, const Value& info);
    void saveFormation(Ledger& me, const LastBattle& battle) const;
    void formationSaved(LastBattle& battle);
    void refused(const LastBattle& battle, const std::string& msg);
    void showBattleEndResult();
    void openResult();

    ServerAction<Asked, Value>::How reporting(bool isKept);

    // The record of a battle that was fought here must not get lost (attack_). A battle that the server fights can
    // simply be ordered again (order_).
    const ServerAction<Asked, Value> attackPreInfo_, attack_, order_, playBack_;
    const ServerAction<Asked, HarmRank> harmRank_;
    std::shared_ptr<LastBattle> last_;
    Owner showing_; // of all that waits within one battle's scene
};

}
