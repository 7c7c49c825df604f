/*
 * Walks through the screens of the update and of the large pack and takes a picture at each stage.
 * The functions drive a Visit by taps and waits, and the table at the end gives each one a name
 * and a starting point. release() publishes a small signed release into the visit's own server
 * folder and returns the settings that go with it. Stages that are hard to catch in time are set
 * directly on Updater or LargePack.
 */
#include "core/files.h"
#include "core/signature.h"
#include "publisher.h"
#include "tour/walk.h"
#include "update/model/pack_mgr.h"
#include "update/model/updater.h"

namespace vq
{

namespace
{

// A release of a few files, and what a build needs to take it.
Value release(Visit& visit, const Value& config = Value::object())
{
    // New keys for each release, so the UPDATE_KEY that is returned has to reach the
    // configuration; with another key the version file fails its signature.
    const SigningKeys keys = newSigningKeys();
    const TempFolder pack;
    // 40 files of 200,000 bytes make 8,000,000, enough to pause after one million and take a
    // picture after four. The letters repeat after 26, so far_0 and far_26 have the same content.
    for (int i = 0; i < 40; ++i)
        pack.write(fmt::format("atlas/far_{}.zst", i), std::string(200'000, static_cast<char>('a' + i % 26)));
    pack.write("texts/en/news.json", R"({"news": "new"})");
    publish({.pack = pack.path(),
             .server = visit.releases(),
             .secret = keys.secret,
             .label = "12",
             .parts = {{{"name", mainPart}, {"files", {"atlas/*"}}}},
             .config = config});
    return {{"UPDATE_FROMSERVER", true}, {"UPDATE_KEY", keys.open}};
}

void waitForBox(Visit& visit)
{
    visit.waitFor("a question", [&] { return visit.find("btn_msgbox_confirm") != nullptr; });
    visit.wait();
}

// Nobody answers, then there is a newer program, and at last something comes.
void atTheStart(Visit& visit)
{
    visit.configure({{"UPDATE_FROMSERVER", true}});
    waitForBox(visit);
    visit.picture("nobody");
    visit.configure(release(visit, {{"PKG_VERSION", 2}}));
    waitForBox(visit);
    visit.picture("program");

    Updater& updater = visit.get<Updater>();
    visit.tapText("update_play", 0);
    visit.waitFor("the sign-in", [&] { return visit.game().scenes.getScene()->getSceneId() == "LoginScene"; });
    // The update has run through by now, so its scene is put up again and filled by hand. That way
    // the picture shows fixed numbers, not whatever a real download had reached.
    visit.game().scenes.replaceScene(visit.device().features.scenes.at("UpdateScene").make(visit.game(), {}));
    updater.stage = Updater::Stage::files;
    updater.file = "res/tables/item.json";
    updater.whole = 0.62f;
    updater.single = 0.3f;
    visit.picture("files"); // before anybody answers
    // Brings up the question that waitForBox waits for next.
    updater.crawls.raise();
    waitForBox(visit);
    visit.picture("slow");
}

void largePack(Visit& visit)
{
    const Value build = release(visit);
    BuildConfig& config = visit.device().config;
    config.IS_SMALL_PKG = true;
    config.UPDATE_KEY = build.at("UPDATE_KEY");
    // The release has to be published and its key set before this: the version file is read from
    // the server folder and checked with that key. Confirming it makes it the release in force
    // without an update at the start.
    visit.device().installed.confirm(readVersionFile(readFile(visit.releases() / shippedVersion), config.UPDATE_KEY));
    visit.get<LargePack>().begin();
    visit.tap("download_reward");
    visit.picture("offer");
    visit.tap("download", 0);
    // The bound is exceeded, not met exactly, since progress moves on between two looks.
    const auto waitForBytes = [&](std::uint64_t bytes) {
        visit.waitFor("some files", [&] { return visit.get<LargePack>().progress->here > bytes; });
    };
    waitForBytes(1'000'000);
    visit.tap("pause");
    visit.picture("paused");
    visit.tap("download", 0);
    waitForBytes(4'000'000);
    visit.picture("loading");
    visit.waitFor("all of it", [&] { return visit.get<LargePack>().isHere(mainPart); });
    visit.wait();
    visit.picture("here");
    visit.tap("download");
    visit.picture("thanks");
    visit.back();
    visit.back();
    visit.wait();
    // Holds once both are done: all files are here and the thanks were taken by the tap before the
    // last picture.
    require(!visit.find("download_reward"), "the large pack is offered to somebody who has it and its thanks");
}

// An update has changed it before he had all of it. He has had its thanks on another device.
void outdatedPack(Visit& visit)
{
    // The thanks are taken first, so the window opened below shows the pack to somebody who has
    // had them.
    visit.get<PackMgr>().getReward({});
    visit.wait();
    visit.back();
    visit.device().config.IS_SMALL_PKG = true;
    visit.open(PackMgr::window);
    // Set by hand, which spares publishing a second release. The tap then has to lead back to the
    // sign-in.
    visit.get<LargePack>().state = LargePack::State::outdated;
    visit.picture("");
    visit.tap("download");
    visit.waitFor("the sign-in", [&] { return visit.find("guest") != nullptr; });
}

// Publishes nothing, as it just shows the window to a guest.
void lockedPack(Visit& visit)
{
    visit.device().config.IS_SMALL_PKG = true;
    visit.open(PackMgr::window);
    visit.picture("");
}

// The second entry says where or as whom a walk begins: at the sign-in, as a guest or with a named
// player.
const Walk walks[] = {
    {"update-start", Walk::atSignIn, atTheStart},
    {"large-pack", "lord60", largePack},
    {"large-pack-outdated", "lord60", outdatedPack},
    {"large-pack-locked", Walk::guest, lockedPack},
};

}

}
