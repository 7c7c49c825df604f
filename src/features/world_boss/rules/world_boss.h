#pragma once

#include "lord/rules/player_picture.h"
#include "session/rules/ledger.h"

// Giants who come to the realm, each at an hour of his own, and whom all lords fight together on one map. What the
// windows ask about them, and what their tables say.

namespace vq
{

// ---- The giants as the windows know them

struct WorldBoss {
    struct Champion {
        std::string gname, name;

        static void fields(auto& f)
        {
            f("gname", &Champion::gname);
            f("name", &Champion::name);
        }
    };

    std::string id;             // his kind
    int on = 0;                 // 1 while he can be fought
    std::int64_t last_time = 0; // seconds until he goes, or until he comes
    int lv = 1;
    std::int64_t hp = 0, hp_max = 0;
    std::map<int, Champion>
        last_data; // of his last visit: 1 the best guild, 2 the best lord, 3 who struck the last blow

    double ends = 0; // last_time on the server's clock

    static void fields(auto& f)
    {
        f("id", &WorldBoss::id);
        f("on", &WorldBoss::on);
        f("last_time", &WorldBoss::last_time, within(0, 30 * 86400));
        f("lv", &WorldBoss::lv, within(1, 10'000));
        f("hp", &WorldBoss::hp, within(0, mostOfAnything));
        f("hp_max", &WorldBoss::hp_max, within(0, mostOfAnything));
        f("last_data", &WorldBoss::last_data);
        f("ends", &WorldBoss::ends, clientOnly);
    }
};

struct WorldBosses {
    std::string host;
    int port = 0;
    std::map<int, WorldBoss> boss_list; // by number, which all requests about one name
    int inspire_num = 0;

    static void fields(auto& f)
    {
        f("host", &WorldBosses::host);
        f("port", &WorldBosses::port);
        f("boss_list", &WorldBosses::boss_list);
        f("inspire_num", &WorldBosses::inspire_num, within(0, 10'000));
    }
};

struct OfWorldBoss {
    int game_num = 0;
    static void fields(auto& f) { f("game_num", &OfWorldBoss::game_num, needed); }
};

// ---- The record of a fight that is over

struct BossRecord {
    // The first three, and then whoever struck the last blow.
    struct Fighter : PlayerPicture {
        int rank = 0;
        std::string name, g_name;
        std::int64_t harm = 0;

        static void fields(auto& f)
        {
            PlayerPicture::fields(f);
            f("rank", &Fighter::rank);
            f("name", &Fighter::name);
            f("g_name", &Fighter::g_name);
            f("harm", &Fighter::harm);
        }
    };
    struct Troop {
        int rank = 0;
        std::string g_name, cu_name; // the guild's and its president's
        std::int64_t harm = 0, gid = 0;

        static void fields(auto& f)
        {
            f("rank", &Troop::rank);
            f("g_name", &Troop::g_name);
            f("cu_name", &Troop::cu_name);
            f("harm", &Troop::harm);
            f("gid", &Troop::gid);
        }
    };

    std::vector<Fighter> rank;
    std::vector<Troop> group_rank;
    int my_rank = 0;
    std::int64_t my_harm = 0;
    std::int64_t end_time = 0; // seconds that it lasted

    static void fields(auto& f)
    {
        f("rank", &BossRecord::rank);
        f("group_rank", &BossRecord::group_rank);
        f("my_rank", &BossRecord::my_rank);
        f("my_harm", &BossRecord::my_harm);
        f("end_time", &BossRecord::end_time, within(0, 30 * 86400));
    }
};
// The row of the last blow among the fighters.
inline constexpr int lastBlowRow = 4;

// ---- The chests that a guild has won, for its leaders to hand out

struct BossChests {
    std::string box_id;
    int box_num = 0;

    static void fields(auto& f)
    {
        f("box_id", &BossChests::box_id);
        f("box_num", &BossChests::box_num, within(0, 1'000'000));
    }
};
struct BossSpoils {
    struct Member : PlayerPicture {
        int rank = 0;
        std::string name, uid_w;
        std::int64_t harm = 0;

        static void fields(auto& f)
        {
            PlayerPicture::fields(f);
            f("rank", &Member::rank);
            f("name", &Member::name);
            f("uid_w", &Member::uid_w);
            f("harm", &Member::harm);
        }
    };

    std::map<std::string, BossChests> reward;
    std::map<std::string, Member> group_info;
    int group_rank = 0;

    static void fields(auto& f)
    {
        f("reward", &BossSpoils::reward);
        f("group_info", &BossSpoils::group_info);
        f("group_rank", &BossSpoils::group_rank);
    }
};

struct AllotChest {
    std::string uid_w, box_id;
    int game_num = 0;

    static void fields(auto& f)
    {
        f("uid_w", &AllotChest::uid_w, needed);
        f("box_id", &AllotChest::box_id, needed);
        f("game_num", &AllotChest::game_num, needed);
    }
};

struct ChestsAllotted {
    // `name` gave, `f_name` received; each has his post before his name, see postWord.
    struct Entry {
        std::int64_t time = 0;
        std::string name, f_name, box_id;
        int f_status = 0, status = 0; // the giver's and the receiver's

        static void fields(auto& f)
        {
            f("time", &Entry::time);
            f("name", &Entry::name);
            f("f_name", &Entry::f_name);
            f("box_id", &Entry::box_id);
            f("f_status", &Entry::f_status);
            f("status", &Entry::status);
        }
    };
    std::vector<Entry> allot_log;

    static void fields(auto& f) { f("allot_log", &ChestsAllotted::allot_log); }
};
// The title of a post as this log counts them: 1 is the president, 4 a plain member.
const char* postWord(int status);

// ---- Tables

struct BossRules {
    static constexpr auto table = "worldboss_general";

    using Place = std::map<std::string, int>; // x and y in pixels, from the map's left top

    int a = 0, b = 0, inspire_price_max = 0; // the first inspiration costs a, each further one b more, up to a limit
    double inspire_rate = 0;                 // more attack for each
    int revive_price = 0;
    std::map<int, Place> pos_list;

    int stays = 0;   // seconds
    int revives = 0; // seconds for which a lord rests after a lost fight
    Place gate;      // where he enters

    int inspirePrice(int bought) const
    {
        return int(std::min<std::int64_t>(a + std::int64_t(b) * bought, inspire_price_max));
    }
    double bonus(int bought) const { return std::min(1.0, inspire_rate * bought); }

    static void fields(auto& f)
    {
        f("a", &BossRules::a, needed);
        f("b", &BossRules::b, needed);
        f("inspire_price_max", &BossRules::inspire_price_max, needed);
        f("inspire_rate", &BossRules::inspire_rate, needed);
        f("revive_price", &BossRules::revive_price, needed);
        f("pos_list", &BossRules::pos_list, needed);
        f("stays", &BossRules::stays);
        f("revives", &BossRules::revives);
        f("gate", &BossRules::gate);
    }
};
const BossRules& worldBossRules(Tables& tables);

// A kind of giant or beast.
struct BossKind {
    static constexpr auto table = "worldboss_barrier";

    std::vector<std::string> formation; // the fifth is the creature as which it is seen
    std::string team;                   // a row of barrier_h: how it fights

    static void fields(auto& f)
    {
        f("formation", &BossKind::formation, needed);
        f("team", &BossKind::team);
    }
};
// The creature as which a kind is seen; empty for one that nobody knows.
std::string creatureOf(Tables& tables, const std::string& kind);

// The last place of a band that holds for all places from its first on.
inline constexpr int andBeyond = 9999;

struct BossReward {
    static constexpr auto table = "worldboss_reward";

    struct Good {
        std::string item;
        double a = 0, b = 0; // so many at level 1, and so many more with each level

        static void fields(auto& f)
        {
            f("item", &Good::item, needed);
            f("a", &Good::a, needed);
            f("b", &Good::b);
        }
    };
    struct Band {
        int start_rank = 0, end_rank = 0;
        std::vector<Good> reward;

        Items at(int level) const;

        static void fields(auto& f)
        {
            f("start_rank", &Band::start_rank);
            f("end_rank", &Band::end_rank);
            f("reward", &Band::reward, needed);
        }
    };

    std::vector<Band> person, kill, guilds;

    static void fields(auto& f)
    {
        f("person", &BossReward::person);
        f("kill", &BossReward::kill);
        f("union", &BossReward::guilds);
    }
};
// What a place brings; nothing beyond the last band.
Items rewardOf(const std::vector<BossReward::Band>& bands, int place, int level);

// ---- What is paid

void payInspiration(Ledger& me, int bought);
void payRevival(Ledger& me);

}
