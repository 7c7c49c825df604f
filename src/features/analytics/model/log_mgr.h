#pragma once

#include "game/server_action.h"
#include "net/socket_udp.h"
#include "update/rules/actions.h"

#include <deque>

namespace vq
{

// Tells the log servers how the game is played: what a new player does step by step, which pictures and sounds he has
// seen, and how downloads go. Where those servers are comes with the player's data; nobody waits for their answer.
class LogMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "LogMgr";
    explicit LogMgr(Game& its);

    void init() override;
    void onLogin(const LoginBlocks& blocks, Hold ready) override;

    // A step of the player's, and a request to the game server: 0 as it is sent, 1 as it is answered. They go out in
    // groups.
    void logUserAction(const std::string& tag);
    void logRequest(int state, const std::string& action, const std::string& index);

    // A file is begun, or has come at so many bytes a second.
    struct FileRecord {
        std::string file;
        std::optional<double> speed;
        std::uint64_t size = 0;
    };
    // Files are told in groups. `atOnce` is for the last one, which has none to wait for.
    void addDlLog(const FileRecord& record, bool atOnce = false);

    // A part of the large pack has come by itself. The game server hears of each once, at the next sign-in if need be.
    void addQuiteDlLog(int part);

    void setChanel(const std::string& name) { channel_ = name; }
    std::string getChanel() const;

    // For developers: the files of this run, a line each.
    void printLog() const;

private:
    void upload(const Event& wish);
    void startLog();
    void sendActions();
    void sendUsage(int minutes);
    void connectDlLogSocket();
    void sendDlLog();
    void tellParts();
    Value message(const std::vector<Value>& records) const;
    void cache(Value record);
    void saveLogLocal(const Value& record, std::string_view tag = "add") const;

    const Request<action::tellOfQuietLoad> mbQuietLoad_{*this, {.silent = true}};
    bool isNewPlayer_ = false;
    std::string channel_;
    std::deque<Value> actions_;
    std::unique_ptr<SocketUDP> datagrams_;
    std::deque<Value> files_; // of this run, the newest
    std::size_t unsent_ = 0;  // how many of them, the newest, still have to be sent
    double sentAt_ = 0;
    SocketBase line_;
    std::string network_; // over which the first part came
};

}
