/*
 * Moves people and the reward coach about the map. Walker turns a list of points into timed legs
 * and is used in two ways: moveSequence goes once and may report its arrival, stroll goes back and
 * forth without end. Patrols, townsfolk and soldiers leaving a barracks are built on it, while the
 * coach is a node of its own, driven by a state of CitySigns. Walkers set their depth anew as they
 * move, so they pass correctly before and behind the scenery.
 */
#include "city/view/map/walkers.h"

#include "city/model/city_signs.h"
#include "city/view/map/building_node.h"
#include "game/game.h"
#include "scene/particles.h"
#include "scene/tween.h"

namespace vq
{

namespace
{

using namespace step;

// A townsman's round.
struct StrollRow {
    static constexpr auto table = "city_stroll";

    std::string model;
    // Places in u and v, which addPeople turns into map points. There must be at least one, since
    // stroll starts from the first.
    std::vector<IsoPlace> way;

    static void fields(auto& f) { f("model", &StrollRow::model, needed), f("way", &StrollRow::way, needed); }
};

// An officer and four men go down the avenue; when they are there, others come back.
void patrol(Node& map, bool outbound)
{
    constexpr float speed = 15;
    const Vec2 anchor = outbound ? Vec2{1900, 1325} : Vec2{2495, 1020};
    // The way out is {580, -290}, about 648 units, and takes 43 seconds at this speed.
    const Vec2 stretch = outbound ? rightDown(5 * 58) : leftUp(5 * 54);
    const Vec2 officer = anchor + (outbound ? Vec2{150, -40} : Vec2{-10, 30});
    // Only the officer carries the callback; if the four men had it too, each arrival would start
    // another patrol. It comes before he fades, so the next patrol appears as this one vanishes.
    map.add<Walker>(soldierModel(1), soldierScale * 1.1f, speed)
        .moveSequence({officer, officer + stretch}, [&map, outbound] { patrol(map, !outbound); });
    for (const float place : {0, 1, 2, 3}) {
        const Vec2 start = anchor + Vec2{32.6f, 17.22f} + Vec2{26.82f, -13.44f} * place;
        map.add<Walker>(soldierModel(5), soldierScale, speed).moveSequence({start, start + stretch});
    }
}

// The coach with the day's reward for medals. It drives up, and waits until the lord has taken that.
class SoldierResReward : public Node
{
public:
    explicit SoldierResReward(Game& game) : game_(game) { name("coach").size(150, 110).anchor(0.5f, 0.1f); }

    void show(CitySigns::Coach state)
    {
        using enum CitySigns::Coach;
        visible(state != none).enableTouch(state != shut);
        // bubble_ also tells that the coach has been built, so it drives up once, when first seen,
        // and later states just show or hide it.
        if (state != none && !bubble_)
            drive();
        if (bubble_)
            bubble_->visible(state == laden);
    }

private:
    void drive()
    {
        constexpr Vec2 start{3328, 617}, stop{2900, 835};
        Figure& coach = add<Figure>("coach").faceAlong(stop - start).loop("run");
        coach.pos(75, 11).setScale(0.6f);
        // The depth is that of the start, 175, and is kept for the whole drive.
        pos(start).z(getZorderByPosY(start.y));
        run(sequence(moveTo(8, stop), call([&coach] { coach.loop("stand"); })));
        bubble_ = &addBubble(*this, "100x100", "city_reward_normal").pos(75, 58).setScale(0.8f);
        for (Node* part : {static_cast<Node*>(this), bubble_})
            part->onClick([this](const Touch&) { game_.routes.goTo("city_medal_reward"); });
    }

    Game& game_;
    Node* bubble_ = nullptr;
};

}

std::string soldierModel(int troopType)
{
    return fmt::format("MS{}", troopType);
}

Walker::Walker(std::string_view model, float scale, float speed) : Figure(model, "blue"), speed_(speed)
{
    setScale(scale);
}

ActionPtr Walker::along(const Way& way)
{
    // Speeds below 100 walk, the rest run. The speed divides the length of each leg and must be
    // above zero.
    std::vector<ActionPtr> legs = actionList(call([this] { loop(speed_ < marching ? "walk" : "run"); }));
    for (std::size_t i = 1; i < way.size(); ++i) {
        const Vec2 from = way[i - 1], by = way[i] - from;
        // Runs as a leg begins; its 0 is only the start value that the tween asks for. A level leg
        // counts as down and shows the front. The second argument is true for up to the left and
        // for down to the right.
        const auto turn = [this, by](Node&) {
            const bool up = by.y > 0;
            face(up ? Facing::back : Facing::front, up ? by.x < 0 : by.x > 0);
            return 0;
        };
        legs.push_back(tween(by.length() / speed_, turn, [from, by](Node& node, int, float part) {
            // pos() is done before the argument of z() is worked out, so the depth belongs to the
            // new position.
            node.pos(from + by * part).z(getZorderByPosY(node.pos().y));
        }));
    }
    return sequence(std::move(legs));
}

void Walker::moveSequence(const Way& way, std::function<void()> arrived, double delay, bool stays)
{
    constexpr double fading = 0.25;
    pos(way.at(0)).opacity(0);
    // He stays unseen through the delay, then fades in while already walking. `arrived` is called
    // at the last point, before the fade and the removal. An empty callback is replaced, as
    // calling it would throw.
    run(sequence(wait(delay), together(fadeIn(fading), along(way)), call(arrived ? std::move(arrived) : [] {}),
                 stays ? wait(0) : sequence(fadeOut(fading), removal())));
}

void Walker::stroll(Way way)
{
    const auto rest = [this] { return sequence(call([this] { loop("stand"); }), wait(4)); };
    pos(way.at(0));
    // The way there must be built before the points are reversed for the way back. Each `along`
    // starts the gait again, which the rest had changed to standing.
    ActionPtr there = along(way);
    std::ranges::reverse(way);
    run(forever(sequence(std::move(there), rest(), along(way), rest())));
}

Way wayFrom(Vec2 start, const std::vector<Vec2>& steps)
{
    // The result has one point more than there are steps: from {0, 0}, rightDown(20) and
    // rightUp(80) lead to {40, -20} and then about {218.9, 60}.
    Way way{start};
    for (const Vec2 each : steps)
        way.push_back(way.back() + each);
    return way;
}

Way marchFrom(int slot, Vec2 start)
{
    static const std::map<int, std::vector<Vec2>> steps{
        {41, {down(40)}},
        {42, {rightDown(20), rightUp(80), leftUp(120), leftDown(100)}},
        {43, {down(60), leftDown(100)}},
        {44, {leftDown(15), leftUp(100), leftDown(120)}},
        {45, {rightDown(20), rightUp(85), leftUp(120), leftDown(160), rightDown(120), leftDown(240)}},
        {46, {rightDown(20), rightUp(80), leftUp(230), leftDown(160), rightDown(120), leftDown(240)}},
        {47, {leftDown(20), leftUp(100), leftDown(160), rightDown(130), leftDown(240)}},
        {48, {leftDown(20), leftUp(210), leftDown(170), rightDown(120), leftDown(240)}},
    };
    // A slot that is not listed gets a short step down of 40.
    const auto found = steps.find(slot);
    return wayFrom(start, found == steps.end() ? std::vector{down(40)} : found->second);
}

void marchOut(Node& map, const Way& way, int troopType, std::function<void()> arrived)
{
    constexpr double gap = 0.2;
    // exchange gives the callback to the first soldier and leaves the others an empty one, so it
    // comes once. At 100 units a second a gap of 0.2 keeps them 20 units apart.
    for (int i = 0; i < 4; ++i)
        map.add<Walker>(soldierModel(troopType), soldierScale).moveSequence(way, std::exchange(arrived, {}), gap * i);
}

void addPeople(Node& map, Tables& tables)
{
    patrol(map, true);
    int count = 0;
    for (const auto& [id, row] : tables.get<StrollRow>()) {
        Way way;
        std::ranges::transform(row.way, std::back_inserter(way), isoPoint);
        // The speeds repeat as 20, 23, 26, 29, so neighbours in the table do not walk in step, and
        // all of them are slow enough to walk.
        map.add<Walker>(row.model, soldierScale, static_cast<float>(20 + count++ % 4 * 3)).stroll(std::move(way));
    }
}

void addCoach(Game& game, Node& map)
{
    auto& coach = map.add<SoldierResReward>(game);
    game.get<CitySigns>().coach.bind(coach, [&coach](CitySigns::Coach state) { coach.show(state); });
}

void addFire(Node& parent, Vec2 at)
{
    parent.add<Particles>("smoke").size(30, 10).pos(at + Vec2{0, 40});
    parent.add<Particles>("fire").size(50, 14).pos(at);
}

}
