/*
 * Loads the build configuration from a pack into a writable folder, and the language table from
 * the shipped pack.
 */
#include "core/config.h"
#include "core/language.h"
#include "core/log.h"
#include "core/tables.h"

#include "places.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(BuildConfig, readsWhatDiffersAndMakesItsFolders)
{
    Log log({.quiet = true});
    TempFolder folder;
    Packs shipped;
    folder.write("pack/config.json",
                 R"({"PKG_VERSION": 1.1, "RES_SERVER_URL": "a", "LOCAL_RES_SERVER_URL": "b", "SKIP_GUIDE": true})");
    shipped.open(folder / "pack");
    const auto writable = folder / "new/place";
    BuildConfig config = loadBuildConfig(shipped, writable);
    // OPEN_RED_DOT isn't in the JSON, so its default stands beside the values that were read.
    EXPECT_TRUE(config.SKIP_GUIDE && config.OPEN_RED_DOT);
    EXPECT_EQ(config.RES_SERVER_URL, "a");
    EXPECT_EQ(config.VERSION.bigVersion, 1.1);
    EXPECT_EQ(config.VERSION.protocol_version, "protocol_01");
    EXPECT_EQ(config.UPDATE_STORAGE_PATH, writable / "update/1.1");
    for (const char* name : {"update/1.1", "update/BigPackage", "update/_sprite"})
        EXPECT_TRUE(std::filesystem::is_directory(writable / name)) << name;

    // The marker's presence is enough, as the file is empty: the local address then replaces the
    // usual one.
    folder.write("new/place/__useLocalResURL", "");
    // A version that isn't a number falls back to the default, so the update folder is named 1.08.
    // The pack needs no reopening for the changed file to be read.
    folder.write("pack/config.json", R"({"PKG_VERSION": "new"})");
    config = loadBuildConfig(shipped, writable);
    EXPECT_EQ(config.RES_SERVER_URL, config.LOCAL_RES_SERVER_URL);
    EXPECT_EQ(config.UPDATE_STORAGE_PATH, writable / "update/1.08");
}

TEST(Language, theTableNamesEachInItsOwnWords)
{
    Packs packs;
    packs.open(shippedPack());
    Tables tables(packs);
    EXPECT_EQ(tables.get<Language>().size(), 32u);
    EXPECT_EQ(tables.get<Language>().at("de").name, "Deutsch");
}

}
