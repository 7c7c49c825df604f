/*
 * Checks how values, signals, observed arrays and the event bus call their listeners, and when
 * they stop. A binding belongs to an Owner and ends with it, which the tests bring about by end()
 * or by destroying the owner. Handlers here write, bind, remove or destroy the very thing that is
 * calling them, and the order of the calls is collected in a string. Hold and Holds serve the
 * waiting: something goes on once the last Hold is released.
 */
#include "core/bindable_array.h"
#include "core/global_event.h"
#include "core/log.h"
#include "core/observable.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(Owner, endsItsTiesAndEmptiesWeakReferences)
{
    struct Thing : Owner {
    };
    auto thing = std::make_unique<Thing>();
    const Weak<Thing> weak(thing.get());
    const Weak<Thing> copy = weak;
    EXPECT_EQ(copy.get(), thing.get());
    Observable<int> gold(5);
    int seen = 0;
    // bind calls the handler at once with the present value, so 5 is seen before anything is
    // written.
    gold.bind(*thing, [&](int value) { seen = value; });
    EXPECT_EQ(seen, 5);
    thing.reset();
    gold = 6;
    EXPECT_EQ(seen, 5);
    EXPECT_FALSE(weak);
    EXPECT_FALSE(copy);
}

TEST(Owner, aReferenceThatIsTakenWhileItEndsIsEmptyToo)
{
    Weak<Owner> late;
    auto owner = std::make_unique<Owner>();
    Signal<> signal;
    Hold last([&late, its = owner.get()] { late = its; });
    // The handler owns the Hold, so ending the owner drops the binding, which releases the Hold
    // and runs its function. That makes a new weak reference to an owner already on its way out,
    // and it must end up empty.
    signal.bind(*owner, [held = std::move(last)] {});
    owner.reset();
    EXPECT_FALSE(late);
}

TEST(Observable, theLastThingHeardIsTheNewest)
{
    Owner owner;
    Observable<int> guests(0);
    int shown = 0;
    guests.bindWrites(
        owner,
        [&](int count) {
            if (count > 10)
                guests = 10;
        },
        2);
    guests.bindWrites(owner, [&](int count) { shown = count; });
    // The handler of priority 2 answers 12 by writing 10, which starts a second round inside the
    // first. The outer round still carries 12, and it mustn't have the last word.
    guests = 12;
    EXPECT_EQ(shown, 10);
}

TEST(Signal, callsByPriorityAndSurvivesWhateverItsHandlersDo)
{
    Log log({.quiet = true});
    auto signal = std::make_unique<Signal<int>>();
    Owner first, second, late;
    std::string calls;
    signal->bind(
        first, [&](int) { calls += "a"; }, 1);
    signal->bind(
        second, [&](int) { calls += "b"; }, 1);
    signal->bind(
        first,
        [&](int step) {
            calls += "c";
            if (step == 1)
                second.end();
            if (step == 2)
                signal->bind(
                    late, [&](int) { calls += "d"; }, 0);
            if (step == 4)
                signal.reset();
        },
        2);
    // A higher priority is called earlier, so this one throws first in each of the four raises.
    // The others are called all the same, and the log counts 4 faults.
    signal->bind(
        late, [](int) { throw std::runtime_error("broken listener"); }, 3);

    // Step 1 ends the owner of "b" before its turn, and step 2 binds "d", which is first heard in
    // step 3. Step 4 destroys the signal inside its own raise, so "a" and "d" are no longer
    // called.
    signal->raise(1);
    EXPECT_EQ(calls, "ca") << "an owner that ends during a raise isn't called any more";
    calls.clear();
    signal->raise(2);
    EXPECT_EQ(calls, "ca") << "who binds during a raise hears the next one";
    calls.clear();
    signal->raise(3);
    EXPECT_EQ(calls, "cad");
    calls.clear();
    signal->raise(4);
    EXPECT_EQ(calls, "c") << "the signal went with its first handler";
    EXPECT_EQ(log.faults(), 4);
}

struct Hero {
    Observable<int> lv{1};
    static void fields(auto& f) { f("lv", &Hero::lv); }
};

struct Heroes {
    BindableArray<Hero> had;
    static void fields(auto& f) { f("had", &Heroes::had); }
};

class BindableArrayTest : public testing::Test
{
protected:
    BindableArrayTest()
    {
        set.bindAdd(owner,
                    [this](const std::string& key, int value) { log += fmt::format("add {}={}; ", key, value); });
        set.bindSet(owner,
                    [this](const std::string& key, int value) { log += fmt::format("set {}={}; ", key, value); });
        set.bindRemove(owner,
                       [this](const std::string& key, int value) { log += fmt::format("remove {}={}; ", key, value); });
        // The update handler is told after each add, set or remove, the updateTo handler once
        // after a whole reload.
        set.bindUpdate(owner, [this](const std::string& key, int) { log += "update " + key + "; "; });
        set.bindUpdateTo(owner, [this] { log += "updateTo; "; });
    }
    std::string took() { return std::exchange(log, {}); }

    BindableArray<int> set;
    Owner owner;
    std::string log;
};

TEST_F(BindableArrayTest, tellsOfEveryWriteInOrder)
{
    set.set("G", 1);
    EXPECT_EQ(took(), "add G=1; update G; ");
    // A handler bound to one key is called at once, and gets null when the key is absent. It hears
    // of a change before the handlers of the whole array do.
    set.bind(owner, "G", [this](const int* value) { log += fmt::format("G is {}; ", value ? *value : -1); });
    EXPECT_EQ(took(), "G is 1; ");
    // Writing the same value again is still told as a set.
    set.set("G", 1);
    EXPECT_EQ(took(), "G is 1; set G=1; update G; ");
    set.remove("G");
    EXPECT_EQ(took(), "G is -1; remove G=1; update G; ");
    // The key is already gone, so nobody is told.
    set.remove("G");
    EXPECT_EQ(took(), "");
    // The binding to G has outlived the removal and hears the new value.
    set.set("G", 2);
    EXPECT_EQ(took(), "G is 2; add G=2; update G; ");
}

TEST_F(BindableArrayTest, aReloadMergesInPlace)
{
    set.set("G", 1);
    set.set("S", 2);
    took();
    // D is new, G is changed and S isn't in the new content, so they are told as add, set and
    // remove.
    set.updateTo({{"D", 4}, {"G", 3}});
    EXPECT_EQ(took(), "add D=4; update D; set G=3; update G; remove S=2; update S; updateTo; ");
}

TEST(BindableArray, aHandlerMayRemoveWhatOthersStillHearOf)
{
    const std::string letter = "a text too long to be kept inside the string";
    BindableArray<std::string> letters;
    Owner owner;
    std::string heard;
    // The first handler removes the record while the second has yet to hear of it. The text given
    // to the second must stay readable although the array is already empty.
    letters.bindAdd(owner, [&](const std::string& key, const std::string&) { letters.remove(key); });
    letters.bindAdd(owner, [&](const std::string&, const std::string& text) { heard = text; });
    letters.set("first", letter);
    EXPECT_EQ(heard, letter);
    EXPECT_TRUE(letters.empty());

    BindableArray<std::string> others({{"first", letter}});
    // Here the removal happens in the call that bind makes at once, and text is read only
    // afterwards.
    others.bind(owner, "first", [&](const std::string* text) {
        others.remove("first");
        heard = text ? *text : "";
    });
    EXPECT_EQ(heard, letter) << "already when it binds";
}

TEST(BindableArray, bindingsInsideItsRecordsOutliveAReload)
{
    Heroes heroes;
    updateRecord(heroes, Value::parse(R"({"had": {"H1": {"lv": 3}}})"));
    Owner view;
    std::string seen;
    heroes.had.find("H1")->lv.bind(view, [&](int lv) { seen += std::to_string(lv); });
    // H1 must stay the same object for its binding to hear 4 after 3. H2 comes without a level and
    // takes the default 1.
    updateRecord(heroes, Value::parse(R"({"had": {"H1": {"lv": 4}, "H2": {}}})"));
    EXPECT_EQ(seen, "34");
    EXPECT_EQ(writeRecord(heroes).dump(), R"({"had":{"H1":{"lv":4},"H2":{"lv":1}}})");
}

TEST(GlobalEvent, theSenderWaitsForListenersThatAskForTime)
{
    GlobalEvent bus;
    Owner sender, guide, story;
    Hold guideIsBusy;
    int done = 0;
    bus.dispatchTaskEvent(sender, {"LoginComplete"}, [&] { ++done; });
    EXPECT_EQ(done, 1) << "nobody listens, so nobody waits";

    bus.addTaskListener(guide, "LoginComplete", [&](const TaskEvent& event) {
        // The Hold is kept beyond the handler, so the sender's function waits for its release.
        // removeMe ends only the listening, not this wait.
        guideIsBusy = event.wait();
        event.removeMe();
    });
    bus.addTaskListener(story, "LoginComplete", [&](const TaskEvent& event) {
        EXPECT_EQ(event.event.get<int>("lv"), 3);
        EXPECT_EQ(event.event.get<std::string>("lv", "none"), "none");
        // This Hold goes when the handler returns, so the story doesn't delay the sender.
        [[maybe_unused]] const Hold atOnce = event.wait();
    });
    bus.dispatchTaskEvent(sender, {"LoginComplete", {{"lv", 3}}}, [&] { ++done; });
    EXPECT_EQ(done, 1);
    guideIsBusy.release();
    EXPECT_EQ(done, 2);
    bus.dispatchTaskEvent(sender, {"LoginComplete", {{"lv", 3}}}, [&] { ++done; });
    EXPECT_EQ(done, 3) << "the guide asked to hear it once";
    EXPECT_TRUE(bus.hasEvent("LoginComplete"));
    story.end();
    EXPECT_FALSE(bus.hasEvent("LoginComplete"));

    bus.addTaskListener(guide, "LoginComplete", [&](const TaskEvent& event) { guideIsBusy = event.wait(); });
    bus.dispatchTaskEvent(sender, {"LoginComplete"}, [&] { ++done; });
    sender.end();
    // The release would now let the sender's function run, but it was tied to the sender, so done
    // stays 3.
    guideIsBusy.release();
    EXPECT_EQ(done, 3) << "the sender has gone while the guide was busy";
}

TEST(Holds, tellOfTheFirstAndTheLast)
{
    std::string told;
    // Declared outside the block so that it outlives pause.
    Hold last;
    {
        Holds pause([&](bool held) { told += held ? "paused " : "goes on "; });
        Hold a = pause.take();
        {
            const Hold b = pause.take();
            // b is still held, so releasing a tells nothing; "goes on" follows when b leaves its
            // block.
            a.release();
            EXPECT_TRUE(pause.held());
        }
        EXPECT_EQ(told, "paused goes on ");
        last = pause.take();
    }
    // pause is gone by now, so this release must not call its function.
    last.release();
    EXPECT_EQ(told, "paused goes on paused ");
}

}
