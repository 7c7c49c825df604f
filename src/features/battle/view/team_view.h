#pragma once

#include "battle/view/buff_view.h"
#include "battle/view/field_space.h"
#include "battle/view/human_view.h"

namespace vq
{

class QELabel;

// The hero's number among the humans of a team: it comes after those of its soldiers.
constexpr int heroNumber = sim::HumanSet::hero;

// The figure of a hero "H1", or of soldiers "S2" or "S2_4".
std::string modelOf(Tables& tables, const std::string& unitId, bool isHero);
// The sound with which a hero answers wherever he is called: a few notes of his own. Monsters have none.
std::string voiceOf(Tables& tables, const std::string& heroId);

// The pictures that all teams are marked with.
struct TeamMarks {
    Picture disc, heroRing, barBack, bar, star, arrow;
    std::array<Picture, 6> ranks; // by quality

    TeamMarks();
};

// Which health bars are shown.
struct BarChoice {
    bool heroes = true, soldiers = false, wounded = true;
};

// What stands on the field for a team, a summoned monster or a wall: its figures, their bars and the signs of its
// buffs. The figures of all teams stand in one node, the lower before the higher; the rest is painted below and above.
class BattleTeamView
{
public:
    // Figures of a raised team stand above what dims the field.
    static constexpr int dimOrder = 10'000;

    struct Ground {
        FieldSpace space;
        Node& figures;
        Node& signs;
        Tables& tables;
        const TeamMarks& marks;
    };
    BattleTeamView(const sim::BattleTeam& team, const Ground& ground, Chances& chance);
    BattleTeamView(const BattleTeamView&) = delete;
    ~BattleTeamView();

    const sim::BattleTeam& team;

    bool isOwn() const { return ground_.space.isOwn(team); }
    bool facesFront() const { return ground_.space.facesFront(team); }
    Vec2 middle() const { return place_.at; }
    // Null for the dead, and for a wall.
    BattleHumanView* figure(int human) const { return human < 0 ? nullptr : figures_[static_cast<std::size_t>(human)]; }
    BattleHumanView* hero() const { return figure(sim::HumanSet::hero); }
    // Where a figure stands; the middle for one who isn't there.
    Vec2 feet(int human) const;
    // Where blows hit a figure, and where its own shots leave it.
    Vec2 chest(int human) const;

    void setPositionByPoint(double seconds);
    void moveToSlot(int human, double seconds);
    void deadRemove(int human, bool knockedBack);
    void showCountDown(double seconds) { timeLeft_ = static_cast<float>(seconds); }
    // Pushes one back who was struck.
    void strike(int human);
    // They turn to the player and rejoice.
    void cheer();

    void addBuff(const std::string& buffId, const BuffLook& look, bool heroOnly, EffectKit& kit);
    void removeBuff(std::string_view buffId);

    bool raised = false;
    bool posing = false;    // its hero moves although the battle rests
    bool pointedAt = false; // by the guide

    // For developers.
    void dye(float hue, Color colour);
    void showHp();

    // `seconds` of the battle's time: none while it rests.
    void update(float seconds);
    void paintGround(const Brush& brush, float clock) const;
    void paintBuffs(const Brush& brush, Storey storey) const;
    void paintBars(const Brush& brush, BarChoice choice) const;

private:
    void addFigure(int human, Chances& chance);
    void dress();
    int orderAt(Vec2 place) const;
    void updateCountDown(float seconds);
    void paintBar(const Brush& brush, Vec2 centre, Size size, double part, Color colour) const;
    void paintHeroBar(const Brush& brush, Vec2 centre) const;

    const Ground ground_;
    std::array<BattleHumanView*, sim::HumanSet::size> figures_{};
    Node* wall_ = nullptr;
    QELabel* countDown_ = nullptr;
    Glide place_{.left = -1};
    BuffViews buffs_;
    std::optional<float> timeLeft_;
    bool rejoices_ = false;
    float afloat_ = 0;      // seconds
    float shownHealth_ = 0; // of the hero: it follows his health, so that a loss is seen
    int quality_ = 0;
};

}
