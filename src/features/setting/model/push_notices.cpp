/*
 * Hands local notices to the phone and takes them back, kind by kind. A feature registers a
 * function with follow(), and push() calls it anew each time to learn what is due. The player's
 * choices are read from the device when the module is made, and setOn() writes them back before it
 * pushes or cancels. Without OPEN_LOCAL_PUSH_NOTICE nothing goes to the platform, but choices are
 * still stored.
 */
#include "setting/model/push_notices.h"

#include "game/game.h"

namespace vq
{

namespace
{
constexpr auto storedAs = "PUSH_NOTICE_CASH";
}

PushNoticeHelp::PushNoticeHelp(Game& its) : ModuleBase(its)
{
    try {
        if (const Value stored = game.device.local.getData(storedAs); !stored.is_null())
            states_ = readRecord<std::map<int, int>>(stored, storedAs);
    } catch (const DataError& error) {
        // The read fails before anything is assigned, so states_ stays empty and each kind counts
        // as off.
        printError("the choice of notices is broken and counts as absent: {}", error.what());
    }
}

void PushNoticeHelp::follow(PnId kind, std::function<std::vector<Notice>()> due)
{
    due_[kind] = std::move(due);
}

const RemindTip* PushNoticeHelp::rowOf(PnId kind) const
{
    if (!game.device.config.OPEN_LOCAL_PUSH_NOTICE)
        return nullptr;
    // The table is keyed by text, so the number of the kind is turned into a string first.
    return game.device.tables.get<RemindTip>().find(std::to_string(int(kind)));
}

void PushNoticeHelp::push(PnId kind, std::optional<int> tag)
{
    const RemindTip* row = rowOf(kind);
    const auto due = due_.find(kind);
    // A kind for which follow() hasn't been called yet gives nothing, without an error.
    if (!row || !isOn(kind) || due == due_.end())
        return;
    const double now = game.serverTime.now();
    for (const Notice& notice : due->second()) {
        // The moment is tested before the row's delay is added. With now at 1000 and a delay of
        // 60, a notice for 990 is dropped, and one for 1000, or without a time, gets a tip_time of
        // 1060.
        if ((tag && notice.tag != *tag) || notice.time.value_or(now) < now)
            continue;
        const auto moment = static_cast<std::int64_t>(notice.time.value_or(now));
        game.device.platform->pushNotice({{"id", int(kind)},
                                          {"tag", notice.tag},
                                          {"type", row->type},
                                          {"tips", notice.tips.empty() ? tr(row->key) : notice.tips},
                                          {"tip_time", moment + row->time}});
        printInfo("###SystemSettingMgr pushNotice:id:{} tag:{} time:{}", int(kind), notice.tag, moment);
    }
}

void PushNoticeHelp::cancel(PnId kind, int tag)
{
    if (!rowOf(kind))
        return;
    game.device.platform->cancelNotice({{"id", int(kind)}, {"tag", tag}, {"mode", 0}});
    printInfo("###SystemSettingMgr cancelNotice:id:{} tag:{}", int(kind), tag);
}

void PushNoticeHelp::cancelAllNotice()
{
    if (game.device.config.OPEN_LOCAL_PUSH_NOTICE)
        game.device.platform->cancelNotice({{"id", -1}, {"tag", anyTag}, {"mode", 1}});
}

bool PushNoticeHelp::isOn(PnId kind) const
{
    const auto state = states_.find(int(kind));
    return state != states_.end() && state->second == 1;
}

void PushNoticeHelp::setOn(PnId kind, bool on)
{
    // A kind without an entry is off already, so switching it off neither stores nor cancels
    // anything.
    if (on == isOn(kind))
        return;
    // Has to come before push(), which asks isOn() and would return at the old state.
    states_[int(kind)] = on;
    game.device.local.writeData(storedAs, writeRecord(states_));
    if (on)
        push(kind);
    else
        cancel(kind);
}

}
