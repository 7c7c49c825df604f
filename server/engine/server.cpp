/*
 * Puts the server together and runs it: tables first, then the world, the broadcast, the HTTP
 * door, and last the thread that runs the loop. A request enters at the door, is posted to the
 * loop and answered there by the world. catchUp(), hearOut() and extend() also post work to the
 * loop and wait for it, so calling them on the loop's own thread could block it forever.
 */
#include "server/engine/server.h"

#include "server/engine/texts.h"
#include "server/features/features.h"

#include "session/rules/session.h"
#include <asio/packaged_task.hpp>
#include <asio/post.hpp>

namespace vq::server
{

namespace
{
// Parameters of "TestAction.fail": `how` has to be given, `times` is 1 if left out.
struct Fail {
    std::string how;
    int times = 1;

    static void fields(auto& f)
    {
        f("how", &Fail::how, needed);
        f("times", &Fail::times);
    }
};
}

// A server with a port of its own pushes from the next ones, so that clients find all again when it comes back.
Server::Server(const Options& options)
    : broadcast_(loop_, options.port == 0 ? 0 : options.port + 1),
      logs_(loop_, options.port == 0 ? 0 : options.port + 3, options.data)
{
    require(packs_.open(options.content), "a server needs the game's tables");
    packs_.openChannel(options.content, options.channel);
    if (!options.amends.empty())
        packs_.open(options.amends);
    std::filesystem::path file;
    if (!options.data.empty()) {
        std::filesystem::create_directories(options.data);
        // This replaces the folder's permissions, so that other users of the machine can't look
        // inside.
        std::filesystem::permissions(options.data, std::filesystem::perms::owner_all);
        file = options.data / "server.db";
    }
    world_ = std::make_unique<World>(file, tables_, actions(options), options.time);
    broadcast_.serve(*world_, options.accent);
    door_ = std::make_unique<HttpDoor>(
        loop_, options.port, options.updates,
        [this](const std::string& action, Value params) { return world_->act(action, std::move(params)); },
        [this](const std::string& log) { logs_.take(log); });
    // The first jobs run here, while the loop has no thread yet. Requests that the door already
    // accepts wait in the loop until the next line starts it.
    tick();
    thread_ = std::thread([this] { loop_.run(); });
}

// Who is being answered still gets his answer, which may name the door: it stays until the loop stands still.
Server::~Server()
{
    // close() waits for requests whose replies come from the loop. With the loop stopped first, it
    // would wait forever.
    door_->close();
    loop_.stop();
    thread_.join();
}

// Runs while the world is still being made, before there is a door. So the handlers reach door_
// through `this` when they are called, while the broadcast's port is already known and copied.
// With options.port 8000, HTTP has 8000, the broadcast 8001, the guild war 8002 and the logs 8003;
// with 0, each picks its own.
Actions Server::actions(const Options& options)
{
    Actions all = allFeatures();
    all.complete();
    *all.common<Premises>() = {
        .packs = &packs_,
        .warPort = broadcast_.openDoor(options.port == 0 ? 0 : options.port + 2, SOCKET_STP::GUILD_WAR)};
    all.onEnter([this, port = broadcast_.port()](Call& call) {
        ActorInfo& info = call.mine<ActorInfo>();
        info.broadcast_url = "127.0.0.1";
        info.broadcast_port = port;
        info.client_log_server_udp_url = info.client_log_server_url = info.client_log_server2_url = "127.0.0.1";
        info.client_log_server_udp_port = info.client_log_server_port = logs_.port();
        info.client_log_server2_port = door_->port();
        call.answer({{"multiplayer_url", info.broadcast_url}, {"multiplayer_port", port}});
        call.answer({{"chat_url", info.broadcast_url}, {"chat_port", port}});
    });
    all.common<Texts>()->open(packs_);
    if (!options.test)
        return all;

    addTestActions(all);
    all.onAnybody("TestAction.fail", [this](Call& call) {
        const auto fail = call.read<Fail>();
        const auto& names = HttpDoor::faultNames;
        // The names stand in the order of the enum, so a position is a Fault: "half" is found at
        // 3, which is Fault::half. A name that isn't listed makes the broadcast send rubbish
        // instead.
        const auto found = std::find(names.begin(), names.end(), fail.how);
        if (found != names.end())
            door_->fail(static_cast<HttpDoor::Fault>(found - names.begin()), fail.times);
        else
            broadcast_.sendRubbish();
    });
    return all;
}

void Server::catchUp()
{
    // get() waits for the jobs and throws here what they threw.
    if (world_->isJobDue())
        asio::post(loop_, std::packaged_task<void()>([this] { world_->runJobs(); })).get();
}

// A new connection needs several rounds of the loop: one lets it in, one reads, one answers.
void Server::hearOut()
{
    // Each empty task comes back only after the loop has run what was queued before it. Five
    // rounds are two more than the three needed.
    constexpr int steps = 5;
    for (int step = 0; step < steps; ++step)
        asio::post(loop_, std::packaged_task<void()>([] {})).get();
}

void Server::extend(const std::function<void(Actions&)>& add)
{
    // Capturing by reference works because get() holds this call until the task has run.
    asio::post(loop_, std::packaged_task<void()>([&] { add(world_->actions()); })).get();
}

void Server::tick()
{
    guard("jobs", [this] { world_->runJobs(); });
    // Set only after the jobs, so rounds never overlap; the time between two is a second plus what
    // the jobs took.
    timer_.expires_after(std::chrono::seconds(1));
    timer_.async_wait([this](asio::error_code ended) {
        if (!ended)
            tick();
    });
}

}
