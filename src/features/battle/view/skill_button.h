#pragma once

#include "battle/view/effect_kit.h"
#include "sim/battle_team.h"
#include "ui/icons/icon.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

// The picture of a hero's skill: "SK503_H1" has "SK503_80_80".
std::string skillPicture(std::string_view skillId);
// A hero's head in the frame of his rank.
IconData heroIconOf(const sim::BattleTeam& team);

// One of the player's heroes at the lower edge of a battle: his head, health and anger. It blazes when his ultimate
// skill is ready, and darkens while he is kept from it and when he has fallen.
class SkillButtonView final : public Node
{
public:
    SkillButtonView(const sim::BattleTeam& team, EffectKit& kit);

    const sim::BattleTeam& team;

    bool isBlocked() const { return !team.hasHero() || team.invalid || team.noSkill > 0; }
    // Counts the seconds for which he is kept from his skill; 0 ends that.
    void setDisabled(double seconds);
    void skillExplosion();
    // Says that the skill would reach nobody.
    void tips();

    // `seconds` of the battle's time. It doesn't blaze when a tap would come too late. Tells the sound of what has just
    // begun, if anything.
    std::string_view update(float seconds, bool tooLate);

private:
    std::string_view flash(bool on);

    EffectKit& kit_;
    Node& body_;
    EffectLayer& behind_;
    QEIcons& head_;
    Sprite& skill_;
    QEProgressBar &blood_, &anger_;
    EffectLayer& before_;
    QELabel& countDown_;
    Weak<Node> bubble_;
    float blockedFor_ = 0;
    bool flashes_ = false, dark_ = false;
};

}
