#pragma once

#include "core/clock.h"
#include "server/engine/accounts.h"
#include "server/engine/actions.h"

#include <atomic>

namespace vq::server
{

// The game behind the doors: takes one request after the other, keeps what they change, and runs the jobs that fall
// due.
class World
{
public:
    using Send = std::function<void(const std::string& uid, SOCKET_STP opening, const std::string& message)>;
    using Time = std::function<double()>; // seconds since the epoch

    // An empty name keeps everything in memory.
    World(const std::filesystem::path& file, Tables& tables, Actions actions, Time time = Clock::wallTime);

    // The JSON text of the reply. A request that comes a second time, because its answer was lost, is answered from
    // memory and changes nothing.
    std::string act(const std::string& action, Value params);

    // A frame on a player's line of a feature's own, and that line's end. False for a frame that the feature
    // doesn't know, or refuses.
    bool hear(const std::string& uid, SOCKET_STP opening, Value frame);
    void hangUp(const std::string& uid, SOCKET_STP opening);

    void runJobs();
    // False while runJobs has nothing to do. Any thread may ask.
    bool isJobDue() const { return now() >= nextJob_; }

    std::int64_t now() const;
    Accounts& accounts() { return accounts_; }
    Actions& actions() { return actions_; }
    void onPush(Send send) { send_ = std::move(send); }

private:
    friend class Call;

    void pass(std::int64_t seconds);
    bool serve(const std::string& uid, Value params, const Actions::Handler& handler);
    std::string perform(Call& call, const Actions::Handler& handler, const std::string& version = {});
    void keepAtHand(Call& call);

    Database database_;
    Accounts accounts_{database_};
    Tables& tables_;
    Actions actions_;
    Time time_;
    Send send_;
    std::map<std::string, Records> atHand_; // what the last calls have read, by owner
    std::atomic<std::int64_t> ahead_ = 0;   // of the real time
    std::atomic<std::int64_t> nextJob_ = 0; // no job is due before this
};

}
