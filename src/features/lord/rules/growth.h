#pragma once

#include "bag/rules/requests.h"
#include "lord/rules/lord.h"

// What the lord takes in: experience, stamina, a new name.

namespace vq
{

// ---- Experience

// For rewards whose reply names only the gain. Gives how much of it he could still use.
std::int64_t gainLordExp(Ledger& me, std::int64_t gain);
// Reads so many books of experience.
void readBooks(Ledger& me, const ItemAmount& books);

// The reply of an action that makes him stronger. One that names no power leaves it as it was.
struct NewSword {
    std::optional<std::int64_t> sword;
    static void fields(auto& f) { f("sword", &NewSword::sword); }
};
// Makes the agreed rule of such an action out of a function that changes everything but the power.
template <auto rule>
inline constexpr auto strongerBy = [](Ledger& me, const auto& asked, const auto& got) {
    if constexpr (std::invocable<decltype(rule), Ledger&, decltype(asked), decltype(got)>)
        rule(me, asked, got);
    else if constexpr (std::invocable<decltype(rule), Ledger&, decltype(got)>)
        rule(me, got);
    else
        rule(me, asked);
    if (got.sword)
        me.mine<Lord>().sword = *got.sword;
};

struct AskServerLevel {
    int type = 2;
    static void fields(auto& f) { f("type", &AskServerLevel::type); }
};
struct ServerLevel {
    int server_lv = 0;
    static void fields(auto& f) { f("server_lv", &ServerLevel::server_lv); }
};

// A lord who is far from the level of his world learns faster.
struct ServerLevelBonus {
    static constexpr auto table = "server_lv_bonus";

    int lv_lower_limit = 0; // of the gap between both levels
    int lv_upper_limit = 0;
    std::map<std::string, double, std::less<>> bonus_effect;

    static void fields(auto& f)
    {
        f("lv_lower_limit", &ServerLevelBonus::lv_lower_limit, needed);
        f("lv_upper_limit", &ServerLevelBonus::lv_upper_limit, needed);
        f("bonus_effect", &ServerLevelBonus::bonus_effect, needed);
    }
};

// In the one row "rule".
struct ServerLevelRule {
    static constexpr auto table = "server_lv_rule";

    int top_player_num = 0;   // the world's level is the mean of so many of its highest lords
    int unlock_player_lv = 0; // from which the bonus counts

    static void fields(auto& f)
    {
        f("top_player_num", &ServerLevelRule::top_player_num, needed);
        f("unlock_player_lv", &ServerLevelRule::unlock_player_lv, needed);
    }
};

// The share of experience that he gets on top: 0.25 for a quarter more.
double expBonusOf(Tables& tables, int lordLevel, int serverLevel);

// ---- Stamina

inline constexpr auto staminaPotion = "PW2";

// The limits of stamina, in the one row "PW".
struct StaminaRule {
    static constexpr auto table = "lord_power";

    int power_restore = 0; // it comes back by itself up to here
    int power_max = 0;     // items fill it up to here
    int power_item = 0;    // the most that items give in a day
    int time = 0;          // seconds for each point that comes back

    static void fields(auto& f)
    {
        f("power_restore", &StaminaRule::power_restore, needed);
        f("power_max", &StaminaRule::power_max, needed);
        f("power_item", &StaminaRule::power_item, needed);
        f("time", &StaminaRule::time, needed);
    }
};
const StaminaRule& staminaRule(Tables& tables);

// Items of which a player buys only so many a day. A row says how many a VIP level may buy. It is also a tier of
// prices: its price holds for the day's pieces beyond the number of the row before.
struct DailyOffer {
    static constexpr auto table = "lord_power_price";

    struct Tier {
        std::int64_t num = 0;
        double price = 0; // diamonds a piece

        static void fields(auto& f)
        {
            f("num", &Tier::num, needed);
            f("price", &Tier::price, needed);
        }
    };

    int need_vip_lv = 0;
    std::map<std::string, Tier, std::less<>> item_price;

    static void fields(auto& f)
    {
        f("need_vip_lv", &DailyOffer::need_vip_lv, needed);
        f("item_price", &DailyOffer::item_price, needed);
    }
};

// How many of an item a player buys in a day at most; nothing for an item without a limit.
std::optional<std::int64_t> dailyLimit(const Table<DailyOffer>& offers, std::string_view id, int vipLevel);
// Diamonds for so many more when some were bought today already.
std::int64_t getAllPrice(const Table<DailyOffer>& offers, std::string_view id, std::int64_t bought, std::int64_t more);

// Pays for food from the bag, or for potions bought on the spot, and counts them for the day. Gives the stamina that
// they bring; the server adds it and tells the sum.
int takeStamina(Ledger& me, const GainStamina& food);
// What he has eaten and bought today counts no more.
void endLordDay(Ledger& me);

// ---- His name

inline constexpr auto renameCard = "CN1";
inline constexpr std::size_t NAME_MAX_LENGTH = 20; // bytes

struct ChangeName {
    std::string name;
    std::optional<std::string> guide_id; // of the guide's step that gives him his first name, for nothing

    static void fields(auto& f)
    {
        f("name", &ChangeName::name, needed);
        f("guide_id", &ChangeName::guide_id);
    }
};

// As much of it as is allowed, in whole characters.
std::string cutName(std::string_view name);
// A card if he has one, else what a card costs.
Items renamePrice(Ledger& me);
void rename(Ledger& me, const ChangeName& change);

}
