#pragma once

#include "session/rules/claimable.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

// Points on a bar, with a chest above each score that opens one. A tap opens a chest that is ready, and shows what any
// other holds. The chests are named "box_1" and so on.
class ScoreBar : public Node
{
public:
    struct Options {
        std::string color = "yellow";
        static void fields(auto& f) { f("color", &Options::color); }
    };
    explicit ScoreBar(const Options& options);

    struct Score {
        int score = 0, most = 1;
        std::vector<Claimable> boxes;
        std::string how;               // the text that says what opens a chest, with its goal
        std::function<void(int)> open; // counted from 1
    };
    void show(Score score);

protected:
    void onResize() override;

private:
    void addBox(std::size_t place);
    void tapped(std::size_t place);
    void arrange();

    QEProgressBar& bar_;
    Node& boxes_;
    Score score_;
};

}
