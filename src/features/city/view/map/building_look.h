#pragma once

#include "city/view/map/valley.h"

namespace vq
{

// One thing that moves on a building. It names what it is by one of the first five fields.
struct BuildingLife {
    std::string flag;      // its colour
    std::string particles; // smoke, sparks
    std::string turns;     // a picture that turns in its plane, once in so many seconds
    std::string bobs;      // one that floats up and down
    std::string figure;    // somebody who lives there, and his move
    std::string move = "stand";
    std::array<float, 3> at{}; // along u, v and z from the middle of the plot
    enum class Plane { left, ground } plane = Plane::left;
    float seconds = 1;
    float scale = 1;
    std::string color = "white";

    static void fields(auto& f)
    {
        using L = BuildingLife;
        f("flag", &L::flag), f("particles", &L::particles), f("turns", &L::turns), f("bobs", &L::bobs);
        f("figure", &L::figure), f("move", &L::move), f("at", &L::at, needed), f("plane", &L::plane);
        f("seconds", &L::seconds), f("scale", &L::scale), f("color", &L::color);
    }
};
constexpr auto wordsOf(BuildingLife::Plane)
{
    return std::array{"left", "ground"};
}

// How a building looks from some level on. A member that isn't set is as in the kind's BuildingLook.
struct BuildingAge {
    int from = 1;
    std::string picture; // "{}" stands for the kind
    float high = 0;
    float scale = 1, lift = 0; // of what moves on it, where the building itself is drawn smaller or higher
    std::optional<std::vector<BuildingLife>> life;

    static void fields(auto& f)
    {
        f("from", &BuildingAge::from), f("picture", &BuildingAge::picture), f("high", &BuildingAge::high);
        f("scale", &BuildingAge::scale), f("lift", &BuildingAge::lift), f("life", &BuildingAge::life);
    }
};

// How a kind of building stands on the map. Its picture has the kind's name.
struct BuildingLook {
    static constexpr auto table = "city_look";
    static constexpr float largePlot = 150, smallPlot = 116;

    float side = largePlot;                     // of its plot, which is twice as wide on the map
    std::optional<std::array<float, 2>> centre; // from its slot's point, where that isn't the plot's front corner
    float high = 150;                           // of its roof above the middle of the plot
    float zoom = 1;                             // its picture is painted at this part of its size
    IsoPlace yard{};                            // where soldiers drill
    std::optional<IsoPlace> badge;              // of its level, where that isn't the plot's left edge
    std::vector<BuildingLife> life;
    std::vector<BuildingAge> ages; // from hut to palace; those on large plots that have none share those of "great"

    Vec2 middle() const { return centre ? Vec2{(*centre)[0], (*centre)[1]} : Vec2{0, side / 2}; }
    // No neighbour's roof or bubble reaches there.
    Vec2 badgeAt() const { return badge ? isoWay((*badge)[0], (*badge)[1]) : Vec2{-0.5f, -0.2f} * side; }

    static void fields(auto& f)
    {
        f("side", &BuildingLook::side), f("centre", &BuildingLook::centre), f("high", &BuildingLook::high);
        f("zoom", &BuildingLook::zoom), f("yard", &BuildingLook::yard), f("badge", &BuildingLook::badge);
        f("life", &BuildingLook::life), f("ages", &BuildingLook::ages);
    }
};

// The building alone, with all that moves on it. Its position is the middle of its plot.
class BuildingBody : public Node
{
public:
    BuildingBody(Tables& tables, const std::string& kind);

    BuildingLook look; // as high as it is now
    Sprite& picture;
    Node& life;

    // Whether a point, from the middle of the plot, lies on the plot or on what stands there.
    bool covers(Vec2 point) const;

    // The number of its age at a level, from 0. A new body counts as of the age whose picture has the kind's own name,
    // but it shows nothing before comeOfAge.
    std::size_t ageAt(int level) const;
    std::size_t age() const { return age_; }
    void comeOfAge(std::size_t age);

private:
    const BuildingLook& usual_;
    const std::vector<BuildingAge>& ages_;
    const std::string kind_;
    std::size_t age_ = 0;
};

// What a kind of building with levels is shown by at one of them, on the map and in lists.
std::string buildingPicture(Tables& tables, const std::string& kind, int level);
std::string buildingIcon(Tables& tables, const std::string& kind, int level);

// Whether a point lies in the diamond that fits into a rectangle. Edges count as inside.
bool isPointIn45AngleRect(const Rect& rect, Vec2 point);

}
