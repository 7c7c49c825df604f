/*
 * Drives a tab bar, a drop-down list, a hero strip and a paged list by touches and by calls from
 * code, and checks which choices are reported. Where an index is reported, hear writes it into
 * heard, and took() empties that list as it reads it, so an expectation covers what came since the
 * one before. pass() lets scrolling run before a position is read.
 */
#include "ui/lists/hero_strip.h"
#include "ui/lists/page_view.h"
#include "ui/screen_fixture.h"
#include "ui/widgets/drop_down.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{
namespace
{

class ChoiceTest : public ScreenTest
{
protected:
    std::vector<int> heard;
    std::function<void(int)> hear = [this](int index) { heard.push_back(index); };
    std::vector<int> took() { return std::exchange(heard, {}); }
};

TEST_F(ChoiceTest, TabsTellOfTapsAndOfTheFirstChoiceByCode)
{
    auto& tabs = put<QETabBar>({400, 42}, QETabBar::Options{.texts = {"a", "b", "c"}, .interval = 0, .least = 120});
    tabs.onTabClicked(*game, hear);
    auto tap = [&](float x) { game->stage.tap({x, 20}); };

    tabs.setSelectIndex(1);
    EXPECT_EQ(took(), std::vector{1});
    tabs.setSelectIndex(2);
    EXPECT_EQ(tabs.getSelectIndex(), 2);
    tap(300);
    EXPECT_EQ(took(), std::vector<int>{}) << "neither a later choice by code nor a tap on the chosen tab";
    tap(10);
    EXPECT_EQ(took(), std::vector{0});
    tabs.setTouchEnabled(false);
    tap(300);
    EXPECT_EQ(tabs.getSelectIndex(), 0);
    // After this the next choice by code counts as the first again, so index 0 is reported
    // although it was chosen already.
    tabs.reInitParams();
    tabs.setSelectIndex(0);
    EXPECT_EQ(took(), std::vector{0});
    EXPECT_EQ(tabs.getBtnByIndex(3), nullptr);
}

TEST_F(ChoiceTest, TabsThatDontFitScrollToTheChosenOne)
{
    auto& tabs = put<QETabBar>({200, 42}, QETabBar::Options{.texts = {"a", "b", "c"}, .interval = 0, .least = 120});
    // Three tabs of 120 make 360, so the strip has to scroll by 160 before the right edge of the
    // last one meets 200.
    tabs.setSelectIndex(2);
    pass(0.3);
    EXPECT_NEAR(tabs.getBtnByIndex(2)->worldBounds().right(), 200, 0.1);

    // A window that finds the tapped one locked stays with the one before.
    tabs.setSelectIndex(0);
    pass(0.3);
    // At the start of the strip x = 190 falls on the second tab, 120 to 240. The listener chooses
    // again inside the report of that tap, and this later choice has to win.
    tabs.onTabClicked(*game, [&](int) { tabs.setSelectIndex(0); });
    game->stage.tap({190, 20});
    pass(0.3);
    EXPECT_EQ(tabs.getSelectIndex(), 0);
    EXPECT_NEAR(tabs.getBtnByIndex(0)->worldBounds().x, 0, 0.1);
}

TEST_F(ChoiceTest, ALongTabMakesTheOthersShorterBeforeAnyLeavesTheStrip)
{
    auto& tabs = put<QETabBar>(
        {500, 42}, QETabBar::Options{.texts = {"a", "Verteidigungsaufstellung", "b"}, .interval = 0, .least = 70});
    EXPECT_NEAR(tabs.getBtnByIndex(2)->worldBounds().right(), 500, 0.1);
    EXPECT_LT(tabs.getBtnByIndex(0)->size().width, tabs.getBtnByIndex(1)->size().width);
    tabs.setTabs({"a", "b", "c"});
    EXPECT_EQ(tabs.getBtnByIndex(2)->size().width, 70);
}

TEST_F(ChoiceTest, ADropDownListTellsOfANewChoice)
{
    auto& choice = put<QEDropDownList>({200, 40}, QEDropDownList::Options{.texts = {"a", "b", "c"}});
    choice.pos(100, 300);
    choice.onSelect(*game, hear);
    auto pick = [&](int index) {
        game->stage.tap({150, 320});
        // The entries hang below the box, 40 apart: entry 1 is tapped at 280 - 40 = 240.
        game->stage.tap({150, 280.0f - 40 * static_cast<float>(index)});
        pass(0.1);
    };
    pick(1);
    EXPECT_EQ(took(), std::vector{1});
    // Silent, like the two calls after it: this entry is chosen already, a choice by code isn't
    // reported, and then entry 2 is the chosen one.
    pick(1);
    choice.setCurSelectIndex(2);
    pick(2);
    EXPECT_EQ(took(), std::vector<int>{});
    choice.showDropDownList(true);
    EXPECT_TRUE(game->stage.key("back"));
    pass(0.1);
    game->stage.tap({150, 280});
    EXPECT_EQ(took(), std::vector<int>{}) << "the list is closed";
}

TEST_F(ChoiceTest, TheBestHeroIsPickedFirst)
{
    BindableArray<Hero> heroes;
    auto add = [&](const char* id, int battle, int level, int power) {
        Hero hero;
        hero.id = id;
        hero.battle_on = battle;
        hero.lv = level;
        hero.sword = power;
        heroes.set(id, hero);
    };
    // battle_on outweighs the rest, so H3 leads in spite of its low level and sword. H2 and H1
    // differ in sword alone, 20 against 10.
    add("H1", 0, 9, 10);
    add("H2", 0, 9, 20);
    add("H3", 1, 1, 1);
    auto& strip = put<QECommonHeroScrollView>({100, 460}, QECommonHeroScrollView::Options{.add = true});
    std::string picked;
    strip.onPick(*game, [&](const std::string& hero) { picked += hero + " "; });
    strip.onAdd(*game, [&] { picked += "more "; });
    strip.show(heroes, "somebody who left");
    // Row 3, at 91, is the one past the heroes. The second tap on row 1 adds nothing, since that
    // hero is picked already.
    for (float row : {0, 1, 1, 2, 3})
        game->stage.tap({50, 420 - 47 - row * 94});
    EXPECT_EQ(picked, "H3 H2 H1 more ");
}

TEST_F(ChoiceTest, PagesAndTheirDotsStayInStep)
{
    auto& pages = put<QEPageView>({300, 100}, QEScrollList::Options{.direction = ScrollDirection::horizontal,
                                                                    .row = {{"size", {"full", "full"}}}});
    auto& dots = game->stage.root().add<QEPageBar>(QEPageBar::Options{});
    dots.follow(pages);
    pages.show(std::vector<int>(3), [](ListRow&, int) {});
    pages.onPageChange(*game, hear);
    game->stage.touchBegan(1, {10, 50});
    game->stage.touchMoved(1, {310, 50});
    game->stage.touchEnded(1, {310, 50});
    pass(0.5);
    EXPECT_EQ(took(), std::vector<int>{}) << "a whole page before the first is none";
    EXPECT_EQ(dots.children().size(), 3u) << "the entries came later";

    pages.setCurPage(2);
    // Page 2 has to stay in view at either width, at 400 and then at 1200, without being reported
    // a second time.
    for (const float width : {200, 600}) {
        pages.size(width, 100);
        EXPECT_EQ(pages.scrolled().x, 2 * width);
    }
    EXPECT_EQ(took(), std::vector{2});
}

TEST_F(ChoiceTest, PagesTurnOneAtATime)
{
    auto& pages = put<QEPageView>({300, 100}, QEScrollList::Options{.direction = ScrollDirection::horizontal,
                                                                    .row = {{"size", {"full", "full"}}}});
    pages.show(std::vector<int>(3), [](ListRow&, int) {});
    pages.onPageChange(*game, hear);
    // Moves the finger one step a frame, so that frames sets its speed: 66 in 40 frames is about
    // 100 a second, 24 in 3 frames is 480.
    auto swipe = [&](float way, int frames) {
        game->stage.touchBegan(1, {150, 50});
        for (int i = 1; i <= frames; ++i) {
            game->stage.touchMoved(1, {150 + way * static_cast<float>(i) / static_cast<float>(frames), 50});
            pass(1.0 / 60, 1.0 / 60);
        }
        game->stage.touchEnded(1, {150 + way, 50});
        pass(0.5);
        return pages.scrolled().x;
    };
    EXPECT_EQ(pages.getMaxPage(), 3);
    EXPECT_NEAR(swipe(120, 40), 0, 0.1) << "there is none before the first";
    EXPECT_NEAR(swipe(-59, 40), 0, 0.1);
    // A slow swipe turns the page somewhere between 59 and 66 of its 300. For a quick one 24 is
    // enough.
    EXPECT_NEAR(swipe(-66, 40), 300, 0.1);
    EXPECT_NEAR(swipe(-24, 3), 600, 0.1);
    EXPECT_NEAR(swipe(-100, 3), 600, 0.1);
    EXPECT_EQ(took(), (std::vector{1, 2}));
    // There is no page 3, so this reports nothing. The second turn comes 0.1 seconds after the
    // first and counts from page 1, wherever the scrolling has got to.
    pages.setCurPage(3);
    pages.turnPage(-1);
    pass(0.1);
    pages.turnPage(-1);
    pass(0.5);
    EXPECT_NEAR(pages.scrolled().x, 0, 0.1);
    EXPECT_EQ(took(), (std::vector{1, 0}));

    pages.turnPage(1);
    pass(0.1);
    game->stage.tap({150, 50});
    pass(0.5);
    EXPECT_NEAR(pages.scrolled().x, 300, 0.1) << "no finger leaves it between two pages";
    EXPECT_EQ(took(), std::vector{1});

    pages.setCurPage(2);
    pages.show(std::vector<int>(5), [](ListRow&, int) {});
    EXPECT_EQ(pages.getCurPage(), 0);
    EXPECT_EQ(took(), (std::vector{2, 0}));

    BindableArray<int, int> few({{0, 0}, {1, 0}});
    pages.show(few, [](ListRow&, int) {});
    pages.setCurPage(1);
    // The list follows the array without another show(): with one entry left, page 1 is gone and
    // the choice falls back to 0.
    few.remove(1);
    pass(0.1);
    EXPECT_EQ(took(), (std::vector{1, 0})) << "the last page has gone";
}

}
}
