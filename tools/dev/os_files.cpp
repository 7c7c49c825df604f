/*
 * Renames, copies and packs folders of pictures. A rename over a whole folder goes pattern by
 * pattern and file by file through changename, which also rewrites the frame names inside a
 * ".plist". Packing clears the last result, builds a command and runs it as a child process.
 */
#include "os_files.h"

#include "core/errors.h"
#include "core/files.h"

#include <fmt/ranges.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <regex>

namespace vq::dev
{

namespace fs = std::filesystem;

namespace
{

constexpr int notRun = 127;

void renameFrames(const fs::path& sheet, const std::regex& pattern, const std::string& replacement)
{
    static const std::regex frameName(R"(<key>(\w+\.\w+)</key>)");
    const std::string text = readFile(sheet);
    std::string renamed;
    auto done = text.cbegin();
    // Copies the stretch before each match as it is, then the changed name. With "hub" to "town",
    // the key hub_1.png becomes town_1.png, while a key such as frames has no dot and stays.
    for (std::sregex_iterator key(text.begin(), text.end(), frameName), end; key != end; ++key) {
        const auto& name = (*key)[1];
        renamed.append(done, name.first).append(std::regex_replace(name.str(), pattern, replacement));
        done = name.second;
    }
    replaceFile(sheet, renamed.append(done, text.cend()));
}

}

int executeEx(const std::vector<std::string>& command)
{
    fmt::print("execute command ::::::\n\t{}\n", fmt::join(command, " "));
    std::vector<char*> words;
    for (const std::string& word : command)
        words.push_back(const_cast<char*>(word.c_str()));
    words.push_back(nullptr);
    pid_t child = 0;
    int status = 0;
    if (command.empty() || posix_spawnp(&child, words[0], nullptr, nullptr, words.data(), environ) != 0)
        return notRun;
    // A child that a signal ended has no exit status, so it gives 127 as well.
    return waitpid(child, &status, 0) == child && WIFEXITED(status) ? WEXITSTATUS(status) : notRun;
}

void copyfile(const fs::path& from, const fs::path& to)
{
    // From /a/b, the target /a/b/c gives "c" and /a/b itself gives ".", which are refused, while
    // /a/bc gives "../bc" and passes.
    const fs::path way = fs::weakly_canonical(to).lexically_relative(fs::canonical(from));
    require(*way.begin() == "..", "a folder can't be copied into itself");
    fs::create_directories(to);
    fs::copy(from, to, fs::copy_options::recursive | fs::copy_options::overwrite_existing);
}

void movefile(const fs::path& from, const fs::path& to)
{
    copyfile(from, to);
    fs::remove_all(from);
}

void changename(const fs::path& file, const std::string& pattern, const std::string& replacement)
{
    const std::regex wanted(pattern);
    if (file.extension() != ".png" && file.extension() != ".plist")
        return;
    const fs::path renamed = file.parent_path() / std::regex_replace(file.filename().string(), wanted, replacement);
    require(renamed == file || !fs::exists(renamed), renamed.string() + " is there already");
    // The frames come first, while the file still has its old name. They are rewritten even if the
    // file's own name doesn't match.
    if (file.extension() == ".plist")
        renameFrames(file, wanted, replacement);
    fs::rename(file, renamed);
}

void changenameEx(const std::map<std::string, std::string>& replacements, const fs::path& folder)
{
    // Patterns run in the sorted order of the map, each on the names that the last one left: with
    // a to b and b to c, a.png ends as c.png.
    for (const auto& [pattern, replacement] : replacements) {
        // Listed first, or a file might be met again under its new name.
        const std::vector<fs::directory_entry> entries(fs::recursive_directory_iterator(folder), {});
        for (const auto& entry : entries)
            if (entry.is_regular_file())
                changename(entry.path(), pattern, replacement);
    }
}

std::vector<std::string> packerCommand(const Packing& packing)
{
    const std::string base = packing.folder + "/" + packing.name;
    // clang-format off
    return {"TexturePacker", "--smart-update",
            "--texture-format", packing.textureFormat,
            "--format", "plist",
            "--data", base + ".plist",
            "--sheet", base + "." + packing.textureFormat,
            "--maxrects-heuristics", "best", "--enable-rotation",
            "--scale", packing.scale,
            "--opt", packing.pixelFormat,
            "--size-constraints", "AnySize",
            "--trim-mode", "Trim",
            packing.folder};
    // clang-format on
}

int texturePacker(const Packing& packing)
{
    // The sheet is written into the very folder that is packed, so the last one has to go before
    // the packer reads it.
    for (const char* ending : {".plist", ".png"})
        fs::remove(fs::path(packing.folder) / (packing.name + ending));
    return executeEx(packerCommand(packing));
}

}
