#pragma once

#include "server/engine/actions.h"

namespace vq::server
{

// All that the server can do. The list of features stands beside it.
Actions allFeatures();

// Only for a server that is started for tests.
void addTestActions(Actions& actions);
void addSparring(Actions& actions);

}
