#include "escort/rules/escort.h"

#include "server/features/features.h"

namespace vq::server
{

// No cart ever sets out, so there is only the state of somebody who has all his escorts before him.
void addEscort(Actions& actions)
{
    actions.on("EscortAction.view", [](Call& call) {
        constexpr int aDay = 3;
        call.answer(writeRecord(EscortView{.escort_num = aDay, .rob_num = aDay}));
    });
}

}
