#pragma once

#include "core/enums.h"
#include "scene/sprite.h"
#include "ui/widgets/label.h"

namespace vq
{

// What a layout's head says about the dialog around its parts.
struct FrameOptions {
    FrameStyle frame = FrameStyle::eMid;
    std::string title;
    std::array<float, 2> frameSize{0, 0};                 // when it is larger than the style's own
    FrameContBgStyle background = FrameContBgStyle::eNor; // of the content
    std::array<float, 2> strip{0, 0}; // kept free of the background at the right and the top, for tabs

    static void fields(auto& f)
    {
        f("frame", &FrameOptions::frame);
        f("title", &FrameOptions::title);
        f("frameSize", &FrameOptions::frameSize);
        f("background", &FrameOptions::background);
        f("strip", &FrameOptions::strip);
    }
};

// The wood, the gold and the parchment around a dialog, with its title and the button that closes it.
class Frame : public Node
{
public:
    Frame(const FrameOptions& options, std::function<void()> close);

    // Where the dialog's own parts stand.
    Node& content() { return content_; }
    void setTitleName(std::string_view keyOrText);

private:
    Node& content_;
    Sprite& band_;
    QELabel& title_;
};

}
