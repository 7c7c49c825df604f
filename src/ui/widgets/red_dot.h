#pragma once

#include "core/enums.h"
#include "core/observable.h"
#include "core/record.h"
#include "scene/sprite.h"

#include <optional>

namespace vq
{

class Game;

// What a mark follows: a red dot, or one of the things under it.
struct RedDotId {
    RedDot id = RedDot::OTHER;
    std::string extId;

    static void fields(auto& f)
    {
        f("id", &RedDotId::id, needed);
        f("extId", &RedDotId::extId);
    }
    bool operator==(const RedDotId&) const = default;
};

// The small red dot on a button, a tab or an icon. It shows while any of the places that it follows calls for the
// player, or while a view says so. A layout needs no code for it:
//
//     { "red_dot": "", "ids": [{ "id": "rd_mail" }], "at": ["right-8", "top-8"] }
class QERedDot : public Node
{
public:
    struct Options {
        std::vector<RedDotId> ids;
        static void fields(auto& f) { f("ids", &Options::ids); }
    };
    explicit QERedDot(const Options& options);
    QERedDot() : QERedDot(Options()) {}

    void bindRdId(const RedDotId& id);
    void unbindRdId(const RedDotId& id);
    // Follows nothing any more and hides.
    void reSet();
    // For what has no red dot of its own: the view decides.
    void setShow(bool show);

protected:
    // Makes what is seen, when it is seen for the first time.
    virtual void make();
    void onEnter() override { follow(); }

private:
    void follow();
    void refresh();

    std::vector<RedDotId> ids_;
    std::vector<const Observable<bool>*> lit_;
    Owner following_;
    bool byHand_ = false;
    bool made_ = false;
};

// An arrow instead of the dot. It bobs beside its target and points at it.
class GuideArrow final : public QERedDot
{
public:
    enum class Side { above = 1, right, below, left };
    struct Options {
        Side dir = Side::above;
        Size target;                         // its size; the arrow's place is its centre
        std::string picture = "guide_arrow"; // or "guide_arrow_green"
    };
    explicit GuideArrow(const Options& options) : options_(options) {}

    // The first time it stands there at once; later it turns, flies and points down again.
    void flyTo(Vec2 place);

protected:
    void make() override;

private:
    void bob();

    Options options_;
    Sprite* arrow_ = nullptr;
    Vec2 rest_;
    std::optional<Vec2> last_;
};

// How bindRedDot marks a node.
struct RedDotMark {
    std::vector<RedDotId> ids;
    Vec2 offset; // from the usual place: the top right corner, or the centre for an arrow
    std::optional<GuideArrow::Side> arrow = {};
};

// Marks a node while something waits there. A node has one mark: a further call adds to what that follows.
QERedDot& bindRedDot(Node& node, const RedDotMark& mark);
QERedDot* getBindRedDot(const Node& node);
void removeBindRedDot(Node& node);

}
