/*
 * Draws the lord's corner and turns a touch on one of his skills into an order to the battle.
 * touched() steers it: begin() either releases the skill at once or opens aim_, checkTarget()
 * follows the finger and keeps aim_->target up to date, and end() closes the aim and releases the
 * skill if there is a target. While aim_ lives, it holds the battle's pause and the field's
 * darkness, so whatever empties it also lets both go.
 */
#include "battle/view/lord_controls.h"

#include "battle/view/skill_button.h"
#include "game/game.h"
#include "scene/shapes.h"
#include "ui/icons/player_head.h"

namespace vq
{

namespace
{

constexpr Vec2 headAt{54, 66}, cancelAt{65, 65};
constexpr std::array<Vec2, 3> buttonsAt{{{-10, 92}, {70, 62}, {94, -20}}}; // from the head
constexpr float cancelRadius = 145, teamReach = 80;

// These two are set down on a cell that checkLordWall() must allow, whatever their aim says, so
// checkTarget() asks this before it looks at the aim.
bool stands(const sim::LordSkillRow& skill)
{
    return skill.skid == sim::lordWall || skill.skid == sim::lordSummon;
}

TextOptions bold(const char* size, const char* colour = "white")
{
    return {.size = size, .color = colour, .face = "bold", .outline = "darkbrown", .outlineWidth = 2};
}

// What lies under the finger: the wall itself, or a ring as large as what the skill reaches.
Node& addHalo(Node& ground, const sim::LordSkillRow& skill)
{
    if (skill.skid == sim::lordWall)
        return ground.add<Sprite>("lord_wall").anchor(0.5f, 0.3f).opacity(200);
    const auto& effect = skill.effectSelf ? skill.effectSelf : skill.effectEnemy;
    // For an area the ring is as wide as width and length together, 24 points for each: 6 and 8
    // give 14, thus 336. Less than 10, or another aim, gives 240. An area skill must have one of
    // the two effects, as it is read here.
    const int cells = skill.select1 == sim::LordAim::area ? effect->areaWidth + effect->areaLength : 0;
    Node& halo = ground.add<Sprite>("lordHalos");
    return halo.setScale(static_cast<float>(std::max(cells, 10)) * 24 / halo.size().width);
}

std::string hintOf(sim::LordAim aim)
{
    return wordsOf(aim)[static_cast<std::size_t>(aim)];
}

// Above the heroes' buttons, where it covers no enemy and no banner.
Node& addHint(Node& parent, sim::LordAim aim, float room)
{
    TextOptions words = bold("qe_24", "grassgreen");
    words.text = hintOf(aim);
    words.wrap = room * 0.6f;
    auto& hint = parent.add<QELabel>(words);
    hint.add<Sprite>("toast")
        .size(hint.textSize().width + 180, hint.size().height + 14)
        .pos(hint.size().vec() * 0.5f)
        .z(-1);
    return hint.pos(room / 2 + 60, 152);
}

}

BattleLordButton::BattleLordButton(const sim::LordSkillRow* its)
    : skill(its), icon_(add<Sprite>(skill ? skillPicture(skill->skid) : "lord_slot")),
      cooling_(add<Progress>("lord_cooling", Progress::Fill::clockwise)), countDown_(add<QELabel>(bold("qe_25")))
{
    constexpr float side = 62;
    size(side, side);
    for (Node* part : std::array<Node*, 2>{&icon_, &cooling_})
        part->pos(side / 2, side / 2).setScale(side / 80);
    countDown_.pos(side / 2, side / 2);
    // A locked slot ends here, since name and cost are read from the skill. update() reads it too,
    // so it must not be called on a locked button.
    if (!skill) {
        opacity(150);
        return;
    }
    name(skill->skid);
    Node& cost = add<Sprite>("lord_cost").pos(side - 8, 6);
    cost.add<QELabel>(bold("qe_16")).plain(textOf(std::abs(skill->mp))).pos(cost.size().vec() * 0.5f);
}

void BattleLordButton::update(const sim::Battle& battle)
{
    const double left = battle.lordCoolDown(skill->skid);
    icon_.color(battle.checkLordEnergy(skill->skid) ? Color() : rgb(0x808080));
    // Five seconds left of 20 fill a quarter. The larger of the two divides, so a wait longer than
    // the skill's own stays at 100.
    cooling_.percent(left > 0 ? static_cast<float>(100 * left / std::max(skill->coolTime, left)) : 0);
    countDown_.visible(left > 0);
    // Rounded up, so that the last 0.2 seconds still show 1 and not 0.
    if (left > 0)
        countDown_.plain(std::to_string(static_cast<int>(std::ceil(left))));
}

LordControls::LordControls(Game& game, BattleRun& run, BattleFieldView& field, const std::map<std::string, int>& skills,
                           int head)
    : game_(game), run_(run), field_(field),
      cancel_(
          add<Disc>(cancelRadius, rgb(0xe02010).withAlpha(90)).border(rgb(0xff8069), 2).pos(cancelAt).visible(false))
{
    add<Sprite>("lord_ring_back").pos(headAt);
    energy_ = &add<Progress>("lordProgressBar", Progress::Fill::clockwise);
    energy_->pos(headAt);
    add<QEPlayerHead>(QEPlayerHead::Options{.round = true}).show(game, {.head = head}).size(72, 72).pos(headAt);
    add<Sprite>("purse").size(92, 30).setScale(0.85f).pos(headAt + Vec2{0, -48});
    energyLabel_ = &add<QELabel>(bold("qe_16", "#bfe9ff"));
    energyLabel_->name("energy").pos(headAt + Vec2{0, -47});

    // A beginner has no skills yet, and locks would only hide his soldiers.
    auto brought = skills.begin();
    for (Vec2 place : skills.empty() ? std::span<const Vec2>() : std::span<const Vec2>(buttonsAt)) {
        // The places are filled in the map's order. With two skills the third place gets a null
        // skill and is locked; a fourth skill would get no button.
        auto& button =
            add<BattleLordButton>(brought == skills.end() ? nullptr : run.battle().lordSkill(brought++->first));
        button.pos(headAt + place);
        // A locked button hears no touch and stays out of buttons_, which update() goes through.
        if (!button.skill)
            continue;
        button.onTouch([this, &button](Touch& touch) { return touched(button, touch); });
        buttons_.push_back(&button);
    }
    update();
}

void LordControls::update()
{
    const sim::BattleState& state = run_.state();
    // Ring and label are set anew when the whole number changes. The -1 at the start differs from
    // an energy of 0, so the first call fills them in.
    if (const auto energy = static_cast<int>(state.lordEnergy); std::exchange(shownEnergy_, energy) != energy) {
        energy_->percent(static_cast<float>(100 * state.lordEnergy / state.lordMaxEnergy));
        energyLabel_->plain(fmt::format("{}/{}", energy, state.lordMaxEnergy));
    }
    for (BattleLordButton* button : buttons_)
        button->update(run_.battle());
}

bool LordControls::touched(const BattleLordButton& button, Touch& touch)
{
    if (touch.began())
        return !touch.byWheel() && begin(*button.skill);
    // A second finger on another button doesn't disturb the aim. A touch that neither moved nor
    // ended was broken off, and closes the aim without a release.
    if (aim_ && aim_->skill == button.skill)
        touch.moved() ? checkTarget(touch.at()) : end(touch.ended());
    return true;
}

// False leaves the touch to the map.
bool LordControls::begin(const sim::LordSkillRow& skill)
{
    sim::Battle& battle = run_.battle();
    if (!obeys || aim_ || run_.state().over || battle.lordCoolDown(skill.skid) > 0)
        return false;
    if (!battle.checkLordEnergy(skill.skid)) {
        game_.prompts->showMsg("lord_energy");
        return false;
    }
    // No aim is opened here: the skill goes off with an empty target, and the battle's answer
    // decides whether the button keeps the touch.
    if (!skill.needsAim())
        return battle.releaseLord(skill.skid, {});
    // The halo stays hidden until the finger first moves, as there is no point to show it at
    // before.
    aim_ = Aim{&skill, run_.pause(), field_.dim(), &addHalo(field_.marks(), skill).visible(false),
               &addHint(*this, skill.select1, game_.stage.safeArea().width)};
    return true;
}

void LordControls::checkTarget(Vec2 finger)
{
    const sim::LordSkillRow& skill = *aim_->skill;
    // The finger is needed twice: in the field's coordinates for cells and teams, and further down
    // in those of this corner for the distance to the cancel disc.
    const Vec2 point = field_.fromWorld(finger);
    const sim::Cell cell = sim::getGridPointByPosition({point.x, point.y}, {});
    const bool outside = distance(fromWorld(finger), cancelAt) > cancelRadius;
    // What an area may strike, or a wall run into, stays in the light.
    sim::SeenTeams lit = skill.select1 == sim::LordAim::area ? run_.battle().army(2) : sim::SeenTeams();
    if (stands(skill))
        std::ranges::copy(run_.battle().army(1), std::back_inserter(lit));
    // For a skill aimed at a team this list is empty; teamAt() raises the one it finds afterwards,
    // so it has to come later.
    field_.raise(lit);
    // Back in the corner the target is dropped, not kept from before. The disc's centre is at 65,
    // 65, so a finger at 165, 165 is about 141 away and still within its 145.
    if (!outside)
        aim_->target.reset();
    else if (stands(skill))
        aim_->target = run_.battle().checkLordWall(cell) ? std::optional(sim::LordTarget{.cell = cell}) : std::nullopt;
    else if (skill.select1 == sim::LordAim::area)
        aim_->target = {.cell = cell, .worldP = sim::Point{finger.x, finger.y}};
    else
        aim_->target = teamAt(point, skill.select1 == sim::LordAim::ownTeam);
    aim_->halo->pos(point).visible(outside).color(aim_->target ? Color() : rgb(0xff4030));
    // Shown from the first move on, and end() takes it as the sign that the finger was dragged.
    cancel_.visible(true);
}

// The nearest team of a side within reach, which is raised out of the dark.
std::optional<sim::LordTarget> LordControls::teamAt(Vec2 point, bool own)
{
    constexpr Vec2 bodies{0, 20}; // a finger goes for them, not for the feet
    const sim::BattleTeam* nearest = nullptr;
    float reach = teamReach;
    // The reach shrinks to the distance of the best team so far, so a later one must be nearer
    // still. A team exactly 80 away is out of reach.
    for (const BattleTeamView* each : field_.teams())
        if (const float away = distance(each->middle() + bodies, point);
            each->team.isTeam() && each->isOwn() == own && away < reach) {
            nearest = &each->team;
            reach = away;
        }
    if (!nearest)
        return std::nullopt;
    field_.raise({nearest});
    return sim::LordTarget{.teamId = nearest->teamId};
}

void LordControls::end(bool releases)
{
    // aim_ is emptied first, but its holds live on in this local until the function returns: the
    // skill is released while the battle still rests.
    const Aim aim = *std::exchange(aim_, std::nullopt);
    // Read before the disc is hidden below. A mere tap gets the hint as a message, because it has
    // chosen no target.
    const bool onlyTapped = releases && !cancel_.visible();
    if (onlyTapped)
        game_.prompts->showMsg(hintOf(aim.skill->select1));
    // The references are weak, as the nodes belong to their parents and may be gone by now.
    for (const Weak<Node>& shown : {aim.halo, aim.hint})
        if (shown)
            shown->removeNow();
    cancel_.visible(false);
    field_.raise({});
    if (releases && aim.target)
        run_.battle().releaseLord(aim.skill->skid, *aim.target);
}

}
