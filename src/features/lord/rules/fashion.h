#pragma once

#include "lord/rules/attributes.h"
#include "lord/rules/lord.h"
#include "session/rules/ledger.h"

// The lord's wardrobe. Every piece that he owns makes him stronger, worn or not, and so does every whole suit.

namespace vq
{

inline constexpr int swordSite = 7, clothesSite = 8, wingSite = 9;

// A sword, clothes or wings for one of the three figures, by the ids of LordLook.
struct Fashion : LordAttributes {
    static constexpr auto table = "lord_fashion";

    int lord_id = 0;
    int site = 0;
    int suit_id = 0; // none for what a lord begins with
    int buy = 0;
    std::int64_t price = 0; // in diamonds
    Items need_item;
    int intensify_limit = 0;
    std::string start_time, end_time; // of its sale, if that is limited

    bool onSaleAt(std::int64_t now) const;

    static void fields(auto& f)
    {
        LordAttributes::fields(f);
        f("lord_id", &Fashion::lord_id, needed);
        f("site", &Fashion::site, needed);
        f("suit_id", &Fashion::suit_id);
        f("buy", &Fashion::buy);
        f("price", &Fashion::price);
        f("need_item", &Fashion::need_item);
        f("intensify_limit", &Fashion::intensify_limit);
        f("start_time", &Fashion::start_time);
        f("end_time", &Fashion::end_time);
    }
};

// What three pieces give together.
struct FashionSuit : LordAttributes {
    static constexpr auto table = "lord_fashion_suit";

    std::string name;
    bool if_mb_on = false;      // it is in the game
    bool whether_limit = false; // sold only for a time

    static void fields(auto& f)
    {
        LordAttributes::fields(f);
        f("name", &FashionSuit::name, needed);
        f("if_mb_on", &FashionSuit::if_mb_on);
        f("whether_limit", &FashionSuit::whether_limit);
    }
};

// What a level of strength costs, and what it gives in place of the level below.
struct FashionLevel : LordAttributes {
    static constexpr auto table = "lord_fashion_intensify";

    std::int64_t FS2 = 0;
    int lord_lv = 1;

    static void fields(auto& f)
    {
        LordAttributes::fields(f);
        f("FS2", &FashionLevel::FS2, needed);
        f("lord_lv", &FashionLevel::lord_lv);
    }
};

// Null at the piece's limit.
const FashionLevel* nextFashionLevel(Tables& tables, int id, int strength);
// The piece that a suit has for a figure at a site; 0 when there is none.
int getSuitFashion(Tables& tables, int suit, int figure, int site);

// ---- What he has

bool operator==(const LordLook& a, const LordLook& b);
// A piece that he owns, of the lowest site; 0 without any.
int getLordFashionSmall(const Lord& lord);
// Null for a piece that he doesn't own.
const OwnedFashion* findFashion(const Lord& lord, int id);
int getOneSuitNum(Tables& tables, const Lord& lord, int suit);

// Suits by their numbers, in order: those that are whole; the first two and those that he has begun.
std::vector<int> completedSuits(Tables& tables, const Lord& lord);
std::vector<int> getUnlockSuitDress(Tables& tables, const Lord& lord);
// What the wardrobe shows: the unlocked ones, one more that whole suits have earned, and those on sale for a time.
std::vector<int> getHasAndUnlockSuit(Tables& tables, const Lord& lord, std::int64_t now);

// What one piece gives at a strength, and what his whole wardrobe gives.
LordAttributes fashionAttributes(Tables& tables, int id, int strength);
LordAttributes getAllAttrByFashion(Ledger& me);
// Whether he has the material to strengthen any piece, whatever his level.
bool bolStrengFashion(Ledger& me);

// Takes away the pieces of suits that aren't in this game: a server may know more of them.
void dropUnlistedFashion(Ledger& me);

// What others see of it: the pieces that he wears by site, and what all that he owns gives.
struct ProfileDress {
    std::map<int, int> dressOn;
    LordAttributes propertys;
    static void fields(auto& f) { f("dressOn", &ProfileDress::dressOn), f("propertys", &ProfileDress::propertys); }
};

// ---- What he does

struct OfFashion {
    int fashion_id = 0;
    static void fields(auto& f) { f("fashion_id", &OfFashion::fashion_id, needed); }
};
// He puts it on at once.
void buyFashion(Ledger& me, const OfFashion& piece);
// One that he gets without buying it, which he puts on, too.
void giveFashion(Ledger& me, int id);
void strengthenFashion(Ledger& me, const OfFashion& piece);

// All that he wears beside what his figure begins with.
struct WearFashion {
    std::vector<int> fashion_json;
    static void fields(auto& f) { f("fashion_json", &WearFashion::fashion_json); }
};
void wearFashion(Ledger& me, const WearFashion& look);

}
