/*
 * Checks how texts are found and filled in for a language. The fixture writes small packs into a
 * temporary folder and opens them in order, so that a later one can add to or replace an earlier
 * one. A test then makes a LangManager for a language and asks through free functions such as
 * tr(), which answer from the manager that is alive at that moment. The last test needs none of
 * this and only shortens numbers.
 */
#include "core/log.h"
#include "game/lang_manager.h"
#include "scene/pictures.h"
#include "temp_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace vq
{

class LangManagerTest : public testing::Test
{
protected:
    LangManagerTest()
    {
        folder.write(
            "base/texts/en/common.json",
            R"({"word_ok": "OK", "refused_by_number": "No. {1} failed", "order": "{2} and {1}", "hail": "<font color='#01a6c9'>Hail</font> #lordname#, #1", "twice": "{1}{1}{0}{3}"})");
        folder.write("base/texts/en/battle.json", R"({"fight": "Fight"})");
        folder.write("base/texts/de/common.json", R"({"word_ok": "Gut"})");
        folder.write("base/texts/zh/common.json", R"({"word_ok": "确定"})");
        folder.write("base/texts/zh_tw/common.json", R"({"word_ok": "確定"})");
        // This JSON breaks off in the middle of a string. The pack is opened after the base, so
        // its German file would come first if it could be read.
        folder.write("update/texts/de/common.json", R"({"word_ok": "Gu)");
        packs.open(folder / "base");
        packs.open(folder / "update");
    }
    Log log{{.quiet = true}};
    TempFolder folder;
    Packs packs;
};

TEST_F(LangManagerTest, whatALanguageLacksComesFromEnglish)
{
    // Each case holds the code asked for, the language then in force and its word for OK. A region
    // may be dropped, as in de-AT, or decide the script: zh-HK leads to zh_tw, but zh-CN to zh.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"de", "de", "Gut"},     {"de-AT", "de", "Gut"}, {"zh-CN", "zh", "确定"},    {"zh-Hans_HK", "zh", "确定"},
        {"zh_cn", "zh", "确定"}, {"cn", "zh", "确定"},   {"zh-HK", "zh_tw", "確定"}, {"zh-Hant_TW", "zh_tw", "確定"},
        {"tw", "zh_tw", "確定"}, {"ja", "en", "OK"},     {"", "en", "OK"},
    };
    for (const auto& [asked, inForce, ok] : cases) {
        const LangManager texts(packs, asked);
        EXPECT_EQ(texts.getNowLang(), inForce);
        EXPECT_EQ(tr("word_ok"), ok) << "a broken update gives way to what shipped";
        EXPECT_EQ(tr("fight"), "Fight");
        EXPECT_TRUE(texts.hasKey("fight") && !texts.hasKey("flight"));
    }
}

TEST_F(LangManagerTest, fillsPlacesAndTheLordsNameOnce)
{
    LangManager texts(packs, "en");
    EXPECT_EQ(tr("order", "a", "b"), "b and a");
    // The text is "{2} and {1}". The first argument is itself "{2}" and stays so, because what has
    // been filled in isn't searched for places again.
    EXPECT_EQ(tr("order", "{2}", 2.5), "2.5 and {2}");
    // A place may occur twice. Those without an argument, {0} and {3}, stay visible and are noted
    // as missing.
    EXPECT_EQ(tr("twice", 7), "77{0}{3}");
    EXPECT_EQ(tr("hail"), "<font color='#01a6c9'>Hail</font> #lordname#, #1");
    texts.setLordName([] { return "#lordname# {1}"; });
    // The name holds both its own mark and a {1}, and neither is filled again, although "x" is
    // there to fill it.
    EXPECT_EQ(tr("hail", "x"), "<font color='#01a6c9'>Hail</font> #lordname# {1}, #1");
    EXPECT_EQ(tr("order", "<b=c>", "b").find('<'), std::string::npos) << "what a player wrote brings no markup";
    EXPECT_EQ(_TB("order", Markup{"<b=c>"}, "b"), "(b and <b=c>)");
    EXPECT_EQ(texts.tryGet("Ann"), "Ann");
    // There is no text under this key, so its number goes into refused_by_number, "No. {1}
    // failed".
    EXPECT_EQ(tr("msg_code_433"), "No. 433 failed");
    EXPECT_EQ(texts.tryGet("msg_code_433"), "No. 433 failed");
    EXPECT_EQ(tr(""), "");
    EXPECT_EQ(tr("nowhere"), "nowhere");
    // Each gap is listed once. The empty key, and "Ann" that was asked through tryGet, leave no
    // entry.
    EXPECT_THAT(texts.missing(), testing::ElementsAre("for {0} in twice", "for {3} in twice", "nowhere"));
}

TEST_F(LangManagerTest, wordsFollowTheirNumberAsTheLanguageHasIt)
{
    folder.write("more/texts/en/time.json",
                 R"({"days": "{1,plural,one{{1} day}other{{1} days}} for {2}", "open": "{1,plural,one{day}",
                     "spaced": "{1,plural, one{{1} day} other{{1} days} }"})");
    folder.write("more/texts/ru/time.json",
                 R"({"days": "{2}: {1,plural,one{{1} день}few{{1} дня}many{{1} дней}other{{1} дня}}"})");
    // A file that isn't JSON lies among the texts and must not disturb them.
    folder.write("more/texts/ru/glossary.md", "day: день");
    packs.open(folder / "more");
    // English has 1 as one and the rest as other. Russian goes by the last digits: 21 is one, 3 is
    // few, 11 is many and the fraction 1.5 is other. The second argument is "{1}", which must come
    // out unfilled.
    const std::tuple<const char*, std::string, const char*> cases[] = {
        {"en", "1", "1 day for {1}"},  {"en", "2", "2 days for {1}"}, {"en", "1.2k", "1.2k days for {1}"},
        {"ru", "21", "{1}: 21 день"},  {"ru", "3", "{1}: 3 дня"},     {"ru", "11", "{1}: 11 дней"},
        {"ru", "1.5", "{1}: 1.5 дня"},
    };
    for (const auto& [language, number, text] : cases) {
        const LangManager texts(packs, language);
        EXPECT_EQ(tr("days", number, "{1}"), text);
    }
    const LangManager texts(packs, "en");
    EXPECT_EQ(tr("open", 1), "{1,plural,one{day}") << "what never ends is shown as it is";
    EXPECT_EQ(tr("spaced", 2), "2 days");
}

TEST_F(LangManagerTest, thePercentSignStandsWhereTheLanguageWritesIt)
{
    folder.write("more/texts/en/lists.json", R"({"word_percent": "{1}%"})");
    folder.write("more/texts/tr/lists.json", R"({"word_percent": "%{1}"})");
    packs.open(folder / "more");
    using Percentages = std::vector<std::string>;
    // A number given as text keeps its digits, so "12.50" doesn't lose its zero. In Turkish the
    // minus stands before the sign: plain filling of "%{1}" would give "%-7.5" instead of "-%7.5".
    for (const auto& [language, shown] : {std::pair("en", Percentages{"20%", "12.50%", "-7.5%"}),
                                          std::pair("tr", Percentages{"%20", "%12.50", "-%7.5"})}) {
        const LangManager texts(packs, language);
        EXPECT_EQ((Percentages{inPercent(20), inPercent("12.50"), inPercent(-7.5)}), shown);
    }
}

TEST_F(LangManagerTest, picturesWithWordsComeInThePlayersLanguageOrInEnglish)
{
    folder.write("base/pictures.json", R"({
        "atlases": {"words": {"file": "words.png"}},
        "pictures": {"logo_de": {"atlas": "words", "frame": [0, 0, 1, 1], "size": [1, 1]}}})");
    folder.write("base/words.png", "");
    // The base was opened in the constructor, before these pictures were written, so it is opened
    // once more.
    packs.open(folder / "base");
    Workers workers;
    const Pictures pictures(packs, workers);
    const LangManager texts(packs, "de");
    EXPECT_EQ(trPicture("logo_%s"), "logo_de");
    // No guide exists in German, so the English name is given, without a look whether that picture
    // exists.
    EXPECT_EQ(trPicture("guide_%s.png"), "guide_en.png");
}

TEST(ConvertNumber, cutsLargeNumbersShort)
{
    // Below a thousand the fraction is cut, so 999.9 gives 999. Above it one decimal is rounded,
    // and the unit is chosen before the rounding: 999950 is 999.95k and becomes 1000.0k, not 1.0M.
    // G is the largest unit, and negative numbers aren't shortened.
    const std::pair<double, const char*> cases[] = {
        {0, "0"},          {999.9, "999"},  {1000, "1.0k"},    {1250, "1.2k"},   {1350, "1.4k"}, {999950, "1000.0k"},
        {1234567, "1.2M"}, {2.5e9, "2.5G"}, {1e12, "1000.0G"}, {-5000, "-5000"}, {-0.5, "0"}};
    for (const auto& [value, text] : cases)
        EXPECT_EQ(convertNumber(value), text);
    // Without a decimal the number is cut, since rounding 1.5 would give 2k.
    EXPECT_EQ(convertNumberWithOutPoint(1500), "1k");
}

}
