#include "places.h"
#include "tour/unreadable_texts.h"
#include "tour/walk.h"

#include <sys/wait.h>
#include <unistd.h>

// vorquill-tour DIR [NAME]...: takes all walks, or those with one of the names in theirs, and writes their pictures.
// TOUR_SCREEN=1386x640 shows them on a phone of that shape, but for walks with a screen of their own.
// TOUR_COVERED=100,36,0,0 covers so many pixels at the left, the lower, the right and the upper edge, as a notch does.
// TOUR_SERVER=wordy, terse or strict plays on a server that uses other words; see rewording.h.
// TOUR_LANGUAGE=de speaks German, and counts what can't be read on a picture as an error. With several
// (TOUR_LANGUAGE=de,th, or all) it only reads, and paints nothing.

using namespace vq;
namespace fs = std::filesystem;

namespace
{

// Sheets of what there is, with samples that are too long or too small on purpose, and what developers see through.
// Nobody reads in them.
bool showsSamples(const Walk& walk)
{
    return walk.name.starts_with("showcase") || walk.name == "battle-effects" || walk.name == "sign-in-developer";
}

// A walk in one language.
struct Trip {
    const Walk* walk;
    std::string language; // the device's own when empty
    bool paints = true;
};

std::set<std::string> languagesToSpeak()
{
    const char* wish = std::getenv("TOUR_LANGUAGE");
    std::set<std::string> languages;
    if (wish && std::string_view(wish) == "all") {
        for (const auto& folder : fs::directory_iterator(shippedPack() / "texts"))
            languages.insert(folder.path().filename().string());
        return languages;
    }
    std::istringstream words(wish ? wish : "");
    for (std::string language; std::getline(words, language, ',');)
        languages.insert(language);
    return languages.empty() ? std::set<std::string>{""} : languages;
}

std::vector<Trip> tripsOf(const std::vector<const Walk*>& walks)
{
    const std::set<std::string> languages = languagesToSpeak();
    const bool paints = languages.size() == 1;
    std::vector<Trip> trips;
    for (const Walk* walk : walks)
        for (const std::string& language : languages)
            if (paints || !showsSamples(*walk))
                trips.push_back({walk, language, paints});
    return trips;
}

// What one of them found.
struct Findings {
    std::vector<std::string> screens;
    std::vector<std::string> pictures, texts, sounds; // that are missing
    int errors = 0;

    static void fields(auto& f)
    {
        f("screens", &Findings::screens);
        f("pictures", &Findings::pictures);
        f("texts", &Findings::texts);
        f("sounds", &Findings::sounds);
        f("errors", &Findings::errors);
    }
};

Size screenOf(const Walk& walk)
{
    Size asked;
    const char* wish = std::getenv("TOUR_SCREEN");
    if (!wish || walk.screen != Walk::usualScreen)
        return walk.screen;
    require(std::sscanf(wish, "%fx%f", &asked.width, &asked.height) == 2, "TOUR_SCREEN is not like 1386x640");
    return asked;
}

Insets coveredEdges()
{
    Insets told;
    const char* wish = std::getenv("TOUR_COVERED");
    require(!wish || std::sscanf(wish, "%f,%f,%f,%f", &told.left, &told.bottom, &told.right, &told.top) == 4,
            "TOUR_COVERED is not like 100,36,0,0");
    return told;
}

// What the program has complained about, if only in its log. Texts that can't be read are among it.
int complaintsIn(const fs::path& log)
{
    std::istringstream lines(readFile(log));
    int found = 0;
    for (std::string line; std::getline(lines, line);)
        found += line.starts_with("[ERR]");
    return found;
}

// Leaves its pictures in the folder under their numbers.
Findings take(const Trip& trip, const fs::path& folder)
{
    const Walk& walk = *trip.walk;
    Findings found;
    std::set<std::string> unreadable; // each is told once
    const bool reads = !trip.language.empty() && !showsSamples(walk);
    if (!trip.language.empty())
        setenv("LANG", trip.language == "zh_tw" ? "zh_TW" : trip.language.c_str(), true); // the phone's own
    const auto photograph = [&](Visit& visit, const std::string& name) {
        Window& window = *visit.device().window;
        const std::string screen = name.empty() ? walk.name : walk.name + "-" + name;
        if (trip.paints) {
            window.show(visit.game().stage);
            require(window.capture(folder / fmt::format("{}.png", found.screens.size())), "a picture wasn't written");
            found.screens.push_back(screen);
        }
        if (reads)
            for (const std::string& fault : unreadableTexts(visit.game().stage))
                if (unreadable.insert(fault).second)
                    printError("{} {}: {}", trip.language, screen, fault);
    };
    const Size screen = screenOf(walk);
    Visit visit({.window = {.width = int(screen.width), .height = int(screen.height), .hidden = true},
                 .covered = coveredEdges(),
                 .onPicture = photograph,
                 .firstHour = walk.account == Walk::firstHour,
                 .patience = 10});
    if (!trip.paints)
        visit.device().pictures->leaveUnseen();
    const bool arrived = guard("walk", [&] {
        if (walk.account != Walk::atSignIn && walk.account != Walk::firstHour)
            visit.enter(walk.account);
        walk.script(visit);
        visit.checkBooks();
    });
    if (!arrived)
        photograph(visit, "STUCK");
    Device& device = visit.device();
    const auto listed = [](const auto& names) { return std::vector<std::string>(names.begin(), names.end()); };
    found.pictures = listed(device.pictures->missing());
    found.texts = listed(device.language.missing());
    found.sounds = listed(device.music.missing());
    found.errors = device.log.faults() + complaintsIn(folder / "log");
    return found;
}

void takeSideBySide(const std::vector<Trip>& trips, const TempFolder& work)
{
    unsigned running = 0;
    for (std::size_t i = 0; i < trips.size(); ++i) {
        if (running == std::max(1u, std::thread::hardware_concurrency()) && wait(nullptr) > 0)
            --running;
        const fs::path folder = work / std::to_string(i);
        fs::create_directory(folder);
        if (fork() == 0) {
            if (std::freopen((folder / "log").c_str(), "w", stderr))
                std::setbuf(stderr, nullptr);
            replaceFile(folder / "findings", writeRecord(take(trips[i], folder)).dump());
            std::fflush(nullptr);
            std::_Exit(0);
        }
        ++running;
    }
    while (wait(nullptr) > 0) {
    }
}

}

int main(int count, char** words)
{
    if (count < 2 || words[1][0] == '-') {
        fmt::print(stderr, "usage: vorquill-tour DIR [NAME]...\n");
        return 2;
    }
    const fs::path album = words[1];
    std::vector<const Walk*> walks = Walk::all();
    std::erase_if(walks, [&](const Walk* walk) {
        return count > 2 && std::none_of(words + 2, words + count,
                                         [&](const char* name) { return walk->name.find(name) != std::string::npos; });
    });
    setenv("SDL_AUDIODRIVER", "dummy", true);
    setenv("LP_NUM_THREADS", "0", false); // the walks keep all cores busy: the software driver needs no threads
    const TempFolder work;
    const std::vector<Trip> trips = tripsOf(walks);
    takeSideBySide(trips, work);

    fs::create_directories(album);
    std::set<std::string> pictures, texts, sounds;
    int screens = 0, errors = walks.empty();
    for (std::size_t i = 0; i < trips.size(); ++i) {
        const fs::path folder = work / std::to_string(i);
        const bool brokeDown = !fs::exists(folder / "findings");
        const auto found =
            brokeDown ? Findings{.errors = 1} : readRecord<Findings>(Value::parse(readFile(folder / "findings")));
        if (found.errors > 0)
            fmt::print(stderr, "---- {} {} {}:\n{}", trips[i].walk->name, trips[i].language,
                       brokeDown ? "broke down" : "met errors", readFile(folder / "log"));
        for (std::size_t screen = 0; screen < found.screens.size(); ++screen)
            fs::copy_file(folder / fmt::format("{}.png", screen),
                          album / fmt::format("{:03}-{}.png", ++screens, found.screens[screen]),
                          fs::copy_options::overwrite_existing);
        pictures.insert(found.pictures.begin(), found.pictures.end());
        texts.insert(found.texts.begin(), found.texts.end());
        sounds.insert(found.sounds.begin(), found.sounds.end());
        errors += found.errors;
    }
    for (const auto& [kind, names] : {std::pair{"pictures", &pictures}, {"texts", &texts}, {"sounds", &sounds}})
        if (!names->empty())
            fmt::print(stderr, "missing {}: {}\n", kind, fmt::join(*names, ", "));
    fmt::print("{} screens, {} missing pictures, {} missing texts, {} missing sounds, {} errors\n", screens,
               pictures.size(), texts.size(), sounds.size(), errors);
    return pictures.empty() && texts.empty() && sounds.empty() && errors == 0 ? 0 : 1;
}
