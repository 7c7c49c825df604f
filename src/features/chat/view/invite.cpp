#include "chat/view/invite.h"

#include "game/game_scene.h"
#include "game/scene_ids.h"
#include "lord/model/lord_mgr.h"
#include "mail/model/mail_mgr.h"
#include "ui/icons/player_head.h"
#include "ui/view.h"

namespace vq
{

namespace
{

constexpr const char* shareView = "app.View.Camelot.ShareView";

// What is told to friends in a social network, and the words around it.
struct ShareText {
    static constexpr auto table = "share_FB";

    std::string title, content, btn_key;
    std::string share_key; // for the network itself
    int replace = 0;

    static void fields(auto& f)
    {
        f("title", &ShareText::title, needed), f("content", &ShareText::content, needed);
        f("btn_key", &ShareText::btn_key, needed), f("share_key", &ShareText::share_key);
        f("replace", &ShareText::replace);
    }
};

// Asks the player to invite his friends, and shows for how many there is still a chair.
class ShareView final : public View
{
public:
    explicit ShareView(Game& its) : View(its, "share") {}

    void show(const ViewArgs& args) override
    {
        const ShareText& text = game.device.tables.get<ShareText>().at(std::to_string(args.as<int>()));
        setTitleName(text.title);
        label("content").setString(text.content);
        button("invite").setLabelString(text.btn_key).onClicked([this] {
            game.device.platform->inviteFriend(Value::object());
        });
        part<Node>("told").visible(false);
        game.get<MailMgr>().getFriend({}, *this, [this](const Friends& all) {
            part<Node>("told").visible(true);
            showChairs(all.friends_no_user ? all.friends_no_user->count : 1);
        });
    }

private:
    void showChairs(int friends)
    {
        constexpr int most = 5;
        constexpr float pitch = 78;
        const int chairs = std::clamp(friends, 0, most);
        for (int chair = 0; chair < chairs; ++chair)
            part<Node>("chairs").add<QEPlayerHead>().show(game, {}).size(68, 68).pos(
                pitch * (float(chair) - float(chairs - 1) / 2), 0);
    }
};

// Asks the player to bring his friends, if his store has a way to invite them and he is no beginner any more.
void askForFriends(GameScene& hub)
{
    constexpr int oldEnough = 12, aboutFriends = 4;
    Game& game = hub.game;
    if (game.device.local.get(firstEnterCamelot) != 1)
        return;
    game.device.local.set(firstEnterCamelot, 0);
    const std::string store = game.device.platform->channelType();
    const bool canInvite = store == "GooglePlay" || store == "Orvandel" || store == "Russia";
    if (canInvite && game.get<UserLordMgr>().lord.lv > oldEnough)
        game.scenes.openSeq(shareView, aboutFriends);
}

}

void registerInvite(Features& features)
{
    features.view<ShareView>(shareView);
    features.inEveryScene.push_back([](GameScene& scene) {
        if (scene.getSceneId() == hubScene)
            askForFriends(scene);
    });
}

}
