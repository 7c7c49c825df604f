#pragma once

#include "city/rules/job.h"
#include "ui/lists/list.h"

namespace vq
{

class Game;

// The conditions of a job: resources side by side, then buildings, the lord, technologies and what is in the way. A met
// one has a tick; an unmet one is red, and its button leads to where it can be met. In a layout: "requirements".
class RequirementList : public QEScrollList
{
public:
    struct Options {
        static void fields(auto&) {}
    };
    explicit RequirementList(const Options& options = {});

    void show(Game& game, const Plan& plan);

    // For a tap on "start": whether the plan can. If not, the first unmet condition blinks, and the player is told what
    // it is, or else the text of `instead`; for busy builders he is offered the second crew.
    bool check(const Plan& plan, bool forDiamonds, const char* instead = nullptr);

    // The player follows a building or a technology. For a building the map is asked to show it, and whoever shows the
    // list should get out of the way.
    Signal<const Requirement&> followed;

private:
    void fill(ListRow& row, const Requirement& requirement);
    void follow(const Requirement& requirement);
    void blinkAt(int place);

    Game* game_ = nullptr;
    BindableArray<Requirement, int> entries_;
    Weak<Node> highlight_;
};

}
