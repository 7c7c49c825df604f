/*
 * Ties each request and push about guilds to its name on the server and to the records it carries.
 * The managers wrap these constants in a Request and add what should happen on success or refusal.
 * Where a constant has a function of its own, that books the costs or gains in the player's
 * ledger. Where a cost depends on something that only a manager knows, the booking is left to the
 * manager.
 */
#pragma once

#include "guild/rules/boss.h"
#include "guild/rules/gifts.h"
#include "guild/rules/help.h"
#include "guild/rules/requests.h"
#include "guild/rules/technology.h"
#include "guild/rules/treasure.h"
#include "session/rules/agreed.h"

// What a lord can ask of guilds and of his own, and what that tells its members by itself. The server keeps guilds, and
// the client only what it has heard of one: what a success changes there stands with the managers.

namespace vq::action
{

// ---- Looking for one, founding it, leaving it

inline constexpr AgreedRecord<NoParams, GuildInfo> viewGuild{"GroupAction.myGroup"};
inline constexpr AgreedView<GuildPage, GuildRanking> listGuilds{"GroupAction.groupRanking"};
inline constexpr AgreedView<SearchGuild, FoundGuilds> searchGuilds{"GroupAction.searchGroup"};
inline constexpr Agreed<FoundGuild, GuildInfo> foundGuild{"GroupAction.create"};
// A guild whose wait is 0 admits at once. Elsewhere the application lies there until it is
// answered or withdrawn.
inline constexpr Agreed<OfGuild, Joined> joinGuild{"GroupAction.join"};
inline constexpr Agreed<OfGuild> withdrawFromGuild{"GroupAction.cancelJoin"};
inline constexpr Agreed<NoParams> leaveGuild{"GroupAction.doQuit"};
inline constexpr Agreed<NoParams> dissolveGuild{"GroupAction.doDismiss"};

// ---- Its members

inline constexpr AgreedView<OfGuild, GuildMembers> viewMembers{"GroupAction.member"};
inline constexpr Agreed<TransferGuild> transferGuild{"GroupAction.doTransfer"};
inline constexpr Agreed<OfMember> removeMember{"GroupAction.doKick"};
// hasRight gives this to vice presidents and the president, but it doesn't compare the two
// members' posts.
inline constexpr Agreed<GivePost> givePost{"GroupAction.setGrade"};
inline constexpr AgreedView<NoParams, GuildApplicants> viewApplicants{"GroupAction.viewJoinList"};
inline constexpr Agreed<AnswerApplicants, Admitted> admitApplicants{"GroupAction.agreeJoin"};
inline constexpr Agreed<AnswerApplicants> refuseApplicants{"GroupAction.refuseJoin"};
inline constexpr Agreed<SetWait> letApplicantsWait{"GroupAction.setWait"};

// ---- What it shows

inline constexpr AgreedView<NoParams, GuildFlags> viewGuildFlags{"GroupAction.viewGroupImg"};
// The reply tells what is left, so the amount is set and not subtracted: with 500 held and 380
// told, he has 380 afterwards. flagPrice must not be paid on top of it.
inline constexpr Agreed<ChooseFlag, FlagChosen> chooseGuildFlag{
    "GroupAction.setGroupImg", [](Ledger& me, const ChooseFlag&, const FlagChosen& told) { me.setHeld("D", told.D); }};
inline constexpr Agreed<ChooseLanguage> chooseGuildLanguage{"GroupAction.setGroupLang"};
inline constexpr Agreed<GuildNotice, NoticeWritten> writeGuildNotice{"GroupAction.setMessage"};
inline constexpr Agreed<GuildAdvert> advertiseGuild{"GroupAction.groupReAdv"};
inline constexpr AgreedView<NoParams, GuildLog> viewGuildLog{"GroupAction.groupLog"};

// ---- Help and the goddess

inline constexpr AgreedView<NoParams, GuildHelp> viewGuildHelp{"GroupAction.checkGroupHelp"};
// The answer carries no data, so whoever handles it has only the job in the parameters to go by.
inline constexpr Agreed<AskHelp> askGuildForHelp{"GroupAction.askGroupHelp"};
inline constexpr Agreed<HelpOne> helpMember{"GroupAction.helpOne"};
inline constexpr Agreed<NoParams> helpAllMembers{"GroupAction.helpAll"};
inline constexpr AgreedView<NoParams, HelpLog> viewHelpLog{"GroupAction.checkHelpLog"};
// As with the flag, the diamonds are set to what the reply tells.
inline constexpr Agreed<NoParams, GoddessRaised> raiseGoddess{
    "GroupAction.lvUpGodness", [](Ledger& me, const NoParams&, const GoddessRaised& told) { me.setHeld("D", told.D); }};

// ---- Technology

inline constexpr AgreedView<NoParams, GuildStudies> viewStudies{
    "GroupAction.techView",
    [](Ledger& me, const NoParams&, const GuildStudies& told) { me.setHeld(guildHonour, told.honor); }};
// Only the honour is booked here. The donation itself is paid by the rule in GuildTechMgr, which
// has the prices in studies.
inline constexpr Agreed<Donate, Donated> donate{
    "GroupAction.doDonate",
    [](Ledger& me, const Donate&, const Donated& told) { me.setHeld(guildHonour, told.honor); }};
// The price depends on the seconds left of the rest, which neither parameters nor reply carry, so
// GuildTechMgr pays it from restEnds.
inline constexpr Agreed<NoParams> endDonorsRest{"GroupAction.cancelDonateTime"};
// The reply may leave up_tech_id empty; then the technology in the parameters is the one begun.
inline constexpr Agreed<OfTech, StudyBegun> beginStudy{"GroupAction.techUpgrade"};
inline constexpr AgreedView<OfDonorRanking, DonorRanking> rankDonors{"GroupAction.donateRank"};

// ---- The boss

inline constexpr AgreedView<NoParams, GuildBossView> viewGuildBoss{"GroupAction.groupBossView"};
// Answers with the same record as the guildBoss push. Its fields are optional, and an absent one
// means no change, not zero.
inline constexpr Agreed<SummonBoss, GuildBossNews> summonGuildBoss{"GroupAction.summonGroupBoss"};
// The price is a fixed one from the table, so the ledger is all that paySummons needs.
inline constexpr Agreed<NoParams, SummonsBought> buySummons{"GroupAction.addSummonBoss", paySummons};
inline constexpr Agreed<NoParams, Inspired> inspireAgainstBoss{"GroupAction.groupBossInspire", payInspiration};
// Nothing is booked here, because payRevival needs the seconds left and this request has no
// parameters to bring them.
inline constexpr Agreed<NoParams> reviveAgainstBoss{"GroupAction.clearUpReviveTime"};
inline constexpr AgreedView<NoParams, HarmRank> rankBossHarm{"GroupAction.groupBossOutputRank"};

// ---- Gifts, and the wheel

inline constexpr AgreedView<NoParams, GuildGifts> viewGuildGifts{"GroupAction.giftView"};
// A gift is named by type and index together, so both must be sent. What was in the box is granted
// from the reply.
inline constexpr Agreed<OfGift, GiftOpened> openGuildGift{"GroupAction.getGiftOne", takeGift};
inline constexpr Agreed<OfGift> clearGuildGift{"GroupAction.delGiftOne"};
inline constexpr Agreed<NoParams> clearGuildGifts{"GroupAction.delGiftAll"};
// Even a mere look sets the honour, which corrects the client's count.
inline constexpr AgreedView<NoParams, TreasureTries> viewTreasureHunt{
    "GroupAction.lotteryView",
    [](Ledger& me, const NoParams&, const TreasureTries& told) { me.setHeld(guildHonour, told.honor); }};
inline constexpr Agreed<NoParams, TreasureFound> huntTreasure{"GroupAction.lottery", takeTreasure};

}

namespace vq::push
{

// Carries no data, so the guild's own record has to be asked for separately.
inline constexpr AgreedPush<> admittedToGuild{SOCKET_STP::GUILD_APPROVAL};
inline constexpr AgreedPush<KickedOut> kickedOut{SOCKET_STP::GUILD_KICK_OUT, besideType};
inline constexpr AgreedPush<HelpNews> memberHelped{SOCKET_STP::GUILD_ASSIST};
inline constexpr AgreedPush<HelpWanted> memberAsksForHelp{SOCKET_STP::GUILD_ASK_ASSIST};
inline constexpr AgreedPush<GuildBossNews> guildBoss{SOCKET_STP::GUILD_BOSS};
inline constexpr AgreedPush<GuildGift> guildGift{SOCKET_STP::GUILD_REV_GIFT}; // or a list of them; nobody reads it

}
