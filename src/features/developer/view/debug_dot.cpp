/*
 * Draws a small face at the left edge of a scene, with a menu of developers' tools. Touches on the
 * face arrive in touched, which tells a tap from a drag: a tap opens or closes the menu, a drag
 * moves the dot, and letting go sends it hopping back to the edge unless the menu is open. Menu
 * and tools hang on the dot and move with it; they are built at the first opening and afterwards
 * only shown or hidden. Idle movements and jumps have separate tags, so one can be stopped without
 * the other.
 */
#include "analytics/model/log_mgr.h"
#include "battle/model/battle_set_mgr.h"
#include "core/log.h"
#include "developer/view/developer.h"
#include "game/game_scene.h"
#include "scene/shapes.h"
#include "test_battle/model/debug_mgr.h"
#include "ui/view.h"
#include "ui/widgets/switch.h"

namespace vq
{

namespace
{

// A finger may move up to stray from where it began and still count as a tap.
constexpr float dotSide = 60, toScreenEdge = 10, stray = 20;
constexpr Size menuRow{250, 40};
constexpr int idleTag = 1, jumpTag = 3;
constexpr double hop = 0.4;

void tellBattles(Game& game)
{
    game.device.config.OPEN_BATTLE_TEST_LOG = true;
    game.get<BattleSetMgr>().debug.showBlood = true;
    game.prompts->showMsg("dev_battle_log_on");
}

void tellSilentDownload(Game& game)
{
    const Value state = game.device.local.getData("QUIET_LOAD_STATUS");
    const std::string text = tr("dev_silent_download", state.empty() ? tr("dev_no_download") : state.dump());
    printInfo("{}", text);
    game.get<LogMgr>().printLog();
    game.prompts->showMsg(text);
}

void openPath(Game& game, const char* path)
{
    game.scenes.getScene()->openView(path);
}

struct DotEntry {
    const char* text;
    // A plain function pointer keeps the table constexpr, so a lambda put here must not capture
    // anything.
    void (*open)(Game&);
    bool closesMenu = false;
};
constexpr DotEntry dotEntries[] = {
    {"dev_choose_server", [](Game& game) { openPath(game, "app.login.SelectServerDebug"); }},
    {"dev_battle_log", tellBattles, true},
    {"dev_download_state", tellSilentDownload},
    {"dev_test_battle", [](Game& game) { openPath(game, DebugMgr::panel); }},
    {"dev_test_formation", [](Game& game) { game.routes.goTo("test_formation"); }},
};

// A little fellow at the left edge who blinks and can be dragged about. A tap opens the developers' menu beside him.
class DebugDot final : public BaseView
{
public:
    explicit DebugDot(Game& its) : BaseView(its) {}

    void build() override
    {
        anchor(0, 0);
        dot_ = &add<Node>().size(dotSide, dotSide).pos(0, game.stage.size().height / 2);
        face_ = &dot_->add<Node>().size(dotSide, dotSide).pos(dotSide / 2, dotSide / 2);
        body_ = &face_->add<Disc>(dotSide / 2, rgb(0)).pos(dotSide / 2, dotSide / 2).opacity(125);
        // The face is built lying on its side, the eyes to the right of the mouth. That is why
        // idle lets them blink by narrowing them in x.
        for (const float height : {0.3f, 0.7f})
            eyes_.push_back(&face_->add<Sprite>("red_dot").pos(dotSide * 0.6f, dotSide * height).opacity(100));
        Node& mouth = face_->add<QELabel>(TextOptions{.text = "д", .size = "qe_16"}).rotation(90).pos(20, dotSide / 2);
        mouth.run(forever(sequence(scaleTo(1, 0.8f), wait(0.2), scaleTo(1, 1))));
        face_->onTouch([this](Touch& touch) { return touched(touch); });
        idle();
    }

private:
    bool touched(Touch& touch)
    {
        if (touch.began())
            return tap_ = true;
        // Small moves drag the dot too, but leave the touch a tap: 15 from the start it follows
        // the finger, at 25 the tap is over, and the moves after that drag it on.
        if (touch.moved() && tap_ && (touch.at() - touch.finger.start).length() > stray) {
            tap_ = false;
        } else if (touch.moved()) {
            lookDragged();
            // Stops a jump still under way, which would pull the dot from the finger.
            dot_->stop(jumpTag);
            dot_->pos(fromWorld(touch.at()));
        } else if (touch.ended() && tap_) {
            toggleMenu();
        } else {
            // The end of a drag comes here, and so does whatever else a touch may report.
            goHome();
        }
        return true;
    }

    void idle()
    {
        body_->run(forever(sequence(scaleTo(1.5, 0.9f, 1), wait(0.5), scaleTo(2, 1))), idleTag);
        for (Node* eye : eyes_)
            eye->setScale(0.5f).run(forever(sequence(scaleTo(1.5, 0.1f, 0.5f), wait(0.5), scaleTo(2, 0.5f))), idleTag);
    }

    void lookDragged()
    {
        // A quarter turn sets the face upright; goHome later turns it back to 0 and starts the
        // idle movements again. A stopped action leaves its node at the scale it had reached, so
        // the resting scales are set by hand.
        face_->rotation(-90);
        body_->setScale(1).stop(idleTag);
        for (Node* eye : eyes_)
            eye->setScale(0.5f).stop(idleTag);
    }

    // Where he is, but no further than the screen reaches.
    Vec2 onScreen() const
    {
        const Size& screen = game.stage.size();
        // Here 10 + 30 = 40: on a screen 640 high, y stays between 40 and 600. In x the centre may
        // go right to the edge, where half the dot shows.
        constexpr float least = toScreenEdge + dotSide / 2;
        return {std::clamp(dot_->pos().x, 0.0f, screen.width), std::clamp(dot_->pos().y, least, screen.height - least)};
    }

    // In hops of an eighth of the screen.
    void goHome()
    {
        // With the menu open the dot stays where it was dropped.
        if (open_)
            return;
        const Vec2 from = onScreen();
        // On a screen 960 wide, x = 300 gives 300 * 8 / 960 = 2.5, rounded up to 3 hops, which
        // take 1.2 seconds together.
        const int hops = int(std::ceil(from.x * 8 / game.stage.size().width));
        dot_->pos(from).run(sequence(jumpBy(hop * hops, {-from.x, 0}, 30, hops), call([this] {
                                         face_->run(sequence(rotateTo(hop, 0), call([this] { idle(); })), jumpTag);
                                     })),
                            jumpTag);
    }

    void toggleMenu()
    {
        // Must change before goHome is called below, since goHome does nothing while open_ is set.
        open_ = !open_;
        if (!menu_)
            buildMenu();
        menu_->visible(open_);
        tools_->visible(open_);
        if (!open_)
            return goHome();
        lookDragged();
        // Without this, a return home that is just ending would turn the face back and set it
        // idling beside the open menu.
        face_->stop(jumpTag);
        // x = 50 brings the whole dot onto the screen, with the menu to its right.
        const Vec2 to{dotSide / 2 + 20, onScreen().y};
        dot_->run(jumpBy(hop, to - dot_->pos(), 20), jumpTag);
    }

    void buildMenu()
    {
        const Size whole{menuRow.width, menuRow.height * float(std::size(dotEntries))};
        menu_ = &dot_->add<Node>().size(whole).anchor(0, 0.5f).pos(dotSide + 10, dotSide / 2);
        menu_->stopTouches();
        // Rows are placed from the top down by their centres: five rows of 40 make 200, so y runs
        // from 180 to 20.
        float y = whole.height - menuRow.height / 2;
        for (const DotEntry& entry : dotEntries) {
            Node& row = menu_->add<Sprite>("row_dark").size(menuRow).pos(whole.width / 2, y).name(entry.text);
            row.add<QELabel>(TextOptions{.text = entry.text}).anchor(0, 0.5f).pos(12, menuRow.height / 2);
            // The captured reference stays valid because the entries are static, not local to this
            // method.
            row.onClick([this, &entry](const Touch&) {
                entry.open(game);
                if (entry.closesMenu)
                    toggleMenu();
            });
            y -= menuRow.height;
        }
        buildTools();
    }

    // Below him: the state of the network, and whether every scene shall have such a fellow.
    void buildTools()
    {
        constexpr double networkEvery = 5;
        tools_ = &dot_->add<Node>().pos(dotSide / 2, 0);
        if (game.device.platform->channelType() != "Windows") {
            QELabel& network = tools_->add<QELabel>(TextOptions{.size = "qe_16", .outline = "darkbrown"});
            network.pos(0, -14);
            const auto tell = [this, &network] { network.plain(game.device.platform->getCurNetConnectStatus()); };
            // Fills the line at once; the schedule then renews it every 5 seconds.
            tell();
            network.schedule(tell, networkEvery);
        }
        QESwitch& everywhere = tools_->add<QESwitch>();
        everywhere.pos(0, -44).setScale(0.5f).name("everywhere");
        everywhere.show(game.device.config.OPEN_DEBUG_DOT_ALLGSCENE,
                        [this](bool on) { game.device.config.OPEN_DEBUG_DOT_ALLGSCENE = on; });
    }

    // These point to nodes in this view's own tree. menu_ and tools_ are null until the first
    // opening; buildMenu makes both, so testing menu_ is enough.
    Node *dot_ = nullptr, *face_ = nullptr, *body_ = nullptr, *menu_ = nullptr, *tools_ = nullptr;
    std::vector<Node*> eyes_;
    bool tap_ = false;
    bool open_ = false;
};

}

void registerDebugDot(Features& features)
{
    features.view<DebugDot>(GameScene::debugDot);
}

}
