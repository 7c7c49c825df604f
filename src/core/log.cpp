/*
 * Sends lines and faults to the log that `current` points to, or straight to stderr while there is
 * none. Plain lines go through printLine() to Log::write(). Faults from report() and
 * detail::caught() pass through tellFault() to Log::fault(), which writes them and queues the
 * texts it hasn't met before, until deliver() hands the queue to a reporter. One mutex covers the
 * file, the count, the known texts and the queue.
 */
#include "core/log.h"

#include <atomic>
#include <chrono>
#include <ctime>

namespace vq
{

namespace
{

// Set last in the constructor and cleared first in the destructor, so nobody picks up a log that
// is half built or closing.
std::atomic<Log*> current = nullptr;

constexpr int uncaughtLevel = 3;
constexpr std::size_t mostTold = 200;   // distinct faults of a run: one with a number in it may be new in every frame
constexpr std::size_t mostWords = 2000; // bytes: some quote what a server has sent

std::string today()
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char text[16];
    std::strftime(text, sizeof text, "%m_%d_%y", &local);
    return text;
}

// A day's file stays for two weeks.
void removeOldFiles(const std::filesystem::path& folder)
{
    const auto oldest = std::filesystem::file_time_type::clock::now() - std::chrono::days(14);
    // When last_write_time() fails it gives the smallest time, which would pass for old; testing
    // `failed` after it keeps such a file.
    std::error_code failed;
    for (const auto& file : std::filesystem::directory_iterator(folder, failed))
        if (file.path().extension() == ".txt" && file.last_write_time(failed) < oldest && !failed)
            std::filesystem::remove(file, failed);
}

// Goes on when a line can't be written: a full disk or a closed console must not stop the program.
void put(std::FILE* to, std::string_view line)
{
    std::fwrite(line.data(), 1, line.size(), to);
    std::fputc('\n', to);
}

// Debugging lowers the number: 3 without a log or with debug 0, 2 with debug 1.
int levelOfUncaught()
{
    const Log* log = current;
    return uncaughtLevel - (log ? log->debug() : 0);
}

void tellFault(std::string text, int level)
{
    if (Log* log = current)
        log->fault(std::move(text), level);
    else
        put(stderr, "VORQUILL ERROR: " + text);
}

std::string_view fileName(const std::source_location& place)
{
    const std::string_view path = place.file_name();
    return path.substr(path.rfind('/') + 1);
}

// Calls itself for each nested item. At `depth` a list or object is cut to a marker, while a plain
// value is still shown: with depth 1, {"a": 1, "b": []} shows the 1 but a marker for b. Items of a
// list are named by their index, without quotes.
void dumpTree(std::string& out, const Value& value, const std::string& key, int level, int depth)
{
    out += std::string(static_cast<std::size_t>(level) * 4, ' ') + "- " + key;
    if (!value.is_structured()) {
        out += " = " + value.dump(-1, ' ', false, Value::error_handler_t::replace) + "\n";
    } else if (level >= depth) {
        out += " = *MAX NESTING*\n";
    } else {
        out += " = {\n";
        for (const auto& [name, item] : value.items())
            dumpTree(out, item, value.is_object() ? '"' + name + '"' : name, level + 1, depth);
        out += std::string(static_cast<std::size_t>(level) * 4, ' ') + "}\n";
    }
}

}

Log* currentLog()
{
    return current;
}

Log::Log(Options options) : quiet_(options.quiet)
{
    if (!options.folder.empty()) {
        std::error_code failed;
        std::filesystem::create_directories(options.folder, failed);
        removeOldFiles(options.folder);
        // The name is taken once, so a run that goes past midnight stays in its first file. Mode
        // "a" adds to what an earlier run of the day wrote.
        file_ = std::fopen((options.folder / (today() + ".txt")).c_str(), "a");
        if (!file_)
            put(stderr, "write log to file failed");
    }
    current = this;
}

Log::~Log()
{
    current = nullptr;
    configure(0, false);
}

// Can close the file but not open one: once it is closed, a later true for `toFile` changes
// nothing.
void Log::configure(int debug, bool toFile)
{
    const std::lock_guard lock(mutex_);
    debug_ = debug;
    if (!toFile && file_)
        std::fclose(std::exchange(file_, nullptr));
}

void Log::write(std::string_view line)
{
    const std::lock_guard lock(mutex_);
    if (!quiet_)
        put(stderr, line);
    if (file_) {
        put(file_, line);
        std::fflush(file_);
    }
}

// Counts repeats, too, but queues a text just once. After 200 distinct texts a new one is treated
// like a repeat: a single line, and no delivery.
void Log::fault(std::string text, int level)
{
    std::unique_lock lock(mutex_);
    ++faults_;
    const bool isNew = known_.size() < mostTold && known_.insert(text).second;
    if (isNew)
        waiting_.emplace_back(text, level);
    // write() takes the same mutex, which a thread can't lock twice.
    lock.unlock();
    // One that comes with every frame would fill the disk with its trace.
    if (isNew)
        write(fmt::format(
            "----------------------------------------\nVORQUILL ERROR: {}========================================",
            text));
    else
        write("VORQUILL ERROR again: " + text.substr(0, text.find('\n')));
}

void Log::deliver(const Reporter& reporter)
{
    std::vector<std::pair<std::string, int>> faults;
    {
        const std::lock_guard lock(mutex_);
        // Swapped out, so that reporters run without the lock and may raise faults themselves;
        // those wait for the next call.
        faults.swap(waiting_);
    }
    for (const auto& [text, level] : faults)
        guard("error report", [&] { reporter(text, level); });
}

int Log::faults() const
{
    const std::lock_guard lock(mutex_);
    return faults_;
}

void printLine(std::string_view tag, std::string_view text, const std::source_location& place)
{
    Log* log = current;
    if (!log)
        put(stderr, fmt::format("[{}] {}", tag, text));
    else if (log->debug() > 0)
        log->write(fmt::format("[{}#Line:{}][{}] {}", fileName(place), place.line(), tag, text));
    else
        log->write(fmt::format("[{}] {}", tag, text));
}

void dump(const Value& value, std::string_view label, int depth, std::source_location place)
{
    const Log* log = current;
    if (log && log->debug() <= 0)
        return;
    std::string text;
    dumpTree(text, value, '"' + std::string(label) + '"', 0, depth);
    printLine("DUMP", text, place);
}

void report(std::string_view what, BugLevel level)
{
    // One without a level of its own counts as one that nobody caught.
    tellFault(fmt::format("{}\n{}", what.substr(0, mostWords), Trace::here().text()),
              level == BugLevel::eLow ? levelOfUncaught() : static_cast<int>(level));
}

bool check(bool holds, std::string_view what)
{
    if (!holds) [[unlikely]]
        report(what);
    return holds;
}

// An exception that left this noexcept function would end the program, so the last resort is
// put(), which builds no string.
void detail::caught(std::string_view border, std::string_view what, const Trace* trace) noexcept
{
    try {
        tellFault(fmt::format("{} (in a {})\n{}", what.substr(0, mostWords), border, trace ? trace->text() : ""),
                  levelOfUncaught());
    } catch (...) {
        put(stderr, "a fault could not be written down");
    }
}

}
