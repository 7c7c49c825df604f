/*
 * Keeps controls by name and stores each before announcing it, so that a listener can look it up
 * at once; a name whose node has gone gives null.
 */
#include "game/controls.h"

#include "core/global_event.h"
#include "game/plot_event.h"

namespace vq
{

void Controls::registerControlID(const std::string& id, Control control)
{
    controls_[id] = std::move(control);
    events_.dispatchEvent({PlotEvent::RegisteredControl, {{"controlId", id}}});
}

const Controls::Control* Controls::getControlById(std::string_view id) const
{
    auto found = controls_.find(id);
    return found == controls_.end() || !found->second.ctrl ? nullptr : &found->second;
}

}
