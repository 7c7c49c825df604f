#pragma once

#include "lord/rules/equipment.h"

// Gems: setting them into the lord's equipment, making one better gem of four, and forging the sockets that hold them.

namespace vq
{

inline constexpr int gemKinds = 4, topGemLevel = 9;
inline constexpr int gemsPerComposition = 4;
inline constexpr int socketsPerPiece = 4, topForgingLevel = 10;
inline constexpr const char* forgingTool = "FS5";

// What an id such as "GEM1_3" says.
struct GemGrade {
    int kind = 0; // 1 attack, 2 wisdom, 3 defence, 4 health; 0 for what is no gem
    int level = 0;

    static GemGrade of(std::string_view id);
    std::string id() const;
    GemGrade below() const { return {kind, level - 1}; }
    const LordAttributeKind& attribute() const;
    // What it adds to that attribute before any forging.
    std::int64_t value(Tables& tables) const;

    bool operator==(const GemGrade&) const = default;
};

// Whether the lord is high enough for the jeweller to sell him any.
bool mayBuyGems(Ledger& me);

// ---- Setting

// The lord's level from which a socket, counted from 1, is open.
int socketOpensAt(Tables& tables, int socket);
int getCanSetGemNum(Ledger& me);
// 0 when every socket holds a gem.
int firstFreeSocket(const LordEquip& piece);
// All his pieces, worn or not, but for the relics; each with its key in `eq_idu`.
std::vector<LordEquip> socketedPieces(Ledger& me);

// Whether the piece has room for one of the lesser gems in the bag. Better ones are left to the player, without a red
// dot.
bool checkCanInsertGem(Ledger& me, const LordEquip& piece);
bool checkHaveEquipCanInsertGem(Ledger& me);

struct SetGem {
    enum Type : int { set = 1, unset, removeAll };

    Type type = set;
    std::string equip_idu;
    std::optional<std::string> gem;
    std::optional<int> position;

    static void fields(auto& f)
    {
        f("type", &SetGem::type, needed);
        f("equip_idu", &SetGem::equip_idu, needed);
        f("gem", &SetGem::gem);
        f("position", &SetGem::position);
    }
};
// A piece holds one gem of each kind at most.
void setGem(Ledger& me, const SetGem& order);

// ---- Composing

// How many of this gem he could make now; of all kinds together when it names none.
std::int64_t getLvGemNum(Ledger& me, GemGrade wanted);
bool checkHaveCanComposeGem(Ledger& me);

struct ComposeGem {
    std::string gemBef;
    std::int64_t gemBefNum = 0; // that are used up

    static void fields(auto& f)
    {
        f("gemBef", &ComposeGem::gemBef, needed);
        f("gemBefNum", &ComposeGem::gemBefNum, needed);
    }
};
struct GemsComposed {
    Items gemAft;
    static void fields(auto& f) { f("gemAft", &GemsComposed::gemAft); }
};
void composeGem(Ledger& me, const ComposeGem& order, const GemsComposed& made);

// ---- Forging

// The share by which each gem is better in sockets of this level.
double forgingShare(Tables& tables, int level);
// The step from this level to the next; null at the top.
const SocketForging* nextForging(Tables& tables, int level);
// That it succeeds, with the help of his SVIP level.
double forgingChance(Ledger& me, int level);
// No failure takes a piece below this level.
int forgingFloor(Ledger& me);

bool canForgeSockets(Ledger& me, const LordEquip& piece);
bool checkCanForge(Ledger& me);

struct ForgeGem {
    enum Type : int { once = 1, upTo };

    Type type = once;
    std::string idu;
    int where = 1;    // 1 worn, 2 in the bag
    int position = 0; // the slot in which it is worn
    std::optional<int> lv;

    static void fields(auto& f)
    {
        f("type", &ForgeGem::type, needed);
        f("idu", &ForgeGem::idu, needed);
        f("where", &ForgeGem::where);
        f("position", &ForgeGem::position);
        f("lv", &ForgeGem::lv);
    }
};
struct GemForged {
    Items consume;
    int final_lv = 0;

    static void fields(auto& f)
    {
        f("consume", &GemForged::consume);
        f("final_lv", &GemForged::final_lv, needed, within(0, topForgingLevel));
    }
};
void forgeGem(Ledger& me, const ForgeGem& order, const GemForged& drawn);

}
