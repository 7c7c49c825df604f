#include "login/view/login.h"

#include "ui/view.h"

namespace vq
{

namespace
{

// Asks the player how he wants to come in.
class LoginView final : public View
{
public:
    explicit LoginView(Game& its) : View(its, "login") {}

    void build() override
    {
        button("guest").onClicked([this] { game.user.login({.uid = "guest", .name = "lord1", .pw = "guest"}); });
    }
};

class LoginScene final : public BaseScene
{
public:
    LoginScene(Game& its, const ViewArgs&) : BaseScene(its, "LoginScene") { views.open("app.login.LoginView"); }
};

}

void registerLogin(Features& features)
{
    features.scene<LoginScene>("LoginScene");
    features.view<LoginView>("app.login.LoginView");
    features.stop("sign-in", [](Game&) {});
}

}
