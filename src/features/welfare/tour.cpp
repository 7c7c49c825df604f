#include "tour/walk.h"

namespace vq
{

namespace
{

constexpr double flight = 4; // until a reward has flown to its place

void levels(Visit& visit)
{
    visit.tap("activity_gather", 1.5);
    visit.tap("LEVEL_GIFT", 1);
    visit.picture("");
    visit.tap("step_10/claim", flight);
    visit.picture("claimed");
}

const Walk walks[] = {{"welfare-levels", "lord60", levels}};

}

}
