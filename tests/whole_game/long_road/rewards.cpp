/*
 * Collects what the traveller has earned, opens his bag and summons heroes. The claims share one
 * pattern: a test tells whether something waits, then lord.act sends the request and lets time
 * pass until it is answered. Answers can change the very lists that are being walked, so the
 * functions either copy such a list first or return after one deed. claimRewards runs the claims
 * in a fixed order, with the tasks ahead of the rest; emptyBag and visitTavern stand on their own.
 */
#include "traveller.h"

#include "bag/model/item_mgr.h"
#include "daily_task/model/daily_mgr.h"
#include "gift/model/gift_mgr.h"
#include "interior/model/interior_mgr.h"
#include "launch/model/launch_mgr.h"
#include "lord/model/lord_mgr.h"
#include "mail/model/mail_mgr.h"
#include "seven_day/model/seven_day_mgr.h"
#include "surprise/model/box_mgr.h"
#include "task/model/task_mgr.h"
#include "tavern/model/summon_mgr.h"
#include "vip/model/vip_mgr.h"
#include "welfare/model/activity_mgr.h"
#include "welfare/model/feast_mgr.h"

namespace vq
{

namespace
{

// False when no task waits for him.
bool takeNextTask(Traveller& lord)
{
    TaskMgr& tasks = lord.get<TaskMgr>();
    // Story tasks go before growth tasks, and one call deals with one task only.
    for (const BindableArray<Task>* list : {&tasks.story, &tasks.growth})
        for (const auto& [key, task] : *list) {
            // An offered task that still has an opening time is left alone, unless it counts as
            // complete.
            const bool offered = task.state == TaskStep::offered && task.opensAt == 0;
            if (!offered && !task.isComplete())
                continue;
            const auto request = offered ? &TaskMgr::acceptTaskRequest : &TaskMgr::getTaskRewardRequest;
            // Copied, because the answer may remove the task that key belongs to. For the same
            // reason the function returns right after the deed and doesn't go on with the loop.
            const std::string id = key;
            // Only success calls then. After a refusal nothing ends the wait, so await gives up
            // with an exception.
            lord.act((offered ? "accept " : "task ") + id, [&](Owner& owner, Traveller::Then then) {
                (tasks.*request)(id, owner, [then](bool success) { success ? then() : void(); });
            });
            return true;
        }
    return false;
}

// Tasks are claimed before the boxes, and dailyBox is asked only afterwards, so a box that the
// tasks have just made ready is opened in the same call. The ids of boxes must be numbers, or
// std::stoi throws.
void claimDaily(Traveller& lord)
{
    DailyTaskMgr& daily = lord.get<DailyTaskMgr>();
    if (!lord.has("TASK_DAILY") || !daily.bolGetDailyTaskReward())
        return;
    for (const auto& [id, task] : lord.me().table<DailyTask>())
        if (task.listed() && daily.stateOf(id) == DailyState::done)
            lord.act("daily " + id, daily.getDailyTaskReward, {id});
    for (const auto& [id, box] : lord.me().table<DailyBox>())
        if (dailyBox(lord.me(), std::stoi(id)).ready())
            lord.act("daily box " + id, daily.getDailyTaskBox, {std::stoi(id)});
}

void claimSevenDays(Traveller& lord)
{
    SevenDayTaskMgr& events = lord.get<SevenDayTaskMgr>();
    for (const auto& [id, task] : lord.me().table<SevenDayTask>())
        if (events.canClaim(task))
            lord.act("seven-day " + id, events.getReward, SevenDayOrder::of(task));
    // Boxes count from 1. A flag whose course has no day yet is skipped, but it still needs its
    // row in the table, since at throws without one.
    for (const int flag : sevenDayFlags) {
        const auto boxes = std::ssize(lord.me().table<SevenDayBoxes>().at(std::to_string(flag)).list);
        for (int box = 1; box <= boxes && events.course(flag).day > 0; ++box)
            if (sevenDayBox(lord.me(), {flag, box}).ready())
                lord.act("seven-day box", events.getBoxReward, {flag, box});
    }
}

void emptyLetters(Traveller& lord)
{
    MailMgr& mail = lord.get<MailMgr>();
    for (const MSG_TYPE type : {MSG_TYPE::SYSTEM, MSG_TYPE::GROUP, MSG_TYPE::ACTIVITY}) {
        // A copy, so that letters may change or go while their things are taken.
        const auto letters = mail.box.of(type);
        for (const auto& [key, letter] : letters)
            if (letter.holdsThings())
                lord.act("letter:" + letter.preview, mail.getMailReward, {{key, type}});
    }
}

// Who comes every day rises in VIP without paying.
void takeVipGifts(Traveller& lord)
{
    if (!lord.has("VIPGIFT"))
        return;
    VipMgr& vips = lord.get<VipMgr>();
    // Copied into a sorted map, so the gifts go by rising level and a claim can't upset the loop.
    // Whether VIP is enabled is asked again before each gift.
    const std::map<int, VipGift> gifts(vips.vip.gifts.begin(), vips.vip.gifts.end());
    for (const auto& [level, gift] : gifts)
        if (checkVipEnabled(lord.me()) && isWaiting(gift, lord.me().now()))
            lord.act("unwrap a gift", vips.getVipGift, {level});
    // Ends only because the answers bring lotteryNum down to 0.
    while (vips.vip.lotteryNum > 0)
        lord.act("draw a card", vips.getVipLotteryItem, {});
}

// What the realm gives to those who come, stay and grow, and the feast.
void takeWelfare(Traveller& lord)
{
    ActivityMgr& realm = lord.get<ActivityMgr>();
    // The index goes into the request and the label both. The account takes only the first word,
    // so "come 1" and "come 2" are added up under "come".
    const auto take = [&](const std::string& why, const std::vector<ActivityStep>& steps, WelfareKind kind) {
        for (const ActivityStep& step : steps)
            if (step.waits())
                lord.act(fmt::format("{} {}", why, step.index), realm.getReward, {kind, step.index});
    };
    take("come", dailySteps(realm.welfare), WelfareKind::day);
    take("stay", onlineSteps(realm.welfare), WelfareKind::online);
    if (lord.has("LEVEL_GIFT"))
        take("rise", realm.growthSteps(), WelfareKind::growth);
    // The feast is named in the condition, but the feature is checked before its red dot is asked
    // for.
    if (FeastMgr& kitchen = lord.get<FeastMgr>(); lord.has("POWERGIVING") && kitchen.dailyPowerRedDot())
        lord.act("feast", kitchen.getDailyStamina);
}

// For the first days, for coming often, and the target that he works on.
void takeGifts(Traveller& lord)
{
    GiftMgr& gifts = lord.get<GiftMgr>();
    for (const ActivityStep& day : noviceSteps(lord.me()))
        if (day.waits())
            lord.act("gift for a day", gifts.getNewLoginReward, {day.index});
    for (int index = 1; index <= totalLogins; ++index)
        if (canGetTotalLogin(lord.me(), index))
            lord.act("gift for coming", gifts.requestGetTotalLoginReward, {index});
    // There may be no target, hence the null check. Only a target whose action is a claim is taken
    // here, and at most one in a call.
    const GrowthTarget* target = findTarget(lord.tables(), gifts.target);
    if (target && target->action == GrowthTarget::Act::claim && isTargetMet(lord.me(), *target))
        lord.act("target", gifts.getTarget, {gifts.target});
}

// What a young world gives.
void takeLaunchPrizes(Traveller& lord)
{
    NewServerActivityMgr& launch = lord.get<NewServerActivityMgr>();
    // Copied before the loop, as are the opening days below, since a claim may change the
    // launches.
    const std::map<std::string, Launch> launches(launch.launches.begin(), launch.launches.end());
    for (const auto& [key, goals] : launches)
        for (const ActivityStep& step : goals.steps)
            if (step.waits())
                lord.act(fmt::format("launch {} {}", key, step.index), launch.getReward, {key, step.index});
    ServerStartMgr& opening = lord.get<ServerStartMgr>();
    const std::map<int, ActivityStep> days(opening.days.begin(), opening.days.end());
    for (const auto& [index, day] : days)
        if (day.waits())
            lord.act("opening", opening.getReward, {index});
}

void openSurprises(Traveller& lord)
{
    MisteryBoxMgr& surprises = lord.get<MisteryBoxMgr>();
    const std::map<std::string, SurpriseBox> boxes(surprises.boxes.begin(), surprises.boxes.end());
    // A box with fid_w set is helped with only while more than 5 remains, which outlasts the 3
    // seconds of a deed: at 100, one that ends at 106 is helped, one at 105 isn't. A box without
    // it is opened once its end_time has come. Both requests name the box by its end_time.
    for (const auto& [key, box] : boxes)
        if (!box.fid_w.empty() && surprises.helpsLeft() > 0 && box.end_time > lord.me().now() + 5)
            lord.act("help with a box", surprises.helpOpenMysteryBox, {box.end_time, box.fid_w});
        else if (box.fid_w.empty() && box.end_time <= lord.me().now())
            lord.act("surprise", surprises.getBoxReward, {.index = box.end_time});
}

void seeToAffairs(Traveller& lord)
{
    if (!lord.has("IATASK"))
        return;
    IaTaskMgr& court = lord.get<IaTaskMgr>();
    // A redrawAt of 0 means that the affairs haven't been seen yet, so the deed waits until it is
    // set.
    if (court.redrawAt == 0.0)
        lord.act(
            "look at the affairs", [&] { court.enterView(); }, [&] { return court.redrawAt != 0.0; });
    // The reward comes first, because an affair is accepted below only when none is running. One
    // is accepted at most, and the return leaves the list that the answer may change.
    if (court.finished)
        lord.act("affair", court.getReward, {court.info.running()});
    for (const auto& [idu, affair] : court.info.interior)
        if (affair.fn == InteriorTask::Step::open && court.info.running().empty())
            return lord.act("accept an affair", court.acceptTask, {idu});
}

}

// A finished task can bring up the next, so the tasks are asked for until none is left to accept
// or claim. The loop relies on each deed moving its task on.
void claimRewards(Traveller& lord)
{
    while (takeNextTask(lord)) {
    }
    claimDaily(lord);
    claimSevenDays(lord);
    emptyLetters(lord);
    takeVipGifts(lord);
    takeWelfare(lord);
    takeGifts(lord);
    takeLaunchPrizes(lord);
    openSurprises(lord);
    seeToAffairs(lord);
}

// Packs of resources wait until the city needs them, and food until he is tired.
void emptyBag(Traveller& lord)
{
    UserItemMgr& items = lord.get<UserItemMgr>();
    // A copy, because opening and reading change the bag. An item's whole count is used in one
    // request, and types not named below stay where they are.
    const Items held(items.bag.item_list.begin(), items.bag.item_list.end());
    for (const auto& [id, count] : held) {
        const ItemType type = items.getConfigById(id).type;
        if (count > 0 && type == ItemType::EXPL)
            lord.act("read " + id, lord.get<UserLordMgr>().lvUp, {id, count});
        else if (count > 0 && (type == ItemType::BOX || type == ItemType::MRB || type == ItemType::MRRB ||
                               type == ItemType::GEM_BOX))
            lord.act("open " + id, items.openBox, {id, count});
    }
}

// The diamonds that he earns go here too, and gold that he can spare.
void visitTavern(Traveller& lord)
{
    SummonMgr& tavern = lord.get<SummonMgr>();
    // Without the allowance it isn't known what is free, so he waits until it has arrived.
    if (!tavern.allowance.get())
        lord.act(
            "look into the tavern", [&] { tavern.requestSummonView(); },
            [&] { return tavern.allowance.get().has_value(); });
    const TaskMgr& tasks = lord.get<TaskMgr>();
    const Task* task = tasks.getNowMQTask();
    // Before the novice guide is finished he comes only if the present story task, already
    // accepted, is to recruit.
    const bool sentFor = task && task->state == TaskStep::accepted && task->type == int(StoryType::recruit);
    if (!sentFor && !tasks.isFinishNoviceGuide())
        return;
    // A free summon ends the visit, so paid ones wait until nothing is free.
    for (const SummonType type : {SummonType::ONE, SummonType::ONE_TOP})
        if (tavern.isFree(type))
            return lord.act("summon", tavern.requestSummon, {type});
    if (lord.canPay({{"D", priceOf(lord.tables(), SummonType::TEN_TOP).cost_num}}))
        lord.act("summon ten", tavern.requestSummon, {SummonType::TEN_TOP});
    // Gold must cover the price twice: at 10000 he needs 20000. Diamonds above need to cover it
    // only once. Both tens can be drawn in one visit, but neither is repeated.
    if (lord.canPay({{"G", 2 * priceOf(lord.tables(), SummonType::TEN).cost_num}}) &&
        !tavern.obstacleTo(SummonType::TEN))
        lord.act("summon ten", tavern.requestSummon, {SummonType::TEN});
}

}
