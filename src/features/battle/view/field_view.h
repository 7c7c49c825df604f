#pragma once

#include "battle/model/battle_run.h"
#include "battle/view/numbers.h"
#include "battle/view/skill_player.h"
#include "battle/view/team_view.h"

namespace vq
{

class BattleSetMgr;
class Game;

// The battle as one sees it on its map: it hears the fight and answers with figures, effects, numbers and sounds. It
// changes nothing, and passes on what the controls around it have to know.
class BattleFieldView final : public Node, private sim::BattleObserver
{
public:
    BattleFieldView(Game& game, BattleRun& run, FieldSpace space, const std::string& mapId);
    ~BattleFieldView() override;

    const FieldSpace space;
    EffectKit kit;

    // Shows the battle as it stands, in place of what it showed before, and from then on all that happens.
    void watch();
    // Call it in each frame, after the run's own update.
    void update(float seconds);

    std::vector<BattleTeamView*> teams() const;
    BattleTeamView* viewOf(const sim::BattleTeam& team) const;
    // What is worth seeing: the thick of the fight, and both armies on their way there.
    std::optional<Rect> focus() const;

    // Darkens all but the raised teams while it is kept.
    [[nodiscard]] Hold dim() { return dimmed_.take(); }
    void raise(const sim::SeenTeams& teams);
    // What lies on the ground but above the darkness: the lord's aim.
    Node& marks() { return marks_; }

    // A hero's skill, as the fight has it shown.
    void showSkill(const BattleTeamView& caster, const sim::SkillRow& skill,
                   std::span<const sim::BattleTeam* const> friends, std::span<const sim::BattleTeam* const> enemies,
                   double seconds);

    Signal<const BattleTeamView&> teamCame, teamLeft, angerChanged;
    Signal<const BattleTeamView&, const sim::SkillRow&> ultimateUsed;
    Signal<const BattleTeamView&, double /*seconds*/> skillBlocked;
    Signal<const BattleTeamView&, const sim::BuffRow&, int /*change*/> buffChanged;
    Signal<const sim::BattleTeam&, const sim::BattleTeam* /*target*/> met; // without a target it goes round
    Signal<> arenaBegan, secondPassed, shaken, ended;

private:
    using Team = sim::BattleTeam;

    // field_view.cpp: teams, blows and buffs.
    void setArena() override { arenaBegan.raise(); }
    void updateUI() override { secondPassed.raise(); }
    void setAttackingNum(int teams) override;
    void battleEnd() override;
    void createTeam(const Team&) override;
    void showCountDown(const Team&, double seconds) override;
    void setPosition(const Team&, double seconds) override;
    void dispatchMeet(const Team& team, const Team& target) override { met.raise(team, &target); }
    void dispatchSurround(const Team& team) override { met.raise(team, nullptr); }
    void removeTeam(const Team&) override;
    void updateWallHp(const Team&, double damage) override;
    void setIndex(const Team&, int human) override;
    void coverPos(const Team&, int human, double seconds) override;
    void attack(const Team&, int human, const Team& target, int victim, double delay) override;
    void dropBlood(const Team&, int human, double damage, sim::HitKind) override;
    void addBlood(const Team&, int human, double health) override;
    void deadRemove(const Team&, int human) override;
    void setPause(const Team&, int human, bool frozen) override;
    void setAnger(const Team& team) override { angerChanged.raise(view(team)); }
    void addBuff(const Team&, const sim::BuffRow&, bool heroOnly) override;
    void removeBuff(const Team&, const sim::BuffRow&, bool heroOnly, int left) override;
    void setSkillUnable(const Team&, bool unable, double seconds) override;
    void immune(const Team& team) override { say(team, "immune"); }
    void absorb(const Team& team) override { say(team, "absorb"); }
    void endShield(const Team&) override;

    BattleTeamView& view(const Team& team) const;
    void addLayers();
    void urgeOn(float seconds);
    void launch(const BattleTeamView& from, int human, Vec2 to, float delay);
    void say(const Team& team, std::string_view tips);
    bool showsNumbers(int human) const;

    // field_skills.cpp
    void useSkill(const Team&, const sim::Skill&, sim::SkillCause) override;
    void setNormalScale(const Team&) override;
    void showHeroEffect(const Team&, const sim::Skill&, std::span<const Team* const> friends,
                        std::span<const Team* const> enemies, double seconds) override;
    void showLordEffect(const sim::LordSkillRow&, const Team& target, double seconds) override;
    void showLordArea(const sim::LordSkillRow&, const sim::LordTarget&) override;
    void fall(const Team&) override;
    void shakeScreen() override { shaken.raise(); }

    void beginWindUp(const Team& team, const sim::SeenTeams& targets);
    void endWindUp();
    void pose(BattleTeamView& team, const sim::Skill& skill, EffectLayer& layer);
    void callOut(const BattleTeamView& team, const sim::SkillRow& skill);
    void playScript(const std::string& id, const Cast& cast, int skillType);
    bool showsSkills() const;

    Game& game_;
    BattleRun& run_;
    BattleSetMgr& set_;
    const Table<ScriptLook>& scripts_;
    const TeamMarks teamMarks_;
    Chances chance_{7};
    float clock_ = 0;

    Node &map_, &under_, &figures_, &darkness_, &marks_, &signs_;
    EffectLayer& effects_; // of the fight: they stand still while it rests, so that every hit meets its damage
    EffectLayer& bright_;  // the weather and wind-ups, which go on
    Node &bars_, &names_;
    BattleNumbers& numbers_;

    std::vector<std::unique_ptr<BattleTeamView>> teams_;
    sim::SeenTeams casting_; // the hero who winds up and his targets: they stay in the light while the lord aims, too
    Holds dimmed_;
    Hold windUpDim_;
};

}
