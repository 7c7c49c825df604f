/*
 * Walks through the sign-in and its neighbours as a player would, taking pictures on the way. The
 * table at the end gives each walk its name, its starting point and its function. To reach rare
 * states, the walks change the device underneath the game: its secrets, its configuration or its
 * channel. Where the sign-in has to notice such a change, a restart or a new view follows.
 */
#include "core/files.h"
#include "login/model/login_mgr.h"
#include "login/rules/servers.h"
#include "tour/walk.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

void firstVisit(Visit& visit)
{
    visit.wait();
    visit.picture("");
    visit.tap("guest");
    visit.picture("guest");
}

// He has a castle here, and takes another way in, or his device has lost the key.
void guestAgain(Visit& visit)
{
    visit.game().restart();
    visit.wait();
    visit.tap("google");
    visit.picture("leaves");
    visit.tapText("word_cancel");
    const std::filesystem::path secrets = visit.device().folder / "secrets";
    // The contents are remembered before the store is emptied. The local data still names the
    // account, so `KeyRing` takes its key for lost instead of new, and the game asks before it
    // begins another.
    Value kept = Value::parse(readFile(secrets));
    replaceFile(secrets, "{}");
    visit.tap("guest");
    visit.picture("lost");

    // He begins another, and then it is found again.
    visit.tapText("word_ok");
    visit.waitFor("the choice of a lord", [&] { return !visit.game().user.hasSelectLord(); });
    visit.game().user.initData({{"lord", Visit::firstLord}});
    visit.waitFor("the city", [&] { return visit.game().scenes.getScene()->getSceneId() == User::cityScene; });
    // Entries of the present file win, so the list of ids is the newer one, which names both
    // castles. The old secret comes back beside the new one. With two keys that open, the game has
    // to ask.
    kept.update(Value::parse(readFile(secrets)));
    replaceFile(secrets, kept.dump());
    visit.game().restart();
    visit.wait();
    visit.tap("guest");
    visit.picture("castles");

    // The system has locked away the key to the one that he played last. A phone doesn't wait for his tap.
    const std::string accounts = kept["GUEST_ACCOUNT"];
    // The id used last stands first: of "ab cd", the part before the blank is "ab". Its secret
    // becomes null, while the other castle's key still opens.
    kept["account." + accounts.substr(0, accounts.find(' '))] = nullptr;
    replaceFile(secrets, kept.dump());
    // On this channel `automatic` may repeat the last kind of sign-in, so no tap follows.
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).channel = "GooglePlay";
    visit.game().restart();
    visit.wait();
    visit.picture("locked");
}

void signedOut(Visit& visit)
{
    // With a token present, `automatic` returns nothing, and the player stays at the buttons.
    visit.game().network.setToken("of an earlier sign-in");
    visit.get<LoginMgr>().getServerInfo();
    visit.wait(2);
    visit.picture("");
}

// The sign-in of another build.
void qqChannel(Visit& visit)
{
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).channel = "QQ";
    visit.device().config.GROUP_PAGE_URL = visit.game().network.serverUrl();
    visit.open("app.login.LoginView");
    visit.picture("");
    visit.tap("qq");
    visit.picture("binding");
}

void lastUser(Visit& visit)
{
    visit.enter("lord60");
    visit.game().restart();
    visit.wait();
    for (int taps = 0; taps < 5; ++taps)
        visit.tap("version", 0.1);
    visit.picture("");
    visit.tap("copy");
}

void developer(Visit& visit)
{
    visit.configure({{"DEBUG", 1}});
    visit.tap("corner");
    visit.part<QETextInput>("code").typed(visit.device().config.DEVELOPER_CODE);
    for (int taps = 0; taps < 5; ++taps)
        visit.tap("version", 0.1);
    visit.picture("");
    visit.tap("register");
    visit.tap("random");
    visit.picture("register");
    visit.tap("debugLog");
    visit.picture("log");
}

// The game as it may be in some years. Our own server has one world.
Worlds manyWorlds()
{
    constexpr int all = 152, inZone = 16;
    Worlds worlds;
    // World 16 gives 15 / 16 + 1 = 1 and world 17 gives 2. World 152 falls into zone 10, which
    // holds only eight.
    for (int id = 1; id <= all; ++id)
        worlds.server[(id - 1) / inZone + 1].push_back({.front_id = id, .back_id = id});
    worlds.user_server = {{1, {.front_id = 103, .back_id = 103, .lv = 57}},
                          {2, {.front_id = 98, .back_id = 98, .lv = 21}},
                          {3, {.front_id = 7, .back_id = 7, .lv = 4}}};
    // 152 / 16 + 1 is 10, as in the loop. The two agree only while `all` isn't a multiple of
    // `inZone`.
    worlds.new_server = {.front_id = all, .back_id = all, .zone = all / inZone + 1};
    return worlds;
}

void worlds(Visit& visit)
{
    visit.configure({{"DEBUG", 1}});
    visit.enter();
    visit.tap("reduceMore");
    visit.picture("developers-icon");
    visit.tap("svch");
    visit.picture("change");
    visit.stop("many", [](Game& game) { game.scenes.getScene()->openView(LoginMgr::changeServerView, manyWorlds()); });
    visit.stop("select", [&](Game&) { visit.open("app.login.SelectServerDebug"); });
}

void update(Visit& visit)
{
    visit.configure({{"PKG_VERSION", 99}});
    visit.comeBack();
    visit.picture("");
    visit.tap("btn_msgbox_confirm");
    visit.picture("reward");
}

const Walk walks[] = {
    {"sign-in", Walk::atSignIn, firstVisit},
    {"sign-in-qq", Walk::atSignIn, qqChannel},
    {"sign-in-id", Walk::atSignIn, lastUser},
    {"sign-in-developer", Walk::atSignIn, developer},
    {"sign-in-guest", Walk::guest, guestAgain},
    {"sign-in-elsewhere", Walk::guest, signedOut},
    {"server", Walk::guest, worlds},
    {"update", Walk::guest, update},
};

}

}
