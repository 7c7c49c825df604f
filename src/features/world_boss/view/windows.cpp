/*
 * Shows the realm's giants in windows: choosing one, the record of a visit, and what he pays. The
 * selection window is the hub: chosen_ decides which row is marked and what the details show, and
 * its number goes along to the other two. WorldBossMgr supplies the giants and the record, and
 * updates of the chosen giant redraw his details. The record leads on to the guild's chests, the
 * rewards to the log of chests given.
 */
#include "core/time_text.h"
#include "guild/model/guild_mgr.h"
#include "scene/figure.h"
#include "ui/lists/claimable_row.h"
#include "ui/lists/ranked_list.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"
#include "ui/windows/rules_view.h"
#include "world_boss/model/world_boss_mgr.h"
#include "world_boss/view/world_boss.h"

namespace vq
{

namespace
{

// The realm's giants: when each of them comes, and what there is to do about the chosen one. Who is here can be fought;
// of the others the last visit is told.
class BossSelectView final : public View
{
public:
    explicit BossSelectView(Game& its) : View(its, "world_boss_select"), giants_(its.get<WorldBossMgr>()) {}

    void build() override
    {
        part<Node>("details").visible(false);
        list("giants").show(giants_.bosses, [this](ListRow& row, const WorldBoss& boss) { fillRow(row, boss); });
        // The details stand outside the list, so an update of the chosen giant has to redraw them
        // from here.
        giants_.bosses.bindUpdate(*this, [this](int number, const WorldBoss&) {
            if (number == chosen_)
                showDetails();
        });
        giants_.inspired.bind(*this, [this](int num) { label("bonus").plain(inspireText(game, num)); });
        button("rules").onClicked([this] { showRules(game, {"WB_rule_tips"}); });
        button("inspire").onClicked([this] { askToInspire(game, *this); });
        button("fight").onClicked([this] { giants_.enterScene(); });
        button("rewards").onClicked([this] { giants_.openView(WorldBossMgr::REWARDS, chosen_); });
        button("record").onClicked([this] { openRecord(); });
    }

    // With the number of the one who is to be shown.
    void show(const ViewArgs& args) override
    {
        // The choice waits for the reply, so that firstChoice looks through fresh data. A number
        // of 0 means that the caller has no wish.
        giants_.view({}, *this, [this, number = args.as<int>()](auto&) { choose(number ? number : firstChoice()); });
    }

private:
    // Whoever is here, or else comes next.
    int firstChoice() const
    {
        // Numbers are taken to start above 0: nobody is found under it, so the first giant looked
        // at becomes the best so far. With no giants 0 is returned.
        int first = 0;
        for (const auto& [number, boss] : giants_.bosses) {
            const WorldBoss* best = giants_.bosses.find(first);
            // Negating on puts whoever is here first, then the earlier ends wins. Of giants with
            // on and ends of (0, 300), (1, 900) and (0, 500) the second is chosen; without him,
            // the first.
            if (!best || std::pair(-boss.on, boss.ends) < std::pair(-best->on, best->ends))
                first = number;
        }
        return first;
    }

    // A moment later, since the server's clock may be a little behind.
    void countDown(const Parts& parts, const char* name, const WorldBoss& boss)
    {
        // ends closes whatever goes on now, a visit or an absence, so one clock serves both.
        // Taking Parts lets a row and the window itself use it.
        parts.part<QECountdown>(name).untilNews(game.serverTime, boss.ends + 1, [this] { giants_.view(); });
    }

    void fillRow(ListRow& row, const WorldBoss& boss)
    {
        const int number = std::stoi(row.key());
        const bool isHere = boss.on == 1;
        row.picture("back").picture(number == chosen_ ? "row_selected" : "row");
        row.picture("head").picture("avatar_" + creatureOf(game.device.tables, boss.id));
        row.label("name").tr("boss_name_" + boss.id);
        row.label("level").plain(std::to_string(boss.lv));
        row.label("state").setString(isHere ? "WB_tips35" : "union_boss_resurrectionTime");
        row.label("state").color(colorOf(isHere ? "darkgreen" : "brown"));
        countDown(row, "left", boss);
        // enterScene takes no number, so the button is shown just for a giant who is here.
        row.button("go").onClicked([this] { giants_.enterScene(); }).visible(isHere);
        row.onClicked([this, number] { choose(number); });
    }

    void choose(int number)
    {
        // Choosing the same giant again stops here. Otherwise chosen_ is already new when the rows
        // are redrawn, as fillRow needs it to mark the right one.
        if (std::exchange(chosen_, number) == number)
            return;
        list("giants").refresh();
        showDetails();
    }

    void showDetails()
    {
        const WorldBoss* boss = giants_.bosses.find(chosen_);
        part<Node>("details").visible(boss != nullptr);
        if (!boss)
            return;
        const bool isHere = boss->on == 1;
        part<Figure>("figure").costume("large_M" + creatureOf(game.device.tables, boss->id)).loop("stand");
        label("giant").tr("boss_name_" + boss->id);
        label("when").setString(isHere ? "duel_tips5" : "union_boss_resurrectionTime");
        countDown(*this, "until", *boss);
        part<Node>("here").visible(isHere);
        part<Node>("gone").visible(!isHere);
        auto& bar = part<QEProgressBar>("health");
        // Divided as double and held at 1 at most; a maximum of 0 gives an empty bar. Health 150
        // of 200 fills 0.75.
        bar.updateScale(boss->hp_max > 0 ? std::min(1.0f, float(double(boss->hp) / double(boss->hp_max))) : 0);
        bar.label().plain(fmt::format("{}/{}", convertNumber(double(boss->hp)), convertNumber(double(boss->hp_max))));
        showLastVisit(*boss);
        // One button serves whichever giant is chosen, so the former one's dot is unbound before
        // the new one's is bound.
        removeBindRedDot(button("record"));
        bindRedDot(button("record"), {.ids = {{RedDot::WORLDBOSS_DOT, std::to_string(chosen_)}}});
    }

    void showLastVisit(const WorldBoss& boss)
    {
        // Place 1 gives a guild's name, the others a lord's. A missing place gives empty text,
        // which wipes what the giant shown before left in that label.
        const auto nameAt = [&](int place) {
            const auto it = boss.last_data.find(place);
            return it == boss.last_data.end() ? "" : place == 1 ? it->second.gname : it->second.name;
        };
        constexpr std::array keys{"WB_tips2", "WB_tips3", "WB_tips4"};
        label("last").visible(!boss.last_data.empty());
        for (int place = 1; place <= std::ssize(keys); ++place) {
            const std::string name = nameAt(place);
            label(fmt::format("best_{}", place)).plain(name.empty() ? "" : named(keys[std::size_t(place - 1)], name));
        }
    }

    void openRecord()
    {
        // The number is kept with the request, since another giant may be chosen before the reply
        // comes.
        giants_.ranking({chosen_}, *this, [this, number = chosen_](const BossRecord& record) {
            giants_.markRead(number);
            giants_.openView(WorldBossMgr::RECORD, std::pair(number, record));
        });
    }

    WorldBossMgr& giants_;
    int chosen_ = 0;
};

// What came of a visit: the best lords and whoever struck the last blow, the best guilds, and the player's own part.
class WorldBossFighhtLogView final : public View
{
public:
    explicit WorldBossFighhtLogView(Game& its) : View(its, "world_boss_record") {}

    void show(const ViewArgs& args) override
    {
        const auto [number, record] = args.as<std::pair<int, BossRecord>>();
        label("lasted").plain(named("WB_tips20", getTimeString(double(record.end_time))));
        label("rank").plain(named("island_myRank", ownPlace(record.my_rank)));
        label("harm").plain(named("WB_tips21", record.my_harm));

        RankedPage lords, guilds;
        // Ranks from lastBlowRow up are no places but mark the last blow, so a text stands there
        // instead of the number.
        for (const BossRecord::Fighter& it : record.rank)
            lords.add(it.rank, {.name = it.name,
                                .note = it.g_name.empty() ? "" : named("word_UNION", it.g_name),
                                .head = it,
                                .cells = {{.text = std::to_string(it.harm)}},
                                .place = it.rank >= lastBlowRow ? "WB_tips4" : ""});
        part<RankedList>("lords").show(game, lords);
        for (const BossRecord::Troop& it : record.group_rank)
            guilds.add(it.rank, rowOf(it, number));
        part<RankedList>("guilds").show(game, guilds);
    }

private:
    RankedRow rowOf(const BossRecord::Troop& it, int number)
    {
        const GuildMgr& guild = game.get<GuildMgr>();
        RankedRow row{.name = it.g_name, .note = named("word_president", it.cu_name)};
        RankedCell cell{.text = std::to_string(it.harm)};
        // A gid of 0 is no guild and must not match a player's empty one. For the player's own
        // guild the damage moves to the note, and the cell gets a button leading to the chests.
        if (guild.isMember() && it.gid != 0 && it.gid == guild.info.group.gid) {
            row.own = true;
            cell = {.note = std::to_string(it.harm), .button = "word_distribution", .act = [this, number] {
                        game.get<WorldBossMgr>().openSpoils(number);
                    }};
        }
        row.cells = {cell};
        return row;
    }
};

// What a giant pays: to lords by their places, for the last blow, and to guilds.
class RewardDetailsView final : public View
{
public:
    explicit RewardDetailsView(Game& its) : View(its, "world_boss_rewards") {}

    void build() override
    {
        button("log").onClicked([this] {
            WorldBossMgr& giants = game.get<WorldBossMgr>();
            giants.rewardLog({}, *this,
                             [&giants](const ChestsAllotted& log) { giants.openView(WorldBossMgr::ALLOTTED, log); });
        });
        button("log").visible(game.get<GuildMgr>().isMember());
    }

    void show(const ViewArgs& args) override
    {
        const int number = args.as<int>();
        const BossReward* reward = game.device.tables.get<BossReward>().find(std::to_string(number));
        const WorldBoss* boss = game.get<WorldBossMgr>().bosses.find(number);
        // What is paid hangs on the giant's level, so both his table row and the giant himself are
        // needed; without either the lists are left as they are.
        if (!reward || !boss)
            return;
        // This is a copy, so the table stays as it is; the bands for the last blow follow those
        // for places.
        std::vector<BossReward::Band> lords = reward->person;
        lords.insert(lords.end(), reward->kill.begin(), reward->kill.end());
        const auto fill = [level = boss->lv](ListRow& row, const BossReward::Band& band) {
            fillBand(row, band, level);
        };
        list("lords").show(lords, fill);
        list("guilds").show(reward->guilds, fill);
    }

private:
    static std::string placesOf(const BossReward::Band& band)
    {
        // A start of 0 is tested first, as it marks the last blow and not a place. After that 4 to
        // 10 gives "4-10", 5 to 5 gives "5", and a start of 11 with an end at andBeyond or above
        // gives "11+".
        if (band.start_rank == 0)
            return tr("WB_tips4");
        if (band.end_rank >= andBeyond)
            return fmt::format("{}+", band.start_rank);
        return band.start_rank == band.end_rank ? std::to_string(band.start_rank)
                                                : fmt::format("{}-{}", band.start_rank, band.end_rank);
    }

    static void fillBand(ListRow& row, const BossReward::Band& band, int level)
    {
        constexpr int medals = 3;
        // A medal is for one place alone: 2 to 2 shows the second picture, while 1 to 3 shows
        // text. The test also keeps the index below within the three pictures.
        const bool hasMedal = band.start_rank >= 1 && band.start_rank <= medals && band.end_rank == band.start_rank;
        constexpr std::array pictures{"Arena1st", "Arena2nd", "Arena3rd"};
        row.picture("medal").visible(hasMedal);
        if (hasMedal)
            row.picture("medal").picture(pictures[std::size_t(band.start_rank - 1)]);
        row.label("place").visible(!hasMedal);
        row.label("place").plain(placesOf(band));
        showRewardIcons(row.part<Node>("rewards"), band.at(level));
    }
};

}

void registerBossWindows(Features& features)
{
    features.view<BossSelectView>(WorldBossMgr::SELECT);
    features.view<WorldBossFighhtLogView>(WorldBossMgr::RECORD);
    features.view<RewardDetailsView>(WorldBossMgr::REWARDS);
}

}
