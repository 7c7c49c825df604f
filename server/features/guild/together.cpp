/*
 * Tells which members of a guild are played, registers the parts of its common life, and prepares
 * two states to start from, the second built upon the first.
 */
#include "server/features/guild/together.h"

#include "core/days.h"
#include "server/features/guild/gifts.h"
#include "server/features/invented_lords/lords.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

namespace vq::server
{

bool isPlayed(const Guild& guild)
{
    // A guild without members counts as not played, since all_of holds for an empty range.
    return !std::ranges::all_of(guild.members, [](const auto& member) { return isInvented(member.first); });
}

std::vector<std::string> inventedMembers(const Guild& guild)
{
    std::vector<std::string> all;
    // Each uid goes to a random position among those before, between or behind the ones already
    // there. With two in the list there are three positions, so every order is equally likely.
    for (const auto& [uid, post] : guild.members)
        if (isInvented(uid))
            all.insert(all.begin() + std::ptrdiff_t(Call::roll(all.size() + 1)), uid);
    return all;
}

void addGuildTogether(Actions& actions)
{
    addGuildHelp(actions);
    addGuildTechnology(actions);
    addGuildGifts(actions);
    addGuildBoss(actions);
    addGuildTreasure(actions);
    // Leads a guild, and has a city where every kind of work is under way.
    actions.prepared("guildLife", [](Call& call) {
        call.begin("guildLeader");
        call.begin("city_busy");
        call.mine<ActorInfo>().user_info.vip_lv = 6;
        call.mine<Vip>().until = call.now() + 30 * secondsADay;
    });
    // The same with two chests, and honour for the wheel.
    actions.prepared("guildGifts", [](Call& call) {
        // Comes first, as the gifts below need the guild that it sets up.
        call.begin("guildLife");
        call.grant({{guildHonour, 100}});
        for (const std::int64_t diamonds : {10, 20})
            giveToGuild(call, ownGuild(call), "UBB", {{"D", diamonds}, {"SPD1", 2}});
    });
}

}
