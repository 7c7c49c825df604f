#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "core/record.h"

// What the session itself learns at the sign-in. A record that names its `block` travels under that name in the basic
// information, and the server keeps it under the same name.

namespace vq
{

// Either form of a sign-in answers with this.
struct LoginReply {
    std::string access_token;
    int have_lord = 0;      // 0 for a new account
    int up_reward_type = 0; // the reward for an update: 1 can be claimed, 2 was
    std::string host;       // where the game goes on; empty for the same server
    std::string ab = "a0";
    std::string uid_w;
    Value appsid = 0; // only handed back

    static void fields(auto& f)
    {
        f("access_token", &LoginReply::access_token, needed);
        f("have_lord", &LoginReply::have_lord);
        f("up_reward_type", &LoginReply::up_reward_type);
        f("host", &LoginReply::host);
        f("ab", &LoginReply::ab);
        f("uid_w", &LoginReply::uid_w);
        f("appsid", &LoginReply::appsid);
    }
};

// The token with which the desktop's stand-in for a social network vouches for an account. It proves nothing to any
// server but the local one.
std::string standInToken(std::string_view account);

// The thanks for taking a new version of the program.
struct UpdateClaim {
    double mb_version = 0;
    static void fields(auto& f) { f("mb_version", &UpdateClaim::mb_version); }
};
struct UpdateReward {
    std::map<std::string, std::int64_t> reward;
    static void fields(auto& f) { f("reward", &UpdateReward::reward, within(0, 1'000'000'000)); }
};

// The player's purse and his privileges.
struct UserInfo {
    BindableArray<std::int64_t> score; // amounts by currency letter
    Observable<int> vip_lv{0};
    Observable<int> vip_score{0};
    Observable<int> vip_login{0};      // days in a row on which he has signed in
    Observable<int> vip_next_score{0}; // VIP points that the next of them brings

    static void fields(auto& f)
    {
        f("score", &UserInfo::score);
        f("vip_lv", &UserInfo::vip_lv);
        f("vip_score", &UserInfo::vip_score);
        f("vip_login", &UserInfo::vip_login);
        f("vip_next_score", &UserInfo::vip_next_score);
    }
};

// What the basic information holds besides the blocks of the features.
struct ActorInfo {
    static constexpr auto block = "actorInfo";

    UserInfo user_info;
    Observable<int> head_icon{0};
    BindableArray<int> special; // how many of an item with a daily limit were bought today
    Observable<int> download{0};
    std::string broadcast_url;
    int broadcast_port = 0;
    // Those who take the logs: of what a new player does, of downloads, and of the pictures that he has seen.
    std::string client_log_server_udp_url, client_log_server_url, client_log_server2_url;
    int client_log_server_udp_port = 0, client_log_server_port = 0, client_log_server2_port = 0;
    std::int64_t reg_time = 0;       // when he came for the first time
    Value app_id = 0, zone = 0;      // only handed back and shown
    int w = 0;                       // the player's world
    std::int64_t s_start_time = 0;   // when it was opened
    Observable<int> king_box_get{0}; // gifts of the king that he has opened today
    Observable<int> arena_red{0};
    Observable<int> cross_arena_red{0};
    Observable<int> arena_attack{0}; // arena battles that he has fought, ever
    Observable<int> arena_attack_win{0};
    Observable<int> arena_attack_failure{0};
    int isFirstLogin = 0;                          // 1 at the day's first sign-in, until the city has greeted him
    int svip_lv = 0;                               // at the sign-in
    Observable<std::optional<int>> first_pay_gift; // none before the first top-up; 0 while its gift waits, then 1
    Observable<std::int64_t> his_Sword{0};         // the highest combat power so far
    Observable<int> island_win{0};                 // battles that he has won on the islands
    Observable<int> island_group_help{0};          // times that he has asked his guild for revenge today
    Observable<int> island_group_revenge{0};       // times that he has taken revenge for others of it today

    static void fields(auto& f)
    {
        f("user_info", &ActorInfo::user_info, needed);
        f("head_icon", &ActorInfo::head_icon);
        f("special", &ActorInfo::special, within(0, 1'000'000));
        f("download", &ActorInfo::download);
        f("broadcast_url", &ActorInfo::broadcast_url);
        f("broadcast_port", &ActorInfo::broadcast_port);
        f("client_log_server_udp_url", &ActorInfo::client_log_server_udp_url);
        f("client_log_server_udp_port", &ActorInfo::client_log_server_udp_port);
        f("client_log_server_url", &ActorInfo::client_log_server_url);
        f("client_log_server_port", &ActorInfo::client_log_server_port);
        f("client_log_server2_url", &ActorInfo::client_log_server2_url);
        f("client_log_server2_port", &ActorInfo::client_log_server2_port);
        f("reg_time", &ActorInfo::reg_time);
        f("app_id", &ActorInfo::app_id, apart);
        f("zone", &ActorInfo::zone, apart);
        f("w", &ActorInfo::w);
        f("s_start_time", &ActorInfo::s_start_time);
        f("king_box_get", &ActorInfo::king_box_get);
        f("arena_red", &ActorInfo::arena_red);
        f("cross_arena_red", &ActorInfo::cross_arena_red);
        f("arena_attack", &ActorInfo::arena_attack, within(0, 1'000'000));
        f("arena_attack_win", &ActorInfo::arena_attack_win, within(0, 1'000'000));
        f("arena_attack_failure", &ActorInfo::arena_attack_failure, within(0, 1'000'000));
        f("isFirstLogin", &ActorInfo::isFirstLogin, apart);
        f("svip_lv", &ActorInfo::svip_lv, apart);
        f("first_pay_gift", &ActorInfo::first_pay_gift);
        f("his_Sword", &ActorInfo::his_Sword, apart);
        f("island_win", &ActorInfo::island_win, within(0, 1'000'000));
        f("island_group_help", &ActorInfo::island_group_help, within(0, 1'000'000));
        f("island_group_revenge", &ActorInfo::island_group_revenge, within(0, 1'000'000));
    }
};

// What the client keeps on the server, by type and key. The guide's progress is a plain value under "task".
struct ClientData : BindableArray<Value> {
    static constexpr auto block = "client_data";
};

}
