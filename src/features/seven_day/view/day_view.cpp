#include "seven_day/view/day_view.h"

#include "campaign/rules/stages.h"
#include "tower/rules/floors.h"
#include "ui/lists/sale_card.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

template <class Row>
std::vector<const Row*> rowsOf(Tables& tables, int day, int panel)
{
    std::vector<const Row*> rows;
    for (const auto& [id, row] : tables.get<Row>())
        if (row.day == day && row.panel_sort == panel)
            rows.push_back(&row);
    std::ranges::sort(rows, {}, [](const Row* row) { return std::pair(row->task_type, row->task_idx); });
    return rows;
}

// The stage that a task speaks of, if any.
const StageRow* stageOf(Tables& tables, const SevenDayTask& task)
{
    return findStage(tables, task.pre_condition.empty() ? task.conditionText() : task.pre_condition);
}

std::string routeOf(const SevenDayTask& task)
{
    return task.task_ck_type == CheckType::topUp ? "payDiamond" : fmt::format("seven_{}", task.skip_sort);
}

std::string getDesString(Tables& tables, const SevenDayTask& task)
{
    if (const StageRow* stage = stageOf(tables, task))
        return tr(task.task_key, stage->chapter_index, stage->section, task.goal());
    const auto [first, second] = task.conditionPair();
    switch (task.task_ck_type) {
    case CheckType::heroRank:
        return tr(task.task_key, tr(fmt::format("rank_name_RK{}", first)));
    case CheckType::equipQuality:
        return tr(task.task_key, tr(fmt::format("seven_quality_{}", first)));
    case CheckType::towerFloor:
        return tr(task.task_key, tr(towerName(task.conditionText().substr(0, task.conditionText().find('_')))), second);
    default:
        return tr(task.task_key, first, second);
    }
}

}

std::vector<int> panelsOf(Tables& tables, int day)
{
    std::set<int> panels;
    const auto add = [&](const auto& rows) {
        for (const auto& [id, row] : rows)
            if (row.day == day)
                panels.insert(row.panel_sort);
    };
    add(tables.get<SevenDayTask>());
    add(tables.get<SevenDaySale>());
    return {panels.begin(), panels.end()};
}

RedDotId dotOf(int day, int panel)
{
    return {flagOfDay(day) == 1 ? RedDot::SEVEN_DAY_TASK : RedDot::SEVEN_DAY_TASK_2,
            fmt::format("7_day_{}_{}", day, panel)};
}

SevenDayTaskTabView::SevenDayTaskTabView(Game& its) : View(its, "seven_day_page"), mgr_(its.get<SevenDayTaskMgr>()) {}

void SevenDayTaskTabView::build()
{
    part<QETabBar>("panels").onTabClicked(*this, [this](int place) {
        panel_ = panels_.at(static_cast<std::size_t>(place));
        showPanel();
    });
    picture("rays").run(forever(rotateBy(24, 360)));
}

void SevenDayTaskTabView::show(const ViewArgs& args)
{
    day_ = args.as<int>();
    panels_ = panelsOf(game.device.tables, day_);
    std::vector<std::string> texts;
    for (const int panel : panels_)
        texts.push_back(fmt::format("seven_panel_{}", panel));
    auto& bar = part<QETabBar>("panels");
    bar.setTabs(texts);
    for (std::size_t place = 0; place < panels_.size(); ++place)
        bindRedDot(*bar.getBtnByIndex(static_cast<int>(place)), {{dotOf(day_, panels_[place])}, {-12, -12}});
    const auto waits = std::ranges::find_if(panels_, [this](int panel) {
        const RedDotId dot = dotOf(day_, panel);
        return game.redDots.state(dot.id, dot.extId).get();
    });
    bar.setSelectIndex(waits == panels_.end() ? 0 : int(waits - panels_.begin())); // first what can be collected

    following_.endTies();
    const SevenDayEvent& event = mgr_.event(flagOfDay(day_));
    const auto refresh = [this](auto&&...) { list("tasks").refresh(); };
    event.task_info.bindUpdateTo(following_, refresh);
    mgr_.course(flagOfDay(day_)).day.bindWrites(following_, refresh);
    mgr_.course(flagOfDay(day_)).tasksOver.bindWrites(following_, refresh);
    event.tast_get_info.bindUpdateTo(following_, [this] { listTasks(); });
    event.snap_info.bindUpdateTo(following_, [this] { refreshSales(); });
    game.user.score().bind(following_, "D", [this](auto*) { refreshSales(); });
}

void SevenDayTaskTabView::showPanel()
{
    const bool discount = panel_ == SevenDayPanel::DISCOUNT, rush = panel_ == SevenDayPanel::RUSH_BUY;
    list("sales").visible(discount);
    part<Node>("rush").visible(rush);
    list("tasks").visible(!discount && !rush);
    listTasks();
    list("tasks").show(
        tasks_, [this](ListRow& row, const Listed& listed) { showClaimable(game, row, rowOf(*listed.task)); },
        [](const Listed& a, const Listed& b) { return a.place < b.place; });
    list("sales").show(rowsOf<SevenDaySale>(game.device.tables, day_, SevenDayPanel::DISCOUNT),
                       [this](ListRow& row, const SevenDaySale* sale) { showOffer(row, *sale); });
    refreshSales();
}

// What can be claimed comes first, and what was goes to the end.
void SevenDayTaskTabView::listTasks()
{
    auto tasks = rowsOf<SevenDayTask>(game.device.tables, day_, panel_);
    std::ranges::stable_sort(tasks, {}, [this](const SevenDayTask* task) { return rowOf(*task).control; });
    std::map<std::string, Listed> listed;
    for (const SevenDayTask* task : tasks)
        listed[fmt::format("{}_{}", task->task_type, task->task_idx)] = {int(listed.size()), task};
    tasks_.updateTo(std::move(listed));
}

ClaimableRow SevenDayTaskTabView::rowOf(const SevenDayTask& task)
{
    const SevenDayEvent& event = mgr_.event(task.flag());
    ClaimableRow row{.title = getDesString(game.device.tables, task), .rewards = task.reward};
    if (task.progress_bar && task.panel_sort != SevenDayPanel::ARENA_RANK)
        row.progress = {event.task_info.of(task), task.goal()};
    if (event.tast_get_info.of(task) == 1) {
        row.control = ClaimControl::claimed;
    } else if (mgr_.canClaim(task)) {
        row.control = ClaimControl::claim;
        row.act = [this, &task] { mgr_.getReward(SevenDayOrder::of(task)); };
    } else if (mgr_.hasEnded(task)) {
        row.control = ClaimControl::ended;
    } else if (task.task_ck_type != CheckType::login) {
        row.act = [this, &task] { goTo(task); };
    }
    if (row.control == ClaimControl::go && task.task_ck_type == CheckType::topUp) {
        row.words = "word_PAYMENT";
        row.until = mgr_.endOfDay(task.day);
    }
    return row;
}

void SevenDayTaskTabView::goTo(const SevenDayTask& task)
{
    const StageRow* stage = stageOf(game.device.tables, task);
    leaveFor(*this, routeOf(task), stage ? Value{{"stageId", stage->id}} : Value::object());
}

void SevenDayTaskTabView::refreshSales()
{
    list("sales").refresh();
    if (const auto offers = rowsOf<SevenDaySale>(game.device.tables, day_, SevenDayPanel::RUSH_BUY); !offers.empty())
        showOffer(*this, *offers.front());
}

void SevenDayTaskTabView::showOffer(Parts& card, const SevenDaySale& sale)
{
    const bool rush = sale.panel_sort == SevenDayPanel::RUSH_BUY;
    showSale(game, card,
             {.goods = sale.item,
              .price = {{"D", sale.cousume_diamond}},
              .usualPrice = sale.oringin_price,
              .bought = static_cast<int>(mgr_.event(sale.flag()).snap_info.of(sale)),
              .limit = sale.limit,
              .onDark = rush,
              .promptKey = rush ? "promp_key_sday_rushbuy_purchase" : "promp_key_sday_diacount_purchase",
              .buy = [this, &sale] { mgr_.snapSale(SevenDayOrder::of(sale)); }});
}

}
