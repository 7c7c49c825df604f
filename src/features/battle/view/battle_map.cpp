/*
 * Builds the picture of a battlefield from tables and starts the effects on it. A row of
 * battle_map names a land, whose row in battle_land gives the ground and the strewn pictures.
 * Gardener turns these into a list of stamps with chances seeded by the map's number, so the same
 * id and tables give the same land again. BattleMap hands the list to Stamps, plays the ambient
 * effects in a layer of their own and keeps the weather apart in weather_.
 */
#include "battle/view/battle_map.h"

#include "battle/view/field_space.h"
#include "game/game.h"
#include "ui/look.h"

namespace vq
{

namespace
{

// Shown instead of a map that is unknown or whose pack isn't here, so its row has to stay in the
// table.
constexpr const char* usualMap = "BR26";
constexpr Size whole = FieldSpace::mapSize;
using Pair = std::array<float, 2>;

// Copies of some pictures, strewn over a strip that runs along the field. The armies walk between the lines 5 and 25.
struct Strewn {
    std::vector<std::string> pictures; // "land_NAME"; each copy is one of them
    std::vector<std::string> colours{"white"};
    int count = 1;
    Pair lines{-22, 52};
    Pair size{1, 1};
    float alpha = 1;
    float clump = 0;    // so many lie close together
    float wind = 0;     // by so many lines the strip bends to and fro
    bool row = false;   // evenly, one behind the other: a road, a river, a fence
    bool tall = false;  // stands upright, before what lies behind it
    bool other = false; // every other map has it on the other side of the field

    static void fields(auto& f)
    {
        f("pictures", &Strewn::pictures, needed);
        f("colours", &Strewn::colours);
        f("count", &Strewn::count, needed);
        f("lines", &Strewn::lines);
        f("size", &Strewn::size);
        f("alpha", &Strewn::alpha);
        f("clump", &Strewn::clump);
        f("wind", &Strewn::wind);
        f("row", &Strewn::row);
        f("tall", &Strewn::tall);
        f("other", &Strewn::other);
    }
};

struct LandRow {
    static constexpr auto table = "battle_land";

    std::string ground;
    std::vector<Strewn> strewn;

    static void fields(auto& f)
    {
        f("ground", &LandRow::ground, needed);
        f("strewn", &LandRow::strewn, needed);
    }
};

struct Ambient : EffectLook {
    Pair at{};
    static void fields(auto& f)
    {
        EffectLook::fields(f);
        f("at", &Ambient::at, needed);
    }
};

struct MapRow {
    static constexpr auto table = "battle_map";

    std::string land;
    std::string light = "white";
    std::string pack = "big"; // brings the map, too: it can be shown when this pack or the big one is here
    std::vector<Ambient> effects;
    std::vector<EffectLook> weather;

    static void fields(auto& f)
    {
        f("land", &MapRow::land, needed);
        f("light", &MapRow::light);
        f("pack", &MapRow::pack);
        f("effects", &MapRow::effects);
        f("weather", &MapRow::weather);
    }
};

// Lays a land out.
class Gardener
{
public:
    // The number is what follows the first two letters: "BR26" gives 26. min() keeps the pointer
    // inside a shorter id, and without digits atoi() gives 0.
    Gardener(const std::string& mapId, const MapRow& map)
        : number_(static_cast<std::uint32_t>(std::atoi(mapId.c_str() + std::min<std::size_t>(2, mapId.size())))),
          map_(map), chance_(number_ * 2654435761u)
    {
    }

    std::vector<Stamp> layOut(const LandRow& land)
    {
        const Picture plain = Pictures::current().get("land_plain");
        // The ground comes first, under all other stamps. At twice the map's size it reaches half
        // a map beyond each edge.
        flat_.push_back({plain,
                         whole.vec() * 0.5f,
                         {whole.width * 2 / plain.size.width, whole.height * 2 / plain.size.height},
                         colorOf(land.ground)});
        for (const Strewn& strewn : land.strewn)
            strew(strewn);
        // From the highest y down, so that what stands nearer comes later and covers what is
        // behind it.
        std::ranges::stable_sort(tall_, std::greater(), [](const Stamp& each) { return each.at.y; });
        flat_.insert(flat_.end(), tall_.begin(), tall_.end());
        return std::move(flat_);
    }

private:
    static constexpr Pair columns{-4, 80};
    static constexpr float middleLine = 15;

    void strew(const Strewn& strewn)
    {
        if (strewn.pictures.empty() || strewn.colours.empty())
            return;
        Vec2 cell;
        for (int i = 0; i < strewn.count; ++i) {
            // With a clump of 4 a copy begins a new place with a chance of 1 in 4, so about four
            // share one. The first must draw, or it would lie at the default cell.
            if (strewn.clump < 1 || chance_() * strewn.clump < 1 || i == 0)
                cell = {chance_.between(columns[0], columns[1]), chance_.between(strewn.lines[0], strewn.lines[1])};
            // Even steps that stop short of the end: 4 copies come to the columns -4, 17, 38 and
            // 59.
            if (strewn.row)
                cell.x = std::lerp(columns[0], columns[1], static_cast<float>(i) / static_cast<float>(strewn.count));
            const float column = cell.x + (strewn.clump > 0 ? chance_.between(-1.2f, 1.2f) : 0);
            // A full bend takes 6 times 2 pi, about 38 columns, and swings by `wind` lines to
            // either side; the map's number shifts where it begins.
            float line = cell.y + (strewn.clump > 0 ? chance_.between(-1.2f, 1.2f) : 0) +
                         strewn.wind * std::sin(column / 6 + static_cast<float>(number_));
            if (strewn.other && number_ % 2 == 1)
                line = 2 * middleLine - line;
            put(strewn, placeOf(column, line));
        }
    }

    // Asks for three cells only and stretches the steps between them, so that fractions and lines
    // off the field, such as -22, have a place, too.
    static Vec2 placeOf(float column, float line)
    {
        const FieldSpace space;
        const Vec2 origin = space.middle({0, 0});
        return origin + (space.middle({1, 0}) - origin) * column + (space.middle({0, 1}) - origin) * line;
    }

    void put(const Strewn& strewn, Vec2 at)
    {
        // Copies up to 260 beyond the map's edges stay; upright ones less than 95 from an ambient
        // effect are left out, so that they don't stand before it.
        constexpr float margin = 260, clearing = 95;
        const auto isNear = [at](const Ambient& each) { return distance(at, {each.at[0], each.at[1]}) < clearing; };
        if (!Rect{0, 0, whole.width, whole.height}.grownBy(margin).contains(at) ||
            (strewn.tall && std::ranges::any_of(map_.effects, isNear)))
            return;
        // One draw more or less from here on changes what is laid out after it, as all copies
        // share one row of chances.
        const float size = chance_.between(strewn.size[0], strewn.size[1]);
        const float side = strewn.tall || strewn.row || chance_() < 0.5f ? 1 : -1; // light comes from the left
        (strewn.tall ? tall_ : flat_)
            .push_back({Pictures::current().get("land_" + strewn.pictures[chance_.below(strewn.pictures.size())]),
                        at,
                        {size * side, size},
                        colorOf(strewn.colours[chance_.below(strewn.colours.size())])
                            .withAlpha(static_cast<std::uint8_t>(255 * std::clamp(strewn.alpha, 0.0f, 1.0f))),
                        strewn.tall ? 0.08f : 0.5f});
    }

    // Declared before chance_, since members are made in this order and the seed is taken from it.
    std::uint32_t number_;
    const MapRow& map_;
    Chances chance_;
    std::vector<Stamp> flat_, tall_;
};

std::vector<Stamp> layOut(Tables& tables, const std::string& mapId)
{
    const MapRow& map = tables.get<MapRow>().at(mapId);
    return Gardener(mapId, map).layOut(tables.get<LandRow>().at(map.land));
}

}

std::string showableMap(Game& game, const std::string& mapId)
{
    const MapRow* row = game.device.tables.get<MapRow>().find(mapId);
    const auto isHere = [&](const std::string& pack) { return game.unlocks.reaches(Fact::packHere, 1, pack); };
    return row && (isHere(row->pack) || isHere("big")) ? mapId : usualMap;
}

BattleMap::BattleMap(Tables& tables, const std::string& mapId, EffectKit& kit) : Stamps(layOut(tables, mapId))
{
    constexpr float underWay = 30; // seconds: it has been snowing before the armies came
    // at() wants a row for this id, here as in layOut(), which has already run for the base.
    const MapRow& map = tables.get<MapRow>().at(mapId);
    anchor(0, 0).size(whole).color(colorOf(map.light));
    auto& ambient = add<EffectLayer>();
    for (const Ambient& each : map.effects)
        ambient.play(
            {.effect = &kit.get(each), .at = {each.at[0], each.at[1]}, .age = underWay, .lasts = Show::forEver});
    for (const EffectLook& each : map.weather)
        weather_.push_back(
            {.effect = &kit.get(each), .at = whole.vec() * 0.5f, .age = underWay, .lasts = Show::forEver});
}

}
