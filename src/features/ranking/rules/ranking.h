#pragma once

#include "lord/rules/player_picture.h"

namespace vq
{

// What lords and guilds are compared by: in their own world, and in all of those that make war on each other.
enum class Ranking { power = 1, lordLevel, castleLevel, warGuilds, warPower, warLordLevel, warCastleLevel };

struct AskRanking {
    Ranking type = Ranking::power;
    int page = 1;

    static void fields(auto& f)
    {
        f("type", &AskRanking::type);
        f("page", &AskRanking::page);
    }
};

// A lord, or a guild with the fields from `g_name` on.
struct Ranked : PlayerPicture {
    int rank = 0;
    std::string name;
    std::optional<std::string> gname; // his guild's
    std::string uid_w;
    std::optional<int> s_id; // the number of his world, if his id doesn't tell
    std::optional<std::int64_t> sword;
    std::optional<int> lv, cityLv;

    std::optional<std::string> g_name, cu_name, g_img; // cu_name is its president
    std::optional<std::int64_t> gid, g_sword;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("rank", &Ranked::rank);
        f("name", &Ranked::name);
        f("gname", &Ranked::gname);
        f("uid_w", &Ranked::uid_w);
        f("s_id", &Ranked::s_id);
        f("sword", &Ranked::sword);
        f("lv", &Ranked::lv);
        f("cityLv", &Ranked::cityLv);
        f("g_name", &Ranked::g_name);
        f("cu_name", &Ranked::cu_name);
        f("g_img", &Ranked::g_img);
        f("gid", &Ranked::gid);
        f("g_sword", &Ranked::g_sword);
    }
};

struct RankingAnswer {
    int page = 1, page_max = 1;
    std::vector<Ranked> rank_list;
    std::optional<std::string> my_rank; // 0 for none

    static void fields(auto& f)
    {
        f("page", &RankingAnswer::page);
        f("page_max", &RankingAnswer::page_max);
        f("rank_list", &RankingAnswer::rank_list);
        f("my_rank", &RankingAnswer::my_rank);
    }
};

}
