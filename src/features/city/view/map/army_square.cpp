/*
 * Draws the player's army on the parade ground as still sprites in squares, with moving figures
 * for the heroes. Changes of the city lead to createSoldiers, which counts the soldiers by type,
 * lets squaresOf share them out and builds the sprites again only if the squares differ. Holds on
 * marches_ put this off until the last one ends. The heroes come separately, by the ids in the
 * city's signs.
 */
#include "city/view/map/army_square.h"

#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "city/view/map/walkers.h"
#include "game/game.h"

namespace vq
{

namespace
{

// Twenty squares at five a row make four rows, so at most 180 soldiers are drawn.
constexpr int perLine = 3, perSquare = 9, squaresARow = 5, mostSquares = 20;
constexpr float dist = 21, squareStride = 82, rowStride = 94, heroStride = 76;
constexpr IsoPlace firstSoldier{2158, 712}, middleOfHeroes{2345, 600};

}

// With 20 of type 1 and 30 of type 2, type 2 comes first with 9, 9, 9 and 3, then type 1 with 9, 9
// and 2. Equal troops stay in the order of their types. Once the ground is full, smaller troops
// may get no square at all.
std::vector<Square> squaresOf(const std::map<int, int>& soldiersByType)
{
    std::vector<std::pair<int, int>> troops(soldiersByType.begin(), soldiersByType.end());
    std::ranges::stable_sort(troops, std::greater(), &std::pair<int, int>::second);
    std::vector<Square> squares;
    for (auto [type, left] : troops)
        for (; left > 0 && std::ssize(squares) < mostSquares; left -= perSquare)
            squares.push_back({type, std::min(left, perSquare)});
    return squares;
}

SoldierFormation::SoldierFormation(Game& game)
    : game_(game), heroes_(add<Node>()), soldiers_(add<Node>().name("soldiers")),
      marches_([this](bool) { createSoldiers(); })
{
    z(getZorderByPosY(isoPoint(middleOfHeroes).y));
    game.get<CityMgr>().changed.bind(*this, [this] { createSoldiers(); });
    game.get<CitySigns>().paradeHeroes.bind(*this, [this](const auto& ids) { createHeros(ids); });
    createSoldiers();
}

void SoldierFormation::createSoldiers()
{
    // Nothing is lost by leaving here, as the callback of marches_ calls this again and the count
    // is taken afresh.
    if (marches_.held())
        return;
    const Town town = game_.get<CityMgr>().town();
    std::map<int, int> byType;
    for (const auto& [id, kind] : town.soldiers)
        if (const RecruitRow* row = town.tables.recruit(id))
            byType[row->type] += kind.curnum;
    const std::vector<Square> squares = squaresOf(byType);
    // Stores the new squares and compares them with the old in one step. The city changes for many
    // reasons, and equal squares keep their sprites.
    if (std::exchange(shown_, squares) == squares)
        return;
    soldiers_.removeAllChildren();
    for (int number = 0; const Square& square : squares) {
        const Picture still = Pictures::current().get(stillOf(soldierModel(square.troopType), "blue"));
        for (int i = 0; i < square.count; ++i) {
            // Square 7 stands in column 7 % 5 = 2 of row 7 / 5 = 1, and in it soldier 5 is at 5 %
            // 3 = 2 along and 5 / 3 = 1 across.
            const Vec2 at =
                isoPoint(firstSoldier) + isoWay(squareStride * float(number % squaresARow) + dist * float(i % perLine),
                                                rowStride * float(number / squaresARow) + dist * float(i / perLine));
            soldiers_.add<Sprite>(still).anchor(0.5f, 0.125f).pos(at).setScale(soldierScale).z(getZorderByPosY(at.y));
        }
        ++number;
    }
}

void SoldierFormation::createHeros(const std::vector<std::string>& ids)
{
    heroes_.removeAllChildren();
    // Centres the line: three heroes stand at -1, 0 and 1 strides, two at -0.5 and 0.5.
    float aside = (1 - static_cast<float>(ids.size())) / 2;
    for (const std::string& id : ids) {
        Figure& hero = heroes_.add<Figure>("M" + id).skip(std::abs(aside) * 0.3);
        hero.name(id).setScale(heroScale).pos(isoPoint(middleOfHeroes) + isoWay(heroStride * aside++, 0));
    }
}

void SoldierFormation::dismissHero(const std::string& id)
{
    // Found by the name that createHeros gave him. The others don't close up, so his gap stays
    // until the heroes are set anew.
    if (Node* hero = heroes_.child(id))
        hero->removeNow();
}

}
