/*
 * Shows what the festival's players do together: the common collection, the ranking and the times
 * of the king's boxes. The first two pages bind to the festival's data and redraw when the server
 * tells something new. In all three, showTime() sets a clock that calls it again at the end of a
 * phase, and what else depends on the time is redrawn then too. The collection takes its steps
 * from the activity that themeTask() makes, so their states follow the same rules as those of the
 * other tasks. The registration also adds the red dot for the reward of the player's place.
 */
#include "activity/view/steps_page.h"
#include "core/time_text.h"
#include "festival/view/pages.h"
#include "hub/rules/gifts.h"
#include "ui/lists/ranked_list.h"
#include "ui/named.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/score_bar.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

// What the whole world collects together, who has just added to it, and what each of its goals brings everybody.
class ThemeactivityCollection final : public View
{
public:
    explicit ThemeactivityCollection(Game& its)
        : View(its, "theme_collection"), themes_(its.get<ThemeActivityMgr>()), steps_(themeTask(collection))
    {
    }

    void build() override
    {
        const std::string& coin = themes_.theme().coin;
        picture("coin").picture(coin + "_28_28");
        bindHeld(game, *this, coin, [this](std::int64_t held) { label("own").plain(std::to_string(held)); });
        // The list is tied to `shown_`. Later changes go through that array in refresh(), and the
        // list itself isn't set up again.
        list("steps").show(shown_, [this](ListRow& row, const ActivityStep& step) {
            row.name(fmt::format("step_{}", step.index));
            showClaimable(game, row, rowOf(*this, steps_, step));
        });
        // The sum belongs to everybody and the task states to the player. Either can change
        // without the other, so both lead to refresh().
        themes_.festival.sum.bind(*this, [this](std::int64_t) { refresh(); });
        themes_.festival.state.task.bindUpdateTo(*this, [this] { refresh(); });
        themes_.festival.state.task.bindSet(*this, [this](auto&&...) { refresh(); });
        // A new log starts again from its first line, even when the old one was halfway through.
        themes_.festival.log.bind(*this, [this](const std::vector<ThemeNews>& log) {
            lines_ = log;
            line_ = 0;
            showNews();
        });
        showTime();
    }

private:
    void showTime()
    {
        // The next phase's clock is set first. The steps and the bar are redrawn as well, because
        // a step's state and its box depend on whether the time is over.
        showThemeClock(*this, themes_.festival.timesOf(collection), [this] {
            showTime();
            refresh();
        });
    }

    void refresh()
    {
        const auto steps = steps_.steps(game);
        // The collection counts as over from the reward time on, that very second included.
        const bool isOver = themes_.festival.timesOf(collection).reward_time <= game.books.now();
        label("sum").plain(std::to_string(themes_.festival.sum.get()));
        ScoreBar::Score score{.score = int(themes_.festival.sum), .how = themes_.wordsOf("theme_step_8")};
        // The bar's end is the target of the last step, so the steps must come in rising order:
        // targets of 100, 500 and 1000 give a bar up to 1000.
        for (const ActivityStep& step : steps) {
            score.most = int(step.target);
            score.boxes.push_back(themeStep(game.books, {collection, step.index}));
            if (isOver)
                score.boxes.back().progress = 0; // nothing opens it any more
        }
        score.open = [this](int index) { themes_.getReward({collection, index}); };
        part<ScoreBar>("bar").show(std::move(score));
        shown_.updateTo(byIndex(steps));
    }

    // One after the other, over and over.
    void showNews()
    {
        constexpr double stands = 4;
        constexpr int tag = 2615;
        // A call that is still pending is dropped first. Otherwise every new log would start
        // another chain of calls beside the old one, and the lines would change too early.
        stop(tag);
        // This must come before the remainder below, which can't be taken by zero. The `void()`
        // after the comma lets the chained call stand in the return of a void method.
        if (lines_.empty())
            return label("news").plain("").visible(false), void();
        // The index wraps here and not where it is raised: after the last of three lines it is 3,
        // and 3 % 3 starts again at 0.
        const ThemeNews& it = lines_[line_ = line_ % lines_.size()];
        const std::string& coin = themes_.theme().coin;
        label("news")
            .plain(tr(themes_.wordsOf("NationalDay_tips" + readWire<std::string>(it.key)), it.name,
                      fmt::format("{} ×{}", tr("item_name_" + coin), it.num)))
            .visible(true);
        // Fading in, standing and fading out take 0.4 + 4 + 0.4 = 4.8 seconds, so a line is gone
        // before the next one comes after 5.
        label("news").opacity(0).run(sequence(fadeIn(0.4), wait(stands), fadeOut(0.4)));
        ++line_;
        performWithDelay([this] { showNews(); }, stands + 1, tag);
    }

    ThemeActivityMgr& themes_;
    const Activity steps_;
    BindableArray<ActivityStep, int> shown_;
    // A copy of the log, which showNews() goes through at its own pace.
    std::vector<ThemeNews> lines_;
    std::size_t line_ = 0;
};

// Who has collected most, what that brings, and a word of admiration for whoever deserves it.
class ThemeactivityRank final : public View
{
public:
    explicit ThemeactivityRank(Game& its) : View(its, "theme_ranking"), themes_(its.get<ThemeActivityMgr>()) {}

    void build() override
    {
        button("claim").onClicked([this] { themes_.getRankReward({game.user.uid()}); });
        themes_.festival.base_data.bind(*this, [this](const ThemeRanking& it) { showRanking(it); });
        showTime();
    }

private:
    // Admiration and rewards come when it is closed.
    bool isClosed() const { return double(themes_.festival.rank_time.reward_time) <= game.serverTime.now(); }

    void showTime()
    {
        const ThemeRankTime& it = themes_.festival.rank_time;
        // The ranking is drawn again from what was told last, because the turn to the reward time
        // changes isClosed() and with it the number of likes left.
        showThemeClock(*this, {it.start_time, it.reward_time, it.end_time}, [this] {
            showTime();
            showRanking(themes_.festival.base_data.get());
        });
    }

    void showRanking(const ThemeRanking& it)
    {
        const Theme& theme = themes_.theme();
        label("score").plain(std::to_string(it.num));
        // The likes that are left, never below zero: with a limit of 5 and 2 given, 3 are shown.
        // Before the ranking is closed none can be given, so it says 0.
        label("likes").plain(std::to_string(isClosed() ? std::max(0, theme.like_limit - it.like_num) : 0));
        const Claimable place = themePlace(game.books);
        button("claim").setIsEnabled(place.ready());
        button("claim").setLabelString(place.taken ? "word_aReceive" : "word_receive");
        RankedPage page{.mine = ownPlace(it.my_rank)};
        for (const ThemeRanking::Lord& lord : it.rank) {
            // The place is the position in the list, counted from 1, and not a number that the
            // server sends along. The lords therefore have to arrive in the order of their ranks.
            const int at = int(page.rows.size()) + 1;
            PlayerPicture head;
            head.head = lord.head;
            page.add(at,
                     {.uid = lord.uid_w,
                      .name = lord.name,
                      .note = lord.g_name.empty() ? "" : named("word_guild", lord.g_name),
                      .head = head,
                      .cells = {{.text = std::to_string(lord.num)},
                                {.rewards = at <= std::ssize(theme.rank) ? theme.rank[std::size_t(at - 1)] : Items()},
                                {.note = std::to_string(lord.like),
                                 .button = "theme_admire",
                                 .act = [this, uid = lord.uid_w] { admire(uid); }}}});
        }
        // What the other places bring is worth knowing before anybody has them.
        for (int at = int(page.rows.size()) + 1; at <= std::ssize(theme.rank); ++at)
            page.add(at, {.name = tr("word_NoRanking"), .cells = {{}, {.rewards = theme.rank[std::size_t(at - 1)]}}});
        // With 3 lords listed and rewards for 10 places, the page now has places 4 to 10 as rows
        // without a player. Lords beyond the last rewarded place have a row without rewards.
        part<RankedList>("ranks").show(game, page);
    }

    void admire(const std::string& uid)
    {
        // The button stands in the rows before the closing too, so the time is checked when it is
        // pressed, and until then the player only gets a message.
        if (!isClosed())
            return game.prompts->showMsg("RL_activity_tips5");
        themes_.getLikeReward({uid});
    }

    ThemeActivityMgr& themes_;
};

// When the king's boxes stand in the hub, and how many the player has had today.
class ThemeactivityGiftFromKing final : public View
{
public:
    explicit ThemeactivityGiftFromKing(Game& its) : View(its, "theme_king"), themes_(its.get<ThemeActivityMgr>()) {}

    void build() override
    {
        // The limit is kept by value for the rules' button, so the counter and the rules name the
        // same number.
        const int most = giftRule(game.device.tables).get_num_limit;
        label("boxes").plain(fmt::format("{}/{}", game.user.actorInfo.king_box_get.get(), most));
        button("go").onClicked([this] { leaveFor(*this, "camelot"); });
        button("rules").onClicked([this, most] { showRules(game, {tr("activity_rule_2", most)}); });
        const ThemeActivity& it = themes_.festival;
        const auto date = [](std::int64_t moment) { return getTimeString(double(moment), TimeForm::dateClock); };
        label("period").plain(fmt::format("{} – {}", date(it.king_start), date(it.king_end)));
        showTime();
    }

private:
    void showTime()
    {
        // There are three cases: the boxes are here, they are still to come, or there is no
        // further moment to wait for and the event is over. Only a moment above zero gets a
        // countdown, and its end leads back here for the next case.
        const NextGift next = nextKingGift(themes_.festival, std::int64_t(game.serverTime.now()));
        label("phase").setString(next.isHere      ? "duel_tips5"
                                 : next.until > 0 ? "activity_tips3"
                                                  : "activity_alreadyEnd");
        label("here").visible(next.isHere);
        part<QECountdown>("left").visible(next.until > 0);
        if (next.until > 0)
            part<QECountdown>("left").until(game.serverTime, double(next.until), [this] { showTime(); });
    }

    ThemeActivityMgr& themes_;
};

}

void registerThemeGatherings(Features& features)
{
    features.view<ThemeactivityCollection>(collectionPage);
    features.view<ThemeactivityRank>(themeRankPage);
    features.view<ThemeactivityGiftFromKing>(kingPage);
    // The first function decides whether the dot is lit, the second names the data whose changes
    // make it worth asking again.
    features.redDots.push_back({placeDot.id, placeDot.extId,
                                [](Game& game) -> Value {
                                    const ThemeActivityMgr& themes = game.get<ThemeActivityMgr>();
                                    // A reward that nobody has claimed must not keep the dot lit
                                    // after the ranking's end, so readiness alone isn't enough.
                                    return themes.isOpen() && game.books.now() < themes.festival.rank_time.end_time &&
                                           themePlace(game.books).ready();
                                },
                                [](Game& game, RedDotWatch& watch) {
                                    const ThemeActivityMgr& themes = game.get<ThemeActivityMgr>();
                                    watch.on(themes.festival.base_data).on(themes.told);
                                }});
}

}
