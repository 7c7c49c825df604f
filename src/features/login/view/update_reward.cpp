/*
 * Asks for the update reward and, once it comes, lists it in a message box; the answer to that box
 * leads on to showRewards.
 */
#include "login/view/update_reward.h"

#include "bag/model/gained.h"
#include "login/model/login_mgr.h"
#include "ui/windows/message_box.h"

namespace vq
{

void thankForUpdate(BaseScene& scene)
{
    Game& game = scene.game;
    game.get<LoginMgr>().getUpdateReward(scene, [&scene, &game](const Items& reward) {
        createMsgBox(game, {.text = "system_tips8", .type = MsgBoxType::eUpdateFinish, .reward_list = reward}, scene,
                     [&game, reward](const MsgBoxAnswer&) { showRewards(game, {reward}); });
    });
}

}
