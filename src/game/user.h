#pragma once

#include "game/module_base.h"
#include "session/rules/session.h"

#include <set>

namespace vq
{

// What the player gives to sign in. Parameters of the login request, named as they travel.
struct LoginData {
    std::string uid;
    std::string name;
    std::string pw;
    int reg = 1; // 1 lets the server make the account when there is none
    int qereg = 1;
    int device = 2;
    std::string pf_access_token;
    std::string uid_code;

    static void fields(auto& f)
    {
        f("uid", &LoginData::uid);
        f("name", &LoginData::name);
        f("pw", &LoginData::pw);
        f("reg", &LoginData::reg);
        f("qereg", &LoginData::qereg);
        f("device", &LoginData::device);
        f("pf_access_token", &LoginData::pf_access_token);
        f("uid_code", &LoginData::uid_code);
    }
};

// The session: it signs the player in, hands the managers his data, and holds his currencies.
class User : public Owner
{
public:
    // Nobody keeps the player out of the game for longer, whatever he still waits for.
    static constexpr double loginPatience = 15;

    explicit User(Game& game);
    ~User();

    // The manager under a key, made when it is first asked for; null when there is none.
    ModuleBase* getModule(std::string_view key);
    template <class M>
    M& get()
    {
        M* manager = dynamic_cast<M*>(getModule(M::key));
        require(manager != nullptr, fmt::format("there is no manager {}", M::key));
        return *manager;
    }

    void login(const LoginData& data);
    // Loads the player's data and enters the game; `params` may carry the lord that a new player has chosen.
    void initData(Value params = Value::object());
    static constexpr const char* cityScene = "CityScene";
    void enterCityScene();
    bool newInCity = true; // until he enters it for the first time since the start

    // The reward for a new version of the program: 1 can be claimed, 2 was.
    int updRewardType = 0;

    // The player's id on the server; empty until he has come in.
    const std::string& uid() const { return uid_; }

    // The session's own part of the player's data. His currencies stand in it by letter, or by id of an item, and only
    // replies of the server change them.
    ActorInfo actorInfo;
    BindableArray<std::int64_t>& score() { return actorInfo.user_info.score; }
    std::int64_t getItem(const std::string& id) const { return actorInfo.user_info.score.get(id); }
    bool checkItem(const std::string& id, std::int64_t wanted) const { return getItem(id) >= wanted; }

private:
    // Asks the server for the next step of the way in. When that leads nowhere, the player hears why and can try again.
    void step(const std::string& action, Value params, std::function<void(const ServerReply&)> next,
              SendOptions options = {});
    void handleLogin(const ServerReply& reply);
    void loginManagers(const LoginBlocks& blocks);
    void complete();
    void updateItem(const Value& money);
    void startLoginSocket();

    Game& game_;
    std::string uid_;
    std::map<std::string, std::unique_ptr<ModuleBase>, std::less<>> managers_;
    std::vector<ModuleBase*> made_; // in the order of their making; the last one goes first
    std::set<std::string> waiting_; // managers that still take in the player's data
    Hold entering_;                 // the player waits behind the mask until they are done
};

}
