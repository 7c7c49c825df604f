/*
 * Shows one team of the fight, a summoned monster or a wall, and paints its marks, buffs and bars.
 * The constructor makes figures for the living and places them with update(0); later calls of
 * update() have to come before painting, since the paint methods are const and read the positions,
 * the floating time and the shown health it leaves. A figure's own place is an offset from the
 * team's middle, and both glide independently, so a march and a change of slots can overlap.
 * Figures, wall and countdown sit in nodes handed in through Ground, so the destructor has to take
 * them out.
 */
#include "battle/view/team_view.h"

#include "core/levels.h"
#include "core/time_text.h"
#include "hero/rules/hero.h"
#include "scene/gpu/filters.h"
#include "scene/sprite.h"
#include "ui/widgets/label.h"

#include <numbers>

namespace vq
{

namespace
{

using Place = BuffLook::Place;
using Func = BuffLook::Func;

constexpr float heroSize = 0.98f, soldierSize = 0.8f, monsterSize = 1.25f;
constexpr Color ownColour = rgb(0x3fa9ff), enemyColour = rgb(0xff3b2a);
constexpr Color ownHealth = rgb(0x6fe03a), enemyHealth = rgb(0xff4a35), angerColour = rgb(0xffc933);

struct ModelRow {
    std::string model;
    static void fields(auto& f) { f("model", &ModelRow::model, needed); }
};

}

std::string modelOf(Tables& tables, const std::string& unitId, bool isHero)
{
    const auto& rows = tables.get<ModelRow>(isHero ? "hero" : "soldier");
    const ModelRow* row = rows.find(unitId);
    // Soldiers without a row of their own borrow the first of their kind: "S2_4" and plain "S2"
    // both become "S2_1". Without an underscore find() gives npos, and substr() keeps the whole
    // id.
    if (!row && !isHero)
        row = rows.find(unitId.substr(0, unitId.find('_')) + "_1");
    return row ? row->model : std::string();
}

std::string voiceOf(Tables& tables, const std::string& heroId)
{
    // An id that begins with H but has no row among the heroes gives an empty string too.
    return heroId.starts_with('H') && tables.get<ModelRow>("hero").find(heroId) ? heroId : "";
}

TeamMarks::TeamMarks()
{
    Pictures& pictures = Pictures::current();
    disc = pictures.get("fx_disc");
    heroRing = pictures.get("fx_hero_ring");
    barBack = pictures.get("fx_plain");
    bar = pictures.get("fx_bar");
    star = pictures.get("fx_small_star");
    arrow = pictures.get("GuideArrow");
    // The names count from 1 and the array from 0, so quality q lies at q - 1, as paintHeroBar()
    // expects.
    for (std::size_t i = 0; i < ranks.size(); ++i)
        ranks[i] = pictures.get(fmt::format("fx_rank_{}", i + 1));
}

BattleTeamView::BattleTeamView(const sim::BattleTeam& shown, const Ground& ground, Chances& chance)
    : team(shown), ground_(ground)
{
    // Has to come before the wall is placed, because middle() reads it.
    place_.at = ground_.space.middle(team.point);
    for (int human : team.alive)
        addFigure(human, chance);
    if (!team.isTeam()) {
        wall_ = &ground_.figures.add<Sprite>("lord_wall").anchor(0.5f, 0.3f).pos(middle()).setScale(1, 0.1f);
        wall_->run(ease(Ease::backOut, scaleTo(0.35, 1)));
    }
    // Without a rank quality_ stays 0, and paintHeroBar() leaves the badge out; a rank that is
    // found is held within 1 to 6, the range of the pictures.
    if (team.record && team.record->militaryLv)
        if (const auto* rank = reachedRow(ground_.tables.get<MilitaryQuality>(), *team.record->militaryLv))
            quality_ = std::clamp(rank->quality, 1, static_cast<int>(ground_.marks.ranks.size()));
    // No time passes, but the figures get position, order and facing before the first frame, and
    // shownHealth_ goes from 0 straight to the hero's health.
    update(0);
}

BattleTeamView::~BattleTeamView()
{
    // The fallen are no longer in the array: deadRemove() has left them to their own ending, which
    // this must not cut short.
    for (Node* figure : figures_)
        if (figure)
            figure->removeNow();
    if (countDown_)
        countDown_->removeNow();
    if (wall_)
        wall_->run(sequence(together(scaleTo(0.3, 1, 0.2f), fadeOut(0.3)), removal()));
}

void BattleTeamView::addFigure(int human, Chances& chance)
{
    const bool isHero = human == heroNumber;
    // A monster who leads his kind has their model, and stands out by his size.
    const bool isCaptain = isHero && ground_.tables.get<ModelRow>("soldier").find(team.heroId + "_1");
    // A soldier's model comes from team.record, so a team without a record may have nobody alive
    // but its hero. Such a hero stands at 1.25, as a captain does, while a captain's soldiers keep
    // their 0.8.
    auto& figure = ground_.figures.add<BattleHumanView>(
        modelOf(ground_.tables, isHero ? team.heroId : team.record->soldier.id, isHero),
        isHero    ? ""
        : isOwn() ? "blue"
                  : "red",
        !team.record || isCaptain ? monsterSize
        : isHero                  ? heroSize
                                  : soldierSize,
        chance());
    // An offset, not a position: update() adds the team's middle.
    figure.place.at = ground_.space.offset(team.slot[static_cast<std::size_t>(human)]);
    figures_[static_cast<std::size_t>(human)] = &figure;
}

Vec2 BattleTeamView::feet(int human) const
{
    const BattleHumanView* shown = figure(human);
    return shown ? shown->pos() : middle();
}

Vec2 BattleTeamView::chest(int human) const
{
    return feet(human) + Vec2{0, human == heroNumber ? 60.0f : 30.0f};
}

void BattleTeamView::setPositionByPoint(double seconds)
{
    place_.to(ground_.space.middle(team.point), static_cast<float>(seconds));
}

void BattleTeamView::moveToSlot(int human, double seconds)
{
    const Vec2 slot = ground_.space.offset(team.slot[static_cast<std::size_t>(human)]);
    // Shifts of 4 or less are dropped, since update() would otherwise report the figure as moving
    // for a step that hardly shows.
    if (BattleHumanView* shown = figure(human); shown && distance(shown->place.at, slot) > 4)
        shown->place.to(slot, static_cast<float>(seconds));
}

void BattleTeamView::deadRemove(int human, bool knockedBack)
{
    constexpr Vec2 knock{75, 42};
    // With the place emptied first, figure() gives null from now on: update() and the paint
    // methods pass over the fallen, and a second call for him ends here. The node itself stays in
    // the scene for die().
    BattleHumanView* shown = std::exchange(figures_[static_cast<std::size_t>(human)], nullptr);
    if (!shown)
        return;
    // Sets him on the ground without recoil or floating height, as update() won't place him any
    // more.
    shown->pos(middle() + shown->place.at).removeAllChildren();
    shown->die(knock * (!knockedBack ? 0 : facesFront() ? 1 : -1));
}

void BattleTeamView::strike(int human)
{
    constexpr Vec2 push{7, 4};
    figure(human)->jolt(push * (facesFront() ? 1 : -1));
}

void BattleTeamView::cheer()
{
    // Nothing takes this back, so from here on update() turns the team to the front, whatever its
    // camp or march would ask for.
    rejoices_ = true;
    for (BattleHumanView* shown : figures_)
        if (shown)
            shown->rejoice();
}

void BattleTeamView::addBuff(const std::string& buffId, const BuffLook& look, bool heroOnly, EffectKit& kit)
{
    buffs_.add(buffId, look, heroOnly, kit);
    dress();
}

void BattleTeamView::removeBuff(std::string_view buffId)
{
    buffs_.remove(buffId);
    dress();
}

void BattleTeamView::dress()
{
    // Worked out afresh from the buffs in force, once for the soldiers and once for the hero, with
    // the bool as index. Filter and colour are set even if no buff asks for them, which clears
    // what a removed buff has left and also what dye() has put on.
    const std::array filters{buffs_.filter(false), buffs_.filter(true)};
    for (int human = 0; human <= heroNumber; ++human)
        if (BattleHumanView* shown = figure(human)) {
            const bool isHero = human == heroNumber;
            shown->filter(filters[isHero]).color(buffs_.does(Func::poison, isHero) ? rgb(0xc0ffa0) : Color());
        }
}

void BattleTeamView::dye(float hue, Color colour)
{
    for (BattleHumanView* shown : figures_)
        if (shown)
            shown->filter(hueFilter(hue)).color(colour);
}

void BattleTeamView::showHp()
{
    for (int human : team.alive)
        if (BattleHumanView* shown = figure(human)) {
            // The first child is taken for the label, so nothing else may be hung on a figure
            // ahead of it.
            if (shown->children().empty())
                shown->add<Label>("", 12).pos(shown->point("feet") + Vec2{0, 60});
            static_cast<Label&>(*shown->children().front())
                .text(fmt::format("{:.0f}/{:.0f}", team.hp[static_cast<std::size_t>(human)], team.unit(human).maxHp));
        }
}

// Whoever stands lower gets the higher number: y = 350 gives 950 and y = 300 gives 958.
int BattleTeamView::orderAt(Vec2 place) const
{
    // In coarse steps, so that the figures needn't be sorted anew in every frame.
    return (raised ? dimOrder : 0) + 1000 - static_cast<int>(place.y / 7);
}

void BattleTeamView::update(float seconds)
{
    constexpr float floatHeight = 80;
    // Glides and buffs go on first, because position, facing and pace below are derived from them.
    place_.pass(seconds);
    buffs_.pass(seconds);
    // The hero's buff decides for the whole team. When it ends, the time drops to 0 and the
    // figures are back on the ground at once.
    afloat_ = buffs_.does(Func::floating, true) ? afloat_ + seconds : 0;
    // A change of row decides the facing while the team is on its way; once it has arrived,
    // facesFront() counts again.
    const bool changesRow = team.changeRow != 0 && place_.moves();
    const bool front = rejoices_ || (changesRow ? team.changeRow == 2 : facesFront());
    const std::array slowed{buffs_.does(Func::slowDown, false), buffs_.does(Func::slowDown, true)};
    for (int human = 0; human <= heroNumber; ++human) {
        BattleHumanView* shown = figure(human);
        if (!shown)
            continue;
        const bool isHero = human == heroNumber;
        shown->pass(seconds);
        const Vec2 ground = middle() + shown->place.at;
        // Squared below, the sine lies between 0 and 1, so a figure rises by up to 80 and doesn't
        // sink under its ground. The pace is 3 radians a second for number 0 and 3.1 for number 2,
        // so they drift out of step.
        const float swing = std::sin(afloat_ * (3 + static_cast<float>(human) / 20));
        // The order goes by the ground below the figure, so floating or recoiling doesn't change
        // who stands in front.
        shown->pos(ground + shown->recoil() + Vec2{0, floatHeight * swing * swing}).z(orderAt(ground));
        if (!shown->isFrozen())
            shown->face(front ? Facing::front : Facing::back, changesRow);
        shown->carryOn(place_.moves() || shown->place.moves());
        // The first case that fits wins: a posing hero moves even while the battle rests or he is
        // frozen; then rest and frost stop a figure; then slowness halves its pace.
        shown->speed(isHero && posing ? 1 : seconds == 0 || shown->isFrozen() ? 0 : slowed[isHero] ? 0.5f : 1);
    }
    if (wall_)
        wall_->z(orderAt(middle()));
    if (team.hasHero()) {
        const auto health = static_cast<float>(team.getHp() / team.hero.maxHp);
        // A gain shows at once, while a loss drains by a quarter of the full bar a second: from 1
        // to 0.5 takes two seconds.
        shownHealth_ = std::max(health, shownHealth_ - seconds * 0.25f);
    }
    updateCountDown(seconds);
}

void BattleTeamView::updateCountDown(float seconds)
{
    if (!timeLeft_)
        return;
    const float before = std::ceil(*timeLeft_);
    const bool isNew = !countDown_;
    if (isNew)
        countDown_ = &ground_.signs.add<QELabel>(TextOptions{.size = "qe_18", .face = "bold", .outline = "darkbrown"});
    *timeLeft_ -= seconds;
    // Rewritten when the rounded-up second changes: as the time goes from 2.4 to 1.9, the sign
    // goes from 3 to 2. It rests at 1 once the time has run out.
    if (isNew || std::ceil(*timeLeft_) != before)
        countDown_->plain(getTimeString(std::max(std::ceil(*timeLeft_), 1.0f), TimeForm::minuteSecond));
    countDown_->pos(middle() + Vec2{0, hero() ? hero()->height() + 34 : 122});
}

// A mark in its camp's colour under every figure tells the two apart where they stand thickest.
void BattleTeamView::paintGround(const Brush& brush, float clock) const
{
    const Color camp = isOwn() ? ownColour : enemyColour;
    for (int human : team.alive)
        if (const BattleHumanView* shown = figure(human))
            brush.put(human == heroNumber ? ground_.marks.heroRing : ground_.marks.disc, middle() + shown->place.at, 1,
                      camp);
    if (pointedAt) {
        // Without its sign the sine gives one pulse a second, with an alpha between 70 and 255.
        const float pulse = std::abs(std::sin(clock * std::numbers::pi_v<float>));
        brush.put(ground_.marks.arrow, middle(), 1, Color().withAlpha(static_cast<std::uint8_t>(70 + 185 * pulse)));
    }
}

void BattleTeamView::paintBuffs(const Brush& brush, Storey storey) const
{
    if (buffs_.empty())
        return;
    // The number keeps equal effects apart: soldier 2 runs 0.74 seconds ahead, while the hero's
    // remainder is 0. The scale goes by the buff's own age and grows from 0.4 to full size in 0.15
    // seconds.
    const auto show = [&](const BuffViews::Shown* buff, Vec2 at, float scale, bool under, int number) {
        // While the team floats, the effect beneath it stays and the others are hidden.
        if (buff && (under || afloat_ == 0))
            paint(brush,
                  {.effect = buff->effect,
                   .at = at + Vec2{buff->look->deltax, buff->look->deltay},
                   .age = buff->age + static_cast<float>(number % heroNumber) * 0.37f,
                   .lasts = Show::forEver,
                   .scale = scale * std::min(0.4f + buff->age * 4, 1.0f),
                   .under = under && storey == Storey::under,
                   .seed = static_cast<std::uint32_t>(number)},
                  storey);
    };
    if (storey == Storey::under)
        show(buffs_.at(Place::teamUnder, true), middle(), 1, true, 0);
    show(buffs_.at(Place::teamUp, true), middle(), 1, false, 0);
    for (const auto& [place, height] : {std::pair(Place::feet, 0.0f), {Place::body, 0.4f}, {Place::head, 0.95f}}) {
        // With nothing here for the hero, the empty set skips the soldiers too. That fits
        // addBuff(), where a buff can be limited to the hero but not to the soldiers.
        const std::array last{buffs_.at(place, false), buffs_.at(place, true)};
        for (int human : last[true] ? team.alive : sim::HumanSet())
            if (const BattleHumanView* shown = figure(human))
                show(last[human == heroNumber], shown->pos() + Vec2{0, shown->height() * height},
                     human == heroNumber ? 1 : 0.62f, false, human);
    }
}

void BattleTeamView::paintBar(const Brush& brush, Vec2 centre, Size size, double part, Color colour) const
{
    const Rect whole{centre.x - size.width / 2, centre.y - size.height / 2, size.width, size.height};
    brush.fill(ground_.marks.barBack, whole.grownBy(size.height > 5 ? 1.5f : 1), rgb(0x1d120b).withAlpha(220));
    brush.fill(ground_.marks.bar,
               {whole.x, whole.y, whole.width * static_cast<float>(std::clamp(part, 0.0, 1.0)), whole.height}, colour);
}

void BattleTeamView::paintHeroBar(const Brush& brush, Vec2 centre) const
{
    constexpr Size size{58, 7};
    const double health = std::clamp(team.getHp() / team.hero.maxHp, 0.0, 1.0);
    paintBar(brush, centre + Vec2{0, -6}, {size.width, 3}, team.anger / sim::fullAnger, angerColour);
    // Lies under the bar of the true health, so what sticks out is the latest loss: with 0.8 shown
    // and 0.5 left, the stretch between the two.
    paintBar(brush, centre, size, shownHealth_, rgb(0xfff3d0));
    brush.fill(
        ground_.marks.bar,
        {centre.x - size.width / 2, centre.y - size.height / 2, size.width * static_cast<float>(health), size.height},
        isOwn() ? ownHealth : enemyHealth);
    const int stars = team.record ? std::clamp(team.record->star.value_or(0), 0, 6) : 0;
    // Six stars reach from -22 to 28; fewer begin at the same left end and aren't centred.
    for (int star = 0; star < stars; ++star)
        brush.put(ground_.marks.star, centre + Vec2{static_cast<float>(star) * 10 - 22, 10});
    if (quality_ > 0)
        brush.put(ground_.marks.ranks[static_cast<std::size_t>(quality_ - 1)], centre + Vec2{-37, -1});
}

void BattleTeamView::paintBars(const Brush& brush, BarChoice choice) const
{
    const Color colour = isOwn() ? ownHealth : enemyHealth;
    // Comes before the test for floating, which hides the bars of the figures but not the wall's.
    if (wall_)
        paintBar(brush, middle() + Vec2{0, 102}, {70, 7}, team.wallHp / team.wallMaxHp, colour);
    if (afloat_ > 0)
        return;
    for (int human : team.alive) {
        const BattleHumanView* shown = figure(human);
        if (!shown)
            continue;
        const Vec2 above = shown->pos() + Vec2{0, shown->height()};
        if (human == heroNumber && choice.heroes)
            paintHeroBar(brush, above + Vec2{0, 14});
        else if (human != heroNumber && (choice.soldiers || (choice.wounded && shown->barLeft > 0)))
            paintBar(brush, above + Vec2{0, 2}, {20, 2.5f},
                     team.hp[static_cast<std::size_t>(human)] / team.soldier.maxHp, colour);
    }
}

}
