#pragma once

#include "city/view/map/valley.h"
#include "scene/figure.h"

// Who is about on the city's map. Ways are points of the map.

namespace vq
{

class Game;

using Way = std::vector<Vec2>;

inline constexpr float soldierScale = 0.56f, heroScale = 0.62f;
std::string soldierModel(int troopType);

// Somebody who goes along a way, turns at its corners, and passes before and behind what stands there.
class Walker : public Figure
{
public:
    static constexpr float marching = 100; // units a second

    Walker(std::string_view model, float scale, float speed = marching);

    // He is seen from the end of the delay on. At the end of the way he leaves, unless he is to stay.
    void moveSequence(const Way& way, std::function<void()> arrived = {}, double delay = 0, bool stays = false);
    // There and back again, with a rest at each end.
    void stroll(Way way);

private:
    ActionPtr along(const Way& way);

    float speed_;
};

// Steps along the streets, each from the point before it; `rise` is how far it leads up or down the map.
namespace step
{
constexpr Vec2 down(float rise)
{
    return {0, -rise};
}
constexpr Vec2 leftUp(float rise)
{
    return {-2 * rise, rise};
}
constexpr Vec2 leftDown(float rise)
{
    return {-2 * rise, -rise};
}
constexpr Vec2 rightUp(float rise)
{
    return {2.236068f * rise, rise};
}
constexpr Vec2 rightDown(float rise)
{
    return {2 * rise, -rise};
}
}
Way wayFrom(Vec2 start, const std::vector<Vec2>& steps);

// From the front corner of a barracks' slot to the parade ground.
Way marchFrom(int slot, Vec2 start);
// Four new soldiers go that way; `arrived` follows when the first is there.
void marchOut(Node& map, const Way& way, int troopType, std::function<void()> arrived);

// The guard that walks the avenue and the townsfolk, for as long as the map lives.
void addPeople(Node& map, Tables& tables);
// The coach with the island's reward, whenever there is one.
void addCoach(Game& game, Node& map);

void addFire(Node& parent, Vec2 at);

}
