/*
 * Plays a talk one line at a time: sayLine opens a dialog for the current line, and the callback
 * it passes along opens the next one or ends the talk. A tap goes through SpeakerDialog::tap to
 * leave, where the two dialogs add a fade or a count before onClose closes the view and runs that
 * callback. A dialog that disappears some other way is noticed by its life events and counts as
 * closed without a skip, provided its scene is still the current one. Once the talk's owner has
 * ended, no further line follows.
 */
#include "guide/view/dialogs.h"

#include "game/fighter_name.h"
#include "game/scene_ids.h"
#include "guide/view/pointer.h"
#include "lord/model/lord_mgr.h"
#include "scene/figure.h"
#include "ui/view.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

constexpr int levelWithoutReminder = 7;
constexpr double fadeTime = 0.2, beat = 0.5;
constexpr float fadeWay = 300;

// Somebody's bust, his name and his words. The layout has him at the left.
class SpeakerDialog : public View
{
public:
    using View::View;

    void build() override
    {
        picture("shade").color(rgb(0x120803));
        part<Node>("finger").run(forever(sequence(moveBy(beat, {0, 8}), moveBy(beat, {0, -8}))));
        part<Node>("skip").visible(game.device.config.ENABLE_SKIP_PLOT).onClick([this](const Touch&) { tap(true); });
        // However far the finger strays.
        onTouch([this](Touch& touch) {
            if (touch.ended())
                tap(false);
            return true;
        });
    }

    void show(const ViewArgs& args) override
    {
        speech_ = args.as<GuideSpeech>();
        const GuideLine& line = speech_.line;
        const Lord& lord = game.get<UserLordMgr>().lord;
        // An empty key stands for the player's own lord, whose name is shown as it is, without
        // translation.
        const std::string nameKey = nameKeyOf(line);
        label("name").plain(nameKey.empty() ? lord.name.get() : tr(nameKey));
        part<QERichText>("words").tr(line.content).name(line.content);
        Node& bust = part<Figure>("bust").costume(bustOf(line.id, lord.head));
        // Only the bust is mirrored for "left", as the layout already has him there. Every other
        // value, an empty one included, moves the whole stage's contents to the other side
        // instead.
        if (line.dir == "left")
            bust.setScale(-bust.scale().x, bust.scale().y);
        else
            changeSides();
        // Put off by a zero delay because sayLine still needs the view that is being opened, to
        // tie it to the owner. It calls onClose directly, so there is neither a fade nor a count
        // of the bubble.
        if (speech_.closesAtOnce)
            visible(false).performWithDelay([this] { onClose(true); }, 0);
    }

protected:
    // These dialogs don't report that they open and close, as other views do: no step waits for them.
    void onEnter() override {}
    void onExit() override {}

    virtual void leave(bool skipped) { onClose(skipped); }
    void onClose(bool skipped)
    {
        // Copied first, since closing the view may end this object and speech_ with it. The
        // callback comes last, so the next line opens only after closeView has been called for
        // this one.
        const auto closed = speech_.closed;
        visible(false);
        closeView();
        if (closed)
            closed(skipped);
    }

    GuideSpeech speech_;
    // True while a tap still counts. The first tap clears it, so a second one during a fade can't
    // leave again.
    bool listens_ = true;

private:
    void tap(bool skipped)
    {
        if (std::exchange(listens_, false))
            leave(skipped);
    }

    void changeSides()
    {
        // Mirrors where the children stand but not the children themselves, so the words stay
        // readable. On a stage 600 wide, a child at x 100 with anchor 0 goes to x 500 with anchor
        // 1.
        Node& stage = part<Node>("stage");
        for (const auto& child : stage.children())
            child->anchor(1 - child->anchor().x, child->anchor().y)
                .pos(stage.size().width - child->pos().x, child->pos().y);
        if (Node* beak = findPart("beak"))
            beak->rotation(-beak->rotation());
    }
};

// For battles: a bar along the lower edge, which leaves the field in sight.
class GuideFBDialogView final : public SpeakerDialog
{
public:
    explicit GuideFBDialogView(Game& its) : SpeakerDialog(its, "guide_bar") {}

    void show(const ViewArgs& args) override
    {
        SpeakerDialog::show(args);
        label("reminder").visible(game.get<UserLordMgr>().lord.lv < levelWithoutReminder);
        if (!speech_.fadesIn)
            return;
        // Taps count only once the bar has arrived. It starts fadeWay away from its place and
        // moves back by the same amount, so the two must match or it would come to rest elsewhere.
        listens_ = false;
        Node& stage = part<Node>("stage");
        stage.opacity(0).pos(stage.pos() - Vec2{0, fadeWay});
        stage.run(
            sequence(together(fadeIn(fadeTime), moveBy(fadeTime, {0, fadeWay})), call([this] { listens_ = true; })));
    }

private:
    void leave(bool skipped) override
    {
        // Of three lines only the first slides in and only the last slides out; between them the
        // bars simply replace each other. A skip before the last line therefore closes at once
        // too.
        if (!speech_.fadesOut)
            return onClose(skipped);
        part<Node>("stage").run(sequence(together(fadeOut(fadeTime), moveBy(fadeTime, {0, -fadeWay})),
                                         call([this, skipped] { onClose(skipped); })));
    }
};

// How many bubbles the player has seen since the start.
class BubblesSeen final : public ModuleBase
{
public:
    static constexpr const char* key = "guideBubblesSeen";
    using ModuleBase::ModuleBase;

    // Goes up when a bubble is left by a tap, so one that closes at once or is removed by other
    // code isn't counted.
    int SHOW_COUNT = 0;
};

// A speech bubble beside the speaker, in the middle of the screen.
class GuidePlotDialogView final : public SpeakerDialog
{
public:
    explicit GuidePlotDialogView(Game& its) : SpeakerDialog(its, "guide_bubble") {}

    void build() override
    {
        SpeakerDialog::build();
        if (sceneIs(smallHubScene) && !game.unlocks.reaches(Fact::packHere, 1, "camelot"))
            add<Sprite>("miniCamelotBG").size(size()).pos(size().vec() * 0.5f).z(-1);
        part<Node>("bubble").setScale(0.94f).run(ease(Ease::backOut, scaleTo(fadeTime, 1)));
    }

private:
    bool sceneIs(std::string_view id) const { return game.scenes.getScene()->getSceneId() == id; }

    void leave(bool skipped) override
    {
        const int seen = ++game.get<BubblesSeen>().SHOW_COUNT;
        if (sceneIs("LoginStoryScene"))
            game.user.taskLog("dialog", seen);
        onClose(skipped);
    }
};

// Shows the line at index, which must exist. The talk is shared, so its lines last as long as a
// callback still refers to them.
void sayLine(Game& game, Owner& owner, const std::shared_ptr<const Talk>& what, std::size_t index)
{
    const bool isLast = index + 1 == what->lines.size();
    const std::string number = std::to_string(index + 1);
    // A tap and the end of the dialog's life can both call this, each with its own copy, so the
    // flag is shared among the copies and only the first call counts.
    const auto closed = [&game, owner = Weak<Owner>(owner), what, index, isLast, number,
                         once = std::make_shared<bool>()](bool skipped) {
        if (!owner || std::exchange(*once, true))
            return;
        if (what->reports)
            game.tracking.closeDialog(number);
        if (!skipped && !isLast)
            sayLine(game, *owner, what, index + 1);
        else if (what->done)
            what->done(skipped);
    };
    if (what->reports)
        game.tracking.showDialog(number);
    BaseScene& scene = *game.scenes.getScene();
    BaseView* dialog = scene.openView(
        what->dialog, GuideSpeech{what->lines[index], index == 0, isLast, what->skipped, closed}, &scene);
    // A dialog that can't be opened ends the talk as if skipped, so whoever waits for done isn't
    // left hanging.
    if (!dialog)
        return closed(true);
    removeWith(owner, dialog->z(SceneManager::GUIDE_LEVEL).name("guide_dialog"));
    // Other code may close it, too. With its scene the talk is over.
    dialog->life().bind(owner, [&game, &owner, closed, scene = Weak<BaseScene>(scene)](Node::Life life) {
        // Runs by timer after the cleanup, to see whether the scene is still current. After an
        // ordinary tap it changes nothing, as closed has had its one call.
        const auto goOn = [&game, closed, scene] {
            if (scene && scene.get() == game.scenes.getScene())
                closed(false);
        };
        if (life == Node::Life::cleanup)
            game.timers.performWithDelay(owner, goOn, 0);
    });
}

}

void talk(Game& game, Owner& owner, Talk what)
{
    if (!what.lines.empty())
        sayLine(game, owner, std::make_shared<const Talk>(std::move(what)), 0);
}

std::string nameKeyOf(const GuideLine& line)
{
    if (line.id == "self")
        return {};
    const std::string& name = line.name.empty() ? line.id : line.name;
    // The id decides the kind of key, even when a name is given: id "1024" without a name yields
    // "npc_name_1024", and with the name "smith" it yields "npc_name_smith". An empty id counts as
    // a number as well.
    const bool isNumber = line.id.find_first_not_of("0123456789") == std::string::npos;
    return isNumber ? "npc_name_" + name : fighterNameKey(name);
}

void registerGuideDialogs(Features& features)
{
    features.manager<BubblesSeen>();
    features.view<GuideFBDialogView>(guideBarDialog);
    features.view<GuidePlotDialogView>(guideBubbleDialog);
}

}
