#include "server/features/invented_lords/lords.h"

#include "core/days.h"
#include "server/features/invented_lords/nature.h"

namespace vq::server
{

namespace
{

// Up to when the lords have lived, by pastime.
struct Lived {
    static constexpr auto block = "lordsLived";

    std::map<std::string, std::int64_t> until;
    static void fields(auto& f) { f("until", &Lived::until); }
};

struct Turn {
    std::int64_t time;
    const std::string* lord;
    Dice dice;
};

// Those that fall into (from, to]. A lord has one in each stretch of his own length, counted from the world's opening,
// so they are the same whenever somebody asks.
void addTurns(std::vector<Turn>& turns, const Pastime& pastime, const std::string& lord, std::int64_t opening,
              std::int64_t from, std::int64_t to)
{
    const double stretch = double(secondsADay) / (pastime.timesADay * std::sqrt(zealOf(lord)));
    for (auto number = std::int64_t(double(from - opening) / stretch);; ++number) {
        const double begin = double(opening) + double(number) * stretch;
        if (begin > double(to))
            return;
        Dice dice = diceOf(lord, pastime.name, number);
        const auto time = std::int64_t(begin + dice.share() * stretch);
        if (time > from && time <= to)
            turns.push_back({time, &lord, dice});
    }
}

}

void catchUp(Call& call, const Pastime& pastime)
{
    std::int64_t& until = call.shared<Lived>().until[std::string(pastime.name)];
    const std::int64_t to = call.now(), from = std::max({until, to - secondsADay, worldOpening(call)});
    if (from >= to)
        return;
    until = to;

    std::vector<std::string> lords;
    for (int world = homeWorld; world < homeWorld + (pastime.abroad ? worlds : 1); ++world)
        std::ranges::move(inventedLords(world), std::back_inserter(lords));
    std::vector<Turn> turns;
    for (const std::string& lord : lords)
        addTurns(turns, pastime, lord, worldOpening(call), from, to);
    std::ranges::stable_sort(turns, {}, &Turn::time);
    for (Turn& turn : turns)
        call.as(*turn.lord, turn.time, [&](Call& his) {
            try {
                pastime.turn(his, turn.dice);
            } catch (const Refusal&) {
                // A lord may be refused what he tries. That must not refuse the request of the player who looks on.
            }
        });
}

void answerSoon(Call& call, const std::string& lord, std::string_view job, const Value& params)
{
    constexpr std::size_t soonest = 60, latest = 900; // seconds
    const auto delay = std::int64_t(soonest + Call::roll(latest - soonest));
    call.as(lord, [&](Call& his) { his.later(delay, job, params); });
}

}
