#include "server/engine/call.h"

#include "core/log.h"
#include "server/engine/world.h"
#include "session/rules/session.h"

namespace vq::server
{

Call::Call(World& world, std::string uid, Value params, std::int64_t now)
    : world_(world), uid_(std::move(uid)), params_(std::move(params)), now_(now)
{
}

void Call::refuseData(const DataError& error) const
{
    printInfo("a request that makes no sense: {}", writeJson(error.what()));
    refuse(badRequest);
}

Records& Call::records(const std::string& owner)
{
    return records_.try_emplace(owner, world_.database_, owner).first->second;
}

Tables& Call::tables()
{
    return world_.tables_;
}

Accounts& Call::accounts()
{
    return world_.accounts_;
}

void Call::begin(const std::string& prepared)
{
    const auto found = world_.actions_.prepared_.find(prepared);
    require(found != world_.actions_.prepared_.end());
    for (const auto& step : found->second)
        step(*this);
}

void Call::enter()
{
    for (const auto& step : world_.actions_.entering_)
        step(*this);
}

void Call::save()
{
    for (auto& [owner, records] : records_)
        records.save();
}

std::vector<Lord> Call::lords()
{
    save();
    std::vector<Lord> all;
    for (auto row = world_.database_.ask("SELECT data FROM kept WHERE block = ?", Lord::block); row.next();)
        if (auto lord = readRecord<Lord>(Value::parse(row.text(0)), Lord::block); lord.lv > 0)
            all.push_back(std::move(lord));
    return all;
}

std::int64_t Call::count(const std::string& id)
{
    return isCurrency(id) ? mine<ActorInfo>().user_info.score.get(id) : mine<Bag>().item_list.get(id);
}

void Call::change(const std::string& id, std::int64_t difference)
{
    const std::int64_t left = count(id) + difference;
    if (isCurrency(id)) {
        mine<ActorInfo>().user_info.score.set(id, left);
        info_["money"][id] = left;
    } else if (left > 0) {
        mine<Bag>().item_list.set(id, left);
    } else {
        mine<Bag>().item_list.remove(id);
    }
}

namespace
{
// The most of anything that a player can hold, far from where numbers end.
constexpr std::int64_t mostOfAnything = 1'000'000'000'000;

std::int64_t multiply(std::int64_t each, std::int64_t times)
{
    require(each >= 0, "prices and rewards are never negative");
    return each == 0 || times <= mostOfAnything / each ? each * times : mostOfAnything + 1;
}
}

void Call::pay(const Items& price, std::int64_t times)
{
    require(times > 0);
    for (const auto& [id, each] : price)
        require(count(id) >= multiply(each, times), shortageText(id));
    for (const auto& [id, each] : price)
        change(id, -each * times);
}

void Call::grant(const Items& reward, std::int64_t times)
{
    require(times > 0);
    for (const auto& [id, each] : reward)
        change(id, std::min(multiply(each, times), mostOfAnything - count(id)));
}

void Call::push(const std::string& uid, SOCKET_STP type, Value info)
{
    pushes_.push_back({uid, {{"stp", static_cast<int>(type)}, {"info", std::move(info)}, {"time", now_}}});
}

void Call::later(std::int64_t seconds, std::string_view job, const Value& params)
{
    world_.database_.run("INSERT INTO job (due, uid, name, params) VALUES (?, ?, ?, ?)",
                         now_ + std::max<std::int64_t>(seconds, 1), uid_, job, writeJson(params));
}

void Call::note(std::string_view deed, std::string_view what, std::int64_t times)
{
    world_.database_.run("INSERT INTO deed (uid, deed, what, time, times) VALUES (?, ?, ?, ?, ?)", uid_, deed, what,
                         now_, times);
}

std::int64_t Call::deeds(std::string_view deed, std::string_view what, std::int64_t since)
{
    auto row = world_.database_.ask(
        "SELECT ifnull(sum(times), 0) FROM deed WHERE uid = ? AND deed = ? AND what = ? AND time >= ?", uid_, deed,
        what, since);
    row.next();
    return row.number(0);
}

}
