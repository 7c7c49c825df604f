#include "game/device.h"

#include "net/curl_http.h"

namespace vq
{

namespace
{

Device* currentDevice = nullptr;

const Packs& opened(Packs& packs, const std::vector<std::filesystem::path>& places)
{
    for (const auto& place : places)
        packs.open(place);
    return packs;
}

}

Device::Device(const Options& options, const Features& its, std::unique_ptr<Http> network)
    : features(its), log({options.folder / "debug", options.debug, options.quiet}), clock(Clock::wallTime()),
      tables(packs), config(loadBuildConfig(opened(packs, options.packs), options.folder)),
      local(options.folder / "local.db"), secrets(options.folder / "secrets"), settings(local, options.language),
      language(packs, settings.langVersion), http(network ? std::move(network) : std::make_unique<CurlHttp>()),
      music(packs, workers, config, settings)
{
    currentDevice = this;
    if (!options.server.empty())
        config.HTTP_SERVER_URL = options.server;
    if (!options.window)
        return;
    window = std::make_unique<Window>(*options.window);
    pictures = std::make_unique<Pictures>(packs, workers);
    fonts = std::make_unique<Fonts>();
}

Device::~Device()
{
    currentDevice = nullptr;
}

Device& Device::current()
{
    require(currentDevice != nullptr, "there is no device");
    return *currentDevice;
}

void Device::update(double seconds)
{
    clock.advance(seconds);
    http->update();
    workers.deliver();
}

}
