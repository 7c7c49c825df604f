#include "builder.h"

#include "core/files.h"
#include "core/workers.h"

#include <chrono>
#include <fstream>
#include <set>
#include <unistd.h>

namespace vq
{

Value readRecipe(const std::filesystem::path& file)
{
    // The parser by itself would let the later one win without a word.
    std::vector<std::set<std::string>> maps; // the names so far, of each map that is open
    const auto once = [&](int, Value::parse_event_t event, const Value& read) {
        if (event == Value::parse_event_t::object_start)
            maps.emplace_back();
        else if (event == Value::parse_event_t::object_end)
            maps.pop_back();
        else if (event == Value::parse_event_t::key && !maps.back().insert(read).second)
            throw DataError(fmt::format("{}: {} stands twice", file.string(), read.dump()));
        return true;
    };
    try {
        return Value::parse(readFile(file), once, true, true);
    } catch (const Value::exception& e) {
        throw DataError(fmt::format("{}: {}", file.string(), e.what()));
    }
}

void keepFile(const std::filesystem::path& file, std::string_view text)
{
    if (file.has_parent_path())
        std::filesystem::create_directories(file.parent_path());
    // It doesn't wait for the disk, as there are thousands of files, which can be made again. Each thread has a file
    // aside of its own, so that two builds which write the same one don't disturb each other.
    const std::filesystem::path aside = fmt::format("{}.{}", file.string(), gettid());
    if (!std::ofstream(aside, std::ios::binary).write(text.data(), std::ssize(text)).flush())
        throw Error(fmt::format("can't write {}", file.string()));
    std::filesystem::rename(aside, file);
}

bool isKept(const std::filesystem::path& file)
{
    std::error_code none;
    std::filesystem::last_write_time(file, std::filesystem::file_time_type::clock::now(), none);
    return !none;
}

void tidy(const std::filesystem::path& cache)
{
    // Going through all files takes longer than a build in which little has changed.
    const std::filesystem::path last = cache / "tidied";
    std::error_code never;
    if (const auto when = std::filesystem::last_write_time(last, never);
        !never && std::filesystem::file_time_type::clock::now() - when < std::chrono::days(1))
        return;
    keepFile(last, "");
    const auto longAgo = std::filesystem::file_time_type::clock::now() - std::chrono::days(30);
    std::error_code gone; // another build may tidy too
    for (auto& file : std::filesystem::recursive_directory_iterator(cache))
        if (file.is_regular_file(gone) && file.last_write_time(gone) < longAgo)
            std::filesystem::remove(file, gone);
}

void inParallel(size_t count, const std::function<void(size_t)>& work)
{
    Workers workers(std::max(1u, std::thread::hardware_concurrency()));
    Owner owner;
    std::string failure;
    for (size_t i = 0; i < count; ++i)
        workers.run(
            owner,
            [&work, i] {
                try {
                    work(i);
                    return std::string();
                } catch (const std::exception& e) {
                    return std::string(e.what());
                }
            },
            [&failure](const std::optional<std::string>& fault) {
                if (fault && !fault->empty())
                    failure = *fault;
            });
    workers.finish();
    if (!failure.empty())
        throw Error(failure);
}

}
