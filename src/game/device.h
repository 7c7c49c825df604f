#pragma once

#include "core/clock.h"
#include "core/config.h"
#include "core/log.h"
#include "core/secret_store.h"
#include "core/settings.h"
#include "core/tables.h"
#include "core/timers.h"
#include "core/workers.h"
#include "game/features.h"
#include "game/lang_manager.h"
#include "game/platform.h"
#include "game/server_pictures.h"
#include "net/http.h"
#include "scene/gpu/window.h"
#include "scene/pictures.h"
#include "scene/sound.h"
#include "scene/text/font.h"
#include "update/rules/installed.h"

#include <optional>

namespace vq
{

class Purchases;

// What belongs to the machine and lives as long as the program, while games come and go: the window and its pictures,
// sound, files, the player's choices, the clock.
class Device
{
public:
    struct Options {
        std::filesystem::path folder;             // where the program may write
        std::vector<std::filesystem::path> packs; // what ships, the lowest first
        std::string server;                       // instead of the configured one
        std::optional<Window::Options> window;    // none: a game without a screen
        bool quiet = false;
    };

    // Without a network of its own it uses the real one.
    Device(const Options& options, const Features& features, std::unique_ptr<Http> http = nullptr);
    Device(const Device&) = delete;
    ~Device();

    // The program's device, for those at the leaves of the tree who need a colour, a text or a sound.
    static Device& current();

    const Features& features;
    const std::filesystem::path folder; // where the program may write
    Log log;
    Clock clock;
    Timers timers; // for what outlasts a game
    Packs packs;
    ResourceUsage usage;
    Tables tables;
    BuildConfig config;
    Installed installed;
    LocalData local;
    SecretStore secrets;
    std::unique_ptr<Platform> platform;
    std::unique_ptr<Purchases> purchases;
    SystemSettingMgr settings;
    LangManager language;
    std::unique_ptr<Http> http;
    MusicManager music;
    std::unique_ptr<Window> window;
    std::unique_ptr<Pictures> pictures;
    ServerPictures serverPictures;
    std::unique_ptr<Fonts> fonts;
    Workers workers; // the first to end, as they may still be unpacking pictures

    // Lets the clock, the network and the workers go on by one frame.
    void update(double seconds);

    // Between two games: packs, switches, settings, language and fonts are what a new start of the program would find.
    void reload();

    void quit() { quitting_ = true; }
    bool quitting() const { return quitting_; }

    // Counts requests over all games, so that no two carry the same number.
    std::uint64_t requests = 0;

    // Of the castles that a guest has here, the one that he has chosen since the program began.
    std::string castle;

    // A part of the large pack has come.
    void openPart(const std::filesystem::path& pack);

private:
    const Packs& openDownloaded(Packs& stack, const std::vector<std::filesystem::path>& shipped);
    void configure();

    const Options options_;
    bool quitting_ = false;
};

}
