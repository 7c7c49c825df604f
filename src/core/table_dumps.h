#pragma once

#include "core/value.h"

#include <filesystem>
#include <optional>

// Records as texts for developers and their scripts: file lists, what was used, what a map's parser has found.
//
//     local usedInfo = {                 usedInfo = {
//         ["logo"] = {                       "logo" : {
//             ["n"] = 2,                         "n" : 2,
//         },                                 },
//     }                                  }
//
//     return usedInfo
//
// Lists are records with keys from 1. A blank key throws, and nothing is written.

namespace vq
{

class LocalData;

// The keys at the top that are written; without any list, all.
using DumpKeys = std::optional<std::vector<std::string>>;

// The left form as a text.
std::string tableDataText(const std::string& name, const Value& record, const DumpKeys& keys = {});
// The same in a folder. The name, with underscores for its dots, is that of the file and of the variable.
std::filesystem::path saveTableDataToFile(const std::filesystem::path& folder, std::string name, const Value& record,
                                          const DumpKeys& keys = {});
// The same as the variable "t" in this very file. Whether it could be written.
bool saveTableDataToFile2(const std::filesystem::path& file, const Value& record, const DumpKeys& keys = {});
// The right form, in a file that ends in ".py".
std::filesystem::path saveTableDataToJsonFile(const std::filesystem::path& folder, std::string name,
                                              const Value& record, const DumpKeys& keys = {});

// Reads the left form as data, and whatever else says `return { name = value, "a list's item", ... }`; nothing in the
// text is executed. Keys that count up from 1 make a list. Throws for anything else.
Value readTableData(std::string_view text);

// Copies the entries of a left form that the device keeps under a key. A broken one is reported and changes nothing.
void loadDataFromFile(const LocalData& local, std::string_view key, Value& target);

}
