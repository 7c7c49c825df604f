/*
 * Defines a guest's walk called home that takes one picture.
 */
#include "tour/walk.h"

namespace vq
{

const Walk home{"home", Walk::guest, [](Visit& visit) { visit.picture(""); }};

}
