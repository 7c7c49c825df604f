#pragma once

#include "battle/view/painter.h"
#include "ui/maps/pan_map.h"

namespace vq
{

// Looks at the battle map, which is larger than the screen. The player drags and pinches it; when he leaves it alone,
// it may follow the fighting.
class BattleCamera final : public PanMap
{
public:
    static constexpr float usualSpeed = 400; // units a second

    BattleCamera();

    // The map and all on it go in here. Its points are the camera's, too.
    Node& content() { return content_; }
    void lookAt(Vec2 point, Move move = {});
    Vec2 getLookAt() const { return PanMap::getLookAt() - home; }

    // Brings a point of the map to the middle of the screen, as far as the map's edges allow. Whoever waits for it
    // hears of the move's end also when another one takes its place.
    void moveScreen(Vec2 point, float speed = usualSpeed, Hold meanwhile = {});
    // Keeps a part of the map in the picture, as near as it can be seen whole. It waits while another move is under
    // way, and for a while after the player has moved the map. The first call jumps there.
    void follow(const Rect& part, float seconds);
    void shakeScreen();

    bool stays = false; // for developers: only fingers move it

private:
    // Land beside the map, for screens so wide that both armies can't be seen whole without it.
    static constexpr Vec2 home{150, 0};

    void onEnter() override;

    Node& content_;
    Vec2 drift_; // its speed while it follows
    float zoom_ = 0;
    float inHand_ = 0; // seconds for which it stays where the player has left it
    bool looked_ = false;
    Chances chance_{1};
};

}
