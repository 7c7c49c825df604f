/*
 * A command line for small chores on the content: main finds the command by its first word in one
 * table and runs it with the words that follow. The table also supplies the help, so a command is
 * added by a single entry. Failures come back as exceptions, which main prints.
 */
#include "csv_to_table.h"
#include "os_files.h"
#include "translations.h"

#include <fmt/format.h>

namespace
{

using namespace vq::dev;
using Words = std::vector<std::string>;

void pack(const Words& words)
{
    Packing packing;
    // In the order of the words on the command line, which must match the usage text. Places
    // without a word keep the defaults of Packing.
    std::string* const places[] = {&packing.folder, &packing.name, &packing.textureFormat, &packing.pixelFormat,
                                   &packing.scale};
    for (std::size_t i = 0; i < std::min(words.size(), std::size(places)); ++i)
        *places[i] = words[i];
    if (texturePacker(packing) != 0)
        throw std::runtime_error("the packer has failed, or isn't installed");
}

void listUntranslated(const Words& words)
{
    // "content" is relative, so this must be run from the folder that holds it.
    for (const auto& [table, key, english, reason] : untranslated("content", words[0]))
        fmt::print("{}.json {} ({}): {}\n", table, key, reason, english);
}

// Functions may use words up to "needs" without a check, since main runs them only with that many.
// Further words are passed on as well.
struct Command {
    std::string_view name;
    std::size_t needs; // so many words
    const char* usage;
    void (*run)(const Words&);
};

constexpr Command commands[] = {
    {"copy", 2, "FROM TO", [](const Words& w) { copyfile(w[0], w[1]); }},
    {"move", 2, "FROM TO", [](const Words& w) { movefile(w[0], w[1]); }},
    {"rename", 3, "FOLDER PATTERN REPLACEMENT",
     [](const Words& w) {
         changenameEx({{w[1], w[2]}}, w[0]);
     }},
    {"name-icons", 1, "FOLDER",
     [](const Words& w) {
         changenameEx({{R"(^(\w+)\.png$)", "$1_80_80.png"}}, w[0]);
     }},
    {"pack", 0, "[FOLDER [NAME [TEXTURE-FORMAT [PIXEL-FORMAT [SCALE]]]]]", pack},
    {"csv", 3, "FOLDER PATTERN TABLES", [](const Words& w) { CsvToTable::getPaths(w[0], w[1], w[2]); }},
    {"compare-csv", 2, "NAME NAME", [](const Words& w) { CsvToTable::compareWithCSVFiles(w[0], w[1]); }},
    {"untranslated", 1, "LANGUAGE", listUntranslated},
    {"translated", 1, "LANGUAGE [BEGINNING-OF-NAMES...]",
     [](const Words& w) {
         markTranslated("content", w[0], {w.begin() + 1, w.end()});
     }},
};

}

int main(int count, char** words)
try {
    // The count includes the program and the command, hence the 2: "copy" needs 4. It is tested
    // first, so that words[1] is read only when there is one.
    for (const Command& command : commands)
        if (count >= static_cast<int>(command.needs) + 2 && command.name == words[1]) {
            command.run({words + 2, words + count});
            return 0;
        }
    // Reached for an unknown command or too few words, and ends with 2, where a command that
    // throws ends with 1.
    for (const Command& command : commands)
        fmt::print(stderr, "dev-tools {} {}\n", command.name, command.usage);
    return 2;
} catch (const std::exception& error) {
    fmt::print(stderr, "{}\n", error.what());
    return 1;
}
