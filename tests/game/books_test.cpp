/*
 * Checks how the client's books follow the server: rules change records through a Ledger when an
 * action succeeds, and observers hear of it afterwards. Farm is a small module with two records
 * and five actions. A test calls an action, plays the server with http->answer, and then compares
 * the records, the log that heard empties, and what took says of masks and messages. Several
 * answers may be open at once, so their order is part of many tests.
 */
#include "game/server_action.h"
#include "game_fixture.h"

namespace vq
{

namespace
{

struct Cow {
    Observable<int> milk{0};
    int age = 0;
    bool seen = false;

    static void fields(auto& f)
    {
        f("milk", &Cow::milk);
        // Loading fills the age, but the audit passes over a difference in it.
        f("age", &Cow::age, apart);
        // A reload leaves this alone even if the server sends a value.
        f("seen", &Cow::seen, clientOnly);
    }
};
struct Herd {
    static constexpr auto block = "herd";
    BindableArray<Cow> cows;
    static void fields(auto& f) { f("cows", &Herd::cows); }
};
struct Dairy {
    static constexpr auto block = "dairy";
    Observable<int> cheese{0};
    static void fields(auto& f) { f("cheese", &Dairy::cheese); }
};
struct Visitors {
    int count = 0;
    // An answer without a count isn't understood at all, rather than read as 0.
    static void fields(auto& f) { f("count", &Visitors::count, needed); }
};
struct Vet { // only the server keeps him
    static constexpr auto block = "vet";
    int visits = 0;
};
struct Barn { // whose manager has forgotten it
    static constexpr auto block = "barn";
    int hay = 0;
    static void fields(auto& f) { f("hay", &Barn::hay); }
};
struct Goats { // who takes the cows' place by mistake
    static constexpr auto block = Herd::block;
    std::string names;
    static void fields(auto& f) { f("names", &Goats::names); }
};
struct OfCow {
    std::string cow;
    // Left out of the form when unset; 2.0 is sent as "2".
    std::optional<double> pails;

    static void fields(auto& f)
    {
        f("cow", &OfCow::cow);
        f("pails", &OfCow::pails);
    }
};

// The server sends no number here, so the client reckons the cheese itself. With none left need
// gets null and the rule fails before anything is taken away, so the cheese can't fall below 0.
void eat(Ledger& me, const NoParams&, const NoAnswer&)
{
    Observable<int>& cheese = me.mine<Dairy>().cheese;
    me.need(cheese > 0 ? &cheese : nullptr);
    cheese = cheese - 1;
}

void milk(Ledger& me, const OfCow& order, const Dairy& made)
{
    // Set before the cow is looked up: if she is unknown the rule has already written, and the
    // books must take that back.
    me.mine<Dairy>().cheese = made.cheese;
    // The client's Vet is blank, so a first milking counts 1, which isn't more than 5, and the
    // rule goes on there all the same. What only the server knows can't stop the client.
    me.require(++me.mine<Vet>().visits > 5);
    Cow& cow = me.need(me.mine<Herd>().cows.find(order.cow));
    cow.milk = cow.milk - 1;
}

class Farm final : public ModuleBase
{
public:
    static constexpr const char* key = "farm";
    explicit Farm(Game& its) : ModuleBase(its)
    {
        keep(herd);
        // Unlike the herd, the dairy isn't expected at the start: the audit leaves it out until a
        // view has brought it.
        keepLater(dairy);
    }

    Herd herd;
    Dairy dairy;
    std::string log;
    // Inside the class the bare name means this member, hence vq::milk for the rule.
    const ServerAction<OfCow, Dairy> milk{
        *this, "Farm.milk", {.rule = vq::milk, .done = [this](auto& order, auto&) { log += order.cow + " done; "; }}};
    // The answer is the whole dairy record and takes the place of a rule. Being silent, it shows
    // neither a mask nor a refusal.
    const ServerAction<NoParams, Dairy> view{
        *this, AgreedRecord<NoParams, Dairy, Dairy>("Farm.view"), {.silent = true}};
    const ServerAction<NoParams> eat{*this, "Farm.eat", {.rule = vq::eat, .silent = true}};
    const ServerAction<NoParams, Visitors> visitors{*this, "Farm.visitors"};
    // With a handler of its own for refusals, no message is shown for them.
    const ServerAction<NoParams, std::vector<int>> bells{
        *this, "Farm.bells", {.refused = [this](auto&, auto& reply) { log += reply.info.dump(); }}};
};

class BooksTest : public GameTest
{
protected:
    // The manager has to be registered before start, and the herd loaded before the cows are
    // looked up. The observers are bound last, so the loading itself isn't in the log. Bea's milk
    // comes as text and is read as the number 2.
    BooksTest()
    {
        features.manager<Farm>();
        start();
        game->network.setToken("token");
        farm = &game->get<Farm>();
        game->books.loadBlocks(Value::parse(R"({"herd": {"cows": {"Ann": {"milk": 5}, "Bea": {"milk": "2"}}}})"));
        for (const char* name : {"Ann", "Bea"})
            farm->herd.cows.find(name)->milk.bindWrites(view, [this, name](int milk) {
                farm->log += fmt::format("{} {} cheese {}; ", name, milk, farm->dairy.cheese.get());
            });
        farm->herd.cows.bindUpdate(view, [this](const std::string& name, const Cow&) { farm->log += name + "; "; });
    }
    std::string heard() { return std::exchange(farm->log, {}); }

    Farm* farm;
    // Observers and callbacks bound to this owner fall silent when it ends.
    Owner view;
};

}

TEST_F(BooksTest, observersHearOnlyWhatDiffersAndOnlyWhenAllOfItIsThere)
{
    farm->milk({"Ann", 2.0}, view, [&](const Dairy&) { farm->log += "view; "; });
    EXPECT_EQ(http->asked().form.at("pails"), "2");
    http->answer(R"({"msg": "success", "info": {"cheese": "7"}})");
    // The order counts: the field, then its cow, then the action's own done, and the caller's
    // callback at the end. The cheese is 7 already when the milk is told.
    EXPECT_EQ(heard(), "Ann 4 cheese 7; Ann; Ann done; view; ");

    farm->milk({"Bea"}, view, [&](const Dairy&) { farm->log += "view; "; });
    EXPECT_FALSE(http->asked().form.contains("pails"));
    view.end();
    http->answer(success());
    EXPECT_EQ(heard(), "Bea done; ") << "the window has closed, the success still counts";
    // Two less one: the rule ran although nobody was watching any more.
    EXPECT_EQ(farm->herd.cows.get("Bea").milk, 1);
}

TEST_F(BooksTest, aSuccessThatCannotBeAppliedChangesNothingAndEndsTheSession)
{
    farm->milk({"Nobody"});
    http->answer(success({{"cheese", 7}}));
    EXPECT_EQ(took(), "mask; no mask; box err_code_2; ");
    farm->milk({"Ann"});
    http->answer(success({{"cheese", "much"}}));
    EXPECT_EQ(heard(), "");
    // Still 0, though the first answer brought 7 and its rule had written that before it failed.
    EXPECT_EQ(farm->dairy.cheese, 0);
}

TEST_F(BooksTest, anAnswerThatNobodyUnderstandsCostsOnlyItselfWhereNoRuleNeedsIt)
{
    farm->visitors({}, view, {}, [&] { farm->log += "no; "; });
    http->answer(success({{"cows", 3}}));
    EXPECT_EQ(heard(), "no; ");
    // A message is enough here, since no rule waits for this answer; a mask appears because the
    // action isn't silent.
    EXPECT_EQ(took(), "mask; no mask; msg err_code_2; ");
    farm->eat();
    http->answer("{}");
    EXPECT_EQ(took(), "box err_code_2; ") << "nobody knows whether there is less cheese now";
}

TEST_F(BooksTest, whatMakesNoSenseInARecordStaysAsItWas)
{
    game->books.change([](Ledger& me) { me.mine<Dairy>().cheese = 7; });
    farm->view();
    http->answer(success({{"cheese", "much"}}));
    EXPECT_EQ(farm->dairy.cheese, 7);
    farm->view();
    http->answer(R"({"msg": "success", "time": 1000})");
    EXPECT_EQ(farm->dairy.cheese, 7) << "who tells nothing doesn't say that it is gone";
    // Each value is judged by itself: Ann's milk is no number and stays 5, while her age is taken.
    // Bea and Cat aren't records, so Bea stays as she was and Cat isn't added.
    game->books.load("herd", R"({"cows": {"Ann": {"milk": "much", "age": 9}, "Bea": "gone", "Cat": 1}})"_json);
    EXPECT_EQ(farm->herd.cows.get("Ann").milk, 5);
    EXPECT_EQ(farm->herd.cows.get("Ann").age, 9);
    EXPECT_EQ(farm->herd.cows.get("Bea").milk, 2);
    EXPECT_FALSE(farm->herd.cows.contains("Cat"));
}

TEST_F(BooksTest, whatIsOnItsWayIsNotSentAgain)
{
    Owner other;
    for (Owner* asker : {&view, &view, &other})
        farm->milk({"Ann"}, *asker, {}, [&] { farm->log += "no; "; });
    EXPECT_EQ(http->waiting(), 1u);
    http->answer(R"({"msg": "msg_code_817"})");
    // Three calls made one request, and each owner hears of its end once, however often he asked.
    EXPECT_EQ(heard(), "no; no; ");
    EXPECT_EQ(took(), "mask; no mask; msg msg_code_817; ");
    farm->milk({"Ann"});
    farm->milk({"Bea"});
    // Orders for different cows aren't the same request, so both are under way.
    EXPECT_EQ(game->network.waiting(), 2);
}

// A window that is opened again needn't stay empty until the next of the pauses is over, nor does that make them
// longer.
TEST_F(BooksTest, whatWaitsForTheNetworkGoesOutAtOnceForWhoeverAsksAgain)
{
    // Uses up every try of a request, after which it rests for a pause and nothing is open.
    const auto lose = [this] {
        for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
            http->answer({.status = 502});
        EXPECT_EQ(http->waiting(), 0u);
    };
    farm->view();
    const std::string version = http->asked().form.at("act_unique_version");
    lose();
    for (int openings = 0; openings < 4; ++openings) {
        farm->view();
        ASSERT_EQ(http->waiting(), 1u);
        // The same version shows that it is the old request going out again and not a new one.
        EXPECT_EQ(http->asked().form.at("act_unique_version"), version);
        pass(0.5);
        lose();
    }
    // The four openings took 4 * 0.5 = 2 seconds, so with these it is patience + 0.1 since the
    // first loss: the first pause has just run out. Had an opening begun it anew, nothing would be
    // waiting yet.
    pass(GameNetworkEx::patience - 1.9);
    ASSERT_EQ(http->waiting(), 1u) << "as if he hadn't asked";
    http->answer(success({{"cheese", 7}}));
    EXPECT_EQ(farm->dairy.cheese, 7);

    // The pause ends while it is on its way.
    farm->view();
    lose();
    farm->view();
    pass(GameNetworkEx::patience + 0.1);
    lose();
    pass(GameNetworkEx::patience + 0.1);
    // Exactly one: the pause that ended in the meantime hasn't sent a second copy.
    EXPECT_EQ(http->waiting(), 1u);
}

TEST_F(BooksTest, aDoubleTapAsksOnceButWhereRepeatingIsMeant)
{
    using Step = std::function<void()>;
    const auto doubleTap = [&](const Step& step, const Step& between = {}) {
        int steps = 0;
        const Weak<Node> button(&game->stage.root().add<Node>().size(100, 100).anchor(0, 0));
        button->onClick([&](const Touch&) { ++steps, step(); });
        for (int half = 0; half < 2; ++half) {
            game->stage.touchBegan(0, {50, 50});
            game->stage.touchEnded(0, {50, 50});
            // All is answered before the second tap, so it can't be held back merely because the
            // first request is still open.
            while (http->waiting() > 0)
                http->answer(success({{"cheese", 7}}));
            pass(0.1);
            if (between)
                between();
        }
        button->removeNow();
        // Long enough that the next pair of taps isn't taken for a continuation of this one.
        pass(1);
        return steps;
    };
    EXPECT_EQ(doubleTap([&] { farm->milk({"Ann"}); }), 1);
    EXPECT_EQ(doubleTap([&] { farm->eat(), game->stage.keepDoubleTap(); }), 2);
    // The view is asked for between the taps and not by the first of them, so the second still
    // counts.
    EXPECT_EQ(doubleTap([] {}, [&] { farm->view(); }), 2) << "the game has asked by itself";
}

TEST_F(BooksTest, aLateSuccessDoesNotCountOnTopOfARecordThatHoldsItAlready)
{
    farm->milk({"Ann"});
    farm->view();
    // The 1 picks the second open request: the view is answered before the milking that was asked
    // for earlier.
    http->answer(success({{"cheese", 8}}), 1);
    http->answer(success({{"cheese", 7}}));
    // The server may have told of the dairy before it heard of the milking.
    EXPECT_EQ(farm->dairy.cheese, 7);
    // The view was asked for again, since its first answer crossed the milking; this one is taken.
    http->answer(success({{"cheese", 8}}));
    EXPECT_EQ(farm->dairy.cheese, 8);
    farm->view();
    farm->milk({"Ann"});
    http->answer(success({{"cheese", 9}}), 1);
    http->answer(success({{"cheese", 8}}));
    // The view's 8 may be older than the milking, so it doesn't replace the 9 but is asked for
    // once more.
    EXPECT_EQ(farm->dairy.cheese, 9);
    http->answer(success({{"cheese", 9}}));
    EXPECT_EQ(farm->dairy.cheese, 9);
    EXPECT_EQ(http->waiting(), 0u);
}

// What was asked first may reach the server last, and its clock tells only whole seconds.
TEST_F(BooksTest, anActionCountsOnceWhicheverOfItAndTheWholeRecordTheServerHeardFirst)
{
    farm->view();
    http->answer(success({{"cheese", 1}}));
    for (const bool isEatenFirst : {true, false}) {
        game->books.change([](Ledger& me) { me.mine<Dairy>().cheese = 1; });
        farm->view();
        farm->eat();
        // Either 0 or 1 can be true, depending on which of the two the server heard first. If the
        // 0 were taken at once, the rule of eat would find no cheese and fail; if the 1 were kept
        // as final, the meal might be missed.
        http->answer(success({{"cheese", isEatenFirst ? 0 : 1}}));
        EXPECT_EQ(farm->dairy.cheese, 1) << "it may hold the meal, and waits for word of that";
        http->answer(success());
        EXPECT_EQ(farm->dairy.cheese, 0);
        // The view, asked for again after the meal, has settled on the same number.
        http->answer(success({{"cheese", 0}}));
        EXPECT_EQ(farm->dairy.cheese, 0);
        EXPECT_EQ(http->waiting(), 0u);
    }
    EXPECT_EQ(took(), "");
}

TEST_F(BooksTest, aRecordThatNewsHaveChangedSinceItWasAskedForIsAskedForAgain)
{
    // Changes the books as news from the server would, while the view is still on its way.
    const auto news = [&] { game->books.change([](Ledger& me) { me.mine<Dairy>().cheese = 7; }); };
    farm->view({}, view, [&](const Dairy& told) { farm->log += fmt::format("told {}; ", told.cheese.get()); });
    news();
    http->answer(success({{"cheese", 6}}));
    EXPECT_EQ(farm->dairy.cheese, 7);
    EXPECT_EQ(http->asked().url.substr(http->asked().url.find('=')), "=Farm.view");
    // It writes the 7 that is there already, and even so the record on its way is out of date.
    news();
    http->answer(success({{"cheese", 6}}));
    EXPECT_EQ(farm->dairy.cheese, 7);
    http->answer(success({{"cheese", 8}}));
    EXPECT_EQ(farm->dairy.cheese, 8);
    // The caller hears once, of the answer that was taken, and nothing of the two set aside.
    EXPECT_EQ(heard(), "told 8; ");
    EXPECT_EQ(http->waiting(), 0u);
}

TEST_F(BooksTest, anAnswerMayBeAListAndARefusalMayCarryData)
{
    farm->bells({}, view,
                [&](const std::vector<int>& bells) { farm->log += fmt::format("{} ", fmt::join(bells, "")); });
    http->answer(success({1, "2"}));
    farm->bells();
    http->answer(R"({"msg": "wait", "info": {"until": 9}})");
    farm->view();
    http->answer(R"({"msg": "closed"})");
    EXPECT_EQ(heard(), R"(12 {"until":9})");
    // Two masks for the two calls of bells; neither refusal shows a message, one having its
    // handler and the other being silent.
    EXPECT_EQ(took(), "mask; no mask; mask; no mask; ");
}

TEST_F(BooksTest, anObserverMayChangeTheBooksAgain)
{
    farm->dairy.cheese.bindWrites(
        view, [&](int) { game->books.change([](Ledger& me) { me.mine<Herd>().cows.remove("Ann"); }); });
    farm->milk({"Ann"});
    http->answer(success({{"cheese", 1}}));
    EXPECT_FALSE(farm->herd.cows.contains("Ann"));
    // The cow is removed while the notice of her milk is still due. That notice comes all the
    // same, with the new values, and the action ends as usual.
    EXPECT_EQ(heard(), "Ann; Ann 4 cheese 1; Ann done; ");
}

TEST_F(BooksTest, aSecondTypeOfOneNameIsNotTakenForTheFirst)
{
    // Reading and changing both compare the type behind the name, so Goats can't overwrite the
    // herd.
    EXPECT_THROW(game->books.mine<Goats>(), Error);
    EXPECT_THROW(game->books.change([](Ledger& me) { me.mine<Goats>().names = "Zoe"; }), Error);
    EXPECT_EQ(farm->herd.cows.get("Ann").milk, 5);
}

TEST_F(BooksTest, aReloadSparesWhatTheClientAddedAndTheAuditNamesEachDifference)
{
    game->books.change([](Ledger& me) { me.mine<Herd>().cows.find("Ann")->seen = true; });
    EXPECT_EQ(heard(), "Ann; ");
    game->books.load("herd", Value::parse(R"({"cows": {"Ann": {"milk": 5, "seen": false}, "Cat": []}})"));
    // Ann is unchanged and isn't told, as her seen doesn't count. Bea is missing from the new
    // record and goes; Cat's empty list passes for an empty record and she is added.
    EXPECT_EQ(heard(), "Bea; Cat; ");
    EXPECT_TRUE(farm->herd.cows.get("Ann").seen);

    // Plays the server for the audit: one answer for the dairy's own action, and the login record
    // for any other.
    const auto server = [](const Books::Loader& from) {
        return Value::parse(from.action == "Farm.view"
                                ? R"({"cheese": 4})"
                                : R"({"user_info": [], "herd": {"cows": {"Ann": {"milk": 6, "age": 3}, "Cat": {}}}})");
    };
    // Her age differs too, 0 against 3, but isn't named.
    const std::string milk = "herd.cows.Ann.milk: the client has 5, the server 6";
    EXPECT_EQ(game->books.audit(server), std::vector{milk}) << "the dairy isn't loaded yet";
    farm->view();
    http->answer(success({{"cheese", 3}}));
    EXPECT_EQ(game->books.audit(server),
              (std::vector<std::string>{"dairy.cheese: the client has 3, the server 4", milk}));
}

// Who adds a feature may forget to keep its record. What only the server keeps is blank by design.
TEST_F(BooksTest, theAuditNamesWhatIsUsedAndToldAndNobodyKeeps)
{
    const auto server = [](const Books::Loader&) {
        return Value::parse(
            R"({"user_info": [], "barn": {"hay": 3}, "herd": {"cows": {"Ann": {"milk": 5}, "Bea": {"milk": 2}}}})");
    };
    EXPECT_EQ(game->books.audit(server), std::vector<std::string>()) << "nobody here has heard of the barn";
    game->books.change([](Ledger& me) { me.mine<Barn>().hay += ++me.mine<Vet>().visits; });
    // The Vet was used as well, but the server tells nothing of him, so he isn't named.
    EXPECT_EQ(game->books.audit(server), std::vector<std::string>{"barn: no manager keeps it, so it reads as blank"});
}

}
