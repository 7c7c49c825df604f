#pragma once

#include "scene/node.h"
#include "scene/pictures.h"

namespace vq
{

// A picture on the stage. It has the picture's size until it is given another; then a picture with caps keeps them and
// stretches what lies between, any other is stretched as a whole.
class Sprite : public Node
{
public:
    Sprite() = default;
    explicit Sprite(std::string_view name) { picture(name); }
    explicit Sprite(Picture shown) { picture(std::move(shown)); }

    Sprite& picture(std::string_view name) { return picture(Pictures::current().get(name)); }
    Sprite& picture(Picture shown);
    const Picture& picture() const { return picture_; }

    // Light that is added to what is there, for glows and sparks.
    Sprite& glowing(bool glows)
    {
        glowing_ = glows;
        return *this;
    }
    Sprite& blend(Blend blend)
    {
        blend_ = blend;
        return *this;
    }

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;
    void onResize() override;

    // Gives `put` each rectangle of the node with the part of the texture that it shows.
    template <class Put>
    void eachPart(Put put) const
    {
        if (!sliced_)
            return put(frame_, picture_.area);
        for (const auto& [place, area] : slices())
            if (!place.empty())
                put(place, area);
    }
    Color tint(Color shade) const
    {
        const Color colour = shade.premultiplied();
        return glowing_ ? colour.withAlpha(0) : colour;
    }

private:
    std::array<std::pair<Rect, TextureArea>, 9> slices() const;

    Picture picture_;
    Rect frame_; // where its pixels stand in a node of the size it has now
    Blend blend_ = Blend::normal;
    bool glowing_ = false;
    bool sliced_ = false;
};

}
