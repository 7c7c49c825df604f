#pragma once

#include "core/signature.h"
#include "game/game.h"
#include "net/curl_http.h"
#include "places.h"
#include "publisher.h"
#include "server/engine/server.h"
#include "temp_folder.h"
#include "update/model/large_pack.h"
#include "update/model/updater.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

namespace vq
{

struct SilentPrompts final : Prompts {
    void showMsg(const std::string&) override {}
    void tell(const std::string&, std::function<void()>) override {}
    void ask(const std::string&, std::function<void()>, std::function<void()>) override {}
    void showLoading(bool) override {}
};

// All that a game needs which only looks for what is new.
inline Features updateFeatures()
{
    Features features;
    features.prompts = [](Game&) { return std::make_unique<SilentPrompts>(); };
    features.manager<Updater>();
    features.manager<LargePack>();
    return features;
}

// What the player would see of a release: each thing is "old" or "new".
inline std::string seenOn(const Device& device)
{
    const auto word = [&device](const std::string& name) {
        return device.packs.read(name).value_or("none").substr(0, 3);
    };
    return word("tables/greeting.json") + " " + device.language.get("greeting") + " " + word("layouts/0.json") + " " +
           word("layouts/7.json");
}

// A little game of a few files, the server that hands out its releases, and a device that plays it.
class UpdateTest : public testing::Test
{
protected:
    UpdateTest()
    {
        write("old");
        for (const char* part : {"hub", "battle", "rest"})
            edit(fmt::format("atlas/{}.zst", part), std::string("old ") + part);
        release("one");
        device = start();
    }

    void edit(const std::string& name, std::string_view text) { work.write("pack/" + name, text); }

    // What players who come now get, and what the others are told.
    void release(const std::string& label, const Value& config = Value::object(), const Value& offer = Value::object())
    {
        publish({.pack = work / "pack",
                 .server = work / "out",
                 .small = label == "one" ? work / "small" : "",
                 .secret = keys.secret,
                 .label = label,
                 .parts = {{{"name", "camelot"}, {"files", {"atlas/hub*"}}},
                           {{"name", "predownload_2"}, {"files", {"atlas/battle*"}}, {"needWifi", true}},
                           {{"name", "big"}, {"files", {"atlas/rest*"}}}},
                 .config = config,
                 .packages = packages,
                 .offer = offer});
    }

    std::unique_ptr<Device> start(std::unique_ptr<Http> http = nullptr)
    {
        game.reset();
        device.reset();
        return std::make_unique<Device>(Device::Options{.folder = work / "device",
                                                        .packs = {work / "small"},
                                                        .server = fmt::format("http://127.0.0.1:{}/", server.port()),
                                                        .quiet = true},
                                        features, std::move(http));
    }

    // Lets the game run until it has come about.
    bool waitFor(FunctionRef<bool()> holds, double seconds = 20)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
        for (; !holds(); std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
            if (std::chrono::steady_clock::now() > end)
                return false;
            device->update(pace);
            game->update(pace);
        }
        return true;
    }

    // How a start of the game ends: "ready", "laid", "fault 2" or "program 1.1".
    std::string check()
    {
        game = std::make_unique<Game>(*device);
        Updater& updater = game->get<Updater>();
        std::string end;
        Owner watching;
        updater.ready.bind(watching, [&] { end = "ready"; });
        updater.laid.bind(watching, [&] { end = "laid"; });
        updater.failed.bind(watching, [&](UpdateFault fault) { end = fmt::format("fault {}", int(fault)); });
        updater.newProgram.bind(
            watching, [&](const VersionFile& version) { end = fmt::format("program {}", version.engineVersion); });
        updater.costly.bind(watching, [&](std::uint64_t bytes) { end = fmt::format("costly {}", bytes); });
        updater.check();
        EXPECT_TRUE(waitFor([&] { return !end.empty(); }));
        return end;
    }
    // The same with what follows: the game starts anew with what was laid, and comes to the sign-in.
    std::string update()
    {
        const std::string end = check();
        game.reset();
        if (end == "laid")
            device->reload();
        device->installed.started();
        return end;
    }

    std::string seen() const { return seenOn(*device); }

    void write(const std::string& word)
    {
        edit("tables/greeting.json", word);
        edit("texts/en/greeting.json", Value{{"greeting", word}}.dump());
        for (int i = 0; i < 8; ++i)
            edit(fmt::format("layouts/{}.json", i), fmt::format("{} {} {}", word, i, std::string(900, 'a')));
    }
    void renew()
    {
        write("new");
        release("two");
    }
    static constexpr const char *allOld = "old old old old", *allNew = "new new new new";

    TempFolder work;
    SigningKeys keys = newSigningKeys();
    Features features = updateFeatures();
    server::Server server{{.content = inSource("content"), .updates = work / "out"}};
    double pace = 0.01;                          // of the game's clock, a frame
    std::vector<std::filesystem::path> packages; // of the next releases
    std::unique_ptr<Device> device;
    std::unique_ptr<Game> game;
};

}
