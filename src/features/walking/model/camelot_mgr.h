#pragma once

#include "game/module_base.h"
#include "walking/model/map_session.h"
#include "walking/rules/messages.h"
#include "walking/rules/walk_grid.h"

namespace vq
{

// The hub's line to the other players: it enters, tells where the lord goes and what he wears, and hears the same of
// the others. Positions are net pixels.
class CamelotMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "camelotMgr";
    explicit CamelotMgr(Game& its);

    MapSession<hub::line> session;

    // Connects and enters, unless that is done or under way. Each entry, also after a lost connection, asks `where` the
    // lord stands; without it he enters where he did last.
    void login(std::function<Pixel()> where = {});
    void leave() { session.close(); }

    void actorMove(const std::vector<Pixel>& points);
    void actorChange(const AvatarLook& look);

    Pixel getLastPos() const;
    // How the player's own avatar is dressed, on every map.
    AvatarLook getLordInfo() const;

private:
    HubFrame frame() const;
    HubDress dress(const AvatarLook& look) const;
    HubArrival entry(Pixel place);

    Pixel entering_;
    std::optional<Pixel> entered_;
};

}
