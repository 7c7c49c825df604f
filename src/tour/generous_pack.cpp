/*
 * Builds a temporary pack whose tables give more than the shipped ones. The constructor loads each
 * listed table, giveMoreIn searches its rows for the members that hold a gift, giveMore raises the
 * numbers in them, and the whole table is then written out as an amendment.
 */
#include "tour/generous_pack.h"

#include "core/tables.h"
#include "places.h"
#include "temp_folder.h"

namespace vq
{

namespace
{

// The members that say what is given. What no answer repeats stays as both sides know it.
struct Gifts {
    const char* table;
    std::set<std::string_view> members;
};
const Gifts told[] = {{"arena_challenge", {"admired_reward"}},
                      {"arena_store", {"num"}},
                      {"barrier_chapter", {"reward"}},
                      {"barrier_reward", {"boss_reward"}},
                      {"camelot_gift", {"reward"}},
                      {"complete_res_reward", {"reward"}},
                      {"cross_arena_store", {"num"}},
                      {"d_reward_conditions", {"reward"}},
                      {"d_reward_online", {"item_num", "also"}},
                      {"expedition_barrier", {"must_reward"}},
                      {"gift_code", {"reward"}},
                      {"hallow_arena_store", {"num"}},
                      {"isres_daily_reward", {"challenge_reward", "medal_reward"}},
                      {"isres_task", {"reward"}},
                      {"lord_prestige_store", {"num"}},
                      {"mysterybox_reward", {"reward"}},
                      {"payment_login", {"reward", "to_ss_num"}},
                      {"payment_server_new", {"reward"}},
                      {"payment_svip", {"reward"}},
                      {"payment_vip_effect", {"item"}},
                      {"period_payment2", {"reward"}},
                      {"server_start", {"reward"}},
                      {"themeactivity", {"reward", "sell_item", "item_receive", "gift", "lottery"}},
                      {"themeactivity_expedition_formation", {"must_reward"}},
                      {"themeactivity_new_lottery", {"reward"}},
                      {"union_war_store_item", {"num"}}};

void giveMore(Value& gift)
{
    // Integers go up by one at any depth, so {"a": [2, 5]} becomes {"a": [3, 6]}. Keys, texts,
    // fractions and booleans stay.
    if (gift.is_number_integer())
        gift = gift.get<std::int64_t>() + 1;
    else if (gift.is_structured())
        for (Value& each : gift)
            giveMore(each);
}

void giveMoreIn(Value& row, const std::set<std::string_view>& members)
{
    // A loop over a lone number or text yields that same value again, so without this return the
    // recursion below would never end.
    if (!row.is_structured())
        return;
    // What is found goes to giveMore whole and isn't searched further. With the member num, {"7":
    // {"num": 3, "price": 10}} becomes {"7": {"num": 4, "price": 10}}.
    for (const auto& [name, value] : row.items())
        if (row.is_object() && members.contains(name))
            giveMore(value);
        else
            giveMoreIn(value, members);
}

struct GenerousPack : TempFolder {
    GenerousPack()
    {
        Packs packs;
        packs.open(shippedPack());
        const Tables tables(packs);
        for (const auto& [table, members] : told) {
            Value rows = tables.rows(table);
            // A misspelt or dropped table stops the build here, instead of leaving its gifts
            // unraised unnoticed.
            require(!rows.is_null(), fmt::format("there is no table {}", table));
            giveMoreIn(rows, members);
            write(fmt::format("amends/tables/{}.json", table), rows.dump());
        }
    }
};

}

const std::filesystem::path& generousPack()
{
    // Made at the first call and kept until the program ends, so the returned reference stays
    // valid.
    static const GenerousPack pack;
    return pack.path();
}

}
