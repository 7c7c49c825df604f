#pragma once

#include "battle/view/effect_kit.h"
#include "prologue/model/story.h"
#include "scene/figure.h"

namespace vq
{

class Game;

// The night over the city's map, the fires on its walls, and with `army` the enemy before them, as story_siege sets
// them. Whatever burns or flies is brighter than the night.
class Siege final : public Node
{
public:
    Siege(Game& game, Node& map, bool army);

    void burn(Vec2 at, float scale = 1);
    // The troops run up, mages and archers begin to shoot.
    void startAttack();
    // The catapults begin their endless fire.
    void Boom();
    Signal<> stoneLanded;

private:
    struct Group {
        const BesiegerRow& row;
        std::vector<Figure*> figures;
    };

    void fallNight();
    void shine(Vec2 at, float width, Color colour);
    void addGroup(const BesiegerRow& row);
    void advance(const Group& group);
    void shootForEver(Figure& figure, const BesiegerRow& row, double firstDelay);
    void shoot(const Figure& figure, const BesiegerRow& row);
    void magicEffect(Vec2 from, Vec2 to);
    void arrowEffect(Vec2 from, Vec2 to);
    void catapultEffect(Vec2 from, Vec2 to);

    Game& game_;
    Node& map_;
    EffectKit kit_;
    EffectLayer& effects_;
    std::vector<Group> groups_;
};

}
