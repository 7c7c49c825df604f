/*
 * Does the work behind what handlers ask of a Call. Reply fields gather in info_, opened records
 * in records_ and outgoing messages in pushes_, while jobs and deeds are written to the database
 * at once. Changes to records stay in memory until save, so a query over stored records has to
 * save first, as lords does. Most methods work for uid_ and now_, which Call::as exchanges for a
 * while.
 */
#include "server/engine/call.h"

#include "core/chance.h"
#include "core/log.h"
#include "net/socket.h"
#include "server/engine/dice.h"
#include "server/engine/home.h"
#include "server/engine/world.h"

namespace vq::server
{

Call::Call(World& world, std::string uid, Value params, std::int64_t now)
    : world_(world), uid_(std::move(uid)), params_(std::move(params)), now_(now)
{
}

void Call::answer(const Value& info)
{
    // Fields are added to those already there, and one of the same name is replaced. Once a list
    // is the answer, later objects are ignored.
    if (info.is_object() && info_.is_object())
        info_.update(info);
    else if (info.is_array())
        info_ = info;
}

void Call::tell(const std::string& field, const std::string& key, const Value& value)
{
    info_[field][key] = value;
}

void Call::refuseWith(std::string_view msg, Value info)
{
    // Has to be stored first, because refuse doesn't return.
    refusalInfo_ = std::move(info);
    refuse(msg);
}

void Call::refuseData(const DataError& error) const
{
    // The details go to the log only; the player gets the general refusal.
    printInfo("a request that makes no sense: {}", writeJson(error.what()));
    refuse(badRequest);
}

Records& Call::records(const std::string& owner)
{
    if (const auto open = records_.find(owner); open != records_.end())
        return open->second;
    // Moves the records out of the world's store without a copy. References to them stay good when
    // further owners are opened, since a map doesn't move its nodes.
    if (auto atHand = world_.atHand_.extract(owner))
        return records_.insert(std::move(atHand)).position->second;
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
    // The empty name holds the steps for every new account. They run in the order in which they
    // were registered.
    const auto found = world_.actions_.prepared_.find(prepared);
    require(found != world_.actions_.prepared_.end());
    for (const auto& step : found->second)
        step(*this);
}

void Call::enter()
{
    // The handlers that follow every request run first. One may write him a letter for what he has reached while he was
    // away, which has to be in the mailbox that he is told of: he can't be told of it later, since his socket isn't
    // open yet.
    for (const auto& handler : world_.actions_.afterwards_)
        handler(*this);
    info_ = Value::object(); // drops the news of what was given just now: the basic information has it already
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
    // The query reads the table, so what this call has changed must be there first. The lords
    // returned are copies: changing them changes no record.
    save();
    std::vector<Lord> all;
    for (auto row = world_.database_.ask("SELECT owner, data FROM kept WHERE block = ?", Lord::block); row.next();)
        if (livesHere(row.text(0)))
            if (auto lord = readRecord<Lord>(Value::parse(row.text(1)), Lord::block); lord.lv > 0)
                all.push_back(std::move(lord));
    return all;
}

Ledger::Opened Call::open(std::string_view block, AnyRecord (*)())
{
    const auto found = world_.actions_.kept_.find(block);
    if (found == world_.actions_.kept_.end())
        throw DataError(fmt::format("no feature keeps \"{}\": name its record with Actions::block or keep", block));
    // The type goes along because the bare pointer doesn't tell what it points to.
    return {found->second.open(*this), found->second.type};
}

namespace
{
Luck dice;
}

void loadDice(std::uint64_t seed)
{
    dice.load(seed);
}

std::size_t Call::roll(std::size_t sides)
{
    // With 6 sides this gives 0 to 5. Sides must be at least 1, since 0 - 1 wraps round to the
    // largest number.
    return dice.from<std::size_t>(0, sides - 1);
}

void Call::push(const std::string& uid, SOCKET_STP type, Value info)
{
    pushFields(uid, type, {{"info", std::move(info)}});
}

void Call::pushFields(const std::string& uid, SOCKET_STP type, Value fields)
{
    fields.update({{"stp", static_cast<int>(type)}, {"time", now_}});
    // Goes over the LOGIN line whatever its type, which stands in the message as stp.
    send(uid, SOCKET_STP::LOGIN, writeJson(fields));
}

void Call::sendBytes(const std::string& uid, SOCKET_STP line, std::uint8_t type, const std::string& told)
{
    send(uid, line, std::string{char(SocketBase::STREAM_TYPE_BIN), char(type)} + told);
}

void Call::send(const std::string& uid, SOCKET_STP line, std::string message)
{
    pushes_.push_back({uid, line, std::move(message)});
}

void Call::later(std::int64_t seconds, std::string_view job, const Value& params)
{
    // At least a second ahead: at 1000, a delay of 0 or -5 gives 1001.
    const std::int64_t due = now_ + std::max<std::int64_t>(seconds, 1);
    world_.database_.run("INSERT INTO job (due, uid, name, params) VALUES (?, ?, ?, ?)", due, uid_, job,
                         writeJson(params));
    // Only ever brings the next moment forward: with 1500 set, a job due at 1200 changes it and
    // one due at 1800 doesn't.
    world_.nextJob_ = std::min(world_.nextJob_.load(), due);
}

void Call::note(std::string_view deed, std::string_view what, std::int64_t times)
{
    world_.database_.run("INSERT INTO deed (uid, deed, what, time, times) VALUES (?, ?, ?, ?, ?)", uid_, deed, what,
                         now_, times);
}

std::int64_t Call::deeds(std::string_view deed, std::string_view what, std::int64_t since)
{
    auto row = world_.database_.ask(
        "SELECT ifnull(sum(times), 0) FROM deed WHERE uid = ? AND deed = ? AND ? IN ('', what) AND time >= ?", uid_,
        deed, what, since);
    row.next();
    return row.number(0);
}

}
