#pragma once

#include "scene/node.h"

namespace vq
{

class Game;

// What the player can do about a point that isn't his: look for another rival, spy on the guards, attack. It spies by
// itself, and its buttons wait for that. It stands on the point and is as large however near the map is.
class ResBuildMenu : public Node
{
public:
    enum class Choice { refresh = 1, scan, crusade };

    ResBuildMenu(Game& game, std::string point);

    Signal<Choice> chosen;

    void appear(float mapScale);
    // What it takes of the screen then, from its position.
    static const Rect place;

private:
    void addButton(Choice choice, const char* picture, const char* text, Vec2 at);
    void showReport();

    Game& game_;
    const std::string point_;
    std::vector<class QEButton*> buttons_;
    Node& power_;
};

}
