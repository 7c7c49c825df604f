#pragma once

#include "server/engine/call.h"
#include "walking/rules/messages.h"

namespace vq::server
{

// The players on one walking map. Nothing of it is kept, since every client enters anew when its line comes back.
class MapRoom
{
public:
    // The caller as the others are to see him. Name, title and look are those that the server knows; only before the
    // tutorial is over what he `carries` is his own word.
    static MapActor actorOf(Call& call, MapPoint place, int carries = 0);

    // Gives those who were there before him.
    std::vector<MapActor> enter(const MapActor& player);
    // Who comes later finds him where he goes to.
    ActorMove move(Call& call, const Steps& way);
    // False when he wasn't there.
    bool leave(Call& call) { return players_.erase(call.uid()) > 0; }

    // The caller's entry; refuses one who isn't there.
    MapActor& present(Call& call);
    std::size_t size() const { return players_.size(); }
    const std::map<std::string, MapActor>& players() const { return players_; }

    template <SOCKET_STP line, class Told>
    void tellAll(Call& call, const LinePush<line, Told>& message, const std::type_identity_t<Told>& told) const
    {
        for (const auto& [uid, player] : players_)
            call.push(uid, message, told);
    }
    // To all but the caller.
    template <SOCKET_STP line, class Told>
    void tellOthers(Call& call, const LinePush<line, Told>& message, const std::type_identity_t<Told>& told) const
    {
        for (const auto& [uid, player] : players_)
            if (uid != call.uid())
                call.push(uid, message, told);
    }

private:
    std::map<std::string, MapActor> players_;
};

}
