/*
 * Keeps the server's list of challenges and works out on demand what an entry means for this lord.
 * Login asks for the list, and an answer replaces all entries at once. Entries count their seconds
 * from the answer, so they are of use only together with the moment at which it came.
 */
#include "activity/model/entry_mgr.h"

#include "guild/model/guild_mgr.h"
#include "lord/model/lord_mgr.h"
#include "setting/model/push_notices.h"

namespace vq
{

ActivityEntryMgr::ActivityEntryMgr(Game& its)
    : ModuleBase(its), enterActivity(*this, {.done = [this](auto&, auto& list) { takeOver(list); }, .silent = true})
{
    game.get<PushNoticeHelp>().follow(PnId::W_BOSS_S, [this]() -> std::vector<Notice> {
        const auto giants = challenge("WORLDBOSS");
        // There is a notice only for a boss that is open, isn't up yet and has a known hour.
        if (!giants || !giants->isOpen() || giants->fights || !giants->until)
            return {};
        return {{1, double(*giants->until)}};
    });
}

void ActivityEntryMgr::onLogin(const LoginBlocks&, Hold)
{
    enterActivity();
}

// Two challenges depend on the build: it can open the expedition though the server says that it is closed, and it can
// lack the ancient expedition.
void ActivityEntryMgr::takeOver(const ActivityEntryList& list)
{
    const auto& config = game.device.config;
    std::map<std::string, ActivityEntry> fresh;
    for (const auto& [number, entry] : list.data)
        if (entry.key != "EXPEDITION_A" || config.OPEN_ANCIENT_EXPEDITION)
            fresh[entry.key] = entry;
    // Changes only an entry that the server sent and never adds one.
    if (const auto expedition = fresh.find("EXPEDITION"); config.OPEN_EXPEDITION && expedition != fresh.end())
        expedition->second.state = ActivityEntry::open;
    // Set before the entries, because whoever reacts to them reads `challenge`, which adds their
    // seconds to this moment: 60 left, told at 1000, ends at 1060.
    told_ = game.books.now();
    entries.updateTo(std::move(fresh));
    // Comes last, as the notice is worked out from the new entries.
    game.get<PushNoticeHelp>().push(PnId::W_BOSS_S);
}

std::optional<Challenge> ActivityEntryMgr::challenge(const std::string& key) const
{
    const ActivityEntry* entry = entries.find(key);
    if (!entry)
        return {};
    const ChallengedLord lord{.level = game.get<UserLordMgr>().lord.lv,
                              .needed = game.unlocks.getConfigById(key).lord_lv,
                              .isMember = game.get<GuildMgr>().isMember()};
    return challengeOf(*entry, lord, told_, game.books.now());
}

}
