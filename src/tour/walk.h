#pragma once

#include "tour/visit.h"

namespace vq
{

// One stretch of the tour. It has a server, a device and a process of its own, so walks go side by side and none finds
// the traces of another. To write one into a feature's tour.cpp is all it takes:
//
//     const Walk bag{"bag", "lord60", [](Visit& visit) {
//         visit.tap("btn_bag");
//         visit.picture("all"); // 017-bag-all.png
//     }};
struct Walk {
    // In place of a prepared account.
    static constexpr const char* guest = "";
    static constexpr const char* atSignIn = "sign-in";
    static constexpr const char* firstHour = "first hour"; // at the sign-in too, with all that a stranger gets

    static constexpr Size usualScreen{960, 640};

    Walk(std::string name, std::string account, std::function<void(Visit&)> script, Size screen = usualScreen);
    Walk(const Walk&) = delete;

    // Those at the sign-in first, then those of the first hour, the others by name.
    static std::vector<const Walk*> all();

    std::string name;
    std::string account;
    std::function<void(Visit&)> script;
    Size screen;
};

}
