/*
 * Holds four windows around the towers: the ranking, the battles to watch, the daily reward and
 * the rewards for reaching floors. Each gets its data as the arguments of show, and asks the
 * manager for whatever comes later, such as further pages, videos or the answer to a claim.
 * Answers come back through callbacks that update the lists already on show.
 */
#include "tower/model/tower_mgr.h"
#include "tower/view/tower.h"
#include "ui/icons/player_head.h"
#include "ui/lists/claimable_row.h"
#include "ui/lists/ranked_list.h"
#include "ui/view.h"
#include "ui/widgets/atlas_num.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

// Who has climbed highest. Opened with the first page.
class DungeonRankView final : public View
{
public:
    explicit DungeonRankView(Game& its) : View(its, "tower_ranking") {}

    void show(const ViewArgs& args) override
    {
        // The first page is in the arguments already. For later ones the list calls back with the
        // page number and the owner of the request, and the answer is added to it.
        part<RankedList>("ranks").show(game, pageOf(args.as<TowerRanking>()), [this](int page, Owner& asking) {
            game.get<ChallengeDungeonMgr>().ranking(
                {page}, asking, [this](const TowerRanking& next) { part<RankedList>("ranks").addPage(pageOf(next)); });
        });
    }

private:
    // Serves the first page and the later ones alike, so that all rows have the same three cells:
    // level, sword, and tower with floor.
    static RankedPage pageOf(const TowerRanking& told)
    {
        RankedPage page{.page = told.page, .pages = told.max_page, .mine = ownPlace(told.my_rank)};
        for (const auto& [place, lord] : told.rank_list)
            page.add(place, {.uid = lord.uid_w,
                             .name = lord.name,
                             .head = lord,
                             .cells = {{.text = std::to_string(lord.lv)},
                                       {.text = std::to_string(lord.sword)},
                                       {.text = towerName(lord.dnf_type), .note = tr("word_theNumber", lord.dnf_lv)}}});
        return page;
    }
};

// The battles on one floor that can be watched, the best first.
class DnfVideoView final : public View
{
public:
    explicit DnfVideoView(Game& its) : View(its, "tower_videos") {}

    void build() override
    {
        button("help").onClicked([this] { showRules(game, {"videotape_clearance_rule"}); });
    }

    void show(const ViewArgs& args) override
    {
        // Kept beyond this call, because the play buttons need the floor long after show has
        // returned.
        floor_ = args.as<OfFloor>();
        label("floor").plain(fmt::format("{}, {}", tr(towerName(floor_.dnf_type)), tr("word_theNumber", floor_.lv)));
        game.get<ChallengeDungeonMgr>().videoView(floor_, *this, [this](const FloorVideos& all) { updateList(all); });
    }

private:
    using Video = std::pair<std::string, Climber>;

    void updateList(const FloorVideos& byKind)
    {
        std::vector<Video> videos(byKind.begin(), byKind.end());
        // Only the best video moves to the front; the others keep their order. Kinds a, b and best
        // become best, a, b.
        std::ranges::stable_partition(videos, [](const Video& video) { return video.first == bestVideo; });
        // This has to come before the list is filled, as the videos are moved away there.
        label("empty").visible(videos.empty());
        list("videos").show(std::move(videos), [this](ListRow& row, const Video& video) {
            row.part<QEPlayerHead>("head").show(game, video.second);
            row.label("name").plain(video.second.name);
            row.label("kind").setString("videotape_clearance_" + video.first);
            row.button("play").onClicked(
                [this, kind = video.first] { game.get<ChallengeDungeonMgr>().playVideo(floor_, kind); });
        });
    }

    OfFloor floor_;
};

// What the floor that the player has reached pays each day.
class DungeonDailyRewardView final : public View
{
public:
    explicit DungeonDailyRewardView(Game& its) : View(its, "tower_daily") {}

    void show(const ViewArgs& args) override
    {
        const auto daily = args.as<TowerDailyReward>();
        const bool ready = daily.fn == TowerGift::ready;
        part<QEAtlasNum>("floor").number(lastNumberOf(daily.lv));
        Node& icons = part<Node>("rewards");
        const float width = showRewardIcons(icons, daily.reward);
        // Shifts the icons left by half their width, to centre them on the button. With the button
        // at 300 and icons 120 wide, they are placed at 240.
        icons.pos(button("take").pos().x - width / 2, icons.pos().y);
        button("take").setLabelString(ready ? "word_receive" : "word_aReceive").setIsEnabled(ready).onClicked([this] {
            // The window closes at once and doesn't wait for the answer.
            game.get<ChallengeDungeonMgr>().getDailyReward();
            closeView();
        });
    }
};

// The floors that pay once when they are reached, and how far it is to the next.
class DungeonTargetRewardView final : public View
{
public:
    explicit DungeonTargetRewardView(Game& its) : View(its, "tower_targets") {}

    void show(const ViewArgs& args) override
    {
        const auto told = args.as<TowerTargets>();
        const int reached = lastNumberOf(told.lv);
        // Keyed by the number of the floor, since text keys would put DG10 before DG5. The list
        // and the search for the next target both rely on this order.
        targets_.clear();
        for (const auto& [key, target] : told.reward)
            targets_[lastNumberOf(key)] = target;
        // Finds the first target strictly above the floor reached. With targets at 5, 10 and 20
        // and floor 10 reached, that is 20, and 10 floors remain. Past the last target there is
        // none, and another text is shown.
        const auto next = targets_.upper_bound(reached);
        part<QEAtlasNum>("floor").number(reached);
        label("next").setString(next == targets_.end() ? tr("dungeons_tips17")
                                                       : tr("dungeons_tips3", next->first - reached));
        std::vector<int> floors;
        for (const auto& [floor, target] : targets_)
            floors.push_back(floor);
        // The rows get only the floor numbers and look up the target as they are drawn, so a
        // refresh after a claim shows its new state.
        list("targets").show(floors, [this](ListRow& row, const int& floor) { showTarget(row, floor); });
    }

private:
    // A target that isn't reached yet shows the same claim control as a ready one, but without an
    // action and not highlighted.
    void showTarget(ListRow& row, int floor)
    {
        const TowerGift& target = targets_.at(floor);
        const bool ready = target.fn == TowerGift::ready;
        ClaimableRow it{.title = tr("dungeons_win_floor", floor),
                        .rewards = target.reward,
                        .control = target.fn == TowerGift::received ? ClaimControl::claimed : ClaimControl::claim,
                        .chosen = ready};
        if (ready)
            it.act = [this, floor] { take(floor); };
        showClaimable(game, row, it);
    }

    void take(int floor)
    {
        auto& towers = game.get<ChallengeDungeonMgr>();
        // The key is put together again from the floor: 10 gives DG10. The row changes only with
        // the answer, whose state replaces the old one while the rewards stay as they were. The
        // manager is told once no target is left ready.
        towers.getTargetReward({fmt::format("DG{}", floor)}, *this, [this, &towers, floor](const TowerGift& answer) {
            targets_[floor].fn = answer.fn;
            list("targets").refresh();
            if (std::ranges::none_of(targets_, [](auto& target) { return target.second.fn == TowerGift::ready; }))
                towers.targetsTaken();
        });
    }

    std::map<int, TowerGift> targets_; // by floor
};

}

void registerTowerLists(Features& features)
{
    features.view<DungeonRankView>(ChallengeDungeonMgr::RANK);
    features.view<DnfVideoView>(ChallengeDungeonMgr::VIDEO);
    features.view<DungeonDailyRewardView>(ChallengeDungeonMgr::DAILY_REWARD);
    features.view<DungeonTargetRewardView>(ChallengeDungeonMgr::TARGET_REWARD);
}

}
