#include "developer/rules/cheats.h"

#include "city/rules/city_tables.h"
#include "server/features/features.h"

namespace vq::server
{

namespace
{

constexpr std::int64_t mostAtOnce = 1'000'000'000;

struct Administrator {
    static constexpr auto block = "administrator";
    bool is = false;
    static void fields(auto& f) { f("is", &Administrator::is); }
};

void giveProps(Call& call)
{
    const auto wanted = call.read<AddProps>();
    call.require(call.mine<Administrator>().is);
    call.require(call.table<ItemKind>().find(wanted.item_id) && wanted.num >= 0 && wanted.num <= mostAtOnce);
    const std::map<std::string, LordEquip> before(call.mine<Lord>().equip_bag.begin(),
                                                  call.mine<Lord>().equip_bag.end());
    addProps(call, wanted, {});
    for (const auto& [key, piece] : call.mine<Lord>().equip_bag)
        if (!before.contains(key))
            call.tell("equips", key, writeRecord(piece));
}

void giveSoldiers(Call& call)
{
    const auto wanted = call.read<AddSoldiers>();
    call.require(call.mine<Administrator>().is);
    call.require(call.table<RecruitRow>().find(wanted.soldier_id + "_1") && wanted.soldier_num >= 0 &&
                 wanted.soldier_num <= mostAtOnce);
    addSoldiers(call, wanted.soldier_id, wanted.soldier_num);
    call.answer(writeRecord(wanted));
}

}

void addCheats(Actions& actions)
{
    actions.keep<Administrator>();
    actions.prepared("administrator", [](Call& call) { call.mine<Administrator>().is = true; });
    actions.onEnter([](Call& call) {
        if (call.mine<Administrator>().is)
            call.answer({{"admin", 1}});
    });
    actions.on("CheatAction.qwtas", giveProps);
    actions.on("CheatAction.rshadf", giveSoldiers);
}

}
