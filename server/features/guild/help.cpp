/*
 * Lets guild members shorten each other's building, research and soldier jobs. A request in
 * Helped::asked mirrors a job in its owner's city, and askedBy compares the two again at each
 * call, so a finished job takes its request away. Players' clicks and the invented lords' visits
 * both end in help, which counts, shortens and tells the guild. Work for later carries a
 * ThatRequest instead of a pointer and must find the request again. The goddess shortens jobs too,
 * at moments reckoned from the request's start, and without counting as a helper.
 */
#include "city/rules/town.h"
#include "city/rules/works.h"
#include "server/engine/day.h"
#include "server/features/guild/together.h"
#include "server/features/invented_lords/lords.h"
#include "vip/rules/vip.h"

// Each job can be helped as often as its owner's embassy allows, and once by each member. Lords whom nobody plays ask
// for help themselves, and come to help within minutes.

namespace vq::server
{

namespace
{

struct OpenRequest : HelpRequest {
    int queue = 0; // of builders: it tells the job apart wherever its building stands
    std::vector<std::string> helpers;

    static void fields(auto& f)
    {
        HelpRequest::fields(f);
        f("queue", &OpenRequest::queue, serverOnly);
        f("helpers", &OpenRequest::helpers, serverOnly);
    }
};

// What a guild keeps.
struct Aid {
    static constexpr auto block = "guild_aid";

    // exp is what has been gathered towards the next level only, and 0 at the highest.
    int goddess = 1, exp = 0;
    std::int64_t restsUntil = 0;

    static void fields(auto& f)
    {
        f("goddess", &Aid::goddess);
        f("exp", &Aid::exp);
        f("restsUntil", &Aid::restsUntil);
    }
};

// What a member keeps.
struct Helped {
    static constexpr auto block = "guild_helped";

    std::vector<OpenRequest> asked;  // they go with him from guild to guild
    std::vector<HelpLog::Entry> log; // the newest first
    int goddess = 1;                 // as he was told last: his client reckons with that
    std::int64_t looked = 0;         // when that was

    static void fields(auto& f)
    {
        f("asked", &Helped::asked);
        f("log", &Helped::log);
        f("goddess", &Helped::goddess);
        f("looked", &Helped::looked);
    }
};

// ---- The jobs themselves

// Nothing once it is over. Cities of lords whom nobody plays aren't built stone by stone, so their word counts.
std::optional<Job> runningJob(Call& call, const std::string& uid, const OpenRequest& it)
{
    const auto kind = kindOfHelp(it.type);
    if (!kind || it.end_time <= call.now())
        return {};
    const Job asked{*kind, it.idu, it.subject(), it.level(), it.end_time, 0, it.queue};
    if (isInvented(uid))
        return asked;
    return call.as(uid, [&](Call& his) -> std::optional<Job> {
        const Town town = townOf(his);
        // A request of 1000 doesn't fit a job that the same builders began at 1200, though the
        // rest may agree: 1200 <= 1000 fails, and the request is over.
        for (const Job& job : town.jobs())
            // Builders who have finished one early may be at the next of its kind.
            if (job.is(asked) && job.left(his.now()) > 0 && town.city.queue.get(job.queue).start_time <= it.start_time)
                return job;
        return {};
    });
}

// Gives the seconds that it saves.
std::int64_t shorten(Call& call, const std::string& uid, OpenRequest& it, std::int64_t seconds)
{
    const auto job = runningJob(call, uid, it);
    if (!job)
        return 0;
    // No more than what is left: 600 seconds for a job with 45 to go save 45, and the end lands on
    // now.
    const std::int64_t saved = std::min(seconds, job->left(call.now()));
    it.end_time = job->end - saved;
    // The city must get the same end, or the next askedBy would copy the old one back into the
    // request.
    if (!isInvented(uid))
        call.as(uid, [&](Call& his) { setEnd(his, job->kind, job->slot, it.end_time); });
    return saved;
}

void sign(Call& call, HelpedJob& it)
{
    const Lord& lord = call.mine<Lord>();
    it.name = lord.name, it.img = lord.img, it.head = lord.head;
}

// ---- Asking and helping

// What a lord has asked, as his city stands now.
std::vector<OpenRequest>& askedBy(Call& call, const std::string& uid)
{
    auto& asked = call.of<Helped>(uid).asked;
    // One pass drops what is over and brings slot and end of the rest up to date. It may move
    // elements, so pointers and references into this lord's requests don't outlast another askedBy
    // for him.
    std::erase_if(asked, [&](OpenRequest& it) {
        const auto job = runningJob(call, uid, it);
        if (job)
            it.idu = job->slot, it.end_time = job->end;
        return !job;
    });
    return asked;
}

HelpedJob inventedJob(Call& call, Dice& dice)
{
    constexpr const char *buildings[] = {"B1", "B3", "B7", "B11", "B17", "B19", "B20"},
                         *technologies[] = {"TC1", "TC2", "TC4"}, *soldiers[] = {"S1", "S2", "S3", "S4"};
    const int castle = castleOf(call, call.mine<Lord>().lv);
    const auto any = [&](const auto& all) { return std::string(all[dice.roll(std::size(all))]); };
    const int slot = int(dice.roll(30));
    // 2 and 3 both build, so half of the requests are buildings. At castle 10 a research is level
    // 4, a soldier 3 and a building 11.
    switch (dice.roll(4)) {
    case 0:
        return helpedJob({JobKind::research, slot, any(technologies), 1 + castle / 3}, BuildId::institute);
    case 1:
        return helpedJob({JobKind::soldierUpgrade, slot, any(soldiers), 1 + castle / 4}, BuildId::trainingGround);
    default:
        const std::string building = any(buildings);
        return helpedJob({JobKind::build, slot, building, castle + 1}, building);
    }
}

void askNowAndThen(Call& call, Dice& dice)
{
    const Guild* guild = guildOf(call, call.uid());
    // One open request at a time, and none where no player would see it.
    if (!guild || !isPlayed(*guild) || !askedBy(call, call.uid()).empty())
        return;
    OpenRequest request;
    static_cast<HelpedJob&>(request) = inventedJob(call, dice);
    sign(call, request);
    // From 5 to 14 helps, of which fewer than half have been given already: 0 to 6 of 14. helpers
    // stays empty, so that count shuts nobody out by name.
    request.max = 5 + int(dice.roll(10));
    request.current = int(dice.roll(std::size_t(request.max) / 2));
    request.start_time = call.now();
    request.end_time = call.now() + hour * std::int64_t(2 + dice.roll(5));
    call.mine<Helped>().asked.push_back(request);
}
const Pastime askingForHelp{.name = "guild help", .timesADay = 5, .turn = askNowAndThen};

// Finds it as the client names it, by type and slot. stillOpen goes by queue and start instead,
// since a building may move to another slot meanwhile.
OpenRequest* findRequest(std::vector<OpenRequest>& asked, const AskHelp& which)
{
    const auto it = std::ranges::find_if(
        asked, [&](const OpenRequest& one) { return one.type == which.type && one.idu == which.build_idu; });
    return it == asked.end() ? nullptr : &*it;
}

bool hasHelped(const Call& call, const OpenRequest& it)
{
    return std::ranges::count(it.helpers, call.uid()) > 0;
}

bool canHelp(const Call& call, const std::string& uid, const OpenRequest& it)
{
    return uid != call.uid() && it.current < it.max && !hasHelped(call, it);
}

// Doesn't ask whether he may: callers go through canHelp first. The request stays in its vector
// even when this ends the job, so helpAll can go on through the same one.
void help(Call& call, const Guild& guild, const std::string& uid, OpenRequest& it)
{
    constexpr std::size_t longestLog = 50;
    ++it.current;
    it.helpers.push_back(call.uid());
    HelpNews news{.fid = uid, .name = call.mine<Lord>().name, .idu = it.idu, .type = it.type};
    news.b_id = it.build_id, news.b_lv = it.lv, news.t_id = it.tech_id, news.t_lv = it.tech_lv;
    news.soldier_id = it.soldier_id, news.soldier_lv = it.soldier_lv;
    if (!isInvented(uid)) {
        // The asker's embassy decides how much a help saves, not the helper's. Requests of
        // invented lords are only counted and told.
        const int each = call.as(uid, [](Call& his) { return townOf(his).effectOf(BuildId::embassy).help_time; });
        news.save_time = shorten(call, uid, it, each);
        HelpLog::Entry entry;
        // Only the job's part is copied, and with it the asker's name, which sign then replaces by
        // the helper's.
        static_cast<HelpedJob&>(entry) = it;
        sign(call, entry);
        entry.build_id.clear(); // he knows what stands there
        entry.time = call.now();
        auto& log = call.of<Helped>(uid).log;
        log.insert(log.begin(), entry);
        log.resize(std::min(log.size(), longestLog));
    }
    pushToGuild(call, guild, push::memberHelped, news);
}

// What a job needs to find a request again.
struct ThatRequest {
    std::string fid;
    int type = 0, queue = 0;
    std::int64_t since = 0;

    static void fields(auto& f)
    {
        f("fid", &ThatRequest::fid);
        f("type", &ThatRequest::type);
        f("queue", &ThatRequest::queue);
        f("since", &ThatRequest::since);
    }
};

// The same request, if it is still there.
OpenRequest* stillOpen(Call& call, const ThatRequest& that)
{
    auto& asked = askedBy(call, that.fid);
    const auto it = std::ranges::find_if(asked, [&](const OpenRequest& one) {
        return one.type == that.type && one.queue == that.queue && one.start_time == that.since;
    });
    return it == asked.end() ? nullptr : &*it;
}

void callFriends(Call& call, const Guild& guild, const ThatRequest& that)
{
    constexpr std::size_t mostHelpers = 6;
    std::vector<std::string> helpers = inventedMembers(guild);
    helpers.resize(std::min(helpers.size(), mostHelpers));
    for (const std::string& helper : helpers)
        answerSoon(call, helper, "guild.help", writeRecord(that));
}

void ask(Call& call, const AskHelp& order)
{
    const Guild& guild = ownGuild(call);
    // Drops finished requests first, so that an old one for this slot doesn't refuse a new job.
    auto& asked = askedBy(call, call.uid());
    const auto kind = kindOfHelp(order.type);
    call.require(kind.has_value());
    const Town town = townOf(call);
    const auto job = town.job(*kind, order.build_idu);
    call.require(job && job->left(call.now()) > 0, "guild_help_over");
    call.require(!findRequest(asked, order), "guild_help_asked");

    OpenRequest request;
    static_cast<HelpedJob&>(request) = helpedJob(*job, town.at(job->slot)->build_id);
    sign(call, request);
    request.queue = job->queue;
    request.max = town.effectOf(BuildId::embassy).can_help_num;
    request.start_time = call.now(), request.end_time = job->end;
    call.require(request.max > 0, "guild_help_embassy");
    asked.push_back(request);
    pushToGuild(call, guild, push::memberAsksForHelp, {call.uid()});

    const ThatRequest that{call.uid(), request.type, request.queue, request.start_time};
    // The first look is at the lowest goddess's first moment, which the row of level 1 must
    // therefore have; later looks follow the highest.
    call.later(*nextGoddessHelp(goddessLevel(call.tables(), 1), 0), "guild.goddess", writeRecord(that));
    callFriends(call, guild, that);
}

// The goddess shortens a job at the same moments as the client reckons. The next look comes when the highest goddess
// would help, since she may have been raised meanwhile.
void goddessComes(Call& call)
{
    const auto that = call.read<ThatRequest>();
    // Without a guild she doesn't shorten, but the looks go on, so she helps again once he has
    // joined another.
    const bool isMember = guildOf(call, call.uid());
    OpenRequest* it = stillOpen(call, that);
    if (!it)
        return;
    // The level his client was last told, not the guild's present one, or the two would reckon
    // apart.
    const GoddessLevel& level = goddessLevel(call.tables(), call.mine<Helped>().goddess);
    const std::int64_t age = call.now() - that.since;
    // True only in a second at which the number of her helps rises: from 2 at age 599 to 3 at age
    // 600, say.
    if (isMember && goddessHelps(level, age) > goddessHelps(level, age - 1))
        shorten(call, call.uid(), *it, level.time_reduce);
    if (const auto next = nextGoddessHelp(goddessLevel(call.tables(), highestGoddess(call.tables())), age))
        call.later(*next - age, "guild.goddess", writeRecord(that));
}

void comeToHelp(Call& call)
{
    const auto that = call.read<ThatRequest>();
    const Guild* guild = guildOf(call, call.uid());
    // Time has passed since the call: either may have left the guild, and the request may be over
    // or full. He then goes away silently, as no one waits for an answer.
    if (!guild || !guild->members.contains(that.fid))
        return;
    if (OpenRequest* it = stillOpen(call, that); it && canHelp(call, that.fid, *it))
        help(call, *guild, that.fid, *it);
}

void helpOne(Call& call, const HelpOne& order)
{
    const Guild& guild = ownGuild(call);
    call.require(guild.members.contains(order.fid), "guild_help_over");
    OpenRequest& it = call.need(findRequest(askedBy(call, order.fid), order), "guild_help_over");
    call.require(canHelp(call, order.fid, it), "guild_help_over");
    help(call, guild, order.fid, it);
    call.note("union_member", "");
}

// Helps with all requests that he was shown. Newer ones wait for the next time, since his client doesn't count them.
void helpAll(Call& call)
{
    const Guild& guild = ownGuild(call);
    const std::int64_t looked = call.mine<Helped>().looked;
    int count = 0;
    for (const auto& [uid, post] : guild.members)
        for (OpenRequest& it : askedBy(call, uid))
            if (canHelp(call, uid, it) && (looked == 0 || it.start_time <= looked))
                help(call, guild, uid, it), ++count;
    call.require(count > 0, "guild_help_tips1");
    call.note("union_member", "", count);
}

GuildHelp showHelp(Call& call)
{
    const Guild& guild = ownGuild(call);
    // First, so that requests the invented lords have made meanwhile are in the list.
    catchUp(call, askingForHelp);
    const Aid& aid = call.of<Aid>(ownerOf(guild.gid));
    // What goddessComes and helpAll go by from now on; it must match what this answer tells.
    call.mine<Helped>().goddess = aid.goddess;
    call.mine<Helped>().looked = call.now();
    GuildHelp told{.god_lv = aid.goddess, .god_exp = aid.exp, .cd_time = int(secondsTo(call, aid.restsUntil))};
    for (const auto& [uid, post] : guild.members)
        for (const OpenRequest& it : askedBy(call, uid))
            if (!hasHelped(call, it))
                told.help_list[uid].push_back(it);
    return told;
}

// ---- The goddess

GoddessRaised raiseGoddess(Call& call)
{
    constexpr std::int64_t rest = 600;
    Aid& aid = call.of<Aid>(ownerOf(ownGuild(call, GuildRight::raiseGoddess).gid));
    call.require(validVipLevel(call) >= raisesGoddess, "goddess_needs_vip");
    call.require(aid.restsUntil <= call.now(), "goddess_rests");
    const int top = highestGoddess(call.tables());
    call.require(aid.goddess < top, "goddess_highest");
    const GoddessLevel& level = goddessLevel(call.tables(), aid.goddess);
    // After the checks above, so a raise they refuse costs nothing. level stays the row of the
    // level before the raise.
    call.pay({{"D", level.need_diamond}});
    aid.exp += level.exp_add;
    // exp_need stands with the level to be reached, and one raise may pass several. With 100 for
    // level 2 and 250 for level 3, 370 at level 1 becomes level 3 with 20 left.
    while (aid.goddess < top && aid.exp >= goddessLevel(call.tables(), aid.goddess + 1).exp_need)
        aid.exp -= goddessLevel(call.tables(), ++aid.goddess).exp_need;
    aid.exp = aid.goddess < top ? aid.exp : 0;
    aid.restsUntil = call.now() + rest;
    // The reply tells him the new level at once; others hear of it with their next showHelp.
    call.mine<Helped>().goddess = aid.goddess;
    return {call.count("D"), aid.goddess, aid.exp, int(rest)};
}

}

void bringRequests(Call& call, const Guild& guild, const std::string& uid)
{
    if (isInvented(uid) || askedBy(call, uid).empty())
        return;
    // pushToGuild leaves out the caller, so it runs as the newcomer: whoever let him in hears of
    // it, and he himself doesn't.
    call.as(uid, [&](Call& his) { pushToGuild(his, guild, push::memberAsksForHelp, {uid}); });
    for (const OpenRequest& it : askedBy(call, uid))
        callFriends(call, guild, {uid, it.type, it.queue, it.start_time});
}

void addGuildHelp(Actions& actions)
{
    actions.on(action::viewGuildHelp, showHelp);
    actions.on(action::askGuildForHelp, ask);
    actions.on(action::helpMember, helpOne);
    actions.on(action::helpAllMembers, helpAll);
    actions.on(action::viewHelpLog, [](Call& call) { return HelpLog{call.mine<Helped>().log}; });
    actions.on(action::raiseGoddess, raiseGoddess);
    // These names must be the ones given to later and answerSoon.
    actions.job("guild.goddess", goddessComes);
    actions.job("guild.help", comeToHelp);
}

}
