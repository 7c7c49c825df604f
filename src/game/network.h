#pragma once

#include "core/enums.h"
#include "core/holds.h"
#include "core/local_data.h"
#include "core/record.h"
#include "core/signal.h"
#include "net/http.h"
#include "net/net_log.h"

#include <array>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace vq
{

class Game;

// What the server said to a request.
struct ServerReply {
    std::string msg;              // "success", or the key of the text that says why not, also when no answer came
    Value info = Value::object(); // a record, or a list
    bool tells = false;           // it has an `info`, even if that is empty
    double time = 0;              // the server's clock
    bool answered = true;         // false: nothing sensible came back

    bool success() const { return answered && msg == M_SUCCESS; }
};

struct SendOptions {
    bool loading = true; // the player waits behind the loading mask
    // A step of the sign-in. However it ends, its handler hears of it and lets the player go on or try again.
    bool isWayIn = false;
    // The answer is a whole record. It may already hold what requests that were under way at the same time have
    // changed, so it is applied after their answers.
    bool isRecord = false;
    // It changes what the player owns. The next such request goes out when this one is answered: only so does the
    // server do them in the order in which he asked.
    bool inTurn = false;
    // It must not get lost with the connection, as the record of a battle. It stays on the device until it is answered:
    // the player is asked whether to try again, and after the next sign-in it goes out by itself.
    bool isKept = false;
    // Nothing is paid or given for it, and the player doesn't wait for it. An answer that isn't JSON will do, and when
    // none comes, the request is sent again later and the session goes on.
    bool isFree = false;
    // It changes nothing, and the player doesn't wait behind the mask: it, too, is sent again later.
    bool canWait = false;
    // Whether it would by now do something else than what was asked. Then it isn't sent, nor sent again.
    std::function<bool()> hasLapsed;
    // What a success changes. It sees the records as the server found them, before the parts that any reply may bring.
    // An answer without a `msg` comes here, too. When this throws, both sides no longer agree and the session ends.
    std::function<void(const ServerReply&)> apply;
};

// The one way to the game server. It adds what every request carries, tries a failed transfer again, applies what any
// reply may bring for the whole session, and takes the errors that end the session out of the callers' hands.
//
// A request ends in exactly one way: its handler hears the answer, or it is destroyed unheard because the owner ended,
// the server couldn't be reached or the session is over. Whatever the handler holds is released in every case. A
// request for which nobody waits is put off while there is no network, and sent again afterwards.
//
// Requests that change what the player owns go out one after the other, all others at once. Answers are applied in the
// order in which the server acted. So an early answer waits for those to requests that were sent before its own.
class GameNetworkEx
{
public:
    using Handler = std::function<void(const ServerReply&)>;
    using BlockHandler = std::function<void(const Value& block)>;

    static constexpr int tries = 3;
    // Seconds after which an answer that holds up others is taken for lost, and its request is sent again. Also the
    // pause before another try without a network, as a phone has none while it changes from one to another.
    static constexpr double patience = 3;
    // What any reply may say of how the player stands now.
    static constexpr std::array stateFields{"money", "stamina", "lord_sword", "task"};

    GameNetworkEx(Game& game, Http& http);

    void sendMsgToServer(Owner& owner, const std::string& action, Value params, Handler handler,
                         SendOptions options = {});

    // Parts of `info` that any reply may bring, such as "task" or "stamina", go to whoever registered for them, before
    // the request's own handler.
    void onBlock(Owner& owner, const std::string& name, BlockHandler handler);

    // Somebody asks again for this action. If its request was put off for want of a network, it goes out at once.
    void hurry(const std::string& action);

    // Applies, by `step`, what the server has said by itself at that time. It takes its turn among the answers: an
    // older answer may still be on its way, and would undo the news if it came second.
    void hear(Owner& owner, double time, std::function<void()> step);
    // The latest moment of which an answer has told. News that come after it, and aren't younger, may be in it already.
    double toldUpTo() const { return toldUpTo_; }

    // Hands these parts of a reply out once more: for managers that are made only when the player's data has come.
    void applyBlocks(const ServerReply& reply);

    // A value that rides on the next request, whatever that is. `done` hears whether the server has it. It goes again
    // with a later request when the first one fails or is refused.
    void setExtendData(const std::string& key, Value value, std::function<void(bool saved)> done = {});

    // Sends what an earlier session of this player has kept, before his data is loaded. `then` follows when that is
    // answered, or at once when there is nothing.
    void deliverKept(std::function<void()> then);
    // The server's answer to the first delivered request of this action. Each answer is given out once.
    std::optional<ServerReply> takeBelated(const std::string& action);

    void setToken(std::string token) { token_ = std::move(token), isSigningIn_ = false; }
    const std::string& token() const { return token_; }
    // The address of the server. An empty one changes nothing.
    void changeServer(const std::string& url);
    const std::string& serverUrl() const { return url_; }

    // Kept on the device: 1 while the player comes from QQ's own pages, which every request has to say.
    static constexpr LocalKey<bool> isQQSpace{"IS_QQ_SPACE", false};

    // Tells the server of a fault in the client.
    void sendErrorMsgToServer(const std::string& text, int level);

    // Requests that wait for their answer.
    int waiting() const { return static_cast<int>(waiting_.size() + putOff_.size()); }

private:
    struct Request;
    struct Extend {
        Value value;
        std::function<void(bool)> done;
        int refusals = 0;
    };

    void enter(const std::shared_ptr<Request>& request);
    void sendInTurn();
    void start(const std::shared_ptr<Request>& request);
    void attempt(const std::shared_ptr<Request>& request);
    void doubt(const std::shared_ptr<Request>& request);
    void attemptLater(const std::shared_ptr<Request>& request);
    void askWhetherToTry(const std::shared_ptr<Request>& request);
    void putOff(const std::shared_ptr<Request>& request);
    void askAgain(bool isHeard);
    void goAgain(const std::shared_ptr<Request>& request, bool isHeard);
    void receive(const std::shared_ptr<Request>& request, const HttpReply& answer);
    void finishInOrder();
    void finish(Request& request);
    void fail(Request& request);
    void endSession(const std::string& why);
    std::uint64_t uniqueVersion();
    void reportTimes(const std::string& notes);

    Game& game_;
    Http& http_;
    std::string url_;
    std::string token_;
    bool isSigningIn_ = false; // the server may have ended his earlier session, and he hasn't heard of the new one yet
    std::map<std::string, Signal<const Value&>> blocks_;
    std::map<std::string, Extend> extend_;
    std::set<std::shared_ptr<Request>> waiting_;
    std::vector<std::shared_ptr<Request>> line_;   // in the order of sending, until the answer is applied
    std::deque<std::shared_ptr<Request>> turns_;   // not sent yet
    std::vector<std::shared_ptr<Request>> putOff_; // until there is a network
    int silences_ = 0;                             // how often in a row they were sent again in vain
    bool isPausing_ = false;                       // a timer runs that sends them again
    Owner silence_;
    NetLog times_;
    std::vector<std::pair<std::string, ServerReply>> belated_;
    double toldUpTo_ = 0;
    int tellings_ = 0;  // how many answers have set toldUpTo_
    bool told_ = false; // the player knows that the session is over
};

}
