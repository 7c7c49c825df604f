#pragma once

#include "features/island/islander.h"
#include "lord/model/lord_mgr.h"
#include "server/features/arena/ladder.h"
#include "server/features/island/islands.h"
#include "tour/visit.h"

namespace vq
{

// Another lord on a visit's server, of the same kind as the one who plays there. He attacks him wherever two lords can
// meet, and writes to him. Both stand on the arena's podium and hold points on each other's islands, so his blows can
// be returned.
class Rival
{
public:
    Rival(Visit& visit, const std::string& account) : visit_(visit), lord_(visit.server(), account)
    {
        visit.server().extend([](server::Actions& actions) {
            actions.on("TestAction.feud", [](server::Call& call) {
                const int place = std::stoi(call.params().at("place").get<std::string>());
                server::takePlace(call, homeArena, call.uid(), place);
                call.mine<server::IslandKeep>().feuds = true;
            });
        });
        visit.ask("TestAction.feud", {{"place", "2"}});
        lord_.call("TestAction.feud", {{"place", "3"}});
    }

    // Now here, now there.
    void strike()
    {
        switch (++strikes_ % 3) {
        case 0:
            lord_.call("MailAction.writeMail", {{"fid", him()}, {"content", "Was that all?"}, {"type", "1"}});
            return;
        case 1:
            return challenge();
        default:
            return raid();
        }
    }

    // Battles that have taken place.
    int blows() const { return blows_; }

private:
    std::string him() const { return visit_.game().user.uid(); }

    void count(const Value& reply) { blows_ += reply["msg"] == "success"; }

    void challenge()
    {
        const Value seen = lord_.call("AttackArenaAction.viewArena")["info"];
        if (!seen.is_object() || !seen.contains("top3")) // the arena is closed to him
            return;
        for (const char* list : {"top3", "list_rank"})
            for (const auto& [key, fighter] : seen[list].items())
                if (fighter["uid"] == him())
                    return count(lord_.battle({{"pk_type", "3"}, {"rank", fighter["rank"].dump()}}));
    }

    void raid()
    {
        const std::string name = visit_.get<UserLordMgr>().lord.name;
        const Value seen = lord_.view();
        if (!seen.is_object() || !seen.contains("builds")) // he has no islands yet
            return;
        for (const auto& [id, point] : seen["builds"].items())
            if (point["occupied_by"] == 1 && point["occupy"]["name"] == name)
                return count(lord_.fight(id));
    }

    Visit& visit_;
    Islander lord_;
    int strikes_ = 0, blows_ = 0;
};

}
