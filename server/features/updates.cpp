#include "server/features/features.h"
#include "session/rules/session.h"
#include "update/rules/pack_reward.h"

namespace vq::server
{

// The files themselves are handed out at the door.
void addUpdates(Actions& actions)
{
    actions.newAccount([](Call& call) { call.mine<ActorInfo>().reg_time = call.now(); });
    actions.on("FeedAction.getDownloadReward", [](Call& call) {
        const PackRewardTold told{packReward(call.tables())};
        takePackReward(call, told);
        call.answer(writeRecord(told));
    });
    actions.on("UserAction.mbQuietLoad", [](Call& call) { call.note("quiet_load", call.read<QuietLoad>().network); });
}

}
