#include "walking/model/camelot_mgr.h"

#include "game/game.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

namespace
{

constexpr int channel = 101, version = 1;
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
    session.on<CamelotEntered>(*this, SOCKET_STP::CAMELOT_ENTER, [this](auto&) { entered_ = entering_; });
}

void CamelotMgr::login(std::function<Pixel()> where)
{
    const CamelotAccess access = accessOf(game.user);
    session.open(access.multiplayer_url, access.multiplayer_port,
                 [this, where] { return enterFrame(where ? where() : getLastPos()); });
}

Value CamelotMgr::enterFrame(Pixel place)
{
    const Lord& lord = game.get<UserLordMgr>().lord;
    entering_ = place;
    Value fields = dress(getLordInfo());
    fields.update({{"ver", version},
                   {"u", lord.uid},
                   {"title", lord.title.get()},
                   {"x", static_cast<int>(place.x)},
                   {"y", static_cast<int>(place.y)},
                   {"lv", lord.lv.get()},
                   {"gid", game.user.gid}});
    return frame(SOCKET_STP::CAMELOT_ENTER, fields);
}

void CamelotMgr::actorMove(const std::vector<Pixel>& points)
{
    Value list = Value::array();
    for (const Pixel& point : points)
        list.push_back({static_cast<int>(point.x), static_cast<int>(point.y)});
    session.send(frame(SOCKET_STP::CAMELOT_MOVE, {{"pt", list}}));
}

void CamelotMgr::actorChange(const AvatarLook& look)
{
    Value fields = dress(look);
    fields["p"] = 0;
    session.send(frame(SOCKET_STP::CAMELOT_CHANGE, fields));
}

Value CamelotMgr::frame(SOCKET_STP type, const Value& fields) const
{
    const ActorInfo& info = game.user.actorInfo;
    Value whole{{"ct", channel}, {"stp", static_cast<int>(type)}, {"a", info.app_id}, {"z", info.zone}};
    whole.update(fields);
    return whole;
}

Value CamelotMgr::dress(const AvatarLook& look) const
{
    const UserLordMgr& lord = game.get<UserLordMgr>();
    return {{"c", look.c},
            {"m", look.m},
            {"w", look.w},
            {"wp", look.wp},
            {"n", lord.getLordName()},
            {"g", lord.guildName},
            {"vip", game.user.actorInfo.user_info.vip_lv.get()}};
}

// A place is kept only for a player for whom the server keeps one.
Pixel CamelotMgr::getLastPos() const
{
    const auto kept = accessOf(game.user).last_xy;
    return kept ? entered_.value_or(Pixel{static_cast<float>(kept->x), static_cast<float>(kept->y)}) : firstPlace;
}

AvatarLook CamelotMgr::getLordInfo() const
{
    return avatarLookOf(game.get<UserLordMgr>().lord, game.get<CommunicateUIMgr>().tracked->guideOver);
}

}
