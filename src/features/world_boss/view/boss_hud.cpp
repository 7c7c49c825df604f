/*
 * Draws what lies over the giants' map: the small map, two rankings, the giant's head and health,
 * and the sheet that covers the screen while the lord rests. Inspirations and rest come by
 * themselves, through bindings to WorldBossMgr made in build(); the giant and the rankings are
 * handed in through showGiant() and showRanks(), which need the parts that build() has set up. The
 * display reports back by raising `timeUp` and `left`.
 */
#include "world_boss/view/boss_hud.h"

#include "formation/model/formation_mgr.h"
#include "scene/gpu/filters.h"
#include "ui/look.h"
#include "ui/widgets/countdown.h"
#include "ui/windows/spend_diamonds.h"
#include "world_boss/view/world_boss.h"

namespace vq
{

namespace
{

std::string harmText(const HarmPlace& it, bool isPercent)
{
    return isPercent ? inPercent(it.harm) : it.harm;
}

}

// Who has done the giant how much harm, the player's own line below. It slides out of the way at a tap.
class WorldBossRankView final : public View
{
public:
    WorldBossRankView(Game& its, std::string title, bool isPercent)
        : View(its, "world_boss_ranks"), title_(std::move(title)), isPercent_(isPercent)
    {
    }

    void build() override
    {
        label("title").setString(title_);
        // The list is tied to rows_ once, and later updates only change rows_. The colour goes by
        // the rank in the entry, not by the row, so two who share a rank look alike.
        list("rows").show(rows_, [this](ListRow& row, const HarmPlace& it) {
            const int place = it.rank;
            const Color color = place == 1   ? colorOf("artgold")
                                : place == 2 ? rgb(0xd9a0ff)
                                : place == 3 ? colorOf("lightblue")
                                             : colorOf("ricewhite");
            fill(row, it, color);
        });
        button("slide").onClicked([this] { slide(); });
        // Fills the player's own line before any ranking has come: a dash for the place and 0 for
        // the harm.
        update({}, {});
    }

    void update(std::vector<HarmPlace> ranks, const HarmPlace& own)
    {
        // Rows are numbered from 1 in order of rank, whatever order the entries come in. Ranks 2,
        // 1, 2 become rows 1, 2, 3 with the ranks 1, 2, 2, and the equal ones keep their order.
        std::ranges::stable_sort(ranks, {}, &HarmPlace::rank);
        std::map<int, HarmPlace> rows;
        for (const HarmPlace& it : ranks)
            rows[int(rows.size()) + 1] = it;
        rows_.updateTo(std::move(rows));
        fill(*this, own, colorOf("grassgreen"));
    }

private:
    void fill(const Parts& line, const HarmPlace& it, Color color)
    {
        line.label("place").plain(it.rank > 0 ? tr("arena_place", it.rank) : "–").color(color);
        line.label("name").plain(it.name).color(color);
        line.label("harm").plain(it.harm.empty() ? "0" : harmText(it, isPercent_)).color(color);
    }

    void slide()
    {
        constexpr double seconds = 2;
        // The move is relative to where the panel is, so a tap on the way is ignored rather than
        // starting a second move over the first. A panel 300 wide goes by +300 and later by -300,
        // which ends where it began. The button turns only on arrival.
        if (sliding_)
            return;
        sliding_ = true;
        isOut_ = !isOut_;
        Node& base = part<Node>("base");
        const float way = isOut_ ? size().width : -size().width;
        base.run(sequence(moveBy(seconds, {way, 0}), call([this] {
                              sliding_ = false;
                              button("slide").rotation(isOut_ ? 180.0f : 0.0f);
                          })));
    }

    std::string title_;
    bool isPercent_;
    BindableArray<HarmPlace, int> rows_;
    bool sliding_ = false, isOut_ = false;
};

WorldBossHud::WorldBossHud(Game& its, WalkingMap& map)
    : View(its, "world_boss_map"), giants_(its.get<WorldBossMgr>()), map_(map)
{
}

void WorldBossHud::build()
{
    mini_ = &part<Node>("mini").add<WorldBossMapView>(map_);
    mini_->anchor(0, 1).pos(0, part<Node>("mini").size().height);
    lords_ = &addRanks("lords", "WB_tips32", false);
    guilds_ = &addRanks("guilds", "WB_tips33", true);
    part<Node>("giant").visible(false);

    button("back").onClicked([this] { closeView(); });
    button("formation").onClicked([this] { game.get<FormationMgr>().toOpenView(FormationPath::eFormationWorldBoss); });
    button("chat").onClicked([this] { game.routes.goTo("chat"); });
    button("inspire").onClicked([this] { askToInspire(game, *this); });
    button("revive").onClicked([this] {
        // The offer is a function, so that `about` can tell at the time of asking whether the lord
        // still rests; he may have recovered while the question was open.
        const auto offer = [this] {
            return Spending{.num = worldBossRules(game.device.tables).revive_price,
                            .tips = "WB_tips16",
                            .promptKey = "world_boss_revive_immed",
                            .about = giants_.revives > 0};
        };
        // Nothing is redrawn here: the answer sets `revives` to 0, and the binding below calls
        // showRest().
        spendDiamonds(game, offer, *this, [this] { giants_.revive(); });
    });
    part<Node>("sheet").stopTouches();
    game.controls.registerControlID("messages", {.ctrl = &part<Node>("messages")});
    giants_.inspired.bind(*this, [this](int num) { label("bonus").plain(inspireText(game, num)); });
    giants_.revives.bind(*this, [this](double until) { showRest(until); });
    // With no giant there is no countdown, and so `timeUp` isn't raised from here.
    if (const WorldBoss* giant = giants_.present())
        part<QECountdown>("ends").until(game.serverTime, giant->ends, [this] { timeUp.raise(); });
}

WorldBossRankView& WorldBossHud::addRanks(const char* room, const char* title, bool isPercent)
{
    return addPage(part<Node>(room), std::make_unique<WorldBossRankView>(game, title, isPercent));
}

// The lord stands there in grey, and nothing but the ways out can be touched.
void WorldBossHud::showRest(double until)
{
    // `until` is a moment on the server's clock, not a length: 530 at 500 means 30 seconds of
    // rest, and 0 means none. When the countdown runs out it sets `revives` to 0, which leads back
    // here through the binding and clears sheet and grey.
    const bool rests = until > game.serverTime.now();
    part<Node>("sheet").visible(rests);
    part<Node>("rest").visible(rests);
    if (rests)
        part<QECountdown>("rest_left").until(game.serverTime, until, [this] { giants_.revives = 0; });
    // The lord may not be on the map, and then this call leaves no grey behind; it has to be made
    // again once he stands there.
    if (CamelotActor* lord = map_.getLordActor())
        lord->figure().filter(rests ? greyFilter() : Filter());
}

void WorldBossHud::showGiant(const BossThing& giant, bool shielded)
{
    part<Node>("giant").visible(true);
    const std::string kind = giant.id;
    const std::string head = "avatar_" + creatureOf(game.device.tables, kind);
    // A kind without a picture of its own, or one that the tables don't know, gets the general
    // head.
    picture("head").picture(Pictures::current().has(head) ? head : "LordIcon_1001");
    label("name").tr("boss_name_" + kind);
    label("level").tr("lord_level", giant.level());
    label("shielded").visible(shielded && giant.health() > 0);
    // No health alone doesn't make him fallen: while the shield is up he counts as neither
    // shielded nor fallen, and the time and the inspiration stay available.
    const bool hasFallen = !shielded && giant.health() <= 0;
    part<Node>("time").visible(!hasFallen);
    button("inspire").setIsEnabled(!hasFallen);
    auto& bar = part<QEProgressBar>("health");
    bar.label().plain(fmt::format("{}/{}", convertNumber(giant.health()), convertNumber(giant.fullHealth())));
    // Keeps a full health of 0 from being divided by; the bar then stays as it was. 250 of 1000
    // fills a quarter.
    if (giant.fullHealth() > 0)
        bar.updateScale(float(giant.health()) / float(giant.fullHealth()));
}

void WorldBossHud::showRanks(const HarmRanks& ranks)
{
    // Each list goes with the player's own line of the same kind, since the guilds' panel prints
    // harm as percent and the lords' as it comes.
    lords_->update(ranks.personalRank, ranks.myRank);
    guilds_->update(ranks.guildRank, ranks.myGuildRank);
}

// To close the display is to leave the map. It stays until the scene goes.
bool WorldBossHud::onCloseView()
{
    left.raise();
    return true;
}

}
