#pragma once

#include "ui/widgets/button.h"
#include "ui/widgets/cost_row.h"

namespace vq
{

// One step by which something gets better. All words are keys or markup.
struct Upgrade {
    struct Line {
        std::string name;
        std::string now;
        std::string next;
    };

    std::string now, next; // above the two columns; without them there is no heading
    std::vector<Line> lines;
    Items price;
    Value access = Value::object(); // goes along on the way to what is missing
    std::string gate;               // what has to hold besides: "Lord level 20"
    bool gateOpen = true;
    std::string button = "word_upgrade";
    std::string atLimit;           // says that there is no further step, in place of the price and the button
    std::function<void()> go;      // follows a press when the gate is open and the player can pay
    std::function<void()> instead; // in place of `go`, whether he can pay or not
};

// What a thing is now and what it becomes, above what that costs, with one button. A press that can't lead anywhere
// says why, and shows the way to what is missing.
//
//     part<UpgradePanel>("upgrade").show(game, {.lines = {{"boss_attack", "30", "40"}}, .price = {{"G", 100}},
//                                               .go = [this] { strengthen(); }});
class UpgradePanel : public Node
{
public:
    struct Options {
        float lineHeight = 28;
        static void fields(auto& f) { f("lineHeight", &Options::lineHeight); }
    };
    explicit UpgradePanel(const Options& options);

    void show(Game& game, Upgrade upgrade);
    // Named "go"; for a red dot or a control id.
    QEButton& button() { return button_; }

protected:
    void onResize() override;

private:
    void drawLines();
    void drawLine(const Upgrade::Line& line, float y, bool heading);
    void pressed(Game& game);

    Options options_;
    Upgrade upgrade_;
    Sprite& sheet_;
    CostRow& costs_;
    QELabel &gate_, &limit_;
    QEButton& button_;
};

}
