/*
 * Shows a skill from wind-up to landing: the field darkens and the hero poses, then scripts,
 * blessings, sounds and the skill's name are played at the teams it reaches. beginWindUp() and
 * endWindUp() enclose the dark time and share casting_, windUpDim_ and the teams' posing flags, so
 * each beginning needs its end. Heroes' scripts go through showSkill(), lords' skills straight to
 * playScript(), which turns a planned script into shows in effects_ and sounds with the same
 * delay.
 */
#include "battle/model/battle_set_mgr.h"
#include "battle/view/field_view.h"
#include "game/game.h"
#include "ui/widgets/label.h"

// What the field shows of the skills of heroes and lords.

namespace vq
{

namespace
{

using Act = BattleHumanView::Act;

// A skill for a hero alone meets him, any other the middle of his team.
Vec2 aimAt(const BattleTeamView& team, const sim::SkillEffect& effect)
{
    return effect.target.starts_with("hero") ? team.feet(heroNumber) : team.middle();
}

}

// The setting battleLordSkillAni works against the display: while it is on, nothing is shown here,
// and pose() stops before the hero moves.
bool BattleFieldView::showsSkills() const
{
    return set_.isOn(BattleSwitch::heroEffect) && !game_.device.settings.battleLordSkillAni;
}

// The field darkens around the hero and those whom he is about to reach.
void BattleFieldView::beginWindUp(const Team& team, const sim::SeenTeams& targets)
{
    // casting_ has to be filled before raise(), which adds it to whatever list it gets. So the
    // empty list raises just the caster and his targets.
    casting_ = targets;
    casting_.push_back(&team);
    raise({});
    windUpDim_ = dim();
    view(team).posing = true;
    // Played in bright_, since update() fades effects_ while the field is dark. The team must have
    // an sk3.
    pose(view(team), *team.sk3, bright_);
}

void BattleFieldView::endWindUp()
{
    windUpDim_.release();
    // Emptied before raise({}), or the caster and his targets would stay raised.
    casting_.clear();
    raise({});
    // The call doesn't say whose wind-up has ended, so the flag is cleared for every team.
    for (const auto& team : teams_)
        team->posing = false;
}

void BattleFieldView::useSkill(const Team& team, const sim::Skill& skill, sim::SkillCause cause)
{
    if (cause == sim::SkillCause::turn || cause == sim::SkillCause::anger)
        pose(view(team), skill, effects_);
}

void BattleFieldView::pose(BattleTeamView& team, const sim::Skill& skill, EffectLayer& layer)
{
    // Compared by address: a copy of sk3 would pass for a plain skill.
    const bool isUltimate = &skill == team.team.sk3;
    // Raised ahead of the returns below, so listeners hear of an ultimate even if the hero is gone
    // or his animation is switched off.
    if (isUltimate)
        ultimateUsed.raise(team, *skill.row);
    if (!team.hero() || game_.device.settings.battleLordSkillAni)
        return;
    team.hero()->act(Act::skill, isUltimate ? "skill" : "attack");
    if (isUltimate)
        team.hero()->grow();
    // With just the heroEffect switch off, the hero still acts and grows, but without the
    // gathering and its sounds.
    if (!showsSkills())
        return;
    // A pointer to it may go into the show, as effects live as long as the kit.
    const Effect& gathering = kit.get({isUltimate ? "gasGathering" : "charge", scripts_.at(skill.row->skid).colour});
    layer.play({.effect = &gathering, .at = team.feet(heroNumber)});
    const auto sound = [&](std::string_view name) {
        set_.sounds.playEffectLimited(
            {.kind = BattleMusicMgr::Kind::ultimate, .name = name, .skillType = skill.row->type});
    };
    sound(gathering.sound);
    if (isUltimate)
        sound(voiceOf(game_.device.tables, team.team.heroId));
}

void BattleFieldView::setNormalScale(const Team& team)
{
    if (BattleHumanView* hero = view(team).hero())
        hero->setNormalScale();
}

void BattleFieldView::showHeroEffect(const Team& team, const sim::Skill& skill, std::span<const Team* const> friends,
                                     std::span<const Team* const> enemies, double seconds)
{
    if (showsSkills())
        showSkill(view(team), *skill.row, friends, enemies, seconds);
}

// The script is for those whom the skill is meant for. Where the skill strikes enemies and helps friends, too, the
// friends get a blessing in its colour.
void BattleFieldView::showSkill(const BattleTeamView& caster, const sim::SkillRow& skill,
                                std::span<const Team* const> friends, std::span<const Team* const> enemies,
                                double seconds)
{
    Cast cast{
        .from = caster.feet(heroNumber), .facesFront = caster.facesFront(), .landsAfter = static_cast<float>(seconds)};
    // A skill without effectEnemy is meant for friends and must then have effectSelf.
    for (const Team* target : skill.effectEnemy ? enemies : friends)
        if (const BattleTeamView* reached = viewOf(*target)) { // who was aimed at may have fallen since
            cast.to = aimAt(*reached, skill.effectEnemy ? *skill.effectEnemy : *skill.effectSelf);
            playScript(skill.skid, cast, skill.type);
            // Cleared after the first team that is still on the field, not the first in the list:
            // if that one has fallen, the next counts as first.
            cast.isFirst = false;
        }
    // Friends may be given along with effectEnemy only if effectSelf is set, too. The negative age
    // holds the blessing back until the skill lands: with 1.2 seconds it starts at -1.2.
    for (const Team* target : friends)
        if (const BattleTeamView* reached = viewOf(*target); reached && skill.effectEnemy)
            effects_.play({.effect = &kit.get({"blessing", scripts_.at(skill.skid).colour}),
                           .at = aimAt(*reached, *skill.effectSelf),
                           .age = -cast.landsAfter});
    callOut(caster, skill);
}

// Names that are called out at one place stand one above the other.
void BattleFieldView::callOut(const BattleTeamView& team, const sim::SkillRow& skill)
{
    constexpr int ultimate = 3;
    const bool isUltimate = skill.type == ultimate;
    auto& name = names_.add<QELabel>(TextOptions{.text = "name_" + skill.skid,
                                                 .size = isUltimate ? "qe_24" : "qe_16",
                                                 .color = team.isOwn() ? "#d5efff" : "#ffd9c9",
                                                 .face = "bold",
                                                 .outline = team.isOwn() ? "#10346e" : "#5c0f13",
                                                 .outlineWidth = 2.5f});
    // Without a hero a height of 100 is assumed, so the name stands 142 above his place.
    Vec2 place = team.feet(heroNumber) + Vec2{0, (team.hero() ? team.hero()->height() : 100) + 42};
    // The new name is already among the children and has to be left out. Each older one that
    // overlaps pushes the place up to one name's height above it: with a height of 30 and an old
    // name at 300, the new one goes to 330, where the next child is compared with it.
    for (const auto& other : names_.children())
        if (const Vec2 apart = other->pos() - place; other.get() != &name && std::abs(apart.y) < name.size().height &&
                                                     std::abs(apart.x) < (other->size().width + name.size().width) / 2)
            place.y = other->pos().y + name.size().height;
    name.pos(place).setScale(0.5f);
    // Takes 0.15 + 0.7 + 0.3 = 1.15 seconds and rises by 34. The removal at the end keeps old
    // names from pushing up new ones.
    name.run(sequence(ease(Ease::backOut, scaleTo(0.15, 1)), moveBy(0.7, {0, 14}),
                      together(moveBy(0.3, {0, 20}), fadeOut(0.3)), removal()));
}

void BattleFieldView::playScript(const std::string& id, const Cast& cast, int skillType)
{
    const ScriptLook* script = scripts_.find(id);
    if (!script)
        return;
    // A step may be a sound alone, without an effect. An age of -0.5 means a start in half a
    // second, so the sound gets a delay of 0.5.
    for (const auto& [show, sound] : planScript(kit, *script, cast)) {
        if (show.effect)
            effects_.play(show);
        set_.sounds.playEffectLimited(
            {.kind = BattleMusicMgr::Kind::ultimate, .name = sound, .skillType = skillType, .delay = -show.age});
    }
}

void BattleFieldView::showLordEffect(const sim::LordSkillRow& skill, const Team& target, double seconds)
{
    // view() demands that the target is still on the field, whereas showSkill() passes over teams
    // that have left.
    playScript("Lord_" + skill.skid,
               {.to = view(target).middle(), .facesFront = space.mirrored, .landsAfter = static_cast<float>(seconds)},
               0);
}

// Shown at the cell that the skill has struck: a replay doesn't know where the finger was.
void BattleFieldView::showLordArea(const sim::LordSkillRow& skill, const sim::LordTarget& target)
{
    // The skill must have a cell. space.at() turns its column round for one who watches from camp
    // 2.
    playScript("Lord_" + skill.skid, {.to = space.at(*target.cell), .facesFront = space.mirrored}, 0);
    shaken.raise();
}

void BattleFieldView::fall(const Team& team)
{
    // A team that has left is passed over. The soldiers are those alive in the battle, and each of
    // them must still have a figure.
    if (const BattleTeamView* struck = viewOf(team))
        for (int human : team.alive.soldiers())
            struck->figure(human)->act(Act::fall, "float");
}

}
