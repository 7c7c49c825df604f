/*
 * Holds the windows for the chests a guild wins: the stock with the members' damage, the handing
 * of a chest to one member, and the log of what was given. The first opens the second with a
 * Receiver, and that one sends the choice to WorldBossMgr. Both list the manager's own chests, so
 * they show one shared stock. The log works apart from them, on the entries it is opened with.
 */
#include "core/time_text.h"
#include "guild/model/guild_mgr.h"
#include "ui/icons/icon.h"
#include "ui/lists/ranked_list.h"
#include "ui/named.h"
#include "world_boss/model/world_boss_mgr.h"
#include "world_boss/view/world_boss.h"

namespace vq
{

namespace
{

// Whom a chest goes to.
struct Receiver {
    // Goes from one window to the other inside ViewArgs, where show reads it back as this same
    // type.
    std::string uid, name;
};

// The chests that the guild has won, and its members by their damage. Its leader and his deputies hand them out.
class WorldBossDistributionView final : public View
{
public:
    explicit WorldBossDistributionView(Game& its)
        : View(its, "world_boss_spoils"), giants_(its.get<WorldBossMgr>()), guild_(its.get<GuildMgr>())
    {
    }

    void build() override
    {
        list("chests").show(giants_.chests, [](ListRow& row, const BossChests& it) {
            row.part<QEIcons>("icon").show({.id = it.box_id});
            row.label("name").tr("item_name_" + it.box_id);
            row.label("left").plain(named("word_number", it.box_num));
        });
    }

    void show(const ViewArgs& args) override
    {
        const auto spoils = args.as<BossSpoils>();
        label("place").tr("WB_group_place", spoils.group_rank);
        // Posts are compared by order, so whoever stands at or above vicePresident may give. For
        // others the action cell is empty but still added, so rows keep two cells.
        const bool mayGive = guild_.isMember() && guild_.info.status >= Post::vicePresident;
        RankedPage page;
        for (const auto& [key, it] : spoils.group_info) {
            RankedCell deed{.text = std::to_string(it.harm)}, action;
            // The receiver is copied into the action, since spoils is gone when the button is
            // pressed.
            if (mayGive)
                action = {.button = "word_distribution", .act = [this, to = Receiver{it.uid_w, it.name}] {
                              giants_.openView(WorldBossMgr::CHEST, to);
                          }};
            page.add(it.rank, {.uid = it.uid_w, .name = it.name, .head = it, .cells = {deed, action}});
        }
        part<RankedList>("members").show(game, page);
    }

private:
    WorldBossMgr& giants_;
    GuildMgr& guild_;
};

// One of the guild's chests for a member.
class WorldBossBoxView final : public View
{
public:
    explicit WorldBossBoxView(Game& its) : View(its, "world_boss_chest"), giants_(its.get<WorldBossMgr>()) {}

    void build() override
    {
        list("chests").show(giants_.chests, [this](ListRow& row, const BossChests& it) {
            row.part<QEIcons>("icon").show({.id = it.box_id, .grey = it.box_num == 0, .check = it.box_id == chosen_});
            row.label("left").plain(named("word_number", it.box_num));
            row.onClicked([this, id = it.box_id] {
                // A second tap on the chosen chest takes the choice back. The refresh draws the
                // check marks again, as they hang on chosen_.
                chosen_ = chosen_ == id ? "" : id;
                list("chests").refresh();
            });
        });
        button("ok").onClicked([this] {
            // With nothing chosen the button merely closes the window, and no request is sent.
            if (chosen_.empty())
                return closeView();
            giants_.rewardAllot({to_.uid, chosen_, giants_.spoilsOf});
        });
    }

    void show(const ViewArgs& args) override
    {
        to_ = args.as<Receiver>();
        label("question").tr("WB_tips19", to_.name);
    }

private:
    WorldBossMgr& giants_;
    Receiver to_;
    std::string chosen_;
};

// Which chests the guild's leaders have given to whom, the latest day first.
class BossDistributionLogView final : public View
{
public:
    explicit BossDistributionLogView(Game& its) : View(its, "world_boss_log") {}

    void show(const ViewArgs& args) override
    {
        // Days are sorted by their text, which puts the latest first as long as dateOf writes
        // dates that sort like time. Entries within a day keep the order they came in.
        std::map<std::string, std::vector<ChestsAllotted::Entry>, std::greater<>> days;
        for (const ChestsAllotted::Entry& entry : args.as<ChestsAllotted>().allot_log)
            days[dateOf(entry)].push_back(entry);
        std::vector<ChestsAllotted::Entry> lines; // a day's own line has no chest
        for (const auto& [day, entries] : days) {
            // A day is here because an entry was put in it, so front() has something to give. Days
            // with 3 and 1 entries make 6 lines.
            lines.push_back({.time = entries.front().time});
            lines.insert(lines.end(), entries.begin(), entries.end());
        }
        label("empty").visible(lines.empty());
        list("log").show(lines, [](ListRow& row, const ChestsAllotted::Entry& it) { fill(row, it); });
    }

private:
    static std::string dateOf(const ChestsAllotted::Entry& it)
    {
        return getTimeString(double(it.time), TimeForm::date, "-");
    }

    static void fill(ListRow& row, const ChestsAllotted::Entry& it)
    {
        // An empty box_id is the mark of a day's line, so an entry of the log needs a box_id to be
        // shown as one.
        const bool isDay = it.box_id.empty();
        row.picture("back").picture(isDay ? "row_dark" : "row");
        row.size(row.size().width, isDay ? 36 : 56);
        row.label("day").plain(isDay ? dateOf(it) : "");
        row.label("text").plain(isDay ? ""
                                      : tr("WB_tips8", tr(postWord(it.f_status)), it.name, tr("item_name_" + it.box_id),
                                           tr(postWord(it.status)), it.f_name));
    }
};

}

void registerBossSpoils(Features& features)
{
    features.view<WorldBossDistributionView>(WorldBossMgr::SPOILS);
    features.view<WorldBossBoxView>(WorldBossMgr::CHEST);
    features.view<BossDistributionLogView>(WorldBossMgr::ALLOTTED);
}

}
