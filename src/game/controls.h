#pragma once

#include "scene/node.h"

#include <map>
#include <optional>

namespace vq
{

class GlobalEvent;

// The controls that the guide can point at, by fixed names such as "btn_build_ok". A name leaves with its node.
class Controls
{
public:
    struct Control {
        Weak<Node> ctrl;
        std::optional<Vec2> pos;  // where to point, in world coordinates; the node's centre when it isn't said
        std::optional<Size> size; // how large the spot is; the node's own size when it isn't said
        std::function<void()> onClickFunc;
    };

    explicit Controls(GlobalEvent& events) : events_(events) {}

    // A name stands for the control that took it last.
    void registerControlID(const std::string& id, Control control);
    const Control* getControlById(std::string_view id) const;

private:
    GlobalEvent& events_;
    std::map<std::string, Control, std::less<>> controls_;
};

}
