/*
 * Turns the look tables into what stands on a plot: a picture, and the flags, smoke, wheels and
 * people that move on it. An age is a stretch of levels with its own picture, and its unset
 * members fall back on the kind's usual look. BuildingBody keeps references to the table rows, and
 * comeOfAge rebuilds the picture and the moving parts from them. The free functions name the same
 * pictures for lists, without a body.
 */
#include "city/view/map/building_look.h"

#include "core/tables.h"
#include "scene/animation.h"
#include "scene/figure.h"
#include "scene/particles.h"
#include "ui/look.h"

namespace vq
{

namespace
{

constexpr float pictureRim = 10; // below the plot's front corner

// Callers keep the reference, so a kind without a row gets a static default rather than a
// temporary.
const BuildingLook& lookOf(Tables& tables, const std::string& kind)
{
    static const BuildingLook plain;
    const BuildingLook* look = tables.get<BuildingLook>().find(kind);
    return look ? *look : plain;
}

const std::vector<BuildingAge>& agesOf(Tables& tables, const std::string& kind)
{
    static constexpr auto shared = "great";
    const BuildingLook& own = lookOf(tables, kind);
    return own.ages.empty() && own.side == BuildingLook::largePlot ? lookOf(tables, shared).ages : own.ages;
}

std::size_t ageIn(const std::vector<BuildingAge>& ages, int level)
{
    // The ages must be in rising order of `from`. With ages from 1, 5 and 10, level 7 finds the
    // third as the first later one and gives index 1. A level before the first age gives 0, and so
    // does an empty list, so callers must check for that.
    const auto later = std::ranges::find_if(ages, [level](const BuildingAge& age) { return age.from > level; });
    return std::size_t(std::max<std::ptrdiff_t>(later - ages.begin() - 1, 0));
}

std::string pictureIn(const BuildingAge& age, const std::string& kind)
{
    return age.picture.empty() ? kind : fmt::format(fmt::runtime(age.picture), kind);
}

void addTurning(Node& holder, const BuildingLife& life)
{
    // A circle on a left wall is seen as an oval that lies aslant.
    Node& plane = holder.add<Node>();
    if (life.plane == BuildingLife::Plane::left)
        plane.setScale(1.28f, 0.78f).rotation(52);
    else
        plane.setScale(1.41f, 0.71f);
    // The sprite turns inside the squeezed plane, so the oval itself keeps still while the picture
    // runs round in it.
    plane.add<Sprite>(life.turns).color(colorOf(life.color)).run(forever(rotateBy(life.seconds, 360)));
}

// The first field that is set decides, in the order of the branches, and the figure is what
// remains.
void addLife(Node& parent, const BuildingLife& life)
{
    Node& holder = parent.add<Node>().pos(isoWay(life.at[0], life.at[1], life.at[2])).setScale(life.scale);
    const auto sway = [&](float by) { return ease(Ease::sineInOut, moveBy(life.seconds / 2, {0, by})); };
    if (!life.flag.empty())
        holder.addChild(getPlayingAnimation("city_flag_" + life.flag)).anchor(0.095f, 0.2f).setScale(0.8f);
    else if (!life.particles.empty())
        holder.add<Particles>(life.particles);
    else if (!life.turns.empty())
        addTurning(holder, life);
    else if (!life.bobs.empty())
        holder.add<Sprite>(life.bobs).run(forever(sequence(sway(8), sway(-8))));
    else
        holder.add<Figure>(life.figure).loop(life.move);
}

}

BuildingBody::BuildingBody(Tables& tables, const std::string& kind)
    : look(lookOf(tables, kind)), picture(add<Sprite>()), life(add<Node>()), usual_(lookOf(tables, kind)),
      ages_(agesOf(tables, kind)), kind_(kind)
{
    // The picture hangs from its bottom edge: on a plot of side 150 that is at -75 - 10 = -85.
    picture.anchor(0.5f, 0).pos(0, -look.side / 2 - pictureRim);
    const auto usual = std::ranges::find(ages_, "", &BuildingAge::picture);
    age_ = usual == ages_.end() ? 0 : std::size_t(usual - ages_.begin());
}

std::size_t BuildingBody::ageAt(int level) const
{
    return ageIn(ages_, level);
}

std::string buildingPicture(Tables& tables, const std::string& kind, int level)
{
    const std::vector<BuildingAge>& ages = agesOf(tables, kind);
    return ages.empty() ? kind : pictureIn(ages[ageIn(ages, level)], kind);
}

std::string buildingIcon(Tables& tables, const std::string& kind, int level)
{
    const std::vector<BuildingAge>& ages = lookOf(tables, kind).ages; // not those of "great"
    return (ages.empty() ? kind : pictureIn(ages[ageIn(ages, level)], kind)) + "_94_94";
}

void BuildingBody::comeOfAge(std::size_t age)
{
    static const BuildingAge ageless;
    age_ = age;
    const BuildingAge& now = age < ages_.size() ? ages_[age] : ageless;
    // Reckoned from usual_, not from look, whose height this line overwrites; otherwise each new
    // age would build on the last. A usual height of 150 with scale 0.8 and lift 10 gives 130.
    look.high = now.high > 0 ? now.high : usual_.high * now.scale + now.lift;

    const Picture shown = Pictures::current().get(pictureIn(now, kind_));
    picture.picture(shown).size(shown.size.width / look.zoom, shown.size.height / look.zoom);
    life.removeAllChildren();
    life.setScale(now.scale).pos(0, now.lift);
    // An age with an empty list has nothing that moves, while one without a list takes the usual
    // things.
    for (const BuildingLife& each : now.life ? *now.life : usual_.life)
        addLife(life, each);
}

bool BuildingBody::covers(Vec2 point) const
{
    // Two diamonds with the same front corner: the plot, and one stretched up to the roof. With
    // side and height 150 the second reaches from -75 to 150, so a point 100 above the middle
    // misses the plot but hits the building.
    const float side = look.side;
    return isPointIn45AngleRect({-side, -side / 2, 2 * side, side}, point) ||
           isPointIn45AngleRect({-side, -side / 2, 2 * side, side / 2 + look.high}, point);
}

bool isPointIn45AngleRect(const Rect& rect, Vec2 point)
{
    const Vec2 off = point - rect.centre();
    // The distances from the centre, as parts of the half width and half height, may add up to 1
    // at most. Both sides are multiplied out, so nothing is divided.
    return std::abs(off.x) * rect.height + std::abs(off.y) * rect.width <= rect.width * rect.height / 2;
}

}
