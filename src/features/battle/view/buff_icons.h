#pragma once

#include "scene/node.h"

#include <map>

namespace vq
{

namespace sim
{
struct BattleTeam;
}

// The buffs that lie on one camp, in a column at its edge of the screen, each with the most stacks that any one team
// has of it. A finger on one tells what it does.
class BuffIconColumn final : public Node
{
public:
    // `room`: the height that the column may take; where that is short, the icons stand closer together.
    explicit BuffIconColumn(float room) : room_(room) {}

    void change(const sim::BattleTeam& team, const std::string& buffId, int stacks);
    // A team that leaves takes its buffs along.
    void forget(const sim::BattleTeam& team);
    int getBuffMaxLevel(const std::string& buffId) const;

private:
    void refresh(const std::string& buffId);
    Node& addIcon(const std::string& buffId);

    float room_;
    std::map<std::string, std::map<const sim::BattleTeam*, int>> stacks_;
    Weak<Node> tips_;
};

}
