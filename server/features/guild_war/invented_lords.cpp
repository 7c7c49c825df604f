#include "server/features/guild_war/field.h"

// How the lords whom nobody plays fight a war: they leave their camp, take towers and hold them, go for those who come
// near, fetch a blessing on the way, and give way when their army is spent.

namespace vq::server
{

namespace
{

constexpr int sight = 14; // cells

float between(Cell a, Cell b)
{
    return std::hypot(float(a.x - b.x), float(a.y - b.y));
}

class Mind
{
public:
    Mind(WarField& its, const std::string& whose) : field_(its), uid_(whose), own_(its.of(whose)) {}

    // How long until he thinks again.
    std::int64_t next()
    {
        if (!field_.areExitsOpen())
            return idle();
        if (const std::int64_t busy = act())
            return busy;
        if (field_.isInCamp(own_))
            return goTo(campOf(own_.group));
        return choose();
    }

private:
    Cell here() const { return field_.placeOf(own_); }
    Cell placeOf(int id) const { return field_.ground.places.at(id); }
    double strength(const Warrior& warrior) const { return double(warrior.sword) * warrior.health; }
    static std::int64_t some(int least, int more) { return least + std::int64_t(Call::roll(std::size_t(more))); }
    static bool happens(double chance) { return double(Call::roll(1000)) < chance * 1000; }

    std::int64_t walk(Cell target)
    {
        field_.walk(uid_, target);
        return std::max<std::int64_t>(1, own_.arrives - field_.now());
    }

    // Behind the closed exits they stroll about.
    std::int64_t idle()
    {
        if (field_.isSeen())
            walk(field_.ground.inCamp(own_.group));
        return some(6, 25);
    }

    std::int64_t goTo(int place)
    {
        constexpr int beside = 6;
        own_.aim = place;
        own_.foe.clear();
        const bool isExit = place == campOf(own_.group);
        return walk(isExit ? placeOf(place) : field_.ground.freeNear(placeOf(place), beside));
    }

    // Does what he has come for. 0 when there is nothing to do here.
    std::int64_t act()
    {
        const int aim = std::exchange(own_.aim, 0);
        const std::string foe = std::exchange(own_.foe, {});
        if (!foe.empty())
            return field_.strike(uid_, foe) == 0 ? some(2, 3) : 0;
        if (aim == campOf(own_.group))
            return field_.jump(uid_) == 0 ? some(1, 2) : 0;
        if (field_.war.blessings.contains(aim))
            return field_.take(uid_, aim) == 0 ? 1 : 0;
        if (field_.war.guards.contains(aim))
            return field_.strikeGuard(uid_, aim) == 0 ? some(2, 3) : 0;
        if (own_.tower > 0)
            return some(1, 2);
        if (field_.war.towers.contains(aim) && field_.seize(uid_, aim) == 0)
            return some(5, 3);
        return 0;
    }

    std::int64_t choose()
    {
        constexpr double spent = 0.3;
        const Warrior* foe = nearFoe();
        if (own_.health < spent && foe && strength(*foe) > strength(own_))
            return giveWay();
        if (foe && happens(0.75))
            return chase(*foe);
        if (own_.tower > 0)
            return some(1, 2);
        if (const int blessing = nearBlessing())
            return goTo(blessing);
        return chooseTower();
    }

    // Somebody within sight whom he can hope to beat, and who is worth the trouble; whoever takes a tower of his guild
    // always.
    const Warrior* nearFoe()
    {
        constexpr double leastOdds = 0.8, mostOdds = 2;
        const Warrior* best = nullptr;
        double least = sight;
        for (const auto& [uid, other] : field_.war.warriors) {
            if (other.group == own_.group || !other.isHere || other.isDead() || other.isSafe(field_.now()))
                continue;
            const double away = between(here(), field_.placeOf(other));
            const bool isThief = other.tower > 0 && field_.war.towers.at(other.tower) == own_.group;
            const double odds = strength(own_) / std::max(1.0, strength(other));
            if (away < least && (isThief || (odds > leastOdds && odds < mostOdds))) {
                best = &other;
                least = away;
                foe_ = uid;
            }
        }
        return best;
    }

    std::int64_t chase(const Warrior& foe)
    {
        constexpr int beside = 4;
        own_.foe = foe_;
        own_.aim = 0;
        return walk(field_.ground.freeNear(field_.placeOf(foe), beside));
    }

    // To a spring if there is one, else to a tower of his own or back to his camp's door.
    std::int64_t giveWay()
    {
        for (const auto& [place, spot] : field_.war.blessings)
            if (!spot.id.empty() && field_.call.table<WarBuff>().at(spot.id).of("heal") > 0)
                return goTo(place);
        for (const auto& [tower, group] : field_.war.towers)
            if (group == own_.group && between(here(), placeOf(tower)) > sight)
                return goTo(tower);
        return goTo(landingOf(own_.group)) + some(5, 10);
    }

    int nearBlessing() const
    {
        constexpr float worthIt = 30;
        for (const auto& [place, spot] : field_.war.blessings)
            if (!spot.id.empty() && between(here(), placeOf(place)) < worthIt)
                return place;
        return 0;
    }

    // What pays is worth the way, and more so if it is the leader's. Where many of his own are he isn't needed, unless
    // it is being taken.
    std::int64_t chooseTower()
    {
        const auto& sides = field_.war.sides;
        const auto leader = std::ranges::max_element(sides, {}, [](const auto& side) { return side.second.score; });
        std::map<int, int> there;
        std::set<int> threatened;
        for (const auto& [uid, other] : field_.war.warriors) {
            if (other.group == own_.group && &other != &own_)
                ++there[other.aim];
            if (other.tower > 0 && other.group != own_.group)
                threatened.insert(other.tower);
        }
        int best = 0;
        double most = 0;
        for (const auto& [tower, group] : field_.war.towers) {
            double worth = tower == middleTower ? 4 : isScoreTower(tower) ? 2 : 1.2;
            if (group == own_.group)
                worth *= threatened.contains(tower) ? 2.5 : 0.25;
            else if (group == leader->first)
                worth *= 1.5;
            worth *= double(60 + some(0, 80)) / (1 + there[tower] / 1.5) / (20 + between(here(), placeOf(tower)));
            if (worth > most)
                best = tower, most = worth;
        }
        const std::int64_t way = goTo(best);
        // At a tower of his own he stays for a while.
        return field_.war.towers.at(best) == own_.group ? way + some(3, 8) : way;
    }

    WarField& field_;
    const std::string& uid_;
    Warrior& own_;
    std::string foe_;
};

}

void think(WarField& field, const std::string& uid)
{
    const std::int64_t pause = Mind(field, uid).next();
    if (Warrior& warrior = field.of(uid); !warrior.isDead())
        warrior.thinks = field.now() + std::max<std::int64_t>(1, pause);
}

}
