/*
 * Shows the window of a pack that is fetched apart from the first install, and registers it with
 * its managers, red dot and fact. LargePack holds the state, and the window only mirrors it:
 * bindings made in build() lead to refresh() for buttons and texts and to showProgress() for bar,
 * sizes and speed. The one main button claims, restarts, resumes or starts, and both its text and
 * press() pick among these from the same state, so the two have to change together.
 */
#include "lord/model/lord_mgr.h"
#include "ui/icons/icon.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/red_dot.h"
#include "update/model/pack_mgr.h"
#include "update/view/update.h"
#include "update/view/update_scene.h"

namespace vq
{

namespace
{

// Shifting by 20 divides by 1,048,576 and drops the rest, so 5,767,168 bytes (5.5 MB) show as 5.
std::int64_t megabytes(std::uint64_t bytes)
{
    return static_cast<std::int64_t>(bytes >> 20);
}

// How fast bytes come, measured over at least so many of them. After two seconds without a new figure it shows 0.
class SpeedSign
{
public:
    explicit SpeedSign(QELabel& label) : label_(label) { show(0); }

    // Takes running totals, not pieces. The first total only sets the base; with 0 bytes at second
    // 10 and 131072 at second 12, it shows 128 / 2 = 64.00kb/s and makes the later total the new
    // base.
    void bytesHere(std::uint64_t all, double now)
    {
        constexpr std::uint64_t sample = 64 << 10;
        // A total below the last one means that counting began anew. It has to be caught before
        // the subtraction below, which is unsigned and would wrap round to a huge number.
        if (all < all_ || since_ == 0) {
            all_ = all, since_ = now;
        } else if (all - all_ >= sample && now > since_) {
            show(static_cast<double>(all - all_) / 1024 / (now - since_));
            all_ = all, since_ = now;
        }
    }

private:
    void show(double speed)
    {
        // The tag lets a new figure cancel the reset still pending from the one before; otherwise
        // that older timer would set a fresh figure to 0 too early.
        constexpr int resetting = 1;
        constexpr double lasts = 2;
        label_.plain(fmt::format("({:.2f}kb/s)", speed));
        label_.stop(resetting);
        // Showing 0 plans no further reset, or the label would go on resetting itself every two
        // seconds.
        if (speed > 0)
            label_.performWithDelay([this] { show(0); }, lasts, resetting);
    }

    QELabel& label_;
    std::uint64_t all_ = 0;
    double since_ = 0;
};

// What the first download left out, how far it has come, and what the player gets for having all of it.
class LargePackView final : public View
{
public:
    explicit LargePackView(Game& its) : View(its, "large_pack"), pack_(its.get<LargePack>()), packs_(its.get<PackMgr>())
    {
    }

    void build() override
    {
        addRewards();
        // Has to come before the binding of progress, because showProgress() uses speed_ without
        // asking whether it is there.
        speed_.emplace(label("speed"));
        label("lock").tr("castle_tips16", PackMgr::unlockLevel, tr("spokesman_page_14"));
        button("download").onClicked([this] { press(); });
        button("pause").onClicked([this] { pack_.pause(); });
        // Level, reward and pack state change independently of each other, so each calls
        // refresh(), which works out the whole window from the current values instead of patching
        // parts of it.
        game.get<UserLordMgr>().lord.lv.bind(*this, [this](int) { refresh(); });
        game.user.actorInfo.download.bindWrites(*this, [this](int) { refresh(); });
        pack_.state.bind(*this, [this](LargePack::State state) {
            if (state == LargePack::State::here)
                game.tracking.DownloadResEvent(2, "End");
            refresh();
        });
        pack_.progress.bind(*this, [this](const LargePack::Progress& progress) { showProgress(progress); });
    }

protected:
    // Closing does not stop the download. The message comes only if the pack is wanted and its
    // main part is still missing.
    bool onCloseView() override
    {
        if (pack_.isWanted() && !pack_.isHere(mainPart))
            game.prompts->showMsg("download_tips8");
        return View::onCloseView();
    }

private:
    using State = LargePack::State;

    bool isUnlocked() const { return game.get<UserLordMgr>().getLordLv() >= PackMgr::unlockLevel; }
    bool isLoading() const { return pack_.isWanted() && pack_.state == State::loading; }

    // Puts the rewards of all rows side by side; the same item in two rows gets two icons.
    void addRewards()
    {
        constexpr float step = 94;
        Node& room = part<Node>("rewards");
        std::vector<std::pair<std::string, std::int64_t>> rewards;
        for (const auto& [id, row] : game.device.tables.get<PackReward>())
            for (const Items& items : row.reward)
                rewards.insert(rewards.end(), items.begin(), items.end());
        // Centres the row of icons. With 3 rewards in a room 400 wide, x starts at 200 - 94 * 2 /
        // 2 = 106, and the icons stand at 106, 200 and 294.
        float x = room.size().width / 2 - step * static_cast<float>(rewards.size() - 1) / 2;
        for (const auto& [id, count] : rewards) {
            auto& rays = room.add<Sprite>("rays_gold").pos(x, room.size().height / 2).z(-1);
            rays.setScale(0.75f).run(forever(rotateBy(9, 360)));
            room.add<QEIcons>(QEIcons::Options{.tips = true})
                .show({.id = id, .num = count})
                .pos(x, room.size().height / 2);
            x += step;
        }
    }

    void refresh()
    {
        const bool here = pack_.isHere(mainPart), taken = hasPackReward(game.books);
        // The button goes while the level is too low, while loading, and once the pack is here
        // with its reward taken. With the reward taken but the pack missing it stays, since the
        // files can still be fetched.
        const bool offers = isUnlocked() && !isLoading() && !(here && taken);
        label("lock").visible(!isUnlocked());
        label("done").visible(isUnlocked() && here && taken);
        label("thanks").setString(taken && !here ? "download_taken" : "download_tips3"); // on another device
        part<Node>("rewards").opacity(taken && !here ? 120 : 255);
        part<Node>("loading").visible(isUnlocked() && isLoading());
        // Whether the pack is here is asked first, as in press(), so that the text names what a
        // press will do.
        button("download")
            .setLabelString(here                             ? "word_GETNOW"
                            : pack_.state == State::paused   ? "download_resume"
                            : pack_.state == State::outdated ? "update_restart"
                                                             : "download_tips4")
            .visible(offers);
        // These states put a reason into the label that otherwise holds the sizes. In any other
        // state the label keeps what showProgress() wrote.
        const std::map<State, const char*> missing{
            {State::outdated, "download_tips9"}, {State::failed, "download_tips6"}, {State::full, "download_full"}};
        if (const auto why = missing.find(pack_.state); why != missing.end())
            label("size").setString(why->second).visible(true);
    }

    void press()
    {
        // The window closes only when the answer to the claim arrives, not on the press itself.
        if (pack_.isHere(mainPart))
            return packs_.getReward({}, *this, [this](const PackRewardTold&) { closeView(); });
        if (pack_.state == State::outdated)
            return game.restart();
        // Logged for a resumed download as well as for a new one, but not for a claim or a
        // restart, which have returned by now.
        game.tracking.DownloadResEvent(2, "Begin");
        if (pack_.state == State::paused)
            return pack_.resume();
        pack_.start();
        pointAtClose();
    }

    // The download goes on without this window, so an arrow shows how to close it.
    void pointAtClose()
    {
        if (std::exchange(hasPointed_, true))
            return;
        bindRedDot(button("frame_close"), {.arrow = GuideArrow::Side::below}).setShow(true);
    }

    void showProgress(const LargePack::Progress& progress)
    {
        // A total of 0 would divide by zero, so it counts as no progress. The percentage below is
        // cut, not rounded: 50 of 80 MB give 0.625 and show as 62.
        const float share = progress.all > 0 ? static_cast<float>(double(progress.here) / double(progress.all)) : 0;
        auto& bar = part<QEProgressBar>("bar");
        bar.updateScale(share);
        bar.label().plain(inPercent(static_cast<int>(share * 100)));
        label("size").tr("download_tips1", megabytes(progress.here), megabytes(progress.all)).visible(progress.all > 0);
        label("file").tr("download_tips7", progress.file);
        speed_->bytesHere(progress.here, game.device.clock.now());
    }

    LargePack& pack_;
    PackMgr& packs_;
    // Empty until build(), since it needs the label. It is built in place because its delayed
    // reset keeps its address, so it must not be moved.
    std::optional<SpeedSign> speed_;
    bool hasPointed_ = false;
};

}

void registerUpdate(Features& features)
{
    registerUpdateScene(features);
    features.manager<LargePack>();
    features.manager<PackMgr>(true);
    features.view<LargePackView>(PackMgr::window);
    // The first function tells whether the dot shows, the second which values to watch for that:
    // the same three that make the window refresh.
    features.redDots.push_back({RedDot::REWARD_COM, "rwd_large_pack",
                                [](Game& game) -> Value { return game.get<PackMgr>().rewardWaits(); },
                                [](Game& game, RedDotWatch& watch) {
                                    watch.on(game.get<LargePack>().state).on(game.user.actorInfo.download);
                                    watch.on(game.get<UserLordMgr>().lord.lv);
                                }});
    features.fact(Fact::packHere,
                  [](Game& game, const std::string& part) { return int(game.get<LargePack>().isHere(part)); });
}

}
