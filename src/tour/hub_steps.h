#pragma once

#include "core/days.h"
#include "hub/model/hub_mgr.h"
#include "hub/model/king_gift_mgr.h"
#include "hub/view/hub_scene.h"
#include "tour/visit.h"

// Steps in the hub, for walks and tests.

namespace vq
{

inline CamelotScene& awaitHub(Visit& visit)
{
    const auto hub = [&] { return dynamic_cast<CamelotScene*>(visit.game().scenes.getScene()); };
    visit.waitFor("the hub", [&] { return hub() != nullptr; });
    visit.wait();
    return *hub();
}

// From the city, through the overlay's gate.
inline CamelotScene& enterHub(Visit& visit)
{
    visit.tap("btn_camelot");
    return awaitHub(visit);
}

// Puts the lord on a net pixel, to spare a long walk.
inline void standAt(Visit& visit, Pixel place)
{
    WalkingMap& map = awaitHub(visit).map();
    map.initPlayer(map.grid.netPixel2Grid(place));
    visit.wait();
}

// Lets time pass until the king's gifts are announced, or there.
inline void awaitGifts(Visit& visit, GiftState::Phase phase)
{
    const auto& state = visit.get<KingGiftMgr>().state;
    while (state->phase != phase) {
        const double now = visit.game().serverTime.now();
        visit.pass(double(state->until > 0 ? state->until : nextDayStart(now)) - now + 2);
    }
    visit.wait();
}

// Puts the lord near a gift of this type, and taps it. Gives its id.
inline int tapGift(Visit& visit, int type)
{
    for (const auto& [bid, box] : visit.get<KingGiftMgr>().boxes)
        if (const GiftPoint& point = visit.device().tables.get<GiftPoint>().at(std::to_string(box.pid.get()));
            box.type == type) {
            const int tapped = bid;
            standAt(visit, {point.x, point.y + 64});
            visit.tap(fmt::format("gift_{}/tap", tapped), 0);
            visit.waitFor("the gift to open", [&] { return visit.views().top() != nullptr; });
            visit.wait();
            return tapped;
        }
    throw Error("no such gift stands in the hub");
}

// The lord may be on his way across the whole town.
inline void awaitNpcDialog(Visit& visit)
{
    const auto isOpen = [&] { return visit.views().get(NpcPage::view) != nullptr; };
    visit.waitFor("a dialog with one of the people", isOpen, 60);
    visit.wait();
}

// Chooses the dialog's first task, and answers until its rewards are shown.
inline void turnToLastPage(Visit& visit)
{
    for (int page = 0; page < 6 && !visit.find("reward_icons"); ++page)
        visit.tap("btn_task_1");
}

}
