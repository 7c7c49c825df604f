/*
 * Works out what the player can claim, buy, win or admire at a festival, and books it in the
 * ledger. The rules find the theme's row through the player's `theme_id`, check the request, and
 * then pay, grant and mark. For steps, shops, eggs and the wheel the goods granted are those in
 * the server's answer, while places and likes are paid from the table. Marks and counters live in
 * ThemeActivity, where the next request finds them.
 */
#include "festival/rules/theme.h"

#include "core/days.h"
#include "task/rules/measures.h"

namespace vq
{

namespace
{

// Rows count from 1 on the wire.
template <class T>
const T& rowAt(Ledger& me, const std::vector<T>& rows, int number)
{
    // With three rows, 1 to 3 give a row, while 0 and 4 hand `need` a null.
    return me.need(number >= 1 && number <= std::ssize(rows) ? &rows[std::size_t(number - 1)] : nullptr);
}

const Theme& running(Ledger& me)
{
    return me.need(themeOf(me), "activity_alreadyEnd");
}

void change(ThemeActivity& festival, FunctionRef<void(ThemeRanking&)> step)
{
    // The step works on a copy that is assigned once, so the observable gets one finished ranking
    // and not a series of partial ones.
    ThemeRanking ranking = festival.base_data.get();
    step(ranking);
    festival.base_data = std::move(ranking);
}

Items times(Items items, int count)
{
    for (auto& [id, num] : items)
        num *= count;
    return items;
}

// Seconds into the day of "12:30"; nothing for what isn't a time.
std::optional<std::int64_t> clockTime(const std::string& text)
{
    constexpr int hour = 3600, minute = 60;
    const std::size_t colon = text.find(':');
    if (colon == std::string::npos)
        return {};
    // atoi stops at the colon, so "12:30" gives 12 * 3600 + 30 * 60 = 45000.
    return std::int64_t(std::atoi(text.c_str())) * hour + std::int64_t(std::atoi(text.c_str() + colon + 1)) * minute;
}

}

const std::vector<ThemeStep>& Theme::steps(int kind) const
{
    // Static, because a reference to it is returned for a kind that the theme has no steps for.
    static const std::vector<ThemeStep> none;
    const auto found = task.find(kind);
    return found == task.end() ? none : found->second;
}

const ThemeTimes& ThemeActivity::timesOf(int kind) const
{
    const auto own = task_time_arr.find(collection);
    return kind == collection && own != task_time_arr.end() ? own->second : time_arr.get();
}

std::int64_t ThemeActivity::turnsAfter(std::int64_t now) const
{
    const ThemeTimes& goal = timesOf(collection);
    // 0 stands for "none yet", and unset moments are 0 too, so they are never later than now. At
    // 100, moments of 90, 100, 180 and 250 give 180: the present moment itself doesn't count.
    std::int64_t next = 0;
    for (const std::int64_t moment : {time_arr->end_time, time_arr->reward_time, goal.end_time, goal.reward_time,
                                      rank_time.start_time, rank_time.reward_time, rank_time.end_time, eggs_start,
                                      eggs_end, king_start, king_end, shop1.start, shop1.end})
        if (moment > now && (next == 0 || moment < next))
            next = moment;
    return next;
}

const Theme* themeOf(Ledger& me)
{
    return me.table<Theme>().find(me.mine<ThemeActivity>().theme_id);
}

Items coinsOfTheDay(Ledger& me)
{
    const Theme* theme = themeOf(me);
    // The test for a null theme has to come first, since the others read through it.
    const bool comes = theme && theme->daily > 0 && me.mine<ThemeActivity>().time_arr->runs(me.now()) &&
                       isFeatureOpen(me, "THEME_ACTIVITY");
    return comes ? Items{{theme->coin, theme->daily}} : Items();
}

Claimable themeStep(Ledger& me, const OfThemeStep& which)
{
    const ThemeActivity& festival = me.mine<ThemeActivity>();
    const ThemeStep& step = rowAt(me, running(me).steps(which.type), which.index);
    const ThemeProgress progress = festival.state.task.get(which.type);
    const auto got = progress.got.find(which.index);
    // For the common goal the progress is the world's sum, but the marks of what was taken are
    // still the player's own.
    return {.reward = step.reward,
            .progress = which.type == collection ? festival.sum.get() : progress.num,
            .goal = step.condition,
            .taken = got != progress.got.end() && got->second == ThemeProgress::claimed};
}

void claimThemeStep(Ledger& me, const OfThemeStep& which, const Claimed& got)
{
    // The step is read before it is marked, so that `claim` sees whether it was taken earlier.
    // Only then is `got` set to 2 for this index, and the whole entry written back.
    Claimable step = themeStep(me, which);
    step.reward = got.reward_list;
    claim(me, step);
    auto& tasks = me.mine<ThemeActivity>().state.task;
    ThemeProgress progress = tasks.get(which.type);
    progress.got[which.index] = ThemeProgress::claimed;
    tasks.set(which.type, std::move(progress));
}

Items themeGoods(Ledger& me, const BuyInTheme& order)
{
    const Theme& theme = running(me);
    if (order.type != ThemeShopType::mountBox)
        return rowAt(me, order.type == ThemeShopType::store ? theme.store : theme.mount_store, order.id).sell_item;
    const MountBox& box = rowAt(me, theme.mount_box_price, order.id);
    Items all = times(box.item_receive, order.num);
    // An item may be in both lists, so the gift is added to what is there: three boxes of {A: 1}
    // with a gift of {A: 1, B: 2} give {A: 6, B: 6}.
    for (const auto& [id, num] : box.gift)
        all[id] += num * order.num;
    return all;
}

void buyInTheme(Ledger& me, const BuyInTheme& order, const Claimed& got)
{
    const Theme& theme = running(me);
    ThemeState& state = me.mine<ThemeActivity>().state;
    if (order.type == ThemeShopType::mountBox) {
        // Checked before paying, as the number of boxes goes into the price. Boxes have no limit
        // per festival, so no counter is kept for them.
        me.require(order.num >= 1 && order.num <= mostBoxesAtOnce);
        me.pay({{"D", rowAt(me, theme.mount_box_price, order.id).price}}, order.num);
    } else {
        const bool isStore = order.type == ThemeShopType::store;
        const ThemeGood& good = rowAt(me, isStore ? theme.store : theme.mount_store, order.id);
        auto& bought = isStore ? state.shop : state.shop2;
        me.require(order.num == 1);
        // With a limit of 2, counts of 0 and 1 pass and 2 is refused. The count goes up by one,
        // which fits because `num` must be 1 here.
        me.require(bought.get(order.id) < good.limit, "shop_sold_out");
        me.pay(good.consume_item);
        bought.set(order.id, bought.get(order.id) + 1);
    }
    me.grant(got.reward_list);
}

const char* hammerFor(Egg egg)
{
    return egg == Egg::silver ? "S_HAMMER" : "G_HAMMER";
}

void breakThemeEgg(Ledger& me, const BreakEgg& egg, const InTheEgg& got)
{
    // hammerFor takes whatever isn't silver for gold, so any other number must be stopped before
    // paying.
    me.require(egg.type == Egg::silver || egg.type == Egg::gold);
    me.pay({{hammerFor(egg.type), hammersForAnEgg}});
    me.grant(got.reward);
}

void turnThemeWheel(Ledger& me, const NoParams&, const WheelStop& stop)
{
    const Theme& theme = running(me);
    me.pay({{theme.coin, theme.consume}});
    me.grant(stop.reward_list);
}

Claimable themePlace(Ledger& me)
{
    const Theme& theme = running(me);
    const ThemeActivity& festival = me.mine<ThemeActivity>();
    const ThemeRanking& ranking = festival.base_data.get();
    // The shorter of the two lists decides: with ten rows in the table, place 11 gets nothing. A
    // rank of 0 is no place.
    const bool isRanked =
        ranking.my_rank >= 1 && ranking.my_rank <= std::min<int>(rankedPlaces, int(theme.rank.size()));
    return {.reward = isRanked ? theme.rank[std::size_t(ranking.my_rank - 1)] : Items(),
            .progress = isRanked && me.now() >= festival.rank_time.reward_time,
            .taken = ranking.reward == ThemeProgress::claimed};
}

void takeThemePlace(Ledger& me)
{
    claim(me, themePlace(me));
    change(me.mine<ThemeActivity>(), [](ThemeRanking& it) { it.reward = ThemeProgress::claimed; });
}

void likeInTheme(Ledger& me, const OfRanked& whom)
{
    const Theme& theme = running(me);
    ThemeActivity& festival = me.mine<ThemeActivity>();
    me.require(me.now() >= festival.rank_time.reward_time && me.now() < festival.rank_time.end_time,
               "RL_activity_tips5");
    me.require(festival.base_data->like_num < theme.like_limit, "theme_no_likes");
    me.grant(theme.like_reward);
    change(festival, [&](ThemeRanking& it) {
        ++it.like_num;
        // The comparison counts as 1 for the lord who is admired and as 0 for the others.
        for (ThemeRanking::Lord& lord : it.rank)
            lord.like += lord.uid_w == whom.uid_w;
    });
}

NextGift nextKingGift(const ThemeActivity& festival, std::int64_t now)
{
    constexpr std::int64_t stays = 900;
    const std::int64_t midnight = dayStart(double(now));
    // Tomorrow is looked at too, for when both of today's gifts are over. The first match is
    // returned, so `king_s_1` has to be the earlier time. With "12:00" and "18:00", 12:10 gives
    // the gift that stands until 12:15, 12:20 gives 18:00, and 20:00 gives 12:00 of the next day.
    // Texts that aren't times, and starts at or after `king_end`, are passed over.
    for (const std::int64_t day : {midnight, midnight + secondsADay})
        for (const std::string& text : {festival.king_s_1, festival.king_s_2}) {
            const auto time = clockTime(text);
            if (!time || day + *time >= festival.king_end)
                continue;
            if (const std::int64_t start = day + *time; now < start)
                return {false, start};
            else if (now < start + stays)
                return {true, start + stays};
        }
    return {};
}

}
