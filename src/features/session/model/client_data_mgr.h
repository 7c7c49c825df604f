#pragma once

#include "game/server_action.h"
#include "session/rules/actions.h"

namespace vq
{

// What this client keeps on the game server, by type and key: the guide's progress, the chat's translation switch. The
// mirror here changes only once the server has said yes.
class ClientDataMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "clientDataMgr";
    explicit ClientDataMgr(Game& its);

    ClientData data;

    // Nothing when nobody ever set it.
    Value getData(const std::string& name, const std::string& type) const;
    void setData(const std::string& name, const Value& value, const std::string& type);
    // One value of a type, or all of it.
    void delData(const std::string& type, const std::string& name = {});

    // These cost no request of their own: they ride on the next one, whatever that is.
    void setDataAtNextRequest(const std::string& name, const Value& value);
    void pushDataAtNextRequest(const std::string& type, const std::string& name, const Value& value);

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void mirror(const std::string& type, const Value& values);

    const Request<action::keepEntry> keep_;
    const Request<action::dropEntry> drop_;
    std::map<std::string, Value> waiting_; // what rides on the next request, by type
};

}
