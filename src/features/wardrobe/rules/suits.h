#pragma once

#include "core/bindable_array.h"
#include "hero/rules/attributes.h"
#include "lord/rules/attributes.h"
#include "session/rules/ledger.h"

// The lord's collection of suits of armour. Each part is paid for once and adds to him; enough parts of one suit add
// more, and to his heroes too.

namespace vq
{

inline constexpr int partsOfSuit = 6;
// The only one that can be collected so far. The others are on show.
inline constexpr auto openSuit = "suit_2";

struct SuitPart : LordAttributes {
    static constexpr auto table = "lord_suit";

    std::string icon; // its id
    std::string suit_id;
    std::string part_name;
    int sort = 0;
    Items need_item;

    static void fields(auto& f)
    {
        LordAttributes::fields(f);
        f("icon", &SuitPart::icon, needed);
        f("suit_id", &SuitPart::suit_id, needed);
        f("part_name", &SuitPart::part_name, needed);
        f("sort", &SuitPart::sort);
        f("need_item", &SuitPart::need_item, needed);
    }
};

enum HeroGroup { meleeHeroes = 1, rangedHeroes };

// What a suit gives from a number of parts on, beside what fewer have given.
struct SetBonus {
    LordAttributes lord_attribute;
    std::map<int, Attributes> hero_attribute; // by HeroGroup; 0.1 raises a figure by a tenth

    static void fields(auto& f)
    {
        f("lord_attribute", &SetBonus::lord_attribute);
        f("hero_attribute", &SetBonus::hero_attribute);
    }
};

struct Suit {
    static constexpr auto table = "lord_suit_part";

    std::string icon; // its id
    std::string item_name, item_desc;
    std::map<int, SetBonus> attribute; // by the number of parts

    static void fields(auto& f)
    {
        f("icon", &Suit::icon, needed);
        f("item_name", &Suit::item_name, needed);
        f("item_desc", &Suit::item_desc, needed);
        f("attribute", &Suit::attribute);
    }
};

// The parts that the player has activated.
struct Pokedex {
    static constexpr auto block = "suitInfo";
    static constexpr auto lasts = "pokedex";
    BindableArray<std::map<std::string, Value>> pokedex; // by suit, then by part; the value means nothing

    bool has(const SuitPart& part) const;
    int getPartNum(const std::string& suit) const;

    static void fields(auto& f) { f("pokedex", &Pokedex::pokedex); }
};

// In their order.
std::vector<const SuitPart*> getItemBySuitId(Tables& tables, const std::string& suit);

// What the activated parts of a suit give by themselves, and what they give as a set.
LordAttributes partsBonus(Tables& tables, const Pokedex& has, const std::string& suit);
SetBonus setBonus(const Suit& suit, int parts);
// Both, of all suits.
LordAttributes suitsBonus(Ledger& me);
// What the sets add to a hero who has these figures of his own.
Attributes suitsShare(Ledger& me, const HeroKind& kind, const Attributes& own);

bool canActivate(Ledger& me, const SuitPart& part);

struct ActivatePart {
    std::string suit, part;
    static void fields(auto& f) { f("suit", &ActivatePart::suit, needed), f("part", &ActivatePart::part, needed); }
};
void activatePart(Ledger& me, const ActivatePart& order);

}
