#pragma once

#include "core/errors.h"
#include "core/value.h"

#include <cstdio>
#include <filesystem>
#include <functional>
#include <mutex>
#include <source_location>
#include <string>
#include <unordered_set>
#include <vector>

namespace vq
{

// Where the program writes down what happens: the console, and a file a day in the writable folder. While one lives,
// every print, report and caught fault of the program goes through it; without one they go to the error output.
class Log
{
public:
    struct Options {
        std::filesystem::path folder; // empty: no file
        bool quiet = false;           // nothing on the console
    };

    // Somebody hears of a fault: its text with the trace, and its level.
    using Reporter = std::function<void(const std::string& text, int level)>;

    explicit Log(Options options);
    Log(const Log&) = delete;
    ~Log();

    // What the build's configuration wants, which is read with the log already at work. With `debug` above 0 lines
    // carry their place in the source.
    void configure(int debug, bool toFile);
    int debug() const { return debug_; }

    // Tells `reporter` of the faults since the last call, each distinct text once a run. Faults may come from any
    // thread and from inside a report, so they wait for this call at the end of a frame.
    void deliver(const Reporter& reporter);

    int faults() const;

    void write(std::string_view line);
    void fault(std::string text, int level);

private:
    const bool quiet_;
    int debug_ = 0;
    std::FILE* file_ = nullptr;
    mutable std::mutex mutex_;
    std::unordered_set<std::string> known_;
    std::vector<std::pair<std::string, int>> waiting_;
    int faults_ = 0;
};

// The program's log, or none.
Log* currentLog();

// A format text that remembers who wrote it.
template <class... Args>
struct LogFormat {
    template <class Text>
    consteval LogFormat(const Text& format, std::source_location from = std::source_location::current())
        : text(format), place(from)
    {
    }
    fmt::format_string<Args...> text;
    std::source_location place;
};

void printLine(std::string_view tag, std::string_view text, const std::source_location& place);

// One line about something that went as it should, or that a developer wants to follow.
template <class... Args>
void printInfo(LogFormat<std::type_identity_t<Args>...> format, Args&&... args)
{
    printLine("INFO", fmt::format(format.text, std::forward<Args>(args)...), format.place);
}

// One line about something that is wrong but dealt with: a missing picture, a broken file that has a fallback.
template <class... Args>
void printError(LogFormat<std::type_identity_t<Args>...> format, Args&&... args)
{
    printLine("ERR", fmt::format(format.text, std::forward<Args>(args)...), format.place);
}

// Writes a value as an indented tree, while debugging is on.
void dump(const Value& value, std::string_view label = "<var>", int depth = 10,
          std::source_location place = std::source_location::current());

}
