#pragma once

#include "game/server_action.h"
#include "guild/rules/actions.h"

namespace vq
{

// The player's guild: what it is, who he is in it, and all that has to do with coming, going and leading. Its help,
// technology, boss, gifts and store have managers of their own. They clear themselves when `info.isMember` becomes 0,
// and ask `may(GuildRight::summonBoss)` before they offer a button.
class GuildMgr final : public MgrBase
{
public:
    static constexpr const char* key = "guildMgr";
    explicit GuildMgr(Game& its);

    static constexpr const char *HOME = "app.View.Guild.GuildMainView", *LIST = "app.View.Guild.GuildScrollView",
                                *CREATE = "app.View.Guild.CreateGuildView", *MEMBERS = "app.View.Guild.GuildMemberView",
                                *MANAGE = "app.View.Guild.GuildManageView";

    GuildInfo info;

    bool isMember() const { return info.isMember == 1; }
    bool may(GuildRight what) const { return isMember() && hasRight(info.status, what); }
    // The same for a tap: calls `then` if he may. The client doesn't hear at once of a new post, so the server is asked
    // before he is refused.
    void checkRight(GuildRight what, Owner& owner, std::function<void()> then) const;

    // Reads the whole of it again.
    const Request<action::viewGuild> refreshGuildMainInfo;

    // ---- Looking for one, founding it, leaving it

    const Request<action::listGuilds> getGroupRanking{*this};
    const Request<action::searchGuilds> search{*this};
    const Request<action::foundGuild> createGuild;
    const Request<action::joinGuild> joinGuild;
    const Request<action::withdrawFromGuild> cancelJoin{*this};
    const Request<action::leaveGuild> doQuit;
    const Request<action::dissolveGuild> doDisMiss;
    // From an advertisement in the chat.
    void handleQuickJoinByChat(const OfGuild& guild);

    // ---- Its members

    const Request<action::viewMembers> getMemberList{*this};
    const Request<action::transferGuild> doTransfer;
    const Request<action::removeMember> doKick;
    const Request<action::givePost> setGrade{*this};
    const Request<action::viewApplicants> getJoinList{*this};
    const Request<action::admitApplicants> agreeJoin;
    const Request<action::refuseApplicants> refuseJoin{*this};
    const Request<action::letApplicantsWait> setWait;

    // ---- What it shows

    const Request<action::viewGuildFlags> showGroupImg{*this};
    const Request<action::chooseGuildFlag> setGroupImg;
    const Request<action::chooseGuildLanguage> setLang;
    const Request<action::writeGuildNotice> setMessage;
    const Request<action::advertiseGuild> sendRecruitAdv;
    const Request<action::viewGuildLog> getLog{*this};

    // One that would take him, as the sign-in told it; number 0 when there is none.
    Observable<GuildCard> recommended;
    // Until when the guild's boss stays, on the server's clock; 0 without one.
    Observable<double> bossEnds{0};

    // Somebody else has removed the player from his guild. `info` says so already.
    Signal<> removed;

private:
    void onLogin(const LoginBlocks& blocks, Hold ready) override;
    void follow();
    void leave();

    const Request<action::viewGuild> learn_; // reads the guild again in the background
    double warBegins_ = 0;                   // on the server's clock; 0 before that is known
};

}
