/*
 * Answers with one page of a ranking of lords or guilds. Both kinds are gathered into the same
 * Ranked entries, so that rankingOf can sort, search and cut them alike, while valueOf picks the
 * field that the type ranks by. The whole list is built for each request, because the asker is
 * told his own rank even when it lies on another page.
 */
#include "city/rules/town.h"
#include "ranking/rules/actions.h"
#include "server/engine/actions.h"
#include "server/engine/page.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"

namespace vq::server
{

namespace
{

// A field that was never filled counts as 0. Whatever type has no case of its own is ranked by
// sword.
std::int64_t valueOf(const Ranked& it, Ranking type)
{
    switch (type) {
    case Ranking::lordLevel:
    case Ranking::warLordLevel:
        return it.lv.value_or(0);
    case Ranking::castleLevel:
    case Ranking::warCastleLevel:
        return it.cityLv.value_or(0);
    case Ranking::warGuilds:
        return it.g_sword.value_or(0);
    default:
        return it.sword.value_or(0);
    }
}

// In the war zone, those of the neighbouring worlds too.
std::vector<Ranked> lords(Call& call, Ranking type)
{
    // Comparing with castleLevel relies on the order of the enum: the types of the war zone have
    // to stand after it.
    std::vector<Lord> living = call.lords();
    if (type > Ranking::castleLevel)
        for (int world = homeWorld + 1; world < homeWorld + worlds; ++world)
            for (const std::string& uid : inventedLords(world))
                living.push_back(call.of<Lord>(uid));

    // Castle levels are worked out for the two castle rankings only, as valueOf doesn't read them
    // for the others. An invented lord's castle follows from his level. For anybody else the call
    // goes on as that lord for a moment, because townOf looks at the town of whoever is calling.
    const bool byCastle = type == Ranking::castleLevel || type == Ranking::warCastleLevel;
    std::vector<Ranked> all;
    for (const Lord& lord : living) {
        Ranked it{{.img = lord.img, .head = lord.head}};
        it.name = lord.name, it.uid_w = lord.uid;
        it.sword = lord.sword, it.lv = lord.lv;
        if (byCastle)
            it.cityLv = isInvented(lord.uid) ? castleOf(call, lord.lv)
                                             : call.as(lord.uid, [](Call& his) { return townOf(his).castleLv(); });
        all.push_back(std::move(it));
    }
    return all;
}

std::vector<Ranked> guilds(Call& call)
{
    std::vector<Ranked> all;
    for (Guild* guild : allGuilds(call)) {
        Ranked it;
        it.gid = guild->gid, it.s_id = homeWorld;
        it.g_name = guild->name, it.g_img = guild->flag;
        it.g_sword = powerOf(call, *guild);
        it.cu_name = call.of<Lord>(presidentOf(*guild)).name;
        all.push_back(std::move(it));
    }
    return all;
}

RankingAnswer rankingOf(Call& call, const AskRanking& asked)
{
    call.require(asked.type >= Ranking::power && asked.type <= Ranking::warCastleLevel);
    const bool ofGuilds = asked.type == Ranking::warGuilds;
    std::vector<Ranked> all = ofGuilds ? guilds(call) : lords(call, asked.type);
    // Of two who have come equally far, the stronger one goes before.
    std::ranges::stable_sort(all, std::greater(), [&](const Ranked& it) {
        return std::pair(valueOf(it, asked.type), it.sword.value_or(0));
    });
    // Guild entries have no sword, so guilds of equal power tie here and keep the order in which
    // they were gathered.
    const Page page = rankedPage(call, asked.page, all.size());
    RankingAnswer told{.page = page.number, .page_max = page.pages};

    const Guild* ownGuild = guildOf(call, call.uid());
    // This search must come before the loop below, which moves entries out of the list and leaves
    // their names and uids unreliable. Without a guild of his own nothing matches in a guild
    // ranking.
    const auto own = std::ranges::find_if(
        all, [&](const Ranked& it) { return ofGuilds ? ownGuild && it.gid == ownGuild->gid : it.uid_w == call.uid(); });
    // Ranks count from 1, and 0 means that he isn't in the list: the entry at index 2 is told as
    // "3".
    told.my_rank = std::to_string(own == all.end() ? 0 : own - all.begin() + 1);
    for (int rank = page.first; rank <= page.last; ++rank) {
        Ranked& it = told.rank_list.emplace_back(std::move(all[std::size_t(rank - 1)]));
        it.rank = rank;
        // Guild names are looked up for the lords on this page alone, not for the whole list.
        if (const Guild* guild = ofGuilds ? nullptr : guildOf(call, it.uid_w))
            it.gname = guild->name;
    }
    return told;
}

}

void addRankings(Actions& actions)
{
    actions.on(action::viewRanking, rankingOf);
}

}
