/*
 * Shows the sign-in screen. LoginScene opens LoginView, which asks LoginMgr for a way to sign in
 * without asking the player. If there is one, the login starts by itself behind hidden buttons;
 * otherwise the player chooses among the services on offer. registerLogin makes the manager, the
 * scene, the view and two steps of the tour known to the program.
 */
#include "login/view/login.h"

#include "login/model/login_mgr.h"
#include "ui/message_box.h"

namespace vq
{

namespace
{

using LoginType = Platform::LoginType;

// Lets the player in as he came last, or asks him how he wants to come.
class LoginView final : public View
{
public:
    explicit LoginView(Game& its) : View(its, "login") {}

    void build() override
    {
        const BuildConfig::Version& version = game.device.config.VERSION;
        label("version").plain(fmt::format("v{}({})", version.bigVersion, version.updVersion));
        for (const auto& [type, name] : buttons)
            button(name).onClicked([this, type = type] { choose(type); });
        // Also brings the buttons back after an automatic login has failed, for which show had
        // hidden them.
        game.events.addTaskListener(*this, "M_HandleLoginError", [this](const TaskEvent&) { offer(); });
    }

    void show(const ViewArgs&) override
    {
        const auto last = manager().automatic();
        if (!last)
            return offer();
        for (const auto& [type, name] : buttons)
            button(name).visible(false);
        // Once the scene stands, so that whatever comes back finds it.
        performWithDelay([this, last] { manager().login(*last); }, 0);
    }

private:
    // Ties each way to its button in the layout. The order on the screen comes from offered(), not
    // from here.
    static constexpr std::pair<LoginType, const char*> buttons[] = {
        {LoginType::LOGIN_WITH_GOOGLE, "google"},
        {LoginType::LOGIN_WITH_FACEBOOK, "facebook"},
        {LoginType::LOGIN_WITH_VK, "vk"},
        {LoginType::LOGIN_WITH_NONE, "guest"},
    };

    LoginMgr& manager() { return game.get<LoginMgr>(); }

    // A guest hears first what he gives up by not signing in, where he has the choice.
    void choose(LoginType type)
    {
        // With fewer than two ways on offer there is no other to recommend, so the guest goes
        // straight in.
        if (type != LoginType::LOGIN_WITH_NONE || manager().offered().size() < 2)
            return manager().login(type);
        const std::string text = tr("system_tips5") + "<br/>" + tr("system_tips6") + "<br/>" + tr("system_tips7");
        createMsgBox(game, {.text = text, .btns = {{.text = "word_EG", .confirms = true}}}, *this,
                     [this](const MsgBoxAnswer& answer) {
                         // Any other answer leaves the buttons as they are, and he can choose
                         // again.
                         if (answer.confirmed)
                             manager().login(LoginType::LOGIN_WITH_NONE);
                     });
    }

    // The buttons of this channel, spread evenly over the screen.
    void offer()
    {
        const auto offers = manager().offered();
        for (const auto& [type, name] : buttons) {
            const auto place = std::find(offers.begin(), offers.end(), type);
            QEButton& each = button(name);
            each.visible(place != offers.end());
            // Counts from 1, so that a gap stays at both edges: two offers on a width of 900 stand
            // at 300 and 600. A button not on offer gets the number after the last, which puts it
            // at the right edge, unseen.
            const auto number = static_cast<float>(place - offers.begin() + 1);
            each.pos(size().width * number / static_cast<float>(offers.size() + 1), each.pos().y);
        }
    }
};

class LoginScene final : public BaseScene
{
public:
    LoginScene(Game& its, const ViewArgs&) : BaseScene(its, "LoginScene")
    {
        game.device.music.playMusic("plot_bg");
        views.open("app.login.LoginView");
    }
};

}

void registerLogin(Features& features)
{
    features.manager<LoginMgr>();
    features.scene<LoginScene>("LoginScene");
    features.view<LoginView>("app.login.LoginView");
    features.tour.push_back({.name = "sign-in", .show = [](Game&) {}, .atSignIn = true});
    features.tour.push_back({.name = "sign-in-guest",
                             .show =
                                 [](Game& game) {
                                     // Needs the login view on top, since the button is looked up
                                     // in the topmost view.
                                     const Node* guest = game.scenes.getScene()->views.top()->child("guest");
                                     game.stage.tap(guest->worldBounds().centre());
                                 },
                             .atSignIn = true});
}

}
