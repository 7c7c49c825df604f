/*
 * Builds and joins the services that the game runs on: packs, tables, settings, network, sound
 * and, with a window, pictures and fonts. Shipped packs come first because the configuration is
 * read from them; it then decides which downloads and channel parts are laid over them. reload()
 * repeats that path and replaces the packs only if their places differ. update() drives clock,
 * timers, network and workers.
 */
#include "game/device.h"

#include "core/digest.h"
#include "game/purchases.h"
#include "net/curl_http.h"
#include "scene/text/plain_text.h"

#include <random>

namespace vq
{

namespace
{

Device* currentDevice = nullptr;

// The names in a language that is written without blanks.
struct NamesRow {
    static constexpr auto table = "unparted_names";
    std::vector<std::string> names;
    static void fields(auto& f) { f("names", &NamesRow::names, needed); }
};

// A table that can't be read costs only the names; the fonts are made all the same.
std::unique_ptr<Fonts> fontsFor(const std::string& language, Tables& tables)
{
    std::vector<std::string> names;
    guard("names", [&] {
        if (const NamesRow* row = tables.get<NamesRow>().find(language))
            names = row->names;
    });
    keepWhole(std::move(names));
    return std::make_unique<Fonts>(language);
}

// Tells this installation from others; it has nothing to do with the machine.
std::string deviceId(LocalData& local)
{
    constexpr const char* key = "DEVICE_ID";
    // Anything but a string counts as missing. The fresh id is written down at once, so that the
    // next run finds it.
    if (const Value known = local.getData(key); known.is_string())
        return known;
    const std::string fresh = randomHex(16);
    local.writeData(key, fresh);
    return fresh;
}

constexpr const char *testersMark = "debug_res_url", *testersManifest = "version_fortest.manifest",
                     *testersVersion = "version_fortest";

// Returns the packs so that they can be opened in the middle of an initializer.
const Packs& opened(Packs& packs, const std::vector<std::filesystem::path>& places)
{
    for (const auto& place : places)
        packs.open(place);
    return packs;
}

}

// Members are built in the order in which the class declares them, and that order matters. config
// opens the shipped packs before it reads them, platform needs config and local, and language lays
// the downloads over the packs by calling openDownloaded, which needs config as well.
Device::Device(const Options& options, const Features& its, std::unique_ptr<Http> network)
    : features(its), folder(options.folder), log({options.folder / "debug", options.quiet}), clock(Clock::wallTime()),
      timers(clock), usage(packs), tables(packs), config(loadBuildConfig(opened(packs, options.packs), options.folder)),
      local(options.folder / "local.db"), secrets(options.folder / "secrets"),
      platform(std::make_unique<DesktopPlatform>(config.GAME_CHANNEL, deviceId(local), local, timers)),
      purchases(std::make_unique<Purchases>(*this)), settings(local, platform->getCurrentLanguage()),
      language(openDownloaded(packs, options.packs), settings.langVersion),
      http(network ? std::move(network) : std::make_unique<CurlHttp>()), music(packs, workers, config, settings),
      serverPictures(*http, workers, config.ICON_RES_PATH), options_(options)
{
    currentDevice = this;
    // From 0 it would repeat the numbers of an earlier run, and the server would take new requests for old ones.
    requests = std::random_device()();
    log.configure(config.DEBUG, config.ENABLE_LOG);
    configure();
    music.countInto(usage);
    // Without a window, pictures and fonts stay null, which is why openPart() and reload() check
    // them.
    if (!options.window)
        return;
    window = std::make_unique<Window>(*options.window);
    window->covered = [this] { return platform->coveredEdges(); };
    pictures = std::make_unique<Pictures>(packs, workers);
    pictures->countInto(usage);
    pictures->keep({"ui"});
    fonts = fontsFor(language.getNowLang(), tables);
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

// What was downloaded lies over what shipped, and what a store has of its own over both.
const Packs& Device::openDownloaded(Packs& stack, const std::vector<std::filesystem::path>& shipped)
{
    const auto laid = installed.start(config, stack);
    opened(stack, laid);
    // A round of its own after the places themselves: opened along with its place, a channel part
    // would be covered by the places that follow.
    for (const auto* places : {&shipped, &laid})
        for (const auto& place : *places)
            stack.openChannel(place, config.GAME_CHANNEL);
    return stack;
}

void Device::configure()
{
    // Testers are led to the resource server that the package names for them.
    if (!local.getData(testersMark).empty())
        if (const auto manifest =
                packs.load(testersManifest, [](const std::string& text) { return Value::parse(text); })) {
            config.RES_SERVER_URL = manifest->value("ResUrl", config.RES_SERVER_URL);
            config.UPDATE_FILE = testersVersion;
        }
    // Comes last, so that a server from the options wins over the testers' address. "res/" is
    // appended as it is, so the option has to end with a slash.
    if (options_.server.empty())
        return;
    config.HTTP_SERVER_URL = options_.server;
    config.RES_SERVER_URL = options_.server + "res/";
}

void Device::openPart(const std::filesystem::path& pack)
{
    packs.open(pack);
    music.reload();
    if (pictures)
        pictures->lookAgain();
}

void Device::reload()
{
    // The new stack is built aside, and the old one stays in use until the places have been
    // compared. config is replaced before that, since openDownloaded() reads it.
    Packs found;
    config = loadBuildConfig(opened(found, options_.packs), folder);
    configure();
    if (openDownloaded(found, options_.packs).places() != packs.places()) {
        workers.finish(); // nobody may still be reading a table
        packs.replaceBy(found);
        // Rows read from the old packs must go once the packs are replaced.
        tables.clear();
        music.reload();
        if (pictures)
            pictures->reload();
    }
    usage.logFileInfo(true);
    settings.loadValue();
    // Taken before the language is loaded again; fonts are made anew only if it has changed.
    const std::string before = language.getNowLang();
    language.loadLangConfig(packs, settings.langVersion);
    if (fonts && language.getNowLang() != before) {
        // Lets go of the old fonts before the new ones are made, so that the two sets don't exist
        // side by side.
        fonts.reset();
        fonts = fontsFor(language.getNowLang(), tables);
    }
}

void Device::update(double seconds)
{
    // The clock goes first, as the timers run on it and would otherwise be a frame behind.
    clock.advance(seconds);
    timers.update();
    http->update();
    workers.deliver();
}

}
