/*
 * Puts a running battle on the screen as its observer. The constructor stacks the layers, watch()
 * empties the field and attaches it to the battle, and from then on the battle's calls drive it:
 * createTeam() adds a view to teams_, the other calls look it up through view() or viewOf() to
 * start movements, effects, numbers and sounds, and removeTeam() drops it. Frame by frame,
 * update() moves the teams on and lets the darkness follow dimmed_. The teams' raised flags, set
 * by raise(), tell whose bars stay visible in the dark.
 */
#include "battle/view/field_view.h"

#include "battle/model/battle_set_mgr.h"
#include "battle/view/battle_map.h"
#include "game/game.h"
#include "scene/shapes.h"

namespace vq
{

namespace
{

using Act = BattleHumanView::Act;
using Noise = BattleMusicMgr::Kind;
using Loss = BattleNumbers::Kind;

struct Flight : EffectLook {
    // Distance per second: launch() divides the length of the way by it.
    float speed = sim::projectileSpeed;
    // With 0.2 a flight of 300 rises 60 high.
    float arch = 0; // its height, as a part of its length
    static void fields(auto& f)
    {
        // The fields of the base come along, so a flight is written like any other look, with two
        // more fields.
        EffectLook::fields(f);
        f("speed", &Flight::speed);
        f("arch", &Flight::arch);
    }
};

// What a plain blow of a model looks like: "1" flies, "2" strikes. Soldiers go by their trajectory, "arrow" or "magic".
struct AttackLook {
    static constexpr auto table = "AttackAnimationConfig";

    // Either may be missing: launch() plays what there is.
    std::optional<Flight> flight;
    std::optional<EffectLook> hit;

    static void fields(auto& f)
    {
        f("1", &AttackLook::flight);
        f("2", &AttackLook::hit);
    }
};

Node& addDarkness(Node& figures)
{
    // Lies among the figures, so its order there decides who is darkened. The scale makes it 2496
    // by 1404, larger than the map.
    Node& darkness = figures.add<Box>(FieldSpace::mapSize, rgb(0x0a0612));
    return darkness.pos(FieldSpace::mapSize.vec() * 0.5f).setScale(1.3f).z(BattleTeamView::dimOrder).opacity(0);
}

}

// Members are initialised in the order of their declaration in the class, not of this list. There
// figures_ must precede darkness_ and marks_, under_ must precede effects_, marks_ must precede
// bright_, and kit must precede map_.
BattleFieldView::BattleFieldView(Game& game, BattleRun& run, FieldSpace itsSpace, const std::string& mapId)
    : space(itsSpace), kit(game.device.tables), game_(game), run_(run), set_(game.get<BattleSetMgr>()),
      scripts_(game.device.tables.get<ScriptLook>()), map_(add<BattleMap>(game.device.tables, mapId, kit)),
      under_(add<Node>()), figures_(add<Node>()), darkness_(addDarkness(figures_)),
      marks_(figures_.add<Node>().z(BattleTeamView::dimOrder + 1)), signs_(add<Node>()),
      effects_(add<EffectLayer>(&under_)), bright_(add<EffectLayer>(&marks_)), bars_(add<Node>()), names_(add<Node>()),
      numbers_(add<BattleNumbers>())
{
    addLayers();
    // In bright_ the weather outlasts watch(), which clears effects_ alone, and goes on while the
    // battle rests or the field is dark.
    for (const Show& show : static_cast<BattleMap&>(map_).weather())
        bright_.play(show);
    run.windUpBegan.bind(*this,
                         [this](const Team& team, const sim::SeenTeams& targets) { beginWindUp(team, targets); });
    run.windUpEnded.bind(*this, [this] { endWindUp(); });
}

BattleFieldView::~BattleFieldView() = default;

void BattleFieldView::addLayers()
{
    Node& ground = under_.add<Painter>([this](const Brush& brush) {
        // Two loops, so that the ground of one team can't cover the buffs of another.
        for (const auto& team : teams_)
            team->paintGround(brush, clock_);
        for (const auto& team : teams_)
            team->paintBuffs(brush, Storey::under);
    });
    // Below the effects that effects_ paints into the same node.
    ground.z(-1);
    signs_.add<Painter>([this](const Brush& brush) {
        for (const auto& team : teams_)
            team->paintBuffs(brush, Storey::above);
    });
    bars_.add<Painter>([this](const Brush& brush) {
        const Settings& chosen = game_.device.settings;
        // The switches are nested: without bloodBar there are no bars at all. The player's own
        // setting for soldiers doesn't touch `wounded`: with both switches on and the setting off,
        // soldiers is false and wounded true.
        const bool any = set_.isOn(BattleSwitch::bloodBar), soldiers = any && set_.isOn(BattleSwitch::soldierBlood);
        const BarChoice choice{.heroes = any && set_.isOn(BattleSwitch::heroBlood) && chosen.battleShowHeroHp,
                               .soldiers = soldiers && chosen.battleShowSoldierHp,
                               .wounded = soldiers};
        // The bars lie outside the figures and aren't faded by update(), so in the dark those of
        // teams that aren't raised are left out.
        for (const auto& team : teams_)
            if (team->raised || !dimmed_.held())
                team->paintBars(brush, choice);
    });
}

void BattleFieldView::watch()
{
    // Cleared before the battle gets its observer, so that teams it reports from then on are kept.
    teams_.clear();
    effects_.clear();
    run_.battle().setObserver(this);
}

void BattleFieldView::update(float seconds)
{
    constexpr float darkest = 150, darkening = 1400; // a second
    // While the battle rests, teams and cheers stand still, but clock_ and the darkness go on with
    // the real time.
    const float passed = run_.rests() ? 0 : seconds;
    clock_ += seconds;
    effects_.speed = run_.rests() ? 0 : 1;
    for (const auto& team : teams_) {
        team->update(passed);
        if (set_.debug.showBlood)
            team->showHp();
    }
    urgeOn(passed);
    // Full darkness comes after 150 / 1400, about 0.11 seconds, and goes as fast. Signs and
    // effects lie outside the figures and are faded separately, down to 255 - 150 = 105.
    const float dark =
        std::clamp(darkness_.opacity() + (dimmed_.held() ? darkening : -darkening) * seconds, 0.0f, darkest);
    darkness_.opacity(dark).visible(dark > 0);
    signs_.opacity(255 - dark);
    effects_.opacity(255 - dark);
}

// Soldiers who wait their turn cheer the fighters on, one here and one there.
void BattleFieldView::urgeOn(float seconds)
{
    constexpr float aSecond = 30;
    // At 60 frames a second the chance is 30 / 60 = 0.5 a frame, so there are about 30 tries a
    // second whatever the frame rate, but at most one a frame. At rest `seconds` is 0 and nobody
    // cheers.
    if (chance_() >= aSecond * seconds || teams_.empty())
        return;
    const BattleTeamView& team = *teams_[chance_.below(teams_.size())];
    // Numbers below heroNumber are soldiers, so the hero isn't picked. A try that meets a missing
    // figure or a team that isn't attacking is lost.
    const int soldier = static_cast<int>(chance_.below(heroNumber));
    if (BattleHumanView* human = team.figure(soldier); human && team.team.isAttacking())
        human->act(Act::urge, "cheer");
}

// The pointers hold until removeTeam() or watch() destroys the views.
std::vector<BattleTeamView*> BattleFieldView::teams() const
{
    std::vector<BattleTeamView*> all;
    for (const auto& team : teams_)
        all.push_back(team.get());
    return all;
}

// Teams are told apart by address. This is for callers whose team may have left and who can do
// without it; view() is for those to whom a missing team is an error.
BattleTeamView* BattleFieldView::viewOf(const Team& team) const
{
    const auto found = std::ranges::find_if(teams_, [&](const auto& each) { return &each->team == &team; });
    return found == teams_.end() ? nullptr : found->get();
}

BattleTeamView& BattleFieldView::view(const Team& team) const
{
    BattleTeamView* found = viewOf(team);
    require(found != nullptr, "a team that isn't on the field");
    return *found;
}

// What the camera should hold: the weighted mean of all teams with 1.3 deviations around it,
// joined with a box around each own team, so that none of these is lost however far off. Attacking
// teams count three times. With one of them at x = 400 and a resting one at 1000, the mean is 550,
// the variance 370000 - 302500 = 67500 and the reach about 1.3 * 260 = 338.
std::optional<Rect> BattleFieldView::focus() const
{
    constexpr float most = 1.3f;                 // of the teams stand within so many deviations
    constexpr Insets around{100, 130, 100, 215}; // for a team's own size, and the controls along the screen's edges
    const auto boxAround = [&](Vec2 middle, Vec2 reach) {
        return Rect{middle.x - reach.x - around.left, middle.y - reach.y - around.bottom,
                    2 * reach.x + around.left + around.right, 2 * reach.y + around.bottom + around.top};
    };
    Vec2 sum, squares;
    float weights = 0;
    Rect own;
    for (const auto& each : teams_) {
        const Vec2 at = each->middle();
        const float weight = each->team.isAttacking() ? 3 : 1;
        sum += at * weight;
        squares += at * at * weight;
        weights += weight;
        if (each->isOwn())
            own = own.unitedWith(boxAround(at, {}));
    }
    // Without teams there is nothing to look at, and the divisions below would fail.
    if (weights == 0)
        return std::nullopt;
    const Vec2 middle = sum * (1 / weights), variance = squares * (1 / weights) - middle * middle;
    // Rounding can push a variance of zero slightly below it, as with a single team, and the root
    // would then be no number.
    const Vec2 deviation{std::sqrt(std::max(variance.x, 0.0f)), std::sqrt(std::max(variance.y, 0.0f))};
    return own.unitedWith(boxAround(middle, deviation * most));
}

void BattleFieldView::raise(const sim::SeenTeams& teams)
{
    // Sets the flag of every team anew. Those in casting_ count as well, so another call during a
    // wind-up doesn't lower the caster.
    for (const auto& each : teams_)
        each->raised = std::ranges::count(teams, &each->team) + std::ranges::count(casting_, &each->team) > 0;
}

void BattleFieldView::setAttackingNum(int teams)
{
    set_.sounds.setAttackingNum(teams);
}

void BattleFieldView::battleEnd()
{
    // Every team of the winner's army must still have its view here.
    for (const Team* team : run_.battle().army(run_.state().statistics.winner)) {
        BattleTeamView& victor = view(*team);
        victor.cheer();
        if (victor.isOwn())
            effects_.play({.effect = &kit.get({"triumph"}), .at = victor.middle()});
    }
    ended.raise();
}

void BattleFieldView::createTeam(const Team& team)
{
    // The view refers to the team instead of copying it, which the search by address relies on. So
    // the team must outlive its view.
    teams_.push_back(std::make_unique<BattleTeamView>(
        team, BattleTeamView::Ground{space, figures_, bars_, game_.device.tables, teamMarks_}, chance_));
    if (!team.isTeam()) {
        const Effect& dust = kit.get({"quake", "earth"});
        effects_.play({.effect = &dust, .at = teams_.back()->middle(), .scale = 0.7f});
        set_.sounds.playEffectLimited({Noise::ultimate, dust.sound});
    }
    // Comes last, when view() already finds the team.
    teamCame.raise(*teams_.back());
}

void BattleFieldView::showCountDown(const Team& team, double seconds)
{
    view(team).showCountDown(seconds);
}

void BattleFieldView::setPosition(const Team& team, double seconds)
{
    view(team).setPositionByPoint(seconds);
    // A team whose soldiers are all dead moves without a sound.
    if (const int type = team.soldier.type; !team.alive.soldiers().empty())
        set_.sounds.playEffectLimited({Noise::move, fmt::format("soldier_{}_move", type), type});
}

void BattleFieldView::removeTeam(const Team& team)
{
    // Raised while the view still exists. Listeners must drop their pointers to it now, as the
    // next line destroys it.
    teamLeft.raise(view(team));
    std::erase_if(teams_, [&](const auto& each) { return &each->team == &team; });
}

void BattleFieldView::updateWallHp(const Team& wall, double damage)
{
    numbers_.show({view(wall).middle() + Vec2{0, 50}, damage, space.isOwn(wall) ? Loss::ownLoss : Loss::enemyLoss});
}

void BattleFieldView::setIndex(const Team& team, int human)
{
    constexpr double changingPlaces = 0.3;
    view(team).moveToSlot(human, changingPlaces);
}

void BattleFieldView::coverPos(const Team& team, int human, double seconds)
{
    view(team).moveToSlot(human, seconds);
}

void BattleFieldView::attack(const Team& team, int human, const Team& target, int victim, double delay)
{
    constexpr double swing = 0.3; // seconds until it is heard
    const BattleTeamView& attacker = view(team);
    attacker.figure(human)->act(Act::attack, "attack");
    // With the switch off a hero's blow is silent, too, since launch() plays its sound. Soldiers
    // are heard from here.
    if (set_.isOn(BattleSwitch::attackEffect))
        launch(attacker, human, view(target).chest(victim), static_cast<float>(delay));
    if (const int type = team.soldier.type; human != heroNumber)
        set_.sounds.playEffectLimited({.kind = Noise::atk,
                                       .name = fmt::format("soldier_{}_atk{}", type, chance_() < 0.5f ? "2" : ""),
                                       .soldierType = type,
                                       .delay = swing});
}

// What flies from a figure, and what its blow looks like where it lands.
void BattleFieldView::launch(const BattleTeamView& from, int human, Vec2 to, float delay)
{
    const bool isHero = human == heroNumber;
    const auto& looks = game_.device.tables.get<AttackLook>();
    // A hero's own model comes first. If it has no row, a hero without a trajectory takes "hero",
    // and everyone else the word for his trajectory.
    const AttackLook* look = isHero ? looks.find(modelOf(game_.device.tables, from.team.heroId, true)) : nullptr;
    const sim::Trajectory kind = from.team.unit(human).stats.tra;
    if (!look)
        look = looks.find(isHero && kind == sim::Trajectory::none ? "hero"
                                                                  : wordsOf(kind)[static_cast<std::size_t>(kind)]);
    if (!look)
        return;
    const Effect* heard = nullptr;
    // The chance of up to 0.08 seconds keeps a volley from leaving all at once. A delay of 0.5
    // gives an age between -0.5 and -0.42.
    Show show{.at = from.chest(human), .age = -delay + chance_.between(0, 0.08f), .flipped = from.facesFront()};
    if (look->flight) {
        heard = show.effect = &kit.get(*look->flight);
        show.way = to - show.at;
        // A way of 600 at speed 1200 takes 0.5 seconds. The lower bounds prevent a division by
        // zero and a time of 0, which Show would take as "once, for the effect's own length".
        show.lasts = std::max(show.way.length() / std::max(look->flight->speed, 1.0f), 0.05f);
        show.arch = show.way.length() * look->flight->arch;
        effects_.play(show);
    }
    if (look->hit) {
        const Effect& hit = kit.get(*look->hit);
        // Starts as the flight ends: an age of -0.45 and a flight of 0.5 seconds give -0.95.
        // Without a flight `lasts` is 0 and the blow comes at once.
        effects_.play({.effect = &hit, .at = to, .age = show.age - show.lasts, .flipped = show.flipped});
        heard = heard ? heard : &hit;
    }
    if (isHero && heard)
        set_.sounds.playEffectLimited({.kind = Noise::heroAtk, .name = heard->sound, .delay = delay - 0.2});
}

// Healing asks this as well, so it follows the settings for hurts.
bool BattleFieldView::showsNumbers(int human) const
{
    const Settings& chosen = game_.device.settings;
    return set_.isOn(BattleSwitch::dropBlood) &&
           (human == heroNumber ? chosen.battleShowHeroHurt : chosen.battleShowSoldierHurt);
}

void BattleFieldView::dropBlood(const Team& team, int human, double damage, sim::HitKind kind)
{
    // Indexed by sim::HitKind, so the order must match that of the enum.
    constexpr std::array<std::string_view, 4> words{"", "crit", "aegis", "dodge"};
    constexpr float barTime = 2, heavy = 1.5f;
    BattleTeamView& struck = view(team);
    BattleHumanView& figure = *struck.figure(human);
    const bool isHero = human == heroNumber;
    figure.act(Act::hurt, isHero || chance_() < 0.5f ? "hurt" : "hurt2");
    figure.barLeft = barTime;
    // Without damage the figure still flinches and shows its bar and word, but no hit. A critical
    // one on a hero is drawn at 1.6 * 1.5 = 2.4 times the size.
    if (damage > 0) {
        struck.strike(human);
        if (set_.isOn(BattleSwitch::attackEffect))
            effects_.play({.effect = &kit.get({"General_hit", "spark"}),
                           .at = struck.chest(human),
                           .scale = (isHero ? 1.6f : 1) * (kind == sim::HitKind::crit ? heavy : 1)});
    }
    if (showsNumbers(human))
        numbers_.show({struck.chest(human), damage, struck.isOwn() ? Loss::ownLoss : Loss::enemyLoss, isHero,
                       words[static_cast<std::size_t>(kind)]});
    // Three blows in ten on a soldier sound blocked, with one of block_01 to block_03. A hero
    // makes no sound here.
    if (const int type = team.soldier.type; !isHero)
        chance_() < 0.3f
            ? set_.sounds.playEffectLimited({Noise::block, fmt::format("block_0{}", 1 + chance_.below(3)), type})
            : set_.sounds.playEffectLimited({Noise::atked, fmt::format("soldier_{}_atked", type), type});
}

void BattleFieldView::addBlood(const Team& team, int human, double health)
{
    if (showsNumbers(human))
        numbers_.show({view(team).chest(human), health, Loss::healing, human == heroNumber});
}

void BattleFieldView::deadRemove(const Team& team, int human)
{
    const bool isHero = human == heroNumber;
    const bool rides = !isHero && team.soldier.type == static_cast<int>(sim::SoldierClass::cavalryman);
    // Before the view removes the figure, while its place can still be asked for.
    if (isHero)
        effects_.play({.effect = &kit.get({"hero_falls", "holy"}), .at = view(team).feet(human)});
    view(team).deadRemove(human, chance_() < 0.4f);
    set_.sounds.playEffectLimited({Noise::dead,
                                   fmt::format("die_{}_0{}", rides ? "horse" : "men", 1 + chance_.below(2)),
                                   isHero ? 0 : team.soldier.type});
}

void BattleFieldView::setPause(const Team& team, int human, bool frozen)
{
    view(team).figure(human)->setFrozen(frozen);
}

void BattleFieldView::addBuff(const Team& team, const sim::BuffRow& buff, bool heroOnly)
{
    const BuffLook* look = game_.device.tables.get<BuffLook>().find(buff.buffId);
    if (!look)
        printInfo("the buff {} has no look", buff.buffId);
    else if (set_.isOn(BattleSwitch::buffEffect))
        view(team).addBuff(buff.buffId, *look, heroOnly, kit);
    // Raised even when nothing is drawn, so that listeners can keep count: 1 here, -1 in
    // removeBuff().
    buffChanged.raise(view(team), buff, 1);
}

// A shield is seen for as long as it holds, whatever its buff does.
void BattleFieldView::removeBuff(const Team& team, const sim::BuffRow& buff, bool, int left)
{
    // If a shield's buff ends with 300 still to absorb, its look stays, though listeners are told
    // at once. endShield() takes it off later.
    if (left == 0 && (buff.effect.ab == 0 || team.absorbHurt <= 0 || run_.state().over))
        view(team).removeBuff(buff.buffId);
    buffChanged.raise(view(team), buff, -1);
}

void BattleFieldView::endShield(const Team& team)
{
    // The call doesn't say which buff gave the shield, so all buffs that absorb are taken off,
    // including those that the team may not have.
    for (const auto& [id, buff] : run_.tables().buffs)
        if (buff.effect.ab != 0)
            view(team).removeBuff(buff.buffId);
    effects_.play({.effect = &kit.get({"burst", "frost", "shard"}), .at = view(team).middle()});
}

void BattleFieldView::setSkillUnable(const Team& team, bool unable, double seconds)
{
    // A time of 0 stands for the end of the block.
    skillBlocked.raise(view(team), unable ? seconds : 0);
}

void BattleFieldView::say(const Team& team, std::string_view tips)
{
    // Depends on the switch for numbers alone, not on the player's settings for hurts.
    if (set_.isOn(BattleSwitch::dropBlood))
        numbers_.show({.at = view(team).middle(), .tips = tips});
}

}
