#pragma once

#include "core/packs.h"

#include <fmt/format.h>

#include <functional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

namespace vq
{

// A number as texts show it: in its shortest form.
template <class T>
std::string textOf(const T& value)
{
    if constexpr (std::floating_point<T>)
        return fmt::format("{:.14g}", value);
    else
        return fmt::format("{}", value);
}

// An argument that is the game's own markup, and is obeyed: tr("lord_gain", Markup{"<color=green>+3</color>"}). Never
// for what a player wrote.
struct Markup {
    std::string text;
};

// What fills one place of a text.
struct TextArg {
    TextArg(const Markup& markup) : text(markup.text), isMarkup(true) {}
    template <class T>
    TextArg(const T& value) : text(textOf(value))
    {
    }

    std::string text;
    bool isMarkup = false;
};
using TextArgs = std::vector<TextArg>;

// The texts of the game in the player's language. A text that his language lacks comes from the English table, and a
// key that no table knows is shown as it is.
//
// A language is a folder of the packs, "texts/de", whose files each map keys to texts; a feature keeps a file of its
// own. Where the words around a number depend on it, a text has them in all forms that its language knows:
// "{1,plural,one{{1} day}other{{1} days}} left".
class LangManager
{
public:
    LangManager(const Packs& packs, std::string code);
    ~LangManager();

    // The texts of the program, as long as its device lives.
    static LangManager& current();

    // Reads the tables anew, for a game that starts.
    void loadLangConfig(const Packs& packs, const std::string& code);

    // The language in force: the asked one, or English when there is no table for it. Whoever wants to know what the
    // player reads asks here, not his settings.
    const std::string& getNowLang() const { return code_; }

    // The text of a key, its places {1}, {2}, ... filled with the arguments. A player may have written those, so no
    // markup in them is obeyed, unless they are `Markup`.
    std::string get(std::string_view key, const TextArgs& args = {}) const;
    // The same in English, whatever he reads.
    std::string getDefaultLangData(std::string_view key, const TextArgs& args = {}) const;
    // The same for words that may be a key or a finished text: an unknown key isn't reported.
    std::string tryGet(std::string_view key, const TextArgs& args = {}) const;
    // Finds the end of numbered lines: "task_dialog_MQ_1_1", "task_dialog_MQ_1_2", ...
    bool hasKey(std::string_view key) const { return find(key) != nullptr; }

    // What stands for #lordname# in a text. While the name is empty, the marker stays.
    void setLordName(std::function<std::string()> lordName) { lordName_ = std::move(lordName); }

    // Keys that were asked for in vain, and places that nobody filled.
    const std::set<std::string, std::less<>>& missing() const { return missing_; }

private:
    struct Hash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    using Texts = std::unordered_map<std::string, std::string, Hash, std::equal_to<>>;

    static Texts load(const Packs& packs, const std::string& code);
    const std::string* find(std::string_view key) const;
    std::pair<std::string, std::size_t> inflect(std::string_view forms, const std::string& number) const;
    std::string fill(std::string_view key, const std::string& text, const TextArgs& args) const;
    void miss(const std::string& what) const;

    std::string code_;
    Texts texts_, english_;
    std::function<std::string()> lordName_;
    mutable std::set<std::string, std::less<>> missing_;
};

// The text of a key in the player's language: tr("lord_level", 12).
template <class... Args>
std::string tr(std::string_view key, const Args&... args)
{
    return LangManager::current().get(key, {TextArg(args)...});
}

// The same with a colon behind it as the language writes it, in quotes, and in brackets.
template <class... Args>
std::string _TC(std::string_view key, const Args&... args)
{
    return tr(key, args...) + tr("word_colon");
}
template <class... Args>
std::string _TQ(std::string_view key, const Args&... args)
{
    return '"' + tr(key, args...) + '"';
}
template <class... Args>
std::string _TB(std::string_view key, const Args&... args)
{
    return "(" + tr(key, args...) + ")";
}

// So many seconds in words, as one tells how long ago something was: "3 days 2 hours".
std::string ago(double seconds);

// A number with the percent sign where the player's language writes it: 20 is "20%", and "%20" in Turkish.
std::string inPercent(const TextArg& number);

// "Ann, Ben, Cid", with the comma of the player's language.
std::string listed(const std::vector<std::string>& words);

// The name of a picture with words in it, which is painted once a language: "logo_%s" is "logo_de" for a German player,
// and "logo_en" when there is none for him.
std::string trPicture(std::string_view pattern);

// A number cut short for the player: 1250 is "1.2k".
std::string convertNumber(double value);
// The same without a fraction: 1500 is "1k".
std::string convertNumberWithOutPoint(double value);

}
