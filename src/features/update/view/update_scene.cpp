/*
 * Runs the start-up screen, from asking for updates to handing over to the sign-in. Updater does
 * the work and this view reacts: show() starts the check, and the bindings from build() turn its
 * signals into bars, texts and questions. The player's answers go back to Updater, which can go on
 * without the update, check again, fetch anyway or wait on. Two signals end the screen: `ready`
 * leads to play() and the sign-in, `laid` restarts the game.
 */
#include "update/view/update_scene.h"

#include "scene/figure.h"
#include "ui/widgets/progress_bar.h"
#include "ui/windows/message_box.h"
#include "update/model/large_pack.h"
#include "update/model/updater.h"

namespace vq
{

namespace
{

// The scene opens the view by this key and registerUpdateScene() registers it under the same one,
// so the two must not drift apart.
constexpr const char* updateView = "app.UpdateScene.UpdateSceneEx";
constexpr double patience = 1; // seconds until a check shows that something is going on

// Gives text keys, not finished text. Faults without a case of their own share the default.
const char* wordsOf(UpdateFault fault)
{
    switch (fault) {
    case UpdateFault::garbled:
        return "MB_tips4";
    case UpdateFault::unwritten:
        return "MB_tips5";
    case UpdateFault::noVersion:
        return "MB_tips6";
    case UpdateFault::badVersion:
        return "MB_tips7";
    default:
        return "MB_tips3";
    }
}

// Counts in units of 1,048,576 bytes, so 1,572,864 bytes give "1.50M".
std::string sizeText(std::uint64_t bytes)
{
    return fmt::format("{:.2f}M", static_cast<double>(bytes) / (1 << 20));
}

std::string percent(float part)
{
    return inPercent(fmt::format("{:.2f}", part * 100));
}

// The first thing that the player sees. Mostly it gives way to the sign-in at once; when there is something new, it
// shows how that comes.
class UpdateView final : public View
{
public:
    explicit UpdateView(Game& its) : View(its, "update"), updater_(its.get<Updater>()) {}

    void build() override
    {
        loadSignIn();
        picture("spinner").run(forever(rotateBy(1.2, 360)));
        // After that second the spinner shows only if the bars have not come up in the meantime.
        performWithDelay([this] { picture("spinner").visible(!part<Node>("bars").visible()); }, patience);
        updater_.stage.bind(*this, [this](Updater::Stage stage) { showStage(stage); });
        updater_.file.bind(*this, [this](const std::string& name) {
            // An empty name leaves the last status standing instead of showing a bare word for
            // loading.
            if (!name.empty())
                label("status").plain(fmt::format("{} {}", tr("word_loading"), name));
        });
        updater_.single.bind(*this, [this](float share) { fill("single", share); });
        updater_.whole.bind(*this, [this](float share) {
            fill("whole", share);
            const Node& bar = part<Node>("whole");
            // Takes the bar's position as its middle. For a bar at x 300 that is 400 wide, a share
            // of 0.25 puts the runner at 300 + 400 * (0.25 - 0.5) = 200; his height stays as it
            // was.
            part<Node>("runner").pos(bar.pos().x + bar.size().width * (share - 0.5f), part<Node>("runner").pos().y);
        });
        updater_.ready.bind(*this, [this] { play(); });
        updater_.laid.bind(*this, [this] { game.restart(); });
        updater_.failed.bind(*this, [this](UpdateFault fault) { tellFault(fault); });
        updater_.newProgram.bind(*this, [this](const VersionFile& version) { offerProgram(version); });
        updater_.costly.bind(*this, [this](std::uint64_t bytes) { askForMobile(bytes); });
        updater_.crawls.bind(*this, [this] { askForPatience(); });
    }

    // The outcome comes back only through the bindings made in build(), so those have to be in
    // place before this call.
    void show(const ViewArgs&) override { updater_.check(); }

private:
    // While the resource server is asked, the sign-in's pictures are unpacked. Then the game has loaded, and only
    // waits.
    void loadSignIn()
    {
        const Features& features = game.device.features;
        const auto next = features.scenes.find("LoginScene");
        // Without a picture store or a registered sign-in scene there is nothing to unpack, and
        // waits() is then not called from here.
        if (!game.device.pictures || next == features.scenes.end())
            return;
        // The unpacking can outlast this view, so the callback holds the view weakly and does
        // nothing once it is gone. Only the last picture, where `done` equals `all`, counts as the
        // end.
        game.device.pictures->preload(game, next->second.resources,
                                      [&its = game.device.installed, here = Weak<UpdateView>(this)](int done, int all) {
                                          if (done == all && here)
                                              its.waits();
                                      });
    }

    void fill(const char* bar, float share)
    {
        auto& progress = part<QEProgressBar>(bar);
        progress.updateScale(share);
        progress.label().plain(percent(share));
    }

    void showStage(Updater::Stage stage)
    {
        // Every stage but the check itself counts as work and brings up the bars.
        const bool works = stage != Updater::Stage::checking;
        // The runner comes only now: his pictures take longer to load than most checks.
        if (Node& runner = part<Node>("runner"); works && runner.children().empty())
            runner.add<Figure>("MS1").face(Facing::side, true).loop("run").anchor(0.5f, 0);
        part<Node>("bars").visible(works);
        if (works)
            picture("spinner").visible(false);
        if (stage == Updater::Stage::lists)
            label("status").setString("MB_tips2");
    }

    void play()
    {
        // Signing in removes this view and its members with it, so everything after that call goes
        // through this local reference and not through `game`.
        Game& its = game;
        its.get<LargePack>().begin();
        its.signIn(); // takes this view away
        const VersionFile& version = its.device.installed.inForce().version;
        // The tip needs a text, and then either the flag to show it for ever or a fresh install.
        if (!version.normalTips.empty() && (version.showTipsForever || its.device.installed.isFresh()))
            its.prompts->showMsg(version.normalTips);
    }

    // He may always play on with what he has. A new question takes the place of one that is open.
    void ask(const std::string& text, const std::string& otherwise, std::function<void()> confirmed)
    {
        // Ending the owner first cuts the old box off from its answer, so that closing it cannot
        // count as a refusal and call goOn().
        asking_.end();
        if (question_)
            question_->closeView();
        question_ =
            createMsgBox(game,
                         {.text = text,
                          .btns = {{.text = "update_play", .style = "blue"}, {.text = otherwise, .confirms = true}},
                          .titleName = "word_toUpdate"},
                         asking_, [this, confirmed = std::move(confirmed)](const MsgBoxAnswer& answer) {
                             // Anything but the confirming button means playing on with what is
                             // there.
                             answer.confirmed ? confirmed() : updater_.goOn();
                         });
    }

    void tellFault(UpdateFault fault)
    {
        // The space needed is named only for a failed write and only if Updater knows the amount;
        // otherwise the general words for the fault are used. Confirming starts the whole check
        // again.
        const bool isRoomKnown = fault == UpdateFault::unwritten && updater_.needed() > 0;
        ask(isRoomKnown ? tr("update_room", sizeText(updater_.needed())) : wordsOf(fault), "update_again",
            [this] { updater_.check(); });
    }
    void askForMobile(std::uint64_t bytes)
    {
        ask(tr("toUpdate_tips3", sizeText(bytes)), "word_toUpdate", [this] { updater_.fetchAnyway(); });
    }
    void askForPatience()
    {
        ask("update_slow", "update_wait", [this] { updater_.waitOn(); });
    }

    // The question stays while he is in the store.
    void offerProgram(const VersionFile& version)
    {
        std::vector<MsgBoxButton> buttons{{.text = "update_play", .style = "blue"},
                                          {.text = "word_toUpdate", .confirms = true}};
        // A version that must be installed loses the button for playing on, which leaves only the
        // way to the store.
        if (version.mustUpdate())
            buttons.erase(buttons.begin());
        // This box belongs to the view and not to `asking_`, so a later ask() neither ends nor
        // closes it.
        createMsgBox(game,
                     {.text = fmt::format("V{:.2f}<br/>{}", version.engineVersion, tr("toUpdate_tips2")),
                      .btns = buttons,
                      .titleName = "word_toUpdate",
                      .reward_list = version.bigVerRewards},
                     *this, [this, version](const MsgBoxAnswer& answer) {
                         // An answer comes long after the signal, which is why the lambda keeps
                         // its own copy of the version. Confirming opens the store and then asks
                         // the same question again.
                         if (!answer.confirmed)
                             return updater_.goOn();
                         openStorePage(game.device);
                         offerProgram(version);
                     });
    }

    Updater& updater_;
    Owner asking_;
    // Held weakly because an answered box goes away by itself; ask() therefore tests it before
    // closing it.
    Weak<QEMsgBox> question_;
};

class UpdateScene final : public BaseScene
{
public:
    UpdateScene(Game& its, const ViewArgs&) : BaseScene(its, "UpdateScene") { openView(updateView); }
};

}

void openStorePage(Device& device)
{
    const BuildConfig& config = device.config;
    // The order decides: the Google Play channel goes to its market whatever addresses are
    // configured, a local test build prefers its test address, then comes the general download
    // address. With none of these set, the market is the last resort.
    if (device.platform->channelType() == "GooglePlay")
        device.platform->goToGoogleMarket();
    else if (config.LOCAL_TEST && !config.TEST_PACKAGE_URL.empty())
        device.platform->openUrl(config.TEST_PACKAGE_URL);
    else if (!config.PACKAGE_DOWNLOAD_URL.empty())
        device.platform->openUrl(config.PACKAGE_DOWNLOAD_URL);
    else
        device.platform->goToGoogleMarket();
}

void registerUpdateScene(Features& features)
{
    features.manager<Updater>();
    features.view<UpdateView>(updateView);
    features.scene<UpdateScene>("UpdateScene");
}

}
