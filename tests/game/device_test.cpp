#include "game/plot_event.h"
#include "game_fixture.h"

namespace vq
{

TEST_F(GameTest, thePicturesStayUntilNobodyUnpacksThemAnyMore)
{
    options.window = Window::Options{.hidden = true};
    start();
    Owner scene;
    std::atomic<bool> isUnderWay = false, hasEnded = false;
    const auto unpack = [&] {
        isUnderWay = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        Pictures::current();
        return hasEnded = true;
    };
    device->workers.run(scene, unpack, [](std::optional<bool>) {});
    while (!isUnderWay)
        std::this_thread::yield();
    game.reset();
    device.reset();
    EXPECT_TRUE(hasEnded);
}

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
    Owner view;
};

TEST_F(NetworkTest, aRequestCarriesWhoAndWhichAndIsAnsweredOnce)
{
    device->clock.set(1500000000);
    device->requests = 42;
    ask(view, "BagAction.open", {{"id", "BS1"}, {"count", 3}});
    const HttpRequest& asked = http->asked();
    EXPECT_TRUE(asked.url.ends_with("proxy.php?method=BagAction.open"));
    const std::map<std::string, std::string> form{
        {"access_token", "token"}, {"act_unique_version", "150000000042"}, {"count", "3"}, {"id", "BS1"}};
    EXPECT_EQ(asked.form, form);
    http->answer(R"({"msg": "msg_code_817"})");
    EXPECT_EQ(took(), "mask; no mask; got msg_code_817; ");
    EXPECT_EQ(game->network.waiting(), 0);
}

TEST_F(NetworkTest, everyFailureReleasesTheMaskAndIsToldOnce)
{
    const std::string deep = std::string(200000, '[') + std::string(200000, ']');
    const std::string bodies[] = {"", "half a rep", "[1]", R"({"msg": 5})",
                                  R"({"msg": "success", "info": {"a": )" + deep + "}}"};
    for (const std::string& body : bodies) {
        ask(view);
        const std::string first = http->asked().form.at("act_unique_version");
        for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt) {
            EXPECT_EQ(http->asked().form.at("act_unique_version"), first) << "the server must know a repeat";
            http->answer(body);
        }
        EXPECT_EQ(took(), body.empty() ? "mask; no mask; box err_code_2; " : "mask; no mask; ");
    }
    ask(view);
    http->answer(success());
    ask(view);
    http->answer(R"({"msg": "err_code_2"})");
    EXPECT_EQ(took(), "mask; no mask; got success; mask; no mask; ") << "the first box still stands";
    EXPECT_EQ(http->waiting(), 0u);
    press();
    EXPECT_TRUE(game->over());
}

TEST_F(NetworkTest, aMomentWithoutANetworkEndsNothing)
{
    ask(view);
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
    for (int transfer = 0; transfer < 3; ++transfer)
        http->answer({.end = HttpReply::End::failed});
    EXPECT_EQ(http->waiting(), 0u);
    pass(GameNetworkEx::patience + 0.1);
    http->answer(success());
    EXPECT_EQ(took(), "got success; no mask; got success; ");
}

TEST_F(NetworkTest, theServerMayEndTheSession)
{
    device->settings.lastLoginType = 1;
    ask(view);
    http->answer(R"({"msg": "err_code_4"})");
    EXPECT_EQ(took(), "mask; no mask; box err_code_4; ");
    EXPECT_FALSE(game->over());
    ask(view);
    http->answer(R"({"msg": "err_code_3"})");
    EXPECT_TRUE(game->over());
    EXPECT_FALSE(device->settings.lastLoginType.get()) << "two devices would put each other out for ever";
}

TEST_F(NetworkTest, answersCountInTheOrderInWhichTheServerActed)
{
    const auto answer = [&](std::size_t place, const std::string& msg, double time) {
        http->answer(Value{{"msg", msg}, {"info", {{"money", {{"D", time}}}}}, {"time", time}}.dump(), place);
    };
    for (int asked = 0; asked < 4; ++asked)
        ask(view);
    took();
    answer(2, "third", 1500);
    answer(1, "second", 1500);
    EXPECT_EQ(took(), "");
    answer(0, "first, though asked again", 1501);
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
    pass(GameNetworkEx::patience - 0.5);
    EXPECT_EQ(http->waiting(), 2u);
    pass(1);
    ASSERT_EQ(http->waiting(), 3u);
    EXPECT_EQ(http->asked(2).form, http->asked(1).form) << "the server must know a repeat";
    http->answer(R"({"msg": "found"})", 2);
    EXPECT_EQ(took(), "got found; no mask; got later; ");
    http->answer(R"({"msg": "found"})", 1);
    EXPECT_EQ(took(), "");
    EXPECT_EQ(game->network.waiting(), 1) << "nobody waits for a report";
}

TEST_F(NetworkTest, oddMoneyAndTimesSpoilNothing)
{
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
    view.end();
    http->answer(success({{"money", {{"D", 50}}}}));
    EXPECT_EQ(took(), "mask; no mask; ");
    EXPECT_EQ(game->user.getItem("D"), 50);
}

TEST_F(NetworkTest, aDoubleTapPaysOnce)
{
    int presses = 0;
    game->stage.root().add<Node>().size(100, 100).anchor(0, 0).onClick([&](const Touch&) { ++presses; });
    const auto pressWith = [&](int diamondsLeft) {
        game->stage.touchBegan(0, {50, 50});
        game->stage.touchEnded(0, {50, 50});
        ask(view);
        http->answer(success({{"money", {{"D", diamondsLeft}}}}));
        return presses;
    };
    EXPECT_EQ(pressWith(50), 1);
    EXPECT_EQ(pressWith(60), 2) << "who is given diamonds taps on";
    EXPECT_EQ(pressWith(40), 3);
    EXPECT_EQ(pressWith(40), 3) << "the second half of a double tap";
    EXPECT_EQ(pressWith(40), 4);
}

TEST_F(NetworkTest, extraDataRidesAlongAndGoesAgainAfterAFailure)
{
    game->network.setExtendData("guide_id", 7, [this](bool saved) { told += saved ? "saved; " : "refused; "; });
    game->network.sendErrorMsgToServer("a fault", 0);
    EXPECT_FALSE(http->asked().form.contains("guide_id")) << "the server may not know whose report it is";
    http->answer(success());
    ask(view);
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
}

class Slow final : public ModuleBase
{
public:
    static constexpr const char* key = "mailMgr";
    using ModuleBase::ModuleBase;
    void onLogin(const LoginBlocks&, Hold ready) override { kept = ready; }
    Hold kept;
};
class Broken final : public ModuleBase
{
public:
    static constexpr const char* key = "itemMgr";
    using ModuleBase::ModuleBase;
    void onLogin(const LoginBlocks& blocks, Hold) override { throw Error("broken" + blocks.block("bagView").dump()); }
};
class City final : public BaseScene
{
public:
    City(Game& its, const ViewArgs&) : BaseScene(its, "CityScene") {}
};
class Loading final : public BaseView, public LoadingView
{
public:
    using BaseView::BaseView;
    void updatePercent(float) override {}
};

class LoginTest : public GameTest
{
protected:
    LoginTest()
    {
        features.scenes["Battle"].make = [](Game&, const ViewArgs&) -> std::unique_ptr<BaseScene> {
            throw Error("no battlefield");
        };
        features.scenes["LoginScene"].make = [](Game& its, const ViewArgs&) {
            return std::make_unique<BaseScene>(its, "LoginScene");
        };
        features.manager<Slow>(true);
        features.manager<Broken>(true);
        features.scenes["CityScene"].make = [this](Game& its, const ViewArgs& args) {
            require(cityStands, "the city has burnt down");
            return std::make_unique<City>(its, args);
        };
        features.view<Loading>("app.commonView.TransitionView");
        start();
        game->events.addTaskListener(*game, PlotEvent::EnterScene, [this](const TaskEvent& event) {
            told += "enter " + event.event.get<std::string>("scene") + "; ";
        });
        game->events.addTaskListener(*game, "M_HandleLoginError",
                                     [this](const TaskEvent&) { told += "login error; "; });
    }
    bool cityStands = true;
    void signIn(int haveLord)
    {
        game->user.login({.uid = "guest", .pw = "secret"});
        http->answer(success({{"access_token", "abc"}, {"have_lord", haveLord}}));
    }
};

TEST_F(LoginTest, aNewPlayerComesInWithTheLordOfHisChoice)
{
    features.view<BaseView>(User::lordChoice);
    game->scenes.loginGame();
    signIn(0);
    EXPECT_NE(game->scenes.getScene()->views.get(User::lordChoice), nullptr);
    EXPECT_EQ(http->waiting(), 0u);
    game->user.initData({{"lord", 1001}});
    EXPECT_EQ(http->asked().form.at("lord"), "1001");
    http->answer(success(
        {{"user_info", {{"score", {{"D", 20}}}}}, {"bagView", {{"x", 1}}}, {"lord", {{"uid", "7_1"}}}, {"w", 3}}));
    EXPECT_EQ(game->user.getItem("D"), 20);
    EXPECT_EQ(game->user.actorInfo.w, 3);
    EXPECT_EQ(game->user.uid(), "7_1");
    EXPECT_TRUE(game->loading.held()) << "nobody touches anything while a manager still works";
    took();
    game->get<Slow>().kept.release();
    pass(0.2);
    EXPECT_EQ(took(), "no mask; enter TransitionScene; enter CityScene; ");
}

TEST_F(LoginTest, aBattlesRecordArrivesAlsoAfterTheNextSignIn)
{
    signIn(1);
    http->answer(success({{"user_info", Value::object()}}));
    game->get<Slow>().kept.release();
    pass(0.2);
    while (http->waiting() > 0) // reports of what is broken
        http->answer(success());
    took();
    const auto loseAnswers = [this] {
        for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
            http->answer({.status = 500});
        return took();
    };
    game->network.sendMsgToServer(*game, "AttackAction.attack", {{"attack_json", "a record"}},
                                  [](const ServerReply&) {}, {.isKept = true});
    const std::string version = http->asked().form.at("act_unique_version");
    EXPECT_EQ(loseAnswers(), "mask; no mask; ask request_kept; ");
    press();
    EXPECT_EQ(loseAnswers(), "mask; no mask; ask request_kept; ");
    refuse();
    EXPECT_TRUE(game->over());

    game.reset();
    game = std::make_unique<Game>(*device);
    signIn(1);
    EXPECT_TRUE(http->asked().url.ends_with("AttackAction.attack"));
    loseAnswers();
    EXPECT_TRUE(http->asked().url.ends_with("IndexAction.run")) << "it keeps nobody out";
    http->answer(R"({"msg": "err_code_3"})");

    signIn(1);
    EXPECT_EQ(http->asked().form.at("attack_json"), "a record");
    EXPECT_EQ(http->asked().form.at("act_unique_version"), version) << "it may have arrived the first time";
    http->answer(success({{"win", 1}}));
    EXPECT_TRUE(http->asked().url.ends_with("IndexAction.run"));
    EXPECT_EQ(game->network.takeBelated("AttackAction.attack").value().info["win"], 1);
    http->answer(success({{"user_info", Value::object()}}));
    while (http->waiting() > 0)
        http->answer(success());
    signIn(1);
    EXPECT_TRUE(http->asked().url.ends_with("IndexAction.run")) << "it is sent once";
}

TEST_F(LoginTest, nobodyKeepsThePlayerOutForEver)
{
    signIn(1);
    http->answer(success({{"user_info", Value::object()}}));
    took();
    pass(User::loginPatience + 1);
    EXPECT_EQ(took(), "no mask; enter TransitionScene; enter CityScene; ");
    game->get<Slow>().kept.release();
    pass(1);
    EXPECT_EQ(took(), "");
}

TEST_F(LoginTest, aGameMayEndWhileAManagerStillWorks)
{
    signIn(1);
    http->answer(success({{"user_info", Value::object()}}));
    Owner view;
    game->network.sendMsgToServer(view, "MailAction.list", {},
                                  [ready = game->get<Slow>().kept](const ServerReply&) { (void)ready; });
    took();
    game.reset();
    EXPECT_EQ(took().find("enter"), std::string::npos);
}

TEST_F(LoginTest, whateverEndsTheWayInLeadsBackToTheButtons)
{
    const struct {
        std::string login, run, told;
    } cases[] = {
        {R"({"msg": "err_code_9"})", "", "msg err_code_9; login error; "},
        {R"({"msg": "err_code_3"})", "", "msg err_code_3; login error; "},
        {R"({"msg": "err_code_4"})", "", "msg err_code_4; login error; "},
        {success({{"access_token", "abc"}, {"have_lord", 1}}), R"({"msg": "err_code_3"})",
         "mask; no mask; msg err_code_3; login error; "},
        {success({{"have_lord", 1}}), "", "msg err_code_2; login error; "},
        {success({{"access_token", "abc"}, {"have_lord", 1}}), R"({"msg": "msg_code_6"})",
         "mask; no mask; msg msg_code_6; login error; "},
        {success({{"access_token", "abc"}, {"have_lord", 1}}), success({{"user_info", "none"}}),
         "mask; no mask; msg err_code_2; login error; "},
    };
    for (const auto& [login, run, expected] : cases) {
        game->user.login({.uid = "guest"});
        http->answer(login);
        if (!run.empty())
            http->answer(run);
        EXPECT_EQ(took(), "mask; no mask; " + expected);
        EXPECT_EQ(http->waiting(), 0u);
    }
    game->user.login({.uid = "guest"});
    for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
        http->answer({.end = HttpReply::End::timedOut});
    EXPECT_EQ(took(), "mask; no mask; msg err_code_12; login error; ");
    signIn(1);
    took();
    for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
        http->answer({.status = 500});
    EXPECT_EQ(took(), "no mask; msg err_code_2; login error; ");
    EXPECT_FALSE(game->over()) << "an automatic sign-in would run into the same again";
}

TEST_F(LoginTest, aWorldThatTurnsThePlayerAwayDoesNotKeepHimFromHisOwn)
{
    device->local.set(User::loginWorld, 7);
    const auto worldAskedFor = [&] {
        game->user.login({.uid = "guest"});
        const auto& form = http->asked().form;
        return form.contains("world") ? form.at("world") : "";
    };
    EXPECT_EQ(worldAskedFor(), "7");
    for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
        http->answer({.status = 500});
    EXPECT_EQ(worldAskedFor(), "7") << "nobody has turned him away";
    http->answer(R"({"msg": "msg_code_9"})");
    EXPECT_EQ(worldAskedFor(), "");
}

TEST_F(LoginTest, eachServiceHasItsFormOfTheSignIn)
{
    using enum LoginData::Form;
    const std::pair<LoginData::Form, const char*> cases[] = {
        {plain, "pw qereg reg "},
        {qqSpace, "mb_device_code qq_to_mb reg "},
        {facebook, "fid pw session "},
        {vk, "access_token fid need pw session user_id "},
    };
    const std::set<std::string> always{
        "act_unique_version", "config_version", "device", "device_lang",      "lang",
        "mb_version",         "name",           "uid",    "protocol_version", "pf_access_token"};
    for (const auto& [form, expected] : cases) {
        game->user.login({.uid = "ann", .pw = "secret", .form = form, .pf_access_token = "vouched"});
        std::string special;
        for (const auto& [name, value] : http->asked().form)
            if (!always.contains(name))
                special += name + " ";
        EXPECT_EQ(special, expected);
        EXPECT_TRUE(http->asked().url.ends_with("index.php?method=IndexAction.index")) << "no secret in an address";
        http->answer(R"({"msg": "msg_code_5"})");
    }
}

TEST_F(LoginTest, aSceneThatCannotBeBuiltLeadsBackToOneThatCan)
{
    game->scenes.openViewInNextScene("Battle", [this] { told += "fight; "; });
    game->scenes.enterNextScene("Battle");
    pass(0.2);
    EXPECT_EQ(took(), "enter TransitionScene; enter TransitionScene; msg err_scene; enter CityScene; ");
    game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "Battle"));
    EXPECT_EQ(took(), "enter Battle; ") << "nobody remembers what was to be done there";
    cityStands = false;
    game->scenes.enterNextScene("CityScene");
    pass(0.2);
    EXPECT_EQ(took(), "enter TransitionScene; enter LoginScene; msg err_scene; ");
}

TEST_F(LoginTest, whoHasNoCityYetChoosesHisLordWhenTheSiegeCannotBeBuilt)
{
    features.view<BaseView>(User::lordChoice);
    signIn(0);
    game->scenes.enterNextScene("Battle");
    pass(0.2);
    EXPECT_TRUE(took().ends_with("enter LoginScene; msg err_scene; "));
    EXPECT_NE(game->scenes.getScene()->views.get(User::lordChoice), nullptr);
}

template <ViewType type>
class TypedView : public BaseView
{
public:
    explicit TypedView(Game& its) : BaseView(its) { registerViewType(type); }
    void show(const ViewArgs& args) override { shown = args.as<int>(); }
    int shown = 0;
};

class ViewsTest : public GameTest
{
protected:
    ViewsTest()
    {
        features.view<TypedView<ViewType::SMALL_VIEW>>("small");
        features.view<TypedView<ViewType::MID_VIEW>>("middle");
        features.view<TypedView<ViewType::MID_VIEW>>("other");
        features.view<TypedView<ViewType::FULL_VIEW>>("full");
        features.view<TypedView<ViewType::LARGE_VIEW>>("large");
        start();
        game->scenes.replaceScene(std::make_unique<City>(*game, ViewArgs()));
    }
    Views& views() { return game->scenes.getScene()->views; }
    std::string seen()
    {
        std::string names;
        for (const BaseView* view : views().all())
            if (view->visible())
                names += view->path() + " ";
        return names;
    }
};

TEST_F(ViewsTest, aViewHidesThoseBelowThatAreNotLarger)
{
    views().open("middle");
    views().open("small");
    EXPECT_EQ(seen(), "middle small ");
    views().open("other");
    EXPECT_EQ(seen(), "other ");
    views().close("other");
    EXPECT_EQ(seen(), "middle small ");
    views().closeAll();

    for (const char* path : {"large", "full", "middle", "small"})
        views().open(path);
    BaseView& top = *views().open("other");
    views().close(top);
    EXPECT_EQ(seen(), "full middle small ");
}

TEST_F(ViewsTest, anOpenViewIsShownAgainWithItsNewArguments)
{
    auto* first = static_cast<TypedView<ViewType::MID_VIEW>*>(views().open("middle", 1));
    views().open("other", 2);
    EXPECT_EQ(views().open("middle", 3), first);
    EXPECT_EQ(first->shown, 3);
    EXPECT_EQ(seen(), "middle ");
    EXPECT_EQ(views().open("nowhere"), nullptr);
    EXPECT_EQ(views().open("small", std::string("wrong")), nullptr);
    EXPECT_EQ(seen(), "middle ");
}

TEST_F(ViewsTest, byPathAndOnTheStackAreTheSameViews)
{
    features.view<TypedView<ViewType::LARGE_VIEW>>("app.View.Bag");
    BaseScene& scene = *game->scenes.getScene();
    scene.openViewEx("middle");
    BaseView* bag = scene.openView("Bag");
    EXPECT_EQ(scene.getViewEx("app.View.Bag"), bag);
    scene.removeView("Bag", false);
    EXPECT_EQ(seen(), "middle ");
    EXPECT_EQ(scene.openViewEx("app.View.Bag"), bag);
    EXPECT_EQ(seen(), "app.View.Bag ");
}

TEST_F(ViewsTest, aViewThatJustLeavesUncoversTheOthers)
{
    views().open("middle");
    views().open("full")->removeSelf();
    pass(0.1);
    EXPECT_EQ(seen(), "middle ");
}

TEST_F(ViewsTest, theQuestionWhetherToQuitOutlivesItsScene)
{
    game->stage.key("back");
    EXPECT_EQ(took(), "ask signOut_tips; ");
    game->scenes.replaceScene(std::make_unique<City>(*game, ViewArgs()));
    pass(0.1);
    refuse();
    game->stage.key("back");
    EXPECT_EQ(took(), "ask signOut_tips; ");
    game->stage.key("back");
    EXPECT_EQ(took(), "") << "one question is enough";
}

TEST_F(ViewsTest, popupsComeOneAfterTheOther)
{
    for (const char* path : {"small", "nowhere", "middle", "other"})
        game->scenes.openSeq(path);
    EXPECT_EQ(seen(), "small ");
    views().get("small")->closeView();
    pass(0.1);
    EXPECT_EQ(seen(), "middle ");
    game->scenes.replaceScene(std::make_unique<City>(*game, ViewArgs()));
    pass(0.1);
    EXPECT_EQ(seen(), "other ") << "what still waits goes along to the next scene";
}

TEST_F(ViewsTest, popupsNeverOpenInASceneThatIsGone)
{
    for (const char* path : {"small", "middle", "full"})
        game->scenes.openSeq(path);
    const Node& layer = game->scenes.getScene()->getUILayer();
    game->scenes.replaceScene(std::make_unique<City>(*game, ViewArgs()));
    EXPECT_EQ(layer.children().size(), 1u);
}

}
