/*
 * Plays the whole way from signing in to standing in the city, with the server's answers given by
 * hand. A sign-in asks for `IndexAction.index`; the answer leads either to the choice of a lord or
 * to `IndexAction.run`, and the city comes once the managers have let go of their holds or
 * patience has run out. The fixture adds a manager that is slow, one that throws and scenes that
 * can fail, and writes what happens into `told`, which the tests compare as one line of text.
 * Other tests end the game midway and build a new one on the same device, to see what was kept.
 */
#include "game/plot_event.h"
#include "game_fixture.h"

namespace vq
{

// A manager that is not ready until a test releases `kept`, so that the game can be watched while
// it waits.
class Slow final : public ModuleBase
{
public:
    static constexpr const char* key = "mailMgr";
    using ModuleBase::ModuleBase;
    void onLogin(const LoginBlocks&, Hold ready) override { kept = ready; }
    Hold kept;
};
// A manager whose login throws in every test that gets that far. The others must come in
// regardless, and the failure is reported to the server, which leaves extra requests waiting.
class Broken final : public ModuleBase
{
public:
    static constexpr const char* key = "itemMgr";
    using ModuleBase::ModuleBase;
    void onLogin(const LoginBlocks& blocks, Hold) override { throw Error("broken" + blocks.block("bagView").dump()); }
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
        // Throws instead of returning a scene, so that each way into a battle ends in the
        // fallback.
        features.scenes["Battle"].make = [](Game&, const ViewArgs&) -> std::unique_ptr<BaseScene> {
            throw Error("no battlefield");
        };
        features.scenes["LoginScene"].make = [](Game& its, const ViewArgs&) {
            return std::make_unique<BaseScene>(its, "LoginScene");
        };
        features.manager<Slow>(true);
        features.manager<Broken>(true);
        features.scenes["CityScene"].make = [this](Game& its, const ViewArgs& args) {
            // Read at the moment the scene is built, so a test can burn the city down after the
            // player has already been there.
            require(cityStands, "the city has burnt down");
            return std::make_unique<BareCity>(its, args);
        };
        features.view<Loading>("app.commonView.TransitionView");
        start();
        // These listeners belong to this game. A test that builds a second one hears no scene
        // names from it.
        game->events.addTaskListener(*game, PlotEvent::EnterScene, [this](const TaskEvent& event) {
            told += "enter " + event.event.get<std::string>("scene") + "; ";
        });
        game->events.addTaskListener(*game, "M_HandleLoginError",
                                     [this](const TaskEvent&) { told += "login error; "; });
    }
    bool cityStands = true;
    // Answers the oldest waiting request, so nothing else may be waiting when this is called. With
    // `haveLord` 1 the game goes on to ask for its data; with 0 it waits for a lord to be chosen.
    void signIn(int haveLord)
    {
        game->user.login({.uid = "guest", .pw = "secret"});
        http->answer(success({{"access_token", "abc"}, {"have_lord", haveLord}}));
    }
    // Into the city, with nothing left to hear of.
    void comeIn()
    {
        signIn(1);
        http->answer(success({{"user_info", Value::object()}}));
        game->get<Slow>().kept.release();
        // The scenes change over some frames, not at once.
        pass(0.2);
        while (http->waiting() > 0) // reports of what is broken
            http->answer(success());
        // Drops what was told so far, so that a test starts with an empty line.
        took();
    }
};

TEST_F(LoginTest, aNewPlayerComesInWithTheLordOfHisChoice)
{
    features.view<BaseView>(User::lordChoice);
    game->scenes.loginGame();
    signIn(0);
    EXPECT_NE(game->scenes.getScene()->views.get(User::lordChoice), nullptr);
    // Without a lord nothing more is asked of the server until the player has chosen one.
    EXPECT_EQ(http->waiting(), 0u);
    game->user.initData({{"lord", 1001}});
    EXPECT_EQ(http->asked().form.at("lord"), "1001");
    http->answer(success(
        {{"user_info", {{"score", {{"D", 20}}}}}, {"bagView", {{"x", 1}}}, {"lord", {{"uid", "7_1"}}}, {"w", 3}}));
    EXPECT_EQ(game->user.getItem("D"), 20);
    EXPECT_EQ(game->user.actorInfo.w, 3);
    EXPECT_EQ(game->user.uid(), "7_1");
    // The data is in place, but `Slow` still has its hold. Only its release below lets the scenes
    // change.
    EXPECT_TRUE(game->loading.held()) << "nobody touches anything while a manager still works";
    took();
    game->get<Slow>().kept.release();
    pass(0.2);
    EXPECT_EQ(took(), "no mask; enter TransitionScene; enter CityScene; ");
}

TEST_F(LoginTest, whoseChoiceOfALordHadNoAnswerChoosesAgainOnlyWhenHeHasNone)
{
    features.view<BaseView>(User::lordChoice);
    // A request is tried several times before it counts as lost, so every try has to be answered
    // badly. The text returned is what the player saw of it.
    const auto loseAnswers = [this] {
        for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
            http->answer({.status = 500});
        return took();
    };
    for (const int haveLord : {0, 1}) {
        signIn(0);
        game->user.initData({{"lord", 1001}});
        // Drops the mask of the request just sent, which is why the first loss starts with "no
        // mask" and the second with "mask".
        took();
        EXPECT_EQ(loseAnswers(), "no mask; box err_code_2; ");
        press();
        EXPECT_EQ(loseAnswers(), "mask; no mask; box err_code_2; ") << "the server may still have given him one";
        press();
        // After a lost answer the game can't know whether the lord was given, so it asks by
        // signing in again instead of sending the choice twice.
        EXPECT_TRUE(http->asked().url.ends_with("IndexAction.index"));
        http->answer(success({{"access_token", "abc"}, {"have_lord", haveLord}}));
        // With no lord the player is led back to choose. With one the way goes on to the next
        // request, which must not carry a lord again.
        if (haveLord == 0)
            EXPECT_EQ(took(), "mask; no mask; login error; ");
        else
            EXPECT_FALSE(http->asked().form.contains("lord"));
    }
}

TEST_F(LoginTest, battleRecordsAreKeptSideBySide)
{
    comeIn();
    // The three go in turn, so the first alone is answered before the game ends. The other two
    // have to be found on the device by the next game.
    for (const char* record : {"a raid's", "a duel's", "a hunt's"})
        game->network.sendMsgToServer(*game, "AttackAction.attack", {{"attack_json", record}},
                                      [](const ServerReply&) {}, {.inTurn = true, .isKept = true});
    http->answer(success());

    // The old game has to be gone before another is built on the same device.
    game.reset();
    game = std::make_unique<Game>(*device);
    signIn(1);
    for (const char* record : {"a duel's", "a hunt's"}) {
        // Kept records go out before the game's own data is asked for, in the order in which they
        // were made.
        EXPECT_EQ(http->asked().form.at("attack_json"), record) << "the first one's answer ends only the first";
        http->answer(success({{"win", record}}));
    }
    EXPECT_TRUE(http->asked().url.ends_with("IndexAction.run"));
    // The answers came before the battle's listeners existed, so they wait to be fetched, oldest
    // first. The third call finds nothing.
    for (const char* record : {"a duel's", "a hunt's"})
        EXPECT_EQ(game->network.takeBelated("AttackAction.attack").value().info["win"], record);
    EXPECT_FALSE(game->network.takeBelated("AttackAction.attack"));
}

TEST_F(LoginTest, aBattlesRecordArrivesAlsoAfterTheNextSignIn)
{
    comeIn();
    const auto loseAnswers = [this] {
        for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
            http->answer({.status = 500});
        return took();
    };
    game->network.sendMsgToServer(*game, "AttackAction.attack", {{"attack_json", "a record"}},
                                  [](const ServerReply&) {}, {.isKept = true});
    // Remembered to show that a later attempt is the same request and not a new one.
    const std::string version = http->asked().form.at("act_unique_version");
    EXPECT_EQ(loseAnswers(), "mask; no mask; ask request_kept; ");
    // Pressing tries the same request again; refusing, below, ends the game with the record still
    // unanswered.
    press();
    EXPECT_EQ(loseAnswers(), "mask; no mask; ask request_kept; ");
    refuse();
    EXPECT_TRUE(game->over());

    game.reset();
    game = std::make_unique<Game>(*device);
    signIn(1);
    EXPECT_TRUE(http->asked().url.ends_with("AttackAction.attack"));
    // The record is lost again at sign-in. It stays kept, and the way in goes on without it.
    loseAnswers();
    EXPECT_TRUE(http->asked().url.ends_with("IndexAction.run")) << "it keeps nobody out";
    // Ends this sign-in early, so that the next one has to offer the record once more.
    http->answer(R"({"msg": "err_code_3"})");

    signIn(1);
    EXPECT_EQ(http->asked().form.at("attack_json"), "a record");
    EXPECT_EQ(http->asked().form.at("act_unique_version"), version) << "it may have arrived the first time";
    http->answer(success({{"win", 1}}));
    EXPECT_TRUE(http->asked().url.ends_with("IndexAction.run"));
    EXPECT_EQ(game->network.takeBelated("AttackAction.attack").value().info["win"], 1);
    http->answer(success({{"user_info", Value::object()}}));
    // Answers whatever else waits, such as the report about `Broken`, so that the next sign-in's
    // request is the oldest.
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
    // One second more than the game waits for its managers. `Slow` still has its hold, yet the
    // city opens.
    pass(User::loginPatience + 1);
    EXPECT_EQ(took(), "no mask; enter TransitionScene; enter CityScene; ");
    // A release that comes too late must not lead into the city a second time.
    game->get<Slow>().kept.release();
    pass(1);
    EXPECT_EQ(took(), "");
}

TEST_F(LoginTest, aGameMayEndWhileAManagerStillWorks)
{
    signIn(1);
    http->answer(success({{"user_info", Value::object()}}));
    Owner view;
    // The waiting request shares the hold, and its owner is not part of the game. Taking the game
    // down must not be mistaken for the last manager getting ready, which would enter a scene.
    game->network.sendMsgToServer(view, "MailAction.list", {},
                                  [ready = game->get<Slow>().kept](const ServerReply&) { (void)ready; });
    took();
    game.reset();
    EXPECT_EQ(took().find("enter"), std::string::npos);
}

TEST_F(LoginTest, whateverEndsTheWayInLeadsBackToTheButtons)
{
    // `login` answers the sign-in and `run` the request after it. An empty `run` means that the
    // sign-in itself already fails. The text in `told` leaves out the first "mask; no mask; ",
    // which every case has in common. A success without its access token and a `user_info` that is
    // no object both end as `err_code_2`.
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
        // Nothing may go on in the background once the player is back at the buttons.
        EXPECT_EQ(http->waiting(), 0u);
    }
    game->user.login({.uid = "guest"});
    // Silence has its own code, 12, while the answers with status 500 further down end as 2.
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
    // The world chosen at an earlier sign-in, which the game remembers on the device.
    device->local.set(User::loginWorld, 7);
    const auto worldAskedFor = [&] {
        // Starts a sign-in and leaves it unanswered, so each call has to be followed by answers
        // before the next.
        game->user.login({.uid = "guest", .isStranger = [this] { told += "stranger; "; }});
        const auto& form = http->asked().form;
        return form.contains("world") ? form.at("world") : "";
    };
    EXPECT_EQ(worldAskedFor(), "7");
    for (int attempt = 0; attempt < GameNetworkEx::tries; ++attempt)
        http->answer({.status = 500});
    EXPECT_EQ(worldAskedFor(), "7") << "nobody has turned him away";
    took();
    http->answer(R"({"msg": "msg_code_5"})");
    // The refusal was for world 7, so that world is forgotten and the player is not yet called a
    // stranger. Only the same refusal without a world, below, makes him one.
    EXPECT_EQ(took(), "no mask; msg msg_code_5; login error; ") << "his castle stands elsewhere";
    EXPECT_EQ(worldAskedFor(), "");
    http->answer(R"({"msg": "msg_code_5"})");
    EXPECT_EQ(took(), "mask; no mask; stranger; login error; ");
}

TEST_F(LoginTest, eachServiceHasItsFormOfTheSignIn)
{
    using enum LoginData::Form;
    // The fields each form adds to the common ones, in alphabetical order, as the request lists
    // them.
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
        // The address ends right after the method's name, so no field has slipped into it.
        EXPECT_TRUE(http->asked().url.ends_with("index.php?method=IndexAction.index")) << "no secret in an address";
        // Ends the sign-in, so that the next form's request is the oldest again.
        http->answer(R"({"msg": "msg_code_5"})");
    }
}

TEST_F(LoginTest, aSceneThatCannotBeBuiltLeadsBackToOneThatCan)
{
    game->scenes.openViewInNextScene("Battle", [this] { told += "fight; "; });
    game->scenes.enterNextScene("Battle");
    pass(0.2);
    // The first transition leads to the battle, which throws; the second leads back to the city.
    // "fight; " is missing because the battle was never entered.
    EXPECT_EQ(took(), "enter TransitionScene; enter TransitionScene; msg err_scene; enter CityScene; ");
    // A scene of the same name does get entered here. Had the action outlived the failure, it
    // would run now.
    game->scenes.replaceScene(std::make_unique<BaseScene>(*game, "Battle"));
    EXPECT_EQ(took(), "enter Battle; ") << "nobody remembers what was to be done there";
    // With the city gone too, the login scene is the last resort.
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
    // The sign-in said that there is no lord, so the fallback is the login scene with the choice
    // open, not the city.
    EXPECT_NE(game->scenes.getScene()->views.get(User::lordChoice), nullptr);
}

}
