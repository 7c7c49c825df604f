#include "server/features/features.h"

namespace vq::server
{

void addLord(Actions& actions)
{
    actions.block<Lord>();
    actions.newAccount([](Call& call) { call.mine<Lord>().power = 120; });
    actions.prepared("lord60", [](Call& call) {
        Lord& lord = call.mine<Lord>();
        lord.lv = 60;
        lord.sword = 1'500'000;
    });
}

}
