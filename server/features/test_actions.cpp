/*
 * Lets tests put the world into a wanted state by request instead of playing up to it.
 * TestAction.prepare makes an account and answers with its uid and password; grant, note and push
 * then work on the account that calls them, and pass lets time go by.
 */
#include "core/digest.h"
#include "server/engine/accounts.h"
#include "server/features/features.h"
#include "server/features/sign_in.h"

namespace vq::server
{

namespace
{

struct Prepare {
    std::string name;
    static void fields(auto& f) { f("name", &Prepare::name, needed); }
};

struct Pass {
    std::int64_t seconds = 0;
    static void fields(auto& f) { f("seconds", &Pass::seconds, needed); }
};

struct Grant {
    Items items;
    static void fields(auto& f) { f("items", &Grant::items, needed); }
};

struct Deed {
    std::string deed, what;
    std::int64_t times = 1;
    static void fields(auto& f) { f("deed", &Deed::deed, needed), f("what", &Deed::what), f("times", &Deed::times); }
};

struct TestPush {
    int stp = 0;
    std::string info; // as JSON
    static void fields(auto& f) { f("stp", &TestPush::stp, needed), f("info", &TestPush::info, needed); }
};

// Every call makes a new account, so that no test finds the traces of another.
void prepare(Call& call)
{
    const std::string name = call.read<Prepare>().name;
    const std::string account = name + "-" + randomHex(8), secret = randomHex(16);
    makePlayer(call, account, secret, name);
    giveLord(call, 1001);
    call.begin("schooled"); // with the story behind him, unless his name gives him tasks
    // The name also picks the prepared state: "climber", which addTowers registers, gives an
    // account with most of its towers won.
    call.begin(name);
    call.answer({{"uid", account}, {"pw", secret}});
}

}

void addTestActions(Actions& actions)
{
    addSparring(actions);
    actions.onAnybody("TestAction.prepare", prepare);
    actions.on("TestAction.grant", [](Call& call) { call.grant(call.read<Grant>().items); });
    actions.on("TestAction.note", [](Call& call) {
        const Deed done = call.read<Deed>();
        call.note(done.deed, done.what, done.times);
    });
    actions.on("TestAction.push", [](Call& call) {
        const TestPush message = call.read<TestPush>();
        // The message goes back to the caller himself, and its content arrives as a string that
        // has to be parsed first.
        call.push(call.uid(), static_cast<SOCKET_STP>(message.stp), Value::parse(message.info));
    });
    actions.onAnybody("TestAction.pass", [](Call& call) {
        const std::int64_t seconds = call.read<Pass>().seconds;
        // Zero and negative spans are refused, so time only moves forward, by at most 400 days or
        // 34,560,000 seconds.
        call.require(seconds > 0 && seconds <= 400 * 86400);
        call.pass(seconds);
    });
}

}
