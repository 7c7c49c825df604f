/*
 * Shows a guest his game's identity and its links, and lets him choose another network to come in
 * with. Both views share one BindAccountMgr, which holds the links and does the signing in.
 * AccountPage draws its rows anew when a link or `known` changes, and its buttons call toggle().
 * ChangeAccountView goes straight to changeAccount() for a linked network, and puts a question
 * before it for any other.
 */
#include "setting/view/account.h"

#include "lord/model/lord_mgr.h"
#include "setting/model/bind_account_mgr.h"
#include "ui/icons/player_head.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/view.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

constexpr const char* changeAccountView = "app.View.setting.ChangeAccountView";

// Network::name is a text key for Facebook and Google but the plain name for VK, so the lookup has
// to bear a name that is no key.
std::string nameOf(const Network& network)
{
    return LangManager::current().tryGet(network.name);
}

// Who a guest is, and the networks to which he can link his game.
class AccountPage final : public View
{
public:
    explicit AccountPage(Game& its) : View(its, "setting_account"), accounts_(its.get<BindAccountMgr>()) {}

    void build() override
    {
        const Lord& lord = game.get<UserLordMgr>().lord;
        part<QEPlayerHead>("head").show(game, {.img = lord.img, .head = lord.head});
        label("name").tr("setting_name", lord.name.get());
        label("server").plain(named("word_theServer", readWire<std::string>(game.user.actorInfo.zone)));
        label("id").tr("setting_id", lord.uid);
        button("change").onClicked([this] { game.scenes.getScene()->openViewEx(changeAccountView); });

        // Both bindings are made before the links are asked for, so that the answer finds the page
        // listening.
        accounts_.bindInfo.binding_data.bindUpdate(*this, [this](const std::string&, bool) { refresh(); });
        accounts_.known.bind(*this, [this](bool) { refresh(); });
        accounts_.getBindInfo();
    }

private:
    void refresh()
    {
        const bool linked = accounts_.haveBindAccount();
        label("state").setString(linked ? "Mobile_Accsetting_10" : "Mobile_Accsetting_11");
        // Before the answer is in, an empty array would read as "not linked", so the line stays
        // hidden until then.
        label("state").color(colorOf(linked ? "darkgreen" : "darkorange")).visible(accounts_.known);
        list("networks").show(accounts_.networks(), [this](ListRow& row, const Network& network) {
            const bool bound = accounts_.haveBindThisPlatform(network.code);
            row.picture("icon").picture(network.icon);
            row.button("link").visible(!bound);
            row.button("unlink").visible(bound);
            // Only the button that shows gets a text and an action, so each change of a link needs
            // a new refresh(). It stays disabled until the links are known, because toggle()
            // chooses between linking and unlinking by them.
            row.button(bound ? "unlink" : "link")
                .setLabelString(nameOf(network) + tr(bound ? "Mobile_Accsetting_7" : "Mobile_Accsetting_8"))
                .setIsEnabled(accounts_.known)
                .onClicked([this, network] { accounts_.toggle(network); });
        });
    }

    BindAccountMgr& accounts_;
};

// With which network the player wants to come in from now on. A guest's game that isn't linked to it would be out of
// his reach then, so he is asked first.
class ChangeAccountView final : public View
{
public:
    explicit ChangeAccountView(Game& its) : View(its, "change_account"), accounts_(its.get<BindAccountMgr>()) {}

    void build() override
    {
        list("networks").show(accounts_.networks(), [this](ListRow& row, const Network& network) {
            row.picture("icon").picture(network.icon);
            // The list is built from a temporary vector, so the handler keeps its own copy of the
            // network.
            row.button("choose").setLabelString(network.name).onClicked([this, network] { choose(network); });
        });
    }

private:
    void choose(const Network& network)
    {
        // A linked network leads back to this same game, so there is nothing to warn of.
        if (accounts_.haveBindThisPlatform(network.code))
            return accounts_.changeAccount(network);
        const std::string name = nameOf(network);
        createMsgBox(game,
                     {.text = tr("setting_account_unlinked", name),
                      .btns = {{.text = name + tr("Mobile_Accsetting_8"), .confirms = true},
                               {.text = "Mobile_Accsetting_13", .style = "red"}}},
                     *this, [this, network](const MsgBoxAnswer& answer) {
                         // Tag 0 chooses neither way: nothing is changed and the window stays
                         // open.
                         if (answer.btnTag == 0)
                             return;
                         // The red button goes ahead without a link, and the game restarts.
                         if (!answer.confirmed)
                             return accounts_.changeAccount(network);
                         // The confirming button only links; to change over, the player has to
                         // choose the network again afterwards. The window can close at once,
                         // since the callback of the sign-in holds the manager and not this view.
                         accounts_.toggle(network);
                         closeView();
                     });
    }

    BindAccountMgr& accounts_;
};

}

// The page's name is in the header because the settings window uses it for a tab; the other view
// is opened only from the page.
void registerAccount(Features& features)
{
    features.manager<BindAccountMgr>();
    features.view<AccountPage>(accountPage);
    features.view<ChangeAccountView>(changeAccountView);
}

}
