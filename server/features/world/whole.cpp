#include "city/rules/town.h"
#include "hero/rules/team.h"
#include "lord/rules/fashion.h"
#include "mount/rules/mounts.h"
#include "server/features/battle/formations.h"
#include "server/features/city/prepared.h"
#include "server/features/lord/lord.h"
#include "server/features/world/lords.h"
#include "server/features/world/nature.h"

// What an invented lord has: all of it follows from who he is and how far he has come.

namespace vq::server
{

namespace
{

// The level at which he was made; 0 for one whom nobody has looked at yet.
struct Made {
    static constexpr auto block = "made";

    int lv = 0;
    static void fields(auto& f) { f("lv", &Made::lv); }
};

void giveCity(Call& call, int level)
{
    const int castle = castleOf(call, level);
    raiseCity(call, {.castle = castle, .producers = 1 + castle / 4, .behind = 4, .soldiers = 40 + 2 * level});
}

// He trains the best horse of his level and rides whichever he likes. Later on he has a suit.
void giveMountAndDress(Call& call, int level)
{
    Lord& lord = call.mine<Lord>();
    Stable& stable = call.mine<Stable>();
    std::vector<std::string> ridden;
    for (const MountKind* mount : getAllNormalMount(call.tables()))
        if (mount->unlock_need_lordlv <= level && level >= 20) {
            stable.gr_d = mount->number();
            ridden.push_back(mount->mount_id);
        }
    if (!ridden.empty())
        lord.mount = stable.on = ridden[diceOf(call.uid(), "mount").roll(ridden.size())];
    for (const auto& [id, piece] : call.table<Fashion>())
        if (level >= 60 && piece.lord_id == lookOf(lord).figure() && piece.suit_id == 1 + level % 5) {
            lord.dress.set(piece.site, {{std::stoi(id), {}}});
            lord.dressOn.set(piece.site, std::stoi(id));
        }
}

void giveHeroes(Call& call)
{
    std::map<std::string, Hero> had;
    Placement placed;
    for (const Companion& companion : companionsOf(call.tables(), call.uid(), call.mine<Lord>().lv)) {
        had[companion.id] = grownHero(call.tables(), companion.id, companion.lv);
        if (companion.slot > 0)
            placed[companion.slot] = companion.id;
    }
    call.mine<Heroes>().had.updateTo(std::move(had));
    prepareFormation(call, placed);
}

}

int castleOf(Call& call, int level)
{
    const CityTables tables = cityTables(call.tables());
    int lv = 1;
    while (const BuildingRow* next = tables.building(BuildId::castle, lv + 1)) {
        if (next->lord_lv > level)
            break;
        ++lv;
    }
    return lv;
}

void makeWhole(Call& call)
{
    if (!isInvented(call.uid()))
        return;
    Lord& lord = call.mine<Lord>();
    if (std::exchange(call.mine<Made>().lv, lord.lv.get()) == lord.lv)
        return;
    // Experience comes faster than wood and gold.
    const int means = 1 + lord.lv * 4 / 5;
    lord.have_skill.updateTo({});
    outfitLord(call, means);
    giveMountAndDress(call, means);
    if (lord.lv >= 20)
        lord.title = "TT30";
    giveCity(call, means);
    giveHeroes(call);
}

}
