#pragma once

#include "core/function_ref.h"
#include "scene/gpu/texture.h"

#include <map>
#include <string_view>

namespace vq
{

// What a Figure shows, as the art builder made it: joints, the pictures on them, and moves.
struct Puppet {
    static constexpr std::size_t mostValues = 32, mostJoints = 24;
    static constexpr double frameTime = 1 / 24.0;

    // A pose is a row of values: how far the head is turned, how high the body jumps, which face is shown. Joints and
    // parts name the places in it that they follow. Place 0 is always 0, for what follows nothing.
    using Pose = std::array<float, mostValues>;
    using Place = std::uint8_t;

    struct Joint {
        std::string name;
        int parent = -1; // one that stands before it
        Vec2 at;
        float narrow = 1; // its width, as a part of the painted one
        Place turn = 0, x = 0, y = 0, squash = 0;
    };
    struct Part {
        std::shared_ptr<const Texture> texture; // none: only room for gear or a rider
        TextureArea area;
        Rect place; // around its joint
        std::uint8_t joint = 0;
        Place when = 0; // it is shown while this value `is` that
        int is = 0;
        Place fade = 0;   // its opacity
        std::string slot; // the name by which gear takes its place; empty for most
    };
    struct View {
        bool mirrored = false;
        std::vector<Joint> joints;
        std::vector<Part> parts; // from the back to the front

        // -1 when it has none of that name.
        int joint(std::string_view name) const;
    };
    struct Key {
        float frame = 0;
        Pose pose{};
    };
    struct Move {
        int frames = 0;
        bool round = false; // its end leads into its beginning
        std::vector<Key> keys;
    };

    float scale = 1;         // design units in one of its own
    Size size;               // at rest, in design units
    Vec2 feet;               // within that
    bool cut = false;        // a bust: nothing is shown below its size
    std::string mount;       // what it rides unless it is told otherwise
    std::size_t smooth = 0;  // so many values change softly; those behind them are choices
    Place riding = 0;        // the value that is 1 on a mount
    std::vector<View> views; // front, back, side; as many as were painted
    std::map<std::string, Move, std::less<>> moves;

    // Throws DataError when the text isn't a sound puppet.
    static Puppet read(const std::string& text, FunctionRef<std::shared_ptr<const Texture>(const std::string&)> atlas);

    // The pose between the keys around a frame.
    Pose poseAt(const Move& move, float frame) const;
};

}
