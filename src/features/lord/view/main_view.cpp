/*
 * Builds the lord's main window and keeps it in step with his data. Most of it is set up once in
 * build and then follows bindings: name, level, power, figure and each worn piece redraw
 * themselves when they change. Changes of gear are also compared with the last known bonus and
 * rise over him as gains and losses. The buttons lead on through routes or the manager's views,
 * and the target at the end opens this window with the books above it.
 */
#include "lord/model/equip_mgr.h"
#include "lord/rules/power.h"
#include "lord/view/parts.h"
#include "ui/icons/icon.h"
#include "ui/notices/show_msg.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/tab_bar.h"
#include "ui/windows/message_box.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

// The way to another feature of the lord's.
struct Entry {
    const char* route = nullptr; // none: a lock
    const char* picture = "icon_lock";
    const char* text = "";
    std::vector<RedDotId> dots = {};
};
constexpr std::size_t entryCells = 5;

// Gives exactly entryCells entries. With gems and suits these are mount, fashion, gem, titles and
// suit; with gems alone mount, fashion, titles, gem and a lock.
std::vector<Entry> entriesOf(Game& game)
{
    const BuildConfig& config = game.device.config;
    const Entry gems{
        "gem",
        "go_gem",
        "word_GEM",
        {{RedDot::EQUIP_CAN_INSERT_GEM, "EQUIP_CAN_INSERT_GEM"}, {RedDot::GEM_CAN_COMPOSE, "GEM_CAN_COMPOSE"}}};
    const bool suits =
        config.OPEN_LORD_SUIT && game.unlocks.getConfigById("LORD_SUIT").open != FunctionUnlock::State::closed;
    std::vector<Entry> entries{
        {"mount", "go_mount", "word_MOUNT", {{RedDot::LORD_MOUNT}, {RedDot::LORD_SPECIAL_MOUNT}}},
        {"fashion", "go_fashion", "word_FASHION", {{RedDot::LORD_FASHION}}},
        {"lord_titles", "go_title", "word_title"}};
    // Here suits counts as 1 or 0: if a suit is to follow, the gems go in before the titles,
    // otherwise at the end. The suit must therefore be added after this.
    if (!config.CLOSE_GEM_Entrance)
        entries.insert(entries.end() - suits, gems);
    if (suits)
        entries.push_back({"lord_suit", "go_suit", "word_LORD_SUIT", {{RedDot::LORD_SUIT}}});
    // Fills up with default entries, which are locks. Nothing is cut off, as there are at most 3 +
    // 1 + 1 = 5.
    entries.resize(entryCells);
    // Takes the last cell from whatever is there: the suit if gems and suits are both shown, else
    // a lock.
    if (config.PEERAGE)
        entries.back() = {"peerage", "go_peerage", "lord_peerage"};
    return entries;
}

// The lord in his hall, between the eight things that he wears, above the ways to his other features and his
// experience. These open above him, and closing them leads back. Beside him a page each for his skills, his attributes
// and the equipment in his bag.
class LordMainView final : public TabbedWindow
{
public:
    explicit LordMainView(Game& its)
        : TabbedWindow(its, "lord_main"), mgr_(its.get<UserLordMgr>()), smith_(its.get<LordEquipMgr>()),
          lord_(mgr_.lord)
    {
    }

    void build() override
    {
        // The order matters, since show and onScaleOver refer to these tabs by the indices 0 and
        // 2.
        setTabs(
            {{.text = "word_skill", .page = lordSkillPage, .redDots = {{RedDot::LORD_SKL_ATV}, {RedDot::LORD_SKL_UP}}},
             {.text = "word_attribute", .page = lordAttributePage},
             {.text = "word_equipment", .page = lordEquipPage, .redDots = {{RedDot::LORD_EQUIP_WEAR, "EQUIP_WEAR"}}}});
        mgr_.celebrateAfter(*this);
        connectLord();
        connectExperience();
        for (int slot = 1; slot <= equipSlots; ++slot)
            addSlot(slot);
        addEntries();
    }

    // A lord who has never worn anything is shown his equipment first.
    void show(const ViewArgs& args) override
    {
        constexpr int equipTab = 2;
        // Arguments from the caller win; the first look at his equipment applies only without
        // them.
        TabbedWindow::show(args.empty() && smith_.checkFirstEquip() ? ViewArgs(AtTab{equipTab}) : args);
    }

protected:
    void onScaleOver() override
    {
        TabbedWindow::onScaleOver();
        auto& tabs = part<QETabBar>("tabs");
        game.controls.registerControlID("btn_lord_skl_tab", {.ctrl = tabs.getBtnByIndex(0)});
        game.controls.registerControlID("btn_lord_equip_tab", {.ctrl = tabs.getBtnByIndex(2)});
        game.controls.registerControlID("btn_lord_close", {.ctrl = &button("frame_close")});
    }

private:
    void connectLord()
    {
        const auto showName = [this] {
            label("name").plain(lord_.name.get() + "  " + tr("lord_level", lord_.lv.get()));
        };
        lord_.name.bind(*this, [showName](const std::string&) { showName(); });
        lord_.lv.bindWrites(*this, [showName](int) { showName(); });
        lord_.sword.bind(*this, [this](std::int64_t sword) { part<QEAtlasNum>("sword").roll(sword); });
        button("rename").onClicked([this] { game.routes.goTo("rename"); });

        showLord(part<Node>("figure"), lookOf(lord_));
        lord_.dressOn.bindUpdate(*this, [this](int, int) { showLord(part<Node>("figure"), lookOf(lord_)); });
        // The base for the first comparison, taken before changes of his gear are listened to.
        gear_ = equipmentBonus(game.books);
        // Totals are compared after half a second, so a piece taken off and another put on in that
        // time show only the difference. A further call that finds nothing new shows no line.
        lord_.equip_on.bindUpdate(*this, [this](int, const LordEquip&) {
            constexpr int tag = 1333;
            performWithDelay([this] { showGearChange(); }, 0.5, tag);
        });
    }

    // What he has gained and lost rises over him, a line for each attribute.
    void showGearChange()
    {
        // The exchange puts the old total into the difference and makes the new one the base for
        // next time.
        const LordAttributes now = equipmentBonus(game.books), change = now - std::exchange(gear_, now);
        Node& hall = part<Node>("hall");
        Vec2 at{hall.size().width / 2, 150};
        // Here of is a pointer to a member, so one loop serves every attribute in the table. The
        // height grows only after a line is shown, so unchanged attributes leave no gaps.
        for (const auto& [name, of] : lordAttributeKinds) {
            if (change.*of == 0)
                continue;
            auto& line = hall.add<QEShowMsg>(
                TextOptions{.size = "qe_22", .color = change.*of > 0 ? "grassgreen" : "lightred", .face = "bold"});
            line.plain(fmt::format("{} {:+}", tr(std::string("boss_") + name), change.*of)).pos(at);
            line.motion(at + Vec2{0, 90});
            at.y += 26;
        }
    }

    void connectExperience()
    {
        followExperience(game, part<QEProgressBar>("exp"));
        button("books").onClicked([this] { mgr_.openView(lordUseExpView); });
        button("world").onClicked([this] {
            // Below the unlock level nothing is requested, and the text gets 0 as the world's
            // level.
            if (lord_.lv < unlockLevel())
                return explainWorld(0);
            mgr_.serverLevelAddition({}, *this, [this](const ServerLevel& world) { explainWorld(world.server_lv); });
        });
        button("world").visible(game.device.config.OPEN_WORLD_SERVER_LV);
    }

    int unlockLevel() const { return game.device.tables.get<ServerLevelRule>().at("rule").unlock_player_lv; }

    void explainWorld(int level)
    {
        createMsgBox(game, {.text = tr("Pdegree_tips2", unlockLevel(), level, mgr_.expBonusText(level)),
                            .titleName = "Pdegree_tips1"});
    }

    void addSlot(int slot)
    {
        constexpr float side = 72, step = 80, inset = 50;
        Node& hall = part<Node>("hall");
        auto& frame = hall.add<Sprite>(fmt::format("lord_slot_{}", slot));
        frame.size(side, side).name(fmt::format("slot_{}", slot));
        // Odd slots stand on the left, even ones on the right: 1 and 2 are 104 below the top, 3
        // and 4 are 184, 7 and 8 are 344.
        frame.pos(slot % 2 == 1 ? inset : hall.size().width - inset,
                  hall.size().height - 104 - step * static_cast<float>((slot - 1) / 2));
        // The frame is emptied before each drawing, or icons and arrows would pile up. Null means
        // an empty slot and leaves the frame bare.
        lord_.equip_on.bind(frame, slot, [this, &frame, slot](const LordEquip* piece) {
            frame.removeAllChildren();
            if (piece)
                showPiece(frame, slot, *piece);
        });
    }

    void showPiece(Node& frame, int slot, const LordEquip& piece)
    {
        const float side = frame.size().width;
        auto& icon = frame.add<QEIcons>(QEIcons::Options{.before = "+"});
        icon.show({.id = piece.id, .num = piece.streng > 0 ? piece.streng : -1})
            .size(side, side)
            .pos(side / 2, side / 2);
        icon.onClicked([this, &icon, idu = piece.eq_idu] { showEquipTips(game, icon, idu); });
        bindRedDot(icon, {{forgeDot(ForgeWork::strengthen, slot), forgeDot(ForgeWork::advance, slot)}, {6 - side, -6}});

        // Advancing goes before strengthening. Strengthening is also what remains when neither is
        // possible, hence the check that follows.
        const ForgeWork work = smith_.canForge(piece, ForgeWork::advance) ? ForgeWork::advance : ForgeWork::strengthen;
        // The arrow also leads to a forge that rests.
        if (work == ForgeWork::strengthen &&
            !(game.unlocks.whyLocked("INTENSIFY").empty() && canStrengthen(game.books, piece)))
            return;
        auto& arrow = frame.add<QEButton>(
            QEButton::Options{.image = work == ForgeWork::advance ? "arrow_red" : "arrow_green", .margin = 4});
        // Stands on the side towards the middle of the hall: at 72 + 12 = 84 for the left column,
        // at -12 for the right.
        arrow.rotation(-90).setScale(0.8f).pos(slot % 2 == 1 ? side + 12 : -12, side / 2).name("arrow");
        arrow.run(forever(sequence(moveBy(0.5, {0, 5}), moveBy(0.5, {0, -5}))));
        arrow.onClicked([this, at = AtForge{work, piece.eq_idu}] {
            // Closes only if the route was taken; otherwise he stays here.
            if (game.routes.goTo("forging", writeRecord(at)))
                closeView();
        });
    }

    void addEntries()
    {
        Node& row = part<Node>("entries");
        const float step = row.size().width / entryCells;
        // Starts half a step in to centre each cell: a row 500 wide has its centres at 50, 150 and
        // so on up to 450.
        float x = step / 2;
        for (const Entry& entry : entriesOf(game)) {
            auto& way = row.add<QEButton>(
                QEButton::Options{.image = entry.picture, .margin = 4, .enabled = entry.route != nullptr});
            way.setScale(0.84f)
                .pos(x, row.size().height / 2 + 2)
                .name(fmt::format("to_{}", entry.route ? entry.route : ""));
            way
                .add<QELabel>(TextOptions{
                    .text = entry.text, .size = "qe_18", .face = "bold", .outline = "darkbrown", .shrink = 100})
                .pos(way.size().width / 2, 6);
            way.onClicked([this, route = entry.route] { game.routes.goTo(route); });
            // A lock has a null route, which can't be looked up in the table.
            if (entry.route)
                markLocked(way, game.device.tables.get<Route>().at(entry.route).unlock);
            if (!entry.dots.empty())
                bindRedDot(way, {entry.dots, {-10, -10}});
            x += step;
        }
    }

    // A small lock for as long as his level doesn't open the feature.
    void markLocked(Node& way, const std::string& feature)
    {
        if (feature.empty())
            return;
        Node& lock = way.add<Sprite>("icon_lock").setScale(0.75f).pos(way.size().width - 10, way.size().height - 12);
        // Asked again when his level changes, so the lock goes once whyLocked has no reason left.
        lord_.lv.bind(lock, [this, &lock, feature](int) { lock.visible(!game.unlocks.whyLocked(feature).empty()); });
    }

    // Must stay declared above lord_, which is initialised from it, as members are set up in the
    // order of their declaration.
    UserLordMgr& mgr_;
    const LordEquipMgr& smith_;
    const Lord& lord_;
    LordAttributes gear_; // as it was last shown
};

}

void registerLordMainView(Features& features)
{
    features.view<LordMainView>(lordMainView);
    features.target("view_lord_exp", [](Game& game, const Value&) {
        // The order matters: the books open above the main window, so closing them leads back to
        // it.
        game.get<UserLordMgr>().openView(lordMainView);
        game.get<UserLordMgr>().openView(lordUseExpView);
    });
}

}
