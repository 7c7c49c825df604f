#pragma once

#include "session/rules/ledger.h"
#include "ui/lists/list.h"

namespace vq
{

class BaseView;
class Game;

// What stands at the right end of a row, in the order in which such rows are listed.
enum class ClaimControl { claim, go, locked, ended, claimed, none };

// Something that the player works towards and then claims: a task of any kind, a step of an activity.
struct ClaimableRow {
    struct Progress {
        std::int64_t count = 0, needed = 1;
    };

    std::string title;   // like all words here a key, or markup as it stands
    std::string note;    // below the title; the row grows with it
    std::string picture; // at the left end
    std::string badge;   // a few letters on that picture: "+10"
    std::optional<Progress> progress;
    Items rewards;                  // "EXPL" is the lord's experience
    std::vector<std::string> first; // ids of the rewards that stand first; else currencies stand last

    ClaimControl control = ClaimControl::go;
    std::string words;         // in place of the control's own: "word_accept", or what opens a locked one
    std::function<void()> act; // follows a tap on its button; without it the button is grey
    bool calls = false;        // a red dot stands on its button
    bool chosen = false;

    // The time until a moment of the server's clock stands below the control or, for what `lasts` so many seconds, in
    // a bar that fills meanwhile.
    std::optional<double> until;
    std::int64_t lasts = 0;
    std::function<void()> timeIsUp;
};

// Fills a row of a list that says `"row": "claimable_row"`. Its buttons are the parts "claim" and "go".
//
//     list("tasks").show(tasks, [this](ListRow& row, const Task& task) { showClaimable(game, row, told(task)); });
void showClaimable(Game& game, ListRow& row, const ClaimableRow& it);

// For "go": closes the window and follows a route.
void leaveFor(BaseView& window, const std::string& route, const Value& params = Value::object());

// Puts an icon for each thing side by side into a node, from its left end and as high as it is: experience and
// currencies last, unless some are to be `first`. A tap tells about each. Gives their width.
float showRewardIcons(Node& room, const Items& rewards, const std::vector<std::string>& first = {});

}
