#include "server/features/challenges.h"

#include "server/features/features.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

// Under the numbers by which clients know them: the guide asks for the guild's boss and its war as 5 and 6.
constexpr std::array challenges{"ARENA",        "DUNGEON",  "EXPEDITION", "CROSS_ARENA",
                                "UNIONBARRIER", "UNIONWAR", "WORLDBOSS",  "EXPEDITION_A"};

// What the server has to know of the unlock table.
struct Opening {
    static constexpr auto table = "f_funtion_unlock_mb";

    int lord_lv = 1, open = 1;

    static void fields(auto& f)
    {
        f("lord_lv", &Opening::lord_lv);
        f("open", &Opening::open);
    }
};

ActivityEntryList tellChallenges(Call& call, const ChallengeHours& hours)
{
    ActivityEntryList list;
    for (std::size_t place = 0; place < challenges.size(); ++place) {
        const std::string key = challenges[place];
        const Opening* row = call.table<Opening>().find(key);
        if (!row || row->open != 1)
            continue;
        ActivityEntry entry{.key = key, .lv = row->lord_lv};
        entry.state = isFeatureOpen(call, challenges[place]) ? ActivityEntry::open : ActivityEntry::locked;
        if (const auto more = hours.find(key); more != hours.end() && entry.state == ActivityEntry::open)
            more->second(call, entry);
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
