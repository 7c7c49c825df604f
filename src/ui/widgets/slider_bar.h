#pragma once

#include "ui/widgets/button.h"

#include <optional>

namespace vq
{

// Asks for a count: a bar with a knob to drag, a button for one less and one for one more, and the number itself,
// which he can also write.
class QESliderBar : public Node
{
public:
    struct Options {
        int num = 0;
        std::optional<int> minNum; // one step, unless told
        int maxNum = 100;
        int interval = 1; // the step of the two buttons; the knob stops everywhere
        std::string color = "ricewhite";
        bool numVisible = true; // without its number the bar takes the whole width

        static void fields(auto& f)
        {
            f("num", &Options::num);
            f("minNum", &Options::minNum);
            f("maxNum", &Options::maxNum);
            f("interval", &Options::interval);
            f("color", &Options::color);
            f("numVisible", &Options::numVisible);
        }
    };
    explicit QESliderBar(const Options& options);

    // Hears every new value, whoever chose it.
    QESliderBar& onChanged(Owner& owner, std::function<void(int)> handler);

    int getNum() const { return num_; }
    // Keeps the value between the least and the most. Where the most is less than the least, the value is the most.
    QESliderBar& setBarValue(int value);
    int getMaxNum() const { return maxNum_; }
    QESliderBar& setRange(int minNum, int maxNum);

protected:
    void onResize() override;

private:
    bool drag(Touch& touch);
    void write();
    void refresh();

    int minNum_, maxNum_, interval_;
    QEButton& less_;
    QEButton& more_;
    Sprite& track_;
    Sprite& fill_;
    Sprite& knob_;
    Sprite& box_;
    QELabel& number_;
    float grip_ = 0; // where on the knob the finger holds it
    int num_ = 0;
    Signal<int> changed_;
};

}
