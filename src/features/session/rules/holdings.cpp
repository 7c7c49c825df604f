#include "bag/rules/items.h"
#include "core/digest.h"
#include "festival/rules/theme.h"
#include "hero/rules/attributes.h"
#include "hero/rules/growth.h"
#include "lord/rules/lord.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

// Where all that a price or a reward can name is kept. A feature that owns a kind of its own adds a row.

namespace vq
{

namespace
{

using Id = const std::string&;

const Holding stamina{
    [](Ledger&, Id id) { return id == "P"; },
    [](Ledger& me, Id) -> std::int64_t { return me.mine<Lord>().power; },
    [](Ledger& me, Id, std::int64_t amount) {
        auto& power = me.mine<Lord>().power;
        power = static_cast<int>(std::clamp<std::int64_t>(power + amount, 0, 1'000'000));
    },
};

const Holding lordExperience{
    [](Ledger&, Id id) { return id == "EXPL"; },
    [](Ledger& me, Id) -> std::int64_t { return me.mine<Lord>().exp; },
    [](Ledger& me, Id, std::int64_t amount) { gainExp(me.mine<Lord>(), me.table<LordLevel>(), amount); },
};

// VIP time and points that come with a purchase count at once. Those that the player uses when he likes are items.
const Holding vipStandings{
    [](Ledger& me, Id id) {
        const ItemType type = kindOf(me, id).type;
        return type == ItemType::DVIPA || type == ItemType::DVIPC;
    },
    [](Ledger&, Id) -> std::int64_t { return 0; },
    [](Ledger& me, Id id, std::int64_t amount) {
        me.require(amount >= 0);
        const ItemKind& kind = kindOf(me, id);
        if (kind.type == ItemType::DVIPA)
            addVipTime(me, kind.gives("vip_time") * amount);
        else
            addVipScore(me, static_cast<int>(kind.gives("vip_score") * amount));
    },
};

// A guild's chest is everybody's: each member finds his own among the guild's gifts.
const Holding guildChests{
    [](Ledger& me, Id id) { return kindOf(me, id).type == ItemType::UB; },
    [](Ledger&, Id) -> std::int64_t { return 0; },
    [](Ledger&, Id, std::int64_t) {},
};

// Nobody has one twice.
const Holding heroes{
    [](Ledger& me, Id id) { return !me.table<ItemKind>().find(id) && me.table<HeroKind>().find(id); },
    [](Ledger& me, Id id) -> std::int64_t { return me.mine<Heroes>().had.contains(id); },
    [](Ledger& me, Id id, std::int64_t amount) {
        me.require(amount >= 0);
        if (amount > 0)
            gainHero(me, id);
    },
};

// Each piece has a key of its own, so no price can name one. Only the server makes keys, and tells them in
// `equip_list`.
const Holding equipment{
    [](Ledger& me, Id id) { return kindOf(me, id).type == ItemType::EQ; },
    [](Ledger&, Id) -> std::int64_t { return 0; },
    [](Ledger& me, Id id, std::int64_t amount) {
        constexpr std::int64_t mostPieces = 1000;
        for (std::int64_t i = 0; me.decides() && i < std::min(amount, mostPieces); ++i) {
            const std::string key = randomHex(8);
            me.mine<Lord>().equip_bag.set(key, {.id = id});
            me.tell("equip_list", key, {{"id", id}});
        }
    },
};

const Holding currencies{
    [](Ledger& me, Id id) { return kindOf(me, id).pack == ItemKind::purse; },
    [](Ledger& me, Id id) { return me.mine<ActorInfo>().user_info.score.get(id); },
    [](Ledger& me, Id id, std::int64_t amount) {
        if (id == "D" && amount < 0)
            me.note("spend_diamonds", "", -amount);
        auto& purse = me.mine<ActorInfo>().user_info.score;
        purse.set(id, std::max<std::int64_t>(0, purse.get(id) + amount));
        me.tell("money", id, purse.get(id));
    },
};

const Holding festiveCoins{
    [](Ledger& me, Id id) { return kindOf(me, id).pack == festivePack; },
    [](Ledger& me, Id id) { return me.mine<ThemeActivity>().state.coins.get(id); },
    [](Ledger& me, Id id, std::int64_t amount) {
        ThemeActivity& festival = me.mine<ThemeActivity>();
        if (!festival.state.coins.contains(id))
            return; // they belong to another festival
        festival.state.coins.set(id, std::max<std::int64_t>(0, festival.state.coins.get(id) + amount));
        if (amount > 0)
            me.note(foundCoins, id, amount);
    },
};

// A server with newer tables may give an item that the client doesn't know yet.
const Holding items{
    [](Ledger&, Id) { return true; },
    [](Ledger& me, Id id) { return me.mine<Bag>().item_list.get(id); },
    [](Ledger& me, Id id, std::int64_t amount) {
        if (me.decides() && amount > 0)
            me.table<ItemKind>().at(id);
        auto& bag = me.mine<Bag>().item_list;
        if (const std::int64_t left = bag.get(id) + amount; left > 0)
            bag.set(id, left);
        else
            bag.remove(id);
    },
};

// The first that knows an id has it.
const Holding* const holdings[] = {&stamina,   &lordExperience, &vipStandings, &guildChests, &heroes,
                                   &equipment, &currencies,     &festiveCoins, &items};
}

const Holding& holdingOf(Ledger& me, const std::string& id)
{
    return **std::ranges::find_if(holdings, [&](const Holding* holding) { return holding->is(me, id); });
}

}
