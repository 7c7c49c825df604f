#pragma once

#include "ui/view.h"

namespace vq
{

// Lays the developers' hidden tools over the sign-in. Their panel takes turns with the `row` of buttons; taps on the
// `version` bring more tools, and then step through the channels.
void addDeveloperTools(View& login, Node& row, Node& version, std::function<void()> channelChanged);

}
