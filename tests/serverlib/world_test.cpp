/*
 * Runs actions and jobs in a world kept in a file and checks what lasts: a call counts whole or
 * not at all, a repeated request gets its first answer, and jobs fall due at their own moments.
 * act() sends a request as the one player, whose token and request numbers the fixture keeps.
 * open() builds the world anew on the same file, which stands for a restart, and look() reads the
 * state back through an ordinary action.
 */
#include "places.h"
#include "server/engine/world.h"
#include "session/rules/session.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

namespace vq::server
{

// Parameters of most of the actions here. A request without id or count is refused, even where the
// action does not use them; list may be missing.
struct Work {
    std::string id;
    std::int64_t count = 0;
    std::vector<int> list;

    static void fields(auto& f)
    {
        f("id", &Work::id, needed);
        f("count", &Work::count, needed);
        f("list", &Work::list);
    }
};

struct Tally {
    static constexpr auto block = "tally";
    std::vector<std::string> lines;
    static void fields(auto& f) { f("lines", &Tally::lines); }
};
// What follows from the tally whenever the player has done something.
struct Thanks {
    static constexpr auto block = "thanks";
    std::size_t lines = 0;
    static void fields(auto& f) { f("lines", &Thanks::lines); }
};

// One of the same name as another.
struct Lines {
    static constexpr auto block = Tally::block;
    int lines = 0;
    static void fields(auto& f) { f("lines", &Lines::lines); }
};

// A world with one player and a few actions of its own, asked without a network.
class WorldTest : public testing::Test
{
protected:
    WorldTest()
    {
        // The order matters: the world needs the packs, the account needs the world, and the token
        // needs the account.
        packs.open(inSource("content"));
        open();
        uid = world->accounts().create("ann", "secret");
        token = world->accounts().newToken(uid);
    }
    // emplace() destroys the world there was before it makes the new one, so two are never open on
    // the file at once. The actions must be registered again each time, as they are moved into the
    // world.
    void open()
    {
        Actions actions;
        actions.keep<ActorInfo>();
        actions.keep<Bag>();
        actions.on("give", [](Call& call) {
            const auto work = call.read<Work>();
            call.grant({{work.id, 1}}, work.count);
        });
        actions.on("buy", [](Call& call) {
            const auto work = call.read<Work>();
            call.pay({{"G", 5}, {"BS1", 1}}, work.count);
            call.push(call.uid(), SOCKET_STP::MAIL_RECV, {{"bought", work.id}});
            call.note("buy", work.id, work.count);
            call.grant({{work.id, 1}}, work.count);
            // Comes last on purpose: by now the price is paid, the message pushed, the deed noted
            // and the goods granted, so a refusal here shows whether all of it is undone.
            call.require(work.list.empty(), "too late");
        });
        // Tally and Lines claim the same block with different types, which is a fault like the one
        // thrown by "break".
        actions.on("mix up", [](Call& call) { call.mine<Tally>(), call.mine<Lines>().lines = 7; });
        actions.on("break", [](Call& call) {
            call.grant({{"G", 1}});
            throw Error("a fault in a handler");
        });
        actions.on("build", [](Call& call) { call.later(60, "built", {{"id", "B1"}, {"count", 2}}); });
        // Here now() is the moment the job was due, however late the world gets to it. B1 falls
        // due 60 seconds after "build" and sets up B2 with a count of 1, which falls due at 120
        // and sets up nothing more.
        actions.job("built", [](Call& call) {
            const auto work = call.read<Work>();
            call.mine<Tally>().lines.push_back(fmt::format("{} at {}", work.id, call.now() - start));
            if (work.count > 1)
                call.later(60, "built", {{"id", "B2"}, {"count", 1}});
        });
        actions.on("look", [](Call& call) {
            call.answer({{"tally", call.mine<Tally>().lines}, {"bought", call.deeds("buy", "FS2")}});
            for (const char* id : {"G", "BS1", "FS2"})
                call.answer({{id, call.count(id)}});
        });
        actions.afterEach([](Call& call) { call.mine<Thanks>().lines = call.mine<Tally>().lines.size(); });
        actions.block<Thanks>();
        actions.on("enter", [](Call& call) { call.enter(); });
        actions.on("wait", [](Call& call) { call.pass(call.read<Work>().count); });
        world.emplace(folder / "world.db", tables, std::move(actions));
        world->onPush(
            [this](const std::string& to, SOCKET_STP, const std::string& message) { pushed += to + message; });
    }

    Value act(const std::string& action, Value params = Value::object())
    {
        // emplace() leaves a number that is already there, so a test can repeat a request by
        // giving its own. The token is set in any case.
        params.emplace("act_unique_version", std::to_string(++calls));
        params["access_token"] = token;
        return Value::parse(world->act(action, std::move(params)));
    }
    Value look() { return act("look")["info"]; }

    // Static, because the handler of "built" uses it without capturing the fixture.
    static inline std::int64_t start = 0;
    const TempFolder folder;
    Packs packs;
    Tables tables{packs};
    std::optional<World> world;
    std::string uid, token, pushed;
    int calls = 0;
};

TEST(Actions, twoOfOneNameAreRefused)
{
    Actions actions;
    const auto nothing = [](Call&) {};
    // Keeping the same type twice is allowed; another type with the same block name is not.
    actions.keep<Tally>();
    actions.keep<Tally>();
    EXPECT_THROW(actions.block<Lines>(), Error);
    // An action and a job may share a name, but a second of either kind is refused until
    // complete() has been called.
    actions.on("mow", nothing), actions.job("mow", nothing);
    EXPECT_THROW(actions.on("mow", nothing), Error);
    EXPECT_THROW(actions.job("mow", nothing), Error);
    actions.complete();
    actions.job("mow", nothing); // a test stands in for a feature
}

TEST_F(WorldTest, aCallCountsWholeOrNotAtAll)
{
    EXPECT_EQ(act("give", {{"id", "G"}, {"count", "12"}})["info"]["money"]["G"], 12);
    act("give", {{"id", "BS1"}, {"count", "3"}});
    // Two cost 10 G and 2 BS1, which leaves 2 of the 12 and 1 of the 3.
    const Value bought = act("buy", {{"id", "FS2"}, {"count", "2"}});
    EXPECT_EQ(bought["info"], Value::parse(R"({"money": {"G": 2}})"));
    EXPECT_NE(pushed.find(R"("info":{"bought":"FS2"},"stp":10)"), std::string::npos) << pushed;
    const Value after = look();
    EXPECT_EQ(after, Value::parse(R"({"G": 2, "BS1": 1, "FS2": 2, "bought": 2, "tally": []})"));

    // Cleared so that the empty text at the end proves that no refused call has pushed anything.
    pushed.clear();
    // With 2 G and 1 BS1 left, one more fails for want of G with msg_code_3; where BS1 is short
    // too, the reply is msg_code_8. Five times the largest count would not fit 64 bits, yet it is
    // refused like any price that is too high. Counts below 1, texts that are no such number, a
    // missing count and a deeply nested list get msg_code_1.
    const std::pair<Value, const char*> refused[] = {
        {{{"id", "FS2"}, {"count", "1"}}, "msg_code_3"},
        {{{"id", "FS2"}, {"count", "0"}}, "msg_code_1"},
        {{{"id", "FS2"}, {"count", "-1"}}, "msg_code_1"},
        {{{"id", "FS2"}, {"count", "9223372036854775807"}}, "msg_code_8"},
        {{{"id", "FS2"}, {"count", "two"}}, "msg_code_1"},
        {{{"id", "FS2"}, {"count", "1e400"}}, "msg_code_1"},
        {{{"id", "FS2"}}, "msg_code_1"},
        {{{"id", "FS2"}, {"count", "1"}, {"list", std::string(5000, '[')}}, "msg_code_1"},
    };
    for (const auto& [params, msg] : refused)
        EXPECT_EQ(act("buy", params)["msg"], msg) << params;
    // Makes the next purchase affordable, so that it can fail only at its last step.
    act("give", {{"id", "G"}, {"count", "100"}});
    EXPECT_EQ(act("buy", {{"id", "FS2"}, {"count", "1"}, {"list", "[1]"}})["msg"], "too late");
    for (const char* faulty : {"break", "mix up"})
        EXPECT_EQ(act(faulty)["msg"], "msg_code_6") << faulty;
    // Still 102 G: neither the 5 of the late purchase nor the 1 that "break" granted has stayed.
    EXPECT_EQ(look(), Value::parse(R"({"G": 102, "BS1": 1, "FS2": 2, "bought": 2, "tally": []})"));
    EXPECT_EQ(pushed, "");
}

TEST_F(WorldTest, aRepeatedRequestIsAnsweredFromMemoryAlsoAfterARestart)
{
    const Value give{{"id", "D"}, {"count", "5"}, {"act_unique_version", "150000000042"}};
    const Value first = act("give", give);
    EXPECT_EQ(act("give", give), first);
    open();
    EXPECT_EQ(act("give", give), first);
    // 5 + 1: the request sent three times has counted once.
    EXPECT_EQ(act("give", {{"id", "D"}, {"count", "1"}})["info"]["money"]["D"], 6);
}

// Its client may hear the first answer last, or only that one.
TEST_F(WorldTest, whatWasRefusedIsRefusedAgainAlsoWhenItCouldBeGrantedByThen)
{
    const Value buy{{"id", "FS2"}, {"count", "1"}, {"act_unique_version", "150000000042"}};
    const Value first = act("buy", buy);
    EXPECT_EQ(first["msg"], "msg_code_8");
    act("give", {{"id", "G"}, {"count", "5"}});
    act("give", {{"id", "BS1"}, {"count", "1"}});
    // The price could be paid now, but the number is the old one and so is the answer. The same
    // purchase under a new number goes through.
    EXPECT_EQ(act("buy", buy), first);
    EXPECT_EQ(act("buy", {{"id", "FS2"}, {"count", "1"}})["msg"], "success");
}

TEST_F(WorldTest, jobsFallDueAtTheirOwnMomentsAndSurviveARestart)
{
    // The handler of "built" measures from this moment, so it has to be set before the jobs run.
    start = act("build")["time"];
    open();
    EXPECT_TRUE(look()["tally"].empty());
    // An hour goes by in one call, and both jobs must still have run at 60 and 120 seconds, not at
    // the end of it.
    EXPECT_GE(act("wait", {{"id", ""}, {"count", "3600"}})["time"], start + 3600);
    EXPECT_EQ(look()["tally"], Value::parse(R"(["B1 at 60", "B2 at 120"])"));
    open();
    EXPECT_GE(act("look")["time"], start + 3600) << "the clock never goes back";
}

TEST_F(WorldTest, whoEntersIsToldWhatFollowsFromTheJobsSinceHeLeft)
{
    act("build");
    act("wait", {{"id", ""}, {"count", "3600"}});
    // The two jobs wrote two lines while nobody called. The answer must already hold what
    // afterEach makes of them, not the state before.
    EXPECT_EQ(act("enter")["info"]["thanks"]["lines"], 2);
}

TEST_F(WorldTest, whatWasAnsweredSurvivesAKill)
{
    // Closed before the fork, so that parent and child do not share an open world.
    world.reset();
    int answers[2];
    ASSERT_EQ(pipe(answers), 0);
    const pid_t child = fork();
    if (child == 0) {
        // The child opens its own world and writes one byte for each gift that was answered with
        // success. It leaves only by the kill or by _exit(), and so never runs the rest of the
        // test.
        open();
        for (char one = 1;; one = 1)
            if (act("give", {{"id", "G"}, {"count", "1"}})["msg"] != "success" || write(answers[1], &one, 1) != 1)
                _exit(1);
    }
    ::close(answers[1]);
    std::int64_t answered = 0;
    for (char one; answered < 100 && read(answers[0], &one, 1) == 1;)
        ++answered;
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    // Counts the bytes the child had still written before it died. The reading ends only because
    // the parent has closed its own writing end and the child's went with it.
    for (char one; read(answers[0], &one, 1) == 1;)
        ++answered;
    ::close(answers[0]);
    open();
    // The child counted its requests in its own copy of calls. Without this jump the parent would
    // begin at 1 again and get the child's remembered answers instead of a look.
    calls = 1'000'000;
    EXPECT_GE(answered, 100);
    EXPECT_GE(look()["G"], answered);
    // The child may have been killed after a gift was kept and before its byte was written, so one
    // more than was counted is right.
    EXPECT_LE(look()["G"], answered + 1) << "the last one may have died on its way out";
}

TEST_F(WorldTest, anUnknownActionIsRefused)
{
    EXPECT_EQ(act("FeedAction.somethingNew")["msg"], "msg_code_1");
}

}
