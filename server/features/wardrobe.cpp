#include "lord/rules/fashion.h"
#include "server/engine/actions.h"
#include "server/features/lord/lord.h"
#include "wardrobe/rules/actions.h"

namespace vq::server
{

namespace
{

void addPreparedWardrobes(Actions& actions)
{
    // Owns no fashion yet, but has the yarn for one suit, and all that five parts of a suit of armour take.
    actions.prepared("dandy", [](Call& call) {
        call.begin("lord60");
        call.grant({{"FS4", 2600}, {"FS2", 150}});
        call.grant({{"SUIT2_1", 250}, {"SUIT2_2", 250}, {"SUIT2_3", 250}, {"SUIT2_4", 250}, {"SUIT2_5", 150}});
    });
    // Owns every piece, each stronger than the last, and lacks one part of his armour.
    actions.prepared("wellDressed", [](Call& call) {
        call.begin("lord60");
        Lord& lord = call.mine<Lord>();
        int strength = 0;
        for (const auto& [id, piece] : call.table<Fashion>()) {
            if (piece.lord_id != lookOf(lord).figure() || piece.suit_id == 0)
                continue;
            auto pieces = lord.dress.get(piece.site);
            pieces[std::stoi(id)].strength = piece.intensify_limit - strength++ % piece.intensify_limit;
            lord.dress.set(piece.site, std::move(pieces));
        }
        dropUnlistedFashion(call);
        for (const SuitPart* part : getItemBySuitId(call.tables(), openSuit)) {
            call.grant(part->need_item);
            if (call.mine<Pokedex>().getPartNum(openSuit) < partsOfSuit - 1)
                activatePart(call, {openSuit, part->icon});
        }
    });
}

}

void addWardrobe(Actions& actions)
{
    actions.keep<Pokedex>();
    actions.on(action::loadSuits);
    actions.on(action::viewSuits);
    actions.on(action::activatePart);
    addPreparedWardrobes(actions);
}

}
