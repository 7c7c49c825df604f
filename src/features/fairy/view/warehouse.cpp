/*
 * Lets the player move fairies between a hero's slots and the store's cells, feed them to one
 * another, lock them and buy more cells. Drags and taps enter through hear(), which looks up the
 * fairy behind the touched item and passes her to tap(), dropFromHero() or dropFromCell(). These
 * test what can be known locally and send a request; the drop itself changes nothing in the view's
 * data. The drawing follows from the bindings to store, store size and hero, which run showStore()
 * and showHero(). Both paths need sheet_ and the drag items registered with it.
 */
#include "fairy/model/sprite_mgr.h"
#include "fairy/view/fairy.h"
#include "hero/model/hero_mgr.h"
#include "hero/view/look.h"
#include "scene/figure.h"
#include "ui/lists/hero_strip.h"
#include "ui/view.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/drag.h"
#include "ui/windows/message_box.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// The cells scroll up and down, so a fairy is taken out sideways.
class FairySheet final : public QEDragForFormation
{
    // A pull of (5, 3) takes the fairy out, (3, 5) is left to the list, and so is an exact
    // diagonal, since the test is strict.
    bool leavesList(Vec2 way) const override { return std::abs(way.x) > std::abs(way.y); }
};

// The fairies' house: a hero with his places for eight of them, and the cells where the others live. The player drags
// them from one to the other, and onto each other to learn.
class WarehouseSpriteView final : public View
{
public:
    explicit WarehouseSpriteView(Game& its) : View(its, "fairy_warehouse") {}

    void build() override
    {
        sheet_ = &add<FairySheet>();
        sheet_->registerStateChange([this](const QEDrag::Event& event) { return hear(event); });
        for (int slot = 1; slot <= fairySlots; ++slot) {
            // Seats are numbered from 1 and cells from 0; item.group tells which of the two an
            // index means.
            sheet_->addDragItem(seatOf(slot), makeIcon(), onHero).index = slot;
            part<Node>(fmt::format("slot_{}", slot)).onClick([this, slot](const Touch&) { tellWhatOpens(slot); });
        }
        // The list holds cell numbers, not fairies, closed cells included; showCell() looks up who
        // lives there at the moment of drawing.
        std::vector<int> cells(fairyCells);
        std::iota(cells.begin(), cells.end(), 0);
        list("cells").show(std::move(cells), [this](ListRow& row, int cell) { showCell(row, cell); });
        fairies_.fairies.FairyStore.bindUpdateTo(*this, [this] { showStore(); });
        fairies_.fairies.FairyStoreMax.bind(*this, [this](int) { showStore(); });
        heroes_.heroes.had.bindUpdate(*this, [this](const std::string& id, const Hero&) {
            if (id == hero_)
                showHero();
        });

        button("summon").onClicked([this] {
            // Bound to the manager itself before closing, so nothing is read from this view after
            // closeView().
            SpriteMgr& fairies = fairies_;
            closeView();
            fairies.openSummonSpriteView();
        });
        button("rules").onClicked([this] { showRules(game, {"Spirit_rule_tips"}); });
        button("combine").onClicked([this] { askForLesson(); });
        button("lock").onClicked([this] { setLocking(!locking_); });
    }

    void show(const ViewArgs& args) override
    {
        auto& strip = part<QECommonHeroScrollView>("heroes");
        // Registered before show(), so a choice made while the strip fills can reach the view as
        // well.
        strip.onPick(*this, [this](const std::string& hero) {
            hero_ = hero;
            showHero();
        });
        strip.show(heroes_.heroes.had, args.as<std::string>());
    }

private:
    enum Place { inCell = QEDragForFormation::LIST_HERO, onHero = QEDragForFormation::FMT_BOX };

    Tables& tables() const { return game.device.tables; }

    static std::unique_ptr<Node> makeIcon()
    {
        constexpr float side = 76;
        auto icon = std::make_unique<QEIcons>(QEIcons::Options{.style = IconType::SPRITE});
        icon->size(side, side);
        return icon;
    }

    static void showLevel(QELabel& label, const Fairy* fairy)
    {
        label.visible(fairy && FairyGrade::of(fairy->id).quality > 0);
        if (fairy)
            label.tr("lord_level", fairy->lv).color(colorOf(colorOfItem(fairy->id)));
    }

    // ---- The hero

    Node& seatOf(int slot) const { return part<Node>(fmt::format("seat_{}", slot)); }
    const Hero* hero() const { return heroes_.heroes.had.find(hero_); }
    bool isOpen(int slot) const { return hero() && hero()->lv >= fairySlotOpensAt(tables(), slot); }

    std::optional<Fairy> worn(int slot) const
    {
        const Hero* his = hero();
        if (!his)
            return {};
        // Slots are keyed by their number as text. Just id, idu and lv are filled in below, so the
        // rest of the result holds defaults: exp read from it would mean nothing.
        const auto found = his->fairy_.find(std::to_string(slot));
        if (found == his->fairy_.end())
            return {};
        return Fairy{.id = found->second.id, .idu = found->second.idu, .lv = found->second.lv};
    }

    void showHero()
    {
        const Hero* his = hero();
        label("nobody").visible(!his);
        part<Node>("stage").visible(his != nullptr);
        if (!his)
            return;
        part<Figure>("figure").costume(largeModelOf(his->id));
        label("name").tr("city_at_level", tr("hero_name_" + his->id), his->lv);
        showRank(label("rank"), his->military_lv);
        // The number rolls only when the power of the hero already shown has changed; picking
        // another hero sets it at once. That is why shownHero_ is updated after this test.
        if (auto& power = part<QEAtlasNum>("power"); shownHero_ == hero_ && power.number() != his->sword)
            power.roll(his->sword);
        else
            power.number(his->sword);
        shownHero_ = hero_;
        for (int slot = 1; slot <= fairySlots; ++slot) {
            const auto fairy = worn(slot);
            iconOn(seatOf(slot)).show({.id = fairy ? fairy->id : ""});
            QELabel& level = label(fmt::format("level_{}", slot));
            // showLevel() hides the label of an empty slot, so it has to run before a closed
            // slot's text is set and made visible again.
            showLevel(level, fairy ? &*fairy : nullptr);
            picture(fmt::format("lock_{}", slot)).visible(!isOpen(slot));
            if (!isOpen(slot)) // the hero's level that opens it
                level.tr("lord_level", fairySlotOpensAt(tables(), slot)).color(colorOf("ricewhite")).visible(true);
        }
    }

    void tellWhatOpens(int slot)
    {
        if (!isOpen(slot))
            showTips(seatOf(slot),
                     std::string_view(
                         tr("castle_unlocks", fmt::format("{} {}", tr("word_HG"), fairySlotOpensAt(tables(), slot)))));
    }

    // ---- The cells

    QEIcons& iconOn(const Node& seat) const { return static_cast<QEIcons&>(*sheet_->find(seat)->getDragObj()); }

    void showStore()
    {
        stored_.clear();
        for (const auto& [idu, fairy] : fairies_.fairies.FairyStore)
            stored_.push_back(fairy);
        // Stable, so fairies whom livesBefore ranks equal keep the store's order and don't trade
        // cells between two drawings.
        std::ranges::stable_sort(stored_, livesBefore);
        label("room").plain(fmt::format("{}/{}", stored_.size(), fairies_.fairies.FairyStoreMax.get()));
        picture("empty").visible(stored_.empty());
        list("cells").refresh();
    }

    // With 12 stored, cells 0 to 11 give a fairy and cell 12 gives null. The pointer holds until
    // showStore() fills stored_ again.
    const Fairy* inside(int cell) const { return cell < std::ssize(stored_) ? &stored_[std::size_t(cell)] : nullptr; }

    void showCell(ListRow& row, int cell)
    {
        Node& seat = row.part<Node>("seat");
        // A seat is registered once, but its index is written on every drawing: a row may come
        // back for another cell, and a drag would then name the wrong one.
        if (!sheet_->find(seat))
            sheet_->addDragItem(seat, makeIcon(), inCell);
        sheet_->find(seat)->index = cell;
        const Fairy* fairy = inside(cell);
        iconOn(seat).show({.id = fairy ? fairy->id : ""});
        showLevel(row.label("level"), fairy);
        row.picture("locked").visible(fairy && fairy->locked);
        row.picture("closed").visible(cell >= fairies_.fairies.FairyStoreMax);
    }

    // upTo is the total number of open cells wanted, not the number added. The present size is
    // read inside the offer, so the price fits the moment it is asked for.
    void buyCells(int upTo)
    {
        const auto offer = [this, upTo] {
            const int price = priceOfCells(tables(), fairies_.fairies.FairyStoreMax, upTo);
            return Spending{price, tr("Spirit_tips11", price), "unlock_new_sprite_space"};
        };
        spendDiamonds(game, offer, *this, [this, upTo] { fairies_.unlockStoreSpace({upTo}); });
    }

    void setLocking(bool locking)
    {
        locking_ = locking;
        button("lock").setIsSelected(locking);
    }

    // ---- Touches

    std::optional<Fairy> on(const QEDragItem& item) const
    {
        if (item.group == onHero)
            return worn(item.index);
        const Fairy* fairy = inside(item.index);
        return fairy ? std::optional(*fairy) : std::nullopt;
    }

    // Nothing stays where it is dropped: it goes there when the server has agreed.
    bool hear(const QEDrag::Event& event)
    {
        // A true answer lets the drag begin: there must be a fairy, she must be unlocked and the
        // locking mode must be off. Other steps end in false, and a drop without a tagItem does
        // nothing.
        const auto fairy = on(event.dragItem);
        if (event.step == QEDrag::Step::eDragUpBefore)
            return fairy && !fairy->locked && !locking_;
        if (event.step == QEDrag::Step::eDragOnClicked)
            tap(event.dragItem, fairy);
        if (event.step == QEDrag::Step::eDragDownBefore && event.tagItem && fairy)
            event.dragItem.group == onHero ? dropFromHero(event.dragItem, *fairy, *event.tagItem)
                                           : dropFromCell(*fairy, *event.tagItem);
        return false;
    }

    void tap(const QEDragItem& item, const std::optional<Fairy>& fairy)
    {
        if (!fairy) {
            // With 20 cells open, a tap on index 22 asks for 23 cells, so the closed ones before
            // it are bought along.
            if (item.group == inCell && item.index >= fairies_.fairies.FairyStoreMax)
                buyCells(item.index + 1);
            return;
        }
        if (!locking_)
            return void(
                showTips(*item.getDragBox(), item.group == onHero ? tipsOfWorn(game, *fairy) : tipsOf(game, *fairy)));
        // Worn fairies can't be locked here, and such a tap leaves the mode on. A stored one ends
        // it, so one press of the button serves one fairy.
        if (item.group == onHero)
            return;
        setLocking(false);
        fairy->locked ? fairies_.unlockFairy({fairy->idu}) : fairies_.lockFairy({fairy->idu});
    }

    void dropFromHero(const QEDragItem& from, const Fairy& fairy, const QEDragItem& to)
    {
        // Only an open, empty seat moves her. Any other target, even a taken seat, means taking
        // her off, which needs room in the store.
        if (to.group == onHero && isOpen(to.index) && !worn(to.index))
            fairies_.changeFairyPosition({hero_, from.index, to.index});
        else if (fairies_.fairies.hasRoom())
            fairies_.unSetHeroFairy({hero_, from.index, fairy.idu});
        else
            game.prompts->showMsg("Spirit_tips10");
    }

    void dropFromCell(const Fairy& fairy, const QEDragItem& to)
    {
        if (to.group == inCell) {
            // The one lying in the cell learns and the dragged one is used up. An empty cell
            // changes nothing, since the order of cells comes from sorting.
            if (const Fairy* pupil = inside(to.index))
                askForPair(*pupil, fairy);
            return;
        }
        // isOpen() is also false without a hero, so hero() can be used below without a test for
        // null.
        if (!isOpen(to.index))
            return tellWhatOpens(to.index);
        const FairyGrade grade = FairyGrade::of(fairy.id);
        if (grade.quality == 0)
            return game.prompts->showMsg("elf_tips_2");
        // A hero wears one fairy of a kind: quality and slot don't matter, and the one in the
        // target slot counts too.
        for (const auto& [slot, other] : hero()->fairy_)
            if (FairyGrade::of(other.id).kind == grade.kind)
                return game.prompts->showMsg("elf_tips_1");
        fairies_.setHeroFairy({hero_, to.index, fairy.idu});
    }

    // ---- Learning

    void askForPair(const Fairy& pupil, const Fairy& teacher)
    {
        if (FairyGrade::of(pupil.id).quality == 0)
            return;
        if (!canLearn(tables(), pupil))
            return game.prompts->showMsg("Spirit_tips14");
        // The result is worked out before asking. If exp would go from 100 to 160, the gain is 60,
        // and the new level is named only if it rises.
        const Fairy after = taught(tables(), pupil, {teacher});
        const std::string name = withLevel(pupil), from = withLevel(teacher);
        const std::int64_t gain = after.exp - pupil.exp;
        ask(after.lv > pupil.lv ? tr("Spirit_tips16", name, from, gain, after.lv)
                                : tr("Spirit_tips6", name, from, gain),
            from, {{CombineFairies::pair, pupil.idu, teacher.idu}});
    }

    // "Bramble Fairy (Lv.3)", since there may be several of a name. Letters have no level.
    static std::string withLevel(const Fairy& fairy)
    {
        const std::string name = tr("item_name_" + fairy.id);
        return FairyGrade::of(fairy.id).quality == 0 ? name : fmt::format("{} ({})", name, tr("lord_level", fairy.lv));
    }

    void askForLesson()
    {
        if (stored_.empty())
            return;
        // No lesson at all and a lesson without teachers are different answers, with a message for
        // each.
        const auto lesson = lessonForAll(tables(), fairies_.fairies.FairyStore);
        if (!lesson || lesson->teachers.empty())
            return game.prompts->showMsg(lesson ? "fairy_nothing_to_merge" : "bloodelf_absorb");
        const Fairy after = taught(tables(), lesson->pupil, lesson->teachers);
        const std::string name = withLevel(lesson->pupil);
        const std::int64_t gain = after.exp - lesson->pupil.exp;
        ask(after.lv > lesson->pupil.lv ? tr("Spirit_tips8", name, gain, after.lv) : tr("Spirit_tips7", name, gain),
            std::to_string(lesson->teachers.size()), ordersFor(*lesson));
    }

    // Left to itself, a server may use up all who aren't locked. Where some are to stay, it is told of each teacher.
    std::vector<CombineFairies> ordersFor(const FairyLesson& lesson) const
    {
        // Say 5 are unlocked: an unlocked pupil and 4 teachers make 5, so one default order does
        // it. With 3 teachers the sum is 4, and three pair orders go out, naming each teacher. A
        // locked pupil isn't among the free, so she adds nothing.
        const auto free = std::ranges::count(stored_, false, &Fairy::locked);
        if (std::ssize(lesson.teachers) + !lesson.pupil.locked == free)
            return {CombineFairies()};
        std::vector<CombineFairies> orders;
        for (const Fairy& teacher : lesson.teachers)
            orders.push_back({CombineFairies::pair, lesson.pupil.idu, teacher.idu});
        return orders;
    }

    // `teachers` are used up: who, or how many.
    void ask(const std::string& question, const std::string& teachers, const std::vector<CombineFairies>& orders)
    {
        // The orders are fixed when the question is asked and copied into the handler, which may
        // run after this method has returned.
        askToConfirm(game,
                     {.text = question,
                      .moreText = fmt::format("<color=red>{}</color>", tr("fairy_teachers_gone", teachers)),
                      .btns = {{.text = "word_synthesis", .confirms = true}}},
                     *this, [this, orders] { fairies_.combine(orders); });
    }

    SpriteMgr& fairies_ = game.get<SpriteMgr>();
    HeroMgr& heroes_ = game.get<HeroMgr>();
    FairySheet* sheet_ = nullptr;
    std::vector<Fairy> stored_; // in the order of their cells
    std::string hero_, shownHero_;
    bool locking_ = false;
};

}

void registerFairyWarehouse(Features& features)
{
    features.view<WarehouseSpriteView>(SpriteMgr::warehouseView);
}

}
