#pragma once

#include "server/engine/call.h"
#include "walking/rules/messages.h"

namespace vq::server
{

// The players on one walking map: it tells each what the others do. Nothing of it is kept, since every client enters
// anew when its line comes back.
class MapRoom
{
public:
    // The types of the map's messages. The first also names its channel.
    struct Types {
        SOCKET_STP enter, actorEnter, move, leave;
    };
    explicit MapRoom(Types types) : types_(types) {}

    // The caller as the others are to see him. Name, title and look are those that the server knows.
    static MapActor actorOf(Call& call, MapPoint place);

    // Gives those who were there before him.
    std::vector<MapActor> enter(Call& call, const MapActor& player);
    // Reads the frame's points `pt`.
    void move(Call& call);
    // False when he wasn't there.
    bool leave(Call& call);

    // The caller's entry; refuses one who isn't there.
    MapActor& present(Call& call);
    std::size_t size() const { return players_.size(); }

    // To all but the caller.
    template <class Message>
    void tellOthers(Call& call, SOCKET_STP type, Message message) const
    {
        message.stp = static_cast<std::uint8_t>(type);
        const std::string body = writeBytes(message);
        for (const auto& [uid, player] : players_)
            if (uid != call.uid())
                call.send(uid, types_.enter, body);
    }

private:
    Types types_;
    std::map<std::string, MapActor> players_;
};

}
