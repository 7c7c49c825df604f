#include "login/view/login.h"

#include "analytics/model/log_mgr.h"
#include "login/model/login_mgr.h"
#include "login/view/developer.h"
#include "prologue/view/prologue.h"
#include "scene/particles.h"
#include "ui/named.h"
#include "ui/widgets/text_input.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

using LoginType = Platform::LoginType;

constexpr const char* loginView = "app.login.LoginView";

// Asks for the code with which a player of QQ's own pages brings his castle to this device.
class QQBindingView final : public View
{
public:
    explicit QQBindingView(Game& its) : View(its, "qq_binding") {}

    void build() override
    {
        button("ok").onClicked([this] {
            closeView();
            game.get<LoginMgr>().loginWithQQ(part<QETextInput>("code").getText());
        });
    }
};

// Asks a guest who has several castles on this device which he wants.
class CastlesView final : public View
{
public:
    explicit CastlesView(Game& its) : View(its, "castles") {}

    void show(const ViewArgs& args) override
    {
        const auto castles = args.as<std::vector<GuestCastle>>();
        label("closed").visible(!std::ranges::all_of(castles, &GuestCastle::opens));
        list("castles").show(castles, [this](ListRow& row, const GuestCastle& castle) {
            const bool isKnown = !castle.lord.empty();
            row.button("castle")
                .setLabelString(isKnown ? tr("serverlist_select_tips6", castle.lord, castle.lv)
                                        : "login_castle_earlier")
                .setIsEnabled(castle.opens)
                .onClicked([this, account = castle.account] {
                    closeView();
                    game.get<LoginMgr>().enterCastle(account);
                });
        });
    }
};

// Lets the player in as he came last, or asks him how he wants to come.
class LoginView final : public View
{
public:
    explicit LoginView(Game& its) : View(its, "login") {}

    void build() override
    {
        game.tracking.StartUpApp();
        game.get<LogMgr>(); // it hears of a new player from his first step on
        const BuildConfig::Version& version = game.device.config.VERSION;
        label("version").plain(fmt::format("v{}({})", version.bigVersion, version.updVersion));
        hideLastUser();
        Node& meadow = part<Node>("meadow");
        meadow.add<Particles>("story_motes").size(meadow.size()).pos(meadow.size().vec() * 0.5f).name("fireflies");
        for (const auto& [type, name] : buttons)
            button(name).onClicked([this, type = type] { choose(type); });
        button("qq").onClicked([this] { chooseQQ(); });
        part<Node>("bugs").onClick(
            [this](const Touch&) { game.device.platform->openUrl(game.device.config.GROUP_PAGE_URL); });
        game.events.addTaskListener(*this, "M_HandleLoginError", [this](const TaskEvent&) { offer(); });
        if (game.device.config.isDeveloperBuild())
            addDeveloperTools(*this, part<Node>("row"), label("version"), [this] { offer(); });
    }

    void show(const ViewArgs&) override
    {
        const Device& device = game.device;
        part<Node>("bugs").visible(!device.config.GROUP_PAGE_URL.empty() && device.platform->channelType() != "Russia");
        const auto last = manager().automatic();
        if (!last)
            return offer();
        for (const char* name : row)
            button(name).visible(false);
        // Once the scene stands, so that whatever comes back finds it.
        performWithDelay([this, last] { manager().login(*last); }, 0);
    }

private:
    static constexpr std::pair<LoginType, const char*> buttons[] = {
        {LoginType::LOGIN_WITH_GOOGLE, "google"},
        {LoginType::LOGIN_WITH_FACEBOOK, "facebook"},
        {LoginType::LOGIN_WITH_VK, "vk"},
        {LoginType::LOGIN_WITH_NONE, "guest"},
    };
    static constexpr const char* row[] = {"google", "facebook", "vk", "qq", "guest"}; // from left to right

    LoginMgr& manager() { return game.get<LoginMgr>(); }

    // Support asks a player who can't get in to tap the version a few times and to send them what appears.
    void hideLastUser()
    {
        constexpr int tapsToShow = 5;
        Node& line = part<Node>("lastUser").visible(false);
        const Value stored = game.device.local.getData(User::lastUserId);
        const std::string id = stored.is_string() ? stored.get<std::string>() : "";
        if (id.empty())
            return;
        label("lastUserId").plain(named("setUp_type_3_10", id));
        button("copy").onClicked([this, id] { game.device.platform->copy2Clipboard(id); });
        label("version").touchMargin(12).onClick(
            [&line, taps = 0](const Touch&) mutable { line.visible(++taps >= tapsToShow); });
    }

    // A guest hears first what he gives up by not signing in, where he has the choice. A player who was a guest last
    // time knows that, but may think that any account opens his castle.
    void choose(LoginType type)
    {
        const std::optional<int> last = game.device.settings.lastLoginType;
        const bool wasGuest = game.device.local.getData(User::lastUserId) == "";
        if (type != LoginType::LOGIN_WITH_NONE && wasGuest && last != static_cast<int>(type)) {
            askToConfirm(game, {.text = "login_leaves_guest", .type = MsgBoxType::eQuery}, *this,
                         [this, type] { manager().login(type); });
            return;
        }
        const bool knows = last == static_cast<int>(LoginType::LOGIN_WITH_NONE);
        if (type != LoginType::LOGIN_WITH_NONE || manager().offered().size() < 2 || knows)
            return manager().login(type);
        const std::string text = tr("system_tips5") + "<br/>" + tr("system_tips6") + "<br/>" + tr("system_tips7");
        askToConfirm(game, {.text = text, .btns = {{.text = "word_EG", .confirms = true}}}, *this,
                     [this] { manager().login(LoginType::LOGIN_WITH_NONE); });
    }

    void chooseQQ()
    {
        if (manager().needsQQCode())
            game.scenes.getScene()->openView(LoginMgr::qqBindingView);
        else
            manager().loginWithQQ();
    }

    // Shows the buttons of this channel.
    void offer()
    {
        const auto offers = manager().offered();
        for (const auto& [type, name] : buttons)
            button(name).visible(std::find(offers.begin(), offers.end(), type) != offers.end());
        button("qq").visible(manager().offersQQ());
        spread();
    }

    // Those that are shown stand evenly over the screen.
    void spread()
    {
        std::vector<QEButton*> shown;
        for (const char* name : row)
            if (button(name).visible())
                shown.push_back(&button(name));
        const float step = size().width / static_cast<float>(shown.size() + 1);
        for (std::size_t i = 0; i < shown.size(); ++i)
            shown[i]->pos(step * static_cast<float>(i + 1), shown[i]->pos().y);
    }

    void onResize() override
    {
        View::onResize();
        if (stage())
            spread();
    }
};

// The sign-in with its music. To a new account it plays the opening before the game goes on.
class LoginScene final : public BaseScene
{
public:
    LoginScene(Game& its, const ViewArgs&) : BaseScene(its, "LoginScene")
    {
        game.device.music.playMusic("castle");
        openView(loginView);
        listenForOpening(*this);
    }
};

}

void registerLogin(Features& features)
{
    features.target("view_facebook",
                    [](Game& game, const Value&) { game.device.platform->openUrl(game.device.config.GROUP_PAGE_URL); });
    features.manager<LoginMgr>();
    features.scene<LoginScene>("LoginScene",
                               {"ui", "login*", "particles", "large_MH1", "large_MH5", "large_MH16", "large_MH28"},
                               {"loading_back", "army"});
    features.view<LoginView>(loginView);
    features.view<QQBindingView>(LoginMgr::qqBindingView);
    features.view<CastlesView>(LoginMgr::castlesView);
}

}
