#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"

#include <ranges>

// What the lords whom nobody plays do about guilds: they look for one, knock at the players' doors, let others in where
// they lead, and move on.

namespace vq::server
{

namespace
{

void knock(Call& call, Guild& guild)
{
    if (!hasRoom(call, guild))
        return;
    if (guild.wait == 0)
        enlist(call, guild, call.uid());
    else
        guild.applicants.try_emplace(call.uid(), call.now());
}

void admitApplicants(Call& call, Guild& guild)
{
    for (const auto& [uid, since] : std::map(guild.applicants))
        if (hasRoom(call, guild))
            admit(call, guild, uid);
}

// How likely a lord is to apply to a player's guild: most of all while it has fewer than twelve members, and not at all
// from thirty on, when it has to advertise.
double drawOf(const Guild& guild)
{
    const std::size_t size = guild.members.size();
    return size < 12 ? 0.5 : size < 30 ? 0.05 : 0;
}

void look(Call& call, Dice& dice)
{
    std::vector<Guild*> played;
    for (Guild* guild : allGuilds(call))
        if (!isInvented(presidentOf(*guild)) && !guild->applicants.contains(call.uid()))
            played.push_back(guild);
    if (!played.empty())
        if (Guild& guild = *played[dice.roll(played.size())]; dice.happens(drawOf(guild)))
            return knock(call, guild);
    // Otherwise he may follow a friend into his guild. Most friends are in large guilds, so those get back the members
    // whom they lose.
    constexpr double friendship = 0.05;
    const auto& lords = inventedLords();
    Guild* guild = guildOf(call, lords[dice.roll(lords.size())]);
    if (guild && isInvented(presidentOf(*guild)) && dice.happens(friendship))
        knock(call, *guild);
}

// Where one of them leads, a free seat among the officers goes to whoever asks first.
void rise(Call& call, Guild& guild)
{
    const auto officers = std::ranges::count(guild.members | std::views::values, Post::manager);
    if (isInvented(presidentOf(guild)) && officers < seatsOf(call.tables(), Post::manager))
        guild.members.at(call.uid()) = Post::manager;
}

void takeTurn(Call& call, Dice& dice)
{
    constexpr double ambition = 0.05, wanderlust = 0.01;
    Guild* own = guildOf(call, call.uid());
    if (!own)
        return look(call, dice);
    const Post post = own->members.at(call.uid());
    if (hasRight(post, GuildRight::admit))
        admitApplicants(call, *own);
    if (post != Post::member)
        return;
    if (dice.happens(ambition))
        rise(call, *own);
    else if (dice.happens(wanderlust))
        release(call, *own, call.uid());
}

const Pastime comingAndGoing{.name = "guilds", .timesADay = 3, .turn = takeTurn};

struct OfCall {
    std::int64_t gid = 0;
    static void fields(auto& f) { f("gid", &OfCall::gid, needed); }
};

}

void liveInGuilds(Call& call)
{
    catchUp(call, comingAndGoing);
}

void answerAdvert(Call& call, const Guild& guild)
{
    constexpr int mostAnswers = 3;
    std::vector<std::string> free;
    for (const std::string& uid : inventedLords())
        if (!guildOf(call, uid))
            free.push_back(uid);
    for (int answer = 0; answer < mostAnswers && !free.empty(); ++answer) {
        const auto who = free.begin() + std::ptrdiff_t(Call::roll(free.size()));
        answerSoon(call, *who, "guild.called", {{"gid", guild.gid}});
        free.erase(who);
    }
}

void addGuildLife(Actions& actions)
{
    actions.job("guild.called", [](Call& call) {
        Guild* guild = findGuild(call, call.read<OfCall>().gid);
        if (guild && !guildOf(call, call.uid()))
            knock(call, *guild);
    });
    // For a president who has an applicant.
    actions.job("guild.consider", [](Call& call) {
        if (Guild* guild = guildOf(call, call.uid()))
            admitApplicants(call, *guild);
    });
}

}
