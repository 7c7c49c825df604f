/*
 * Walks through the stops that the features have registered and writes a picture of each. For
 * every stop it brings the player to the right account, clears away what the stop before left on
 * the screen, lets the stop show itself, waits until things are calm and captures the window. Two
 * clocks run side by side: the game moves on in fixed frames, while waiting for the server is
 * measured in real time. At the end, what was missing or went wrong is counted and decides the
 * result.
 */
#include "app/tour.h"

#include "login/model/login_mgr.h"

#include <algorithm>
#include <thread>

namespace vq
{

namespace
{

// Game seconds that each frame moves on, however fast the frames really pass.
constexpr double frame = 1 / 30.0;
// Real time, after which a wait is given up, so that a server that stays silent can't hold the
// tour for ever.
constexpr auto patience = std::chrono::seconds(20);

// The server answers in its own time, the tour's frames pass in no time: it waits for him.
bool isBusy(Game& game)
{
    const BaseScene* scene = game.scenes.getScene();
    return game.network.waiting() > 0 || game.loading.held() || (scene && scene->getSceneId() == "TransitionScene");
}

// Plays frames until the game has been calm for so many game seconds. Busy frames are played but
// don't count. Once patience has run out they count too, so the loop ends. A calm game asked for
// 0.05 plays two frames: 0.033 is still too little, 0.067 is enough.
void settle(Player& player, double seconds)
{
    const auto giveUp = std::chrono::steady_clock::now() + patience;
    for (double passed = 0; passed < seconds;) {
        player.frame(frame);
        if (isBusy(player.game()) && std::chrono::steady_clock::now() < giveUp)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        else
            passed += frame;
    }
}

// While there is no scene yet, the player counts as not signed in.
bool isIn(Game& game)
{
    const BaseScene* scene = game.scenes.getScene();
    return scene && scene->getSceneId() != "LoginScene";
}

// Signs in as an account that the server prepares under this name, or as the guest of this device.
void enter(Player& player, const std::string& account)
{
    Game& game = player.game();
    if (account.empty())
        return game.get<LoginMgr>().login(Platform::LoginType::LOGIN_WITH_NONE);
    game.device.http->send(
        game, {.url = game.network.serverUrl() + "proxy.php?method=TestAction.prepare", .form = {{"name", account}}},
        [&game](const HttpReply& reply) {
            const Value made = Value::parse(reply.body).at("info");
            game.user.login({.uid = made.at("uid"), .pw = made.at("pw"), .reg = 0});
        });
}

// Brings the player to where a stop needs him. Tells whether he wasn't there already.
bool goTo(Player& player, const Features::Stop& stop, std::string& account)
{
    // A stop without an account is content with whoever is signed in.
    const bool other = !stop.account.empty() && stop.account != account;
    if (stop.atSignIn || (isIn(player.game()) && !other))
        return false;
    if (isIn(player.game())) {
        player.game().restart();
        // The frame in which the game is over replaces it with a new one. References to the old
        // game are dead after that, so player.game() is asked again each time.
        player.frame(frame);
    }
    account = stop.account;
    enter(player, account);
    const auto giveUp = std::chrono::steady_clock::now() + patience;
    while (!isIn(player.game()) && std::chrono::steady_clock::now() < giveUp) {
        player.frame(frame);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    settle(player, 0.5);
    return true;
}

// What stands on the screen, however it came there: views, boxes, toasts, cards.
std::vector<Weak<Node>> shown(Game& game)
{
    // Held weakly, since a node may go by itself before tidy compares it.
    std::vector<Weak<Node>> nodes;
    auto add = [&](const Node& parent) {
        for (const auto& child : parent.children())
            nodes.emplace_back(child.get());
    };
    add(game.stage.root());
    if (BaseScene* scene = game.scenes.getScene()) {
        add(*scene);
        add(scene->getUILayer());
    }
    return nodes;
}

// Takes away what wasn't there before.
void tidy(Game& game, const std::vector<Weak<Node>>& before)
{
    for (const Weak<Node>& node : shown(game)) {
        // Closing one view may have taken other nodes of the list with it.
        if (!node || std::any_of(before.begin(), before.end(), [&](const auto& old) { return old == node.get(); }))
            continue;
        auto* view = dynamic_cast<BaseView*>(node.get());
        // A view that the scene has on its books is closed through them; anything else is simply
        // taken off the stage.
        if (view && game.scenes.getScene()->views.get(view->path()) == view)
            game.scenes.getScene()->views.close(*view);
        else
            node->removeNow();
    }
}

}

int takeTour(Device& device, const std::filesystem::path& folder, const std::string& only)
{
    std::filesystem::create_directories(folder);
    Player player(device);
    settle(player, 0.1);
    std::string account;
    std::vector<Weak<Node>> before;
    std::string last;
    int screens = 0;
    for (const Features::Stop& stop : device.features.tour) {
        if (!only.empty() && stop.name.find(only) == std::string::npos)
            continue;
        if (goTo(player, stop, account))
            last.clear();
        // "lists-scrolled" goes on where "lists" was; any other stop finds the screen as it was before.
        if (last.empty() || !stop.name.starts_with(last + "-")) {
            // After a move to another account last is empty, and there is nothing to tidy: what
            // was noted in before belonged to the old game.
            if (!last.empty())
                tidy(player.game(), before);
            settle(player, 0.1);
            before = shown(player.game());
            // Stays at "lists" through all stops that go on from it, so "lists-a" and "lists-b"
            // can follow one another.
            last = stop.name;
        }
        // A stop that fails doesn't end the tour: its picture is taken all the same.
        guard("stop of the tour", [&] { stop.show(player.game()); });
        settle(player, stop.settle);
        device.window->capture(folder / fmt::format("{:03}-{}.png", ++screens, stop.name));
    }
    const std::size_t pictures = device.pictures->missing().size();
    const std::size_t texts = device.language.missing().size();
    const std::size_t sounds = device.music.missing().size();
    const int errors = device.log.faults();
    fmt::print("{} screens, {} missing pictures, {} missing texts, {} missing sounds, {} errors\n", screens, pictures,
               texts, sounds, errors);
    return pictures + texts + sounds == 0 && errors == 0 ? 0 : 1;
}

}
