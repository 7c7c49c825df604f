/*
 * Runs festivals by the clock alone, without a timer: roundNow works out the current round, and
 * both the shared Fair and a lord's ThemeActivity carry a round number and start anew when it no
 * longer fits. festivalOf does the main work, in a fixed order: catch up on the pastime, begin a
 * new round, count deeds, enter the lord's total in the Fair, then rank. The lord's figures are
 * worked out from recorded deeds each time, so it can run as often as needed without counting
 * twice. Handlers go through openFestival, which first checks that the feature is open.
 */
#include "festival/rules/actions.h"

#include "core/days.h"
#include "hub/rules/gifts.h"
#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"
#include "task/rules/measures.h"

#include <numeric>

// One festival follows the other from the world's opening on, with the themes in turn. A lord's own part of it begins
// anew with each; what all have collected together is kept once.

namespace vq::server
{

namespace
{

// A festival runs for 14 days and leaves 3 more for claiming, so a new one starts every 17 days.
// Mount boxes are sold from 7 days after the start.
constexpr std::int64_t lasts = 14 * secondsADay, claims = 3 * secondsADay, boxesFrom = 7 * secondsADay;

struct Round {
    std::int64_t number = 0, start = 0;
    std::int64_t end() const { return start + lasts; }
    // Also the moment at which the next round starts, so there is no gap between two.
    std::int64_t closes() const { return end() + claims; }
};

// The first festival began with the world. Its start is written down once, so that it stays when a prepared account
// makes the world older.
struct Calendar {
    static constexpr auto block = "fairCalendar";
    std::int64_t first = 0;
    static void fields(auto& f) { f("first", &Calendar::first); }
};

Round roundNow(Call& call)
{
    // A reference into the shared calendar, so the assignment below writes the start down for
    // everybody.
    std::int64_t& opening = call.shared<Calendar>().first;
    if (opening == 0)
        opening = dayStart(double(worldOpening(call)));
    // Whole division: on day 40 after the opening, 40 / 17 gives round 2, which started on day 34,
    // ends on day 48 and closes on day 51.
    const std::int64_t number = (call.now() - opening) / (lasts + claims);
    return {number, opening + number * (lasts + claims)};
}

// What the tasks of a kind count.
struct Measure {
    int kind;
    const char *deed, *what;
};
// The kind is the key of a theme's task, the two texts are what call.deeds is asked for. A kind
// without a row, such as 8, is never updated by measure.
constexpr Measure measures[] = {{1, "union_member", ""},  {2, "stage_battle", ""},   {3, "arena", ""},
                                {4, "isres_atk", "win"},  {5, "expedition", "win"},  {6, "union_technology", ""},
                                {7, "payment", ""},       {9, "spend_diamonds", ""}, {10, "union_boss", ""},
                                {11, "tower_battle", ""}, {12, "ruins", "win"},      {13, "mount_train", ""}};

// What all have collected.
struct Fair {
    static constexpr auto block = "fair";

    // Rounds count from 0, so -1 fits none and the first fairOf sets the fair up.
    std::int64_t round = -1;
    std::map<std::string, std::int64_t> collected; // by uid
    std::map<std::string, int> likes;
    std::vector<ThemeNews> log; // the newest first

    std::int64_t sum() const
    {
        // The start value is 64 bits wide on purpose: accumulate adds in its type, and a plain 0
        // would cut the sum down to int.
        return std::accumulate(collected.begin(), collected.end(), std::int64_t(0),
                               [](std::int64_t all, const auto& his) { return all + his.second; });
    }

    static void fields(auto& f)
    {
        f("round", &Fair::round);
        f("collected", &Fair::collected);
        f("likes", &Fair::likes);
        f("log", &Fair::log);
    }
};

Fair& fairOf(Call& call)
{
    Fair& fair = call.shared<Fair>();
    // Replaces everything at once, so totals, likes and log of the last round go together.
    if (const std::int64_t now = roundNow(call).number; fair.round != now)
        fair = {.round = now};
    return fair;
}

void tellOf(Call& call, Fair& fair, const std::string& uid, std::int64_t num)
{
    // The number itself picks the wording, from keys 4 to 6: 10 % 3 is 1, which gives key 5.
    constexpr std::size_t longest = 10, wordings = 3, firstOfThem = 4;
    fair.log.insert(
        fair.log.begin(),
        {.key = int(firstOfThem + std::size_t(num) % wordings), .name = call.of<Lord>(uid).name, .num = num});
    // One entry came in, so taking one out is enough to keep to ten.
    if (fair.log.size() > longest)
        fair.log.pop_back();
}

// A turn brings about as much as an hour of play, so that a player who plays for an hour a day can be among the first.
void collect(Call& call, Dice& dice)
{
    constexpr std::int64_t least = 9, spread = 19;
    // The dice are used before the time is checked, so a turn takes its rolls whether or not it
    // counts.
    const std::int64_t found = least + std::int64_t(dice.roll(spread));
    const bool isTold = dice.happens(0.1);
    // Nothing is collected in the days for claiming, so the ranking holds still while rewards are
    // taken.
    if (call.now() >= roundNow(call).end())
        return;
    Fair& fair = fairOf(call);
    fair.collected[call.uid()] += found;
    if (isTold)
        tellOf(call, fair, call.uid(), found);
}
const Pastime collecting{.name = "festival", .timesADay = 2, .turn = collect};

// ---- A lord's part of it

std::string clockText(int secondsIntoDay)
{
    // 45000 seconds become 12:30.
    return fmt::format("{:02}:{:02}", secondsIntoDay / 3600, secondsIntoDay / 60 % 60);
}

void beginAnew(Call& call, ThemeActivity& festival, const Round& round)
{
    const auto& themes = call.table<Theme>();
    // The themes take turns by the round's number: with three themes, round 5 gets the third, as 5
    // % 3 is 2. The table needs at least one row.
    const auto theme = std::next(themes.begin(), round.number % std::int64_t(themes.size()));
    takeOver(festival, ThemeActivity{});
    festival.round = round.number;
    festival.theme_id = theme->id;
    // The coin is entered even with none held, because collectedBy goes by the coins listed here
    // and would otherwise miss it.
    festival.state.coins.set(theme->row.coin, 0);
    festival.time_arr = {{round.start, round.end(), round.closes()}, theme->id};
    for (const auto& [kind, steps] : theme->row.task) {
        festival.task_time_arr[kind] = {round.start, round.end(), round.closes()};
        // An empty entry is what tells measure that this kind counts in the current theme.
        festival.state.task.set(kind, {});
    }
    festival.rank_time = {round.start, round.end(), round.closes()};
    festival.king_start = round.start, festival.king_end = round.end();
    // Takes the first and last start, so the rule must have at least one.
    const std::vector<int>& gifts = giftRule(call.tables()).starts;
    festival.king_s_1 = clockText(gifts.front()), festival.king_s_2 = clockText(gifts.back());
    if (theme->row.eggs)
        festival.eggs_start = round.start, festival.eggs_end = round.closes(); // hammers can be won to the last
    if (!theme->row.mount_box_price.empty())
        festival.shop1 = {round.start + boxesFrom, round.end()};
}

// What he did while the festival ran, whenever somebody looks.
std::int64_t doneIn(Call& call, const ThemeTimes& time, std::string_view deed, std::string_view what)
{
    // Deeds since the start less those since the end: 30 and 5 make 25. While the festival runs
    // the second number is 0, and afterwards the difference no longer grows, so late deeds don't
    // count.
    return call.deeds(deed, what, time.start_time) - call.deeds(deed, what, time.end_time);
}

void measure(Call& call, ThemeActivity& festival)
{
    for (const Measure& it : measures)
        if (festival.state.task.contains(it.kind)) {
            ThemeProgress progress = festival.state.task.get(it.kind);
            progress.num = doneIn(call, festival.time_arr.get(), it.deed, it.what);
            festival.state.task.set(it.kind, std::move(progress));
        }
}

std::int64_t collectedBy(Call& call, const ThemeActivity& festival)
{
    std::int64_t all = 0;
    // Counts coins found, not coins held, so spending them costs nobody a place.
    for (const auto& [coin, held] : festival.state.coins)
        all += doneIn(call, festival.time_arr.get(), foundCoins, coin);
    return all;
}

void rank(Call& call, ThemeActivity& festival, const Fair& fair)
{
    std::vector<std::pair<std::int64_t, std::string>> order;
    for (const auto& [uid, num] : fair.collected)
        order.emplace_back(-num, uid);
    std::ranges::sort(order);
    // Starts from a copy of the old ranking and clears only what is worked out here, so other
    // fields such as like_num stay.
    ThemeRanking ranking = festival.base_data.get();
    ranking.rank.clear();
    ranking.my_rank = 0;
    ranking.num = 0;
    for (std::size_t place = 0; place < order.size(); ++place) {
        const auto& [num, uid] = order[place];
        // A my_rank of 0 remains for a lord who has collected nothing. The number is turned
        // positive again.
        if (uid == call.uid())
            ranking.my_rank = int(place) + 1, ranking.num = -num;
        // Goes on instead of stopping, so that a lord below the listed places still learns his
        // own.
        if (place >= std::size_t(rankedPlaces))
            continue;
        const Lord& lord = call.of<Lord>(uid);
        const Guild* guild = guildOf(call, uid);
        const auto likes = fair.likes.find(uid);
        ranking.rank.push_back({.uid_w = uid,
                                .name = lord.name,
                                .g_name = guild ? guild->name : "",
                                .head = lord.head,
                                .num = -num,
                                .like = likes == fair.likes.end() ? 0 : likes->second});
    }
    festival.base_data = std::move(ranking);
}

// As it is now.
ThemeActivity& festivalOf(Call& call)
{
    // Comes before the ranking, so that turns due since the last look are already in it.
    catchUp(call, collecting);
    const Round round = roundNow(call);
    ThemeActivity& festival = call.mine<ThemeActivity>();
    if (festival.round != round.number)
        beginAnew(call, festival, round);
    measure(call, festival);
    Fair& fair = fairOf(call);
    // Without this check the index below would create an entry of 0, and lords who collected
    // nothing would fill the ranking.
    if (const std::int64_t collected = collectedBy(call, festival); collected > 0) {
        // Puts the new total in and gets the old one out. After 90, a total of 120 is told as 30
        // more; looking again gives 0 and tells nothing.
        const std::int64_t more = collected - std::exchange(fair.collected[call.uid()], collected);
        if (more > 0)
            tellOf(call, fair, call.uid(), more);
    }
    festival.sum = fair.sum();
    festival.log = fair.log;
    rank(call, festival, fair);
    return festival;
}

// Refuses whoever isn't far enough, and what is over.
ThemeActivity& openFestival(Call& call)
{
    call.require(isFeatureOpen(call, "THEME_ACTIVITY"), "notUnlock_activity");
    return festivalOf(call);
}

// ---- Luck

InTheEgg breakEgg(Call& call, const BreakEgg& egg)
{
    constexpr std::size_t longest = 12;
    const ThemeActivity& festival = openFestival(call);
    call.require(festival.eggs_start <= call.now() && call.now() < festival.eggs_end, "activity_alreadyEnd");
    std::vector<EggPrize> prizes;
    // Only prizes for the kind of egg broken take part in the draw.
    for (const auto& [id, prize] : call.table<EggPrize>())
        if (prize.type == int(egg.type))
            prizes.push_back(prize);
    call.require(!prizes.empty());
    const InTheEgg got{drawByOdds(prizes).reward};
    breakThemeEgg(call, egg, got);
    auto& log = call.mine<EggLog>().log;
    log.insert(log.begin(), {got.reward, egg.type});
    if (log.size() > longest)
        log.pop_back();
    return got;
}

// Valuable slots, such as diamonds, come up a fifth as often as the others.
WheelStop turnWheel(Call& call)
{
    // Diamonds count as valuable from 100 on. With six usual slots and two rare ones the weights
    // add up to 64, so each rare slot comes up once in 32 turns.
    constexpr int usual = 10, rare = 2;
    constexpr std::int64_t muchMoney = 100;
    openFestival(call);
    const std::vector<Items>& slots = call.need(themeOf(call)).lottery;
    const Items& prize =
        drawByOdds(slots, [](const Items& it) { return it.contains("D") && it.at("D") >= muchMoney ? rare : usual; });
    WheelStop stop;
    stop.reward_list = prize;
    // The place is worked out from the prize's address, so prize must stay a reference into slots;
    // a copy would give a senseless number. Places count from 1.
    stop.index = int(&prize - slots.data()) + 1;
    turnThemeWheel(call, {}, stop);
    return stop;
}

Claimed buy(Call& call, const BuyInTheme& order)
{
    const ThemeActivity& festival = openFestival(call);
    // Only mount boxes have a window of their own, the second week; other goods aren't checked
    // against the time here.
    if (order.type == ThemeShopType::mountBox)
        call.require(festival.shop1.start < call.now() && call.now() < festival.shop1.end, "activity_alreadyEnd");
    const Claimed got{themeGoods(call, order)};
    buyInTheme(call, order, got);
    return got;
}

Liked like(Call& call, const OfRanked& whom)
{
    ThemeActivity& festival = openFestival(call);
    const auto& ranked = festival.base_data->rank;
    // Only lords in the list can be liked, so those below the listed places are refused.
    call.require(std::ranges::find(ranked, whom.uid_w, &ThemeRanking::Lord::uid_w) != ranked.end());
    likeInTheme(call, whom);
    // Kept with the fair, so everybody sees it. The ranking was made before this, so it shows the
    // new like at the next look.
    ++fairOf(call).likes[whom.uid_w];
    return {festival.base_data->like_num};
}

Claimed reward(Call& call, const OfThemeStep& which)
{
    // Brings the progress up to date before the step is looked up and claimed.
    openFestival(call);
    const Claimed got{themeStep(call, which).reward};
    claimThemeStep(call, which, got);
    return got;
}

// So many days after a harvest fair began. On its first day he has done something for each kind of task, and has got
// all that the fair takes.
Actions::Handler atTheFair(int day)
{
    return [day](Call& call) {
        // Four whole rounds of 17 days make 68, so the day within the round depends on the
        // parameter alone.
        constexpr int fourFestivals = 4 * int((lasts + claims) / secondsADay);
        call.begin("lord60");
        ageWorld(call, fourFestivals + day);
        // Acts as if it were the fair's first day. festivalOf comes first in there, so that the
        // lord's part has begun before he gets anything.
        call.as(call.uid(), call.now() - day * secondsADay, [](Call& his) {
            festivalOf(his);
            his.grant({{"S_HAMMER", 300}, {"G_HAMMER", 20}, {"MTIT2", 60}});
            for (const Measure& it : measures)
                his.note(it.deed, it.what, 25);
        });
    };
}

}

void addFestival(Actions& actions)
{
    // Uses festivalOf and not openFestival, since a lord who isn't far enough for the festival
    // must still be able to enter.
    actions.onEnter([](Call& call) { festivalOf(call); });
    actions.block<ThemeActivity>();
    actions.on(action::viewFestival, [](Call& call) { openFestival(call); });
    actions.on(action::claimThemeStep, reward);
    actions.on(action::buyInTheme, buy);
    actions.on(action::breakEgg, breakEgg);
    actions.on(action::viewEggLog, [](Call& call) { return call.mine<EggLog>(); });
    actions.on(action::turnThemeWheel, turnWheel);
    actions.on(action::takeThemePlace, [](Call& call) {
        // Brings the ranking up to date before a reward is taken for a place in it.
        openFestival(call);
        takeThemePlace(call);
    });
    actions.on(action::likeInTheme, like);

    actions.prepared("fairgoer", atTheFair(0));
    // Day 8 lies past the 7 days after which mount boxes are sold, while the fair still runs.
    actions.prepared("fairgoer_week2", atTheFair(8));
    actions.prepared("fairgoer_late", atTheFair(15)); // it is over, and its rewards are given out
}

}
