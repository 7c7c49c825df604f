#pragma once

// What ships, as the release build has made it. Builds with sanitizers use the same.
#define VORQUILL_PACK VORQUILL_SOURCE "/build/packs/base"
