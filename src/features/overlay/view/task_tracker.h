#pragma once

#include "overlay/model/ui_mgr.h"
#include "ui/view.h"

namespace vq
{

// What the player has to do next, a row for each kind of task. A tap on a row takes him there.
class TaskTracker : public View
{
public:
    // The side of the screen that it stands at.
    enum class Edge { right, left };
    explicit TaskTracker(Game& its, Edge at = Edge::right);

    void build() override;

protected:
    virtual std::optional<TaskLine> lineOf(const TrackedTask& task) const = 0;
    virtual void tapped(const TrackedTask& task) { ui.taskTapped.raise(task); }
    virtual void redraw();

    const Edge edge;
    CommunicateUIMgr& ui;
    TrackedTasks shown;

private:
    Node& addRow(const TrackedTask& task, const TaskLine& line);
};

// The tracker of the overlay. It slides out over its edge and leaves a button behind.
class QuickLeadTaskView final : public TaskTracker
{
public:
    using TaskTracker::TaskTracker;

    void build() override;

private:
    std::optional<TaskLine> lineOf(const TrackedTask& task) const override;
    void tapped(const TrackedTask& task) override;
    void redraw() override;
    void standLeft();
    void showPop(bool out);

    bool out_ = true;
};

// The same as a panel that stays where it is put.
class QuickTaskLordView final : public TaskTracker
{
public:
    static constexpr const char* path = "app.communicateUI.QuickTaskLordView";
    using TaskTracker::TaskTracker;

private:
    std::optional<TaskLine> lineOf(const TrackedTask& task) const override;
};

}
