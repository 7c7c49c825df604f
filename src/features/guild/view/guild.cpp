#include "guild/view/guild.h"

#include "guild/view/parts.h"

namespace vq
{

void registerGuild(Features& features)
{
    features.manager<GuildMgr>(true);
    registerGuildHome(features);
    registerGuildOffice(features);
    registerGuildNotes(features);
    registerGuildList(features);
    registerGuildFounding(features);
    registerGuildInvitations(features);
    registerGuildApplications(features);
    registerGuildMembers(features);
    registerGuildHelp(features);
    registerGuildTechnology(features);
    registerGuildGifts(features);
    registerGuildBoss(features);
    registerGuildTreasure(features);
    features.redDots.push_back({RedDot::GUILD_TIP, "guild_join_tip",
                                [](Game& game) { return !game.get<GuildMgr>().isMember(); },
                                [](Game& game, RedDotWatch& watch) { watch.on(game.get<GuildMgr>().info.isMember); }});
}

}
