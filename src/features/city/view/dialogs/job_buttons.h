#pragma once

#include "city/rules/job.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

// The two buttons under every job: one does it at once for diamonds, the other in the time that stands above it. While
// the job runs they finish it and speed it up. In a layout: "job_buttons"; their own names are "now" and "start".
class JobButtons : public Node
{
public:
    struct Options {
        std::string text;      // of the button that starts the job
        std::string quickText; // above the one for diamonds,
        std::string question;  // what that asks, with the price,
        std::string promptKey; // the key under which the player may waive that question
        std::string finishKey; // the same for finishing a running job, where the key is another

        static void fields(auto& f)
        {
            f("text", &Options::text, needed);
            f("quickText", &Options::quickText, needed);
            f("question", &Options::question, needed);
            f("promptKey", &Options::promptKey, needed);
            f("finishKey", &Options::finishKey);
        }
    };
    explicit JobButtons(const Options& options);

    // Without a plan both are disabled. A plan that costs nothing, or has an unmet condition that diamonds can't buy,
    // goes to `start` without a question.
    void offer(Game& game, const std::optional<Plan>& plan, std::function<void(bool atOnce)> start);
    // For a job that runs, or waits to be collected. `finished` follows the diamonds and the collecting.
    void follow(Game& game, const Job& job, std::function<void()> finished = {});

protected:
    void onResize() override;

private:
    void showTime(std::int64_t seconds);
    void reset(bool enabled, bool timed);

    Options options_;
    QEUseDiamondBtn& now_;
    QELabel& caption_;
    QEButton& start_;
    Sprite& clock_;
    QELabel& time_;
};

// Lays out what a job costs, a resource beside the other. In a layout: a group that is wide enough.
void showCosts(Node& row, Game& game, const Items& costs);

}
