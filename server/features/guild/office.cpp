#include "server/features/chat/notices.h"
#include "server/features/guild/guild.h"
#include "server/features/world/lords.h"

#include <ranges>

// What members see of each other, and what those in a post may do.

namespace vq::server
{

namespace
{

// ---- Applications

void showApplicants(Call& call)
{
    GuildApplicants told;
    for (const auto& [uid, since] : ownGuild(call, GuildRight::admit).applicants) {
        const Lord& lord = call.of<Lord>(uid);
        GuildApplicant& applicant = told.group_user[uid];
        applicant.img = lord.img, applicant.head = lord.head;
        applicant.name = lord.name, applicant.lv = lord.lv, applicant.sword = lord.sword;
        applicant.time = since;
    }
    call.answer(writeRecord(told));
}

void admitAll(Call& call)
{
    Guild& guild = ownGuild(call, GuildRight::admit);
    Admitted told;
    for (const std::string& uid : call.read<AnswerApplicants>().uids())
        if (guild.applicants.contains(uid) && hasRoom(call, guild)) {
            admit(call, guild, uid);
            told.uids.push_back(uid);
        }
    call.require(!told.uids.empty(), hasRoom(call, guild) ? "guild_not_applied" : "guild_full");
    told.member = int(guild.members.size());
    call.answer(writeRecord(told));
}

void refuseAll(Call& call)
{
    Guild& guild = ownGuild(call, GuildRight::admit);
    for (const std::string& uid : call.read<AnswerApplicants>().uids())
        guild.applicants.erase(uid);
}

// ---- Members and posts

void showMembers(Call& call)
{
    const auto asked = call.read<OfGuild>();
    const Guild& guild = asked.gid ? call.need(findGuild(call, *asked.gid), "guild_gone") : ownGuild(call);
    GuildMembers told;
    for (const auto& [uid, post] : guild.members) {
        const Lord& lord = call.of<Lord>(uid);
        GuildMember& member = told.member.emplace_back();
        member.img = lord.img, member.head = lord.head;
        member.uid = uid, member.name = lord.name, member.lv = lord.lv, member.sword = lord.sword;
        member.status = post;
        member.last_login_time = lastSeen(call, uid);
        member.online = call.now() - member.last_login_time < stillThere;
    }
    call.answer(writeRecord(told));
}

// Somebody of the same guild, below the one who asks.
Post& postBelow(Call& call, Guild& guild, const std::string& uid)
{
    const auto member = guild.members.find(uid);
    call.require(member != guild.members.end(), "guild_not_member");
    call.require(member->second < guild.members.at(call.uid()), "guild_jurisdiction");
    return member->second;
}

void transfer(Call& call)
{
    const auto order = call.read<TransferGuild>();
    Guild& guild = ownGuild(call, GuildRight::transfer);
    postBelow(call, guild, order.fid) = Post::president;
    guild.members.at(call.uid()) = Post::member;
    writeIntoLog(call, guild, GuildEvent::Type::newPresident, order.fid);
}

void kick(Call& call)
{
    const std::string uid = call.read<OfMember>().fid;
    Guild& guild = ownGuild(call, GuildRight::remove);
    postBelow(call, guild, uid);
    release(call, guild, uid);
}

void givePost(Call& call)
{
    const auto order = call.read<GivePost>();
    Guild& guild = ownGuild(call, GuildRight::givePosts);
    call.require(groupOf(order.grade).post == order.grade);
    call.require(order.grade != Post::president, "guild_transfer_only");
    Post& post = postBelow(call, guild, order.fid);
    call.require(order.grade < guild.members.at(call.uid()), "guild_jurisdiction");
    const auto seats = seatsOf(call.tables(), order.grade);
    call.require(!seats || std::ranges::count(guild.members | std::views::values, order.grade) < *seats,
                 "guild_post_full");
    post = order.grade;
}

// ---- What the guild shows

void chooseFlag(Call& call)
{
    const std::string flag = call.read<ChooseFlag>().id;
    Guild& guild = ownGuild(call, GuildRight::chooseFlag);
    call.require(guildRules(call.tables()).flag_price.contains(flag));
    if (!guild.flags.contains(flag)) {
        call.pay(flagPrice(call.tables(), flag));
        call.answer({{"D", call.count("D")}});
    }
    guild.flags[flag] = 1;
    guild.flag = flag;
}

void chooseLanguage(Call& call)
{
    const std::string lang = call.read<ChooseLanguage>().lang;
    Guild& guild = ownGuild(call, GuildRight::chooseLanguage);
    call.need(call.table<GuildLanguage>().find(lang));
    guild.lang = lang;
}

void writeNotice(Call& call)
{
    Guild& guild = ownGuild(call, GuildRight::writeNotice);
    guild.notice = textFrom(call, call.read<GuildNotice>().msg, longestNotice), guild.hasOwnNotice = true;
    call.answer(writeRecord(NoticeWritten{guild.notice}));
    if (!guild.notice.empty())
        raiseNotice(call,
                    {.type = SYSTEM_MSG_TYPE::GUILD_BULLETIN, .fields = {{"content", guild.notice}}, .gid = guild.gid});
}

void advertise(Call& call)
{
    Guild& guild = ownGuild(call, GuildRight::advertise);
    const std::string content = textFrom(call, call.read<GuildAdvert>().content, longestAdvert);
    call.require(!content.empty(), "guild_enter");
    call.require(advertsLeft(call, guild) > 0, "union_activity_tips8");
    ++guild.adverts;
    raiseNotice(call, {.type = SYSTEM_MSG_TYPE::GUILD_RECRUIT_ADV,
                       .fields = {{"content", content}, {"gid", guild.gid}, {"group_world", ownWorld}}});
    answerAdvert(call, guild);
}

}

void addGuildOffice(Actions& actions)
{
    actions.on("GroupAction.myGroup",
               [texts = actions.common<Texts>()](Call& call) { call.answer(toldOfGuild(call, *texts)); });
    actions.on("GroupAction.viewJoinList", showApplicants);
    actions.on("GroupAction.agreeJoin", admitAll);
    actions.on("GroupAction.refuseJoin", refuseAll);
    actions.on("GroupAction.setWait",
               [](Call& call) { ownGuild(call, GuildRight::admit).wait = call.read<SetWait>().wait != 0; });
    actions.on("GroupAction.member", showMembers);
    actions.on("GroupAction.doTransfer", transfer);
    actions.on("GroupAction.doKick", kick);
    actions.on("GroupAction.setGrade", givePost);
    actions.on("GroupAction.viewGroupImg",
               [](Call& call) { call.answer(writeRecord(GuildFlags{ownGuild(call).flags})); });
    actions.on("GroupAction.setGroupImg", chooseFlag);
    actions.on("GroupAction.setGroupLang", chooseLanguage);
    actions.on("GroupAction.setMessage", writeNotice);
    actions.on("GroupAction.groupLog", [](Call& call) { call.answer(writeRecord(GuildLog{ownGuild(call).log})); });
    actions.on("GroupAction.groupReAdv", advertise);
}

}
