/*
 * Stacks folders and archives as packs and reads files and tables through them. A pack opened
 * later lies above the earlier ones and wins for a name that both hold; when its entry can't be
 * unpacked or its table can't be read, the one below serves instead. Archives are written properly
 * first and then altered byte by byte with forge.
 */
#include "core/log.h"
#include "core/tables.h"

#include "archive.h"
#include "temp_folder.h"

#include <atomic>
#include <thread>

namespace vq
{

namespace
{

struct Item {
    static constexpr auto table = "item";
    int price = 0;
    static void fields(auto& f) { f("price", &Item::price, needed); }
};

// Replaces bytes of the file wherever they stand: names and sizes stand twice in an archive.
void forge(const std::filesystem::path& file, const std::string& from, const std::string& to)
{
    std::string bytes = readFile(file);
    // A failed ASSERT leaves only this function; the test that called it goes on.
    ASSERT_NE(bytes.find(from), std::string::npos);
    // Going on behind the replacement keeps the search from finding its own output again.
    for (std::size_t at = 0; (at = bytes.find(from, at)) != std::string::npos; at += to.size())
        bytes.replace(at, from.size(), to);
    replaceFile(file, bytes);
}

}

class PacksTest : public testing::Test
{
protected:
    Log log{{.quiet = true}};
    TempFolder folder;
    Packs packs;
};

TEST_F(PacksTest, theUpperPackWins)
{
    folder.write("shipped/texts/en.json", "shipped");
    folder.write("shipped/texts/de.json", "shipped");
    folder.write("shipped/logo.png", "shipped");
    // "texts/" is the entry of a directory and doesn't turn up in the list below.
    writeArchive(folder / "later.zip", {{"texts/", ""}, {"texts/en.json", "later"}, {"texts/th.json", "later"}});
    std::filesystem::create_directories(folder / "update");
    for (const char* place : {"shipped", "later.zip", "update"})
        EXPECT_TRUE(packs.open(folder / place));
    EXPECT_FALSE(packs.open(folder / "none"));

    EXPECT_EQ(packs.read("texts/en.json"), "later");
    EXPECT_EQ(packs.read("texts/de.json"), "shipped");
    EXPECT_EQ(packs.read("texts/fr.json"), std::nullopt);
    EXPECT_EQ(packs.list("texts/"), (std::vector<std::string>{"texts/de.json", "texts/en.json", "texts/th.json"}));

    // A folder's names are taken in when it is opened, so the new file is found only after opening
    // it again.
    folder.write("update/texts/th.json", "updated");
    EXPECT_EQ(packs.read("texts/th.json"), "later");
    EXPECT_TRUE(packs.open(folder / "update"));
    EXPECT_EQ(packs.read("texts/th.json"), "updated");
    folder.write("shipped/texts/th.json", "shipped");
    EXPECT_TRUE(packs.open(folder / "shipped"));
    EXPECT_EQ(packs.read("texts/th.json"), "updated") << "a pack that is opened anew stays where it stands";
}

TEST_F(PacksTest, noNameLeadsOut)
{
    folder.write("secret", "a");
    folder.write("pack/a", "b");
    ASSERT_TRUE(packs.open(folder / "pack"));
    // An absolute path, which must not be read although the file exists. "./a" is refused as well,
    // though it would stay inside the pack.
    const std::string outside = folder / "secret";
    for (const char* name : {"../secret", "./a", outside.c_str(), ""})
        EXPECT_FALSE(packs.has(name) || packs.read(name)) << name;
}

TEST_F(PacksTest, brokenAndHostileArchivesGiveWay)
{
    const std::string text(1000, 'x');
    // 1000 is 0x03e8, written with the lowest byte first. The list of characters keeps the zeros,
    // at which a plain literal would end.
    const std::string size = {'\xe8', '\x03', '\0', '\0'}; // as an archive writes 1000
    folder.write("shipped/a", "shipped");
    ASSERT_TRUE(packs.open(folder / "shipped"));

    const auto archive = folder / "a.zip";
    writeArchive(archive, {{"a", text}, {"b", text}});
    forge(archive, "b", "a");
    EXPECT_FALSE(packs.open(archive)) << "a name stands once";
    // An archive's directory stands at its end, so the first 40 bytes alone can't be opened.
    replaceFile(archive, readFile(archive).substr(0, 40));
    EXPECT_FALSE(packs.open(archive));

    // The forged sizes are 999, 1001 and 0x7f000000, about 2.1 billion, for a text of 1000 bytes.
    const std::pair<std::string, const char*> sizes[] = {
        {{'\xe7', '\x03', '\0', '\0'}, "unpacks to more than it says"},
        {{'\xe9', '\x03', '\0', '\0'}, "unpacks to less than it says"},
        {{'\0', '\0', '\0', '\x7f'}, "is larger than anything we read"},
    };
    for (const auto& [forged, what] : sizes) {
        writeArchive(archive, {{"a", text}});
        ASSERT_TRUE(packs.open(archive));
        EXPECT_EQ(packs.read("a"), text);
        forge(archive, size, forged);
        // The archive still opens, as its names are in order. The wrong size matters when "a" is
        // read, and the shipped file is given instead.
        ASSERT_TRUE(packs.open(archive));
        EXPECT_EQ(packs.read("a"), "shipped") << what;
    }
}

TEST_F(PacksTest, manyThreadsReadAtOnce)
{
    std::vector<std::pair<std::string, std::string>> entries;
    // Each entry is filled with its own letter, so bytes from another thread's entry would show in
    // the comparison.
    for (char name = 'a'; name <= 'h'; ++name)
        entries.push_back({{name}, std::string(50000, name)});
    writeArchive(folder / "pack.zip", entries);
    ASSERT_TRUE(packs.open(folder / "pack.zip"));
    std::atomic<int> good = 0;
    {
        std::vector<std::jthread> readers;
        for (const auto& entry : entries)
            readers.emplace_back([&] {
                for (int i = 0; i < 50; ++i)
                    good += packs.read(entry.first) == entry.second;
            });
        // Opening the pack anew while it is being read must not disturb the readers.
        EXPECT_TRUE(packs.open(folder / "pack.zip"));
    }
    // The threads have joined at the end of the block: 8 entries read 50 times each make 400.
    EXPECT_EQ(good, 400);
}

TEST_F(PacksTest, aBrokenTableGivesWayToTheShippedOne)
{
    folder.write("shipped/tables/item.json", R"({"D": {"price": 5}})");
    // The price is a text where a number is needed, so the whole table is passed over for the
    // shipped one. The hero table is cut short and has none below it, so asking for it throws.
    folder.write("update/tables/item.json", R"({"D": {"price": "six"}})");
    folder.write("update/tables/hero.json", R"({"H1": )");
    packs.open(folder / "shipped");
    packs.open(folder / "update");
    Tables tables(packs);
    const Table<Item>& items = tables.get<Item>();
    EXPECT_EQ(items.at("D").price, 5);
    // Asking by name gives the very same table, not a second one.
    EXPECT_EQ(&tables.get<Item>("item"), &items);
    EXPECT_THROW(tables.get<Item>("hero"), DataError);
    EXPECT_THROW(tables.get<Item>("none"), DataError);
}

}
