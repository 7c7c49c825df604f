/*
 * Shows jointed puppets that play named moves, alone or on a mount, with gear in place of some of
 * their parts. Costume and gear choose the puppets, after which dressed() looks up the move in
 * them again and works out the figure's own size. Each frame moves one clock on, which body and
 * mount share. For drawing, bounds and points that time becomes a pose, the pose becomes a matrix
 * for each joint, and the parts are then walked from back to front. A move that is begun blends
 * from the pose shown before; a change of costume doesn't.
 */
#include "scene/figure.h"

#include "scene/pictures.h"
#include "scene/puppet.h"
#include "scene/turn.h"

#include <numbers>

namespace vq
{

namespace
{

constexpr double blendTime = 0.09; // seconds in which a new move takes over from the last pose
constexpr float radians = std::numbers::pi_v<float> / 180;
constexpr std::string_view standing = "stand", riderSlot = "rider", seatJoint = "seat", hipJoint = "hips";

using Joints = std::array<Matrix, Puppet::mostJoints>;

// Soldiers are painted in each camp's colours, all others once.
std::string inCamp(std::string_view model, std::string_view camp)
{
    // Without a camp blue is tried. "MCH7" for "red" gives "red_MCH7" if there is such a puppet,
    // else plain "MCH7".
    std::string coloured = fmt::format("{}_{}", camp.empty() ? "blue" : camp, model);
    return Pictures::current().hasPuppet(coloured) ? coloured : std::string(model);
}

// Until the pack that brings a figure has come, another one of its kind stands in for it. Of the rows whose beginning
// fits its name, the last one counts.
constexpr std::pair<std::string_view, std::string_view> standIns[] = {
    {"MH", "MH13"},
    {"MCH", "MCH7"},
    {"large_MH", "large_MH13"},
    {"large_MCH", "large_MCH7"},
    {"Actor_", "Actor_1001"},
    {"Actor_2", "Actor_2001"},
    {"Actor_3", "Actor_3001"},
    {"large_Actor_", "large_Actor_1001"},
    {"large_Actor_2", "large_Actor_2001"},
    {"large_Actor_3", "large_Actor_3001"},
    {"Mounts_", "Mounts_1"},
    {"large_Mounts_", "large_Mounts_1"},
};

std::shared_ptr<const Puppet> puppetOf(std::string_view model)
{
    if (model.empty())
        return nullptr;
    if (auto puppet = Pictures::current().puppet(model))
        return puppet;
    std::string_view other;
    for (const auto& [beginning, name] : standIns)
        if (model.starts_with(beginning))
            other = name;
    return other.empty() || other == model ? nullptr : Pictures::current().puppet(other);
}

// A puppet that lacks a view for this facing shows its first one, so it must have at least one.
const Puppet::View& viewOf(const Puppet& puppet, Facing facing)
{
    const auto wanted = static_cast<std::size_t>(facing);
    return puppet.views[wanted < puppet.views.size() ? wanted : 0];
}

// A rider's moves have an "m" in front of their names, where they differ.
const Puppet::Move* moveOf(const Puppet& puppet, std::string_view name, bool riding = false)
{
    // The end of the map stands for "not found", so on foot and for riders without a move of their
    // own the plain name is looked up next: "mattack" first, then "attack".
    auto found = riding ? puppet.moves.find("m" + std::string(name)) : puppet.moves.end();
    if (found == puppet.moves.end())
        found = puppet.moves.find(name);
    return found == puppet.moves.end() ? nullptr : &found->second;
}

double secondsOf(const Puppet::Move& move)
{
    return move.frames * Puppet::frameTime;
}

Vec2 offsetOf(const Puppet::Joint& joint, const Puppet::Pose& pose)
{
    // The pose counts y downwards, the joints count it upwards.
    return joint.at + Vec2{pose[joint.x], -pose[joint.y]};
}

// How high a joint stands while nothing is turned.
float heightOf(const Puppet& puppet, std::string_view name)
{
    // Adds up the offsets from the joint to its root in the first view. A name that isn't there
    // gives 0.
    const Puppet::View& view = puppet.views.front();
    float height = 0;
    for (int at = view.joint(name); at >= 0; at = view.joints[static_cast<std::size_t>(at)].parent)
        height += view.joints[static_cast<std::size_t>(at)].at.y;
    return height;
}

// Goes through the joints once, so a parent has to stand before its children in the list: its
// matrix must be finished when theirs is multiplied by it.
void placeJoints(const Puppet::View& view, const Puppet::Pose& pose, const Matrix& root, Joints& joints)
{
    std::size_t next = 0;
    for (const Puppet::Joint& joint : view.joints) {
        const auto [sin, cos] = pose[joint.turn] != 0 ? Turn(pose[joint.turn]) : Turn();
        // What a squash takes from the height it adds to the width: 0.2 makes a joint 1.2 times as
        // wide and 0.8 times as high.
        const float wide = joint.narrow * (1 + pose[joint.squash]), high = 1 - pose[joint.squash];
        const Vec2 at = offsetOf(joint, pose);
        const Matrix own{cos * wide, -sin * wide, sin * high, cos * high, at.x, at.y};
        joints[next++] = (joint.parent < 0 ? root : joints[static_cast<std::size_t>(joint.parent)]) * own;
    }
}

// A puppet in the middle of a move: the figure itself, or its mount.
struct Actor {
    std::shared_ptr<const Puppet> puppet;
    // Points into the puppet's own moves, so it has to be found again whenever the puppet is
    // changed.
    const Puppet::Move* move = nullptr;
    Puppet::Pose left{}; // the pose that the last move was left in

    Puppet::Pose pose(double seconds, bool round, double blended) const
    {
        const double frame = seconds / Puppet::frameTime;
        // While rounds are left the frame wraps, so frame 23 of a move of 10 is frame 3. Otherwise
        // it runs on to the end of the move.
        Puppet::Pose now =
            puppet->poseAt(*move, static_cast<float>(round || move->round ? std::fmod(frame, move->frames) : frame));
        // Only the values below `smooth` glide over; the rest, and the very first one, take their
        // new value at once. After 0.045 of the 0.09 seconds the pose is half the old and half the
        // new one.
        if (blended < blendTime)
            for (std::size_t i = 1; i < puppet->smooth; ++i)
                now[i] = std::lerp(left[i], now[i], static_cast<float>(blended / blendTime));
        return now;
    }
};

}

// What the figure wears and how far its move has got. Body and mount have no clocks of their own,
// so rider and animal stay in step.
struct Figure::State {
    Actor body, mount;
    std::shared_ptr<const Puppet> weapon, wing;
    bool ownMount = true; // it rides what its costume says
    // The size at which the puppet is shown unstretched; root() divides the node's size by it.
    Size ownSize;

    // Seconds since the move began, over all its rounds.
    double elapsed = 0;
    // Seconds since the last change of move. From blendTime on nothing is blended any more.
    double blended = blendTime;
    double end = std::numeric_limits<double>::infinity();
    bool round = true; // more rounds are to come
    // The pose stands still and skip() does nothing until another move begins.
    bool over = false;
    float speed = 1;
    std::function<void()> done;

    // Everything as it stands in one frame.
    struct Posed {
        // On foot mountView is null, and the mount's pose and joints aren't filled in.
        const Puppet::View *view, *mountView = nullptr;
        Puppet::Pose pose, mountPose;
        Joints joints, mountJoints;
    };

    // From the puppet's own units, which start at its feet, to those of the node: its place there, its scale, its side.
    Matrix root(const Figure& figure) const
    {
        const Size& size = figure.size();
        // The smaller ratio counts, so the figure fits whole and isn't distorted: an own size of
        // 100 x 200 in a node of 50 x 200 is shown at half size.
        const float fit = std::min(size.width / ownSize.width, size.height / ownSize.height);
        const float scale = body.puppet->scale * fit;
        // A view that is mirrored itself and a figure that is to be mirrored cancel each other
        // out.
        const bool mirrored = figure.mirrored_ != viewOf(*body.puppet, figure.facing_).mirrored;
        return {mirrored ? -scale : scale, 0, 0, scale, size.width / 2, body.puppet->feet.y * fit};
    }

    // The mount is placed first, because the rider's root depends on where its seat is in this
    // frame.
    void pose(const Figure& figure, const Matrix& at, Posed& posed) const
    {
        Matrix from = at * root(figure);
        posed.view = &viewOf(*body.puppet, figure.facing_);
        posed.pose = body.pose(elapsed, round, blended);
        if (mount.puppet) {
            posed.mountView = &viewOf(*mount.puppet, figure.facing_);
            posed.mountPose = mount.pose(elapsed, round, blended);
            placeJoints(*posed.mountView, posed.mountPose, from, posed.mountJoints);
            // Set after the pose is worked out, which would overwrite it. Parts that depend on
            // this value through `when` change to their riding form.
            posed.pose[body.puppet->riding] = 1;
            // Whatever the rider does, his hips stay on the seat.
            const int seat = posed.mountView->joint(seatJoint), hips = posed.view->joint(hipJoint);
            if (seat >= 0 && hips >= 0) {
                // Takes the hips' own offset back out of the root: with the hips at (0, 30) the
                // rider is moved down by 30, and they land exactly on the seat. If either joint is
                // missing he stays at the root.
                const Vec2 sits = offsetOf(posed.view->joints[static_cast<std::size_t>(hips)], posed.pose);
                from = posed.mountJoints[static_cast<std::size_t>(seat)] * Matrix{1, 0, 0, 1, -sits.x, -sits.y};
            }
        }
        placeJoints(*posed.view, posed.pose, from, posed.joints);
    }

    // The part of the gear that takes the place of one of the figure's own; else that one.
    const Puppet::Part& worn(const Puppet::Part& part, Facing facing) const
    {
        // The weapon is asked before the wing, so it wins if both fill the same slot. A part
        // without a texture is passed over. Whatever is found still hangs on the joint of the
        // figure's own part.
        for (const Puppet* gear : {weapon.get(), wing.get()})
            if (gear)
                for (const Puppet::Part& other : viewOf(*gear, facing).parts)
                    if (other.texture && other.slot == part.slot)
                        return other;
        return part;
    }

    // Gives `put` each picture that is to be seen, from the back to the front, with its joint and its opacity.
    template <class Put>
    void eachPart(const Posed& posed, Facing facing, Put put) const
    {
        const auto show = [&](const Puppet::Part& part, const Puppet::Pose& pose, const Matrix& joint) {
            // A part is seen only while the value it depends on has the number it waits for. A
            // `fade` of 0 means that it doesn't fade at all.
            if (part.texture && static_cast<int>(pose[part.when]) == part.is && (!part.fade || pose[part.fade] > 0))
                put(part, joint, part.fade ? std::min(1.0f, pose[part.fade]) : 1.0f);
        };
        const auto showBody = [&] {
            for (const Puppet::Part& part : posed.view->parts)
                show(part.slot.empty() ? part : worn(part, facing), posed.pose, posed.joints[part.joint]);
        };
        if (!posed.mountView)
            return showBody();
        // The mount's part in the rider's slot isn't drawn itself. It marks the depth at which the
        // whole rider goes: parts before it are behind him, parts after it cover him.
        for (const Puppet::Part& part : posed.mountView->parts)
            if (part.slot == riderSlot)
                showBody();
            else
                show(part, posed.mountPose, posed.mountJoints[part.joint]);
    }

    Rect boundsOf(const Posed& posed, Facing facing) const
    {
        Rect all;
        eachPart(posed, facing, [&](const Puppet::Part& part, const Matrix& joint, float) {
            all = all.unitedWith(joint.around(part.place));
        });
        return all;
    }

    // Takes up a move from the pose that is shown.
    void begin(std::string_view move)
    {
        // Has to come before the clock is reset and the new move is found, since the old pose
        // depends on both.
        for (Actor* actor : {&body, &mount})
            if (actor->move)
                actor->left = actor->pose(elapsed, round, blended);
        // A figure whose clock hasn't run yet has no pose to come from, so it takes the new one at
        // once.
        blended = elapsed > 0 ? 0 : blendTime;
        elapsed = 0;
        over = false;
        find(move);
    }

    void find(std::string_view move)
    {
        for (Actor* actor : {&body, &mount}) {
            const bool riding = actor == &body && mount.puppet;
            // The "m" moves are for the body of a mounted figure, not for the mount. A puppet that
            // doesn't know the move stands instead, so it needs "stand" itself.
            actor->move = actor->puppet ? moveOf(*actor->puppet, move, riding) : nullptr;
            if (actor->puppet && !actor->move)
                actor->move = moveOf(*actor->puppet, standing, riding);
        }
    }
};

Figure::Figure(std::string_view model, std::string_view camp) : state_(std::make_unique<State>()), move_(standing)
{
    anchor(0.5f, 0);
    costume(model, camp);
    onFrame([this](float seconds) {
        // Counted before skip(), which may call `done`: a move begun there starts its blend at 0
        // and keeps it.
        state_->blended += seconds * state_->speed;
        skip(seconds * state_->speed);
    });
}

Figure::Figure(const Options& options) : Figure(options.model, options.camp)
{
    face(options.back ? Facing::back : Facing::front, options.mirrored).loop(options.move);
}

Figure::~Figure() = default;

Figure& Figure::costume(std::string_view model, std::string_view camp)
{
    State& state = *state_;
    state.body.puppet = puppetOf(inCamp(model, camp));
    // A mount chosen through wear() stays when the costume changes.
    if (state.ownMount)
        state.mount.puppet = state.body.puppet ? puppetOf(state.body.puppet->mount) : nullptr;
    dressed();
    return *this;
}

Figure& Figure::wear(Gear gear, std::string_view model)
{
    State& state = *state_;
    (gear == Gear::weapon ? state.weapon : gear == Gear::wing ? state.wing : state.mount.puppet) = puppetOf(model);
    // Once a mount has been set by hand, even to none with an empty name, costumes don't bring
    // their own any more.
    state.ownMount = state.ownMount && gear != Gear::mount;
    dressed();
    return *this;
}

// The move goes on with what is worn now, and a node that has the figure's own size follows it.
void Figure::dressed()
{
    State& state = *state_;
    // The old moves belong to puppets that may be gone. The pose left behind may be another
    // puppet's too, so blending ends here.
    state.find(move_);
    state.blended = blendTime;
    const Puppet* body = state.body.puppet.get();
    if (!body)
        return;
    Size own = body->size;
    // The mount's width is converted from its scale to the body's. The height grows by what the
    // seat is above the hips: with 120, 50 and a scale of 0.5 that is 35.
    if (const Puppet* mount = state.mount.puppet.get())
        own = {std::max(own.width, mount->size.width / mount->scale * body->scale),
               own.height + (heightOf(*mount, seatJoint) - heightOf(*body, hipJoint)) * body->scale};
    // The exchange stores the new own size in either case and hands back the former one. A node
    // that was given another size keeps it.
    if (size() == std::exchange(state.ownSize, own))
        size(own);
}

bool Figure::exists(std::string_view model)
{
    return Pictures::current().hasPuppet(inCamp(model, {}));
}

Figure& Figure::face(Facing facing, bool mirrored)
{
    facing_ = facing;
    mirrored_ = mirrored;
    return *this;
}

Figure& Figure::faceDirection(int direction)
{
    using enum Facing;
    static constexpr std::pair<Facing, bool> clock[] = {{back, true},  {back, false}, {back, false},  {side, true},
                                                        {front, true}, {front, true}, {front, false}, {side, false}};
    // Direction 1 is up and the numbers go on clockwise in steps of 45 degrees. The mask wraps
    // them: 8 is 0 and -1 is 7.
    const auto [facing, mirrored] = clock[direction & 7];
    return face(facing, mirrored);
}

Figure& Figure::faceAlong(Vec2 way)
{
    // With x before y the angle counts clockwise from straight up: right is 90 degrees and gives
    // 3, left is -90 and gives -1, which wraps to 7. No way at all keeps the present facing.
    return way == Vec2() ? *this
                         : faceDirection(1 + static_cast<int>(std::lround(std::atan2(way.x, way.y) / radians / 45)));
}

Figure& Figure::loop(std::string_view move)
{
    // May be called again and again, as a move that is already looping isn't restarted. One that
    // was held or has ended is.
    if (move == move_ && std::isinf(state_->end) && !state_->over)
        return *this;
    play(move);
    state_->end = std::numeric_limits<double>::infinity();
    state_->round = true;
    return *this;
}

Figure& Figure::play(std::string_view move, int times, std::function<void()> done)
{
    move_ = move;
    // Comes before `end` and `round` are set, because begin() still needs the old `round` for the
    // pose it leaves.
    state_->begin(move_);
    // Three rounds of 0.8 seconds end after 2.4. A move that the body doesn't have has length 0,
    // so it ends, and calls `done`, with the next step of time.
    state_->end = lengthOf(move_) * times;
    state_->round = times > 1;
    state_->done = std::move(done);
    return *this;
}

Figure& Figure::hold(std::string_view move, double seconds)
{
    play(move);
    state_->elapsed = std::max(0.0, seconds);
    // The pose is to be seen at once and time stands still from here, so a blend would never
    // finish.
    state_->blended = blendTime;
    state_->over = true;
    return *this;
}

Figure& Figure::skip(double seconds)
{
    State& state = *state_;
    if (state.over || seconds <= 0)
        return *this;
    state.elapsed += seconds;
    if (state.elapsed < state.end)
        return *this;
    // Stops at the end of one round however many were played. Rounds have to be off as well, or
    // the last frame would wrap to the first.
    state.elapsed = lengthOf(move_);
    state.blended = blendTime;
    state.round = false;
    state.over = true;
    // Taken out before it is called, since it may begin another move with a `done` of its own.
    if (const auto done = std::exchange(state.done, nullptr))
        done();
    return *this;
}

Figure& Figure::speed(float factor)
{
    state_->speed = factor;
    return *this;
}

bool Figure::has(std::string_view move) const
{
    return lengthOf(move) > 0;
}

double Figure::lengthOf(std::string_view move) const
{
    const Puppet* body = state_->body.puppet.get();
    // Looks for the move as find() does but without falling back on "stand", so a missing one has
    // length 0 and has() can tell.
    const Puppet::Move* found = body ? moveOf(*body, move, state_->mount.puppet != nullptr) : nullptr;
    return found ? secondsOf(*found) : 0;
}

// Gives the place in the node's own units, as it is in the present pose. A name that isn't known
// gives the feet, and a figure without a puppet gives the origin.
Vec2 Figure::point(std::string_view name) const
{
    if (!state_->body.puppet)
        return {};
    const Vec2 feet = state_->root(*this).apply({});
    if (name == "top")
        return {feet.x, size().height};
    State::Posed posed;
    state_->pose(*this, Matrix(), posed);
    // The joint "head" is the neck, around which the head turns.
    const int joint = posed.view->joint(name == "head" ? "face" : name);
    return joint < 0 ? feet : posed.joints[static_cast<std::size_t>(joint)].apply({});
}

Rect Figure::ownBoundsAt(const Matrix& at) const
{
    const Rect box = Node::ownBoundsAt(at);
    // A cut figure counts as its box. Others may reach beyond it, so their parts are added as they
    // stand now.
    if (!state_->body.puppet || state_->body.puppet->cut)
        return box;
    State::Posed posed;
    state_->pose(*this, at, posed);
    return box.unitedWith(state_->boundsOf(posed, facing_));
}

void Figure::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    const State& state = *state_;
    if (!state.body.puppet || shade.a == 0)
        return;
    State::Posed posed;
    state.pose(*this, at, posed);

    const bool cut = state.body.puppet->cut, faint = shade.a < 255;
    // Leaves room for one more width on either side and a second height above, but nothing below
    // the node's lower edge: 100 x 200 may paint from -100 to 200 and up to 400.
    if (cut)
        canvas.pushClip(at.around({-size().width, 0, 3 * size().width, 2 * size().height}));
    // Parts that fade each by itself would show through each other.
    if (faint)
        canvas.beginLayer(state.boundsOf(posed, facing_).cutBy(canvas.clip()));
    // In the layer the parts are painted with full alpha; the figure's own is applied once, to the
    // finished layer.
    const Color solid = shade.withAlpha(255);
    state.eachPart(posed, facing_, [&](const Puppet::Part& part, const Matrix& joint, float opacity) {
        const Color colour =
            opacity < 1 ? solid.withAlpha(static_cast<std::uint8_t>(opacity * 255)).premultiplied() : solid;
        canvas.quad(*part.texture, joint, part.place, part.area, colour);
    });
    // The layer was begun inside the clip, so it has to end before the clip is taken away.
    if (faint)
        canvas.endLayer(Blend::normal, nullptr, Color().withAlpha(shade.a).premultiplied());
    if (cut)
        canvas.popClip();
}

std::string bustOf(std::string_view id, int lordImageId)
{
    // An id made of digits alone is an npc, so "1024" gives "npc_bust_1024" and "H7" gives
    // "hero_bust_H7". Where that puppet is missing the default bust is used.
    const bool number = id.find_first_not_of("0123456789") == std::string_view::npos;
    const char* kind = number ? "npc" : id.starts_with('H') ? "hero" : "creeps";
    std::string bust = id == "self" ? fmt::format("lord_bust_{}", lordImageId) : fmt::format("{}_bust_{}", kind, id);
    return Pictures::current().hasPuppet(bust) ? bust : "bust_default";
}

std::string stillOf(std::string_view model, std::string_view camp)
{
    // The camp is chosen by whether the coloured puppet exists; the still itself isn't looked up.
    return inCamp(model, camp) + "_still";
}

}
