#pragma once

#include "activity/rules/steps.h"
#include "ui/lists/claimable_row.h"
#include "ui/view.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

// An activity whose steps are claimed one by one. A feature says in a row what it asks and where its steps come from,
// and has a page and a red dot for it:
//
//     registerActivity(features, {.page = "app.Activity.view.ActivityGrowupView",
//                                 .picture = "go_level",
//                                 .name = "word_growthReward",
//                                 .about = "growth_about",
//                                 .asks = "growth_step", // "Lord level {1}"
//                                 .steps = [](Game& game) { return growthSteps(game.get<ActivityMgr>().welfare); },
//                                 .claim = [](Game& game, auto& step) { … },
//                                 .watch = [](Game& game, RedDotWatch& watch) { watch.on(…); },
//                                 .dot = {RedDot::REWARD_ACTIVITIES, "activities_rwd_lord_lv_rwd"}});
struct Activity {
    std::string page;    // the path of its view; empty where the feature has one of its own
    std::string picture; // beside its name, and in front of each step
    std::string name;    // all words are keys
    std::string about;   // what it is, in a line or two
    std::string asks;    // one step, with its target

    std::function<std::vector<ActivityStep>(Game&)> steps;
    std::function<void(Game&, const ActivityStep&)> claim;
    // Watches all that `steps` and `ends` depend on. After each change there, the page and the dot ask for them again.
    std::function<void(Game&, RedDotWatch&)> watch;
    RedDotId dot;
    std::string unlock; // the feature without which the dot stays dark

    // The rest only where there is something to say.
    std::function<void(Game&)> refresh;               // asks the server anew when the page is opened
    std::function<std::optional<double>(Game&)> ends; // on the server's clock; nothing can be claimed from then on
    // Gives the key of the words that stand in place of those under `key`, for an activity whose theme changes.
    std::function<std::string(Game&, const std::string& key)> wordsOf;
    std::function<std::string(Game&)> standing; // where the player is: "Topped up so far: 300"; links are routes
    std::vector<std::string> rules;             // behind a question mark, a line each
    // What the head says of time, and until when. Without it, that is the time until the end.
    struct Clock {
        double until;
        std::function<std::string(double left)> says;
    };
    std::function<std::optional<Clock>(Game&)> clock;
    std::string go;                    // the route that leads on to a step not yet reached
    std::string goWords;               // and the words on its button
    std::function<bool(Game&)> ranked; // whether a button leads to the ranking of top-ups
    std::function<void(Game&, const ActivityStep&, ClaimableRow&)> dress; // for steps that say more than their target
    bool inOrder = false; // the list keeps the order of the steps and begins at the first that waits;
                          // otherwise those come first, and those that were taken last
};
void registerActivity(Features& features, Activity activity);

// One step as a row of any list that says `"row": "claimable_row"`, for pages that look different.
ClaimableRow rowOf(BaseView& page, const Activity& activity, const ActivityStep& step);

}
