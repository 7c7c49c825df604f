/*
 * Shows the player's figure opposite one opponent, picked from a list, on top of the buttons,
 * timers and news of ArenaHall. His own figure is rebuilt with the arena info, while the opponents
 * come through a binding of their own. chosen_ ties the marked row to the figure that stands
 * opposite: a tap on a row changes both, and a tap on the figure starts the challenge.
 */
#include "arena/view/arena.h"
#include "arena/view/hall.h"
#include "ui/icons/player_head.h"
#include "ui/widgets/cost_row.h"

namespace vq
{

namespace
{

// The arena of all worlds: the player face to face with one opponent, whom he chooses among a few.
class CrossArenaMainView final : public ArenaHall
{
public:
    CrossArenaMainView(Game& its, Arena& arena) : ArenaHall(its, arena, "cross_arena_main") {}

    void build() override
    {
        bindHeld(game, *this, "KASC", [this](std::int64_t points) { label("points").plain(std::to_string(points)); });
        ArenaHall::build();
        arena_.opponents.bind(*this, [this](const ArenaFighters& opponents) { showOpponents(opponents); });
    }

private:
    void showArena(const ArenaInfo& told) override
    {
        part<Node>("me").removeAllChildren();
        // The room is emptied before this test, so without an entry of his own no old figure stays
        // behind.
        if (!told.my_info)
            return;
        ArenaActor& actor = part<Node>("me").add<ArenaActor>(arena_, *told.my_info, DIR_EAST_SOUTH);
        actor.setCanAttack(false).touchArea().enableTouch(false);
    }

    // The opponent with the lowest place is chosen at first.
    void showOpponents(const ArenaFighters& opponents)
    {
        // The last key is the largest number: among 12, 30 and 45 it is 45. Choosing comes before
        // the list is filled, because each row compares its rank with chosen_. No opponents give
        // 0.
        choose(opponents.empty() ? 0 : opponents.rbegin()->first);
        std::vector<ArenaFighter> all;
        for (const auto& [place, fighter] : opponents)
            all.push_back(fighter);
        list("opponents").show(std::move(all), [this](ListRow& card, const ArenaFighter& fighter) {
            card.name(std::to_string(fighter.rank));
            card.picture("back").picture(fighter.rank == chosen_ ? "row_selected" : "row");
            card.part<QEPlayerHead>("head").show(game, fighter.picture());
            card.label("place").tr("arena_place", fighter.rank);
            card.label("name").plain(nameIn(arena_, fighter));
            card.label("level").tr("lord_level", fighter.lv.value_or(1));
            card.onClicked([this, place = fighter.rank] {
                choose(place);
                // The rows read chosen_ while they are drawn, so the mark moves only with a
                // refresh.
                list("opponents").refresh();
            });
        });
    }

    void choose(int place)
    {
        chosen_ = place;
        Node& room = part<Node>("foe");
        room.removeAllChildren();
        const auto& opponents = arena_.opponents.get();
        const auto found = opponents.find(place);
        // Place 0, or one that has left the list, leaves the room empty.
        if (found == opponents.end())
            return;
        Node& touched = room.add<ArenaActor>(arena_, found->second, DIR_WEST_SOUTH).touchArea();
        // The handler keeps a copy of the fighter, which still holds when the opponents are
        // replaced.
        touched.name("attack").onClick([this, fighter = found->second](const Touch&) { arena_.challenge(fighter); });
    }

    int chosen_ = 0;
};

}

void registerCrossArenaMain(Features& features)
{
    features.view("app.CrossArena.view.CrossArenaMainView", [](Game& game) -> std::unique_ptr<BaseView> {
        return std::make_unique<CrossArenaMainView>(game, game.get<CrossArenaMgr>());
    });
}

}
