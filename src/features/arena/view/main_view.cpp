/*
 * Fills the main window of the player's own arena. The arena info brings his name, power and place
 * and the podium; the opponents and the moment of renewal have bindings of their own, added after
 * those of ArenaHall. Podium and opponents both go through stand(), which puts a figure on an
 * emptied stand and lets a tap challenge it. showPodium() then changes that for a player who may
 * not attack the first three yet.
 */
#include "arena/view/arena.h"
#include "arena/view/hall.h"
#include "lord/model/lord_mgr.h"
#include "scene/text/digits.h"
#include "ui/icons/player_head.h"
#include "ui/notices/show_msg.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"

namespace vq
{

namespace
{

// The arena of the player's own world: the first three on their podium, and before it those whom he can meet now. Worse
// places stand to the left, better ones to the right.
class ArenaMainView final : public ArenaHall
{
public:
    ArenaMainView(Game& its, Arena& arena) : ArenaHall(its, arena, "arena_main") {}

    void build() override
    {
        const Lord& lord = game.get<UserLordMgr>().lord;
        part<QEPlayerHead>("head").show(game, {.img = lord.img, .head = lord.head});
        button("refresh").onClicked([this] { arena_.refreshRank(); });
        bindHeld(game, *this, "ASC", [this](std::int64_t points) { label("points").plain(std::to_string(points)); });
        ArenaHall::build();
        arena_.opponents.bind(*this, [this](const ArenaFighters& opponents) { showOpponents(opponents); });
        arena_.renewal.bind(*this, [this](std::optional<double> moment) { showRenewal(moment); });
        // The second test also sets the flag, and && reaches it only if the first one holds, so
        // the offer isn't used up before its time. The flag lives in the Arena and not in the
        // window, so a window that is built again doesn't repeat the offer. The delay of zero lets
        // build() finish before the route is taken.
        if (!game.unlocks.reaches(Fact::packHere, 1, "big") && !std::exchange(arena_.hasOfferedPack, true))
            performWithDelay([this] { game.routes.goTo("big_package"); }, 0);
    }

private:
    void showArena(const ArenaInfo& told) override
    {
        // Both parts may be missing, and then what was shown before stays.
        if (told.my_info) {
            label("name").plain(told.my_info->name);
            part<QEAtlasNum>("power").number(told.my_info->sword);
            showPlace(told.my_info->rank);
        }
        if (told.top3)
            showPodium(*told.top3);
    }

    // He sees by how much he has risen since he was here, and the stands cheer.
    void showPlace(int now)
    {
        constexpr double untilHeLooks = 0.8;
        QELabel& place = label("rank");
        // The place shown last is kept in the Arena and so outlives the window. A smaller number
        // is better: from 40 to 25 he sees 40 and a gain of 15, and then the label counts to 25. A
        // first visit with 0 before, an equal or a worse place is written at once.
        const int before = std::exchange(arena_.shownRank, now);
        // A count that is still running would write over the new text.
        place.stopAll();
        if (now <= 0 || before <= now) {
            place.plain(ownPlace(now));
            return;
        }
        place.plain(std::to_string(before));
        showGainOf(place, before - now);
        place.run(sequence(wait(untilHeLooks), call([this] { game.device.music.playEffect("Battle_Cheer"); }),
                           countNumber(before, now, [&place](std::int64_t at) { place.plain(std::to_string(at)); })));
    }

    void showPodium(const std::vector<ArenaFighter>& first)
    {
        constexpr std::array faces{DIR_SOUTH, DIR_EAST_SOUTH, DIR_WEST_SOUTH};
        // All three are emptied, not only those that get a fighter, so with two fighters the third
        // stand is bare.
        for (int place = 1; place <= 3; ++place)
            part<Node>(fmt::format("podium{}", place)).removeAllChildren();
        for (const ArenaFighter& fighter : first) {
            // The rank names the node and, less one, picks the face, so a rank outside 1 to 3
            // would reach past the array.
            if (!check(fighter.rank >= 1 && fighter.rank <= 3, "somebody without a place on the podium stands there"))
                continue;
            ArenaActor& actor =
                stand(fmt::format("podium{}", fighter.rank), fighter, faces[std::size_t(fighter.rank - 1)]);
            if (fighter.uid == game.get<UserLordMgr>().lord.uid)
                actor.setCanAttack(false);
            if (opensPodium(arena_.ownRank()))
                continue;
            // setCanAttack() only hides the marker and doesn't touch the tap, so the area gets a
            // handler here that shows a hint.
            actor.setCanAttack(false);
            actor.touchArea().onClick([this](const Touch&) { game.prompts->showMsg("arena_tips"); });
        }
    }

    void showOpponents(const ArenaFighters& opponents)
    {
        constexpr std::array sides{"left", "right"};
        constexpr std::array faces{DIR_EAST_SOUTH, DIR_WEST_SOUTH};
        ArenaActor* weakest = nullptr;
        std::int64_t least = 0;
        const auto groups = arenaGroups(opponents, arena_.ownRank());
        // The index of the side picks the name of the node, the direction and the group together,
        // so these must keep the same order.
        for (std::size_t side = 0; side < sides.size(); ++side)
            for (std::size_t i = 0; i < 3; ++i) {
                const std::string place = fmt::format("{}{}", sides[side], i + 1);
                // Emptied before the group's size is looked at: a stand that gets nobody this time
                // must lose its old figure.
                part<Node>(place).removeAllChildren();
                if (i >= groups[side].size())
                    continue;
                const ArenaFighter& fighter = *groups[side][i];
                ArenaActor& actor = stand(place, fighter, faces[side]);
                // Among equals the later one wins: with 500, 300 and 300 it's the third.
                if (!weakest || fighter.sword <= least)
                    weakest = &actor, least = fighter.sword;
            }
        // The stands have just been emptied, so the figure registered earlier is gone and the
        // control must point to a new one.
        if (weakest)
            game.controls.registerControlID("btn_arena_hero", {.ctrl = weakest->touchArea(), .size = Size{80, 120}});
    }

    ArenaActor& stand(const std::string& place, const ArenaFighter& fighter, Direction faces)
    {
        ArenaActor& actor = part<Node>(place).add<ArenaActor>(arena_, fighter, faces);
        actor.name(fmt::format("place{}", fighter.rank));
        // New opponents may clear the stand before the strength is told. The figure is therefore
        // held weakly, and the fighter is copied.
        actor.touchArea().onClick([this, fighter, his = Weak<ArenaActor>(actor)](const Touch&) {
            arena_.challenge(fighter, [his](std::int64_t now) {
                if (his)
                    his->setStrength(now);
            });
        });
        return actor;
    }

    void showRenewal(std::optional<double> moment)
    {
        // A moment that is missing or past hides the panel; otherwise the countdown hides it at
        // its end, without waiting for the model.
        const bool waits = moment && *moment > game.serverTime.now();
        part<Node>("renewing").visible(waits);
        if (waits)
            part<QECountdown>("renewal").until(game.serverTime, *moment,
                                               [this] { part<Node>("renewing").visible(false); });
    }
};

}

void registerArenaMain(Features& features)
{
    features.view("app.arena.view.ArenaMainView", [](Game& game) -> std::unique_ptr<BaseView> {
        return std::make_unique<ArenaMainView>(game, game.get<ArenaMgr>());
    });
}

}
