/*
 * Gives developers a panel over the sign-in, with forms to sign in and register, a log viewer and
 * test buttons. build wires them all once; the corner, or a code typed into a box, then swaps the
 * panel with the login's own row of buttons. Both forms end in signIn, which remembers what was
 * typed, points the network at the server and only then logs in. Taps on the version are counted
 * apart from this, and reveal the tools before they change the channel.
 */
#include "login/view/developer.h"

#include "battle/model/battle_mgr.h"
#include "battle/model/battle_set_mgr.h"
#include "core/log.h"
#include "game/game_scene.h"
#include "game/voice.h"
#include "login/model/login_mgr.h"
#include "ui/widgets/text_input.h"

#include <deque>
#include <fstream>
#include <random>

namespace vq
{

namespace
{

using Edit = QETextInput::Edit;
using LoginType = Platform::LoginType;

// A password of six bytes passes and one of five is refused. The log viewer keeps at most the last
// 1001 lines.
constexpr std::size_t shortestPassword = 6, logLines = 1001;
constexpr int tapsForTools = 5;

// Every flag is remembered; these also switch something of the battles on.
void setDebugFlag(Game& game, const std::string& name)
{
    printInfo("set gDebug data = [{}]", name);
    game.user.debugFlags.insert(name);
    BattleSetMgr::Debug& debug = game.get<BattleSetMgr>().debug;
    // The names lead to the addresses of the flags themselves, so a hit writes straight into the
    // battle settings. A name that isn't here is only remembered, and nothing here switches a flag
    // off again.
    const std::map<std::string, bool*> switches{
        {game.device.config.UNLIMITED_ENERGY_FLAG, &debug.switches.unlimitedEnergy},
        {"open", &debug.open},
        {"showBlood", &debug.showBlood},
        {"noAttack", &debug.switches.noAttack},
        {"noHurt", &debug.switches.noHurt},
        {"noMove", &debug.switches.noMove},
        {"direct_fight", &game.get<UserBattleMgr>().direct_fight}};
    if (const auto found = switches.find(name); found != switches.end())
        *found->second = true;
}

// The end of the file that the log writes to, which is the newest; nothing while it keeps none.
std::deque<std::string> lastOfLog(const Device& device)
{
    // With an error code a missing folder doesn't throw: the iterator starts at its end and no
    // file is found.
    std::error_code fault;
    std::optional<std::filesystem::directory_entry> newest;
    for (const auto& file : std::filesystem::directory_iterator(device.folder / "debug", fault))
        if (file.path().extension() == ".txt" && (!newest || file.last_write_time() > newest->last_write_time()))
            newest = file;
    std::deque<std::string> lines;
    if (!newest || !device.config.ENABLE_LOG)
        return lines;
    std::ifstream file(newest->path());
    // A rolling window: of a file with 1500 lines, the first 499 are dropped again while reading.
    for (std::string line; std::getline(file, line);) {
        lines.push_back(line);
        if (lines.size() > logLines)
            lines.pop_front();
    }
    return lines;
}

// Steps from the empty channel to GooglePlay, to QQ and back to the empty one. A channel outside
// this ring, such as Windows, goes to the empty one.
std::string nextChannel(const std::string& channel)
{
    return channel.empty() ? "GooglePlay" : channel == "GooglePlay" ? "QQ" : "";
}

std::string randomAccount()
{
    std::random_device random;
    std::string name(8, 'a');
    // Both bounds are included. The distribution works on int because the standard doesn't allow
    // char there.
    for (char& letter : name)
        letter = static_cast<char>(std::uniform_int_distribution<int>('a', 'z')(random));
    return name;
}

// A form to sign in with any account at any server, one to register, the day's log, and buttons that try the phone.
class DeveloperTools final : public View
{
public:
    DeveloperTools(Game& its, Node& row, std::function<void()> channelChanged)
        : View(its, "login_developer"), row_(row), channelChanged_(std::move(channelChanged)),
          debug_server(its.network.serverUrl())
    {
    }

    void build() override
    {
        buildGesture();
        buildLogin();
        buildRegister();
        buildTests();
        // Read once and captured by copy, so the button copies the same id that the label shows.
        const std::string device = game.device.platform->deviceId();
        label("deviceId").tr("dev_device_id", device);
        button("copyDevice").onClicked([this, device] { game.device.platform->copy2Clipboard(device); });
        button("debugLog").onClicked([this] { toggleLog(); });
        button("selectServer").onClicked([this] { game.scenes.getScene()->openView("app.login.SelectServerDebug"); });
    }

    void versionTapped()
    {
        // The first four taps show nothing, the fifth brings the tools, and from the sixth on each
        // tap also changes the channel. The callback lets the login view offer the buttons of the
        // new channel.
        part<Node>("tools").visible(++taps_ >= tapsForTools);
        if (taps_ <= tapsForTools)
            return;
        game.device.platform->setChannelType(nextChannel(game.device.platform->channelType()));
        channelChanged_();
    }

private:
    QETextInput& box(std::string_view name) const { return part<QETextInput>(name); }
    const std::string& typed(std::string_view name) const { return box(name).getText(); }
    LoginMgr& manager() const { return game.get<LoginMgr>(); }

    void buildGesture()
    {
        part<Node>("corner").onClick([this](const Touch&) {
            // On Windows a tap is enough; elsewhere it only opens the box in which the code must
            // be typed.
            game.device.platform->channelType() == "Windows" ? toggle() : box("code").startEditing();
        });
        box("code").onEdit(*this, [this](Edit edit) {
            // Compared after each change, so the panel turns as soon as the text matches, without
            // a confirmation.
            if (edit == Edit::changed && typed("code") == game.device.config.DEVELOPER_CODE)
                toggle();
        });
    }

    void toggle()
    {
        Node& panel = part<Node>("lgnOrRsgNode");
        // The row takes the panel's old state, so this must come before the panel flips;
        // afterwards exactly one of the two is visible.
        row_.visible(panel.visible());
        panel.visible(!panel.visible());
        const auto& views = game.device.features.views;
        // Made at the first toggle, and only if a view is registered under this name. Later
        // toggles find it in debugDot_ and just show or hide it along with the panel.
        if (const auto dot = views.find(GameScene::debugDot); dot != views.end() && !debugDot_) {
            std::unique_ptr<BaseView> made = dot->second(game);
            made->prepare();
            debugDot_ = addChild(std::move(made), 1);
        }
        if (debugDot_)
            debugDot_->visible(panel.visible());
    }

    void showRegister(bool shown)
    {
        part<Node>("registerNode").visible(shown);
        part<Node>("lgnOrRsgNode").visible(!shown);
        // The corner goes while the form is open, so that a tap there can't bring the login panel
        // over it.
        part<Node>("corner").visible(!shown);
    }

    void buildLogin()
    {
        label("flagHint").tr("dev_flag", game.device.config.UNLIMITED_ENERGY_FLAG);
        box("sp_cmd").onEdit(*this, [this](Edit edit) {
            // Waits for the end of the edit, or each half-typed name would be remembered as a
            // flag.
            if (edit == Edit::ended)
                setDebugFlag(game, typed("sp_cmd"));
        });
        const LoginMgr::Typed last = manager().getDefaultData();
        box("ipAddress").setText(last.server);
        box("ebxAccount").setText(last.account);
        // Without a remembered account the password stays empty too, and the login button does
        // nothing until one is typed.
        box("ebxPassword").setText(last.account.empty() ? "" : last.password);
        box("ipAddress").onEdit(*this, [this](Edit edit) {
            if (edit == Edit::ended)
                useLocalAddress(typed("ipAddress"));
        });
        button("login").onClicked([this] {
            if (!typed("ebxPassword").empty())
                signIn({.uid = typed("ebxAccount"), .pw = typed("ebxPassword"), .reg = 0}, typed("ipAddress"));
        });
        button("register").onClicked([this] { showRegister(true); });
    }

    void buildRegister()
    {
        button("goBack").onClicked([this] { showRegister(false); });
        button("random").onClicked([this] {
            const std::string name = randomAccount();
            // Nickname and account get the same name, and both password boxes the same text, so
            // that the comparison in submit holds.
            for (const char* each : {"ebxNickName", "rsgAccount"})
                box(each).setText(name);
            for (const char* each : {"rsgPassword", "rsgConfirmPassword"})
                box(each).setText(game.device.config.DEFAULT_PASSWORD);
        });
        button("submit").onClicked([this] { submit(); });
    }

    void submit()
    {
        const std::string& password = typed("rsgPassword");
        // Missing or unequal entries end this silently; only a password that is too short gets a
        // message.
        if (typed("ebxNickName").empty() || password.empty() || password != typed("rsgConfirmPassword"))
            return;
        if (password.size() < shortestPassword)
            return game.prompts->showMsg("dev_short_password");
        // Appended, so earlier accounts stay in the file. An entry is the server, the account and
        // an empty line, without the password.
        if (game.device.platform->channelType() == "Windows")
            std::ofstream("userName.txt", std::ios::app) << typed("rsgServer") << '\n' << typed("rsgAccount") << "\n\n";
        signIn({.uid = typed("rsgAccount"), .name = typed("ebxNickName"), .pw = password}, typed("rsgServer"));
    }

    void signIn(const LoginData& data, const std::string& server)
    {
        manager().setDefaultData({data.uid, data.pw, server});
        // The server must change before the login, which would otherwise go to the previous one.
        useLocalAddress(server);
        game.user.login(data);
    }

    void useLocalAddress(const std::string& text)
    {
        // An empty text leads back to the address the network had when these tools were made.
        // Otherwise the text is put behind the prefix, so typing 7 gives the prefix followed by 7.
        game.network.changeServer(text.empty() ? debug_server : game.device.config.DEVELOPER_NET_PREFIX + text);
        printInfo("the server is {}", game.network.serverUrl());
    }

    void buildTests()
    {
        // These refer to objects of the game, not to locals, so the handlers below may keep them
        // after this method returns.
        Platform& phone = *game.device.platform;
        const BuildConfig& config = game.device.config;
        button("voice").onClicked([this, &config] {
            // The flag flips first, so the first tap joins the room and the second leaves it. It
            // counts taps and doesn't ask the engine.
            VoiceEngine& voice = game.get<VoiceEngine>();
            (inVoiceRoom_ = !inVoiceRoom_) ? voice.joinConference(config.VOICE_TEST_ROOM)
                                           : voice.leaveConference(config.VOICE_TEST_ROOM);
        });
        button("voice").visible(game.get<VoiceEngine>().isSDKValid());
        // A token is a secret, so the log only hears whether one came.
        const auto tell = [](const std::optional<Platform::Account>& account, const std::string& fault) {
            printInfo("signed in: {}",
                      !account ? fault : account->id + (account->userToken.empty() ? "" : ", with a token"));
        };
        // tell is a local, so the handler takes it by copy.
        button("googleIn").onClicked([=, this, &phone] { phone.login(LoginType::LOGIN_WITH_GOOGLE, *this, tell); });
        button("googleOut").onClicked([&phone] { phone.logout(); });
        button("pay").onClicked([&phone] { phone.pay("pku1", "20"); });
        button("facebookIn").onClicked([this] { registerWithFacebook(); });
        button("facebookToken").onClicked([=, this, &phone] {
            phone.login(LoginType::LOGIN_WITH_FACEBOOK, *this, tell);
        });
        button("share").onClicked([&phone, &config] {
            constexpr auto object = "proxy.php?method=FacebookOGRealtimeAction.newobject&object_type=indexShare";
            phone.share({{"link", fmt::format("{}{}&lang=en&v=8&img_id=1", config.GROUP_PAGE_URL, object)}});
        });
        button("sendMsg").onClicked([&phone] { phone.sendMessageToFriend("tester", "A test from Vorquill"); });
    }

    void registerWithFacebook()
    {
        game.device.platform->login(LoginType::LOGIN_WITH_FACEBOOK, *this, [this](const auto& account, const auto&) {
            if (!account)
                return;
            // Returns to the game's own server first, and doesn't pass through signIn, so the
            // remembered entries of the form stay as they were.
            useLocalAddress("");
            game.user.login({.uid = account->id, .name = LoginMgr::guestName(), .pw = account->id});
        });
    }

    void toggleLog()
    {
        constexpr float lineHeight = 18;
        Node& panel = part<Node>("logPanel");
        // A second press uses an empty list, which hides the panel and clears its rows. A log
        // without lines leaves it hidden in the same way.
        const auto lines = panel.visible() ? std::deque<std::string>() : lastOfLog(game.device);
        panel.visible(!lines.empty());
        auto& scroll = part<UIScrollView>("log");
        scroll.content().removeAllChildren();
        // At least as high as the window: 100 lines need 1800, while 10 lines in a window of 400
        // still get 400.
        Size all{scroll.size().width, std::max(scroll.size().height, lineHeight * static_cast<float>(lines.size()))};
        for (float y = all.height; const std::string& line : lines) {
            QELabel& shown =
                scroll.content().add<QELabel>(QELabel::Options{.size = "qe_16"}).plain(line.substr(0, 400));
            // y falls by one line before each row is placed: in a height of 400 the oldest line
            // stands at 382 and the tenth at 220.
            shown.anchor(0, 0).pos(0, y -= lineHeight);
            all.width = std::max(all.width, shown.textSize().width);
        }
        scroll.contentSize(all);
        // The offset is what the content has beyond the window: 1400 for 1800 in a window of 400,
        // and 0 when everything fits.
        scroll.scrollTo({0, all.height - scroll.size().height});
    }

    Node& row_;
    std::function<void()> channelChanged_;
    const std::string debug_server; // where the game would go by itself
    Weak<Node> debugDot_;
    int taps_ = 0;
    bool inVoiceRoom_ = false;
};

}

void addDeveloperTools(View& login, Node& row, Node& version, std::function<void()> channelChanged)
{
    auto& tools = login.addPage(login, std::make_unique<DeveloperTools>(login.game, row, std::move(channelChanged)));
    // The page belongs to the login view; the handler holds only a reference, so the page must
    // last as long as the version can be tapped.
    version.touchMargin(12).onClick([&tools](const Touch&) { tools.versionTapped(); });
}

}
