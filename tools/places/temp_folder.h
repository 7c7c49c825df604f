#pragma once

#include "core/files.h"

#include <cstdlib>
#include <stdexcept>

namespace vq
{

// An empty folder that goes with its holder.
class TempFolder
{
public:
    TempFolder()
    {
        std::string pattern = std::filesystem::temp_directory_path() / "vorquill-test-XXXXXX";
        if (!mkdtemp(pattern.data()))
            throw std::runtime_error("no temporary folder");
        path_ = pattern;
    }
    TempFolder(const TempFolder&) = delete;
    ~TempFolder() { std::filesystem::remove_all(path_); }

    const std::filesystem::path& path() const { return path_; }
    std::filesystem::path operator/(const std::string& name) const { return path_ / name; }

    // Puts a file there, with the folders on the way to it.
    std::filesystem::path write(const std::string& name, std::string_view text) const
    {
        const auto file = path_ / name;
        std::filesystem::create_directories(file.parent_path());
        replaceFile(file, text);
        return file;
    }

private:
    std::filesystem::path path_;
};

}
