/*
 * Answers the request for the list of challenges. One whose unlock row is marked open is told with
 * the lord level it asks for and whether this lord has it yet. Only for those he has does it call
 * the function that another feature may have left in ChallengeHours.
 */
#include "server/features/challenges.h"

#include "server/engine/actions.h"
#include "session/rules/unlocks.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

// Under the numbers by which clients know them: the guide asks for the guild's boss and its war as 5 and 6.
constexpr std::array challenges{"ARENA",        "DUNGEON",  "EXPEDITION", "CROSS_ARENA",
                                "UNIONBARRIER", "UNIONWAR", "WORLDBOSS",  "EXPEDITION_A"};

ActivityEntryList tellChallenges(Call& call, const ChallengeHours& hours)
{
    ActivityEntryList list;
    for (std::size_t place = 0; place < challenges.size(); ++place) {
        const std::string key = challenges[place];
        const FunctionUnlock* row = call.table<FunctionUnlock>().find(key);
        if (!row || row->open != FunctionUnlock::State::open)
            continue;
        ActivityEntry entry{.key = key, .lv = row->lord_lv};
        entry.state = isFeatureOpen(call, challenges[place]) ? ActivityEntry::open : ActivityEntry::locked;
        if (const auto more = hours.find(key); more != hours.end() && entry.state == ActivityEntry::open)
            more->second(call, entry);
        // Skipped challenges leave a gap, so the numbers hold: WORLDBOSS stays 7 even if nothing
        // before it is listed.
        list.data[std::to_string(place + 1)] = std::move(entry);
    }
    return list;
}

}

void addChallenges(Actions& actions)
{
    actions.on(action::viewChallenges,
               [hours = actions.common<ChallengeHours>()](Call& call) { return tellChallenges(call, *hours); });
}

}
