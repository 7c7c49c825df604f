#pragma once

#include "scene/progress.h"
#include "ui/widgets/label.h"

namespace vq
{

// How far something has come: a bar that fills from the left, with a text on it.
class QEProgressBar : public Node
{
public:
    struct Options {
        std::string color = "green"; // "green", "yellow", "blue", "red", "purple", "orange"
        float rate = 0;              // from 0 to 1
        bool animated = false;       // changes take a moment, the first one too
        std::string loadIcon;        // a picture that rides on the end of the bar
        std::string font = "qe_16";

        static void fields(auto& f)
        {
            f("color", &Options::color);
            f("rate", &Options::rate);
            f("animated", &Options::animated);
            f("loadIcon", &Options::loadIcon);
            f("font", &Options::font);
        }
    };
    explicit QEProgressBar(const Options& options);

    void updateScale(float rate);
    // Empties at once and fills from there, for a new level.
    void restart(float rate);
    float getScale() const { return rate_; }

    // What the bar counts: "12/50", or "MAX" where there is no more to come.
    void setRate(double current, double maximum, bool max = false);
    // The time that is left: "01:02:05".
    void setTime(double seconds);
    QELabel& label() { return label_; }

protected:
    void onResize() override { fill(); }

private:
    void fill();

    bool animated_;
    Sprite &back_, &front_;
    Sprite* rider_;
    QELabel& label_;
    float rate_ = 0;
    float shown_ = 0; // on its way to the rate
};

// A glass ball that fills with water, for experience.
class QEExpWater : public Node
{
public:
    struct Options {
        float rate = 0; // from 0 to 1
        static void fields(auto& f) { f("rate", &Options::rate); }
    };
    explicit QEExpWater(const Options& options);

    void setRate(float rate);

private:
    Progress* water_ = nullptr;
    Node* ripple_ = nullptr;
};

}
