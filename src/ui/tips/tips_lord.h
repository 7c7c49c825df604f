#pragma once

#include "ui/tips/tips.h"

namespace vq
{

// A figure that the lord gets from what he wears or rides: "attack", "wisdom", "def" or "hp".
struct LordAttribute {
    std::string key;
    std::int64_t value = 0;
    std::int64_t added = 0; // by strengthening it
};

// A piece of the lord's equipment.
struct EquipTips {
    struct Socket {
        int opensAt = 0; // the lord's level; 0 when it is open
        std::string gem; // in it
        std::int64_t value = 0;
        std::int64_t added = 0; // by forging the piece
    };

    std::string id;
    int lv = 1;           // that the lord needs for it
    bool tooHigh = false; // he hasn't reached that yet
    std::vector<LordAttribute> attributes;
    int streng = 0;
    int mostStreng = 0;
    std::optional<int> forging; // none in a game without gems
    int forgingOpensAt = 0;     // the lord's level; 0 when it is open
    std::vector<Socket> sockets;
    bool worn = false;
    std::function<void()> change; // puts it on or takes it off; without it there is no button
};
void explain(QEIconTips& tips, const EquipTips& piece);

struct FashionTips {
    std::string id;
    int streng = 0;
    std::vector<LordAttribute> attributes;
    std::vector<LordAttribute> suit; // of the whole suit
    bool whole = false;              // the player has all of that
};
void explain(QEIconTips& tips, const FashionTips& fashion);

struct MountTips {
    std::string id;
    std::vector<LordAttribute> attributes;
    bool special = false;
    std::string missing; // what the player still has to do for it
};
void explain(QEIconTips& tips, const MountTips& mount);

struct FairyTips {
    std::string id;
    int lv = 0;
    std::int64_t exp = 0;  // since she reached this level
    std::int64_t need = 0; // for the next one; 0 when that isn't known, or there is none
    std::vector<std::pair<std::string, std::string>> attributes;
};
void explain(QEIconTips& tips, const FairyTips& fairy);

// What calling fairies costs and brings.
struct SummonTips {
    std::string title;
    std::string item; // that it costs
    std::int64_t num = 0;
    std::string rules;
};
void explain(QEIconTips& tips, const SummonTips& summon);

// What lies in the storehouses. What doesn't fit is lost at the end of the day.
struct StorageTips {
    struct Stock {
        std::string id;
        std::int64_t amount = 0;
        std::int64_t limit = 0;
    };

    std::vector<Stock> stocks;
    const ServerTime& clock;
    double dayEnds = 0;
};
void explain(QEIconTips& tips, const StorageTips& storage);

// Something that lasts until a moment of the server's clock: a double reward, a second queue for the builders.
struct UntilTips {
    std::string title;
    std::string text;
    const ServerTime& clock;
    double end = 0;
};
void explain(QEIconTips& tips, const UntilTips& its);

// How SVIP levels, from the first on, help with forging: up to level `success_lv` no attempt fails, and a failed one
// never takes a piece below level `Bottom_lv`.
struct ForgingTips {
    struct Help {
        int success_lv = 0;
        int Bottom_lv = 0;
    };
    std::vector<Help> levels;
};
void explain(QEIconTips& tips, const ForgingTips& forging);

}
