#include "activity/rules/fourteen_pay.h"
#include "server/features/features.h"
#include "session/rules/session.h"

namespace vq::server
{

void addActivities(Actions& actions)
{
    actions.block<FourteenPay>();
    // Clients know the server's start under two names.
    actions.onEnter([](Call& call) { call.answer({{"serv_start_time", call.mine<ActorInfo>().s_start_time}}); });
}

}
