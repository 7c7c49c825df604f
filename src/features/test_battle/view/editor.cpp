/*
 * Lets a developer lay out a test formation and choose soldiers for its heroes. The formation
 * editor works on its own copy, `placed_`, which `show` fills from `DebugMgr` and only the "next"
 * button writes back; closing it any other way leaves the formation as it was. A tap on a hero in
 * the strip opens the soldier chooser for the same side. The chooser has no such copy: each choice
 * of kind or place goes to `DebugMgr` at once.
 */
#include "formation/rules/formation.h"
#include "hero/rules/attributes.h"
#include "scene/figure.h"
#include "test_battle/model/debug_mgr.h"
#include "test_battle/view/test_battle.h"
#include "ui/view.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/drag.h"

namespace vq
{

namespace
{

constexpr const char* soldierView = "app.battle.debug.FormationSoldierView";
constexpr std::size_t mostHeroes = 6;

// Gives an empty name for a hero that the table doesn't have; `refresh` then hides his figure.
std::string nameOf(Game& game, const std::string& hero)
{
    const HeroKind* kind = game.device.tables.get<HeroKind>().find(hero);
    return kind ? tr(kind->name) : "";
}

// Nine squares and a strip of all heroes: a drag places one, a tap on his square takes him off.
class TestFormationView final : public View
{
public:
    explicit TestFormationView(Game& its) : View(its, "test_formation") {}

    void build() override
    {
        auto& drag = add<QEDragForFormation>();
        drag.registerStateChange([this](const QEDrag::Event& event) { return hear(event); });
        for (int slot = 1; slot <= formationSlots; ++slot)
            addSquare(drag, slot);
        // Kept as a member because the drag items carry only a position in this list, which `hear`
        // looks up again.
        heroes_ = game.get<DebugMgr>().heroes();
        list("strip").show(heroes_, [&drag](ListRow& row, const std::string& hero) {
            Sprite& head = row.picture("head");
            head.picture("avatar_" + hero).size(72, 72);
            row.name(hero);
            // A row may be filled more than once, so an item that its head already has is used
            // again and only gets the new index.
            QEDragItem& item = drag.find(head)
                                   ? *drag.find(head)
                                   : drag.addDragItem(head, std::make_unique<QELabel>(), QEDragForFormation::LIST_HERO);
            item.index = std::stoi(row.key());
        });
        button("rules").onClicked([this] { game.scenes.getScene()->views.open(battleRulesView); });
        button("next").onClicked([this] {
            // Empties the stored formation and keeps a reference to it. The entries then follow by
            // ascending slot, each with the default level 1 and soldier "S1", whatever the old
            // entry had.
            TestFormation& teams = game.get<DebugMgr>().formation(side_.pvp, side_.enemy) = {};
            for (const auto& [slot, hero] : placed_)
                teams.push_back({slot, hero});
            closeView();
        });
    }

    void show(const ViewArgs& args) override
    {
        // Without `pvp` the `enemy` flag makes no difference: `formation` then gives the one
        // campaign formation.
        side_ = args.as<TestSide>();
        placed_.clear();
        for (const TestFormationEntry& team : game.get<DebugMgr>().formation(side_.pvp, side_.enemy))
            placed_[team.team_pos] = team.heroid;
        refresh();
    }

private:
    // The front column is at the right.
    void addSquare(QEDrag& drag, int slot)
    {
        constexpr float step = 180, side = 160;
        Node& square =
            part<Node>("field").add<Sprite>("panel_dark").size(side, side).name(fmt::format("square{}", slot));
        // Slots run down a column and then on to the next one to the left: slot 1 is at (180,
        // 180), slot 6 at (0, -180), slot 8 at (-180, 0).
        square.pos(step * float(1 - (slot - 1) / 3), step * float(1 - (slot - 1) % 3));
        square.onClick([this, slot](const Touch&) {
            placed_.erase(slot);
            refresh();
        });
        // `squares_` holds plain pointers to nodes that the square owns, so they are good only as
        // long as the square stands.
        Square& shown = squares_[slot] = {&square.add<Figure>(),
                                          &square.add<QELabel>(TextOptions{.size = "qe_16", .shrink = side - 16})};
        shown.figure->pos(side / 2, 38);
        shown.name->pos(side / 2, 20);
        // The index of a square is its slot, from 1, while that of a strip item is a position in
        // `heroes_`, from 0. The group tells which one is meant.
        drag.addDragItem(square, nullptr, QEDragForFormation::FMT_BOX).index = slot;
    }

    // The name rides on the carried label from the first move and is wiped at the drop. A drop
    // anywhere but on a square changes nothing. The result is true for `eDragUpBefore` alone.
    bool hear(const QEDrag::Event& event)
    {
        const std::string& hero = heroes_.at(std::size_t(event.dragItem.index));
        auto& carried = static_cast<QELabel&>(*event.dragItem.getDragObj());
        if (event.step == QEDrag::Step::eDragMoveBefore)
            carried.plain(nameOf(game, hero));
        if (event.step == QEDrag::Step::eDragOnClicked)
            game.scenes.getScene()->views.open(soldierView, side_);
        if (event.step == QEDrag::Step::eDragDownBefore) {
            carried.plain("");
            if (event.tagItem && event.tagItem->group == QEDragForFormation::FMT_BOX)
                place(hero, event.tagItem->index);
        }
        return event.step == QEDrag::Step::eDragUpBefore;
    }

    void place(const std::string& hero, int slot)
    {
        // With six heroes placed, a drop on a taken square still replaces the one there, as the
        // number stays the same; on a free square it is refused. A hero already in the order can't
        // be placed twice, so he must be tapped off before he can move.
        if ((placed_.size() >= mostHeroes && !placed_.contains(slot)) || entryOf(placed_).order.contains(hero))
            return game.prompts->showMsg("msg_code_425");
        placed_[slot] = hero;
        refresh();
    }

    void refresh()
    {
        for (auto& [slot, square] : squares_) {
            // The slot is checked before `at`, which would throw for an empty square.
            const std::string name = placed_.contains(slot) ? nameOf(game, placed_.at(slot)) : "";
            square.name->plain(name);
            square.figure->visible(!name.empty());
            if (!name.empty())
                square.figure->costume("M" + placed_.at(slot));
        }
    }

    struct Square {
        Figure* figure;
        QELabel* name;
    };
    TestSide side_;
    std::vector<std::string> heroes_;
    Placement placed_;
    std::map<int, Square> squares_;
};

// Notes a kind of soldiers and a place for each hero, and shows the kind in any of its moves.
class FormationSoldierView final : public View
{
public:
    explicit FormationSoldierView(Game& its) : View(its, "test_soldiers") {}

    void build() override
    {
        constexpr std::array places{3, 8, 13};
        constexpr std::array moves{"run", "walk", "attack", "dead", "hurt", "stand"};
        // Needs at least one hero, since `back` on an empty list is undefined. The last hero
        // starts out selected, which is why the list is scrolled to its bottom below.
        hero_ = tests().heroes().back();
        // Matches the box ticked below: index 1 is place 8. Places are noted by hero alone, for
        // both sides together, whereas kinds are kept for each side.
        tests().heroPlaces[hero_] = places[1];
        list("heroes").show(tests().heroes(), [this](ListRow& row, const std::string& hero) {
            row.picture("back").picture(hero == hero_ ? "row_selected" : "row");
            row.label("name").plain(nameOf(game, hero));
            row.onClicked([this, hero] {
                hero_ = hero;
                refresh();
            });
        });
        list("heroes").toBottom();
        button("other").onClicked([this] {
            tests().setSoldierType(enemy_, hero_, tests().anySoldier());
            refresh();
        });
        // The array is captured by copy, as the handler runs long after `build` has returned. The
        // box that loses its tick reports too, with `chosen` false, and must not overwrite the
        // note.
        part<QECheckBoxGroup>("place").setCheckedAt(1).onSelectChanged(*this, [this, places](int index, bool chosen) {
            if (chosen)
                tests().heroPlaces[hero_] = places.at(std::size_t(index));
        });
        part<QECheckBoxGroup>("move").setCheckedAt(1).onSelectChanged(*this, [this, moves](int index, bool chosen) {
            if (chosen)
                part<Figure>("preview").loop(moves.at(std::size_t(index)));
        });
    }

    void show(const ViewArgs& args) override
    {
        enemy_ = args.as<TestSide>().enemy;
        refresh();
    }

private:
    DebugMgr& tests() const { return game.get<DebugMgr>(); }

    void refresh()
    {
        std::string kind = tests().getSoldierType(enemy_, hero_);
        // A kind without a figure is shown as "S1"; the stored choice stays untouched.
        if (!Figure::exists("M" + kind))
            kind = "S1";
        label("kind").tr("arms_name_" + kind);
        part<Figure>("preview").costume("M" + kind, enemy_ ? "red" : "blue");
        // The row filler compares each hero with `hero_`, so the list is refreshed to move the
        // selected background along.
        list("heroes").refresh();
    }

    bool enemy_ = false;
    std::string hero_;
};

}

void registerTestFormation(Features& features)
{
    features.view<TestFormationView>(testFormationView);
    features.view<FormationSoldierView>(soldierView);
}

}
