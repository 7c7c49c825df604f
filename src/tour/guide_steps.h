#pragma once

#include "game/plot_event.h"
#include "guide/model/guide_mgr.h"
#include "tour/opening_steps.h"

#include <random>

namespace vq
{

// For a prepared account: the weak guide speaks from now on.
inline void comeBackWithHints(Visit& visit)
{
    visit.configure({{"MICRO_GUIDE", true}});
    visit.comeBack();
}

// A stranger who does nothing but what the screen asks of him. He needs a visit with `firstHour`.
class Pupil
{
public:
    explicit Pupil(Visit& visit) : visit_(visit) {}
    // One with nervous fingers: each of his taps comes twice or three times, 0.1 to 0.4 seconds apart.
    Pupil(Visit& visit, unsigned seed) : visit_(visit), nerves_(seed) {}

    // Runs when he has seen what is asked, before he does it.
    std::function<void()> before;
    // The longest that he had nothing to do, in seconds.
    double longestWait = 0;

    // Until the guide lets him go, or `enough` says so. Throws when he is left waiting for minutes.
    void follow(FunctionRef<bool()> enough)
    {
        constexpr double glance = 0.2, patience = 200;
        constexpr int mostInVain = 12;
        Owner listener;
        visit_.game().events.addTaskListener(listener, PlotEvent::GuideStepComplete,
                                             [this](const TaskEvent&) { inVain_ = 0; });
        for (double waited = 0; visit_.get<GuideMgr>().leads() && !enough();) {
            if (obey()) {
                require(++inVain_ < mostInVain, "he does what he is asked, and the guide doesn't go on");
                waited = 0;
                continue;
            }
            if (unleash()) {
                waited = 0;
                continue;
            }
            require((waited += glance) < patience, "the guide asks for nothing");
            longestWait = std::max(longestWait, waited);
            visit_.wait(glance);
        }
    }

private:
    bool sees(const char* part)
    {
        if (!visit_.find(part))
            return false;
        visit_.wait(0.4);
        if (before && visit_.find(part))
            before();
        return visit_.find(part) != nullptr;
    }

    bool obey()
    {
        constexpr double brief = 0.1;
        if (sees("guide_dialog"))
            tapAt(visit_.game().stage.centre(), brief);
        else if (sees("guide_spot"))
            tapAt(visit_.part("guide_spot").worldPos(), brief);
        else if (sees("guide_from"))
            visit_.drag(visit_.part("guide_from").worldPos(), visit_.part("guide_to").worldPos());
        else if (sees("guide_name"))
            tapAt(visit_.part("guide_name/ok").worldBounds().centre(), Visit::moment);
        else if (!visit_.game().user.hasSelectLord() && sees("choose"))
            chooseLord(visit_);
        else
            return false;
        return true;
    }

    // A hero whose picture blazes asks for a tap too, but the guide may be about to say something.
    bool unleash()
    {
        constexpr double reaction = 0.6;
        if (!visit_.find("skill_ready"))
            return false;
        visit_.wait(reaction);
        const Node* ready = visit_.find("skill_ready");
        if (!ready || visit_.find("guide_dialog") || visit_.find("guide_spot"))
            return false;
        tapAt(ready->worldBounds().centre(), 0.1);
        return true;
    }

    void tapAt(Vec2 at, double thenWait)
    {
        for (auto more = nerves_ ? 1 + (*nerves_)() % 2 : 0; more > 0; --more)
            visit_.tapAt(at, 0.1 + 0.1 * double((*nerves_)() % 4));
        visit_.tapAt(at, thenWait);
    }

    Visit& visit_;
    std::optional<std::mt19937> nerves_;
    int inVain_ = 0; // things that he has done since a step ended
};

}
