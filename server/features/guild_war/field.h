#pragma once

#include "server/features/guild_war/war.h"

namespace vq::server
{

// Why a lord can't do something: the numbers of the texts "group_war_1001" and so on.
enum WarRefusal {
    notOn = 1001,
    notChosen = 1002,
    sameGuild = 1003,
    isProtected = 1004,
    hasFallen = 1005,
    exitsClosed = 1006,
    noWay = 1007,
    tooFar = 1008,
    isOwnTower = 1009,
    isGone = 1010,
    tooPoor = 1011,
    tooSoon = 1012,
    stillStands = 1013,
    targetDead = 1017,
};

// The field of a war at one moment: what lords do there, and what time does. Players on it hear of everything.
//
// Actions give a WarRefusal, or 0.
class WarField
{
public:
    WarField(Call& its, War& which, WarHost& itsHost);

    Call& call;
    War& war;
    WarGround& ground;

    // Everybody takes his stand in his camp.
    void muster();
    // One more. When all places are taken he gets that of the weakest lord whom nobody plays, or else of a weaker
    // player; false when there is none.
    bool enlist(const std::string& uid, int group);
    // Lets time pass, second by second.
    void pass(std::int64_t until);
    std::int64_t now() const { return now_; }
    WarRanking standings() const;

    // ---- What a lord does

    int walk(const std::string& uid, Cell target);
    int jump(const std::string& uid);
    int take(const std::string& uid, int blessing);
    int seize(const std::string& uid, int tower);
    int strike(const std::string& uid, const std::string& foe);
    int strikeGuard(const std::string& uid, int guard);
    // What somebody has asked for before he could know that he is in a fight is void. It would cost him the peace in
    // which he watches it.
    bool isHeard(const Warrior& warrior) const;
    // The fight that he has just begun, for him to watch.
    WarFight shown;

    void bless(const std::string& uid, const std::string& blessing);
    void revive(const std::string& uid);
    // A player comes onto the map, or leaves it.
    void appear(const std::string& uid);
    void vanish(const std::string& uid);
    // The same for one who hasn't wanted it, and hears of it.
    void dismiss(const std::string& uid);

    // ---- What can be seen

    Warrior& of(const std::string& uid) { return war.warriors.at(uid); }
    Cell placeOf(const Warrior& warrior) const { return placeAt(warrior, now_); }
    // Whether he has come so near to a place, or will have within a second: clocks count whole ones.
    bool isNear(const Warrior& warrior, Cell place, int reach) const;
    bool isInCamp(const Warrior& warrior) const;
    bool areExitsOpen() const { return now_ >= war.start + warCampTime; }
    // Whether a player is there to see it. Else nobody finds his way around trees, and fights are decided by lot.
    bool isSeen() const { return !watchers_.empty(); }
    WarEntered toldTo(const std::string& uid);

    // ---- What is told

    template <class Told>
    void tellAll(const LinePush<war::line, Told>& message, const std::type_identity_t<Told>& told,
                 const std::string& butHim = {})
    {
        for (const std::string& uid : watchers_)
            if (uid != butHim)
                call.push(uid, message, told);
    }

private:
    struct Bout {
        bool isWon = false;         // by the attacker
        double own = 0, others = 0; // what is left of both armies
        Value start = {};           // with the replay; none when nobody saw it
    };

    float paceOf(const Warrior& warrior) const;
    // Where he is at a moment, and how many turns he has passed.
    std::pair<Cell, std::size_t> wayOf(const Warrior& warrior, std::int64_t moment) const;
    Cell placeAt(const Warrior& warrior, std::int64_t moment) const { return wayOf(warrior, moment).first; }
    // What is left of his way begins here and now. After a change of pace its end has to be worked out anew.
    void settle(Warrior& warrior);
    void timeWay(Warrior& warrior);
    void halt(Warrior& warrior);
    void stand(const std::string& uid, Cell cell);

    void second();
    void live(const std::string& uid);
    bool belongs(const std::string& uid);
    void payTowers();
    void renewSpots();
    int stage() const;

    void capture(const std::string& uid);
    void endSeizing(const std::string& uid);
    void tellTower(const std::string& uid, int tower, std::uint8_t type, int score = 0);
    void tellState(const std::string& uid, const WarAttributes& more = {});
    void earn(const std::string& uid, int score);

    BattleSide armyOf(const std::string& uid);
    Bout fightOut(BattleSide own, BattleSide others, double ownHealth, double othersHealth);
    static Bout decide(double own, double others, double ownHealth, double othersHealth);
    void watch(const std::string& uid, const Bout& bout);
    void triumph(const std::string& uid, double left);
    void fall(const std::string& uid);
    double restShare(int ofGroup) const;

    WarActor actorOf(const std::string& uid);
    void findWatchers();

    static constexpr double leastHealth = 0.01;    // of a living army
    static constexpr int reachOfTower = 11;        // in cells; things and lords are tapped from where the client stops
    static constexpr std::int64_t safeAtFirst = 8; // seconds

    WarHost& host_;
    std::int64_t now_;
    std::vector<std::string> watchers_; // players whose line is open
};

// What an invented lord does next.
void think(WarField& field, const std::string& uid);

}
