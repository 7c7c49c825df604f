#pragma once

#include "server/features/battle/battles.h"
#include "server/features/walking/map_room.h"
#include "world_boss/rules/actions.h"
#include "world_boss/rules/messages.h"

// The giants come every day, each at his hour. What nobody has seen of a visit is worked out when somebody asks: thirty
// of the lords whom nobody plays strike from the first minute on, and alone they need half of the giant's time.

namespace vq::server
{

// When which giant comes, and with whom. No two of them are there at once.
struct BossHour {
    static constexpr auto table = "worldboss_hour";

    int hour = 0;
    std::string giant;
    std::vector<std::string> beasts;

    static void fields(auto& f)
    {
        f("hour", &BossHour::hour, needed);
        f("giant", &BossHour::giant, needed);
        f("beasts", &BossHour::beasts, needed);
    }
};

// The last visit of a giant.
struct Hunt {
    static constexpr auto block = "world_boss";

    struct Beast {
        std::string kind;
        std::int64_t hp = 0, hpMax = 0;

        static void fields(auto& f)
        {
            f("kind", &Beast::kind);
            f("hp", &Beast::hp);
            f("hpMax", &Beast::hpMax);
        }
    };
    struct Hunter {
        std::int64_t harm = 0, gid = 0; // the guild that he had at his first blow

        static void fields(auto& f)
        {
            f("harm", &Hunter::harm);
            f("gid", &Hunter::gid);
        }
    };
    // A lord whom nobody plays, and what his blow usually takes.
    struct Ally {
        std::string uid;
        std::int64_t blow = 0;

        static void fields(auto& f)
        {
            f("uid", &Ally::uid);
            f("blow", &Ally::blow);
        }
    };

    int number = 0; // the giant's
    std::int64_t start = 0;
    int foeLevel = 1;            // as strong are the creatures
    std::map<int, Beast> beasts; // by place, the giant among them
    std::map<std::string, Hunter> hunters;
    std::vector<Ally> allies;
    std::int64_t reached = 0; // until then the allies have struck
    std::int64_t ended = 0;   // 0 while it goes on
    std::string lastBlow;     // whose it was; empty when the giant has gone by himself
    int announced = 0;        // the notice that the chat has had last

    Beast& giant() { return beasts[giantPlace]; }
    const Beast& giant() const { return beasts.at(giantPlace); }
    bool isShielded() const;
    // When an ally comes, in seconds from the start, and whom he strikes now: all of it follows from his number.
    static std::int64_t arrivalOf(std::size_t ally);
    int targetOf(std::size_t ally) const;
    // As players see it; with it grows what he pays.
    int level() const { return std::max(1, foeLevel / 4); }

    static void fields(auto& f)
    {
        f("number", &Hunt::number);
        f("start", &Hunt::start);
        f("foeLevel", &Hunt::foeLevel);
        f("beasts", &Hunt::beasts);
        f("hunters", &Hunt::hunters);
        f("allies", &Hunt::allies);
        f("reached", &Hunt::reached);
        f("ended", &Hunt::ended);
        f("lastBlow", &Hunt::lastBlow);
        f("announced", &Hunt::announced);
    }
};

// Who has done the most harm, first: lords by uid, and guilds by number.
std::vector<std::pair<std::string, std::int64_t>> lordsByHarm(const Hunt& hunt);
std::vector<std::pair<std::int64_t, std::int64_t>> guildsByHarm(const Hunt& hunt);

// What a lord's own visit to the map has left with him.
struct HuntersRest {
    static constexpr auto block = "world_boss_rest";

    std::int64_t visit = 0; // the start of the visit for which the rest counts
    std::int64_t until = 0; // he can strike again
    int inspired = 0;

    static void fields(auto& f)
    {
        f("visit", &HuntersRest::visit);
        f("until", &HuntersRest::until);
        f("inspired", &HuntersRest::inspired);
    }
};
HuntersRest& restOf(Call& call, const Hunt& hunt);

// The map on which they are fought.
class HuntingGround
{
public:
    explicit HuntingGround(AutoFight fight) : fight_(std::move(fight)) {}

    // A giant's last visit, or the one that he is on, as it stands by now.
    Hunt& visitOf(Call& call, int number);
    // Null while none of them is there.
    Hunt* running(Call& call);
    std::int64_t nextVisit(Call& call, int number);

    // ---- What players on the map do
    void enter(Call& call);
    void strike(Call& call, const Blow& blow);
    void walk(Call& call, const Steps& way);
    void leave(Call& call);

    // From time to time, as long as somebody watches: the others go on.
    void beat(Call& call);
    // The same for the chat, which hears how a giant fares.
    void spreadNews(Call& call);

private:
    std::int64_t lastVisit(Call& call, int number);
    void begin(Call& call, Hunt& hunt, int number, std::int64_t start);
    std::int64_t usualBlow(Call& call, const Hunt& hunt, const std::string& lord);
    BattleSide campOf(Call& call, const Hunt& hunt, int place);
    static std::int64_t harmIn(const Fight& fight);

    void goOn(Call& call, Hunt& hunt);
    void hurt(Call& call, Hunt& hunt, int place, std::int64_t harm);
    void finish(Call& call, Hunt& hunt);

    // ---- What players on the map see. Of a visit that they aren't at they hear nothing.
    bool isSeen(const Hunt& hunt) const { return hunt.start == onMap_ && room_.size() > 0; }
    template <class Told>
    void tellAll(Call& call, const Hunt& hunt, const LinePush<giants::line, Told>& message,
                 const std::type_identity_t<Told>& told = {}) const
    {
        if (isSeen(hunt))
            room_.tellAll(call, message, told);
    }
    void tellBlow(Call& call, const Hunt& hunt, const Hunt::Beast& beast, std::int64_t harm);
    void comeOnMap(Call& call, const Hunt& hunt, std::size_t ally);
    BossMapActor allyOnMap(Call& call, const Hunt& hunt, std::size_t ally);
    void moveAllies(Call& call, const Hunt& hunt);
    void tellRanks(Call& call, const Hunt& hunt);
    void nextBeat(Call& call);

    AutoFight fight_;
    MapRoom room_;
    std::int64_t onMap_ = 0;                // the start of the visit for which the players are there
    std::map<std::string, MapPoint> stood_; // where players were when they left
    std::int64_t nextBeat_ = 0;
    std::int64_t toldHarm_ = 0; // the harm in the ranking that was told last
};

// ---- The other parts of addWorldBoss

// A visit is over: letters for the hunters, chests for their guilds.
void payHunters(Call& call, const Hunt& hunt);
void addBossSpoils(Actions& actions, std::shared_ptr<HuntingGround> ground);

}
