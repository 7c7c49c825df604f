#include "escort/rules/actions.h"

#include "server/engine/actions.h"

namespace vq::server
{

// No cart ever sets out, so there is only the state of somebody who has all his escorts before him.
void addEscort(Actions& actions)
{
    actions.on(action::viewEscort, [](Call&) {
        constexpr int aDay = 3;
        return EscortView{.escort_num = aDay, .rob_num = aDay};
    });
}

}
