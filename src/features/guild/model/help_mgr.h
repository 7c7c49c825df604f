#pragma once

#include "game/server_action.h"
#include "guild/rules/actions.h"

namespace vq
{

// What members do for each other's cities, and what the goddess of the guild does for the player's. It is known from
// the sign-in on, so that the embassy can show that somebody waits for help.
class GuildHelpMgr final : public MgrBase
{
public:
    static constexpr const char* key = "guildHelpMgr";
    explicit GuildHelpMgr(Game& its);

    static constexpr const char *HELP = "app.View.Guild.GuildAssistView", *LOG = "app.View.Guild.GuildAssistLogView";

    static constexpr auto HELP_ALLY = "HELP_ALLY"; // an event; num: for how many jobs

    Observable<GuildHelp> help;
    // Until when the goddess can't be raised again, on the server's clock.
    Observable<double> goddessRests{0};
    // What the guild has done just now, in words.
    Signal<const std::string&> news;

    int othersWaiting() const;

    // Opens the window with fresh lists.
    void openHelp();
    // For one of the player's own jobs. Without a guild he is shown where to find one.
    void askFor(const AskHelp& job);

    const Request<action::helpMember> helpOne;
    const Request<action::helpAllMembers> helpAll;
    const Request<action::viewHelpLog> checkHelpLog{*this};
    const Request<action::raiseGoddess> lvUpGoddess;

private:
    void onLogin(const LoginBlocks& blocks, Hold ready) override;
    void cameTooLate(const ServerReply& reply);
    void take(GuildHelp told);
    void change(FunctionRef<void(GuildHelp&)> step);
    void followPushes();
    void helped(const HelpNews& it, double time);
    bool mayBeKnown(double time) const;
    void shorten(const Job& job, std::int64_t seconds, double time);
    void awaitGoddess();
    void goddessComes(std::int64_t moment);
    const std::vector<HelpRequest>& own() const;

    const Request<action::viewGuildHelp> refresh_, look_;
    const Request<action::askGuildForHelp> ask_;
    Owner alarm_;
    std::int64_t seen_ = 0; // the city's jobs have the goddess's helps up to this time; 0 without a guild
};

// "Sawmill Lv.5"
std::string nameOf(const HelpedJob& job);

}
