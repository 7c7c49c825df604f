#include "city/rules/town.h"
#include "hero/rules/team.h"
#include "lord/rules/fashion.h"
#include "mount/rules/mounts.h"
#include "server/features/battle/formations.h"
#include "server/features/city/prepared.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/invented_lords/nature.h"
#include "server/features/lord/lord.h"
#include "task/rules/measures.h"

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

// He trains the best horse of his level, and rides whichever he likes or goes on foot.
void giveMount(Call& call, int level)
{
    constexpr int ridesFrom = 5;
    Stable& stable = call.mine<Stable>();
    std::vector<std::string> ways{""};
    for (const MountKind* mount : getAllNormalMount(call.tables()))
        if (mount->unlock_need_lordlv <= level && level >= ridesFrom) {
            stable.gr_d = mount->number();
            ways.push_back(mount->mount_id);
        }
    call.mine<Lord>().mount = stable.on = ways[diceOf(call.uid(), "mount").roll(ways.size())];
}

// All of one level own the same, and so are as strong: at first the clothes of one of the two suits that anybody can
// buy, later on a whole suit. What each of them wears of it is up to him.
void giveDress(Call& call, int level)
{
    constexpr int wholeSuitFrom = 60;
    Lord& lord = call.mine<Lord>();
    if (!isFeatureOpen(call, "FASHION"))
        return;
    const bool whole = level >= wholeSuitFrom;
    const int suit = 1 + level % (whole ? 5 : 2);
    for (const auto& [id, piece] : call.table<Fashion>())
        if (piece.lord_id == lookOf(lord).figure() && piece.suit_id == suit && (whole || piece.site == clothesSite)) {
            lord.dress.set(piece.site, {{std::stoi(id), {}}});
            lord.dressOn.remove(piece.site);
            if (diceOf(call.uid(), "dress", piece.site).roll(4) > 0)
                lord.dressOn.set(piece.site, std::stoi(id));
        }
}

// One of those that he has earned by now.
void giveTitle(Call& call)
{
    constexpr std::array<std::pair<int, const char*>, 4> earned{
        {{20, "TT30"}, {20, "TT1"}, {60, "TT10"}, {70, "TT20"}}};
    Lord& lord = call.mine<Lord>();
    const auto count = std::ranges::count_if(earned, [&](const auto& each) { return each.first <= lord.lv; });
    if (count > 0)
        lord.title = earned[diceOf(call.uid(), "title").roll(std::size_t(count))].second;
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
    giveMount(call, means);
    giveDress(call, means);
    giveTitle(call);
    giveCity(call, means);
    giveHeroes(call);
}

}
