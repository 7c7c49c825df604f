#pragma once

#include "battle/rules/battle_order.h"
#include "island/rules/points.h"
#include "lord/rules/player_picture.h"

// A lord's islands as client and server speak of them. Each lord has a map of his own, on which others hold points.

namespace vq
{

enum class OCCUPIED_BY { eNpc, eOther, eMine };

// Another lord who holds a point.
struct IslandHolder : PlayerPicture {
    std::string name;
    int lv = 0;                     // 0: the server doesn't say
    std::int64_t end_safe_time = 0; // until then nobody may attack him

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("name", &IslandHolder::name);
        f("lv", &IslandHolder::lv);
        f("end_safe_time", &IslandHolder::end_safe_time);
    }
};

struct IslandPoint {
    OCCUPIED_BY occupied_by = OCCUPIED_BY::eNpc;
    std::optional<IslandHolder> occupy;
    int lv = 1;
    std::int64_t change_time = 0; // seconds until the player may look for another rival there

    bool isMine() const { return occupied_by == OCCUPIED_BY::eMine; }
    // The lord who holds it; null for guards, of whom a server may tell the level in his place.
    const IslandHolder* lord() const { return occupied_by == OCCUPIED_BY::eOther && occupy ? &*occupy : nullptr; }
    // Whether the same one holds it in the same way.
    bool sameHolder(const IslandPoint& other) const;

    static void fields(auto& f)
    {
        // Other lords take, leave and raise points without the client hearing of it, so both sides may differ here.
        f("occupied_by", &IslandPoint::occupied_by, apart);
        f("occupy", &IslandPoint::occupy, apart);
        f("lv", &IslandPoint::lv, apart);
        f("change_time", &IslandPoint::change_time, apart);
    }
};

struct IslandView {
    static constexpr auto block = "islandView";

    BindableArray<IslandPoint> builds; // those in sight
    Observable<std::int64_t> medal{0};
    Observable<std::int64_t> end_safe_time{0}; // of the player's own protection
    Observable<int> safe_time_buy_num{0};
    std::int64_t coffer_refresh_time = 0; // seconds until all gold points have new holders; -1: never
    std::int64_t ore_refresh_time = -1;   // the same for the mines

    static void fields(auto& f)
    {
        f("builds", &IslandView::builds);
        f("medal", &IslandView::medal, within(0, mostOfAnything));
        f("end_safe_time", &IslandView::end_safe_time);
        f("safe_time_buy_num", &IslandView::safe_time_buy_num);
        f("coffer_refresh_time", &IslandView::coffer_refresh_time, apart);
        f("ore_refresh_time", &IslandView::ore_refresh_time, apart);
    }
};

// Some points anew: after the fog has lifted, with another rival, or because time has changed them.
struct IslandNews {
    std::map<std::string, IslandPoint> builds;
    std::optional<std::int64_t> retain_time; // seconds until the next refresh of the kind that was asked for

    static void fields(auto& f)
    {
        f("builds", &IslandNews::builds);
        f("retain_time", &IslandNews::retain_time);
    }
};

// ---- Spying

struct SpiedLord : PlayerPicture {
    std::string name, uid;
    int lv = 1;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("name", &SpiedLord::name, needed);
        f("uid", &SpiedLord::uid);
        f("lv", &SpiedLord::lv);
    }
};

// What a spy has seen.
struct SpyReport {
    std::int64_t sword = 0;
    Value hformation = Value::object(); // see `defence`
    Items reward;                       // of a victory
    std::int64_t change_time = 0;       // as in IslandPoint
    std::string gname;                  // the holder's guild
    std::int64_t medal = 0;
    std::vector<std::string> hero_list; // those who may guard a point of the player's own
    std::optional<SpiedLord> lord;      // on whom he would take revenge
    std::optional<int> type;            // SpyOn::revenge for such a report

    // These don't travel.
    std::int64_t time = 0; // of the report
    EnemyFormation defence;
    int guardLevel = 1;

    static void fields(auto& f)
    {
        f("sword", &SpyReport::sword, within(0, mostOfAnything));
        f("hformation", &SpyReport::hformation);
        f("reward", &SpyReport::reward, within(0, mostOfAnything));
        f("change_time", &SpyReport::change_time);
        f("gname", &SpyReport::gname);
        f("medal", &SpyReport::medal, within(0, mostOfAnything));
        f("hero_list", &SpyReport::hero_list);
        f("lord", &SpyReport::lord);
        f("type", &SpyReport::type, unread);
    }
};
// Fills in what doesn't travel. Where the guards are told as bare ids, they are those of this level.
void understand(Tables& tables, SpyReport& report, int guardLevel, std::int64_t now);

// One of the guards whom nobody leads, as he is at a level from 1 to 80.
Hero guardHero(Tables& tables, const std::string& id, int level);

// ---- Requests

struct RefreshIsland {
    static constexpr int gold = 1, minerals = 2;

    int type = gold;
    static void fields(auto& f) { f("type", &RefreshIsland::type, needed); }
};

struct UnlockCloud {
    std::string cloud_id;
    static void fields(auto& f) { f("cloud_id", &UnlockCloud::cloud_id, needed); }
};

struct OfPoint {
    std::string b_id;
    int type = 1; // IslandProduce::func_type

    static void fields(auto& f)
    {
        f("b_id", &OfPoint::b_id, needed);
        f("type", &OfPoint::type, needed);
    }
};

// A point, or with type 3 another lord, for revenge.
struct SpyOn {
    static constexpr int revenge = 3;

    std::optional<std::string> b_id, fid_w;
    int type = 1;

    static void fields(auto& f)
    {
        f("b_id", &SpyOn::b_id);
        f("fid_w", &SpyOn::fid_w);
        f("type", &SpyOn::type, needed);
    }
};

struct SetGuard {
    std::string b_id;
    SlotArrangement form_json;

    static void fields(auto& f)
    {
        f("b_id", &SetGuard::b_id, needed);
        f("form_json", &SetGuard::form_json, needed);
    }
};
struct GuardSet {
    std::map<std::string, Value> order;
    static void fields(auto& f) { f("order", &GuardSet::order); }
};

// What the player's points have yielded since he was last there.
struct IslandYield {
    Items reward;
    bool can_get_reward = false;

    static void fields(auto& f)
    {
        f("reward", &IslandYield::reward, within(0, mostOfAnything));
        f("can_get_reward", &IslandYield::can_get_reward);
    }
};

// What has been fetched of it.
struct YieldFetched {
    Items reward;
    Value delay; // of the window's end

    static void fields(auto& f)
    {
        f("reward", &YieldFetched::reward, within(0, mostOfAnything));
        f("delay", &YieldFetched::delay, unread);
    }
};

// Takes the points that the server tells anew. `refreshed` is the type of a refresh that was asked for: then the time
// of the next one is taken, too. liftFog also pays for the sight of a new point.
void hearOfPoints(Ledger& me, const IslandNews& news, int refreshed = 0);
void liftFog(Ledger& me, const UnlockCloud& asked, const IslandNews& news);

// What another lord has carried off, the medals among it.
void sufferLosses(Ledger& me, const Items& taken);

// What a battle for a point changes on the player's side; he has so many medals now.
void settleIslandBattle(Ledger& me, const std::string& point, const BattleServerResult& result, std::int64_t medals);

}
