#include "city/rules/town.h"
#include "ranking/rules/ranking.h"
#include "server/features/features.h"

namespace vq::server
{

namespace
{

constexpr int aPage = 20, mostListed = 100;

std::string_view worldOf(std::string_view uid)
{
    return uid.substr(std::min(uid.find('_'), uid.size()));
}

std::int64_t valueOf(const Ranked& it, Ranking type)
{
    switch (type) {
    case Ranking::lordLevel:
    case Ranking::warLordLevel:
        return it.lv.value_or(0);
    case Ranking::castleLevel:
    case Ranking::warCastleLevel:
        return it.cityLv.value_or(0);
    default:
        return it.sword.value_or(0);
    }
}

// Of two who have come equally far, the stronger one goes before.
std::vector<Ranked> ranked(Call& call, Ranking type)
{
    const bool byCastle = type == Ranking::castleLevel || type == Ranking::warCastleLevel;
    std::vector<Ranked> all;
    for (const Lord& lord : call.lords()) {
        if (type <= Ranking::castleLevel && worldOf(lord.uid) != worldOf(call.uid()))
            continue;
        Ranked it{{.img = lord.img, .head = lord.head}};
        it.name = lord.name, it.uid_w = lord.uid;
        it.sword = lord.sword, it.lv = lord.lv;
        if (byCastle)
            it.cityLv = call.as(lord.uid, [](Call& his) { return townOf(his).castleLv(); });
        all.push_back(std::move(it));
    }
    std::ranges::stable_sort(all, std::greater(),
                             [type](const Ranked& it) { return std::pair(valueOf(it, type), it.sword.value_or(0)); });
    return all;
}

void tellRanking(Call& call)
{
    const auto asked = call.read<AskRanking>();
    call.require(asked.type >= Ranking::power && asked.type <= Ranking::warCastleLevel);
    // What isn't built yet isn't ranked.
    std::vector<Ranked> all = asked.type == Ranking::warGuilds ? std::vector<Ranked>() : ranked(call, asked.type);
    const int listed = std::min(mostListed, int(all.size()));
    RankingAnswer told{.page = asked.page, .page_max = std::max(1, (listed + aPage - 1) / aPage)};
    call.require(told.page >= 1 && told.page <= told.page_max);
    const auto own = std::ranges::find(all, call.uid(), &Ranked::uid_w);
    told.my_rank = std::to_string(own == all.end() ? 0 : own - all.begin() + 1);
    for (int rank = (told.page - 1) * aPage + 1; rank <= std::min(listed, told.page * aPage); ++rank) {
        told.rank_list.push_back(std::move(all[std::size_t(rank - 1)]));
        told.rank_list.back().rank = rank;
    }
    call.answer(writeRecord(told));
}

}

void addRankings(Actions& actions)
{
    actions.on("RankingAction.rankView", tellRanking);
}

}
