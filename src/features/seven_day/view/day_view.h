#pragma once

#include "seven_day/model/seven_day_mgr.h"
#include "ui/lists/claimable_row.h"
#include "ui/view.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

// One day of an event: its panels on the left, and beside them the chosen one's tasks, its goods or the one great
// offer. It is shown with the number of the day.
class SevenDayTaskTabView final : public View
{
public:
    explicit SevenDayTaskTabView(Game& its);

    void build() override;
    void show(const ViewArgs& args) override;

private:
    void showPanel();
    void listTasks();
    ClaimableRow rowOf(const SevenDayTask& task);
    void goTo(const SevenDayTask& task);
    void refreshSales();
    void showOffer(Parts& card, const SevenDaySale& sale);

    SevenDayTaskMgr& mgr_;
    int day_ = 0, panel_ = 0;
    std::vector<int> panels_;
    // The tasks of the panel, by kind and number, with their places in the list.
    struct Listed {
        int place = 0;
        const SevenDayTask* task = nullptr;
    };
    BindableArray<Listed> tasks_;
    Owner following_; // for the day's event
};

// The panels of a day, in their order.
std::vector<int> panelsOf(Tables& tables, int day);
// Lit while a task of that panel can be claimed.
RedDotId dotOf(int day, int panel);

}
