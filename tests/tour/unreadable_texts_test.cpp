/*
 * Builds small stages and checks which texts unreadableTexts() complains about and which it lets
 * pass. Most tests pair a layout that just fits with one moved a few points too far, so they pin
 * down the limits of each rule. Positions are centres and y grows upwards, which the sums in the
 * tests rely on.
 */
#include "tour/unreadable_texts.h"

#include "game/base_view.h"
#include "scene/sprite.h"
#include "scene/stage.h"
#include "scene/text/label.h"
#include "scene/text/rich_text.h"
#include "tour/visit.h"
#include "ui/lists/scroll_view.h"
#include "ui/widgets/button.h"
#include "ui/widgets/progress_bar.h"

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
        {"Far too long for such a row", {300, 170}, "has no room in its place"},
        {"One\ntwo\nthree", {300, 170}, "has no room in its place"},
        {"Short", {200, 100}, "lies under a sign"},
    };
    for (const Case& each : cases) {
        Stage stage({400, 200});
        stage.root().add<Sprite>("row").size(160, 40).pos(200, 100);
        stage.root().add<Label>(each.text).pos(200, 100);
        // The sign is added last and so lies above the text.
        stage.root().add<Sprite>("red_dot").pos(each.sign);
        const auto faults = unreadableTexts(stage);
        // A case without a fault expects an empty report; otherwise there must be exactly one
        // complaint.
        if (*each.fault)
            EXPECT_THAT(faults, testing::ElementsAre(testing::HasSubstr(each.fault))) << each.text;
        else
            EXPECT_THAT(faults, testing::IsEmpty()) << each.text;
    }
}

TEST(Reading, asksForRoomBelowWhatDoesNotFillItsPlate)
{
    const Visit visit{Visit::Options{}};
    Stage stage({400, 200});
    // The plate is 76 high around 100, so it reaches from 62 to 138. The large text that fills it
    // is accepted without any margin.
    stage.root().add<Sprite>("row").size(300, 76).pos(200, 100);
    Label& text = stage.root().add<Label>("As high as\nits plate", 28);
    text.pos(200, 100);
    EXPECT_THAT(unreadableTexts(stage), testing::IsEmpty());
    // A smaller text whose lower edge lies right on the plate's edge at 62 is reported; at 66,
    // with 4 points below it, it passes.
    text.style({.size = 20}).pos(200, 62 + text.size().height / 2);
    EXPECT_THAT(unreadableTexts(stage), testing::ElementsAre(testing::HasSubstr("has no room in its place")));
    text.pos(200, 66 + text.size().height / 2);
    EXPECT_THAT(unreadableTexts(stage), testing::IsEmpty());
}

TEST(Reading, tellsOfTextsThatRunIntoAButton)
{
    Visit visit{Visit::Options{}};
    Stage stage({400, 200});
    auto& button = stage.root().add<QEButton>(QEButton::Options{.text = "word_ok"});
    button.size(100, 44).pos(100, 100);
    Label& text = stage.root().add<Label>("Used 3/5");
    // The button ends at 150. A text that begins at 152 is clear of it by 2, and one that begins
    // at 140 reaches 10 into it.
    text.pos(152 + text.size().width / 2, 100);
    EXPECT_THAT(unreadableTexts(stage), testing::IsEmpty());
    text.pos(140 + text.size().width / 2, 100);
    EXPECT_THAT(unreadableTexts(stage), testing::ElementsAre(testing::HasSubstr("runs into a button")));
}

TEST(Reading, tellsOfLinesThatRunIntoOneAnother)
{
    Visit visit{Visit::Options{}};
    Stage stage({400, 200});
    Node& view = stage.root().add<BaseView>(visit.game());
    view.add<Label>("A text of two\nlines is one too long").pos(200, 120);
    // Only the heading moves: 40 below the centre of the two lines it is clear of them, 26 below
    // it runs into the lower one.
    Node& heading = view.add<Label>("The next heading").pos(200, 80);
    EXPECT_THAT(unreadableTexts(stage), testing::IsEmpty());
    heading.pos(200, 94);
    EXPECT_THAT(unreadableTexts(stage), testing::ElementsAre(testing::HasSubstr("runs over")));
}

TEST(Reading, bearsWithBarsPicturesBetweenWordsOldPricesAndPagesThatGoOn)
{
    const Visit visit{Visit::Options{}};
    Stage stage({400, 300});
    stage.root().add<Sprite>("row").size(300, 40).pos(200, 250);
    auto& bar = stage.root().add<QEProgressBar>(QEProgressBar::Options{.rate = 0.5f});
    bar.size(100, 24).pos(200, 250);
    bar.setRate(500, 1000);
    std::vector<TextPart> price;
    price.push_back({.picture = "icon_clock"});
    price.push_back({.text = " 400"});
    stage.root().add<RichText>(std::move(price)).pos(100, 200);
    stage.root().add<Label>("120").pos(300, 200);
    // The strike crosses the old price on purpose and must not count as a sign that hides it.
    stage.root().add<Sprite>("sale_strike").size(50, 2).pos(300, 200).rotation(-8);
    auto& page = stage.root().add<UIScrollView>(UIScrollView::Options{.direction = ScrollDirection::horizontal});
    page.size(200, 60).pos(200, 100);
    page.contentSize({500, 60});
    // The page shows 200 of its 500, and this text is centred at 190, so it is cut at the edge.
    // That is allowed, as scrolling brings the rest into view.
    page.content().add<Label>("One after the other").pos(190, 30);
    stage.root().add<Sprite>("next").size(40, 40).pos(290, 100); // an arrow to the rest
    EXPECT_THAT(unreadableTexts(stage), testing::IsEmpty());
    // Centred at 500, the very end of the content, half of this text lies beyond it. Even scrolled
    // to 300, the furthest point (500 less 200), it can't be read in full.
    page.content().add<Label>("Too far down for a page without an end").pos(500, 30);
    page.scrollTo({300, 0});
    EXPECT_THAT(unreadableTexts(stage), testing::ElementsAre(testing::HasSubstr("has no room in its place")));
}

}
