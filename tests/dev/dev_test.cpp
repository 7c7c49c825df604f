/*
 * Tries the developers' tools on real files in a temporary folder and with a real command. Sheets
 * become JSON tables, pictures and their frame lists are renamed and moved, and texts of a
 * language are compared with the English ones. Each test writes its input, runs the tool and reads
 * the result back from the disk.
 */
#include "core/errors.h"
#include "core/files.h"
#include "csv_to_table.h"
#include "os_files.h"
#include "temp_folder.h"
#include "translations.h"

#include <gtest/gtest.h>

namespace vq::dev
{
namespace
{

TEST(DevTools, turnASheetIntoATableInTheOrderOfItsIds)
{
    TempFolder folder;
    // The row without an id and the blank one are left out, as is the column what. An empty cell
    // gives "" or 0, but the row of 9 ends early and so gets no such fields.
    folder.write("csv/hero.csv", "ID,名称,3星统率成长,what,生命\r\n1001,,2.5,x,\r\n,skipped\r\n\r\n9, Ann \r\n");
    CsvToTable::getPaths(folder / "csv", "he", folder.path());
    const std::string table = readFile(folder / "hero.json");
    EXPECT_EQ(Value::parse(table), Value::parse(R"({"9": {"id": 9, "name": "Ann"},
        "1001": {"id": 1001, "name": "", "grow_cmd_3": 2.5, "hp": 0}})"));
    // Comparing parsed values says nothing of order, so the text itself is searched: 9 comes
    // before 1001 by number, not as in the sheet or the alphabet.
    EXPECT_LT(table.find("Ann"), table.find("1001"));
}

TEST(DevTools, renamePicturesAndFramesAndLoseNoFile)
{
    TempFolder folder;
    folder.write("in/old_1.png", "1");
    folder.write("in/old.txt", "");
    // The word threshold contains old as well, and has to stay as it is.
    folder.write("in/deep/old.plist", "<key>a_old_1.png</key><key>threshold</key>");
    changenameEx({{"old", "new"}}, folder / "in");
    EXPECT_TRUE(exists(folder / "in/new_1.png") && exists(folder / "in/old.txt"));
    EXPECT_EQ(readFile(folder / "in/deep/new.plist"), "<key>a_new_1.png</key><key>threshold</key>");

    // new_1.png is there already, so renaming onto it has to fail and leave the first picture's
    // "1" untouched.
    folder.write("in/old_1.png", "2");
    EXPECT_THROW(changename(folder / "in/old_1.png", "old", "new"), Error);
    EXPECT_THROW(movefile(folder / "in", folder / "in/deep"), Error);
    movefile(folder / "in", folder / "out");
    EXPECT_EQ(readFile(folder / "out/new_1.png"), "1");
    EXPECT_FALSE(exists(folder / "in"));
}

TEST(DevTools, knowWhatALanguageLacks)
{
    TempFolder folder;
    const auto lacking = [&] {
        std::string all;
        for (const auto& text : untranslated(folder.path(), "de"))
            all += text.key + ":" + text.reason + " ";
        return all;
    };
    folder.write("texts/en/a.json", R"({"claim": "Claim", "hero_name_H1": "Edric", "no": "No", "yes": "Yes"})");
    folder.write("texts/de/a.json", R"({"claim": "Claim", "hero_name_H1": "Edric", "yes": "Ja"})");
    folder.write("texts/de/glossary.md", "claim: abholen");
    // Nothing has been marked yet, so even the translated yes counts as older. English means that
    // the text equals the English one.
    EXPECT_EQ(lacking(), "claim:English hero_name_H1:English no:missing yes:older ");
    markTranslated(folder.path(), "de", {"hero_name_"});
    EXPECT_EQ(lacking(), "claim:English no:missing ");
    folder.write("texts/en/a.json", R"({"claim": "Claim", "hero_name_H1": "Edric", "yes": "Aye"})");
    EXPECT_EQ(lacking(), "claim:English yes:older ");
    folder.write("texts/de/a.json", R"({"claim": "Abholen", "hero_name_H1": "Edric", "yes": "Jawohl"})");
    markTranslated(folder.path(), "de", {});
    EXPECT_EQ(lacking(), "") << "a name once agreed on stays one";
}

TEST(DevTools, passEachWordAsOneArgument)
{
    EXPECT_EQ(executeEx({"test", "a b; true", "=", "a b; true"}), 0);
    // Pasted into a shell line, the part after the semicolon would run as a command of its own and
    // turn this 1 into 0.
    EXPECT_EQ(executeEx({"test", "a", "=", "b; true"}), 1);
}

}
}
