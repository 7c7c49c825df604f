#pragma once

#include "core/owner.h"
#include "core/record.h"
#include "game/network.h"
#include "game/view_args.h"

#include <map>

namespace vq
{

class BaseView;
class Game;

// The player's data as it came at login, cut into one block for each manager.
struct LoginBlocks {
    Value info = Value::object(); // the whole of it
    double time = 0;              // the server's clock when it was sent

    // A missing block is an empty record.
    const Value& block(std::string_view name) const;
    // Fills the record that names this block, in place.
    template <class Record>
    void read(Record& target) const
    {
        record::read(target, block(Record::block), record::Place{nullptr, Record::block});
    }
};

// Owns a feature's state and speaks for it to the server. One lives as long as the session, made when it is first asked
// for.
class ModuleBase : public Owner
{
public:
    explicit ModuleBase(Game& its) : game(its) {}
    ModuleBase(const ModuleBase&) = delete;
    virtual ~ModuleBase() = default;

    Game& game;

    virtual void init() {}
    // Takes the player's data: first the records that it keeps, then what else it wants of it.
    void login(const LoginBlocks& blocks, const Hold& ready);

    // The plain road to the server; a ServerAction does the same with types. `handleMsg` gets every real answer.
    void sendMsgToServer(const std::string& action, Value params = Value::object(), SendOptions options = {});

protected:
    // A record that the server keeps too: full once the player has come in, and from then on what every answer says has
    // changed in it.
    template <record::Record T>
    void keep(T& record)
    {
        network().follow(*this, record);
        kept_.push_back([&record](const LoginBlocks& blocks) { blocks.read(record); });
    }
    // The game waits for whoever keeps the hold.
    virtual void onLogin(const LoginBlocks&, Hold) {}
    virtual void handleMsg(const std::string& action, const ServerReply& reply);

private:
    GameNetworkEx& network() const;

    std::vector<std::function<void(const LoginBlocks&)>> kept_;
};

// A manager with screens. Their paths may be short: "view.MailMainView" is completed with the manager's own folder.
class MgrBase : public ModuleBase
{
public:
    // `modulePath` is the manager's own, such as "app.mail.MailMgr".
    MgrBase(Game& its, std::string modulePath) : ModuleBase(its), modulePath_(std::move(modulePath)) {}

    std::string getfullViewPath(std::string_view path) const;
    BaseView* openView(std::string_view path, const ViewArgs& args = {});
    BaseView* getView(std::string_view path) const;
    void removeView(std::string_view path);

private:
    std::string modulePath_;
};

}
