/*
 * Plays the server against the game's network layer and checks what is sent, when it is sent again
 * and in which order answers count. A test asks through sendMsgToServer, then answers, loses or
 * delays single transfers of the fake HTTP by their place in the queue, where 0 is the oldest.
 * Time moves only through pass(), so waits are exact. What the player and the callbacks get to see
 * gathers in one string, which took() returns and empties, so its order is checked as well.
 */
#include "game_fixture.h"

namespace vq
{

// Starts the game and signs it in with a token, so that a test can ask at once. The answers to
// ask() are noted as "got" with their word, between the mask's own notes.
class NetworkTest : public GameTest
{
protected:
    NetworkTest()
    {
        start();
        game->network.setToken("token");
    }
    void ask(Owner& owner, const std::string& action = "BagAction.open", Value params = Value::object())
    {
        game->network.sendMsgToServer(owner, action, std::move(params),
                                      [this](const ServerReply& reply) { told += "got " + reply.msg + "; "; });
    }
    // Owns the callbacks of the requests: once it has ended, they are no longer called.
    Owner view;
};

TEST_F(NetworkTest, aRequestCarriesWhoAndWhichAndIsAnsweredOnce)
{
    device->clock.set(1500000000);
    device->requests = 42;
    ask(view, "BagAction.open", {{"id", "BS1"}, {"count", 3}});
    const HttpRequest& asked = http->asked();
    EXPECT_TRUE(asked.url.ends_with("proxy.php?method=BagAction.open"));
    // The version is the clock's second followed by the running number: 1500000000 and 42 give
    // 150000000042. The whole form is compared, so a field too many fails as well.
    const std::map<std::string, std::string> form{
        {"access_token", "token"}, {"act_unique_version", "150000000042"}, {"count", "3"}, {"id", "BS1"}};
    EXPECT_EQ(asked.form, form);
    http->answer(R"({"msg": "msg_code_817"})");
    EXPECT_EQ(took(), "mask; no mask; got msg_code_817; ");
    EXPECT_EQ(game->network.waiting(), 0);
}

TEST_F(NetworkTest, everyFailureReleasesTheMaskAndIsToldOnce)
{
    // Brackets nested 200000 deep would overflow the stack of a parser that calls itself for each
    // level. Such a body has to count as a failure like the others.
    const std::string deep = std::string(200000, '[') + std::string(200000, ']');
    const std::string bodies[] = {"", "half a rep", "[1]", R"({"msg": "success", "info": {"a": )" + deep + "}}"};
    for (const std::string& body : bodies) {
        ask(view);
        const std::string first = http->asked().form.at("act_unique_version");
        // Every attempt carries the version of the first, and only after the last one is the
        // failure told.
        for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt) {
            EXPECT_EQ(http->asked().form.at("act_unique_version"), first) << "the server must know a repeat";
            http->answer(body);
        }
        // The empty body comes first and brings the box. Nobody closes it, so the later failures
        // only take the mask away.
        EXPECT_EQ(took(), body.empty() ? "mask; no mask; box err_code_2; " : "mask; no mask; ");
    }
    ask(view);
    http->answer(success());
    ask(view);
    http->answer(R"({"msg": "err_code_2"})");
    EXPECT_EQ(took(), "mask; no mask; got success; mask; no mask; ") << "the first box still stands";
    EXPECT_EQ(http->waiting(), 0u);
    // Closing the box is what ends the game, not the failure itself.
    press();
    EXPECT_TRUE(game->over());
}

TEST_F(NetworkTest, anAnswerWithoutAWordIsARefusalThatStillTellsOfThePurse)
{
    // In the first round the word is a number and in the second it is absent. Both reach the
    // callback as err_code_2, and the money beside them is still taken.
    for (const char* start : {R"({"msg": 5, )", "{"}) {
        ask(view);
        http->answer(start + std::string(R"("info": {"money": {"D": 7}}})"));
        EXPECT_EQ(took(), "mask; no mask; got err_code_2; ") << start;
        EXPECT_EQ(game->user.getItem("D"), 7);
        // Back to 0, so that the second round can't pass on the 7 of the first.
        game->user.score().set("D", 0);
    }
}

TEST_F(NetworkTest, whereNothingIsAtStakeAnyAnswerWillDo)
{
    for (const char* body : {"", "OK", "[1]", "{}"}) {
        // With isFree a body that is no proper answer still settles the request: nothing goes out
        // again, and no box or mask appears.
        game->network.sendMsgToServer(view, "Log.step", {}, [](const ServerReply&) {},
                                      {.loading = false, .isFree = true});
        http->answer(body);
        EXPECT_EQ(http->waiting(), 0u) << body;
    }
    EXPECT_EQ(took(), "");
}

TEST_F(NetworkTest, halfAnAnswerIsAskedForAgainSinceItMayHoldNews)
{
    game->network.sendMsgToServer(view, "CityAction.look", {}, [](const ServerReply&) {},
                                  {.loading = false, .isFree = true});
    // This body breaks off inside its JSON. Unlike a plain "OK" it is asked for again, even with
    // isFree, and the second answer brings the money.
    http->answer(R"({"msg": "success", "info": {"mon)");
    http->answer(R"({"msg": "success", "info": {"money": {"D": 7}}})");
    EXPECT_EQ(game->user.getItem("D"), 7);
    EXPECT_EQ(http->waiting(), 0u);
}

TEST_F(NetworkTest, aMomentWithoutANetworkEndsNothing)
{
    ask(view);
    // Two lost transfers in a row leave nothing under way, but the request lives on and goes out
    // again once the patience is over. The mask stays all the while and no box is shown.
    http->answer({.end = HttpReply::End::failed});
    http->answer({.end = HttpReply::End::failed});
    EXPECT_EQ(http->waiting(), 0u);
    pass(GameNetworkEx::patience + 0.1);
    http->answer(success());
    EXPECT_EQ(took(), "mask; no mask; got success; ");
}

// A request that was doubted travels twice, and both end with the network.
TEST_F(NetworkTest, aMomentWithoutANetworkEndsNothingThatWasSentTwice)
{
    ask(view, "BagAction.slow");
    ask(view);
    took();
    http->answer(success(), 1);
    pass(GameNetworkEx::patience + 0.1);
    ASSERT_EQ(http->waiting(), 2u);
    // Two transfers are under way and three failures are needed, since one of them is tried once
    // more. Afterwards a single answer is enough to settle the slow request and release the one
    // that waited behind it.
    for (int transfer = 0; transfer < 3; ++transfer)
        http->answer({.end = HttpReply::End::failed});
    EXPECT_EQ(http->waiting(), 0u);
    pass(GameNetworkEx::patience + 0.1);
    http->answer(success());
    EXPECT_EQ(took(), "got success; no mask; got success; ");
}

// As the one for stamina, which goes out every few minutes, also in a battle that needs no server.
TEST_F(NetworkTest, aLookForWhichNobodyWaitsOutlivesAGap)
{
    const auto look = [&] {
        game->network.sendMsgToServer(view, "LordAction.look", {},
                                      [this](const ServerReply& reply) { told += "saw " + reply.msg + "; "; },
                                      {.loading = false, .canWait = true});
    };
    const auto lose = [&] {
        http->answer({.end = HttpReply::End::failed});
        http->answer({.end = HttpReply::End::failed});
        pass(GameNetworkEx::patience + 0.1);
        while (http->waiting() > 0) // twice, where somebody waits for it
            http->answer({.end = HttpReply::End::failed});
    };
    look();
    const std::string version = http->asked().form.at("act_unique_version");
    lose();
    EXPECT_EQ(http->waiting(), 0u);
    pass(GameNetworkEx::patience + 0.1);
    ASSERT_EQ(http->waiting(), 1u);
    lose();
    // The same time as after the first loss, when the request was out again by now. This time it
    // isn't, because the pause has grown.
    pass(GameNetworkEx::patience + 0.1);
    EXPECT_EQ(http->waiting(), 0u) << "it is asked more and more seldom";

    // The server had answered it before the line broke, and so before all that is heard now.
    ask(view);
    http->answer(success({{"money", {{"D", 5}}}}, 1010));
    // An answer from another request shows that the line is back, so the look goes out at once
    // under its old version. The other answer is held until then, which is why only the mask has
    // been noted.
    ASSERT_EQ(http->waiting(), 1u);
    EXPECT_EQ(http->asked().form.at("act_unique_version"), version);
    EXPECT_EQ(took(), "mask; ");
    http->answer(success({{"money", {{"D", 9}}}}, 1000));
    EXPECT_EQ(took(), "saw success; no mask; got success; ");
    // The answer with 9 came last but is dated 1000, before the 5 of 1010, so the 5 stays.
    EXPECT_EQ(game->user.getItem("D"), 5);

    // One that the server never answers, though it answers others, holds them up twice and is asked anew later.
    look();
    const std::string unheard = http->asked().form.at("act_unique_version");
    lose();
    // The first two answers wait for the look, which is lost again each time, and are then let
    // through. The third is no longer held up, and the look isn't even sent with it.
    for (int others = 0; others < 3; ++others) {
        ask(view);
        http->answer(success());
        if (others < 2)
            lose();
        EXPECT_EQ(took(), "mask; no mask; got success; ");
    }
    EXPECT_EQ(http->waiting(), 0u);
    pass(61);
    ASSERT_EQ(http->waiting(), 1u);
    // After the long pause it is a new request with a version of its own, no longer a repeat of
    // the old one.
    EXPECT_NE(http->asked().form.at("act_unique_version"), unheard);
    ask(view);
    http->answer(success(), 1);
    EXPECT_EQ(took(), "mask; no mask; got success; ") << "nobody waits for it any more";
    http->answer(success());
    EXPECT_EQ(took(), "saw success; ");
    EXPECT_EQ(game->network.waiting(), 0);
}

// As at the sign-in, where many go out at once, notes among them.
TEST_F(NetworkTest, whatNobodyWaitsForGoesOutAgainTogetherWhenItFailsTogether)
{
    // Even ones are free notes and odd ones can wait, so both kinds go through the same failure
    // side by side.
    for (int look = 0; look < 5; ++look)
        game->network.sendMsgToServer(view, "LordAction.look", {}, [this](const ServerReply&) { told += "saw; "; },
                                      {.loading = false, .isFree = look % 2 == 0, .canWait = look % 2 == 1});
    for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
        for (int look = 0; look < 5; ++look)
            http->answer({.status = 502});
    EXPECT_EQ(http->waiting(), 0u);
    pass(GameNetworkEx::patience + 0.1);
    // All five are back after one pause. If they went one by one, fewer would be under way here.
    ASSERT_EQ(http->waiting(), 5u);
    while (http->waiting() > 0)
        http->answer(success());
    EXPECT_EQ(took(), "saw; saw; saw; saw; saw; ");
}

// The server repeats what it has answered before the gap, when others have counted or while they are on their way.
TEST_F(NetworkTest, anAnswerFromBeforeAGapUndoesNothing)
{
    const auto lose = [&] {
        for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
            http->answer({.status = 502});
    };
    const auto lookInAGap = [&] {
        game->network.sendMsgToServer(view, "LordAction.look", {}, [](const ServerReply&) {},
                                      {.loading = false, .canWait = true});
        lose();
    };
    lookInAGap();
    ask(view);
    http->answer(success({{"money", {{"D", 8}}}}, 1005));
    // The answer of 1005 was held for the look that went out again. Once that is lost too, it is
    // let through, and 8 becomes known before the look is answered.
    lose();
    EXPECT_EQ(took(), "mask; no mask; got success; ");
    pass(GameNetworkEx::patience + 0.1);
    // The dates are kept for each kind of money: D was told of at 1005, so the 9 of 1000 is too
    // old, while G was never told of and is taken.
    http->answer(success({{"money", {{"D", 9}, {"G", 3}}}}, 1000));
    EXPECT_EQ(game->user.getItem("D"), 8);
    EXPECT_EQ(game->user.getItem("G"), 3) << "nobody else has told of it";

    lookInAGap();
    ask(view);
    ask(view, "BagAction.slow");
    http->answer(success({{"money", {{"D", 5}}}}, 1010));
    // These are the slow order and the look, sent anew. The answer of 1010 waits for both to be
    // settled in turn, so the older 9 can't replace its 5.
    ASSERT_EQ(http->waiting(), 2u);
    http->answer(success({{"money", {{"D", 9}}}}, 1000), 1);
    http->answer(success({}, 1011));
    EXPECT_EQ(took(), "mask; got success; no mask; got success; ");
    EXPECT_EQ(game->user.getItem("D"), 5);
}

// As that of a server whose machines don't agree to the second. An order may leave in the frame of the last answer.
TEST_F(NetworkTest, aClockThatGoesBackKeepsNoMoneyFromHim)
{
    // Each request leaves after the answer before it has come, so its answer is newer whatever its
    // time says, as with 1007 after 1010. With a pause of 0.0 no frame passes between the two.
    for (const double pause : {0.1, 0.0})
        for (const double time : {1010, 1007, 1008, 1012}) {
            ask(view);
            http->answer(success({{"money", {{"D", time}}}}, time));
            EXPECT_EQ(game->user.getItem("D"), time) << pause;
            pass(pause);
        }
}

// Both were on their way at once, so the answer with the earlier time is the older one, though it comes last.
TEST_F(NetworkTest, ofTwoThatWereAskedTogetherTheYoungerAnswerTellsOfThePurse)
{
    ask(view);
    ask(view);
    http->answer(success({{"money", {{"D", 5}}}}, 1010));
    http->answer(success({{"money", {{"D", 9}}}}, 1009));
    EXPECT_EQ(game->user.getItem("D"), 5);
}

TEST_F(NetworkTest, theServerMayEndTheSession)
{
    device->settings.lastLoginType = 1;
    ask(view);
    http->answer(R"({"msg": "err_code_4"})");
    EXPECT_EQ(took(), "mask; no mask; box err_code_4; ");
    // The box is only shown here and nobody has pressed it. The next word, err_code_3, ends the
    // game without a press.
    EXPECT_FALSE(game->over());
    ask(view);
    http->answer(R"({"msg": "err_code_3"})");
    EXPECT_TRUE(game->over());
    EXPECT_FALSE(device->settings.lastLoginType.get()) << "two devices would put each other out for ever";
}

// Notes of the earlier one may be on their way, before he hears of the new one and after.
TEST_F(NetworkTest, aNewSignInEndsOnlyTheSessionBeforeIt)
{
    const auto signedOut = R"({"msg": "err_code_3"})";
    for (int note = 0; note < 2; ++note)
        game->network.sendMsgToServer(view, "Log.step", {}, [this](const ServerReply&) { told += "noted; "; },
                                      {.loading = false, .isFree = true});
    game->network.sendMsgToServer(view, "login", {}, [this](const ServerReply&) { game->network.setToken("new"); },
                                  {.loading = false, .isWayIn = true});
    // The three stand in the order note, note, login. The first note is refused before the new
    // token is there, and place 1 is then the login, so the second note is refused after it.
    // Neither may end the game.
    http->answer(signedOut);
    http->answer(success(), 1);
    http->answer(signedOut);
    EXPECT_EQ(took(), "");
    EXPECT_FALSE(game->over());
    ask(view);
    // This request carried the new token, so the same word now concerns the session in force and
    // ends it.
    http->answer(signedOut);
    EXPECT_TRUE(game->over()) << "another device has signed in";
}

TEST_F(NetworkTest, answersCountInTheOrderInWhichTheServerActed)
{
    const auto answer = [&](std::size_t place, const std::string& msg, double time) {
        http->answer(Value{{"msg", msg}, {"info", {{"money", {{"D", time}}}}}, {"time", time}}.dump(), place);
    };
    for (int asked = 0; asked < 4; ++asked)
        ask(view);
    took();
    // The second and third answers wait, because the first request was asked before them and is
    // still open. The fourth, asked later, holds up nobody.
    answer(2, "third", 1500);
    answer(1, "second", 1500);
    EXPECT_EQ(took(), "");
    answer(0, "first, though asked again", 1501);
    // They are sorted by the server's time: 1500, 1500, 1501. Equal times keep the order in which
    // they were asked, so the second comes before the third although it arrived later.
    EXPECT_EQ(took(), "got second; got third; got first, though asked again; ");
    EXPECT_EQ(game->user.getItem("D"), 1501);
    answer(0, "fourth", 1501);
    EXPECT_EQ(took(), "no mask; got fourth; ");
}

// What it changes is dated as the server has dated it, and the clock goes on.
TEST_F(NetworkTest, anAnswerThatHasWaitedSetsNoClockBack)
{
    game->serverTime.reset(1000);
    std::int64_t dated = 0;
    ask(view, "BagAction.slow");
    game->network.sendMsgToServer(view, "BagAction.quick", {}, [&](const ServerReply&) { dated = game->books.now(); });
    pass(0.5);
    // The quick answer is dated 1000 and waits 2.4 seconds for the slow one. Its callback must
    // still see 1000 as the present, while the clock runs on to 1000 + 0.5 + 2.4 = 1002.9 and
    // isn't set back to 1002.
    http->answer(success({}, 1000), 1);
    pass(2.4);
    http->answer(success({}, 1002));
    EXPECT_EQ(dated, 1000);
    EXPECT_NEAR(game->serverTime.now(), 1002.9, 0.01);
}

TEST_F(NetworkTest, aWholeRecordWaitsForActionsButNotForOtherRecords)
{
    const auto look = [&](const std::string& what) {
        game->network.sendMsgToServer(view, "Look." + what, {},
                                      [this, what](const ServerReply&) { told += what + "; "; },
                                      {.loading = false, .isRecord = true});
    };
    look("city");
    look("lord");
    http->answer(success());
    EXPECT_EQ(took(), "city; ");
    ask(view);
    // This answers the lord's record, which is held although the action was asked after it. It is
    // handed over behind the action's answer.
    http->answer(success());
    EXPECT_EQ(took(), "mask; ");
    http->answer(success());
    EXPECT_EQ(took(), "no mask; got success; lord; ");
}

TEST_F(NetworkTest, anAnswerThatIsLostHoldsUpOthersOnlyForAMoment)
{
    game->network.sendErrorMsgToServer("a fault", 0);
    ask(view, "BagAction.lost");
    ask(view, "BagAction.open");
    took();
    http->answer(R"({"msg": "later"})", 2);
    // Until the patience is over nothing is repeated: the report and the lost request are still
    // under way, and the later answer is held.
    pass(GameNetworkEx::patience - 0.5);
    EXPECT_EQ(http->waiting(), 2u);
    pass(1);
    ASSERT_EQ(http->waiting(), 3u);
    EXPECT_EQ(http->asked(2).form, http->asked(1).form) << "the server must know a repeat";
    http->answer(R"({"msg": "found"})", 2);
    EXPECT_EQ(took(), "got found; no mask; got later; ");
    // The first transfer of the lost request is answered too late. The request is already settled,
    // so this second answer is dropped.
    http->answer(R"({"msg": "found"})", 1);
    EXPECT_EQ(took(), "");
    EXPECT_EQ(game->network.waiting(), 1) << "nobody waits for a report";
}

// A raid takes gold while the answer to a purchase from before it is still on its way, or one from after it.
TEST_F(NetworkTest, whatTheServerSaysByItselfCountsInItsTurn)
{
    // With 100 at first, an answer of 1003 sets 90 and the raid of 1005 then takes 20, which
    // leaves 70. An answer of 1007 comes after the raid, so its 90 stands as the final sum and
    // nothing more is taken off.
    for (const auto& [answered, left] : {std::pair{1003.0, 70}, {1007.0, 90}}) {
        game->user.score().set("G", 100);
        ask(view);
        game->network.hear(view, 1005, [this] { game->user.score().set("G", game->user.getItem("G") - 20); });
        http->answer(success({{"money", {{"G", 90}}}}, answered));
        EXPECT_EQ(game->user.getItem("G"), left);
        EXPECT_EQ(game->user.isToldSince("G", 1005), answered > 1005) << "then news that come later are in it";
    }
}

// Two that are under way at once may reach the server in either order.
TEST_F(NetworkTest, whatChangesHisRecordsGoesOutInTheOrderInWhichHeAsked)
{
    const auto buy = [&](const std::string& what) {
        game->network.sendMsgToServer(view, "Buy." + what, {},
                                      [this, what](const ServerReply&) { told += what + "; "; },
                                      {.loading = false, .inTurn = true});
    };
    buy("hat");
    buy("coat");
    buy("boots");
    ask(view);
    // Of the three purchases only the hat is under way, and the question is beside it. The coat
    // and the boots wait until the one before them is answered.
    ASSERT_EQ(http->waiting(), 2u) << "a question is asked at once";
    http->answer(success(), 1);
    took();
    pass(GameNetworkEx::patience + 0.1);
    ASSERT_EQ(http->waiting(), 2u) << "an answer that others wait for is asked for again";
    EXPECT_TRUE(http->asked(1).url.ends_with("Buy.hat"));
    // Place 0 is still the first transfer of the hat, which never gets an answer. The repeat
    // settles the hat, and the coat then takes place 1.
    http->answer(success(), 1);
    ASSERT_EQ(http->waiting(), 2u);
    EXPECT_TRUE(http->asked(1).url.ends_with("Buy.coat"));
    http->answer(success(), 1);
    http->answer(success(), 1);
    EXPECT_EQ(took(), "hat; no mask; got success; coat; boots; ");
}

TEST_F(NetworkTest, oddMoneyAndTimesSpoilNothing)
{
    // A number written as text is read, so "120" counts. What is no number leaves the old amount,
    // adds no new entry and doesn't spoil its neighbours, as A beside D shows. A time of 1e300
    // must not move the clock.
    const std::tuple<Value, double, std::int64_t> cases[] = {
        {{{"D", "120"}}, 1000, 120}, {{{"D", "many"}}, 1000, 120}, {{{"A", "many"}, {"D", 9}}, 1000, 9}, {7, 1000, 9},
        {{{"D", 5}}, 1e300, 5},      {{{"D", 6}}, 1001, 6},
    };
    for (const auto& [money, time, diamonds] : cases) {
        ask(view);
        http->answer(success({{"money", money}}, time));
        EXPECT_EQ(game->user.getItem("D"), diamonds) << money;
        EXPECT_EQ(game->user.score().size(), 1u) << money;
        EXPECT_LT(game->serverTime.now(), 2000);
    }
}

TEST_F(NetworkTest, anAnswerCountsEvenWhenItsViewHasClosed)
{
    ask(view);
    // Ending the view silences its callback, so no "got" follows. The mask still has to go and the
    // money is still booked.
    view.end();
    http->answer(success({{"money", {{"D", 50}}}}));
    EXPECT_EQ(took(), "mask; no mask; ");
    EXPECT_EQ(game->user.getItem("D"), 50);
}

TEST_F(NetworkTest, extraDataRidesAlongAndGoesAgainAfterAFailure)
{
    game->network.setExtendData("guide_id", 7, [this](bool saved) { told += saved ? "saved; " : "refused; "; });
    game->network.sendErrorMsgToServer("a fault", 0);
    EXPECT_FALSE(http->asked().form.contains("guide_id")) << "the server may not know whose report it is";
    http->answer(success());
    ask(view);
    // A failure of all attempts, and then a refusal, both leave the value unsent in effect: it
    // rides with the next request until one succeeds, and only then is "saved" told, before the
    // request's own callback.
    for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
        http->answer({.status = 500});
    took();
    ask(view);
    http->answer(R"({"msg": "msg_code_3"})");
    took();
    ask(view);
    EXPECT_EQ(http->asked().form.at("guide_id"), "7") << "nothing of a refused request is kept";
    http->answer(success());
    EXPECT_EQ(took(), "mask; no mask; saved; got success; ");
    ask(view);
    EXPECT_FALSE(http->asked().form.contains("guide_id"));

    game->network.setExtendData("guide_id", 8);
    // The order has lapsed before it could leave, so it is dropped without a transfer. Place 0 is
    // the question from above and place 1 the next one, which has to carry the 8.
    game->network.sendMsgToServer(view, "CityAction.finish", {}, [](const ServerReply&) {},
                                  {.hasLapsed = [] { return true; }});
    ask(view);
    EXPECT_EQ(http->asked(1).form.at("guide_id"), "8") << "it must not get lost with an order that isn't sent";
}

}
