#pragma once

#include "battle/view/painter.h"
#include "core/tables.h"

// Whatever flashes, flies or smoulders in a battle is a row of the table battle_effect: a few pictures, each in some
// copies that move by simple rules. Who plays one gives it a colour and perhaps a picture of his own, so one "rain"
// serves for arrows, fire and toads. A copy's place follows from the time alone: nothing is kept of it between frames.

namespace vq
{

struct EffectPart {
    using Pair = std::array<float, 2>;

    std::string picture; // "*": the thing that the effect is played with, if any
    int count = 1;
    float delay = 0, stagger = 0; // seconds until the first copy comes, and from then until the last
    float life = 0.5;             // of each

    Pair at{};          // where it belongs
    Pair area{};        // scattered over an ellipse of these radii, or
    bool ring = false;  // evenly around its edge
    float orbit = 0;    // turns around it in a life
    Pair from{};        // comes from there to its place, or
    Pair to{};          // goes there
    Pair out{};         // flies so far away from the middle; below 0 it is drawn in from there
    float arc = 0;      // the height of a jump on the way
    float arrive = 1;   // the part of its life that the way takes
    bool trail = false; // a flight leaves it behind

    std::vector<float> sizes{1}, alphas{0, 1, 1, 1, 0}; // that it passes through
    float vary = 0;                                     // by this part some copies are smaller
    Pair shape{1, 1};                                   // stretches the picture
    float turn = 0, scatter = 0, spin = 0;              // degrees: for all, by chance up or down for each, in a life
    bool aim = false;                                   // points along its way; pictures point to the right
    bool flat = false;                                  // lies on the ground
    bool stands = false;                                // on its lower edge
    bool under = false;                                 // below the figures

    std::string colour; // in place of the colour that the effect is played with
    float white = 0;    // 1 leaves the picture its own colours
    float glow = 0;     // 1 is pure light

    static void fields(auto& f)
    {
        f("picture", &EffectPart::picture, needed);
        f("count", &EffectPart::count);
        f("delay", &EffectPart::delay);
        f("stagger", &EffectPart::stagger);
        f("life", &EffectPart::life);
        f("at", &EffectPart::at);
        f("area", &EffectPart::area);
        f("ring", &EffectPart::ring);
        f("orbit", &EffectPart::orbit);
        f("from", &EffectPart::from);
        f("to", &EffectPart::to);
        f("out", &EffectPart::out);
        f("arc", &EffectPart::arc);
        f("arrive", &EffectPart::arrive);
        f("trail", &EffectPart::trail);
        f("sizes", &EffectPart::sizes);
        f("alphas", &EffectPart::alphas);
        f("vary", &EffectPart::vary);
        f("shape", &EffectPart::shape);
        f("turn", &EffectPart::turn);
        f("scatter", &EffectPart::scatter);
        f("spin", &EffectPart::spin);
        f("aim", &EffectPart::aim);
        f("flat", &EffectPart::flat);
        f("stands", &EffectPart::stands);
        f("under", &EffectPart::under);
        f("colour", &EffectPart::colour);
        f("white", &EffectPart::white);
        f("glow", &EffectPart::glow);
    }
};

struct EffectRow {
    static constexpr auto table = "battle_effect";

    std::vector<std::string> with; // the parts of these come first
    std::vector<EffectPart> parts;
    std::string sound;

    static void fields(auto& f)
    {
        f("with", &EffectRow::with);
        f("parts", &EffectRow::parts);
        f("sound", &EffectRow::sound);
    }
};

// How other tables name an effect.
struct EffectLook {
    std::string id;
    std::string colour = "white";
    std::string thing; // a picture "fx_THING"
    float scale = 1;

    static void fields(auto& f)
    {
        f("id", &EffectLook::id);
        f("colour", &EffectLook::colour);
        f("thing", &EffectLook::thing);
        f("scale", &EffectLook::scale);
    }
};

// A look with its pictures and colours found.
struct Effect {
    struct Piece {
        const EffectPart* part;
        Picture picture;
        Color colour;
    };
    std::vector<Piece> pieces;
    std::string sound;
    float scale = 1;
    float length = 0; // seconds
};

// One playing of an effect.
struct Show {
    const Effect* effect = nullptr;
    Vec2 at;
    float age = 0;        // below 0 it hasn't begun
    float lasts = 0;      // with it the parts come again and again for so many seconds
    Vec2 way;             // that it flies in that time
    float arch = 0;       // the height of that flight
    float scale = 1;      // times the effect's
    bool flipped = false; // for one who faces to the left
    bool under = false;   // all of it
    std::uint32_t seed = 0;

    static constexpr float forEver = 1e9f;
    bool isOver() const { return age >= (lasts > 0 ? lasts : effect->length); }
};

enum class Storey { under, above };
void paint(const Brush& brush, const Show& show, Storey storey);

// Makes each look once. The effects live as long as the kit.
class EffectKit
{
public:
    explicit EffectKit(Tables& tables) : rows_(tables.get<EffectRow>()) {}

    // One that the table lacks shows nothing, with a line in the log.
    const Effect& get(const EffectLook& look);

private:
    void addParts(Effect& effect, const std::string& id, const EffectLook& look, int depth) const;

    const Table<EffectRow>& rows_;
    std::map<std::tuple<std::string, std::string, std::string, float>, Effect> made_;
};

// Plays effects and forgets each at its end.
class EffectLayer final : public Node
{
public:
    // What lies below the figures is painted in `under`, if there is such a node.
    explicit EffectLayer(Node* under = nullptr);

    void play(Show show);
    void clear() { shows_.clear(); }
    float speed = 1; // 0 lets all stand still

private:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

    std::vector<Show> shows_;
    std::uint32_t played_ = 0;
    bool hasUnder_;
};

}
