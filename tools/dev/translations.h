#pragma once

#include <filesystem>
#include <string>
#include <vector>

// What the translations still lack. For each English text that a language has taken over, "translations/de.txt" beside
// the texts keeps a short mark; where the English changes, its mark fits no more.

namespace vq::dev
{

struct Untranslated {
    std::string table, key, english;
    std::string reason; // "missing", "English" or "older"
};
std::vector<Untranslated> untranslated(const std::filesystem::path& content, const std::string& language);

// Marks what a language has as up to date. What reads as in English is left out unless its key begins with one of the
// words: names may stay, forgotten texts may not.
void markTranslated(const std::filesystem::path& content, const std::string& language,
                    const std::vector<std::string>& namesBeginWith);

}
