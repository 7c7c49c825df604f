#include "bag/rules/actions.h"
#include "server/engine/actions.h"

namespace vq::server
{

namespace
{

// A surprise box holds one thing of those that its row lists. A card calls its hero, or makes up for him.
Gained draw(Call& call, const ItemKind& box, std::int64_t count)
{
    Gained drawn;
    if (box.type == ItemType::BOX) {
        drawn.hero_idu = box.effect.at("hero");
        if (call.count(drawn.hero_idu) > 0)
            drawn.reward_list = contentsOf(box, count);
    } else if (box.type == ItemType::MRRB || box.type == ItemType::GEM_BOX) {
        for (; count > 0; --count) {
            const auto& [id, num] = *std::next(box.effect.begin(), std::ptrdiff_t(Call::roll(box.effect.size())));
            drawn.reward_list[id] += num.get<std::int64_t>();
        }
    }
    return drawn;
}

Gained open(Call& call, const ItemAmount& box)
{
    call.require(box.item_num > 0 && box.item_num <= mostAtOnce);
    const Gained drawn = draw(call, kindOf(call, box.item_id), box.item_num);
    openBox(call, box, drawn);
    return drawn;
}

// The bag's block repeats the pieces that the lord has but doesn't wear.
void tellPieces(Call& call)
{
    Value pieces = Value::object();
    for (const auto& [key, piece] : call.mine<Lord>().equip_bag)
        pieces[key]["id"] = piece.id;
    call.tell(Bag::block, "equip", pieces);
}

}

void addBag(Actions& actions)
{
    actions.block<Bag>();
    actions.onEnter(tellPieces);
    actions.on(action::usePack);
    actions.on(action::openBox, open);
    actions.on(action::sellItem);
    actions.on(action::sellItems);
    actions.on(action::resolveEquip);
    actions.on(action::buyItems);

    // All six currencies are there from the start, also those of which there is nothing yet.
    actions.newAccount([](Call& call) {
        call.grant({{"G", 5000}, {"D", 100}, {"W", 2000}, {"S", 2000}, {"I", 0}, {"R", 2000}});
        call.grant({{"PARCEL1", 1}, {"PARCEL4", 1}, {"PW1", 3}, {"RES16", 2}, {"EXPL1", 5}, {"SG1", 1}, {"EQ1_2", 1}});
        call.grant({{"HC5", 1}, {"EXPH1", 2}});
    });
    // Some of everything that lies in a bag.
    actions.prepared("lord60", [](Call& call) {
        const std::int64_t much = 50'000'000;
        call.grant({{"G", much}, {"D", 1'000'000}, {"W", much}, {"S", much}, {"I", much}, {"R", much}});
        for (const auto& [id, kind] : call.table<ItemKind>())
            if (kind.pack != ItemKind::purse && kind.type != ItemType::DVIPA && kind.type != ItemType::DVIPC)
                call.grant({{id, kind.type == ItemType::EQ ? 1 : 10 + 4 * kind.quality}});
    });
}

}
