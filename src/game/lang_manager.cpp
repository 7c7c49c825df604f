/*
 * Turns keys and arguments into the words that a player reads. The tables come from the packs,
 * English always among them; a key is looked up in the player's table, then in the English one,
 * and one pass puts arguments, the lord's name and plural forms into what was found. The free
 * functions that need words or the language reach the manager through one pointer, set by the
 * constructor and cleared by the destructor, so they need a living LangManager. The number
 * shorteners use no table.
 */
#include "game/lang_manager.h"

#include "core/log.h"
#include "core/record.h"
#include "core/settings.h"
#include "core/time_text.h"
#include "scene/pictures.h"
#include "scene/text/plain_text.h"

#include <unicode/upluralrules.h>
#include <unicode/ustring.h>

#include <cmath>

namespace vq
{

namespace
{

constexpr const char* english = "en";
constexpr std::string_view lordMarker = "#lordname#";

LangManager* currentTexts = nullptr;

// Chinese has two tables, and older settings have other names for them: "tw", "zh_cn", "cn".
std::string tableOf(const std::string& code)
{
    return code == "tw" ? "zh_tw" : code == "cn" || code == "zh_cn" ? "zh" : code;
}

// The form that a language has for a number: "one", "few", "many", ..., "other". What isn't written as a plain number,
// such as "1.2k", takes the last.
std::string pluralForm(const std::string& language, const std::string& number)
{
    double value = 0;
    const auto [end, fault] = std::from_chars(number.data(), number.data() + number.size(), value);
    // The whole text must be used up: "12" gets through, while "1.2k" stops at the k and an empty
    // text is a fault.
    if (fault != std::errc() || end != number.data() + number.size())
        return "other";
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<UPluralRules, decltype(&uplrules_close)> rules(uplrules_open(language.c_str(), &error),
                                                                         uplrules_close);
    char16_t name[16] = {};
    const int length = uplrules_select(rules.get(), value, name, 16, &error);
    return U_SUCCESS(error) ? std::string(name, name + length) : "other"; // its names are plain letters
}

struct Shortened {
    double value;
    const char* suffix;
};

// Divides by 1000 until the value is below that or the suffixes run out: 1250000 gives 1.25 and
// "M", while 5e12 stays at 5000 with "G". Negative values are never divided, so -5000 gets no
// suffix.
Shortened shorten(double value)
{
    static constexpr const char* suffixes[] = {"", "k", "M", "G"};
    int step = 0;
    for (; value >= 1000 && step < 3; ++step)
        value /= 1000;
    return {value, suffixes[step]};
}

// Servers have far more reasons to say no than there are texts. A reason without a text is shown by its number.
std::string_view numberOfRefusal(std::string_view key)
{
    constexpr std::string_view prefix = "msg_code_";
    return key.starts_with(prefix) ? key.substr(prefix.size()) : std::string_view();
}

}

LangManager::LangManager(const Packs& packs, std::string code)
{
    currentTexts = this;
    loadLangConfig(packs, code);
}

void LangManager::loadLangConfig(const Packs& packs, const std::string& code)
{
    english_ = load(packs, english);
    texts_.clear();
    code_ = tableOf(languageCode(code));
    // English is kept in english_ alone, so for an English player texts_ stays empty and each
    // search falls through to the fallback. If it is empty for another language, there is no
    // table, and code_ must become English too, since plural forms and picture names go by it.
    if (code_ != english)
        texts_ = load(packs, code_);
    if (texts_.empty())
        code_ = english;
    printInfo("language: {}", code_);
}

LangManager::~LangManager()
{
    currentTexts = nullptr;
}

LangManager& LangManager::current()
{
    require(currentTexts != nullptr, "there are no texts without a device");
    return *currentTexts;
}

LangManager::Texts LangManager::load(const Packs& packs, const std::string& code)
{
    Texts texts;
    for (const std::string& file : packs.list("texts/" + code + "/")) {
        if (!file.ends_with(".json")) // the translators' notes
            continue;
        const auto read = packs.load(file, [&](const std::string& text) {
            return readRecord<std::map<std::string, std::string>>(Value::parse(text), file);
        });
        // What is already there stays: of two files with the same key, the one listed first wins.
        if (read)
            texts.insert(read->begin(), read->end());
    }
    return texts;
}

const std::string* LangManager::find(std::string_view key) const
{
    if (auto own = texts_.find(key); own != texts_.end())
        return &own->second;
    auto fallback = english_.find(key);
    return fallback == english_.end() ? nullptr : &fallback->second;
}

std::string LangManager::tryGet(std::string_view key, const TextArgs& args) const
{
    return hasKey(key) || !numberOfRefusal(key).empty() ? get(key, args) : std::string(key);
}

std::string LangManager::get(std::string_view key, const TextArgs& args) const
{
    if (const std::string* text = find(key))
        return fill(key, *text, args);
    // A reason without a text, such as msg_code_17, becomes the text refused_by_number with 17 in
    // it. That key lacks the prefix itself, so the second call ends even if no table has it.
    if (const std::string_view number = numberOfRefusal(key); !number.empty())
        return get("refused_by_number", {std::string(number)});
    if (!key.empty())
        miss(std::string(key));
    return std::string(key);
}

std::string LangManager::getDefaultLangData(std::string_view key, const TextArgs& args) const
{
    if (const auto text = english_.find(key); text != english_.end())
        return fill(key, text->second, args);
    if (!key.empty())
        miss(std::string(key));
    return std::string(key);
}

void LangManager::miss(const std::string& what) const
{
    // The set remembers what was reported, so a text that is asked for again and again is logged
    // once.
    if (missing_.insert(what).second)
        printError("there is no text {}", what);
}

// What "one{day}other{days}}..." says for a number, and where it ends: behind its last brace. Without an end, nothing.
std::pair<std::string, std::size_t> LangManager::inflect(std::string_view forms, const std::string& number) const
{
    // In English, "one{{1} day}other{{1} days}} left" with the number "1" gives "{1} day" and 28,
    // the index of the blank before "left".
    const std::string wanted = pluralForm(code_, number);
    std::string_view chosen;
    for (std::size_t at = 0; at < forms.size();) {
        if (forms[at] == '}')
            return {std::string(chosen), at + 1};
        if (forms[at] == ' ') {
            ++at;
            continue;
        }
        const std::size_t open = forms.find('{', at);
        std::size_t end = open;
        // Braces are counted because a form may hold places of its own, and the scan stops at the
        // one that closes the form. Without an opening brace, end is already past the text and the
        // check below gives up.
        for (int depth = 0; end < forms.size(); ++end)
            if ((depth += forms[end] == '{' ? 1 : forms[end] == '}' ? -1 : 0) == 0)
                break;
        if (end >= forms.size())
            break;
        const std::string_view name = forms.substr(at, open - at);
        // An exact match replaces an "other" that came earlier, while "other" itself only fills a
        // gap, so the order of the forms doesn't matter.
        if (name == wanted || (name == "other" && chosen.empty()))
            chosen = forms.substr(open + 1, end - open - 1);
        at = end + 1;
    }
    return {};
}

// One pass from left to right, so that nothing inside an argument or a name is ever filled in turn.
std::string LangManager::fill(std::string_view key, const std::string& text, const TextArgs& args) const
{
    if (text.find_first_of("{#") == std::string::npos)
        return text;
    std::string filled;
    for (std::size_t i = 0; i < text.size();) {
        const std::string_view rest = std::string_view(text).substr(i);
        if (rest.starts_with(lordMarker) && lordName_) {
            if (const std::string name = lordName_(); !name.empty()) {
                filled += plainText(name);
                i += lordMarker.size();
                continue;
            }
        }
        std::size_t place = 0;
        const auto [end, fault] = std::from_chars(rest.data() + 1, rest.data() + rest.size(), place);
        // Counts the brace and the digits, 3 for "{12}", so end points at the character behind the
        // number. Places count from 1, the arguments from 0.
        const auto length = static_cast<std::size_t>(end - rest.data());
        constexpr std::string_view plural = ",plural,";
        if (rest.front() == '{' && fault == std::errc() && rest.substr(length).starts_with(plural) && place >= 1 &&
            place <= args.size()) {
            const std::size_t begin = length + plural.size();
            if (const auto [form, behind] = inflect(rest.substr(begin), args[place - 1].text); behind > 0) {
                // The chosen form comes from the table and may hold places such as {1}, so it is
                // filled with the same arguments. If behind is 0, the forms had no proper end, and
                // the text is copied on from its brace instead.
                filled += fill(key, form, args);
                i += begin + behind;
                continue;
            }
        }
        if (rest.front() == '{' && fault == std::errc() && length < rest.size() && *end == '}') {
            if (place >= 1 && place <= args.size()) {
                const TextArg& arg = args[place - 1];
                filled += arg.isMarkup ? arg.text : plainText(arg.text);
                i += length + 1;
                continue;
            }
            miss(fmt::format("for {{{}}} in {}", place, key));
        }
        filled += text[i++];
    }
    return filled;
}

std::string inPercent(const TextArg& number)
{
    // A minus stays in front of all: "-%20".
    const std::string_view digits = number.text, sign = digits.starts_with('-') ? "-" : "";
    return std::string(sign) + tr("word_percent", digits.substr(sign.size()));
}

std::string listed(const std::vector<std::string>& words)
{
    return fmt::format("{}", fmt::join(words, tr("word_listComma")));
}

std::string ago(double seconds)
{
    constexpr double minute = 60;
    if (seconds < minute)
        return tr("word_justNow");
    return changeTimeFormat(seconds, [](const char* key, int a, int b) { return tr(key, a, b); });
}

std::string trPicture(std::string_view pattern)
{
    const auto nameIn = [&](std::string_view code) {
        std::string name(pattern);
        if (const std::size_t place = name.find("%s"); place != std::string::npos)
            name.replace(place, 2, code);
        return name;
    };
    // A pattern without %s comes back unchanged. The English name is returned without asking
    // whether its picture exists.
    const std::string own = nameIn(LangManager::current().getNowLang());
    return Pictures::current().has(own) ? own : nameIn(english);
}

std::string convertNumber(double value)
{
    if (value < 1000)
        return convertNumberWithOutPoint(value);
    const auto [part, suffix] = shorten(value);
    // This rounds, unlike the version without a point: 1260 becomes 1.26 and shows as "1.3k".
    return fmt::format("{:.1f}{}", part, suffix);
}

std::string convertNumberWithOutPoint(double value)
{
    const auto [part, suffix] = shorten(value);
    // Cut towards zero before formatting, which would round: 1999 becomes 1.999 and shows as "1k",
    // not "2k".
    return fmt::format("{:.0f}{}", std::trunc(part) + 0.0, suffix); // the sum has no "-0"
}

}
