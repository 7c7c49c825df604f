#pragma once

#include "core/record.h"
#include "scene/sprite.h"
#include "ui/button.h"

namespace vq
{

// What a layout says about the frame of its dialog.
struct FrameOptions {
    std::string frame; // "MIN", "MID", "MIDEX1", "BIG"; none for content that fills the screen or stands alone
    std::string title;
    std::vector<float> frameSize;      // larger than the style's own
    std::string background = "nor";    // of the content: "nor" or "non"
    std::vector<float> strip = {0, 0}; // kept free of the background at the right and the top, for tabs
    bool mask = true;                  // darkens what lies behind, and closes the dialog when it is tapped

    static void fields(auto& f)
    {
        f("frame", &FrameOptions::frame);
        f("title", &FrameOptions::title);
        f("frameSize", &FrameOptions::frameSize);
        f("background", &FrameOptions::background);
        f("strip", &FrameOptions::strip);
        f("mask", &FrameOptions::mask);
    }
};

// The wood, the gold and the parchment around a dialog, with its title and the button that closes it.
class Frame : public Node
{
public:
    Frame(const FrameOptions& options, std::function<void()> close);

    // Where the dialog's own parts stand.
    Node& content() { return content_; }
    void setTitleName(std::string_view keyOrText) { title_.setString(keyOrText); }

private:
    Node& content_;
    QELabel& title_;
};

}
