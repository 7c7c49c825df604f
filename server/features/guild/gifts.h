#pragma once

#include "guild/rules/gifts.h"
#include "server/features/guild/guild.h"

namespace vq::server
{

// Puts a box with all this in it before every member; he has some days to open it.
//
//     giveToGuild(call, guild, "UB1", {{"D", 5}, {"SPD1", 2}});
void giveToGuild(Call& call, const Guild& guild, const std::string& box, const Items& holds);
// How many a member hasn't opened yet.
int giftsWaiting(Call& call);

}
