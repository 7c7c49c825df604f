/*
 * Answers the requests by which members look into a guild, deal with its applicants, hand out
 * posts and change what it shows. Handlers get the caller's guild from ownGuild, naming the right
 * that the act needs, and change it in place. Acts upon another member also pass through
 * postBelow, which compares the two posts. addGuildOffice ties each handler to its action.
 */
#include "core/player_text.h"
#include "server/features/chat/notices.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"

#include <ranges>

// What members see of each other, and what those in a post may do.

namespace vq::server
{

namespace
{

// ---- Applications

GuildApplicants showApplicants(Call& call)
{
    GuildApplicants told;
    // The map gives for each applicant the moment at which he applied. What else is shown comes
    // from his own Lord record at the time of asking.
    for (const auto& [uid, since] : ownGuild(call, GuildRight::admit).applicants) {
        const Lord& lord = call.of<Lord>(uid);
        GuildApplicant& applicant = told.group_user[uid];
        applicant.img = lord.img, applicant.head = lord.head;
        applicant.name = lord.name, applicant.lv = lord.lv, applicant.sword = lord.sword;
        applicant.time = since;
    }
    return told;
}

Admitted admitAll(Call& call, const AnswerApplicants& whom)
{
    Guild& guild = ownGuild(call, GuildRight::admit);
    Admitted told;
    // Room is asked about before each one, since those just let in may have taken the last place.
    // Uids that have not applied, or for which no room is left, are passed over without an error,
    // and the answer names just those let in.
    for (const std::string& uid : whom.uids())
        if (guild.applicants.contains(uid) && hasRoom(call, guild)) {
            admit(call, guild, uid);
            told.uids.push_back(uid);
        }
    // Fails when nobody at all got in. If there is still room, then none of the uids had applied;
    // otherwise the guild is full.
    call.require(!told.uids.empty(), hasRoom(call, guild) ? "guild_not_applied" : "guild_full");
    told.member = int(guild.members.size());
    return told;
}

void refuseAll(Call& call, const AnswerApplicants& whom)
{
    Guild& guild = ownGuild(call, GuildRight::admit);
    // A uid that is no longer among the applicants is simply ignored.
    for (const std::string& uid : whom.uids())
        guild.applicants.erase(uid);
}

// ---- Members and posts

GuildMembers showMembers(Call& call, const OfGuild& asked)
{
    // With a gid any existing guild can be looked at; without one it is the caller's own.
    const Guild& guild = asked.gid ? call.need(findGuild(call, *asked.gid), "guild_gone") : ownGuild(call);
    GuildMembers told;
    for (const auto& [uid, post] : guild.members) {
        const Lord& lord = call.of<Lord>(uid);
        GuildMember& member = told.member.emplace_back();
        member.img = lord.img, member.head = lord.head;
        member.uid = uid, member.name = lord.name, member.lv = lord.lv, member.sword = lord.sword;
        member.status = post;
        member.last_login_time = lastSeen(call, uid);
        // The comparison is strict: somebody last seen 299 seconds ago is online, at 300 he is
        // not.
        member.online = call.now() - member.last_login_time < stillThere;
    }
    return told;
}

// Somebody of the same guild, below the one who asks.
Post& postBelow(Call& call, Guild& guild, const std::string& uid)
{
    const auto member = guild.members.find(uid);
    call.require(member != guild.members.end(), "guild_not_member");
    // Relies on Post being ordered from the lowest to the highest. An equal post is refused, and
    // so is the caller himself. What is returned is the stored post, so a caller can assign
    // through it.
    call.require(member->second < guild.members.at(call.uid()), "guild_jurisdiction");
    return member->second;
}

void transfer(Call& call, const TransferGuild& order)
{
    Guild& guild = ownGuild(call, GuildRight::transfer);
    // The new president comes first, as postBelow compares with the post that the caller still
    // has. Once he is a plain member, nobody would be below him.
    postBelow(call, guild, order.fid) = Post::president;
    guild.members.at(call.uid()) = Post::member;
    writeIntoLog(call, guild, GuildEvent::Type::newPresident, order.fid);
    writeAbout(call, guild, order.fid, "guild_leads");
}

void kick(Call& call, const OfMember& whom)
{
    Guild& guild = ownGuild(call, GuildRight::remove);
    // Called for its checks alone; the post it returns is not used.
    postBelow(call, guild, whom.fid);
    release(call, guild, whom.fid);
}

void givePost(Call& call, const GivePost& order)
{
    Guild& guild = ownGuild(call, GuildRight::givePosts);
    // The grade comes from the request, so one whose group bears another post is refused.
    call.require(groupOf(order.grade).post == order.grade);
    // The check against the giver's own post would refuse this too, but here it gets its own
    // answer: the presidency passes by transfer, which lowers the old president in the same step.
    call.require(order.grade != Post::president, "guild_transfer_only");
    Post& post = postBelow(call, guild, order.fid);
    // The member being below the giver is not enough; the new post must be below his as well, so
    // he cannot raise anybody to his own level.
    call.require(order.grade < guild.members.at(call.uid()), "guild_jurisdiction");
    // No value means that the post has no limit. With 2 seats and 2 holders the next one is
    // refused.
    const auto seats = seatsOf(call.tables(), order.grade);
    call.require(!seats || std::ranges::count(guild.members | std::views::values, order.grade) < *seats,
                 "guild_post_full");
    // The exchange sets the post and yields the former one, so a deputy is written about when he
    // becomes one, not when the same post is given again.
    if (std::exchange(post, order.grade) != order.grade && order.grade == Post::vicePresident)
        writeAbout(call, guild, order.fid, "guild_deputy");
}

// ---- What the guild shows

FlagChosen chooseFlag(Call& call, const ChooseFlag& flag)
{
    Guild& guild = ownGuild(call, GuildRight::chooseFlag);
    call.require(guildRules(call.tables()).flag_price.contains(flag.id));
    if (!guild.flags.contains(flag.id))
        call.pay(flagPrice(call.tables(), flag.id));
    // The flag stays in this map, so choosing it again later costs nothing.
    guild.flags[flag.id] = 1;
    guild.flag = flag.id;
    return {call.count("D")};
}

void chooseLanguage(Call& call, const ChooseLanguage& order)
{
    Guild& guild = ownGuild(call, GuildRight::chooseLanguage);
    // Refuses a language that has no row in the table.
    call.need(call.table<GuildLanguage>().find(order.lang));
    guild.lang = order.lang;
}

NoticeWritten writeNotice(Call& call, const GuildNotice& written)
{
    Guild& guild = ownGuild(call, GuildRight::writeNotice);
    // An empty text also counts as the guild's own notice, but it is not announced in the chat.
    guild.notice = textFrom(call, written.msg, longestNotice), guild.hasOwnNotice = true;
    if (!guild.notice.empty())
        raiseNotice(call, {.type = SYSTEM_MSG_TYPE::GUILD_BULLETIN,
                           .fields = {{"content", inOneLine(guild.notice)}},
                           .gid = guild.gid});
    return {guild.notice};
}

void advertise(Call& call, const GuildAdvert& advert)
{
    Guild& guild = ownGuild(call, GuildRight::advertise);
    const std::string content = inOneLine(textFrom(call, advert.content, longestAdvert));
    call.require(!content.empty(), "guild_enter");
    call.require(advertsLeft(call, guild) > 0, "union_activity_tips8");
    // Counted after the checks, so an empty text or a spent allowance uses up nothing.
    ++guild.adverts;
    raiseNotice(call, {.type = SYSTEM_MSG_TYPE::GUILD_RECRUIT_ADV,
                       .fields = {{"content", content}, {"gid", guild.gid}, {"group_world", ownWorld}}});
    // Up to three lords without a guild, drawn by chance, are set to answer by knocking.
    answerAdvert(call, guild);
}

}

void addGuildOffice(Actions& actions)
{
    actions.on(action::viewGuild, [texts = actions.common<Texts>()](Call& call) { return toldOfGuild(call, *texts); });
    actions.on(action::viewApplicants, showApplicants);
    actions.on(action::admitApplicants, admitAll);
    actions.on(action::refuseApplicants, refuseAll);
    // knock reads this value: at 0 a lord joins at once, otherwise he is put among the applicants.
    actions.on(action::letApplicantsWait,
               [](Call& call, const SetWait& order) { ownGuild(call, GuildRight::admit).wait = order.wait != 0; });
    actions.on(action::viewMembers, showMembers);
    actions.on(action::transferGuild, transfer);
    actions.on(action::removeMember, kick);
    actions.on(action::givePost, givePost);
    actions.on(action::viewGuildFlags, [](Call& call) { return GuildFlags{ownGuild(call).flags}; });
    actions.on(action::chooseGuildFlag, chooseFlag);
    actions.on(action::chooseGuildLanguage, chooseLanguage);
    actions.on(action::writeGuildNotice, writeNotice);
    actions.on(action::viewGuildLog, [](Call& call) { return GuildLog{ownGuild(call).log}; });
    actions.on(action::advertiseGuild, advertise);
}

}
