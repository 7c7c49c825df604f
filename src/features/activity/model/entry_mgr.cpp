#include "activity/model/entry_mgr.h"

#include "guild/model/guild_mgr.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

ActivityEntryMgr::ActivityEntryMgr(Game& its)
    : ModuleBase(its), enterActivity(*this, "AttackAction.ActivityView",
                                     {.done =
                                          [this](auto&, const ActivityEntryList& list) {
                                              std::map<std::string, ActivityEntry> fresh;
                                              for (const auto& [number, entry] : list.data)
                                                  fresh[entry.key] = entry;
                                              told_ = game.books.now();
                                              entries.updateTo(std::move(fresh));
                                          },
                                      .silent = true})
{
}

void ActivityEntryMgr::onLogin(const LoginBlocks&, Hold)
{
    enterActivity();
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
