#include "guild/view/guild.h"

#include "guild/model/guild_mgr.h"

namespace vq
{

void registerGuild(Features& features)
{
    features.manager<GuildMgr>(true);
}

}
