#pragma once

#include "session/rules/ledger.h"
#include "ui/lists/scroll_view.h"

namespace vq
{

// What a sweep has brought, unrolled one entry after the other with the newest in sight. It can't be scrolled by hand
// until it has ended.
class ResultRoll final : public UIScrollView
{
public:
    struct Options {
        static void fields(auto&) {}
    };
    explicit ResultRoll(const Options& options);

    struct Entry {
        std::string title; // a key or a finished text
        std::string note;  // markup at the right of it
        Items items;
        bool stressed = false; // a total, a box
        // The roll stops in front of this entry until `goOn` is called: for a box that the player opens.
        std::function<void(std::function<void()> goOn)> pause;
    };
    static constexpr double pace = 0.3; // seconds

    // Takes the place of what it showed. The first entry comes at once, `done` one step after the last.
    void play(std::vector<Entry> entries, std::function<void()> done);

private:
    void step(std::size_t next);
    void unroll(std::size_t index);

    std::vector<Entry> entries_;
    std::function<void()> done_;
};

}
