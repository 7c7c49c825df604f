#pragma once

#include "core/function_ref.h"
#include "core/record.h"

#include <array>
#include <string>

namespace vq
{

// What the tables ask about the player. Each fact is a number, and a row says how far it has to have come.
enum class Fact {
    lordLevel,
    taskDone,      // of a task: 1 once it was handed in
    mainTask,      // of a task: 1 while it is the one that the story has come to
    buildingLevel, // of a kind of building: that of the highest one, 0 without any
    serverDay,     // whole days since the server opened
    svipLevel,
    packHere, // of a pack that is downloaded later, "big" or "camelot": 1 once it is here
};
constexpr auto wordsOf(Fact)
{
    return std::array{"lord level", "task done",  "main task", "building level",
                      "server day", "SVIP level", "pack here"};
}

// The bars of icons around the main screen. The last two fold out.
enum class IconBar { none = 0, top = 1, bottom, left, right, topMore = 7, bottomMore = 8 };

// A feature of the game: from when on the player has it, and where its icon stands.
struct FunctionUnlock {
    static constexpr auto table = "f_funtion_unlock_mb";

    enum class State { closed, open, announced };

    int lord_lv = 0;
    State open = State::closed;
    std::string task_id; // that has to be handed in
    std::string need_build;
    int build_lv = 0;
    int server_day = 0;
    int svip_level = 0; // opens it below lord_lv too

    bool reminder = false;   // a rise to lord_lv announces it
    bool need_flash = false; // the icon shines until it is tapped for the first time
    IconBar direction = IconBar::none;
    int weight = 1;               // the order in its bar
    std::string farther_entrance; // the feature that it is a part of
    int type_mobile = 0;          // the scenes that show the icon, see Unlocks::getKeyByDirection
    bool activity_entrance = false;
    int activity_order = 0; // of its tab in the window of activities
    std::string click_icon;
    std::string name;

    static void fields(auto& f)
    {
        f("lord_lv", &FunctionUnlock::lord_lv, needed);
        f("open", &FunctionUnlock::open, needed);
        f("task_id", &FunctionUnlock::task_id);
        f("need_build", &FunctionUnlock::need_build);
        f("build_lv", &FunctionUnlock::build_lv);
        f("server_day", &FunctionUnlock::server_day);
        f("svip_level", &FunctionUnlock::svip_level);
        f("reminder", &FunctionUnlock::reminder);
        f("need_flash", &FunctionUnlock::need_flash);
        f("direction", &FunctionUnlock::direction);
        f("weight", &FunctionUnlock::weight);
        f("farther_entrance", &FunctionUnlock::farther_entrance);
        f("type_mobile", &FunctionUnlock::type_mobile);
        f("activity_entrance", &FunctionUnlock::activity_entrance);
        f("activity_order", &FunctionUnlock::activity_order);
        f("click_icon", &FunctionUnlock::click_icon);
        f("name", &FunctionUnlock::name);
    }
};

// What a feature waits for first, in the order in which the player is told.
enum class Awaits { nothing, release, lordLevel, task, building, serverDay };

// Client and server both ask this, each with what it knows of the player.
Awaits awaitedBy(const FunctionUnlock& feature,
                 FunctionRef<bool(Fact fact, int wanted, const std::string& of)> reaches);

}
