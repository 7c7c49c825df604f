#pragma once

#include "session/rules/ledger.h"

// The peerage: prestige that the server awards, the ladder of titles that it leads up, and the store that they open.

namespace vq
{

// Titles are counted from 1, which everybody has.
int topPeerage(Tables& tables);
std::int64_t prestigeNeed(Tables& tables, int title);
// The highest title that so much prestige reaches.
int peerageAt(Tables& tables, std::int64_t prestige);

// Where a lord stands.
struct Nobility {
    int lv = 1;
    std::int64_t exp = 0; // all his prestige
    int show = 0;         // 1: his avatar wears the title's badge

    static void fields(auto& f)
    {
        f("lv", &Nobility::lv);
        f("exp", &Nobility::exp, within(0, mostOfAnything));
        f("show", &Nobility::show);
    }
};
struct NobilityView {
    Nobility nobility;
    static void fields(auto& f) { f("nobility", &NobilityView::nobility); }
};
struct ShowNobility {
    int show = 0;
    static void fields(auto& f) { f("show", &ShowNobility::show, needed); }
};

// What a message COM_REFRESH_INF is about.
enum class COM_REFRESH_TYPE { GIFT_SENDER_INFO = 5, PEERAGE_ADD };
struct CommonRefresh {
    int type = 0; // a COM_REFRESH_TYPE, or a message for somebody else
    static void fields(auto& f) { f("type", &CommonRefresh::type); }
};

// The message of a gain, with where he stands after it.
struct PrestigeGained : Nobility {
    COM_REFRESH_TYPE type = COM_REFRESH_TYPE::PEERAGE_ADD;
    std::int64_t add_exp = 0;

    static void fields(auto& f)
    {
        Nobility::fields(f);
        f("type", &PrestigeGained::type);
        f("add_exp", &PrestigeGained::add_exp, within(0, mostOfAnything));
    }
};

// An offer of the store, from "1".
struct PeerageOffer {
    static constexpr auto table = "lord_prestige_store";

    std::string item;
    std::int64_t num = 0;
    std::string god_type; // the currency
    std::int64_t price = 0;
    int prestige_title_lv = 1;

    static void fields(auto& f)
    {
        f("item", &PeerageOffer::item, needed);
        f("num", &PeerageOffer::num, needed);
        f("god_type", &PeerageOffer::god_type, needed);
        f("price", &PeerageOffer::price, needed);
        f("prestige_title_lv", &PeerageOffer::prestige_title_lv, needed);
    }
};
struct NobilityShopping {
    int id = 0;
    static void fields(auto& f) { f("id", &NobilityShopping::id, needed); }
};
struct PeerageGoods {
    Items item_list;
    static void fields(auto& f) { f("item_list", &PeerageGoods::item_list); }
};
void buyAsPeer(Ledger& me, const NobilityShopping& order, const PeerageGoods& bought);

}
