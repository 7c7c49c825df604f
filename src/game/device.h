#pragma once

#include "core/clock.h"
#include "core/local_data.h"
#include "core/log.h"
#include "core/packs.h"
#include "core/tables.h"
#include "core/workers.h"
#include "game/features.h"
#include "net/curl_http.h"
#include "scene/pictures.h"
//MUSIC #include "scene/sound.h"
#include "scene/window.h"

#include <filesystem>
#include <memory>
#include <optional>

namespace vq
{

// What belongs to the machine and lives as long as the program, while games come and go: the window and its pictures,
// sound, files, the store of choices, the clock.
class Device
{
public:
    struct Options {
        std::filesystem::path folder;             // where the program may write
        std::vector<std::filesystem::path> packs; // what ships, the lowest first
        std::string server = "http://127.0.0.1:8790/";
        std::optional<Window::Options> window; // none: a game without a screen, for tests
        bool quiet = false;
        int debug = 0;
    };

    Device(const Options& options, const Features& features);
    Device(const Device&) = delete;
    ~Device();

    const Features& features;
    const std::string server;
    Log log;
    Clock clock;
    Packs packs;
    Tables tables;
    Workers workers;
    LocalData local;
    CurlHttp http;
    //MUSIC MusicManager music;
    std::unique_ptr<Window> window;
    std::unique_ptr<Pictures> pictures;

    // The version that the server is told.
    const std::string version = "1.08";
    // The language that texts are shown in.
    std::string language() const { return "en"; }
    void quit() { quitting = true; }
    bool quitting = false;

    // Counts requests over all games, so that no two carry the same number.
    std::uint64_t requests = 0;
};

}
