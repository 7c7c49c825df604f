#pragma once

#include "tour/visit.h"

namespace vq
{

// Drags a list or a bar of tabs upwards, so that what lies below comes into sight.
inline void pullUp(Visit& visit, std::string_view path)
{
    const Node& pulled = visit.part(path);
    const Size& size = pulled.size();
    visit.drag(pulled.worldOf({size.width / 2, 0.1f * size.height}),
               pulled.worldOf({size.width / 2, 0.9f * size.height}), 1);
}

}
