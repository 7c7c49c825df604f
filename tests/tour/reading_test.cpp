/*
 * Places a single label on a small stage together with a plate and a sign, and checks what
 * unreadableTexts() reports about it.
 */
#include "tour/reading.h"

#include "scene/sprite.h"
#include "scene/stage.h"
#include "scene/text/label.h"
#include "tour/visit.h"

#include <gmock/gmock.h>

namespace vq
{

TEST(Reading, tellsOfTextsThatLeaveTheirPlaceOrLieUnderASign)
{
    const Visit visit{Visit::Options{}}; // brings fonts and pictures along
    struct Case {
        const char* text;
        Vec2 sign;
        const char* fault;
    };
    const Case cases[] = {
        {"Short", {300, 170}, ""},
        {"Far too long for such a row", {300, 170}, "runs out of its place"},
        {"One\ntwo\nthree", {300, 170}, "runs out of its place"},
        {"Short", {200, 100}, "lies under a sign"},
    };
    for (const Case& each : cases) {
        Stage stage({400, 200});
        // Positions are centres, so the plate reaches from 120 to 280 across and from 80 to 120
        // upwards. A sign at (300, 170) stands clear of it, one at (200, 100) covers the text.
        stage.root().add<Sprite>("row").size(160, 40).pos(200, 100);
        stage.root().add<Label>(each.text).pos(200, 100);
        stage.root().add<Sprite>("red_dot").pos(each.sign);
        const auto faults = unreadableTexts(stage);
        if (*each.fault)
            EXPECT_THAT(faults, testing::ElementsAre(testing::HasSubstr(each.fault))) << each.text;
        else
            EXPECT_THAT(faults, testing::IsEmpty()) << each.text;
    }
}

}
