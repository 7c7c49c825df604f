/*
 * Shows the player's castle as a scene: a valley of fixed size with sky, drifting clouds, land and
 * small animations, and the overlay above it. On entering, it asks the login manager for an update
 * reward and then tells listeners that the city was entered.
 */
#include "home/view/home.h"

#include "game/game_scene.h"
#include "game/plot_event.h"
#include "login/model/login_mgr.h"
#include "overlay/view/overlay.h"
#include "scene/animation.h"
#include "scene/tween.h"
#include "ui/icons/player_head.h"
#include "ui/view.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// The player's castle in its valley.
class CityScene final : public GameScene
{
public:
    CityScene(Game& its, const ViewArgs&) : GameScene(its, User::cityScene), valley_(add<Node>())
    {
        game.device.music.playMusic("castle");
        valley_.size(1140, 640).pos(game.stage.centre());
        onResize();
        valley_.add<Sprite>("home_sky").pos(570, 320);
        for (int cloud = 0; cloud < 5; ++cloud)
            drift(valley_.add<Sprite>(fmt::format("cloud_{}", cloud % 3 + 1)), cloud);
        // Added after the sky and the clouds, so that the clouds pass behind the land.
        valley_.add<Sprite>("home_land").pos(570, 320);
        // Pennants on the towers, and light on the river.
        constexpr std::pair<const char*, Vec2> moving[] = {
            {"flag_red", {581, 584}}, {"flag_blue", {453, 446}}, {"flag_blue", {721, 434}}, {"glint", {300, 40}},
            {"glint", {420, 78}},     {"glint", {700, 120}},     {"glint", {905, 160}},
        };
        for (const auto& [name, at] : moving)
            valley_.addChild(getPlayingAnimation(name)).pos(at);
        addOverlay(*this);
    }

protected:
    void onEnter() override
    {
        GameScene::onEnter();
        game.get<LoginMgr>().getUpdateReward(*this, [this](const Items& reward) {
            createMsgBox(game, {.text = "system_tips8", .type = MsgBoxType::eUpdateFinish, .reward_list = reward});
        });
        // Reading the flag also clears it, so the next entry no longer counts as the first.
        game.events.dispatchEvent({PlotEvent::EnterCity, {{"isFirst", std::exchange(game.user.newInCity, false)}}});
    }
    void setBackgroundVisible(bool seen) override { valley_.visible(seen); }
    // The larger ratio wins, so the valley covers the screen without gaps; it is never shrunk. A
    // screen of 1280 by 640 gives about 1.12, one of 1000 by 600 stays at 1.
    void onResize() override { valley_.setScale(std::max({1.0f, size().width / 1140, size().height / 640})); }

private:
    static void drift(Sprite& cloud, int number)
    {
        // Each round ends where it began, because the position wraps at `way`; so the loop shows
        // no jump. The clouds start 270 apart. Number 4 starts at -120 + 1080 = 960, moves at
        // speed 9 and flies at 540 - 38 = 502.
        constexpr float from = -120, way = 1380;
        const float ahead = static_cast<float>(number) * 270;
        const float speed = 6 + static_cast<float>(number % 3) * 3;
        const float height = 540 - static_cast<float>(number * 37 % 110);
        cloud.pos(from + ahead, height);
        cloud.run(forever(tween(way / speed, nothingDone, [ahead, height](Node& node, float, float part) {
            node.pos(from + std::fmod(ahead + part * way, way), height);
        })));
    }

    Node& valley_;
};

}

void registerHome(Features& features)
{
    features.scene<CityScene>(User::cityScene, {"home_sky", "home_land", "home"});
}

}
