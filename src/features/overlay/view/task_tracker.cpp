/*
 * Turns the tracked tasks of CommunicateUIMgr into a stack of rows and builds it anew when they
 * change. TaskTracker lays out rows, backdrop and arrow, and asks lineOf of the derived view what
 * a task shows, or whether it shows at all. The overlay's tracker can also slide away: its buttons
 * just tell the manager, and the movement starts when trackerOut is heard.
 */
#include "overlay/view/task_tracker.h"

#include "ui/widgets/red_dot.h"

namespace vq
{

namespace
{

constexpr float width = 280, titleHeight = 40, mostRowsHeight = 290, margin = 10;
constexpr int trackerSlideTag = 1, lockTag = 2;

// Lets a row look pressed until the finger leaves it or strays.
void showPresses(Node& row, Node& pressed)
{
    // A finger that has strayed and comes back doesn't light the row again, since a move counts
    // only while the row still looks pressed.
    row.onTouchFirst([&pressed](Touch& touch) {
        constexpr float stray = 20;
        pressed.visible(touch.began() ||
                        (touch.moved() && pressed.visible() && (touch.at() - touch.finger.start).length() <= stray));
        return true;
    });
}

}

TaskTracker::TaskTracker(Game& its, Edge at) : View(its, "task_tracker"), edge(at), ui(its.get<CommunicateUIMgr>()) {}

void TaskTracker::build()
{
    button("away").onClicked([this] { ui.showTaskQuickGuide(false); });
    picture("back").stopTouches();
    bindRedDot(part<Node>("arrow"),
               {.ids = {{RedDot::TASK, "special_guide_main_task"}, {RedDot::TASK_GROWTH, "grow_task"}},
                .arrow = edge == Edge::right ? GuideArrow::Side::left : GuideArrow::Side::right});
    // redraw reads `shown` alone, so it is filled first. Later writes replace it before redrawing,
    // and one that changes nothing leaves the rows alone.
    shown = ui.tracked;
    redraw();
    ui.tracked.bindWrites(*this, [this](const TrackedTasks& now) {
        if (std::exchange(shown, now) != now)
            redraw();
    });
}

Node& TaskTracker::addRow(const TrackedTask& task, const TaskLine& line)
{
    Node& row = part<UIScrollView>("rows").content().add<Node>().name(task.id).anchor(0, 1);
    // A gift takes 42 from the text: 280 - 20 leaves 260 to wrap at, or 218 beside a gift.
    const float wrap = width - 2 * margin - (line.gift ? 42 : 0);
    auto& title = row.add<QELabel>(
        TextOptions{.size = "qe_18", .color = line.titleColor, .face = "bold", .wrap = wrap, .align = "left"});
    auto& words =
        row.add<QELabel>(TextOptions{.size = "qe_16", .color = line.descriptionColor, .wrap = wrap, .align = "left"});
    const float height =
        title.plain(line.title).textSize().height + words.plain(line.description).textSize().height + 12;
    const Vec2 middle{width / 2, height / 2};
    row.size(width, height);
    title.anchor(0, 1).pos(margin, height - 6);
    words.anchor(0, 0).pos(margin, 6);
    if (line.gift)
        row.add<Sprite>("gift_tips").pos(width - 30, middle.y);
    if (line.light)
        row.add<Sprite>("task_light")
            .size(width - 4, height)
            .pos(middle)
            .z(-1)
            .run(forever(sequence(fadeTo(0.7, 90), fadeTo(0.7, 255))));
    if (line.tappable) {
        showPresses(
            row,
            row.add<Sprite>("plain_round").size(width - 8, height - 4).pos(middle).opacity(50).z(-1).visible(false));
        // The call gets a copy of its own, which outlives the row and this handler if the tap
        // brings a redraw.
        row.onClick([this, task](const Touch&) { tapped(TrackedTask(task)); });
    }
    if (task.kind == TrackedTask::Kind::main)
        game.controls.registerControlID("task_main_rend", {.ctrl = &row});
    return row;
}

void TaskTracker::redraw()
{
    auto& rows = part<UIScrollView>("rows");
    rows.content().removeAllChildren();
    // Sorted in a copy: `shown` keeps the order it came in, or the next comparison with an
    // unchanged write could find a difference.
    std::vector<TrackedTask> tasks = shown.tasks;
    std::ranges::sort(tasks, {}, &TrackedTask::kind);
    std::vector<std::pair<Node*, float>> stacked; // with the depth of its upper edge
    float depth = 0, pointedAt = 0;
    for (const TrackedTask& task : tasks) {
        const auto line = lineOf(task);
        if (!line)
            continue;
        Node& row = addRow(task, *line);
        stacked.emplace_back(&row, depth);
        // The first row is pointed at until one of the wanted kind turns up: the second of two
        // rows, 50 and 70 high, gives 50 + 35 = 85.
        if (task.kind == shown.pointedAt || stacked.size() == 1)
            pointedAt = depth + row.size().height / 2;
        depth += row.size().height;
    }
    // Heights count upwards from the bottom of the content, so rows are placed only when the whole
    // depth is known. Two rows of 50 and 70 get their upper edges at 120 and 70.
    for (const auto& [row, top] : stacked)
        row->pos(0, depth - top);

    const float seen = std::min(depth, mostRowsHeight);
    Node& panel = part<Node>("panel");
    rows.size(width, seen);
    rows.contentSize({width, depth});
    picture("back").size(width, titleHeight + seen + 4);
    part<Node>("arrow").pos(edge == Edge::right ? 0 : width, panel.size().height - titleHeight - pointedAt);
    visible(!stacked.empty());
}

void QuickLeadTaskView::build()
{
    button("back_in").onClicked([this] { ui.showTaskQuickGuide(true); });
    if (edge == Edge::left)
        standLeft();
    TaskTracker::build();
    ui.trackerOut.bind(*this, [this](bool out) { showPop(out); });
}

// The layout is made for the right; its window leaves room for the arrow on the inner side.
void QuickLeadTaskView::standLeft()
{
    Node &window = part<Node>("window"), &frame = part<Node>("frame");
    const Vec2 arrowRoom{window.size().width - width, 0};
    window.pos(window.pos() + arrowRoom);
    frame.pos(frame.pos() - arrowRoom);
    QEButton& backIn = button("back_in");
    backIn.pos(width - backIn.pos().x, backIn.pos().y).rotation(180);
    button("away").rotation(180);
}

std::optional<TaskLine> QuickLeadTaskView::lineOf(const TrackedTask& task) const
{
    return lineInList(task, shown.guideOver);
}

// One tap a second: the way that it starts needs a moment.
void QuickLeadTaskView::tapped(const TrackedTask& task)
{
    // The lock is the wait itself, and it holds for the whole view: taps on other rows are dropped
    // too until it ends.
    if (running(lockTag))
        return;
    run(wait(1), lockTag);
    TaskTracker::tapped(task);
}

// A new player gets the list out of his way while he works on the map.
void QuickLeadTaskView::redraw()
{
    TaskTracker::redraw();
    const auto main = std::ranges::find(shown.tasks, TrackedTask::Kind::main, &TrackedTask::kind);
    // Until the guide is over each redraw decides this anew, even over what the player chose with
    // the buttons.
    if (!shown.guideOver && main != shown.tasks.end())
        ui.showTaskQuickGuide(!needsTheMap(*main));
}

void QuickLeadTaskView::showPop(bool out)
{
    Node& panel = part<Node>("panel");
    QEButton& backIn = button("back_in");
    // Comes before the early return: `out_` starts as true, so a first call with true moves
    // nothing but still has to register the control.
    game.controls.registerControlID("btn_menu_mini_task",
                                    {.ctrl = out ? static_cast<Node*>(&picture("back")) : &backIn});
    if (std::exchange(out_, out) == out)
        return;
    backIn.visible(false);
    const float away = edge == Edge::right ? width : -width;
    part<Node>("arrow").visible(false);
    // Made visible before it moves, since a panel that has slid away was hidden at the end. The
    // arrow or the button returns only after the half second.
    panel.visible(true).run(sequence(ease(Ease::sineInOut, moveTo(0.5, {out ? 0 : away, panel.pos().y})),
                                     call([this, &panel, &backIn, out] {
                                         panel.visible(out);
                                         part<Node>("arrow").visible(out);
                                         backIn.visible(!out);
                                     })),
                            trackerSlideTag);
}

std::optional<TaskLine> QuickTaskLordView::lineOf(const TrackedTask& task) const
{
    return lineInPanel(task, shown.guideOver, game.scenes.getScene()->getSceneId() == User::cityScene);
}

}
