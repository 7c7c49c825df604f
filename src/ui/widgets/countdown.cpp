/*
 * Shows the time left until a moment on the server's clock and calls a handler once when it is
 * over. until() sets the end and has update() run on each frame; update() rewrites the text only
 * when the whole second changes.
 */
#include "ui/widgets/countdown.h"

#include "core/time_text.h"
#include "game/call_at.h"
#include "ui/lists/list.h"

namespace vq
{

namespace
{

// The words wait until they have a time to tell.
TextOptions silent(TextOptions options)
{
    options.text.clear();
    return options;
}

// The row that a node stands in, or the node itself.
Owner& lifeOf(Node& node)
{
    for (Node* above = node.parent(); above; above = above->parent())
        if (dynamic_cast<ListRow*>(above))
            return *above;
    return node;
}

}

QECountdown::QECountdown(const Options& options) : QELabel(silent(options)), words_(options.text) {}

QECountdown& QECountdown::until(const ServerTime& clock, double end, std::function<void()> done)
{
    clock_ = &clock;
    end_ = end;
    // The time left is never below zero, so -1 forces the text to be written anew.
    shown_ = -1;
    // Empty during the first update(), so an end already past doesn't call `done` from inside
    // until(), but on a later tick.
    done_ = {};
    update();
    done_ = std::move(done);
    ticks_.clear();
    ticks_.bind(lifeOf(*this), [this] { update(); });
    onFrame([this](float) { ticks_.raise(); });
    return *this;
}

QECountdown& QECountdown::untilNews(const ServerTime& clock, double end, std::function<void()> ask)
{
    constexpr int waiting = 2802;
    // Drops a question still waiting from an earlier call, so that they don't pile up.
    stop(waiting);
    if (end > clock.now())
        return until(clock, end, std::move(ask));
    performWithDelay(std::move(ask), aWhile, waiting);
    return until(clock, end);
}

QECountdown& QECountdown::format(std::function<std::string(double)> write)
{
    write_ = std::move(write);
    shown_ = -1;
    return *this;
}

QECountdown& QECountdown::setWords(std::string_view key)
{
    words_ = key;
    shown_ = -1;
    return *this;
}

void QECountdown::update()
{
    // The last second is over when nothing is left, not when it begins.
    const double left = std::max(0.0, std::ceil(end_ - clock_->now()));
    if (left != shown_) {
        shown_ = left;
        const std::string time = write_ ? write_(left) : getTimeString(left);
        words_.empty() ? plain(time) : tr(words_, time);
    }
    if (left > 0 || !done_)
        return;
    // Taken out before the call, so it runs once and may itself start a new countdown with
    // until().
    const auto done = std::exchange(done_, {});
    done();
}

}
