/*
 * Checks scrolling views, lists of rows and paged lists through the touches of one finger and the
 * passing of game time. ScrollTest feeds the touches; ListTest adds a list whose rows carry the
 * names of their entries, and reads back as one line of text what is in sight. Widgets made by
 * put() stand at the stage's lower left corner, so stage and view coordinates agree. scrolled() is
 * 0 at the top or left, and a finger that moves up scrolls a vertical view towards its end.
 */
#include "game/game_fixture.h"
#include "ui/lists/page_view.h"

namespace vq
{
namespace
{

// A stage with one finger on it.
class ScrollTest : public GameTest
{
protected:
    ScrollTest() { start(); }

    // Drags from a point by some steps, each in a frame of its own.
    void drag(Vec2 from, const std::vector<Vec2>& steps, bool letGo = true)
    {
        game->stage.touchBegan(1, from);
        // Kept as a member, so that a test which doesn't let go can end the touch where the finger
        // is.
        finger = from;
        for (Vec2 step : steps) {
            game->stage.touchMoved(1, finger += step);
            // One frame for each step, so a step of 5 units means a speed of 300 units a second.
            pass(1.0 / 60, 1.0 / 60);
        }
        if (letGo)
            game->stage.touchEnded(1, finger);
    }
    template <class T, class... Args>
    T& put(Size size, const Args&... options)
    {
        T& widget = game->stage.root().add<T>(options...);
        widget.anchor(0, 0).size(size);
        return widget;
    }

    Vec2 finger;
};

TEST_F(ScrollTest, GlidesTheFartherTheFasterItWasFlicked)
{
    struct Case {
        float step; // of the finger in each frame
        double rest;
        float glide;
        double seconds;
    };
    // At 4.9 units a frame, 294 a second, nothing glides; at 5.1, or 306, it does. A rest of 0.15
    // seconds before letting go also takes the swing away.
    const Case cases[] = {{4.9f, 0, 0, 0}, {5.1f, 0, 61, 0.31}, {20, 0, 551, 0.7}, {20, 0.15, 0, 0}};
    for (const auto& [step, rest, glide, seconds] : cases) {
        UIScrollView& view = put<UIScrollView>({100, 200}, UIScrollView::Options{.length = 5000});
        drag({50, 50}, std::vector<Vec2>(12, {0, step}), false);
        pass(rest);
        game->stage.touchEnded(1, finger);
        const float from = view.scrolled().y;
        pass(seconds * 0.8);
        EXPECT_LE(view.scrolled().y, from + glide * 0.98f);
        pass(seconds * 0.2 + 0.05);
        EXPECT_NEAR(view.scrolled().y, from + glide, 3) << step;
        view.removeNow();
    }
}

TEST_F(ScrollTest, AFingerThatStopsItPressesNothing)
{
    UIScrollView& view = put<UIScrollView>({100, 200}, UIScrollView::Options{.length = 5000});
    int clicks = 0;
    view.content().add<Node>().anchor(0, 0).size(100, 5000).onClick([&](const Touch&) { ++clicks; });
    drag({50, 50}, std::vector<Vec2>(5, {0, 20}));
    pass(0.2);
    const float place = view.scrolled().y;
    game->stage.tap({50, 50});
    pass(0.5);
    EXPECT_EQ(view.scrolled().y, place);
    EXPECT_EQ(clicks, 0);
    game->stage.tap({50, 50});
    EXPECT_EQ(clicks, 1);
}

TEST_F(ScrollTest, GivesWayPastItsEdgesAndSpringsBack)
{
    UIScrollView& view = put<UIScrollView>({100, 200}, UIScrollView::Options{.length = 300});
    std::vector<float> pulls;
    view.onPulled(*game, [&](Vec2 past) { pulls.push_back(past.y); });
    // Past the edge the view follows by half: 44 down from the top gives -22.
    drag({50, 150}, {{0, -40}, {0, -4}});
    EXPECT_EQ(view.scrolled().y, -22);
    pass(0.9);
    EXPECT_NEAR(view.scrolled().y, 0, 0.01);
    // 124 up is 24 past the end at 300 - 200, and half of that is 12. The steps back and forth
    // cancel out, so the halving must not add up.
    drag({50, 50}, {{0, 120}, {0, 4}, {0, -20}, {0, 20}});
    EXPECT_EQ(view.scrolled().y, 112);
    pass(0.9);
    EXPECT_NEAR(view.scrolled().y, 100, 0.01);
    EXPECT_FALSE(view.isSideBottom());
    // What is told is the finger's whole way past the edge, not the view's halved one, and once
    // for each of the two drags.
    EXPECT_EQ(pulls, (std::vector<float>{-44, 24}));
}

// A button inside a list that is inside another: who gets which touch.
TEST_F(ScrollTest, TakesTheTouchFromWhatItDrags)
{
    UIScrollView& outer = put<UIScrollView>({300, 300}, UIScrollView::Options{.length = 900});
    UIScrollView& inner = outer.content().add<UIScrollView>(
        UIScrollView::Options{.direction = ScrollDirection::horizontal, .length = 900});
    // The outer view shows its content from 600 to 900 at first, so 800 puts the inner one at 200
    // to 300 on the stage and the button's pos at (50, 250).
    inner.anchor(0, 0).size(300, 100).pos(0, 800);
    int taps = 0, cancelled = 0;
    Node& button = inner.content().add<Node>();
    button.size(50, 50).pos(50, 50);
    button.onTouch([&](Touch& touch) {
        taps += touch.ended();
        cancelled += touch.cancelled();
        return true;
    });
    const Vec2 at{50, 250};

    // Five units in all are too few for a drag, so the button keeps the touch to its end.
    drag(at, {{3, 4}});
    EXPECT_EQ(taps, 1);
    EXPECT_EQ(outer.scrolled(), Vec2());

    // Mostly sideways, so the inner view takes the touch and the button hears of a cancel; the 8
    // units upwards move nothing.
    drag(at, {{-15, 4}, {-15, 4}});
    EXPECT_EQ(inner.scrolled(), Vec2(30, 0));
    EXPECT_EQ(outer.scrolled(), Vec2());
    EXPECT_EQ(cancelled, 1);
    pass(1);
    inner.scrollTo({});

    drag(at, {{4, 15}, {4, 15}});
    EXPECT_EQ(outer.scrolled(), Vec2(0, 30));
    EXPECT_EQ(taps, 1);
    EXPECT_EQ(cancelled, 2);
}

TEST_F(ScrollTest, ACancelledTouchFreesTheView)
{
    UIScrollView& view = put<UIScrollView>({100, 200}, UIScrollView::Options{.length = 2000});
    drag({50, 50}, {{0, 30}}, false);
    game->stage.touchCancelled(1);
    // The first 30 units remain after the cancel, and the same finger id starts anew: 30 + 30 + 1
    // = 61.
    drag({50, 50}, {{0, 30}, {0, 1}});
    EXPECT_EQ(view.scrolled().y, 61);
}

TEST_F(ScrollTest, SaysWhenItIsPulledForAnotherPage)
{
    struct Case {
        float pull;
        std::vector<QEScrollList::Page> pages;
    };
    // More than 100 units past an edge ask for a page. Ten rows of 30 in a view of 200 leave 100
    // to scroll, so at the lower end it takes 100 more.
    const Case cases[] = {
        {-100, {}}, {-101, {QEScrollList::Page::PAGE_TOP}}, {200, {}}, {201, {QEScrollList::Page::PAGE_BOTTOM}}};
    for (const auto& [pull, expected] : cases) {
        QEScrollList& list = put<QEScrollList>({100, 200}, QEScrollList::Options{.row = {{"size", {100, 30}}}});
        list.show(std::vector<int>(10), [](ListRow&, int) {});
        std::vector<QEScrollList::Page> pages;
        list.onPage(*game, [&](QEScrollList::Page page) { pages.push_back(page); });
        drag({50, 100}, {{0, pull}});
        EXPECT_EQ(pages, expected) << pull;
        list.removeNow();
    }
}

TEST_F(ScrollTest, PagesComeByThemselvesUntilWhatItShowsOfThemFillsIt)
{
    // Four rows of 50 fill the view. Five shown of the first page are enough, one of each takes
    // four pages, and where none is shown the asking stops after ten.
    const std::pair<int, int> cases[] = {{5, 1}, {1, 4}, {0, 10}}; // shown of each page, and pages
    for (const auto& [shown, expected] : cases) {
        BindableArray<int, int> entries;
        int pages = 0;
        QEScrollList& list = put<QEScrollList>({100, 200}, QEScrollList::Options{.row = {{"size", {100, 50}}}});
        list.onPage(*game, [&](QEScrollList::Page page) {
            EXPECT_EQ(page, QEScrollList::Page::PAGE_BOTTOM);
            // Keys go on from page to page, but the values start again at 0, so the filter below
            // lets the same number through from each page.
            for (int entry = 0; entry < 5; ++entry)
                entries.set(5 * pages + entry, entry);
            ++pages;
        });
        list.show(
            entries, [](ListRow&, int) {}, {}, [&](int entry) { return entry < shown; });
        pass(2);
        EXPECT_EQ(pages, expected);
        list.removeNow();
    }
}

TEST_F(ScrollTest, FollowsTheWheelWhereNothingCoversIt)
{
    UIScrollView& view = put<UIScrollView>({100, 200}, UIScrollView::Options{.length = 300});
    game->stage.wheel({50, 50}, -1);
    EXPECT_EQ(view.scrolled().y, 60);
    game->stage.wheel({150, 50}, -1);
    EXPECT_EQ(view.scrolled().y, 60) << "beside it";
    game->stage.wheel({50, 50}, -1);
    EXPECT_EQ(view.scrolled().y, 100) << "its end";
    put<Node>({100, 200}).stopTouches();
    game->stage.wheel({50, 50}, 1);
    EXPECT_EQ(view.scrolled().y, 100);
}

TEST_F(ScrollTest, ALastPageThatIsNotFullStaysWhenItIsPulledOn)
{
    auto& pages = put<QEPageView>({100, 300}, QEScrollList::Options{.row = {{"size", {100, 100}}}});
    pages.show(std::vector<int>(4), [](ListRow&, int) {});
    pages.setCurPage(1);
    // Three rows fill a page, so the second holds just one. Pulling on by 32 springs back to it,
    // while 72 the other way turns the page.
    drag({50, 50}, {{0, 30}, {0, 2}});
    pass(1);
    EXPECT_EQ(pages.getCurPage(), 1);
    drag({50, 250}, {{0, -70}, {0, -2}});
    pass(1);
    EXPECT_EQ(pages.getCurPage(), 0);
}

// ---- Lists

struct Good {
    std::string name;
    float height = 50;
};

class ListTest : public ScrollTest
{
protected:
    // Rows that remember the name that they were filled with.
    void open(const BindableArray<Good>& goods, Size size = {100, 200})
    {
        list = &put<QEScrollList>(size, QEScrollList::Options{.row = {{"size", {100, 50}}}});
        list->show(goods, [this](ListRow& row, const Good& good) {
            ++fillings;
            row.size(row.size().width, good.height).name(good.name);
        });
    }
    // What the player sees from the top down: the names, with how far each begins below the view's upper edge.
    std::string seen()
    {
        std::map<float, std::string> rows;
        for (const auto& row : list->content().children()) {
            const float top = list->size().height - row->worldBounds().top();
            // The map sorts the rows by place, whatever the order of the nodes. Adding instead of
            // assigning keeps both in the text if two stand at the same height.
            rows[top] += fmt::format("{}@{:.0f} ", row->name(), top);
        }
        std::string text;
        for (const auto& [top, row] : rows)
            text += row;
        return text;
    }

    QEScrollList* list = nullptr;
    int fillings = 0;
};

TEST_F(ListTest, FollowsItsEntries)
{
    BindableArray<Good> goods({{"a", {"apple"}}, {"b", {"bread"}}});
    open(goods);
    EXPECT_EQ(seen(), "apple@0 bread@50 ");

    goods.set("c", {"cheese"});
    goods.set("a", {"ale"});
    goods.remove("b");
    pass(0.4);
    EXPECT_EQ(seen(), "ale@0 cheese@50 ");
    // Two at the start, then one for cheese and one for ale; a removal fills nothing.
    EXPECT_EQ(fillings, 4) << "only rows whose entries were written";

    list->show(
        goods, [](ListRow& row, const Good& good) { row.name(good.name); },
        [](const Good& a, const Good& b) { return a.name > b.name; },
        [](const Good& good) { return good.name != "ale"; });
    goods.set("d", {"dates"});
    pass(0.4);
    EXPECT_EQ(seen(), "dates@0 cheese@50 ");
}

TEST_F(ListTest, NewRowsComeIntoSightWhileMoreArrive)
{
    BindableArray<Good> goods;
    open(goods);
    for (const char* key : {"a", "b", "c"}) {
        goods.set(key, {key});
        pass(0.05);
    }
    pass(0.4);
    for (const auto& row : list->content().children())
        EXPECT_EQ(row->opacity(), 255) << row->name();
}

TEST_F(ListTest, KeepsRowsOnlyForWhatIsInSight)
{
    BindableArray<Good, int> goods;
    for (int i = 0; i < 5000; ++i)
        goods.set(i, {std::to_string(i)});
    list = &put<QEScrollList>({100, 200}, QEScrollList::Options{.row = {{"size", {100, 50}}}});
    list->show(goods, [this](ListRow& row, const Good& good) {
        ++fillings;
        row.name(good.name);
    });
    EXPECT_EQ(fillings, 4);
    list->scrollToItem("2500", QEScrollList::At::first);
    EXPECT_EQ(seen(), "2500@0 2501@50 2502@100 2503@150 ");
    list->toBottom();
    EXPECT_EQ(seen(), "4996@0 4997@50 4998@100 4999@150 ");
    EXPECT_EQ(list->getItem("4999")->name(), "4999");
    EXPECT_EQ(list->getItem("0"), nullptr);
}

TEST_F(ListTest, WhatThePlayerLooksAtStaysWhereItIs)
{
    BindableArray<Good> goods;
    for (char c = 'a'; c <= 'z'; ++c)
        goods.set(std::string(1, c), {std::string(1, c)});
    open(goods);
    // 510 hides ten rows of 50 and 10 units of the next, so k begins at -10.
    list->scrollTo({0, 510});
    EXPECT_EQ(seen(), "k@-10 l@40 m@90 n@140 o@190 ");
    // These four changes lie above the view and add 50 - 50 + 30 + 50 = 80 units; the scroll
    // offset has to take them up so that nothing in sight moves.
    goods.set("aa", {"new"});
    goods.remove("c");
    goods.set("b", {"b", 80});
    goods.set("cc", {"more"});
    pass(0.4);
    EXPECT_EQ(seen(), "k@-10 l@40 m@90 n@140 o@190 ");

    // Rows above that turn out to be higher than thought push upwards.
    goods.set("j", {"j", 90});
    pass(0.4);
    // j is 90 high by now and its foot stays at k's top: 10 - 90 = -80.
    list->scrollBy({0, -20});
    EXPECT_EQ(seen(), "j@-80 k@10 l@60 m@110 n@160 ");

    list->scrollTo({});
    goods.set("0", {"first"});
    pass(0.4);
    EXPECT_EQ(seen().substr(0, 8), "first@0 ") << "at the top one sees what is new there";
}

TEST_F(ListTest, RowsOfAnyHeightReachTheEnd)
{
    BindableArray<Good> goods;
    // Letters with an odd character code are 50 high, the others 90. Counted from the end, z
    // begins at 200 - 90 = 110, y at 60 and x at -30.
    for (char c = 'a'; c <= 'z'; ++c)
        goods.set(std::string(1, c), {std::string(1, c), c % 2 ? 50.0f : 90.0f});
    open(goods);
    list->toBottom();
    EXPECT_EQ(seen(), "x@-30 y@60 z@110 ");
}

TEST_F(ListTest, StandsSideBySideWhereThereIsRoom)
{
    // Three rows and two gaps take 3 * 80 + 2 * 10 = 260 of 300, and the 40 left are shared by
    // both sides. The next line begins 60 + 5 lower, at 135.
    QEScrollList& grid =
        put<QEScrollList>({300, 200}, QEScrollList::Options{.row = {{"size", {80, 60}}}, .gap = {10, 5}});
    grid.show(std::vector<int>(4), [](ListRow&, int) {});
    std::vector<Vec2> corners;
    for (const auto& row : grid.content().children())
        corners.emplace_back(row->worldBounds().x, row->worldBounds().top());
    EXPECT_EQ(corners, (std::vector<Vec2>{{20, 200}, {110, 200}, {200, 200}, {20, 135}}));
}

TEST_F(ListTest, RowsForgetWhatTheyStoodFor)
{
    Observable<int> gold = 1;
    std::string heard;
    std::vector<std::string> names;
    for (int i = 0; i < 50; ++i)
        names.push_back(std::to_string(i));
    // As high as the view, so at 700 just row 7 is in sight.
    list = &put<QEScrollList>({100, 100}, QEScrollList::Options{.row = {{"size", {100, 100}}}});
    list->show(names, [&](ListRow& row, const std::string& name) {
        // Bound to the row and made anew at each filling. A row that kept the binding of an
        // earlier entry would add that name to heard.
        gold.bindWrites(row, [&heard, name](int) { heard += name + " "; });
        row.onClicked([&heard, name] { heard += "tap " + name + " "; });
    });
    list->scrollTo({0, 700});
    gold = 2;
    game->stage.tap({50, 50});
    EXPECT_EQ(heard, "7 tap 7 ");
}

TEST_F(ListTest, TellsSingleFromDoubleTaps)
{
    std::string heard;
    put<QEScrollList>({100, 100}, QEScrollList::Options{.row = {{"size", {100, 100}}}})
        .show(std::vector{1},
              [&](ListRow& row, int) { row.onClicked([&] { heard += "once "; }, [&] { heard += "twice "; }); });
    game->stage.tap({50, 50});
    pass(0.3);
    game->stage.tap({50, 50});
    pass(0.1);
    game->stage.tap({50, 50});
    pass(0.3);
    EXPECT_EQ(heard, "once twice ");
}

TEST_F(ListTest, ARowThatGoesElsewhereTakesNobodyAlong)
{
    BindableArray<Good> goods;
    for (char c = 'a'; c <= 'z'; ++c)
        goods.set(std::string(1, c), {std::string(1, c)});
    open(goods);
    list->show(
        goods, [](ListRow& row, const Good& good) { row.name(good.name); },
        [](const Good& a, const Good& b) { return a.name < b.name; });
    list->scrollTo({0, 510});
    // m now sorts first. n and o stay where they are, while j, k and l slide down by 50 to close
    // the gap.
    goods.set("m", {"0"});
    pass(0.05);
    EXPECT_NE(seen(), "j@-10 k@40 l@90 n@140 o@190 ") << "the gap closes softly";
    pass(0.4);
    EXPECT_EQ(seen(), "j@-10 k@40 l@90 n@140 o@190 ");
}

TEST_F(ListTest, OutlivesItsEntries)
{
    auto goods = std::make_unique<BindableArray<Good>>();
    for (int i = 0; i < 50; ++i)
        goods->set(std::to_string(i), {"good"});
    open(*goods);
    goods.reset();
    list->scrollTo({0, 300});
    list->refresh();
    pass(0.4);
    EXPECT_EQ(list->getCounts(), 50u);
}

// Whatever comes, goes and moves, in the end the rows lie in order and without a gap.
TEST_F(ListTest, FindsBackToOrderFromAnything)
{
    for (unsigned seed = 1; seed <= 200 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        // The standard fixes this generator's numbers, so the seed named in a failure gives the
        // same choices again.
        std::minstd_rand chance(seed);
        const auto any = [&](int below) { return static_cast<int>(chance() % static_cast<unsigned>(below)); };
        BindableArray<Good, int> goods;
        const auto change = [&] {
            if (const int key = any(40); any(3) > 0)
                goods.set(key, {std::to_string(key), static_cast<float>(20 + any(130))});
            else
                goods.remove(key);
        };
        list = &put<QEScrollList>({100, 200}, QEScrollList::Options{.row = {{"size", {100, 50}}}});
        list->show(goods, [](ListRow& row, const Good& good) { row.size(100, good.height).name(good.name); });
        // "change" stands twice to be drawn more often. The touches are drawn without regard to
        // each other, so one may end that never began.
        const std::function<void()> doings[] = {
            change,
            change,
            [&] { list->refresh(); },
            [&] {
                list->scrollTo({0, static_cast<float>(any(2000))});
            },
            [&] {
                list->scrollBy({0, static_cast<float>(any(600) - 300)}, 0.2);
            },
            [&] { list->scrollToItem(std::to_string(any(40))); },
            [&] {
                game->stage.touchBegan(1, {50, 100});
            },
            [&] {
                game->stage.touchMoved(1, {50, static_cast<float>(any(200))});
            },
            [&] {
                game->stage.touchEnded(1, {50, static_cast<float>(any(200))});
            },
        };
        for (int i = 0; i < 60; ++i) {
            doings[any(std::size(doings))]();
            pass(any(3) * 0.03, 0.015);
        }
        // A finger still down could hold the list, so it is lifted before the rows get time to
        // settle.
        game->stage.touchCancelled(1);
        pass(4);

        const auto& rows = list->content().children();
        const auto topOf = [](const auto& row) { return 200 - row->worldBounds().top(); };
        // Starts at the topmost row that exists and not at 0, as the list may have come to rest
        // anywhere.
        float top = rows.empty() ? 0 : std::ranges::min(rows | std::views::transform(topOf));
        EXPECT_LE(top, 0.5f);
        std::string inSight;
        // Skips entries up to the first one in sight, then lays the rest below it by their own
        // heights down to the lower edge. The "@" keeps 1 from matching 12.
        for (const auto& [key, good] : goods)
            if ((!inSight.empty() || seen().starts_with(good.name + "@")) && top < 199.5f) {
                inSight += fmt::format("{}@{:.0f} ", good.name, top);
                top += good.height;
            }
        EXPECT_EQ(seen(), inSight);
        list->removeNow();
    }
}

TEST_F(ListTest, PagesStayWholeWhenEntriesComeAndGo)
{
    BindableArray<Good, int> goods;
    for (int i = 10; i < 17; ++i)
        goods.set(i, {std::to_string(i)});
    auto& pages = put<QEPageView>(
        {200, 100}, QEScrollList::Options{.direction = ScrollDirection::horizontal, .row = {{"size", {100, 100}}}});
    pages.show(goods, [](ListRow&, const Good&) {});
    const auto stand = [&] {
        pass(1);
        return fmt::format("{} of {} at {:.0f}", pages.getCurPage() + 1, pages.getMaxPage(), pages.scrolled().x);
    };
    // Seven entries make four pages of two. The last stands at 700 - 200 = 500 and not at 600,
    // since it ends with the content.
    pages.setCurPage(3);
    EXPECT_EQ(stand(), "4 of 4 at 500") << "the last one isn't full";
    goods.set(17, {"17"});
    EXPECT_EQ(stand(), "4 of 4 at 600");
    goods.remove(17);
    goods.remove(16);
    EXPECT_EQ(stand(), "3 of 3 at 400");
    pages.setCurPage(1);
    // The new entry comes first and pushes the rest on by 100; the view stays at a page's start,
    // 200, instead of following them to 300.
    goods.set(1, {"1"});
    EXPECT_EQ(stand(), "2 of 4 at 200") << "it doesn't stand between two";

    game->stage.touchBegan(1, {100, 50});
    game->stage.touchMoved(1, {40, 50});
    // Emptied while the finger drags; the current page then falls back to the first, though there
    // are none.
    goods.updateTo({});
    pass(0.1);
    game->stage.touchEnded(1, {40, 50});
    EXPECT_EQ(stand(), "1 of 0 at 0");
}

}
}
