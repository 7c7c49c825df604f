#pragma once

#include "server/features/guild/guild.h"

// What a guild does together. Each part keeps its own records, under ownerOf(gid) what all share, with each member what
// is his.

namespace vq::server
{

// Whether anybody plays one of its members. Lords whom nobody plays live their guild's life only before his eyes.
bool isPlayed(const Guild& guild);
// Those of a guild whom nobody plays, in a chance order.
std::vector<std::string> inventedMembers(const Guild& guild);

// A lord comes with the jobs for which he has asked help elsewhere. Who has helped him with one doesn't do so again.
void bringRequests(Call& call, const Guild& guild, const std::string& uid);

// Seconds for which the guild's boss stays; 0 without one.
std::int64_t bossStays(Call& call, const Guild& guild);

// ---- The parts of addGuildTogether
void addGuildTogether(Actions& actions);
void addGuildHelp(Actions& actions);
void addGuildTechnology(Actions& actions);
void addGuildGifts(Actions& actions);
void addGuildBoss(Actions& actions);
void addGuildTreasure(Actions& actions);

}
