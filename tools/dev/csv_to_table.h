#pragma once

#include "core/value.h"

#include <filesystem>

// Turns the designers' sheets of attributes, one hero or unit a row under Chinese headings, into tables of the game.

namespace vq::dev::CsvToTable
{

// The rows of a sheet by their ids, which stand in its first column. No cell can hold a comma.
Value rowsOf(std::string_view sheet);

// Writes the table of "hero.csv" as "hero.json" into a folder.
void loadMsgFormCSVFile(const std::filesystem::path& sheet, const std::filesystem::path& tables);
// The same for each sheet of a folder whose name holds a match of the regular expression.
void getPaths(const std::filesystem::path& folder, const std::string& pattern, const std::filesystem::path& tables);

// Two sheets by their paths without the ending. Throws when they differ.
void compareWithCSVFiles(const std::string& a, const std::string& b);

}
