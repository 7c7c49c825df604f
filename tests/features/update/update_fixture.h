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

// A line that a test can spoil. It notes which files have come whole.
class TestLine final : public Http
{
public:
    struct Script {
        int good = 1 << 20; // downloads until those come that end like this:
        HttpReply spoiled{.end = HttpReply::End::failed};
        bool crawls = false; // these have no end, and bring a byte a frame
        std::vector<std::string> asked, whole;
    };
    explicit TestLine(Script& script) : script_(script) {}

    void send(Owner& owner, HttpRequest request, Handler handler) override
    {
        line_.send(owner, std::move(request), std::move(handler));
    }
    void download(Owner& owner, HttpDownload what, Handler handler, Progress progress) override
    {
        script_.asked.push_back(what.url);
        if (script_.good-- <= 0) {
            spoiled_.push_back({&owner, std::move(handler), std::move(progress)});
            return;
        }
        ++arriving_;
        const auto ended = [this, url = what.url, handler = std::move(handler)](const HttpReply& reply) {
            --arriving_;
            if (reply.ok())
                script_.whole.push_back(url);
            handler(reply);
        };
        line_.download(owner, std::move(what), ended, std::move(progress));
    }
    // What was asked for before the first spoiled one still arrives.
    void update() override
    {
        line_.update();
        if (arriving_ > 0)
            return;
        for (Spoiled& each : std::exchange(spoiled_, {}))
            if (!each.owner)
                continue;
            else if (!script_.crawls)
                each.handler(script_.spoiled);
            else if (each.progress(++each.bytes, 1 << 20); each.owner)
                spoiled_.push_back(std::move(each));
    }

private:
    struct Spoiled {
        Weak<Owner> owner;
        Handler handler;
        Progress progress;
        std::uint64_t bytes = 0;
    };

    CurlHttp line_;
    Script& script_;
    int arriving_ = 0;
    std::vector<Spoiled> spoiled_;
};

// A little game of a few files, the server that hands out its releases, and a device that plays it.
class UpdateTest : public testing::Test
{
protected:
    UpdateTest()
    {
        write("old");
        Value atlases;
        for (const std::string part : {"hub", "battle", "rest"}) {
            atlases[part]["file"] = fmt::format("atlas/{}.zst", part);
            edit(atlases[part]["file"], "old " + part);
        }
        edit("pictures.json", Value{{"atlases", atlases}}.dump());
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

    std::unique_ptr<Device> start()
    {
        game.reset();
        device.reset();
        return std::make_unique<Device>(Device::Options{.folder = work / "device",
                                                        .packs = {work / "small"},
                                                        .server = fmt::format("http://127.0.0.1:{}/", server.port()),
                                                        .quiet = true},
                                        features, std::make_unique<TestLine>(line));
    }

    // Lets the game run until it has come about.
    bool waitFor(FunctionRef<bool()> holds, double seconds = 300)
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

    // How a start of the game ends: "ready", "laid", "crawls", "fault 2" or "program 1.1".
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
        updater.crawls.bind(watching, [&] { end = "crawls"; });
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
    // An atlas as the game's own catalogue finds it.
    std::string atlas(const std::string& name) const
    {
        const Value all = Value::parse(device->packs.read("pictures.json").value());
        return device->packs.read(all.at("atlases").at(name).at("file").get<std::string>()).value_or("none");
    }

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
    TestLine::Script line;
    double pace = 0.01;                          // of the game's clock, a frame
    std::vector<std::filesystem::path> packages; // of the next releases
    std::unique_ptr<Device> device;
    std::unique_ptr<Game> game;
};

}
