#include "bag/rules/requests.h"
#include "hero/rules/team.h"
#include "server/features/features.h"

namespace vq::server
{

namespace
{

// What makes the city or the island better for a while, by item_buff row, and until when.
struct Buffs {
    static constexpr auto block = "buffs";
    std::map<std::string, std::int64_t> until;
    static void fields(auto& f) { f("until", &Buffs::until); }
};

void give(Call& call, const Gained& gained)
{
    call.grant(gained.reward_list);
    call.answer(writeRecord(gained));
}

// The first card of a hero calls him, every other one brings what else its row lists.
void openCards(Call& call, const ItemKind& card, std::int64_t count)
{
    const std::string hero = card.effect.at("hero");
    if (auto& had = call.mine<Heroes>().had; !had.contains(hero)) {
        had.set(hero, newHero(call.tables(), hero));
        --count;
    }
    give(call, {count > 0 ? contentsOf(card, count, Call::roll) : Items(), hero});
}

void open(Call& call, const std::string& id, std::int64_t count, std::initializer_list<ItemType> types)
{
    const ItemKind& box = useUp(call, id, count, types);
    if (box.type == ItemType::BOX)
        openCards(call, box, count);
    else
        give(call, {contentsOf(box, count, Call::roll)});
}

void startBuff(Call& call)
{
    const auto use = call.read<UseItem>();
    const ItemKind& kind = useUp(call, use.item_id, use.num_item,
                                 {ItemType::RESG_G, ItemType::RESG_W, ItemType::RESG_S, ItemType::RESG_I,
                                  ItemType::RESG_R, ItemType::SG, ItemType::ISD});
    const std::string& buff = kind.effect.at("buff").get_ref<const std::string&>();
    std::int64_t& until = call.mine<Buffs>().until[buff];
    until = std::max(until, call.now()) + call.table<ItemBuff>().at(buff).d_time * use.num_item;
}

// Takes what the player gives away: so many of an item, or a piece of equipment that he doesn't wear. Gives its id.
std::string take(Call& call, const std::string& key, std::int64_t count)
{
    auto& pieces = call.mine<Bag>().equip;
    const Equipment* piece = pieces.find(key);
    if (!piece) {
        call.pay({{key, 1}}, count);
        return key;
    }
    call.require(piece->eq_pos == 0 && count == 1);
    const std::string id = piece->id;
    pieces.remove(key);
    return id;
}

void sell(Call& call, const Items& goods)
{
    Items proceeds;
    for (const auto& [key, count] : goods) {
        const std::string id = take(call, key, count);
        const ItemKind* kind = call.table<ItemKind>().find(id);
        call.require(kind && kind->sell);
        for (const auto& [coin, each] : call.table<ItemPrice>().at(id).sale())
            proceeds[coin] += each * count;
        call.note("sell", id, count);
    }
    give(call, {proceeds});
}

void buy(Call& call)
{
    std::int64_t price = 0;
    Items goods = call.read<BuyItems>().item;
    if (goods.empty()) {
        const auto one = call.read<ItemAmount>();
        goods[one.item_id] = one.item_num;
    }
    for (const auto& [id, count] : goods) {
        const ItemPrice* offer = call.table<ItemPrice>().find(id);
        call.require(offer && offer->D_purchase > 0 && count >= offer->D_buy_num && count <= offer->D_num_limit);
        price += offer->diamonds(count);
        call.note("buy", id, count);
    }
    call.pay({{"D", price}});
    call.grant(goods);
}

void resolve(Call& call)
{
    for (const auto& [key, count] : call.read<ResolveEquip>().item) {
        const ItemKind* kind = call.table<ItemKind>().find(take(call, key, count));
        call.require(kind && !kind->resolve.empty());
        call.grant(kind->resolve, count);
    }
}

}

void addBag(Actions& actions)
{
    actions.block<Bag>();
    actions.on("ItemAction.useItem", [](Call& call) {
        const auto use = call.read<UseItem>();
        open(call, use.item_id, use.num_item,
             {ItemType::RESP, ItemType::P_G, ItemType::P_W, ItemType::P_S, ItemType::P_I, ItemType::P_R});
    });
    actions.on("ItemAction.openbag", [](Call& call) {
        const auto box = call.read<ItemAmount>();
        open(call, box.item_id, box.item_num, {ItemType::MRB, ItemType::MRRB, ItemType::GEM_BOX, ItemType::BOX});
    });
    actions.on("BuildingAction.buildUseItem", startBuff);
    actions.on("ItemAction.sellItem", [](Call& call) {
        const auto sale = call.read<SellItem>();
        sell(call, {{sale.equip_idu.empty() ? sale.item_id : sale.equip_idu, sale.item_num}});
    });
    actions.on("ItemAction.sellItems", [](Call& call) { sell(call, call.read<SellItems>().item_json); });
    actions.on("ItemAction.resolveEquip", resolve);
    actions.on("ShopAction.buy", buy);

    // All six currencies are there from the start, also those of which there is nothing yet.
    actions.newAccount([](Call& call) {
        call.grant({{"G", 5000}, {"D", 100}, {"W", 2000}, {"S", 2000}, {"I", 0}, {"R", 2000}});
        call.grant({{"GIFT1", 1}, {"GIFT4", 1}, {"PW1", 3}, {"RES1", 2}, {"EXPL1", 5}, {"SG1", 1}, {"EQ1_2", 1}});
        call.grant({{"HC5", 1}, {"EXPH1", 2}});
    });
    // Some of everything that there is.
    actions.prepared("lord60", [](Call& call) {
        const std::int64_t much = 50'000'000;
        call.grant({{"G", much}, {"D", 1'000'000}, {"W", much}, {"S", much}, {"I", much}, {"R", much}});
        for (const auto& [id, kind] : call.table<ItemKind>())
            if (kind.pack != ItemKind::purse)
                call.grant({{id, kind.type == ItemType::EQ ? 1 : 10 + 4 * kind.quality}});
    });
}

}
