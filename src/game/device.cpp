#include "game/device.h"

namespace vq
{

Device::Device(const Options& options, const Features& its)
    : features(its), server(options.server), log({options.folder / "debug", options.debug, options.quiet}),
      clock(Clock::wallTime()), tables(packs), local(options.folder / "local.db") /*MUSIC , music(packs, workers) */
{
    for (const auto& pack : options.packs)
        packs.open(pack);
    if (!options.window)
        return;
    window = std::make_unique<Window>(*options.window);
    pictures = std::make_unique<Pictures>(packs, workers);
}

Device::~Device() = default;

}
