#include "seven_day/view/seven_day.h"

#include "core/days.h"
#include "hero/rules/attributes.h"
#include "lord/model/lord_mgr.h"
#include "seven_day/view/day_view.h"
#include "ui/tips/tips.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/score_bar.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

constexpr auto windowPath = "app.View.Task.sevenday.SevenDayTaskView";

struct AtSevenDay {
    int atvFlag = 1;
    int tabIndex = 0; // the day within the event, from 1; today without one
};

// One event: the hero whom it promises, the time that is left, the points with their boxes, and a tab for each day. A
// day that hasn't come says so for a while.
class SevenDayTaskView final : public View
{
public:
    explicit SevenDayTaskView(Game& its) : View(its, "seven_day"), mgr_(its.get<SevenDayTaskMgr>()) {}

    void build() override
    {
        game.get<UserLordMgr>().celebrateAfter(*this);
        button("rules").onClicked([this] { showTips(button("rules"), "Sdaytask_rule_tips"); });
        part<QETabBar>("days").onTabClicked(*this, [this](int place) { tapped(firstDayOf(flag_) + place); });
        part<Node>("not_yet").stopTouches();
        label("hero_quality").tr(fmt::format("hero_quality_{}", game.device.tables.get<HeroKind>().at(hero).quality));
        page_ = &addPage(part<Node>("page"), std::make_unique<SevenDayTaskTabView>(game));
    }

    void show(const ViewArgs& args) override
    {
        const auto at = args.as<AtSevenDay>();
        flag_ = at.atvFlag;
        setTitleName(flag_ == 1 ? "seven_title_1" : "seven_title_2");
        following_.endTies();
        page_->show(day_ = course().day);
        course().day.bind(following_, [this](int today) { today > 0 ? showDays() : leave(); });
        course().tasksOver.bind(following_, [this](bool over) { showTime(over); });
        mgr_.event(flag_).score.bind(following_, [this](int) { showScore(); });
        mgr_.event(flag_).box.bindUpdateTo(following_, [this] { showScore(); });
        if (at.tabIndex >= 1 && at.tabIndex <= daysOfAnEvent) {
            part<QETabBar>("days").setSelectIndex(at.tabIndex - 1);
            tapped(firstDayOf(flag_) + at.tabIndex - 1);
        }
    }

private:
    static constexpr auto hero = "H3";
    static constexpr int turnBackTag = 1001;

    const SevenDayTaskMgr::Course& course() const { return mgr_.course(flag_); }

    void leave()
    {
        game.prompts->showMsg("activity_alreadyEnd");
        closeView();
    }

    void showTime(bool tasksOver)
    {
        label("until").setString(tasksOver ? "seven_claim_until" : "Sdaytask_tips1");
        const double end = tasksOver ? course().closes : course().tasksEnd;
        part<QECountdown>("left").format(getAtvTimerStr).until(game.serverTime, end);
    }

    void showDays()
    {
        const int first = firstDayOf(flag_);
        std::vector<std::string> texts, icons;
        for (int day = first; day < first + daysOfAnEvent; ++day) {
            texts.push_back(tr("Artword_tips3", day - first + 1));
            icons.emplace_back(day > course().day ? "seven_day_lock" : "");
        }
        auto& bar = part<QETabBar>("days");
        bar.setTabs(texts, icons);
        for (int day = first; day < first + daysOfAnEvent; ++day)
            for (const int panel : panelsOf(game.device.tables, day))
                bindRedDot(*bar.getBtnByIndex(day - first), {{dotOf(day, panel)}, {-10, -10}});
        bar.setSelectIndex(day_ - first);
    }

    void tapped(int day)
    {
        constexpr double notice = 5;
        const bool early = day > course().day;
        stop(turnBackTag);
        part<Node>("not_yet").visible(early);
        if (early) {
            label("when").tr("activity_tips8", day);
            part<QECountdown>("opens").format(getAtvTimerStr).until(game.serverTime, mgr_.endOfDay(day) - secondsADay);
            performWithDelay([this] { showDays(); }, notice, turnBackTag);
        } else if (std::exchange(day_, day) != day) {
            page_->show(day);
        }
    }

    void showScore()
    {
        const SevenDayBoxes& table = game.books.table<SevenDayBoxes>().at(std::to_string(flag_));
        std::vector<Claimable> boxes;
        for (int index = 1; index <= std::ssize(table.list); ++index)
            boxes.push_back(sevenDayBox(game.books, {flag_, index}));
        const int score = mgr_.event(flag_).score;
        label("score").setNum(score);
        part<ScoreBar>("bar").show({.score = score,
                                    .most = table.max_point,
                                    .boxes = boxes,
                                    .how = "Sdaytask_tips6",
                                    .open = [this](int index) {
                                        mgr_.getBoxReward({flag_, index});
                                    }});
    }

    SevenDayTaskMgr& mgr_;
    View* page_ = nullptr;
    int flag_ = 1, day_ = 0;
    Owner following_; // for the event that is shown
};

void openEvent(Game& game, const Value& params)
{
    const int flag = params.value("atvFlag", 1) == 1 ? 1 : 2;
    if (!game.unlocks.boolUnlock(flag == 1 ? "SEVENDAY" : "SEVENDAY2"))
        return;
    if (game.get<SevenDayTaskMgr>().course(flag).day == 0)
        return game.prompts->showMsg("seven_not_running");
    game.scenes.getScene()->views.open(windowPath, AtSevenDay{flag, params.value("tabIndex", 0)});
}

RedDotRow dotsOf(int flag)
{
    return {dotOf(firstDayOf(flag), 0).id, "",
            [flag](Game& game) {
                Value lit = Value::object();
                for (const auto& [id, task] : game.books.table<SevenDayTask>())
                    if (task.flag() == flag && game.get<SevenDayTaskMgr>().canClaim(task))
                        lit[dotOf(task.day, task.panel_sort).extId] = true;
                return lit;
            },
            [flag](Game& game, RedDotWatch& watch) {
                const auto& mgr = game.get<SevenDayTaskMgr>();
                watch.on(mgr.event(flag).task_info).on(mgr.event(flag).tast_get_info).on(mgr.course(flag).day);
            }};
}

}

void registerSevenDays(Features& features)
{
    features.manager<SevenDayTaskMgr>(true);
    features.view<SevenDayTaskView>(windowPath);
    features.target("view_7_day_task", openEvent);
    for (const int flag : sevenDayFlags)
        features.redDots.push_back(dotsOf(flag));
}

}
