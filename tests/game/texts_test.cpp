/*
 * Reads the shipped texts and holds them against whatever asks for them: string literals in the
 * sources, fields in the layouts and rows in the tables. It works on the files themselves and
 * starts no game. English is the measure: users are checked against it, and so are the
 * translations, which may lack a text but not add one. The patterns that recognise a key are the
 * delicate part, since a key they miss goes unchecked.
 */
#include "core/files.h"
#include "core/table_files.h"
#include "core/value.h"
#include "places.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <regex>

// The texts that ship, against the program, the layouts and the tables that ask for them.

namespace vq
{

namespace
{

const std::filesystem::path source = inSource();

std::vector<std::filesystem::path> filesIn(const std::string& folder)
{
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(source / folder))
        if (entry.is_regular_file())
            files.push_back(entry.path());
    return files;
}

std::map<std::string, std::string> textsOf(const std::string& code)
{
    std::map<std::string, std::string> texts;
    for (const auto& file : filesIn("content/texts/" + code)) {
        if (file.extension() != ".json") // the translators' notes
            continue;
        std::set<std::string> keys;
        // Called by the parser as it reads. A parsed object keeps one value per key, so a repeated
        // key would vanish unseen; it has to be caught here. `keys` finds repeats within this
        // file, `texts` those from files read before.
        const auto onceEach = [&](int, Value::parse_event_t event, const Value& key) {
            const bool again = event == Value::parse_event_t::key && (texts.contains(key) || !keys.insert(key).second);
            EXPECT_FALSE(again) << file << ": " << key << " stands twice";
            return true;
        };
        // merge() leaves an entry alone if its key is there already, which is why the callback has
        // to look at `texts` first.
        texts.merge(Value::parse(readFile(file), onceEach).get<std::map<std::string, std::string>>());
    }
    return texts;
}

const std::map<std::string, std::string>& english()
{
    // Read once and kept, as the tests ask for it again and again.
    static const auto texts = textsOf("en");
    return texts;
}

void expectText(const std::string& key, const std::filesystem::path& user)
{
    EXPECT_TRUE(english().contains(key)) << user << " needs the text " << key;
}

// A multiset, so that the number of times a part occurs counts, but not its order, which a
// translation may change.
std::multiset<std::string> partsOf(const std::string& text, const std::regex& part)
{
    return {std::sregex_token_iterator(text.begin(), text.end(), part), std::sregex_token_iterator()};
}

}

TEST(Texts, theProgramFindsEveryTextItAsksFor)
{
    // Comments, signs and longer words are read over, and so are beginnings like "item_name_": tables know their ends.
    const std::regex words(R"re(//[^\n]*|'\\?.'|(\btr\(|\bshowMsg\()?"(\w*[A-Za-z0-9])"|"(?:[^"\\\n]|\\.)*")re");
    // For words that stand alone, without tr( or showMsg( before them. "word_system" has the shape
    // of a key and is checked anywhere; "copy_lordUnlock" hasn't and is checked only as an
    // argument.
    const std::regex key(R"((word|msg_code|err)_\w+|\w+_tips_?\d+)");
    for (const char* folder : {"src", "server"})
        for (const auto& file : filesIn(folder)) {
            if (file.string().starts_with((source / "src/showcase").string())) // which has texts of its own
                continue;
            const std::string code = readFile(file);
            // Comments and other literals match as well, so that the search steps over them whole
            // and a quote inside them can't be taken for the start of a word. They leave group 2
            // empty, which is no key.
            for (std::sregex_iterator found(code.begin(), code.end(), words), end; found != end; ++found)
                if ((*found)[1].matched || std::regex_match((*found)[2].str(), key))
                    expectText((*found)[2], file);
        }
}

TEST(Texts, layoutsAndTablesNameTextsThatExist)
{
    // flatten() turns a layout into paths such as "/children/0/text", and `member` picks those
    // that end in a field for text. Values without an underscore between word characters, such as
    // "100", are taken as literal text and not looked up.
    const std::regex key(R"(\w+_\w+)"), member(R"(.*/(text|texts/\d+|title|tips|placeHolder))");
    for (const auto& file : filesIn("content/layouts")) {
        const Value layout = Value::parse(readFile(file)).flatten();
        for (const auto& [place, value] : layout.items())
            if (std::regex_match(place, member) && value.is_string() && std::regex_match(value.get<std::string>(), key))
                expectText(value, file);
    }

    // Some rows name their text, others are named after their id.
    const std::tuple<const char*, const char*, const char*> tables[] = {
        {"hero", "name", ""},       {"soldier", "name", ""},    {"f_funtion_unlock_mb", "name", ""},
        {"item", "", "item_name_"}, {"item", "", "item_desc_"},
    };
    for (const auto& [table, field, begin] : tables) {
        const auto file = source / "content/tables" / table;
        const Value rows = tablesIn(file.parent_path())(table);
        // With a field, the row's own value is the key. Without one the key is built: an item with
        // the id 5 needs both item_name_5 and item_desc_5.
        for (const auto& [id, row] : rows.items())
            expectText(*field ? row.at(field).get<std::string>() : begin + id, file);
    }
}

// What a player writes is never taken for a key: it keeps no underscore on its way. And nobody speaks as the game does.
TEST(Texts, noWordOfAPlayerIsAKeyOrTheGamesOwnName)
{
    // This is the half of the rule that the texts must keep: a key without an underscore could be
    // typed by a player.
    for (const auto& [key, text] : english())
        EXPECT_TRUE(key.find('_') != key.npos) << key;
    const Value own = tablesIn(source / "content/tables")("own_names")["chat"]["names"];
    // In every language the game's name, word_system, has to be on the list of names. at() throws
    // if a language lacks it.
    for (const auto& folder : std::filesystem::directory_iterator(source / "content/texts"))
        EXPECT_THAT(own, testing::Contains(textsOf(folder.path().filename()).at("word_system"))) << folder;
}

TEST(Texts, translationsKeepThePlacesAndTheMarkup)
{
    std::vector<std::string> languages;
    for (const auto& folder : std::filesystem::directory_iterator(source / "content/texts"))
        languages.push_back(folder.path().filename());
    // A new language has to be added here too. The list also guards against a folder that is lost
    // or misnamed.
    EXPECT_THAT(languages, testing::UnorderedElementsAre("bg", "cs", "de", "en", "es", "fr", "hu", "id", "it", "ms",
                                                         "pl", "pt", "ro", "ru", "th", "tr", "vi", "zh", "zh_tw"));
    // A place is matched up to its number, so {0} and {0:x} are the same place.
    const std::regex place(R"(\{\d+)"), markup("<[^>]*>");
    for (const std::string& language : languages)
        for (const auto& [key, text] : textsOf(language)) {
            const auto original = english().find(key);
            ASSERT_NE(original, english().end()) << language << " translates " << key << ", which English lacks";
            // Places are compared in one direction. If English has {0} and {1}, a translation may
            // leave out {1} or use it twice, but {2} would have no value to fill it. Markup, in
            // contrast, must match tag for tag.
            const auto places = partsOf(original->second, place);
            for (const std::string& each : partsOf(text, place))
                EXPECT_TRUE(places.contains(each)) << language << " " << key << " has the place " << each;
            EXPECT_EQ(partsOf(text, markup), partsOf(original->second, markup)) << language << " " << key;
        }
}

}
