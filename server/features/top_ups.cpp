#include "server/features/top_ups.h"

#include "core/days.h"
#include "server/engine/actions.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/mail.h"
#include "welfare/rules/actions.h"

// The week's ranking of top-ups. When a week has ended, those at the top are thanked by letter.

namespace vq::server
{

namespace
{

constexpr int rankedPlaces = 10;
constexpr std::int64_t week = 7 * secondsADay;

struct TopUps {
    static constexpr auto block = "topUps";

    std::int64_t began = 0;                   // the week
    std::map<std::string, std::int64_t> sums; // by uid
    std::vector<TopUpRanking::Place> last;    // all who were ranked in the week before

    static void fields(auto& f)
    {
        f("began", &TopUps::began);
        f("sums", &TopUps::sums);
        f("last", &TopUps::last);
    }
};

struct TopUpReward {
    static constexpr auto table = "payment_rank_reward";
    Items reward;
    static void fields(auto& f) { f("reward", &TopUpReward::reward, needed); }
};

std::vector<TopUpRanking::Place> ranked(const TopUps& all)
{
    std::vector<TopUpRanking::Place> places;
    for (const auto& [uid, sum] : all.sums)
        places.push_back({.uid = uid, .num = sum});
    std::ranges::stable_sort(places, std::greater(), &TopUpRanking::Place::num);
    for (std::size_t place = 0; place < places.size(); ++place)
        places[place].rank = static_cast<int>(place) + 1;
    return places;
}

int rankOf(const std::vector<TopUpRanking::Place>& places, const std::string& uid)
{
    const auto own = std::ranges::find(places, uid, &TopUpRanking::Place::uid);
    return own == places.end() ? 0 : own->rank;
}

// Few of the invented lords ever pay, and then little.
void pay(TopUps& all, const std::string& uid, Dice& dice)
{
    constexpr std::array packs{64, 64, 325, 650};
    if (std::stoi(uid) % 9 == 0)
        all.sums[uid] += packs.at(dice.roll(packs.size()));
}
const Pastime paying{.name = "top-ups", .timesADay = 0.3, .turn = [](Call& call, Dice& dice) {
                         pay(call.shared<TopUps>(), call.uid(), dice);
                     }};

void thank(Call& call, const TopUps& all)
{
    for (const TopUpRanking::Place& place : all.last)
        if (const auto* row = call.table<TopUpReward>().find(std::to_string(place.rank)); row && !isInvented(place.uid))
            sendLetter(call, place.uid,
                       {.type = MSG_TYPE::ACTIVITY,
                        .subject = "mail_top_up_subject",
                        .content = "mail_top_up_content",
                        .words = {std::to_string(place.rank)},
                        .things = row->reward});
}

// What the invented lords have paid in a week.
void liveThrough(TopUps& all, std::int64_t itsBeginning)
{
    for (const std::string& uid : inventedLords()) {
        Dice dice(static_cast<std::uint64_t>(itsBeginning + std::stoi(uid)));
        for (std::size_t times = dice.roll(6) + 1; times > 0; --times)
            pay(all, uid, dice);
    }
}

TopUps& topUpsOf(Call& call)
{
    catchUp(call, paying);
    TopUps& all = call.shared<TopUps>();
    if (const std::int64_t now = weekStart(static_cast<double>(call.now())); all.began != now) {
        // After more than a week without any request, the invented lords' payments of the last week are made up for
        // now.
        if (all.began + week != now)
            liveThrough(all, now - week);
        all.last = ranked(all);
        all.sums.clear();
        const bool isNew = std::exchange(all.began, now) == 0;
        thank(call, all);
        if (isNew)
            liveThrough(all, now);
    }
    return all;
}

// The number in a uid, without the world. Invented lords' numbers are raised, so that they are as long as those of
// players.
std::string numberOf(const std::string& uid)
{
    constexpr int first = 20'000;
    return std::to_string(std::stoi(uid) + (isInvented(uid) ? first : 0));
}

std::map<int, TopUpRanking::Place> listed(const std::vector<TopUpRanking::Place>& places)
{
    std::map<int, TopUpRanking::Place> list;
    for (const TopUpRanking::Place& place : places)
        if (place.rank <= rankedPlaces)
            list[place.rank] = {place.rank, numberOf(place.uid), place.num};
    return list;
}

TopUpRanking tellRanking(Call& call)
{
    const TopUps& all = topUpsOf(call);
    const auto places = ranked(all);
    TopUpRanking told{.my_rank = rankOf(places, call.uid()),
                      .last_my_rank = rankOf(all.last, call.uid()),
                      .rank_list = listed(places),
                      .last_rank_list = listed(all.last),
                      .last_reward_time = all.began,
                      .end_time = all.began + week};
    if (const auto own = all.sums.find(call.uid()); own != all.sums.end())
        told.my_num = own->second;
    for (const auto& [rank, row] : call.table<TopUpReward>())
        told.top_reward[std::stoi(rank)] = {row.reward};
    return told;
}

}

void rankTopUp(Call& call, std::int64_t diamonds)
{
    TopUps& all = topUpsOf(call);
    if (std::ranges::none_of(all.sums, [](const auto& sum) { return !isInvented(sum.first); }))
        call.later(all.began + week - call.now(), "topUps.settle"); // his letter comes even if nobody looks
    all.sums[call.uid()] += diamonds;
}

void addTopUps(Actions& actions)
{
    actions.onEnter([](Call& call) { call.answer({{TopUpRanking::block, writeRecord(tellRanking(call))}}); });
    actions.on(action::rankTopUps, tellRanking);
    actions.job("topUps.settle", [](Call& call) { topUpsOf(call); });
}

}
