#include "core/log.h"

#include <atomic>
#include <ctime>

namespace vq
{

namespace
{

std::atomic<Log*> current = nullptr;

constexpr int uncaughtLevel = 3;

std::string today()
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char text[16];
    std::strftime(text, sizeof text, "%m_%d_%y", &local);
    return text;
}

std::string_view fileName(const std::source_location& place)
{
    const std::string_view path = place.file_name();
    return path.substr(path.rfind('/') + 1);
}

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

Log::Log(Options options) : options_(std::move(options))
{
    if (!options_.folder.empty()) {
        std::error_code failed;
        std::filesystem::create_directories(options_.folder, failed);
        file_ = std::fopen((options_.folder / (today() + ".txt")).c_str(), "a");
        if (!file_)
            std::fputs("write log to file failed\n", stderr);
    }
    current = this;
}

Log::~Log()
{
    current = nullptr;
    if (file_)
        std::fclose(file_);
}

void Log::write(std::string_view line, bool alsoConsole)
{
    const std::lock_guard lock(mutex_);
    if (alsoConsole && !options_.quiet)
        fmt::print(stderr, "{}\n", line);
    if (file_) {
        fmt::print(file_, "{}\n", line);
        std::fflush(file_);
    }
}

void Log::fault(std::string text, int level)
{
    write(fmt::format(
        "----------------------------------------\nVORQUILL ERROR: {}========================================", text));
    const std::lock_guard lock(mutex_);
    ++faults_;
    if (known_.insert(text).second)
        waiting_.emplace_back(std::move(text), level);
}

void Log::deliver(const Reporter& reporter)
{
    std::vector<std::pair<std::string, int>> faults;
    {
        const std::lock_guard lock(mutex_);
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
        fmt::print(stderr, "[{}] {}\n", tag, text);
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
    const std::string text = fmt::format("{}\n{}", what, Trace::here().text());
    if (Log* log = current)
        log->fault(text, static_cast<int>(level));
    else
        fmt::print(stderr, "VORQUILL ERROR: {}", text);
}

bool check(bool holds, std::string_view what)
{
    if (!holds) [[unlikely]]
        report(what);
    return holds;
}

void detail::caught(std::string_view border, std::string_view what, const Trace* trace) noexcept
{
    try {
        const std::string text = fmt::format("{} (in a {})\n{}", what, border, trace ? trace->text() : "");
        if (Log* log = current)
            log->fault(text, uncaughtLevel - log->debug());
        else
            fmt::print(stderr, "VORQUILL ERROR: {}", text);
    } catch (...) {
        std::fputs("a fault could not be written down\n", stderr);
    }
}

}
