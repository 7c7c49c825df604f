#pragma once

#include "battle/model/battle_mgr.h"
#include "island/rules/actions.h"

namespace vq
{

// The battles on the player's islands: to read, to watch again, and to avenge.
class IslandJournalMgr final : public MgrBase
{
public:
    static constexpr const char* key = "islandJournal";
    static constexpr const char *journalView = "app.View.resIsland.IslandJournalView",
                                *detailView = "app.View.resIsland.IslandJournalDetailView",
                                *reportView = "app.View.resIsland.IslandJournalReportView";
    explicit IslandJournalMgr(Game& its);

    // How the player has left the journal, until the game starts anew.
    bool isOpen = false;
    bool withoutNews = false; // only battles, no points that have a new holder

    const Request<action::readIslandLog> read{*this};
    void watch(const std::string& pk_key);

    // The castle of a lord on whom the player would take revenge.
    const Request<action::spyOnIsland> spyOnLord{*this};
    // The battle for it, with all that follows.
    BattleRequest revengeFor(const IslandLogRecord& raid);

    // ---- Revenge within the guild

    const Request<action::readRevengeCalls> readCalls{*this};
    const Request<action::callForRevenge> askGuild{
        *this, {.done = [this](const OfBattle& raid, auto&) { leftToGuild.raise(raid.pk_key); }}};
    Signal<const std::string&> leftToGuild; // this raid is the guild's to avenge now
    int helpsLeft() const;                  // today
    // Avenges somebody of the guild; nobody watches. Everybody hears the end of it by `helped`.
    void helpRevenge(const RevengeCall& call);
    static constexpr const char* helped = "island_help_revenge"; // isHelpRevenge: whether it has taken place
    // Who has called for it last, until somebody has taken it.
    Observable<std::optional<RevengeCall>> asked;
};

}
