#include "app/features.h"
#include "app/player.h"
#include "bench/draw_frame.h"
#include "core/signature.h"
#include "places.h"
#include "publisher.h"
#include "server/engine/server.h"
#include "temp_folder.h"
#include "tour/visit.h"

#include <benchmark/benchmark.h>

namespace vq
{

namespace
{

// The resource server's last release is on the device, so a start finds nothing new.
class UpToDate
{
public:
    UpToDate()
    {
        work_.write("release/texts/en/news.json", R"({"news": "new"})");
        publish({.pack = work_ / "release", .server = work_ / "out", .secret = keys_.secret, .parts = Value::array()});
        Value config = Value::parse(readFile(shippedPack() / "config.json"));
        config.update({{"UPDATE_FROMSERVER", true}, {"UPDATE_KEY", keys_.open}});
        work_.write("build/config.json", config.dump());
        start();
    }

    // From the first line of the program to the first picture of the sign-in.
    void start()
    {
        const Features features = allFeatures();
        Device device({.folder = work_ / "device",
                       .packs = {shippedPack(), work_ / "build"},
                       .server = fmt::format("http://127.0.0.1:{}/", server_.port()),
                       .window = Window::Options{.hidden = true},
                       .quiet = true},
                      features);
        Player player(device);
        const auto signsIn = [&] {
            const BaseScene* scene = player.game().scenes.getScene();
            return scene && scene->getSceneId() == "LoginScene";
        };
        constexpr double frame = 1 / 60.0;
        for (int after = 0; after < 2; after += signsIn()) {
            player.step(frame);
            drawFrame(*device.window, player.game().stage);
        }
    }

private:
    TempFolder work_;
    const SigningKeys keys_ = newSigningKeys();
    server::Server server_{{.content = shippedPack(), .updates = work_ / "out"}};
};

}

// Others use the machine too, so the best of ten counts.
static void bestOfTen(benchmark::internal::Benchmark* bench)
{
    bench->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime()->Iterations(1)->Repetitions(10);
    bench->ReportAggregatesOnly()->ComputeStatistics(
        "best", [](const std::vector<double>& times) { return *std::ranges::min_element(times); });
}

static void StartToSignIn(benchmark::State& state)
{
    UpToDate player;
    for (auto _ : state)
        player.start();
}
BENCHMARK(StartToSignIn)->Apply(bestOfTen);

// A lord of level 60 comes back, from the sign-in to his city. The server works in the same process.
static void SignInToCity(benchmark::State& state)
{
    Visit visit("lord60");
    for (auto _ : state)
        visit.comeBack();
}
BENCHMARK(SignInToCity)->Apply(bestOfTen);

}
