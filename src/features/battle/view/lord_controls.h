#pragma once

#include "battle/view/field_view.h"
#include "scene/progress.h"
#include "ui/widgets/label.h"

namespace vq
{

// One of the lord's three skills: locked when he has brought none, grey while his energy is short, and dark with a
// countdown while it cools down.
class BattleLordButton final : public Node
{
public:
    explicit BattleLordButton(const sim::LordSkillRow* skill);

    const sim::LordSkillRow* const skill;

    void update(const sim::Battle& battle);

private:
    Sprite& icon_;
    Progress& cooling_;
    QELabel& countDown_;
};

// The lord in the lower left corner: his head in a ring of energy, and his skills around it. One that needs an aim is
// dragged on the field, while the battle rests; back in the corner it is given up.
class LordControls final : public Node
{
public:
    LordControls(Game& game, BattleRun& run, BattleFieldView& field, const std::map<std::string, int>& skills,
                 int head);

    bool obeys = true; // not in a replay

    void update();

private:
    struct Aim {
        const sim::LordSkillRow* skill;
        Hold pause, dim;
        Weak<Node> halo, hint;
        std::optional<sim::LordTarget> target;
    };

    bool touched(const BattleLordButton& button, Touch& touch);
    bool begin(const sim::LordSkillRow& skill);
    void checkTarget(Vec2 finger);
    std::optional<sim::LordTarget> teamAt(Vec2 point, bool own);
    void end(bool releases);

    Game& game_;
    BattleRun& run_;
    BattleFieldView& field_;
    Node& cancel_;
    Progress* energy_;
    QELabel* energyLabel_;
    int shownEnergy_ = -1;
    std::vector<BattleLordButton*> buttons_;
    std::optional<Aim> aim_;
};

}
