#include "escort/rules/actions.h"

#include "server/engine/actions.h"

namespace vq::server
{

// This server has no escorts to play. It tells the state of a player who has used none of today's.
void addEscort(Actions& actions)
{
    actions.on(action::viewEscort, [](Call&) {
        constexpr int aDay = 3;
        return EscortView{.escort_num = aDay, .rob_num = aDay};
    });
}

}
