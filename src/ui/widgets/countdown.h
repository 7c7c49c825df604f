#pragma once

#include "core/clock.h"
#include "ui/widgets/label.h"

namespace vq
{

// How long it is until a moment, for every timer on screen:
//
//     countdown("left").until(game.serverTime, shop().renewal, [this] { shop().renew(); });
//
// Its text may say more than the time: "building_ready" with "Ready in {1}".
class QECountdown : public QELabel
{
public:
    explicit QECountdown(const Options& options = {});

    // `end` is on the server's clock. `done` follows once when it has come, also when that was long ago. In a row of a
    // list it counts only as long as the row stands for its entry.
    QECountdown& until(const ServerTime& clock, double end, std::function<void()> done = {});
    // The same, where `ask` asks the server for what comes next. If `end` has passed already, the server has nothing
    // newer yet, and is asked a while later.
    QECountdown& untilNews(const ServerTime& clock, double end, std::function<void()> ask);
    // How the seconds left are written: "25:01:01" unless told otherwise.
    QECountdown& format(std::function<std::string(double left)> write);
    QECountdown& setWords(std::string_view key);

private:
    void update();

    std::string words_;
    std::function<std::string(double)> write_;
    const ServerTime* clock_ = nullptr;
    double end_ = 0;
    double shown_ = -1;
    std::function<void()> done_;
    Signal<> ticks_; // heard as long as it counts
};

}
