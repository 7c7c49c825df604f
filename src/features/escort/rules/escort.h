#pragma once

#include "lord/rules/player_picture.h"

// What the server says of the treasure that carts take across the land.

namespace vq
{

// How the player's own cart and his robberies stand.
struct EscortView {
    enum State { none, underWay = 1, arrived };

    std::string host; // nobody connects to it
    int port = 0;
    int escort_num = 0, rob_num = 0;
    std::int64_t rob_next_time = 0; // seconds until he may rob again
    int fn = none;
    std::int64_t last_time = 0; // until his cart arrives

    static void fields(auto& f)
    {
        f("host", &EscortView::host, unread);
        f("port", &EscortView::port, unread);
        f("escort_num", &EscortView::escort_num);
        f("rob_num", &EscortView::rob_num);
        f("rob_next_time", &EscortView::rob_next_time, within(0, 366 * 86400));
        f("fn", &EscortView::fn);
        f("last_time", &EscortView::last_time, within(0, 366 * 86400));
    }
};

// Somebody who is there and could come along.
struct EscortMate : PlayerPicture {
    std::string uid_w;
    int lv = 1;
    std::int64_t sword = 0;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("uid_w", &EscortMate::uid_w);
        f("lv", &EscortMate::lv);
        f("sword", &EscortMate::sword);
    }
};

// What he could set out with.
struct EscortLoad {
    std::int64_t escort_gold = 0;
    int escort_num = 0;
    std::int64_t last_time = 0;
    int box_id = 0;
    std::map<std::string, EscortMate> online_user;

    static void fields(auto& f)
    {
        f("escort_gold", &EscortLoad::escort_gold);
        f("escort_num", &EscortLoad::escort_num);
        f("last_time", &EscortLoad::last_time, within(0, 366 * 86400));
        f("box_id", &EscortLoad::box_id);
        f("online_user", &EscortLoad::online_user);
    }
};

// What another answer brings anew of it.
struct EscortLoadNews {
    std::optional<std::int64_t> escort_gold;
    std::optional<int> box_id;

    static void fields(auto& f)
    {
        f("escort_gold", &EscortLoadNews::escort_gold);
        f("box_id", &EscortLoadNews::box_id);
    }
};

struct EscortBox {
    int box_id = 0;
    static void fields(auto& f) { f("box_id", &EscortBox::box_id, needed); }
};
struct EscortGold {
    int num = 1;
    static void fields(auto& f) { f("num", &EscortGold::num, needed); }
};
struct OfEscortPlayer {
    std::string uid_w;
    static void fields(auto& f) { f("uid_w", &OfEscortPlayer::uid_w, needed); }
};

}
