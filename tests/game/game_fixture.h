#pragma once

#include "game/game.h"
#include "net/fake_http.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

namespace vq
{

// The city's scene with nothing in it.
class BareCity final : public BaseScene
{
public:
    BareCity(Game& its, const ViewArgs&) : BaseScene(its, "CityScene") {}
};

// A game without a screen: the test answers for the server and for the player.
class GameTest : public testing::Test
{
protected:
    // What the player was told and asked, in order.
    struct Told final : Prompts {
        explicit Told(GameTest& its) : test(its) {}
        void showMsg(const std::string& text) override { test.told += "msg " + text + "; "; }
        void tell(const std::string& text, std::function<void()> closed) override
        {
            test.told += "box " + text + "; ";
            test.press = std::move(closed);
        }
        void ask(const std::string& text, std::function<void()> yes, std::function<void()> no) override
        {
            test.told += "ask " + text + "; ";
            test.press = std::move(yes);
            test.refuse = std::move(no);
        }
        void showLoading(bool shown) override { test.told += shown ? "mask; " : "no mask; "; }
        GameTest& test;
    };

    GameTest()
    {
        features.prompts = [this](Game&) { return std::make_unique<Told>(*this); };
    }

    // Called once the features are there.
    void start()
    {
        auto network = std::make_unique<FakeHttp>();
        http = network.get();
        options.folder = folder.path();
        options.quiet = true;
        device = std::make_unique<Device>(options, features, std::move(network));
        game = std::make_unique<Game>(*device);
    }
    void pass(double seconds, double frame = 0.05)
    {
        for (double t = 0; t < seconds - frame / 2; t += frame) {
            device->update(frame);
            game->update(frame);
        }
    }
    std::string took() { return std::exchange(told, {}); }
    // An answer of the server with this `info`.
    static std::string success(const Value& info = Value::object(), double time = 1000)
    {
        return Value{{"msg", "success"}, {"info", info}, {"time", time}}.dump();
    }

    TempFolder folder;
    Features features;
    Device::Options options; // for a test that needs more than the defaults
    std::string told;
    std::function<void()> press, refuse;
    FakeHttp* http = nullptr;
    std::unique_ptr<Device> device;
    std::unique_ptr<Game> game;
};

}
