/*
 * Turns the text of a puppet into joints, parts and moves, and works out poses between the keys of
 * a move. The row types take the text as it is written; viewOf() and moveOf() then test ranges and
 * order, and throw DataError at the first that doesn't hold. poseAt() leans on these tests: it
 * indexes keys and divides by their distances without looking again, so a move built by other
 * means has to keep the same rules.
 */
#include "scene/puppet.h"

#include "core/record.h"

namespace vq
{

namespace
{

struct JointRow {
    std::string name;
    int parent = -1;
    std::array<float, 2> at{};
    float narrow = 1;
    std::array<std::size_t, 4> follows{}; // turn, x, y, squash
    static void fields(auto& f)
    {
        f("name", &JointRow::name, needed);
        f("parent", &JointRow::parent);
        f("at", &JointRow::at);
        f("narrow", &JointRow::narrow);
        f("follows", &JointRow::follows);
    }
};
struct PartRow {
    std::string atlas, slot;
    std::array<float, 4> frame{}, place{};
    // Place 0 is always 0, so a part that names neither `when` nor `is` is shown all the time.
    std::size_t joint = 0, when = 0, fade = 0;
    int is = 0;
    static void fields(auto& f)
    {
        f("atlas", &PartRow::atlas);
        f("slot", &PartRow::slot);
        f("frame", &PartRow::frame);
        f("place", &PartRow::place);
        f("joint", &PartRow::joint, needed);
        f("when", &PartRow::when);
        f("is", &PartRow::is);
        f("fade", &PartRow::fade);
    }
};
struct ViewRow {
    bool mirrored = false;
    std::vector<JointRow> joints;
    std::vector<PartRow> parts;
    static void fields(auto& f)
    {
        f("mirrored", &ViewRow::mirrored);
        f("joints", &ViewRow::joints, needed);
        f("parts", &ViewRow::parts, needed);
    }
};
// A key is its frame, followed by the values from place 1 on.
struct MoveRow {
    int frames = 0;
    bool loop = false;
    std::vector<std::vector<float>> keys;
    static void fields(auto& f)
    {
        f("frames", &MoveRow::frames, needed);
        f("loop", &MoveRow::loop);
        f("keys", &MoveRow::keys, needed);
    }
};
struct PuppetRow {
    float scale = 1;
    std::array<float, 4> box{}; // around the feet
    bool cut = false;
    std::string mount;
    std::size_t smooth = 0, riding = 0;
    std::vector<ViewRow> views;
    std::map<std::string, MoveRow> moves;
    static void fields(auto& f)
    {
        f("scale", &PuppetRow::scale, needed);
        f("box", &PuppetRow::box, needed);
        f("cut", &PuppetRow::cut);
        f("mount", &PuppetRow::mount);
        f("smooth", &PuppetRow::smooth, needed);
        f("riding", &PuppetRow::riding, needed);
        f("views", &PuppetRow::views, needed);
        f("moves", &PuppetRow::moves, needed);
    }
};

void insist(bool holds, const char* what)
{
    if (!holds)
        throw DataError(std::string("a puppet with ") + what);
}

Puppet::Place placeOf(std::size_t place)
{
    insist(place < Puppet::mostValues, "a value that no pose has");
    return static_cast<Puppet::Place>(place);
}

Puppet::View viewOf(const ViewRow& row, FunctionRef<std::shared_ptr<const Texture>(const std::string&)> atlas)
{
    Puppet::View view;
    view.mirrored = row.mirrored;
    insist(row.joints.size() <= Puppet::mostJoints, "too many joints");
    for (const JointRow& joint : row.joints) {
        // Parents come first, so one pass in this order can work out all joints, and none can be
        // its own ancestor. The size has to be signed, as -1 would turn into a huge number beside
        // an unsigned one.
        insist(joint.parent >= -1 && joint.parent < std::ssize(view.joints), "a joint before its parent");
        const auto [turn, x, y, squash] = joint.follows;
        view.joints.push_back({joint.name, joint.parent, Vec2{joint.at[0], joint.at[1]}, joint.narrow, placeOf(turn),
                               placeOf(x), placeOf(y), placeOf(squash)});
    }
    for (const PartRow& part : row.parts) {
        insist(part.joint < view.joints.size(), "a part on no joint");
        const auto texture = part.atlas.empty() ? nullptr : atlas(part.atlas);
        const auto [x, y, width, height] = part.frame;
        // The joint's number fits into a byte, as there are 24 at most.
        view.parts.push_back({texture, texture ? TextureArea::of(*texture, x, y, x + width, y + height) : TextureArea(),
                              Rect{part.place[0], part.place[1], part.place[2], part.place[3]},
                              static_cast<std::uint8_t>(part.joint), placeOf(part.when), part.is, placeOf(part.fade),
                              part.slot});
    }
    return view;
}

Puppet::Move moveOf(const MoveRow& row)
{
    Puppet::Move move{row.frames, row.loop, {}};
    constexpr int mostFrames = 10000;
    constexpr float mostOfAll = 1e6;
    insist(row.frames > 0 && row.frames <= mostFrames && !row.keys.empty(), "an empty or endless move");
    // False for NaN too, since no comparison with it holds.
    const auto isPart = [](float value) { return std::abs(value) <= mostOfAll; };
    for (const std::vector<float>& values : row.keys) {
        insist(!values.empty() && values.size() <= Puppet::mostValues && std::ranges::all_of(values, isPart),
               "a key that is no pose");
        // Frames rise strictly, because poseAt() divides by the distance of neighbours.
        insist(move.keys.empty() ? values[0] == 0 : values[0] > move.keys.back().frame, "keys out of order");
        // In a round move the first key comes again at `frames`. A last key at that same frame
        // would leave a span of 0 between them.
        insist(values[0] < static_cast<float>(row.frames), "a key behind the end of its move");
        Puppet::Key& key = move.keys.emplace_back(Puppet::Key{values[0], {}});
        // Value 0 of a key is its frame, so pose[0] keeps its 0. Places that the key leaves out
        // are 0 too.
        std::copy(values.begin() + 1, values.end(), key.pose.begin() + 1);
    }
    return move;
}

// How steeply a value passes a key: not at all where it turns round or rests, so it never overshoots.
float slope(float before, float after)
{
    // The harmonic mean, which leans to the flatter side: 2 and 6 give 3, while 2 and -2 give 0.
    // It is less than twice the smaller one, which keeps the curve between its keys.
    return before * after > 0 ? 2 * before * after / (before + after) : 0;
}

}

int Puppet::View::joint(std::string_view name) const
{
    const auto found = std::ranges::find(joints, name, &Joint::name);
    return found == joints.end() ? -1 : static_cast<int>(found - joints.begin());
}

Puppet Puppet::read(const std::string& text, FunctionRef<std::shared_ptr<const Texture>(const std::string&)> atlas)
{
    const auto row = readRecord<PuppetRow>(Value::parse(text));
    const auto [left, bottom, width, height] = row.box;
    insist(row.scale > 0 && width > 0 && height > 0, "no size");
    insist(!row.views.empty() && row.smooth <= mostValues, "nothing to show");
    insist(row.moves.contains("stand"), "no way to stand");
    // The box is measured from the feet, so a left of -30 and a bottom of -5 put them at (30, 5)
    // within the size.
    Puppet puppet{row.scale, {width, height}, {-left, -bottom}, row.cut, row.mount, row.smooth, placeOf(row.riding), {},
                  {}};
    for (const ViewRow& view : row.views)
        puppet.views.push_back(viewOf(view, atlas));
    for (const auto& [name, move] : row.moves)
        puppet.moves[name] = moveOf(move);
    return puppet;
}

Puppet::Pose Puppet::poseAt(const Move& move, float frame) const
{
    const int count = static_cast<int>(move.keys.size());
    int last = 0;
    while (last + 1 < count && move.keys[static_cast<std::size_t>(last) + 1].frame <= frame)
        ++last;
    // Beyond its ends a move goes round, or stays as it is.
    const auto key = [&](int at) {
        const int inside = move.round ? (at + count) % count : std::clamp(at, 0, count - 1);
        const Key& found = move.keys[static_cast<std::size_t>(inside)];
        // With 3 keys in 24 frames, place 4 is key 1 one round later, so 24 frames are added;
        // place -1 is key 2, 24 frames earlier. Without a round, places beyond an end repeat the
        // end key one frame further on each, so no distance below is 0.
        const int later = move.round ? (at - inside) / count * move.frames : at - inside;
        return std::pair{found.frame + static_cast<float>(later), found.pose.data()};
    };
    const auto [t0, before] = key(last - 1);
    const auto [t1, from] = key(last);
    const auto [t2, to] = key(last + 1);
    const auto [t3, after] = key(last + 2);

    // A cubic curve through the keys, so that a limb which passes one doesn't stop there.
    const float span = t2 - t1, t = std::clamp((frame - t1) / span, 0.0f, 1.0f);
    const float arrived = t * t * (3 - 2 * t), leaving = t * (1 - t) * (1 - t), coming = t * t * (t - 1);
    // Brings changes in the neighbouring spans to the length of this one: with 4 frames before and
    // 8 here, a change of 3 counts as 6.
    const float stretchBefore = span / (t1 - t0), stretchAfter = span / (t3 - t2);
    Pose pose = move.keys[static_cast<std::size_t>(last)].pose;
    // Values from `smooth` on stay as they were at the last key. Where two keys are equal nothing
    // is to be added, as both slopes would be 0.
    for (std::size_t i = 1; i < smooth; ++i)
        if (const float way = to[i] - from[i]; way != 0)
            pose[i] += way * arrived + slope((from[i] - before[i]) * stretchBefore, way) * leaving +
                       slope(way, (after[i] - to[i]) * stretchAfter) * coming;
    return pose;
}

}
