#pragma once

#include "bag/rules/items.h"
#include "lord/rules/attributes.h"
#include "lord/rules/lord.h"

// The lord's equipment: what a piece gives, wearing it, and making it better in the forging house.

namespace vq
{

inline constexpr int equipSlots = 8; // hat, weapon, gloves, clothes, shoes, ring, a relic, and one that stays locked
inline constexpr int relicSlot = 7;  // relics have a table of their own, take no gems and never advance

// What all pieces of an id have in common, from their row among the items.
struct EquipKind {
    int slot = 0; // 0 for an id that is no equipment
    int quality = 0;
    int sort = 0;
    int need_lordlv = 0;
    int intensify_limit = 0;
    LordAttributes base;
};
EquipKind equipKind(Tables& tables, std::string_view id);

// What strengthening adds at a level: a sum for the level, and only to attributes that the piece has.
LordAttributes strengthBonus(Tables& tables, const std::string& id, int level);
// With its strengthening, but without gems.
LordAttributes getEQAllAttr(Tables& tables, const std::string& id, int level);
// With its gems too, and what forging its sockets adds to those.
LordAttributes wornAttributes(Tables& tables, const LordEquip& piece);

// A level of forged sockets, from "1".
struct SocketForging {
    static constexpr auto table = "lord_eq_forging";

    double addition = 0;    // the share by which each gem is better
    double probability = 0; // of reaching it from the level below
    Items demand;

    static void fields(auto& f)
    {
        f("addition", &SocketForging::addition, needed);
        f("probability", &SocketForging::probability, needed);
        f("demand", &SocketForging::demand, needed);
    }
};
// What forged sockets add to a gem of this value.
std::int64_t forgedBonus(Tables& tables, std::int64_t gemValue, int forgingLevel);

// ---- Where the pieces are

// Null when he has no such piece.
const LordEquip* findEquipByIdu(const Lord& lord, const std::string& idu);
// The slot in which he wears it; 0 when he doesn't.
int slotWorn(const Lord& lord, const std::string& idu);
// Whether a piece in the bag would fill an empty slot.
bool checkHaveEquipCanWear(Tables& tables, const Lord& lord);
// Whether he may wear a new piece of this id, and would be better off with it.
bool isWorthWearing(Tables& tables, const Lord& lord, const std::string& id);

struct WearEquip {
    std::string equip_idu;
    static void fields(auto& f) { f("equip_idu", &WearEquip::equip_idu, needed); }
};
struct TakeOffEquip {
    int position = 0;
    static void fields(auto& f) { f("position", &TakeOffEquip::position, needed); }
};
// What was worn in that slot goes into the bag.
void wear(Ledger& me, const WearEquip& order);
void takeOff(Ledger& me, const TakeOffEquip& order);

// ---- The forging house

enum class ForgeWork { strengthen = 1, advance };

// The step from one level of strength to the next.
struct Strengthening {
    Items price;
    int cool_time = 0;  // seconds that it adds to the forge's rest
    int time_limit = 0; // a rest longer than this blocks the forge
};
// Nothing at the piece's limit.
std::optional<Strengthening> nextStrengthening(Tables& tables, const LordEquip& piece);

// What a piece becomes when it advances, by its id. The highest piece of a line has no row.
struct EquipAdvance {
    static constexpr auto table = "lord_eq_advance";

    std::string advance_eq_id;
    std::int64_t consume_g = 0;
    int lord_lv = 0;
    Items need_item;

    Items price() const;

    static void fields(auto& f)
    {
        f("advance_eq_id", &EquipAdvance::advance_eq_id, needed);
        f("consume_g", &EquipAdvance::consume_g, needed);
        f("lord_lv", &EquipAdvance::lord_lv, needed);
        f("need_item", &EquipAdvance::need_item, needed);
    }
};

// Whether the player has the level and the means for it now.
bool canStrengthen(Ledger& me, const LordEquip& piece);
bool canAdvance(Ledger& me, const LordEquip& piece);

// Of these needs, what the player doesn't hold; and the diamonds that buy it on the spot.
Items missingOf(Ledger& me, const Items& needs);
std::int64_t diamondsFor(Tables& tables, const Items& missing);
inline constexpr int svipToBuyMissing = 7;

struct DoForging {
    std::string equip_idu;
    ForgeWork type = ForgeWork::strengthen;
    int where = 1;               // 1 worn, 2 in the bag
    std::optional<int> position; // its slot
    std::optional<int> in_up;    // 1: diamonds buy the materials that are missing

    static void fields(auto& f)
    {
        f("equip_idu", &DoForging::equip_idu, needed);
        f("type", &DoForging::type, needed);
        f("where", &DoForging::where);
        f("position", &DoForging::position);
        f("in_up", &DoForging::in_up);
    }
};
// Takes the price and changes the piece. The forge's rest is the server's to keep.
void forge(Ledger& me, const DoForging& order);

// The forge's rest, as replies tell it.
struct ForgeCooldown {
    std::int64_t cd = 0; // seconds left
    // 1: nothing can be strengthened until they are over or paid for. Left out, it means 1 where the rest was asked
    // for, and 0 after a piece was strengthened.
    std::optional<int> clean;

    static void fields(auto& f)
    {
        f("cd", &ForgeCooldown::cd);
        f("clean", &ForgeCooldown::clean);
    }
};
struct Forged : ForgeCooldown {
    std::optional<std::int64_t> sword;

    static void fields(auto& f)
    {
        ForgeCooldown::fields(f);
        f("sword", &Forged::sword);
    }
};
// A diamond for each minute begun.
int forgeRestPrice(double secondsLeft);
// Pays for what is left of its rest: nothing when that has ended on the way of the request.
void coolForge(Ledger& me, double secondsLeft);

}
