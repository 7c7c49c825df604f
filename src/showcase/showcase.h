#pragma once

#include "places.h"
#include "tour/walk.h"

namespace vq
{

// A walk through rooms that only show widgets. Their layouts stand beside this file and ship with no game.
inline Walk showcase(const std::string& name, void (*script)(Visit&))
{
    return {"showcase-" + name, Walk::guest, [script](Visit& visit) {
                Device& device = visit.device();
                device.packs.open(inSource("src/showcase"));
                device.language.loadLangConfig(device.packs, device.settings.langVersion);
                script(visit);
            }};
}

}
