#pragma once

#include "core/owner.h"
#include "game/books.h"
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
        takeOver(target, readWire<Record>(block(Record::block), Record::block));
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
    // When the player comes in, after all kept records have been filled. The game waits for whoever keeps the hold.
    virtual void onLogin(const LoginBlocks&, Hold) {}

    // The plain road to the server; a ServerAction does the same with types. `handleMsg` gets every real answer.
    void sendMsgToServer(const std::string& action, Value params = Value::object(), SendOptions options = {});

protected:
    // A record that the server keeps too, under the name of its `block`: it is full once the player has come in, and
    // from then on rules change it. Call this in the source file.
    template <class T>
    void keep(T& record)
    {
        books().keep(*this, record, Books::Source::ownBlock);
    }
    // One that isn't part of the basic information: an action `loads` it, or rules fill it.
    template <class T>
    void keepLater(T& record)
    {
        books().keep(*this, record, Books::Source::later);
    }
    virtual void handleMsg(const std::string& action, const ServerReply& reply);

private:
    Books& books() const;
};

// A manager with screens. Their paths may be short: "view.MailMainView" is completed with the manager's own folder.
class MgrBase : public ModuleBase
{
public:
    // `modulePath` is the manager's own, such as "app.mail.MailMgr".
    MgrBase(Game& its, std::string modulePath) : ModuleBase(its), modulePath_(std::move(modulePath)) {}

    std::string getFullViewPath(std::string_view path) const;
    BaseView* openView(std::string_view path, const ViewArgs& args = {});
    BaseView* getView(std::string_view path) const;
    void removeView(std::string_view path);

private:
    std::string modulePath_;
};

}
