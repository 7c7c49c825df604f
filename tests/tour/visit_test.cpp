/*
 * Checks that a tap by name either works or throws an Error saying what stands in the way, and
 * that a toast's text can be found.
 */
#include "tour/visit.h"
#include "ui/windows/message_box.h"

#include <gmock/gmock.h>

namespace vq
{
namespace
{

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(Visit, aTapReachesWhatItIsMeantForOrSaysWhyNot)
{
    Visit visit;
    const auto openBag = [&] { visit.tap("btn_bag"); };
    createMsgBox(visit.game(), {.text = "word_ok"});
    visit.wait();
    EXPECT_THAT(openBag, ThrowsMessage<Error>(HasSubstr("app.ui.QEMsgBox lies on it")));
    visit.tap("btn_msgbox_confirm");
    {
        // The lock lasts as long as this object, so the block has to end before the last tap.
        const Hold locked = visit.game().stage.lockTouch();
        EXPECT_THAT(openBag, ThrowsMessage<Error>(HasSubstr("locked")));
    }
    openBag();
    EXPECT_TRUE(visit.views().get("app.View.Bag.BagView"));
}

TEST(Visit, findsWhatAToastSays)
{
    Visit visit;
    visit.game().prompts->showMsg("legion_tips3");
    EXPECT_TRUE(visit.findText("legion_tips3"));
}

}
}
