#include "server/engine/actions.h"
#include "session/rules/session.h"
#include "update/rules/actions.h"

namespace vq::server
{

// The files themselves are handed out by the HttpDoor.
void addUpdates(Actions& actions)
{
    actions.newAccount([](Call& call) { call.mine<ActorInfo>().reg_time = call.now(); });
    actions.on(action::takePackReward, [](Call& call) {
        const PackRewardTold told{packReward(call.tables())};
        takePackReward(call, told);
        return told;
    });
    actions.on(action::tellOfQuietLoad, [](Call&, const QuietLoad&) {}); // nobody here keeps statistics
}

}
