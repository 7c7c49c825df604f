#pragma once

#include "game/module_base.h"
#include "session/rules/session.h"

#include <set>

namespace vq
{

// What the player gives to sign in.
struct LoginData {
    // Each service has its own form of the request.
    enum class Form { plain, facebook, vk, qqSpace };

    std::string uid;
    std::string name;
    std::string pw;
    int reg = 1; // 1 lets the server make the account when there is none
    Form form = Form::plain;
    std::optional<std::string> pf_access_token; // with which a social network vouches for him
    std::optional<std::string> uid_code;        // binds this device to an account that he has with QQ
    bool isGuest = false;
    // Follows in place of a message when the server doesn't let him in with what he has given.
    std::function<void()> isStranger;
};

// The session: it signs the player in, hands the managers his data, and holds his currencies.
class User : public Owner
{
public:
    // Seconds after which the player enters the game even if a manager still holds him back.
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

    void login(LoginData data);
    // Loads the player's data and enters the game; `params` may carry the lord that a new player has chosen.
    void initData(Value params = Value::object());
    static constexpr const char* cityScene = "CityScene";
    void enterCityScene();
    // The siege with which a new player begins, at one of its stages.
    static constexpr const char* storyScene = "LoginStoryScene";
    void enterPreGuideScene(int stage = 1);
    // False while a new account has not chosen its lord.
    bool hasSelectLord() const { return hasSelectLord_; }
    static constexpr const char* lordChoice = "app.loginStory.LordChoiceView";
    bool newInCity = true; // until he enters it for the first time since the start

    // Kept on the device: the world for the next sign-in only, and whether QQ has ever let this device in.
    static constexpr LocalKey<int> loginWorld{"LOGIN_WORLD", -1};
    static constexpr LocalKey<bool> qqSpaceHasBind{"QQ_SPACE_HAS_BIND", false};

    // Who came in last, unless as a guest, and the accounts whose lord was chosen on this device.
    static constexpr const char* lastUserId = "lastUserId";
    static constexpr const char* abTestInfo = "abTestInfo";

    bool isGuest() const { return who_.isGuest; }
    // The group of this sign-in, for trials of the game's beginning: "a0" to "a3", or "ss".
    const std::string& getABTest() const { return abTest_; }
    std::set<std::string> debugFlags; // that a developer has typed; the name of a group puts him into it
    // Tells the server how far a new player has come: "plot", "select_lord", "battle" and the like.
    void taskLog(const std::string& type, const Value& state);
    // All of the player's data as it came when he entered.
    const LoginBlocks& getLowLevelBasicInfo() const { return basicInfo_; }
    // His guild, for the broadcast socket's login; 0 without one.
    std::int64_t gid = 0;

    // The reward for a new version of the program: 1 can be claimed, 2 was.
    int updRewardType = 0;

    // Who has signed in, also before his data is there.
    const std::string& accountId() const { return login_.uid_w; }
    // The player's id on the server; empty until he has come in.
    const std::string& uid() const { return uid_; }

    // The session's own part of the player's data. His currencies stand in it by letter, or by id of an item, and only
    // replies and their rules change them.
    ActorInfo actorInfo;
    BindableArray<std::int64_t>& score() { return actorInfo.user_info.score; }
    std::int64_t getItem(const std::string& id) const { return actorInfo.user_info.score.get(id); }
    // Whether an answer has told his balance of a currency after that moment. News from that moment are in it already.
    bool isToldSince(const std::string& id, double moment) const;
    bool checkItem(const std::string& id, std::int64_t wanted) const { return getItem(id) >= wanted; }

private:
    // Asks the server for the next step of the way in. When that leads nowhere, the player hears why and can try again.
    void step(const std::string& action, Value params, std::function<void(const ServerReply&)> next);
    void turnAway(const std::string& why);
    Value loginParams(const LoginData& data) const;
    void handleLogin(const ServerReply& reply);
    std::string groupOf(const LoginReply& login) const;
    void leadNewPlayer();
    void rememberAccount(bool isNew);
    void loginManagers(const ServerReply& reply);
    void complete();
    void updateItem(const Value& money);
    void startLoginSocket();
    void loginSocket();

    Game& game_;
    LoginData who_; // as he signed in
    bool hasSelectLord_ = true;
    bool isLordInDoubt_ = false; // he has chosen one, and hasn't come in yet
    std::string abTest_;
    LoginReply login_;
    LoginBlocks basicInfo_;
    std::string uid_;
    std::map<std::string, std::unique_ptr<ModuleBase>, std::less<>> managers_;
    std::vector<ModuleBase*> made_;        // in the order of their making; the last one goes first
    std::map<std::string, double> toldAt_; // when `money` has last told of a currency, in whole seconds
    std::set<std::string> waiting_;        // managers that still take in the player's data
    Hold entering_;                        // the player waits behind the mask until they are done
};

}
