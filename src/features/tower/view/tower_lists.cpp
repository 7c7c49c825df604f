#include "lord/model/lord_mgr.h"
#include "tower/model/tower_mgr.h"
#include "tower/view/tower.h"
#include "ui/icons/player_head.h"
#include "ui/lists/claimable_row.h"
#include "ui/view.h"
#include "ui/widgets/atlas_num.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

// Who has climbed highest, and the player's own rank. Opened with the first page; a pull past the end brings the next.
class DungeonRankView final : public View
{
public:
    explicit DungeonRankView(Game& its) : View(its, "tower_ranking") {}

    void build() override
    {
        list("ranks").show(rows_, [this](ListRow& row, const RankedClimber& lord) { showLord(row, lord); });
        list("ranks").onPage(*this, [this](QEScrollList::Page end) {
            if (end == QEScrollList::Page::PAGE_BOTTOM && page_ < pages_)
                getDataByPage(page_ + 1);
        });
    }

    void show(const ViewArgs& args) override
    {
        rows_.updateTo({});
        take(args.as<TowerRanking>());
    }

private:
    void getDataByPage(int page)
    {
        game.get<ChallengeDungeonMgr>().ranking({page}, *this, [this](const TowerRanking& next) {
            const std::size_t held = rows_.size();
            take(next);
            list("ranks").scrollToItem(std::to_string(held + 1));
        });
    }

    void take(const TowerRanking& told)
    {
        page_ = told.page, pages_ = told.max_page;
        for (const auto& [rank, lord] : told.rank_list)
            if (!rows_.find(rank))
                rows_.set(rank, lord);
        label("empty").visible(rows_.size() == 0);
        label("own").plain(fmt::format("{}: {}", tr("island_myRank"),
                                       told.my_rank > 0 ? std::to_string(told.my_rank) : tr("island_tips3")));
    }

    void showLord(ListRow& row, const RankedClimber& lord)
    {
        constexpr const char* medals[] = {"Arena1st", "Arena2nd", "Arena3rd"};
        const int rank = lastNumberOf(row.key());
        const bool hasMedal = rank >= 1 && rank <= std::ssize(medals);
        row.picture("back").picture(lord.uid_w == game.get<UserLordMgr>().lord.uid ? "row_selected" : "row");
        row.picture("medal").picture(medals[hasMedal ? rank - 1 : 0]).visible(hasMedal);
        row.label("rank").plain(hasMedal ? "" : row.key());
        row.part<QEPlayerHead>("head").show(game, lord);
        row.label("name").plain(lord.name);
        row.label("level").plain(std::to_string(lord.lv));
        row.label("power").plain(std::to_string(lord.sword));
        row.label("tower").setString(towerName(lord.dnf_type));
        row.label("floor").setString(tr("word_theNumber", lord.dnf_lv));
    }

    BindableArray<RankedClimber, int> rows_;
    int page_ = 1, pages_ = 1;
};

// The battles on one floor that can be watched, the best first.
class DnfVideoView final : public View
{
public:
    explicit DnfVideoView(Game& its) : View(its, "tower_videos") {}

    void build() override
    {
        button("help").onClicked(
            [this] { game.scenes.getScene()->views.open(RulesView::path, RulesArgs{{"videotape_clearance_rule"}}); });
    }

    void show(const ViewArgs& args) override
    {
        floor_ = args.as<OfFloor>();
        label("floor").plain(fmt::format("{}, {}", tr(towerName(floor_.dnf_type)), tr("word_theNumber", floor_.lv)));
        game.get<ChallengeDungeonMgr>().videoView(floor_, *this, [this](const FloorVideos& all) { updateList(all); });
    }

private:
    using Video = std::pair<std::string, Climber>;

    void updateList(const FloorVideos& byKind)
    {
        std::vector<Video> videos(byKind.begin(), byKind.end());
        std::ranges::stable_partition(videos, [](const Video& video) { return video.first == bestVideo; });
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
        icons.pos(button("take").pos().x - width / 2, icons.pos().y);
        button("take").setLabelString(ready ? "word_receive" : "word_aReceive").setIsEnabled(ready).onClicked([this] {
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
        targets_.clear();
        for (const auto& [key, target] : told.reward)
            targets_[lastNumberOf(key)] = target;
        const auto next = targets_.upper_bound(reached);
        part<QEAtlasNum>("floor").number(reached);
        label("next").setString(next == targets_.end() ? tr("dungeons_tips17")
                                                       : tr("dungeons_tips3", next->first - reached));
        std::vector<int> floors;
        for (const auto& [floor, target] : targets_)
            floors.push_back(floor);
        list("targets").show(floors, [this](ListRow& row, const int& floor) { showTarget(row, floor); });
    }

private:
    void showTarget(ListRow& row, int floor)
    {
        const TowerGift& target = targets_.at(floor);
        const bool ready = target.fn == TowerGift::ready;
        ClaimableRow it{.title = fmt::format("{} {}", tr("word_clearance"), tr("word_theNumber", floor)),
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
