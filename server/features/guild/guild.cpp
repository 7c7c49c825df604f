/*
 * Founds, fills and dissolves guilds, and answers who belongs to which. A membership stands twice,
 * as a gid with the lord and as a post in the guild's members; seat, release and dissolve write
 * both sides, and the lookups rely on their agreeing. Lookups by gid or uid pass through
 * bookOfGuilds, which peoples an empty world first and lets the invented lords catch up, so even a
 * question may change guilds. enlist adds to seat the log, notice and letter that inventGuilds
 * does without.
 */
#include "server/features/guild/guild.h"

#include "core/keep_newest.h"
#include "core/player_text.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/chat/notices.h"
#include "server/features/guild/studies.h"
#include "server/features/guild/together.h"
#include "server/features/guild_war/war.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/mail.h"

namespace vq::server
{

namespace
{

// All guilds of the world by number. Numbers are never given twice.
struct GuildBook {
    static constexpr auto block = "guilds";

    // Also the list of those that exist: findGuild knows no guild whose number isn't here.
    std::map<std::int64_t, std::string> names;
    std::int64_t last = 0;

    static void fields(auto& f)
    {
        f("names", &GuildBook::names);
        f("last", &GuildBook::last);
    }
};

// What a lord keeps of guilds, also between two of them.
struct Membership {
    static constexpr auto block = "guild_member";

    std::int64_t gid = 0;
    bool welcomed = false; // he has had the reward for his first guild

    static void fields(auto& f)
    {
        f("gid", &Membership::gid);
        f("welcomed", &Membership::welcomed);
    }
};

// Writes both sides of a membership. A guild he was in before isn't touched, so he must be out of
// it already. Clearing weighed makes powerOf count anew at its next call.
void seat(Call& call, Guild& guild, const std::string& uid, Post post)
{
    call.of<Membership>(uid).gid = guild.gid;
    guild.members[uid] = post;
    guild.weighed = 0;
}

Guild& newGuild(Call& call, GuildBook& book, const std::string& president, const std::string& name)
{
    const std::int64_t gid = ++book.last;
    book.names[gid] = name;
    Guild& guild = call.of<Guild>(ownerOf(gid));
    // Before seat, which reads the gid and adds the president to members; the assignment replaces
    // the whole record.
    guild = {.gid = gid, .name = name, .flag = guildRules(call.tables()).img};
    seat(call, guild, president, Post::president);
    return guild;
}

void welcome(Call& call, const Guild& guild, const std::string& uid)
{
    // exchange reads and sets the mark in one, so a second guild brings no letter. Invented lords
    // stop at the first test and aren't marked.
    if (!isInvented(uid) && !std::exchange(call.of<Membership>(uid).welcomed, true))
        sendLetter(call, uid,
                   {.subject = "guild_welcome",
                    .content = "guild_welcome_text",
                    .words = {asName(guild.name)},
                    .things = guildRules(call.tables()).reward});
}

// Whoever didn't want it himself hears of it at once, and reads it when he hasn't been there.
void tellOfEnd(Call& call, const Guild& guild, const std::string& uid, const std::string& letter)
{
    if (uid == call.uid())
        return;
    call.push(uid, push::kickedOut, {uid});
    writeAbout(call, guild, uid, letter);
}

// Among members; where nobody plays, nobody listens.
void tellMembers(Call& call, const Guild& guild, const std::string& about, SYSTEM_MSG_TYPE type, int id = 0)
{
    if (isPlayed(guild))
        call.as(about, [&](Call& his) { raiseNotice(his, {.type = type, .id = id, .gid = guild.gid}); });
}

// The lords whom nobody plays have guilds of their own: some full ones, some with an open door, some small ones that
// are glad of everybody. One lord in six has none yet: men and women of all names.
void inventGuilds(Call& call, GuildBook& book)
{
    struct Invented {
        const char *name, *flag, *notice;
        int size, wait;
    };
    constexpr Invented invented[] = {
        {"Order of the Oak", "BAN1", "guild_motto_1", 30, 1}, {"Dawnwatch", "BAN7", "guild_motto_2", 30, 1},
        {"Silver Heron", "BAN4", "guild_motto_3", 30, 1},     {"Ember Court", "BAN10", "guild_motto_4", 30, 0},
        {"Wolves of Winter", "BAN2", "guild_motto_5", 18, 0}, {"Lantern Folk", "BAN3", "guild_motto_6", 14, 0},
        {"Iron Bell", "BAN5", "guild_motto_7", 12, 1},        {"Salt and Sail", "BAN6", "guild_motto_8", 10, 0},
        {"The Wayfarers", "BAN8", "guild_motto_9", 8, 0},     {"Thornwall", "BAN9", "guild_motto_10", 8, 1},
        {"Merry Company", "BAN11", "guild_motto_11", 6, 0},   {"Last Candle", "BAN3", "guild_motto_12", 4, 0},
    };
    std::vector<std::string> lords;
    // Numbers that 7 divides stay without a guild. The sizes above add up to 200, so at least that
    // many lords have to remain for the dealing below.
    for (const std::string& uid : inventedLords())
        if (std::stoi(uid) % 7 != 0)
            lords.push_back(uid);
    // Each guild has strong and weak lords: they are dealt out like cards, the strongest first.
    std::vector<Guild*> filling;
    for (const Invented& it : invented) {
        Guild& guild = newGuild(call, book, lords.back(), it.name);
        // Only now, since newGuild was given a reference to this last element.
        lords.pop_back();
        guild.flag = it.flag;
        guild.flags[it.flag] = 1;
        guild.notice = it.notice;
        guild.wait = it.wait;
        filling.push_back(&guild);
    }
    for (std::size_t round = 1; !filling.empty(); ++round) {
        // Full guilds leave before each round, so nobody is dealt beyond the size. A guild of 4
        // has its president, gets a vice president in round 1 and managers in rounds 2 and 3, and
        // is gone in round 4 without plain members.
        std::erase_if(filling, [&](const Guild* guild) {
            const auto it = std::ranges::find(invented, guild->name, &Invented::name);
            return guild->members.size() >= std::size_t(it->size);
        });
        for (Guild* guild : filling) {
            seat(call, *guild, lords.back(),
                 round <= 1   ? Post::vicePresident
                 : round <= 3 ? Post::manager
                              : Post::member);
            lords.pop_back();
        }
    }
}

GuildBook& bookOfGuilds(Call& call)
{
    GuildBook& book = call.shared<GuildBook>();
    if (book.last == 0) {
        // Set before the guilds are made, so they get 1001 to 1012, and a last other than 0 tells
        // that this is done.
        book.last = 1000;
        inventGuilds(call, book);
    }
    liveInGuilds(call);
    return book;
}

}

std::string ownerOf(std::int64_t gid)
{
    return fmt::format("guild {}", gid);
}

Guild* findGuild(Call& call, std::int64_t gid)
{
    // A dissolved guild leaves an emptied record behind, so the book is asked before the record is
    // fetched. gid 0 gives null too.
    return bookOfGuilds(call).names.contains(gid) ? &call.of<Guild>(ownerOf(gid)) : nullptr;
}

std::vector<Guild*> allGuilds(Call& call)
{
    std::vector<Guild*> all;
    for (const auto& [gid, name] : bookOfGuilds(call).names)
        all.push_back(&call.of<Guild>(ownerOf(gid)));
    return all;
}

Guild* guildOf(Call& call, const std::string& uid)
{
    bookOfGuilds(call); // the invented lords may not have met yet
    // The gid is read before findGuild gets to open the book itself, so the call above can't be
    // left to it.
    return findGuild(call, call.of<Membership>(uid).gid);
}

Guild& ownGuild(Call& call)
{
    return call.need(guildOf(call, call.uid()), "guild_none");
}

Guild& ownGuild(Call& call, GuildRight forWhat)
{
    Guild& guild = ownGuild(call);
    call.require(hasRight(guild.members.at(call.uid()), forWhat), rightRow(forWhat).refusal);
    return guild;
}

int memberLimit(Call& call, const Guild& guild)
{
    return guildRules(call.tables()).baseMembers() + guild.extraMembers;
}

bool hasRoom(Call& call, const Guild& guild)
{
    return int(guild.members.size()) < memberLimit(call, guild);
}

std::int64_t powerOf(Call& call, Guild& guild)
{
    constexpr std::int64_t lasts = 600;
    // A sum weighed at 1000 is still given at 1599 and made anew at 1600. A lord's own growth
    // doesn't clear it, so it may show up to ten minutes late.
    if (call.now() - guild.weighed >= lasts) {
        guild.weighed = call.now();
        guild.power = 0;
        for (const auto& [uid, post] : guild.members)
            guild.power += call.of<Lord>(uid).sword;
    }
    return guild.power;
}

void writeIntoLog(Call& call, Guild& guild, GuildEvent::Type type, const std::string& uid)
{
    constexpr std::size_t longest = 100;
    guild.log.push_back({type, call.now(), {call.of<Lord>(uid).name}});
    keepNewest(guild.log, longest);
}

void writeAbout(Call& call, const Guild& guild, const std::string& uid, const std::string& news)
{
    sendLetter(call, uid,
               {.type = MSG_TYPE::GROUP, .subject = news, .content = news + "_text", .words = {asName(guild.name)}});
}

int advertsLeft(Call& call, Guild& guild)
{
    if (isNewDay(call, guild.advertDay))
        guild.adverts = 0;
    // A limit below what is already used gives 0: 5 sent with 3 allowed isn't -2.
    return std::max(0, guildRules(call.tables()).recruit_num - guild.adverts);
}

const std::string& presidentOf(const Guild& guild)
{
    // Takes for granted that there is one, so it mustn't be asked of an emptied guild. The result
    // refers to the key in members and ends with that entry.
    return std::ranges::find(guild.members, Post::president, &std::pair<const std::string, Post>::second)->first;
}

std::string textFrom(Call& call, const std::string& written, std::size_t mostLetters)
{
    // Counts letters, not bytes: in UTF-8 each byte after a letter's first has the form 10xxxxxx.
    // An é, C3 A9, counts once, for C3.
    const auto begins = [](unsigned char byte) { return (byte & 0xc0) != 0x80; };
    std::string text = tidied(written);
    call.require(std::size_t(std::ranges::count_if(text, begins)) <= mostLetters, "guild_text_long");
    return text;
}

GuildInfo toldOfGuild(Call& call, Texts& texts)
{
    GuildInfo told;
    if (Guild* guild = guildOf(call, call.uid())) {
        told.isMember = 1;
        told.status = guild->members.at(call.uid());
        // A player's own words are never taken for a key. When get gives nothing for a key, the
        // key itself is told.
        const std::string motto = guild->hasOwnNotice ? "" : texts.get(call, guild->notice);
        told.message = motto.empty() ? guild->notice : motto;
        told.group.gid = guild->gid;
        told.group.g_name = guild->name;
        told.group.g_img = guild->flag;
        told.group.lang = guild->lang;
        told.group.cu_name = call.of<Lord>(presidentOf(*guild)).name;
        told.group.g_sword = powerOf(call, *guild);
        told.group.member = int(guild->members.size());
        told.group.maxmember = memberLimit(call, *guild);
        told.group.wait = guild->wait;
        told.group.recruit_num = advertsLeft(call, *guild);
        told.group.boss_time = int(bossStays(call, *guild));
        told.group.timer = int(untilWar(call, guild->gid));
    }
    return told;
}

Guild& foundGuild(Call& call, const std::string& president, const std::string& name)
{
    Guild& guild = newGuild(call, bookOfGuilds(call), president, name);
    // newGuild has seated the president already; enlist does so again with the same values, for
    // the sake of the log, notice and letter.
    enlist(call, guild, president, Post::president);
    return guild;
}

// Checks neither room nor wait, which is left to the caller. His applications go first, in this
// guild as in the others.
void enlist(Call& call, Guild& guild, const std::string& uid, Post post)
{
    for (Guild* other : allGuilds(call))
        other->applicants.erase(uid);
    seat(call, guild, uid, post);
    writeIntoLog(call, guild, GuildEvent::Type::joined, uid);
    tellMembers(call, guild, uid, SYSTEM_MSG_TYPE::GUILD_JOIN);
    bringRequests(call, guild, uid);
    welcome(call, guild, uid);
}

void admit(Call& call, Guild& guild, const std::string& uid)
{
    enlist(call, guild, uid);
    call.push(uid, push::admittedToGuild);
}

void release(Call& call, Guild& guild, const std::string& uid)
{
    call.of<Membership>(uid).gid = 0;
    // uid mustn't be the key inside members itself, such as presidentOf gives, since it is still
    // needed after this erases it.
    guild.members.erase(uid);
    forgetStudies(call, guild, uid);
    guild.weighed = 0;
    writeIntoLog(call, guild, GuildEvent::Type::left, uid);
    constexpr int byHimself = 3, byOthers = 4;
    tellMembers(call, guild, uid, SYSTEM_MSG_TYPE::GUILD_QUIT, uid == call.uid() ? byHimself : byOthers);
    tellOfEnd(call, guild, uid, "guild_put_out");
}

void dissolve(Call& call, Guild& guild)
{
    for (const auto& [uid, post] : guild.members) {
        call.of<Membership>(uid).gid = 0;
        forgetStudies(call, guild, uid);
        tellOfEnd(call, guild, uid, "guild_dissolved");
    }
    bookOfGuilds(call).names.erase(guild.gid);
    // Last, since the letters need the name and the book the gid.
    guild = {};
}

void addGuild(Actions& actions)
{
    addGuildEntry(actions);
    addGuildOffice(actions);
    addGuildLife(actions);
    addGuildTogether(actions);
}

}
