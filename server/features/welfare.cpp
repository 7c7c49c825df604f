/*
 * Shows the welfare page and pays what is taken from it: rewards for time online, for seven days,
 * for levels, and the daily shares of two month cards. For the first three, a function builds
 * steps from a table and the lord's stored course. welfareOf turns those steps into what is told,
 * and take hands steps from the same functions to claimStep, so the page and the claim follow the
 * same rules. The cards keep their own terms, which renewMonthCard prolongs. At sign-in comeBack
 * must run, or time away would count as time online.
 */
#include "server/features/welfare.h"

#include "charge/rules/products.h"
#include "core/days.h"
#include "festival/rules/theme.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/activities.h"
#include "server/features/chat/notices.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/sign_in.h"
#include "welfare/rules/actions.h"

// Rewards for staying, for each day, for levels, and the month cards.

namespace vq::server
{

namespace
{

constexpr auto online = "online", sevenDays = "seven_day", growth = "growth";

struct OnlineRow {
    static constexpr auto table = "d_reward_online";

    std::string item_id;
    std::int64_t item_num = 1;
    int more_every = 0; // levels of the lord
    std::int64_t time = 0;

    // The list has room for one thing. The answer to who takes it tells all.
    Items also;
    // Amounts for each level may be fractions; the product is cut down to a whole number, so 0.5
    // at level 7 gives 3.
    std::map<std::string, double> each_level;

    // With item_num 5 and more_every 10, a lord of level 37 gets 5 + 3 = 8. A more_every of 0
    // means no growth, and is tested first to keep the division from failing.
    std::int64_t numFor(int level) const { return item_num + (more_every > 0 ? level / more_every : 0); }

    Items allFor(int level, int times) const
    {
        Items all = also;
        for (const auto& [id, more] : each_level)
            all[id] += static_cast<std::int64_t>(more * level);
        // Only the main item is multiplied by `times`; `also` and `each_level` are given once. It
        // is added, not set, because the same item may already stand in the list.
        all[item_id] += numFor(level) * times;
        return all;
    }

    static void fields(auto& f)
    {
        f("item_id", &OnlineRow::item_id, needed);
        f("item_num", &OnlineRow::item_num, needed);
        f("more_every", &OnlineRow::more_every);
        f("time", &OnlineRow::time, needed);
        f("also", &OnlineRow::also);
        f("each_level", &OnlineRow::each_level);
    }
};

// By day or by level.
struct RewardConditions : std::map<int, WelfareReward> {
    static constexpr auto table = "d_reward_conditions";
};
constexpr auto byDay = "1", byLevel = "2";

bool isToday(Call& call, std::int64_t moment)
{
    return dayOf(static_cast<double>(moment)) == dayOf(call);
}

// ---- For staying

// The course measures the seconds that he was there since he took the last one, up to `began`.
ActivityCourse& onlineCourse(Call& call)
{
    ActivityCourse& course = courseOf(call, online);
    const std::int64_t today = dayStart(static_cast<double>(call.now()));
    // A course from an earlier day starts over, with nothing taken and nothing measured. Who was
    // counted before midnight goes on from midnight: at 00:10 he has ten minutes. A course that
    // never began starts now, or a new lord would get the whole day so far.
    if (course.began < today)
        course = {.began = course.began > 0 ? today : call.now()};
    return course;
}

// While he was away nothing counted.
void comeBack(Call& call)
{
    constexpr std::int64_t exact = 60; // his last visit is known to the minute
    ActivityCourse& course = onlineCourse(call);
    // Adds only the stretch up to his last visit. With began 1000, last seen 1500 and now 5000 it
    // adds 560. If he was last seen before `began`, the clamp makes it 0.
    course.measure +=
        std::clamp<std::int64_t>(lastSeen(call, call.uid()) + exact, course.began, call.now()) - course.began;
    course.began = call.now();
}

std::vector<ActivityStep> onlineOf(Call& call)
{
    const ActivityCourse& course = onlineCourse(call);
    // What was measured before, plus the stretch still running since `began`.
    const std::int64_t there = course.measure + call.now() - course.began;
    const int level = call.mine<Lord>().lv;
    std::vector<ActivityStep> steps;
    for (const auto& [id, row] : call.table<OnlineRow>()) {
        const int index = std::stoi(id);
        // Steps are taken in order, counted from 1. Only the one after those taken shows his time;
        // the later ones stay at 0 until their turn.
        const bool isNext = index == std::ssize(course.taken) + 1;
        steps.push_back(stepOf(course, {.index = index,
                                        .target = row.time,
                                        .reached = isNext ? there : 0,
                                        .rewards = row.allFor(level, isDoubled(call) ? 2 : 1)}));
    }
    return steps;
}

// ---- For coming

// One a day. When he has all seven, the next day begins anew. The table names the gold for each of his levels.
ActivityCourse& dailyCourse(Call& call, std::size_t days)
{
    ActivityCourse& course = courseOf(call, sevenDays);
    // On the day of the last reward the full course stays, so the page still shows all as taken.
    // The first look on another day empties it, and day 1 is next again.
    if (course.taken.size() >= days && !isToday(call, course.lastTaken()))
        course = {};
    return course;
}

std::vector<ActivityStep> daysOf(Call& call)
{
    const RewardConditions& rows = call.table<RewardConditions>().at(byDay);
    const ActivityCourse& course = dailyCourse(call, rows.size());
    std::vector<ActivityStep> steps;
    for (const auto& [day, row] : rows) {
        const bool isNext = day == std::ssize(course.taken) + 1;
        // A copy, since the gold is multiplied below and the table's row has to stay as it is:
        // 1000 gold at level 20 becomes 20000.
        Items rewards = row.reward;
        if (const auto gold = rewards.find("G"); gold != rewards.end())
            gold->second *= call.mine<Lord>().lv;
        // Ready only if it is the next day in the row and nothing was taken today, which holds him
        // to one a day.
        steps.push_back(stepOf(
            course, {.index = day, .reached = isNext && !isToday(call, course.lastTaken()), .rewards = rewards}));
    }
    return steps;
}

// ---- For levels

std::vector<ActivityStep> levelsOf(Call& call)
{
    // The level serves as index as well as target, so a claim names the level itself. These may be
    // taken in any order, as none waits for the one before.
    std::vector<ActivityStep> steps;
    for (const auto& [level, row] : call.table<RewardConditions>().at(byLevel))
        steps.push_back(
            stepOf(courseOf(call, growth),
                   {.index = level, .target = level, .reached = call.mine<Lord>().lv, .rewards = row.reward}));
    return steps;
}

// ---- Month cards

// By the number of their product.
struct MonthCards {
    static constexpr auto block = "monthCards";

    struct Term {
        std::int64_t ends = 0, taken = 0; // when, and when he took his last share
        static void fields(auto& f)
        {
            f("ends", &Term::ends);
            f("taken", &Term::taken);
        }
    };
    std::map<std::string, Term> terms;

    static void fields(auto& f) { f("terms", &MonthCards::terms); }
};
constexpr auto normalCard = "1001", vipCard = "1002";

std::int64_t untilTomorrow(Call& call)
{
    return nextDayStart(static_cast<double>(call.now())) - call.now();
}

MonthCard cardOf(Call& call, const std::string& product)
{
    constexpr std::int64_t renewable = 3 * secondsADay;
    // Asking for a product that he never had adds an empty term. Its end of 0 lies in the past, so
    // the card counts as not running and can be bought.
    const MonthCards::Term term = call.mine<MonthCards>().terms[product];
    const Product& sold = call.table<Product>().at(product);
    MonthCard card{.can_buy = term.ends - call.now() <= renewable,
                   .list = {.Android_id = sold.Android_id,
                            .price = sold.price,
                            .diamond = sold.diamond,
                            .usual_giving_diamond = sold.usual_giving_diamond,
                            .duration_time = sold.duration_time,
                            .item = sold.item,
                            .D_daily = sold.item.contains("D") ? sold.item.at("D") : 0}};
    // The end is told only while the card runs; takeShare reads a missing end as not purchased.
    if (term.ends > call.now())
        card.end_time = std::optional(term.ends);
    if (card.end_time.get() && isToday(call, term.taken)) {
        card.is_get = 1;
        card.next_time = untilTomorrow(call);
    }
    return card;
}

Items takeShare(Call& call, const std::string& product)
{
    const MonthCard card = cardOf(call, product);
    call.require(card.end_time->has_value(), "word_NotPurchase");
    call.require(card.waits(call.now()), "claim_taken");
    // This mark makes cardOf tell the share as taken for the rest of the day. It is written after
    // the checks above, which look at the old one.
    call.mine<MonthCards>().terms[product].taken = call.now();
    call.grant(card.list.item);
    return card.list.item;
}

// ---- All of it

int codeOf(const ActivityStep& step, bool isNext)
{
    // Ready is tested before isNext, so `next` is left for the one step whose turn it is but which
    // can't be taken yet.
    return step.state == StepState::taken   ? WelfareCode::taken
           : step.state == StepState::ready ? WelfareCode::ready
           : isNext                         ? WelfareCode::next
                                            : WelfareCode::locked;
}

template <class Reward>
void fill(InTurn<Reward>& told, const std::vector<ActivityStep>& steps, std::int64_t untilNext, auto&& rewardOf)
{
    // The number of steps taken doubles as the number of the last one, as they go in order from 1:
    // with two taken, step 3 is next.
    told.id = static_cast<int>(std::ranges::count(steps, StepState::taken, &ActivityStep::state));
    for (const ActivityStep& step : steps) {
        Reward reward = rewardOf(step);
        reward.get = codeOf(step, step.index == told.id + 1);
        if (reward.get == WelfareCode::next)
            told.next_time = untilNext;
        told.list.set(step.index, reward);
    }
}

std::int64_t untilOnline(const std::vector<ActivityStep>& steps)
{
    // The first locked step tells the wait: a target of 600 with 240 reached leaves 360. With
    // nothing locked there is no wait, so 0.
    const auto next = std::ranges::find(steps, StepState::locked, &ActivityStep::state);
    return next == steps.end() ? 0 : next->target - next->reached.value_or(0);
}

Welfare welfareOf(Call& call)
{
    Welfare all;
    const auto stay = onlineOf(call);
    all.online_reward.doubled = isDoubled(call);
    fill(all.online_reward, stay, untilOnline(stay), [&](const ActivityStep& step) {
        // The page names only the main item and its plain number; the doubling is told by the flag
        // above, and take tells all that was given.
        const OnlineRow& row = call.table<OnlineRow>().at(std::to_string(step.index));
        return OnlineReward{.item_id = row.item_id, .item_num = row.numFor(call.mine<Lord>().lv), .time = row.time};
    });
    fill(all.seven_day, daysOf(call), untilTomorrow(call),
         [](const ActivityStep& step) { return WelfareReward{.condition = step.index, .reward = step.rewards}; });
    // In this list the code `next` marks a level already taken. An unreached one is told as
    // locked, which is why codeOf gets false.
    for (const ActivityStep& step : levelsOf(call))
        all.lgu_award.list.set(step.index,
                               {.get = step.state == StepState::taken ? WelfareCode::next : codeOf(step, false),
                                .condition = step.index,
                                .reward = step.rewards});
    all.month_card = cardOf(call, normalCard);
    all.month_card2 = cardOf(call, vipCard);
    return all;
}

WelfareTaken take(Call& call, const WelfareOrder& order)
{
    const int index = order.index.value_or(0);
    WelfareTaken got;
    switch (order.type) {
    case WelfareKind::online: {
        ActivityCourse& course = onlineCourse(call);
        got.item_list = claimStep(call, course, onlineOf(call), index);
        Items coins = coinsOfTheDay(call);
        // Granted before the merge, which moves entries out of `coins`.
        call.grant(coins);
        got.item_list.merge(coins);
        // Only after the claim has been checked against the old time does the clock go back to 0.
        // Time beyond the target isn't carried over, so the next step needs its full time.
        course.measure = 0;
        course.began = call.now();
        got.next_time = untilOnline(onlineOf(call));
        call.note("online_reward", std::to_string(index));
        break;
    }
    case WelfareKind::day:
        // daysOf may empty a finished course first; that is the same stored course which is handed
        // over here.
        got.item_list = claimStep(call, courseOf(call, sevenDays), daysOf(call), index);
        got.next_time = untilTomorrow(call);
        break;
    case WelfareKind::growth:
        got.item_list = claimStep(call, courseOf(call, growth), levelsOf(call), index);
        break;
    case WelfareKind::card:
    case WelfareKind::vipCard:
        got.item_list = takeShare(call, order.type == WelfareKind::card ? normalCard : vipCard);
        got.next_time = untilTomorrow(call);
    }
    got.id = order.index;
    return got;
}

}

void renewMonthCard(Call& call, const std::string& product, std::int64_t seconds)
{
    std::int64_t& ends = call.mine<MonthCards>().terms[product].ends;
    // A running card is prolonged from its end, a lapsed or new one from now. At 3000 with 2000
    // seconds more, an end of 5000 becomes 7000 and an end of 1000 becomes 5000. `taken` is left
    // alone, so renewing gives no second share that day.
    ends = std::max(ends, call.now()) + seconds;
    raiseNotice(call, {.type = SYSTEM_MSG_TYPE::GAIN_MONTH_CARD});
}

void addWelfare(Actions& actions)
{
    actions.common<SignInSteps>()->push_back(comeBack);
    actions.on(action::viewWelfare, welfareOf);
    actions.on(action::viewMonthCard, [](Call& call) { return MonthCardTold{cardOf(call, normalCard)}; });
    actions.on(action::takeWelfare, take);
}

}
