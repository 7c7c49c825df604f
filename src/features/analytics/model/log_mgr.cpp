/*
 * Collects actions, requests and downloads in two bounded queues and sends them to log servers in
 * groups. A story event marks a new player, and onLogin then opens the channels for him: datagrams
 * for actions, a connected socket for downloads, HTTP for used files. Records count as waiting
 * until their group was sent. Parts of the large pack go another way, through local storage to the
 * game server, so they outlast a restart.
 */
#include "analytics/model/log_mgr.h"

#include "core/keep_newest.h"
#include "core/log.h"
#include "game/plot_event.h"
#include "game/usage_report.h"
#include "net/upload.h"
#include "task/model/task_mgr.h"
#include "update/model/large_pack.h"

#include <fstream>

namespace vq
{

namespace
{

constexpr const char* quietLoads = "QUIET_LOAD_STATUS"; // its `load` says of each part whether the server was told
constexpr int told = 1;
constexpr std::size_t mostKept = 1000; // records of each kind; older ones are forgotten
constexpr std::size_t mostInMessage = 50;
constexpr double betweenFiles = 1; // seconds from one message about them to the next
constexpr int stp = 2;             // of every message

// The parts that the game server counts.
const std::map<std::string, int> countedParts{{"camelot", 1}, {"predownload_2", 2}};

}

LogMgr::LogMgr(Game& its) : ModuleBase(its), line_(its.device.clock) {}

void LogMgr::init()
{
    // Once set, the flag stays: a later story without it doesn't take it back.
    game.events.addTaskListener(*this, PlotEvent::PrePlayStory, [this](const TaskEvent& story) {
        isNewPlayer_ = isNewPlayer_ || story.event.get<bool>("bNewUser");
    });
    game.events.addTaskListener(*this, "UploadFile", [this](const TaskEvent& wish) { upload(wish.event); });
    LargePack& pack = game.get<LargePack>();
    pack.logged.bind(*this, [this, &pack](const LargePack::FileLog& log) {
        FileRecord record{log.file.origin};
        // Without seconds the record says that the file has begun. The floor of 0.001 keeps a time
        // of 0 from dividing by zero: 500 bytes in 0 seconds are told as 500000 a second.
        if (log.seconds) {
            record.size = log.file.size;
            record.speed = double(log.file.size) / std::max(*log.seconds, 0.001);
        }
        addDlLog(record, pack.isHere(mainPart));
    });
    pack.partCame.bind(*this, [this](const std::string& part) {
        if (const auto counted = countedParts.find(part); counted != countedParts.end())
            addQuiteDlLog(counted->second);
    });
}

void LogMgr::upload(const Event& wish)
{
    // The strings are copied into the task because it runs on a worker, when the event may be
    // gone.
    const auto send = [url = wish.get<std::string>("url"), field = wish.get<std::string>("field"),
                       file = wish.get<std::string>("file")] { return uploadFile(url, field, file); };
    game.device.workers.run(*this, send, [](std::optional<bool> sent) {
        if (!sent.value_or(false))
            printError("a file for the developers couldn't be sent");
    });
}

void LogMgr::onLogin(const LoginBlocks&, Hold)
{
    // For other players no socket is opened here, so their downloads stay unsent in files_. The
    // parts are told for both.
    if (isNewPlayer_) {
        startLog();
        connectDlLogSocket();
    }
    tellParts();
}

// ---- What a new player does

void LogMgr::startLog()
{
    const ActorInfo& info = game.user.actorInfo;
    if (info.client_log_server_udp_port > 0 && !info.client_log_server_udp_url.empty()) {
        constexpr double every = 5;
        // sendActions uses datagrams_ unchecked, so this must exist before its timer starts.
        datagrams_ = std::make_unique<SocketUDP>(info.client_log_server_udp_url, info.client_log_server_udp_port);
        game.tracking.userAction.bind(*this, [this](const std::string& tag) { logUserAction(tag); });
        game.events.addTaskListener(*this, "SendRequestAction", [this](const TaskEvent& request) {
            const Event& what = request.event;
            logRequest(what.get<int>("state"), what.get<std::string>("action"), what.get<std::string>("index"));
        });
        game.timers.start(*this, "LOG_ACTION_TO_SERVER", Timers::forever, every,
                          [this](const TimerEvent&) { sendActions(); });
    }
    constexpr int reports = 9, minutes = 10;
    // A call with nothing elapsed is skipped. The minutes come from the counter: with counts at 6
    // they are (9 - 6) * 10 = 30.
    game.timers.start(*this, "LOG_TEXTURE_TO_SERVER", reports, minutes * 60, [this](const TimerEvent& event) {
        if (event.elapsed > 0)
            sendUsage((reports - event.counts) * minutes);
    });
}

void LogMgr::logUserAction(const std::string& tag)
{
    cache({{"tp", "t"},
           {"u", game.user.uid()},
           {"taskId", game.get<TaskMgr>().getNowMQTaskId() + tag},
           {"t", game.serverTime.now()}});
}

void LogMgr::logRequest(int state, const std::string& action, const std::string& index)
{
    const std::string what = index.empty() ? action : fmt::format("{}&index={}", action, index);
    cache({{"tp", "r"}, {"u", game.user.uid()}, {"c", what}, {"st", state}, {"t", game.serverTime.now()}});
}

// Without a user id the record is dropped, as it would belong to nobody. The local copy is written
// before the move empties the record.
void LogMgr::cache(Value record)
{
    if (game.user.uid().empty())
        return;
    saveLogLocal(record);
    actions_.push_back(std::move(record));
    keepNewest(actions_, mostKept);
}

// A single step waits until there is another one.
void LogMgr::sendActions()
{
    // With 120 waiting, messages of 50, 50 and 20 go out; with 101, the last record stays behind.
    // After a failed send the records are kept, and the timer tries them again five seconds later.
    while (actions_.size() > 1) {
        const auto end = actions_.begin() + static_cast<std::ptrdiff_t>(std::min(actions_.size(), mostInMessage));
        const Value group = message({actions_.begin(), end});
        if (!datagrams_->sendto(group))
            return;
        saveLogLocal(group, "send");
        actions_.erase(actions_.begin(), end);
    }
}

// Records get the keys 1, 2 and so on beside the head. The head's `t` is the registration time,
// while a record's own `t` is when it was made.
Value LogMgr::message(const std::vector<Value>& records) const
{
    const ActorInfo& info = game.user.actorInfo;
    Value all{{"stp", stp}, {"a", info.app_id}, {"t", info.reg_time}};
    for (std::size_t i = 0; i < records.size(); ++i)
        all[std::to_string(i + 1)] = records[i];
    return all;
}

void LogMgr::sendUsage(int minutes)
{
    if (game.device.platform->channelType() == "Windows")
        saveFileUsedInfo(game);
    const ActorInfo& info = game.user.actorInfo;
    if (info.client_log_server2_port <= 0 || info.client_log_server2_url.empty())
        return;
    const Value data{{"uid", game.user.uid()},
                     {"online_time", minutes},
                     {"a", info.app_id},
                     {"chanel", getChanel()},
                     {"source", game.device.usage.getFileUsedInfo()},
                     {"reg_time", info.reg_time}};
    game.device.http->send(
        *this,
        {.url = fmt::format("http://{}:{}/", info.client_log_server2_url, info.client_log_server2_port),
         .form = {{"method", "mobileLog.save"}, {"data", data.dump()}}},
        [](const HttpReply&) {});
}

// Developers read what was told in the file logCash.txt of the game's folder, which begins anew when it gets long.
void LogMgr::saveLogLocal(const Value& record, std::string_view tag) const
{
    constexpr std::uintmax_t longest = 1 << 20;
    if (!game.device.config.isDeveloperBuild())
        return;
    const auto file = game.device.folder / "logCash.txt";
    std::error_code none;
    // The size is looked at before writing, so the file may pass 1048576 bytes by one record. The
    // error code keeps both calls from throwing; a size that can't be read comes back as the
    // largest number and begins the file anew.
    const bool isLong = std::filesystem::exists(file, none) && std::filesystem::file_size(file, none) > longest;
    std::ofstream(file, isLong ? std::ios::trunc : std::ios::app) << fmt::format("{}:{}\n", tag, record.dump());
}

// A name given through setChanel goes before the platform's, and Windows is told as android.
std::string LogMgr::getChanel() const
{
    if (!channel_.empty())
        return channel_;
    const std::string channel = game.device.platform->channelType();
    return channel == "Windows" ? "android" : channel;
}

// ---- How downloads go

void LogMgr::addDlLog(const FileRecord& record, bool atOnce)
{
    Value line{
        {"tp", "d"}, {"user", "a0"}, {"t", game.serverTime.now()}, {"st", record.speed ? 1 : 0}, {"c", record.file}};
    if (record.speed) {
        line["sp"] = fmt::format("{:.2f}", *record.speed);
        line["fs"] = record.size;
    }
    saveLogLocal(line);
    files_.push_back(std::move(line));
    keepNewest(files_, mostKept);
    // Counted after the cut, since dropped records can't be sent any more: with 1000 kept and
    // unsent, one more gives min(1001, 1000) = 1000.
    unsent_ = std::min(unsent_ + 1, files_.size());
    // Clearing the time of the last message lifts the pause. A file that comes within the pause
    // starts no timer; it goes out with a later file or when the line connects.
    if (atOnce)
        sentAt_ = 0;
    if (game.device.clock.now() - sentAt_ >= betweenFiles)
        sendDlLog();
}

void LogMgr::connectDlLogSocket()
{
    const ActorInfo& info = game.user.actorInfo;
    if (info.client_log_server_port <= 0 || info.client_log_server_url.empty())
        return;
    line_.init(info.client_log_server_url, info.client_log_server_port);
    line_.onConnected(*this, [this] {
        while (unsent_ > 0 && line_.getState() == SocketBase::State::alreadyConnected)
            sendDlLog();
    });
    line_.connect();
    game.timers.start(*this, "LOG_SOCKET", Timers::forever, 1, [this](const TimerEvent&) { line_.update(); });
}

void LogMgr::sendDlLog()
{
    if (unsent_ == 0 || line_.getState() != SocketBase::State::alreadyConnected)
        return;
    const std::size_t count = std::min(unsent_, mostInMessage);
    // The unsent are the tail of files_, and the oldest of them go first: of 200 files with 70
    // unsent, those at 130 to 179 are sent and 20 remain.
    const auto first = files_.end() - static_cast<std::ptrdiff_t>(unsent_);
    std::vector<Value> records(first, first + static_cast<std::ptrdiff_t>(count));
    // Files may be logged before login, so the user is filled in now, on copies, replacing the
    // `a0` from addDlLog.
    for (Value& record : records)
        record.update({{"u", game.user.uid()}, {"user", game.user.getABTest()}});
    Value all = message(records);
    all["chanel"] = getChanel();
    if (all["t"] == 0)
        all["t"] = std::int64_t(game.serverTime.now());
    if (!line_.sendMsg(all))
        return;
    saveLogLocal(all, "send");
    unsent_ -= count;
    sentAt_ = game.device.clock.now();
}

// ---- Parts of the large pack

void LogMgr::addQuiteDlLog(int part)
{
    if (network_.empty())
        network_ = game.device.platform->getCurNetConnectStatus();
    Value known = game.device.local.getData(quietLoads);
    // emplace leaves a listed part alone, so one already told isn't set back to 0. A new one is
    // saved first, because tellParts does nothing while there is no user id.
    if (known["load"].emplace(std::to_string(part), 0).second) {
        known["network"] = network_;
        game.device.local.writeData(quietLoads, known);
    }
    tellParts();
}

void LogMgr::tellParts()
{
    if (game.user.uid().empty())
        return;
    Value known = game.device.local.getData(quietLoads);
    // Saved after each part, so a break halfway doesn't repeat those before it. The mark is set
    // once the request is made, without waiting for an answer. If no part came in this run,
    // network_ is empty and the present connection is told.
    for (auto& [part, state] : known["load"].items())
        if (state != told) {
            mbQuietLoad_(
                {std::stoi(part), network_.empty() ? game.device.platform->getCurNetConnectStatus() : network_});
            state = told;
            game.device.local.writeData(quietLoads, known);
        }
}

void LogMgr::printLog() const
{
    for (const Value& record : files_)
        printInfo("LogMgr -printLog {}", record.dump());
}

}
