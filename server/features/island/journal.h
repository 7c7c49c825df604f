#pragma once

#include "island/rules/journal.h"
#include "server/engine/page.h"
#include "server/features/battle/battles.h"

// What a lord can read of the battles on his islands.

namespace vq::server
{

// The latest of each kind; `last` is the number of the newest.
struct IslandJournal {
    static constexpr auto block = "islandJournal";
    static constexpr std::size_t most = 60;

    struct Log {
        std::map<int, IslandLogRecord> records;
        int last = 0;

        static void fields(auto& f)
        {
            f("records", &Log::records);
            f("last", &Log::last);
        }
    };
    Log attacks, defences;

    static void fields(auto& f)
    {
        f("attacks", &IslandJournal::attacks);
        f("defences", &IslandJournal::defences);
    }
};

// A part of such a list, the newest on the first page.
template <class Entry>
IslandLogPage<Entry> pageOf(Call& call, const AskIslandLog& asked, const auto& records)
{
    const Page page(call, asked.page, records.size(), 10);
    IslandLogPage<Entry> told{.nowtime = call.now(), .page = page.number, .total_page = page.pages};
    told.island_log.insert(std::next(records.rbegin(), page.first - 1), std::next(records.rbegin(), page.last));
    return told;
}

// A lord as others see him; without a uid, guards whom nobody leads.
IslandLogSide sideOf(Call& call, const std::string& uid);

// What a journal says of the caller's fight for a place, before anything is won.
IslandLogRecord recordOf(Call& call, const Fight& fight, const std::string& place, const std::string& foe);

// Enters a battle into the attacker's journal and the defender's; both can watch it under the key that it gives. The
// sides need no more than sideOf tells, their losses are added here. Invented lords keep no journal.
std::string enterJournals(Call& call, IslandLogRecord record, Fight fight,
                          const ByCampAndSlot<TeamLosses>& losses = {});
// The attacker's report takes all for dead of whom it is told nothing. So it is told who gets up again: whoever falls
// in defence, and his own but for the losses that the result has already. Call it before enterJournals, so that the
// journal agrees.
void tellSurvivors(const Fight& fight, BattleServerResult& result);
// A point of the player's that has just got a new holder, without a battle.
void enterRefresh(Call& call, const std::string& point);

// The latest raid on the caller by this lord that can still be avenged, or the one of this key. Refuses without one.
IslandLogRecord& raidOf(Call& call, const std::string& raider, const std::string& pk_key = {});
// A lord at home, where he defends himself as against anybody.
BattleSide atHome(Call& call, const std::string& lord);

// ---- The calls for revenge in a guild (guild_help.cpp)

IslandLogPage<RevengeCall> callsFor(Call& call, const AskIslandLog& asked);
// What the caller has left to a guild that isn't his any more is his own to avenge again.
void takeBackRaids(Call& call);

}
