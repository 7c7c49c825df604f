#pragma once

#include <optional>
#include <string>
#include <vector>

namespace vq
{

// A task as the overlay's trackers know it.
struct TrackedTask {
    enum class Kind { main, growth, branch }; // in the order of their rows
    // A growth task is accepted until it is complete.
    enum class State { offered = 1, accepted, complete, rewarded };
    struct Progress {
        int done = 0;
        int needed = 0;
        bool operator==(const Progress&) const = default;
    };

    Kind kind = Kind::main;
    std::string id;
    State state = State::offered;
    int type = 0;    // what it asks for, by the numbers of its table
    int opensAt = 0; // the lord's level, while he is below it
    std::optional<Progress> progress;
    bool heldBack = false;   // the story hasn't come to it yet
    std::string description; // in place of the text "task_desc_" and its id

    bool operator==(const TrackedTask&) const = default;
};

// What the player has to do next: at most one task of each kind.
struct TrackedTasks {
    std::vector<TrackedTask> tasks;
    bool guideOver = true;
    TrackedTask::Kind pointedAt = TrackedTask::Kind::main; // by the guide's arrow, while that shows

    bool operator==(const TrackedTasks&) const = default;
};

// What a tracker's row says, and how.
struct TaskLine {
    std::string title, description;
    std::string titleColor = "ricewhite", descriptionColor = "gold";
    bool gift = false;
    bool light = false;
    bool tappable = true;
};

// Nothing for a task without a row.
std::optional<TaskLine> lineInList(const TrackedTask& task, bool guideOver);
std::optional<TaskLine> lineInPanel(const TrackedTask& task, bool guideOver, bool inCity);

// Whether the task is done on the city's map, which the list would cover.
bool needsTheMap(const TrackedTask& task);

}
