#pragma once

#include "guild/rules/actions.h"
#include "server/engine/actions.h"
#include "server/engine/texts.h"

// The guilds of the world, and what other features may ask of them.
//
// What only a part of the guild's life needs (help, technology, boss, gifts, store) stands in records of its own beside
// this one: call.of<GuildBoss>(ownerOf(guild.gid)). A member's own limits stand with him, and last from guild to guild.

namespace vq::server
{

struct Guild {
    static constexpr auto block = "guild";

    std::int64_t gid = 0;
    std::string name, flag, lang = "en", notice;
    bool hasOwnNotice = false;                      // a player has written it; before that it is the key of a text
    int wait = 0;                                   // 0 admits everybody at once
    std::map<std::string, Post> members;            // by uid
    std::map<std::string, std::int64_t> applicants; // since when
    std::vector<GuildEvent> log;                    // the newest last
    std::map<std::string, int> flags;               // that it has bought
    std::int64_t advertDay = 0;
    int adverts = 0;                     // on that day
    int extraMembers = 0;                // that its technology has made room for
    std::int64_t power = 0, weighed = 0; // what it was at that time

    static void fields(auto& f)
    {
        f("gid", &Guild::gid);
        f("name", &Guild::name);
        f("flag", &Guild::flag);
        f("lang", &Guild::lang);
        f("notice", &Guild::notice);
        f("hasOwnNotice", &Guild::hasOwnNotice);
        f("wait", &Guild::wait);
        f("members", &Guild::members);
        f("applicants", &Guild::applicants);
        f("log", &Guild::log);
        f("flags", &Guild::flags);
        f("advertDay", &Guild::advertDay);
        f("adverts", &Guild::adverts);
        f("extraMembers", &Guild::extraMembers);
        f("power", &Guild::power);
        f("weighed", &Guild::weighed);
    }
};

// The world in which all of them are, as their cards call it.
inline constexpr int ownWorld = 1;

// Under which name a guild's records are kept.
std::string ownerOf(std::int64_t gid);
// Null when there is none.
Guild* findGuild(Call& call, std::int64_t gid);
std::vector<Guild*> allGuilds(Call& call);

// That of a player; null when he has none.
Guild* guildOf(Call& call, const std::string& uid);
// That of the one who asks, who is refused without a guild, or without a right in it.
Guild& ownGuild(Call& call);
Guild& ownGuild(Call& call, GuildRight forWhat);

int memberLimit(Call& call, const Guild& guild);
// For one more.
bool hasRoom(Call& call, const Guild& guild);
// That of all members together, worked out anew every few minutes.
std::int64_t powerOf(Call& call, Guild& guild);
int advertsLeft(Call& call, Guild& guild);
void writeIntoLog(Call& call, Guild& guild, GuildEvent::Type type, const std::string& uid);
// A letter to somebody about himself and this guild. The news is the key of its subject, and with "_text" of its words.
void writeAbout(Call& call, const Guild& guild, const std::string& uid, const std::string& news);
// The uid of its president.
const std::string& presidentOf(const Guild& guild);

// Tells all members who are there, but not the one who has caused it.
template <class Told>
void pushToGuild(Call& call, const Guild& guild, const AgreedPush<Told>& message,
                 const std::type_identity_t<Told>& told)
{
    for (const auto& [uid, post] : guild.members)
        if (uid != call.uid())
            call.push(uid, message, told);
}
// What a player has written for others to read, trimmed. Too much of it is refused.
std::string textFrom(Call& call, const std::string& written, std::size_t mostLetters);
// The caller's guild as his windows know it, or that he has none.
GuildInfo toldOfGuild(Call& call, Texts& texts);

// ---- For whoever moves lords about: those whom nobody plays, prepared accounts

Guild& foundGuild(Call& call, const std::string& president, const std::string& name);
// With all that follows: the log, his other applications, the reward for his first guild.
void enlist(Call& call, Guild& guild, const std::string& uid, Post post = Post::member);
// An applicant is let in, and hears of it.
void admit(Call& call, Guild& guild, const std::string& uid);
// He has gone, and with him all that he had there. Whoever didn't want that himself hears of it.
void release(Call& call, Guild& guild, const std::string& uid);
void dissolve(Call& call, Guild& guild);

// ---- Lords whom nobody plays

// What they have done since somebody last looked.
void liveInGuilds(Call& call);
// Some of them hear it when a guild calls for members.
void answerAdvert(Call& call, const Guild& guild);

// ---- The parts of addGuild
void addGuildLife(Actions& actions);
void addGuildEntry(Actions& actions);  // looking for one, founding, joining, leaving
void addGuildOffice(Actions& actions); // members, posts, and what the guild shows

}
