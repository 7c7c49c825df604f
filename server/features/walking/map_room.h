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
    // The types of what it tells by itself. The first names the map's channel.
    struct Types {
        SOCKET_STP enter, move, leave;
    };
    explicit MapRoom(Types types) : types_(types) {}

    // The caller as the others are to see him. Name, title and look are those that the server knows.
    static MapActor actorOf(Call& call, MapPoint place);

    // Gives those who were there before him. The map tells them of him, since each has its own words for that.
    std::vector<MapActor> enter(const MapActor& player);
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
        tell(call, type, std::move(message), call.uid());
    }
    template <class Message>
    void tellAll(Call& call, SOCKET_STP type, Message message) const
    {
        tell(call, type, std::move(message), {});
    }
    const std::map<std::string, MapActor>& players() const { return players_; }

private:
    template <class Message>
    void tell(Call& call, SOCKET_STP type, Message message, const std::string& except) const
    {
        message.stp = static_cast<std::uint8_t>(type);
        const std::string body = writeBytes(message);
        for (const auto& [uid, player] : players_)
            if (uid != except)
                call.send(uid, types_.enter, body);
    }

    Types types_;
    std::map<std::string, MapActor> players_;
};

}
