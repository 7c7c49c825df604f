/*
 * Comes back with a raised PKG_VERSION: the reward opens once the message box is confirmed, and
 * the next return brings no message.
 */
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(UpdateReward, comesOnceAndIsShown)
{
    const auto rewards = [](Visit& visit) { return visit.views().get("app.gainReward.view.GainRewardView"); };
    Visit visit;
    visit.configure({{"PKG_VERSION", 99}});
    visit.comeBack();
    EXPECT_TRUE(visit.findText("system_tips8"));
    EXPECT_FALSE(rewards(visit));
    visit.tap("btn_msgbox_confirm");
    EXPECT_TRUE(rewards(visit));

    visit.comeBack();
    EXPECT_FALSE(visit.findText("system_tips8"));
}

}
