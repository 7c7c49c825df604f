/*
 * Shows lists, pages, tabs, dragging, progress bars and masks, filled with enough to scroll and
 * with texts in several scripts. The views set up their parts in build, except MaskView, which
 * gets a function in its args and lets it add the content. listRooms registers each view before
 * the stops that open it. Some stops go on from there and scroll, choose or touch the stage, to
 * show a state that a player would have to bring about.
 */
#include "showcase.h"

#include "ui/lists/hero_strip.h"
#include "ui/lists/page_view.h"
#include "ui/view.h"
#include "ui/widgets/drag.h"
#include "ui/widgets/drop_down.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/tab_bar.h"
#include "ui/windows/mask.h"

namespace vq
{

namespace
{

struct Letter {
    std::string title, from;
};

class ListsView final : public View
{
public:
    explicit ListsView(Game& its) : View(its, "showcase_lists") {}

    void build() override
    {
        const Letter some[] = {
            {"Harvest feast", "The royal kitchen"},
            {"Belohnung der Verteidigungsaufstellung", "Burgverwaltung"},
            {"ของขวัญจากกิลด์", "เจ้าชายแห่งสายลม"},
            {"A gift from afar", "ملكة الصحراء"},
        };
        // Two hundred rows out of four letters, far more than fit at once. The key is the number
        // i, so key 5 has the title of some[1].
        for (int i = 0; i < 200; ++i)
            letters_.set(i, some[i % 4]);
        // Fills a row, and runs again when the row is refreshed or stands for another letter. So
        // the picture and the button are set in both cases, chosen or not, or a row would keep the
        // look of the letter before.
        list("letters").show(letters_, [this](ListRow& row, const Letter& letter) {
            const bool chosen = row.key() == chosen_;
            row.picture("back").picture(chosen ? "row_selected" : "row");
            row.label("title").plain(letter.title).shrink(row.size().width - 190);
            row.label("from").plain(letter.from);
            // The row's key is text, while letters_ is keyed by int. The number is worked out now
            // and captured by value, as the row may stand for another letter later.
            row.button("take").setIsEnabled(!chosen).onClicked(
                [this, key = std::stoi(row.key())] { letters_.remove(key); });
            // letters_ is bindable, so taking a letter above needs no refresh. chosen_ is a plain
            // string, and without the refresh the old row would keep its mark.
            row.onClicked([this, key = row.key()] {
                chosen_ = key;
                list("letters").refresh();
            });
        });

        const std::vector<std::string> goods = {"PW1",  "PW2",  "EXPL",    "BS1",     "SR1",   "FS1",   "FS2",
                                                "MT3",  "MT4",  "PARCEL1", "PARCEL2", "EXPH1", "EXPH2", "EXPH3",
                                                "RES1", "RES4", "FAIRY10", "FAIRY12", "UK"};
        list("goods").show(goods, [](ListRow& row, const std::string& id) {
            row.picture("icon").picture(id + "_80_80");
            // Just a number that differs from row to row: key 0 shows 7, key 18 shows 133.
            row.label("count").plain(std::to_string(7 * (std::stoi(row.key()) + 1)));
        });

        auto& heroes = part<QEPageView>("heroes");
        heroes.show(std::vector<std::string>{"H1", "H2", "H3", "H5"}, [](ListRow& row, const std::string& id) {
            row.picture("head").picture("avatar_" + id);
            row.label("name").plain("Hero " + id);
        });
        part<QEPageBar>("dots").follow(heroes);
        // heroes refers to a part of this view and not to a local object, so the captures stay
        // good after build has returned.
        button("before").onClicked([&heroes] { heroes.turnPage(-1); });
        button("next").onClicked([&heroes] { heroes.turnPage(1); });

        // Fewer icons than tabs: the second has one, the others do without.
        part<QETabBar>("kinds").setTabs({"All", "Verteidigung", "ของขวัญ", "Letters", "Gifts"}, {"", "icon_shield"});
        part<QETabBar>("kinds").setSelectIndex(0);
        part<QEDropDownList>("order").setTexts(
            {"Newest first", "Älteste zuerst", "Verteidigungsaufstellung", "ของขวัญจากกิลด์", "ملكة الصحراء"});
    }

private:
    BindableArray<Letter, int> letters_;
    // The key of the marked row, as text because row.key() is. Key 1 is marked from the start.
    std::string chosen_ = "1";
};

// Heroes that are dragged from a list onto the field.
class DragView final : public View
{
public:
    explicit DragView(Game& its) : View(its, "showcase_drag") {}

    void build() override
    {
        for (const char* id : {"H1", "H2", "H3", "H5", "H6", "H7"}) {
            Hero hero;
            hero.id = id;
            // The size before the hero is added counts up from 0, so the levels are 1, 8, 15, 22,
            // 29 and 36. The stars go from 1 to 5 and start again at 1 for the sixth.
            hero.lv = static_cast<int>(heroes_.size()) * 7 + 1;
            hero.star = static_cast<int>(heroes_.size()) % 5 + 1;
            // id is a const char*. The string_view makes this compare the letters and not two
            // addresses.
            hero.battle_on = id == std::string_view("H3");
            heroes_.set(id, hero);
        }
        part<QECommonHeroScrollView>("strip").show(heroes_);

        auto& sheet = add<QEDragForFormation>();
        sheet.registerStateChange([](const QEDrag::Event&) { return true; });
        for (const char* name : {"slot0", "slot1", "slot2"}) {
            Sprite& slot = picture(name);
            // lit is called later, with the slot captured by reference: that is the sprite in the
            // view, not the variable of this loop.
            sheet.addDragItem(slot, nullptr, QEDragForFormation::FMT_BOX).lit = [&slot](bool over) {
                slot.picture(over ? "panel_selected" : "inset");
            };
        }
        const std::vector<std::string> heroes = {"H1", "H2", "H3", "H5", "H6", "H7", "H8"};
        list("heroes").show(heroes, [&sheet](ListRow& row, const std::string& id) {
            Sprite& box = row.picture("box");
            QEDragItem* known = sheet.find(box); // the row may have stood for another hero
            QEDragItem& item = known ? *known : sheet.addDragItem(box, nullptr, QEDragForFormation::LIST_HERO);
            // Set each time the row is filled, for a known item too, so that what is dragged
            // matches the hero now in the box.
            item.setDragObj(std::make_unique<Sprite>("avatar_" + id));
        });
    }

private:
    BindableArray<Hero> heroes_;
};

// How far things have come, and a long text.
class ProgressView final : public View
{
public:
    explicit ProgressView(Game& its) : View(its, "showcase_progress") {}

    void build() override
    {
        part<QEProgressBar>("count").setRate(12, 50);
        part<QEProgressBar>("full").setRate(50, 50, true);
        part<QEProgressBar>("time").setTime(3725);
        auto& story = part<UIScrollView>("story");
        for (const char* text :
             {"The valley", "Long before the first stone of the castle was laid, the valley belonged to the wind.",
              "Die Verteidigungsaufstellung", "Wer seine Burg liebt, der stellt Wachen auf, ehe der Abend kommt.",
              "ตำนาน", "ผู้กล้าทุกคนเริ่มต้นจากก้าวแรกบนเส้นทางสู่ปราสาท"})
            story.content().add<QELabel>(TextOptions{.text = text, .size = "qe_18", .color = "brown", .wrap = 250});
        // The labels were added without a place. stack lays them out, so it has to follow the last
        // of them.
        story.stack(10);
        part<QETabBar>("side").setSelectIndex(0);
    }
};

// One mask after the other.
class MaskView final : public BaseView
{
public:
    using BaseView::BaseView;
    using Make = std::function<void(MaskView&)>;

    // The view is opened again for each mask, so the content of the last one has to go first. The
    // args must hold exactly a Make.
    void show(const ViewArgs& args) override
    {
        removeAllChildren();
        args.as<Make>()(*this);
    }
};

// Opens a view and gives it back as its own class. The cast is not checked: V has to be the class
// that the path was registered with.
template <class V>
V& open(Game& game, const char* path, const ViewArgs& args = {})
{
    return static_cast<V&>(*game.scenes.getScene()->views.open(path, args));
}

void listRooms(Visit& visit)
{
    visit.features.view<ListsView>("showcase.lists");
    visit.features.view<DragView>("showcase.drag");
    visit.stop("lists", [](Game& game) { open<ListsView>(game, "showcase.lists"); });
    visit.stop("+lists-scrolled", [](Game& game) {
        auto& view = open<ListsView>(game, "showcase.lists");
        view.part<QEScrollList>("letters").scrollTo({0, 500});
        view.part<QETabBar>("kinds").setSelectIndex(4);
        view.part<QEPageView>("heroes").setCurPage(2);
    });
    visit.stop("+lists-drop-down", [](Game& game) {
        auto& order = open<ListsView>(game, "showcase.lists").part<QEDropDownList>("order");
        order.setCurSelectIndex(1);
        order.showDropDownList(true);
    });
    visit.stop("drag", [](Game& game) { open<DragView>(game, "showcase.drag"); });
    visit.stop("+drag-under-way", [](Game& game) {
        // Touches the middle of the list and pulls upwards, both moves being measured from the
        // first point. The finger, number 1, is never lifted, which leaves the drag under way.
        const auto& list = open<DragView>(game, "showcase.drag").part<QEScrollList>("heroes");
        const Vec2 hero = list.worldBounds().centre();
        game.stage.touchBegan(1, hero);
        game.stage.touchMoved(1, hero + Vec2{0, 30});
        game.stage.touchMoved(1, hero + Vec2{10, 160});
    });
    visit.features.view<ProgressView>("showcase.progress");
    visit.stop("progress", [](Game& game) { open<ProgressView>(game, "showcase.progress"); });
    visit.features.view<MaskView>("showcase.mask");
    // make is typed as MaskView::Make, so that the lambdas below become that type before they go
    // into args, where show looks for it.
    auto mask = [&visit](const char* name, MaskView::Make make) {
        visit.stop(name, [make](Game& game) { open<MaskView>(game, "showcase.mask", make); });
    };
    mask("mask", [](MaskView& view) {
        // The hole is centred on a screen 960 wide: 356 + 248 / 2 = 480.
        view.add<QEMask>(QEMask::Options{.alpha = 150, .holes = {{356, 54, 248, 72}}, .frame = true, .arrow = true});
    });
    mask("mask-hint", [](MaskView& view) {
        // With an alpha of 0 nothing is darkened. The hole lies near the upper left corner, which
        // leaves the long hint little choice of where to stand.
        view.add<QEMask>(QEMask::Options{.alpha = 0,
                                         .holes = {{20, 560, 60, 60}},
                                         .passes = QEMask::Options::Passes::all,
                                         .arrow = true,
                                         .tips = "Die Verteidigungsaufstellung deiner Burg braucht noch einen Helden"});
    });
    mask("guide-finger", [](MaskView& view) {
        view.add<QEGuideFinger>(Rect{200, 60, 120, 120}, Rect{600, 360, 120, 120});
    });
}

const Walk listsWalk = showcase("lists", listRooms);

}

}
