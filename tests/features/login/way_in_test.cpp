/*
 * Runs the real client, with its window hidden, against a real server on this machine. start
 * builds a device and a player over the same folder, so each start is the program opened again
 * with what the folder has kept. signIn only begins; playUntil then runs frames until the awaited
 * thing has happened. What the player is told gathers in told, and the button that would answer it
 * waits in press. Between starts the tests change the kept files, the clock or the server and
 * check which castle he reaches and which words he hears.
 */
#include "app/features.h"
#include "app/player.h"
#include "bag/model/item_mgr.h"
#include "login/model/login_mgr.h"
#include "lord/model/lord_mgr.h"
#include "places.h"
#include "serverlib/test_server.h"
#include "session/model/client_data_mgr.h"
#include "temp_folder.h"
#include "ui/lists/list.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace vq
{

// A whole client off screen against a whole server.
class WayInTest : public testing::Test
{
protected:
    WayInTest()
    {
        // The prompts are replaced here, before any start, because a device is built with these
        // features.
        features.prompts = [this](Game&) { return std::make_unique<Told>(*this); };
    }

    // Writes down what the player would see. The words box and ask set windows apart from passing
    // messages. The answer no is dropped, so a test can only agree or leave the question open, and
    // press keeps the last button alone.
    struct Told final : Prompts {
        explicit Told(WayInTest& its) : test(its) {}
        void showMsg(const std::string& text) override { test.told += text + "; "; }
        void tell(const std::string& text, std::function<void()> closed) override
        {
            test.told += "box " + text + "; ";
            test.press = std::move(closed);
        }
        void ask(const std::string& text, std::function<void()> yes, std::function<void()>) override
        {
            test.told += "ask " + text + "; ";
            test.press = std::move(yes);
        }
        void showLoading(bool) override {}
        WayInTest& test;
    };

    void start(const std::string& address)
    {
        // The player works on the device, so he goes first, and both must be gone before another
        // device opens the same folder. told isn't cleared here; whoever expects words takes them
        // out.
        player.reset();
        device.reset();
        Device::Options options{.folder = folder / "client", .server = address, .quiet = true};
        options.packs = {shippedPack()};
        options.window = {.hidden = true};
        device = std::make_unique<Device>(options, features, std::make_unique<CurlHttp>(12));
        // Set before the player is built, so that the game starts with it.
        device->config.SKIP_GUIDE = true;
        device->pictures->leaveUnseen();
        player = std::make_unique<Player>(*device);
    }
    void signIn() { player->game().get<LoginMgr>().login(Platform::LoginType::LOGIN_WITH_NONE); }
    std::string scene() { return player->game().scenes.getScene()->getSceneId(); }

    // Plays until something holds, or far too long.
    template <class Condition>
    bool playUntil(Condition condition)
    {
        // The limit is in real time, so that a test that hangs ends. The condition is checked
        // before the first frame, and nothing is played if it holds already.
        const auto giveUp = std::chrono::steady_clock::now() + std::chrono::minutes(5);
        while (!condition()) {
            if (std::chrono::steady_clock::now() > giveUp)
                return false;
            // The game gains a thirtieth of a second while about a millisecond passes, so its
            // waits are soon over. The pause leaves the server's threads room to answer.
            player->frame(1 / 30.0);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return true;
    }
    // A new account takes the first lord, without waiting for the opening.
    bool arrives()
    {
        // The condition also acts: as long as the user has no lord it chooses 1001. An account
        // that has its castle passes through without this.
        return playUntil([this] {
            if (User& user = player->game().user; !user.hasSelectLord())
                user.initData({{"lord", 1001}});
            return scene() == "CityScene";
        });
    }
    static std::string address(const server::Server& server)
    {
        return fmt::format("http://127.0.0.1:{}/", server.port());
    }

    // Members are destroyed from the last to the first: the player, then the device, and the
    // folder that they write to at the end.
    TempFolder folder;
    Features features = allFeatures();
    std::string told;
    std::function<void()> press;
    std::unique_ptr<Device> device;
    std::unique_ptr<Player> player;
};

TEST_F(WayInTest, aGuestComesInAndIsTheSameLordNextTime)
{
    TestServer server;
    start(address(server));
    EXPECT_EQ(scene(), "LoginScene");
    signIn();
    ASSERT_TRUE(arrives()) << told;
    Game& game = player->game();
    const std::string uid = game.get<UserLordMgr>().lord.uid;
    EXPECT_GT(game.user.getItem("G"), 0);
    auto& data = game.get<ClientDataMgr>();
    data.setData("1", true, "state");
    ASSERT_TRUE(playUntil([&] { return data.getData("1", "state") == true; }));

    // As earlier programs left it: a secret, and the device's id, from which the guest's follows.
    const std::filesystem::path secrets = folder / "client" / "secrets";
    Value kept = Value::parse(readFile(secrets));
    // The count of 1 proves that the name was there, so the older state is really brought about.
    EXPECT_EQ(kept.erase("GUEST_ACCOUNT"), 1u);
    replaceFile(secrets, kept.dump());
    device->local.writeData("GUEST_ACCOUNT", Value::object());

    start(address(server));
    signIn();
    ASSERT_TRUE(arrives()) << told;
    EXPECT_EQ(player->game().get<UserLordMgr>().lord.uid.substr(0), uid);
    EXPECT_TRUE(player->game().get<ClientDataMgr>().data.contains("state"));
    // He has come back without any question or message.
    EXPECT_EQ(told, "");
}

TEST_F(WayInTest, everyServiceLeadsToALordOfItsOwnOnAnyDevice)
{
    using enum Platform::LoginType;
    TestServer server;
    std::set<std::string> lords;
    // Two devices for each of three services give six sign-ins but three lords. The set drops
    // repeats, so a lord too many or too few shows in its size.
    for (const auto type : {LOGIN_WITH_GOOGLE, LOGIN_WITH_FACEBOOK, LOGIN_WITH_VK}) {
        for (int devices = 0; devices < 2; ++devices) {
            player.reset();
            device.reset();
            // The folder is emptied only after the program is closed, so nothing of the first
            // device can help the second.
            std::filesystem::remove_all(folder / "client");
            start(address(server));
            // The id is 7 with every service, so different lords prove that the service counts as
            // well as the id.
            dynamic_cast<DesktopPlatform&>(*device->platform).accounts[type] = {"7", "Ann", ""};
            player->game().get<LoginMgr>().login(type);
            ASSERT_TRUE(arrives()) << told;
            lords.insert(player->game().user.uid());
        }
    }
    device->settings.lastLoginType = std::nullopt;
    device->settings.saveSetting();
    for (const bool isFirst : {true, false}) {
        start(address(server));
        // The code is needed the first time only. Both ways in lead to one more lord, which makes
        // four.
        EXPECT_EQ(player->game().get<LoginMgr>().needsQQCode(), isFirst);
        player->game().get<LoginMgr>().loginWithQQ();
        ASSERT_TRUE(arrives()) << told;
        lords.insert(player->game().user.uid());
    }
    EXPECT_EQ(lords.size(), 4u);

    // With the secrets gone he isn't given a new castle: he is told, and agreeing opens the window
    // for his code.
    replaceFile(folder / "client" / "secrets", "{}");
    start(address(server));
    player->game().get<LoginMgr>().loginWithQQ();
    ASSERT_TRUE(playUntil([&] { return !told.empty(); }));
    EXPECT_EQ(told, "ask err_secret; ");
    press();
    EXPECT_NE(player->game().scenes.getScene()->views.get(LoginMgr::qqBindingView), nullptr)
        << "the code leads to his castle again";

    // Some phones have no id.
    player.reset();
    device.reset();
    std::filesystem::remove_all(folder / "client");
    for (int starts = 0; starts < 2; ++starts) {
        start(address(server));
        // The platform is exchanged after start has built the device and before the sign-in asks
        // it for anything.
        device->platform = std::make_unique<DesktopPlatform>("QQ", "", device->local, device->timers);
        player->game().get<LoginMgr>().loginWithQQ();
        ASSERT_TRUE(arrives()) << told;
        lords.insert(player->game().user.uid());
    }
    // Both starts have led to the same castle, so only one lord has been added.
    EXPECT_EQ(lords.size(), 5u);
}

TEST_F(WayInTest, noAccountIsOpenedWithASecretThatCannotBeKept)
{
    start("http://127.0.0.1:1/");
    // A folder that isn't empty lies where the file should be, so the secrets can't be written.
    std::filesystem::create_directories(folder / "client" / "secrets" / "in the way");
    signIn();
    EXPECT_EQ(told, "err_storage; ");
    // No request has gone out. That is why no server is needed here and the address leads nowhere.
    EXPECT_EQ(player->game().network.waiting(), 0);
}

// Whatever this device has lost, a guest comes back to his castle, or hears that he can't and may begin anew.
TEST_F(WayInTest, noGuestLosesHisCastleWithoutAWord)
{
    TestServer server;
    const std::filesystem::path client = folder / "client";
    // One whole run of the program: start, sign in, agree to the question if one is expected,
    // arrive and close. Closing it lets the caller change the files before the next run. The words
    // are taken out of told, so that the next run doesn't find them.
    const auto uidOf = [&](const std::string& question) {
        start(address(server));
        signIn();
        if (!question.empty()) {
            EXPECT_TRUE(playUntil([&] { return !told.empty(); }));
            EXPECT_EQ(std::exchange(told, {}), question);
            press();
        }
        EXPECT_TRUE(arrives()) << told;
        const std::string uid = player->game().user.uid();
        player.reset();
        device.reset();
        return uid;
    };
    std::filesystem::create_directories(client / "local.db" / "in the way"); // as on a full disk
    const std::string first = uidOf("");
    std::filesystem::remove_all(client / "local.db");
    // The first run couldn't use local.db, so the castle is found again from the secrets alone.
    EXPECT_EQ(uidOf(""), first) << "the device has kept nothing else";

    const std::string secrets = readFile(client / "secrets");
    std::filesystem::remove(client / "secrets");
    // This isn't done by uidOf because he doesn't agree here, and the files are looked at while
    // the question is open.
    start(address(server));
    signIn();
    EXPECT_EQ(std::exchange(told, {}), "ask login_castle_locked; ");
    EXPECT_FALSE(std::filesystem::exists(client / "secrets")) << "no other takes its place before he has agreed";
    replaceFile(client / "secrets", secrets);
    EXPECT_EQ(uidOf(""), first) << "it was only out of reach";

    // A file that can't be read is treated like a lost one. Once he agrees it is written anew, as
    // the following run shows.
    replaceFile(client / "secrets", "{ broken");
    const std::string second = uidOf("ask login_castle_locked; ");
    EXPECT_NE(second, first);
    EXPECT_EQ(uidOf(""), second);

    replaceFile(client / "secrets", R"({"GUEST_ACCOUNT": null})"); // the system has kept it, and has it no more
    const std::string third = uidOf("ask login_castle_locked; ");
    EXPECT_NE(third, second);
    EXPECT_EQ(uidOf(""), third);
}

TEST_F(WayInTest, aGuestKeepsTheCastleWhoseKeyWasLocked)
{
    TestServer server;
    const std::filesystem::path file = folder / "client" / "secrets";
    // As the file stands when the system keeps all secrets, and doesn't hand them out.
    Value sealed;
    // Keeps the secrets aside and leaves their names in the file with null for each value.
    const auto lock = [&] {
        sealed = Value::parse(readFile(file));
        Value names = sealed;
        for (Value& secret : names)
            secret = nullptr;
        replaceFile(file, names.dump());
    };
    const auto unlock = [&] {
        Value secrets = Value::parse(readFile(file));
        for (const auto& [name, secret] : sealed.items())
            if (secrets[name].is_null())
                secrets[name] = secret;
        replaceFile(file, secrets.dump());
    };
    // Null means that the window with the castles isn't open, so this serves as a test as well as
    // a way to the list.
    const auto castles = [this]() -> QEScrollList* {
        const BaseView* window = player->game().scenes.getScene()->views.get(LoginMgr::castlesView);
        return window ? dynamic_cast<QEScrollList*>(window->child("castles")) : nullptr;
    };
    const auto choose = [&](const char* row) {
        // A tap has no effect while touches are locked, so both the window and the lock are waited
        // for.
        EXPECT_TRUE(playUntil([&] { return castles() && !player->game().stage.touchLocked(); }));
        for (int frames = 0; frames < 10; ++frames) // else it counts as a double tap
            player->frame(0.1);
        player->game().stage.tap(castles()->getItem(row)->child("castle")->worldBounds().centre());
    };
    const auto uid = [&] {
        EXPECT_TRUE(arrives()) << told;
        return player->game().user.uid();
    };
    const auto comeBack = [&] {
        start(address(server));
        signIn();
    };

    comeBack();
    const std::string first = uid();
    // The file is changed while the program still runs; comeBack then closes it and reads the file
    // anew.
    lock();
    comeBack();
    EXPECT_EQ(std::exchange(told, {}), "ask login_castle_locked; ");
    press();
    const std::string second = uid();
    EXPECT_NE(second, first);
    comeBack();
    EXPECT_EQ(uid(), second) << "nobody asks for what can't be had";

    unlock();
    comeBack();
    // Both keys can be read now, so the player has to choose.
    EXPECT_TRUE(castles());
    comeBack();
    // Row 0 is the castle played last and row 1 the other. He last played the second, so this
    // leads to the first, and further down the same row leads to the second.
    choose("1");
    EXPECT_EQ(uid(), first) << "the program was closed over the question";
    // A restart within the same program keeps his choice, so no window has to be answered.
    player->game().restart();
    player->frame(0.1);
    signIn();
    EXPECT_EQ(uid(), first) << "he has said so";
    comeBack();
    choose("1");
    EXPECT_EQ(uid(), second) << "whoever took the wrong one is asked again";

    // The server turns one away.
    Value secrets = Value::parse(readFile(file));
    // GUEST_ACCOUNT holds the ids with spaces between them, the one played last in front, and each
    // secret lies under account. and its id. A wrong secret for the first id makes the server
    // refuse that castle.
    const std::string ids = secrets["GUEST_ACCOUNT"];
    secrets["account." + ids.substr(0, ids.find(' '))] = "another";
    replaceFile(file, secrets.dump());
    comeBack();
    choose("0");
    // After the refusal the list comes again without that castle, so the one that is left has
    // moved up to row 0.
    choose("0");
    EXPECT_EQ(uid(), first);

    // The one that he played last is locked again, and the other isn't.
    secrets = Value::parse(readFile(file));
    // It is read again because the order has changed with the castle he played. If there were only
    // one id, find would give npos and substr the whole text.
    const std::string now = secrets["GUEST_ACCOUNT"];
    secrets["account." + now.substr(0, now.find(' '))] = nullptr;
    replaceFile(file, secrets.dump());
    comeBack();
    EXPECT_TRUE(castles()) << "he doesn't find himself in another castle without a word";
    EXPECT_EQ(told, "");
}

TEST_F(WayInTest, aNewVersionIsThankedForOnce)
{
    TestServer server;
    std::vector<std::int64_t> diamonds;
    for (const double version : {1.08, 1.09, 1.09}) {
        start(address(server));
        // The version is set after the device is built and before the sign-in that sends it.
        device->config.VERSION.bigVersion = version;
        signIn();
        ASSERT_TRUE(arrives()) << told;
        // The gift may come with a later answer than the castle, so every request has to be
        // finished before the diamonds are counted.
        ASSERT_TRUE(playUntil([this] { return player->game().network.waiting() == 0; }));
        diamonds.push_back(player->game().user.getItem("D"));
    }
    EXPECT_GT(diamonds[1], diamonds[0]);
    // The first sign-in gives the amount to compare with, the second brings the gift of 1.09, and
    // the third has the same version and brings nothing.
    EXPECT_EQ(diamonds[2], diamonds[1]);
}

TEST_F(WayInTest, aRouteSellsWhatThePlayerLacks)
{
    TestServer server;
    start(address(server));
    signIn();
    ASSERT_TRUE(arrives()) << told;
    Game& game = player->game();
    const std::int64_t diamonds = game.user.getItem("D");
    game.routes.goTo("buyItem", {{"id", "PARCEL1"}});
    // This one is refused at once, without a frame being played.
    EXPECT_EQ(std::exchange(told, {}), "bag_not_for_sale; ");
    ASSERT_TRUE(game.routes.accessRoute(7, {{"item", "FS2"}}));
    // The window can't be tapped while touches are locked.
    ASSERT_TRUE(playUntil([&] { return !game.stage.touchLocked(); }));
    game.stage.tap(game.scenes.getScene()->getUILayer().child("ok")->worldBounds().centre());
    ASSERT_TRUE(playUntil([&] { return game.user.getItem("D") < diamonds; })) << told;
    const ItemPrice& price = game.get<UserItemMgr>().priceOf("FS2");
    // He pays for the number that the window suggests, D_buy_num, and holds exactly that many
    // afterwards, so he had none before.
    EXPECT_EQ(diamonds - game.user.getItem("D"), price.diamonds(price.D_buy_num));
    EXPECT_EQ(game.get<UserItemMgr>().getItemById("FS2"), price.D_buy_num);
}

TEST_F(WayInTest, everyTroubleOfTheServerIsToldOnceAndThePlayerGoesOn)
{
    TestServer server;
    const std::pair<const char*, const char*> troubles[] = {
        {"500", "err_code_2; "}, {"half", "err_code_12; "}, {"no json", "err_code_2; "}};
    for (const auto& [trouble, message] : troubles) {
        start(address(server));
        // The trouble is ordered by another player after the client has started and before it
        // signs in, so that it meets the client's requests. Three failures are ordered, yet he
        // hears of them once.
        TestPlayer(server).call("TestAction.fail", {{"how", trouble}, {"times", "3"}});
        signIn();
        ASSERT_TRUE(playUntil([this] { return !told.empty(); })) << trouble;
        EXPECT_EQ(std::exchange(told, {}), message) << trouble;
        EXPECT_EQ(scene(), "LoginScene");
        signIn();
        ASSERT_TRUE(arrives()) << trouble;
    }
}

TEST_F(WayInTest, aServerThatStopsAndComesBackNeedsNoNewProgram)
{
    // The server must come back at the same address, so it can't take just any free port. The
    // remainder is doubled, so each process has an even port and the next one for itself: the
    // process 12345 gets 10000 + 2345 * 2 = 14690 and 14691.
    const int port = 10000 + getpid() % 10000 * 2; // and the next one; no other test has them
    const auto open = [&] {
        // The data lies in the test's folder, so a server opened later still knows the accounts.
        return std::make_unique<server::Server>(
            server::Server::Options{.data = folder / "server", .content = inSource("content"), .port = port});
    };
    auto server = open();
    // The port is in use, so a second server must fail to start and not share it.
    EXPECT_THROW(server::Server({.content = inSource("content"), .port = port}), std::exception);
    start(address(*server));
    signIn();
    ASSERT_TRUE(arrives());

    // A player who asks for nothing while the server is away isn't disturbed.
    const auto connected = [this] {
        return player->game().broadcast.getState() == SocketBase::State::alreadyConnected;
    };
    ASSERT_TRUE(playUntil(connected));
    // The old server has to be gone before the next is opened, or the port would still be taken.
    server.reset();
    ASSERT_TRUE(playUntil([&] { return !connected(); }));
    server = open();
    // Ten seconds in one frame make the next attempt to connect due at once.
    player->frame(10); // until it tries again
    ASSERT_TRUE(playUntil(connected));
    auto& data = player->game().get<ClientDataMgr>();
    data.setData("1", true, "state");
    ASSERT_TRUE(playUntil([&] { return data.getData("1", "state") == true; }));
    EXPECT_EQ(told, "");

    // A player who does ask for something is told once, and comes in again when the server is back.
    server.reset();
    // Any request would do here; it only has to meet a server that is away.
    player->game().get<LoginMgr>().getServerInfo();
    ASSERT_TRUE(playUntil([this] { return !told.empty(); }));
    EXPECT_EQ(std::exchange(told, {}), "box err_code_12; ");
    press();
    ASSERT_TRUE(playUntil([this] { return scene() == "LoginScene"; }));
    signIn();
    ASSERT_TRUE(playUntil([this] { return !told.empty(); }));
    // On the login scene the same trouble is a passing message and not a box, as there is no game
    // to leave.
    EXPECT_EQ(std::exchange(told, {}), "err_code_12; ");
    server = open();
    signIn();
    EXPECT_TRUE(arrives()) << told;
}

TEST_F(WayInTest, aPlayerWhoSignsInElsewhereIsToldHere)
{
    TestServer server;
    start(address(server));
    signIn();
    ASSERT_TRUE(arrives());
    // A token that the server doesn't know has the same effect as one replaced by a later sign-in.
    player->game().network.setToken("of an earlier sign-in");
    player->game().get<LoginMgr>().getServerInfo();
    ASSERT_TRUE(playUntil([this] { return scene() == "LoginScene"; }));
    EXPECT_EQ(std::exchange(told, {}), "box err_code_3; ");
    // An update starts the game anew by itself.
    player->game().restart();
    player->frame(0.1);
    // The words were taken out above, so this is the box shown a second time, after the restart.
    // Once its button is pressed, another restart doesn't bring it back.
    EXPECT_EQ(std::exchange(told, {}), "box err_code_3; ") << "he hasn't read it yet";
    press();
    player->game().restart();
    player->frame(0.1);
    EXPECT_EQ(told, "");
}

TEST_F(WayInTest, whoWasAwayForLongStartsAnew)
{
    TestServer server;
    const double longEnough = Timers::restartTime;
    // The limit itself counts as long enough: ten seconds less leaves him in the city. The last
    // case has the same time but no signal from the window.
    const std::pair<double, bool> cases[] = {{longEnough - 10, false}, {longEnough, false}, {longEnough, true}};
    for (const auto& [away, asleep] : cases) {
        start(address(server));
        signIn();
        ASSERT_TRUE(arrives());
        // Only when the player is back does a phone tell that he left and has come back. A machine that slept tells of
        // neither.
        if (!asleep) {
            device->window->inFront.raise(false);
            device->window->inFront.raise(true);
        }
        // The whole absence passes in a single frame, and the empty one after it gives the game a
        // turn to act on it.
        player->frame(away);
        player->frame(0);
        EXPECT_EQ(scene(), away < longEnough ? "CityScene" : "LoginScene") << asleep;
    }
}

TEST_F(WayInTest, rubbishOnTheSocketIsToldOnceAndTheLineComesBack)
{
    TestServer server;
    start(address(server));
    signIn();
    ASSERT_TRUE(arrives());
    SocketBase& socket = player->game().broadcast;
    const auto connected = [&] { return socket.getState() == SocketBase::State::alreadyConnected; };
    ASSERT_TRUE(playUntil(connected));
    // The socket is spoiled once only, so the line that is opened afterwards stays.
    TestPlayer(server).call("TestAction.fail", {{"how", "socket"}, {"times", "1"}});
    ASSERT_TRUE(playUntil([&] { return !connected(); })) << "a line that speaks nonsense is given up";
    player->frame(10);
    EXPECT_TRUE(playUntil(connected)) << "and comes back";
    EXPECT_EQ(scene(), "CityScene");
    // The message stands here once and without a box: he wasn't sent back to the login.
    EXPECT_EQ(told, "err_news; ");
}

}
