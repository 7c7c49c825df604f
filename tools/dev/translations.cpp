/*
 * Compares the English tables of texts with those of another language, key by key. A mark is a
 * short digest of key and English text, kept in one file per language. One function reports what
 * lacks a text or a fitting mark; the other writes the marks anew from the texts as they stand.
 */
#include "translations.h"

#include "core/digest.h"
#include "core/files.h"
#include "core/record.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>
#include <set>
#include <sstream>

namespace vq::dev
{

namespace
{

using Texts = std::map<std::string, std::string>;

std::map<std::string, Texts> tablesOf(const std::filesystem::path& folder)
{
    std::map<std::string, Texts> tables;
    for (const auto& file : std::filesystem::directory_iterator(folder))
        if (file.path().extension() == ".json")
            tables[file.path().stem()] =
                readRecord<Texts>(Value::parse(readFile(file)), file.path().filename().string());
    return tables;
}

std::string markOf(const std::string& key, const std::string& english)
{
    // The key is part of it, so the same English under two keys has two marks.
    return sha256(key + '=' + english).substr(0, 6);
}

std::filesystem::path marksOf(const std::filesystem::path& content, const std::string& language)
{
    return content / "translations" / (language + ".txt");
}

std::set<std::string> readMarks(const std::filesystem::path& file)
{
    // Table names such as "hub:" land in the set too, but their colon keeps them from matching a
    // mark. Without a file the set is empty.
    std::istringstream words(exists(file) ? readFile(file) : "");
    return {std::istream_iterator<std::string>(words), {}};
}

}

std::vector<Untranslated> untranslated(const std::filesystem::path& content, const std::string& language)
{
    const std::set<std::string> marks = readMarks(marksOf(content, language));
    auto own = tablesOf(content / "texts" / language);
    std::vector<Untranslated> lacking;
    for (const auto& [table, texts] : tablesOf(content / "texts/en"))
        for (const auto& [key, english] : texts) {
            // Where the language lacks the whole table, own[table] makes an empty one, and all its
            // keys count as missing.
            const auto text = own[table].find(key);
            const bool missing = text == own[table].end();
            if (missing || !marks.contains(markOf(key, english)))
                lacking.push_back({table, key, english,
                                   missing                   ? "missing"
                                   : text->second == english ? "English"
                                                             : "older"});
        }
    return lacking;
}

void markTranslated(const std::filesystem::path& content, const std::string& language,
                    const std::vector<std::string>& namesBeginWith)
{
    auto own = tablesOf(content / "texts" / language);
    std::string lines;
    // Read before the file is replaced, since a text that equals the English may keep a mark it
    // already has.
    const std::set<std::string> before = readMarks(marksOf(content, language));
    for (const auto& [table, texts] : tablesOf(content / "texts/en")) {
        lines += table + ":";
        for (const auto& [key, english] : texts) {
            const auto text = own[table].find(key);
            const auto isName = [&key = key](const std::string& begin) { return key.starts_with(begin); };
            const std::string mark = markOf(key, english);
            // With "city_" among the beginnings, city_1 may read "Rome" in both languages and
            // still get its mark. An empty beginning would fit every key.
            if (text != own[table].end() &&
                (text->second != english || before.contains(mark) || std::ranges::any_of(namesBeginWith, isName)))
                lines += " " + mark;
        }
        lines += "\n";
    }
    create_directories(content / "translations");
    replaceFile(marksOf(content, language), lines);
}

}
