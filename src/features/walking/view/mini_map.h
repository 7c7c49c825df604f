#pragma once

#include "scene/clip.h"
#include "scene/sprite.h"

namespace vq
{

class WalkingMap;

// The whole map in small: its ground, and a mark for whatever moves or stands on it.
//
//     auto& small = add<MiniMap>(map, sketchTown(map, 640), Size{320, 320});
//     small.mark(*map.crowd.find(uid), "war_mark_me");
class MiniMap : public ClipRect
{
public:
    MiniMap(WalkingMap& map, Picture ground, Size window);

    // A picture that follows a thing of the map, and leaves when that does. Later ones lie on earlier ones of the same
    // z.
    Sprite& mark(const Node& thing, std::string_view picture);

    // A tap, as a point of the map.
    Signal<Vec2> tapped;

    // Shows the map so many times as large as it is when all of it fits in, with this point of the map in the middle,
    // as far as there is ground. Marks keep their size.
    void look(float zoom, Vec2 centre);

private:
    struct Mark {
        Weak<const Node> thing;
        Weak<Node> sign;
    };

    void follow();
    float ratio() const;

    WalkingMap& map_;
    Sprite& ground_;
    std::vector<Mark> marks_;
    float zoom_ = 1;
};

}
