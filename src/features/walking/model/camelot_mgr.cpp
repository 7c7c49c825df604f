/*
 * Enters the hub and tells it the player's steps and looks. `login` gives the session a function
 * that builds an arrival frame for each connection. `entry` notes the place that it sends, and the
 * hub's answer turns this into the entered place, from which a later login without `where` starts.
 */
#include "walking/model/camelot_mgr.h"

#include "game/game.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

namespace
{

constexpr Pixel firstPlace{50, 60};

struct LastPlace {
    double x = 0, y = 0;

    static void fields(auto& f)
    {
        f("x", &LastPlace::x);
        f("y", &LastPlace::y);
    }
};

// The hub's part of the basic information.
struct CamelotAccess {
    std::string multiplayer_url;
    int multiplayer_port = 0;
    std::optional<LastPlace> last_xy;

    static void fields(auto& f)
    {
        f("multiplayer_url", &CamelotAccess::multiplayer_url);
        f("multiplayer_port", &CamelotAccess::multiplayer_port);
        f("last_xy", &CamelotAccess::last_xy);
    }
};

CamelotAccess accessOf(const User& user)
{
    return readWire<CamelotAccess>(user.getLowLevelBasicInfo().info, ActorInfo::block);
}

}

CamelotMgr::CamelotMgr(Game& its) : ModuleBase(its), session(its, "the hub")
{
    session.on(*this, hub::enter, [this](auto&) { entered_ = entering_; });
}

void CamelotMgr::login(std::function<Pixel()> where)
{
    const CamelotAccess access = accessOf(game.user);
    session.open(access.multiplayer_url, access.multiplayer_port, hub::enter,
                 [this, where] { return entry(where ? where() : getLastPos()); });
}

HubArrival CamelotMgr::entry(Pixel place)
{
    const Lord& lord = game.get<UserLordMgr>().lord;
    entering_ = place;
    HubArrival entry{dress(getLordInfo())};
    entry.u = lord.uid, entry.title = lord.title, entry.lv = lord.lv;
    entry.gid = game.user.gid;
    // Fractions are cut off: 50.9 goes out as 50, while `entering_` keeps the full value.
    entry.x = int(place.x), entry.y = int(place.y);
    return entry;
}

void CamelotMgr::actorMove(const std::vector<Pixel>& points)
{
    // The braces fill the bases of `HubWalk` in their order: first `HubFrame`, then `Steps`.
    session.say(hub::walk, {frame(), Steps(points)});
}

void CamelotMgr::actorChange(const AvatarLook& look)
{
    session.say(hub::change, {dress(look)});
}

HubFrame CamelotMgr::frame() const
{
    return {.a = game.user.actorInfo.app_id, .z = game.user.actorInfo.zone};
}

HubDress CamelotMgr::dress(const AvatarLook& look) const
{
    const UserLordMgr& lord = game.get<UserLordMgr>();
    // This order must match `HubDress`: its two bases, then `n`, `g` and `vip`.
    return {frame(), look, lord.getLordName(), lord.guildName, game.user.actorInfo.user_info.vip_lv};
}

// Where the lord entered last, in this game or before it. If the server keeps no `last_xy`, he always begins at the
// first place.
Pixel CamelotMgr::getLastPos() const
{
    // With 300, 200 kept and 80, 90 entered since, he begins at 80, 90; without `last_xy` he
    // begins at 50, 60 even then.
    const auto kept = accessOf(game.user).last_xy;
    return kept ? entered_.value_or(Pixel{static_cast<float>(kept->x), static_cast<float>(kept->y)}) : firstPlace;
}

AvatarLook CamelotMgr::getLordInfo() const
{
    return avatarLookOf(game.get<UserLordMgr>().lord, game.get<CommunicateUIMgr>().tracked->guideOver);
}

}
