#pragma once

#include "ui/view.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

// A way to grow stronger, offered after a defeat.
struct LoseTip {
    static constexpr auto table = "barrier_lose_tips";

    enum class Needs { feature = 1, building };

    int sort = 0;
    Needs type = Needs::feature;
    std::string condition;
    std::string name, describe, icon;
    std::string route;
    std::vector<RedDotId> red_dots; // any of them says that something can be done there now

    // As things stand; see getTips.
    std::string key;
    bool b_unlock = false, b_rd = false;

    static void fields(auto& f)
    {
        f("sort", &LoseTip::sort, needed);
        f("type", &LoseTip::type, needed);
        f("condition", &LoseTip::condition, needed);
        f("name", &LoseTip::name, needed);
        f("describe", &LoseTip::describe, needed);
        f("icon", &LoseTip::icon, needed);
        f("route", &LoseTip::route, needed);
        f("red_dots", &LoseTip::red_dots);
    }
};
// Those that are open first, and of these the ones where something waits.
std::vector<LoseTip> getTips(Game& game);

// Fills a window's list with them, and renews it when the player comes back from having followed one.
void showLoseTips(View& window, QEScrollList& list);

}
