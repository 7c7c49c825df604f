/*
 * Tallies requests by key and turns the tally into reports on demand. Pictures have their own
 * counts but share the size of their atlas, so both reports first build one table of sizes by file
 * and look them up there.
 */
#include "core/resource_usage.h"

#include "core/packs.h"

#include <fmt/format.h>

namespace vq
{

void ResourceUsage::flagRes(std::string_view key, std::string_view atlas)
{
    if (!counts_)
        return;
    // The atlas given with a key's first request stays; later calls only raise the count.
    auto use = uses_.find(key);
    if (use == uses_.end())
        use = uses_.emplace(key, Use{0, std::string(atlas)}).first;
    ++use->second.times;
}

// Only a report needs them, so nobody pays for them before.
std::map<std::string, std::size_t> ResourceUsage::fileSizes() const
{
    std::map<std::string, std::size_t> sizes;
    // Without an atlas the key itself is the file. An atlas shared by three pictures is read once,
    // and a file that can't be read counts as 0 bytes.
    for (const auto& [key, use] : uses_)
        if (const std::string& file = use.atlas.empty() ? key : use.atlas; !sizes.contains(file))
            sizes[file] = packs_.read(file).value_or("").size();
    return sizes;
}

Value ResourceUsage::getFileUsedInfo() const
{
    const auto sizes = fileSizes();
    Value info = Value::object();
    for (const auto& [key, use] : uses_) {
        if (use.atlas.empty())
            info[key] = {{"n", use.times}, {"tp", "file"}, {"fs", sizes.at(key)}};
        else
            info[key] = {{"n", use.times}, {"tp", "frame"}, {"fs", sizes.at(use.atlas)}, {"url", use.atlas}};
    }
    return info;
}

std::string ResourceUsage::folderReport() const
{
    const auto sizes = fileSizes();
    std::size_t all = 0;
    std::string lines;
    for (const auto& [file, size] : sizes) {
        all += size;
        lines += fmt::format("{}\t{}\n", file, size);
    }
    return fmt::format("文件个数:{},文件大小:{}bytes\n{}", sizes.size(), all, lines);
}

}
