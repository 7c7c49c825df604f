/*
 * Runs requests, frames of a player's line and timed jobs as calls, with one database transaction
 * for each. act, hear, hangUp and runJobs make a Call and hand it to perform, which runs the
 * handler, saves and commits, and after that lets time pass and sends the pushes. A request lets
 * due jobs run first, so its handler finds their results. Replies worth remembering are kept under
 * the player and the request's version, from where act answers a repeat.
 */
#include "server/engine/world.h"

#include "core/enums.h"
#include "core/log.h"
#include "net/frames.h"

namespace vq::server
{

namespace
{

constexpr auto serverFault = "msg_code_6";
constexpr std::int64_t memory = 600; // seconds; a client that repeats a request does so at once

// How far tests have moved the clock.
struct Ahead {
    static constexpr auto block = "ahead";
    std::int64_t seconds = 0;
    static void fields(auto& f) { f("seconds", &Ahead::seconds); }
};

}

World::World(const std::filesystem::path& file, Tables& tables, Actions actions, Time time)
    : database_(file), tables_(tables), actions_(std::move(actions)), time_(std::move(time))
{
    for (const char* table : {
             "CREATE TABLE IF NOT EXISTS kept (owner TEXT, block TEXT, data TEXT, PRIMARY KEY (block, owner)) WITHOUT "
             "ROWID",
             "CREATE TABLE IF NOT EXISTS answer (uid TEXT, version TEXT, time INTEGER, reply TEXT, PRIMARY KEY (uid, "
             "version)) WITHOUT ROWID",
             "CREATE TABLE IF NOT EXISTS job (id INTEGER PRIMARY KEY AUTOINCREMENT, due INTEGER, uid TEXT, name TEXT, "
             "params TEXT)",
             "CREATE INDEX IF NOT EXISTS job_due ON job (due)",
             "CREATE TABLE IF NOT EXISTS deed (uid TEXT, deed TEXT, what TEXT, time INTEGER, times INTEGER)",
             "CREATE INDEX IF NOT EXISTS deed_done ON deed (uid, deed, what, time)",
         })
        database_.run(table);
    Records shared(database_, {});
    ahead_ = shared.get<Ahead>().seconds;
    // The row named world, written in the same transaction as the founding handlers' work, marks a
    // founded world. If founding fails, neither stays, and the next start tries again.
    if (!shared.has("world")) {
        Call call(*this, {}, Value::object(), now());
        perform(call, [this](Call& founding) {
            for (const auto& found : actions_.founding_)
                found(founding);
            database_.run("INSERT INTO kept (owner, block, data) VALUES ('', 'world', '{}')");
        });
    }
}

std::int64_t World::now() const
{
    return static_cast<std::int64_t>(time_()) + ahead_;
}

void World::pass(std::int64_t seconds)
{
    Records shared(database_, {});
    // Adds first and stores the sum, so that a clock moved by 60 and then by 30 still stands 90
    // ahead after a restart.
    shared.get<Ahead>().seconds = ahead_ += seconds;
    shared.save();
    runJobs();
}

std::string World::act(const std::string& action, Value params)
{
    runJobs();
    const auto found = actions_.handlers_.find(action);
    const bool isKnown = found != actions_.handlers_.end();
    const std::string token = params.value("access_token", std::string());
    params.erase("access_token");
    const std::string version = params.value("act_unique_version", std::string());
    const auto player = accounts_.playerOf(token);
    if (!player && !(isKnown && found->second.forAnybody))
        return writeJson({{"msg", "err_code_3"}, {"info", Value::object()}, {"time", now()}});
    const std::string uid = player.value_or(std::string());
    // Has to come before anything that changes the world. A request without a version finds
    // nothing here, since perform stores no reply under an empty one.
    if (auto row = database_.ask("SELECT reply FROM answer WHERE uid = ? AND version = ?", uid, version); row.next())
        return row.text(0);
    if (!isKnown) {
        report("nothing answers " + writeJson(action));
        return writeJson({{"msg", badRequest}, {"info", Value::object()}, {"time", now()}});
    }

    Call call(*this, uid, std::move(params), now());
    const auto answerAll = [&](Call& c) {
        if (!found->second.forAnybody)
            for (const auto& handler : actions_.beforehand_)
                handler(c);
        found->second.handler(c);
        // Runs for each registered parameter that the request carries, after the action itself,
        // and also on an action for anybody if the token names a player.
        for (const auto& [name, handler] : actions_.params_)
            if (player && c.params_.contains(name))
                handler(c);
        if (!found->second.forAnybody && c.info_.is_object())
            for (const auto& handler : actions_.afterwards_)
                handler(c);
    };
    // A sign-in is never answered from memory, since no token may be kept.
    return perform(call, answerAll, found->second.forAnybody ? std::string() : version);
}

std::string World::perform(Call& call, const Actions::Handler& handler, const std::string& version)
{
    std::string reply;
    // After a success this runs inside the transaction, so changes and remembered reply are kept
    // or lost together. After a refusal the handler's transaction is over, and the row is written
    // by itself.
    const auto conclude = [&](const std::string& msg, const Value& info, bool isRemembered) {
        reply = writeJson({{"msg", msg}, {"info", info}, {"time", call.now_}});
        if (version.empty() || !isRemembered)
            return;
        database_.run("DELETE FROM answer WHERE uid = ? AND time < ?", call.uid_, call.now_ - memory);
        database_.run("INSERT OR REPLACE INTO answer (uid, version, time, reply) VALUES (?, ?, ?, ?)", call.uid_,
                      version, call.now_, reply);
    };
    bool isRefused = false;
    const bool isWhole = guard("call", [&] {
        try {
            const std::int64_t before = database_.changes();
            Database::Transaction transaction(database_);
            handler(call);
            call.save();
            // Comes after save, whose writes count as changes. A call that wrote and pushed
            // nothing isn't remembered: a repeat may just run again.
            conclude(M_SUCCESS, call.info_, database_.changes() != before || !call.pushes_.empty());
            transaction.commit();
            // After the commit, so that records of a refused or failed call don't stay in memory
            // with changes that the database never got.
            keepAtHand(call);
        } catch (const Refusal& refusal) {
            // A refusal is remembered, too: a repeat that could be granted by now is refused all the same, since the
            // client may go by either answer.
            isRefused = true;
            conclude(refusal.msg, call.refusalInfo_, true);
        }
    });
    if (!isWhole)
        return writeJson({{"msg", serverFault}, {"info", call.refusalInfo_}, {"time", call.now_}});
    if (isRefused)
        return reply;
    // Waits until the transaction is over, since pass writes and runs jobs that open their own.
    if (call.passing_ > 0)
        pass(call.passing_);
    if (send_)
        for (const auto& [uid, opening, message] : call.pushes_)
            send_(uid, opening, message);
    return reply;
}

// Keeps the records of the player and of the world in memory: his next request or a job will need them again.
void World::keepAtHand(Call& call)
{
    constexpr std::size_t mostPlayers = 64;
    // Dropping all of them costs some reading but loses nothing, as they were saved before they
    // came here.
    if (atHand_.size() > mostPlayers)
        atHand_.clear();
    for (const std::string& owner : {call.uid_, std::string()})
        if (auto records = call.records_.extract(owner)) {
            records.mapped().settle();
            atHand_.insert(std::move(records));
        }
}

bool World::hear(const std::string& uid, SOCKET_STP opening, Value frame)
{
    const auto line = actions_.lines_.find(opening);
    if (line == actions_.lines_.end())
        return false;
    const auto handler = line->second.frames.find(typeOf(frame));
    return handler != line->second.frames.end() && serve(uid, std::move(frame), handler->second);
}

void World::hangUp(const std::string& uid, SOCKET_STP opening)
{
    if (const auto line = actions_.lines_.find(opening); line != actions_.lines_.end())
        serve(uid, Value::object(), line->second.hangUp);
}

// Tells whether the handler returned: a refusal or failure throws past the line that sets
// cameThrough. The reply is dropped and, without a version, not remembered.
bool World::serve(const std::string& uid, Value params, const Actions::Handler& handler)
{
    Call call(*this, uid, std::move(params), now());
    bool cameThrough = false;
    perform(call, [&](Call& served) {
        handler(served);
        cameThrough = true;
    });
    return cameThrough;
}

void World::runJobs()
{
    while (isJobDue()) {
        std::int64_t id = 0, due = 0;
        std::string uid, name, params;
        {
            auto row = database_.ask("SELECT id, due, uid, name, params FROM job ORDER BY due, id LIMIT 1");
            // nextJob_ starts at 0, so the first round reads the table. With the next job due at
            // 500 and now at 400 it becomes 500, the check below ends the loop, and later calls
            // needn't ask the database.
            nextJob_ = row.next() ? row.number(1) : std::numeric_limits<std::int64_t>::max();
            if (!isJobDue())
                return;
            id = row.number(0), due = row.number(1), uid = row.text(2), name = row.text(3), params = row.text(4);
        }
        // The call's time is the moment when the job was due, even if it runs late.
        Call call(*this, uid, Value::parse(params), due);
        perform(call, [&](Call& c) {
            // Deleted along with the job's changes, so that a finished job can't run twice.
            database_.run("DELETE FROM job WHERE id = ?", id);
            if (auto found = actions_.jobs_.find(name); found != actions_.jobs_.end())
                found->second(c);
            else
                report("there is no job " + name);
        });
        // A job that has failed is deleted, too, or it would run again for ever.
        database_.run("DELETE FROM job WHERE id = ?", id);
    }
}

}
