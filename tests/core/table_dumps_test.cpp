/*
 * Checks that records can be dumped as Lua or Python text and that Lua dumps can be loaded again.
 * Loading goes through an entry of LocalData and adds to a target that may hold values already.
 */
#include "core/errors.h"
#include "core/files.h"
#include "core/local_data.h"
#include "core/table_dumps.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

TEST(TableDumps, writeBothFormsWithTheChosenKeys)
{
    const TempFolder folder;
    const Value record{{"a", {{"list", {2.0, true}}}}, {"b", "left out"}};
    // Only top-level keys named here are written, so "b" is dropped, and "absent", which the
    // record lacks, is passed over.
    const DumpKeys keys{{"a", "absent"}};
    EXPECT_EQ(readFile(saveTableDataToFile(folder.path(), "x.y", record, keys)),
              "local x_y = {\n\t[\"a\"] = {\n\t\t[\"list\"] = {\n\t\t\t[1] = 2,\n\t\t\t[2] = "
              "true,\n\t\t},\n\t},\n}\n\nreturn x_y");
    // The dot becomes an underscore in both the variable and the file name, before the ending is
    // added.
    saveTableDataToJsonFile(folder.path(), "usedInfo.py", {{"n", 2.5}});
    EXPECT_EQ(readFile(folder / "usedInfo_py.py"), "usedInfo_py = {\n\t\"n\" : 2.5,\n}\n\n");

    // A blank key is refused before a file is left behind.
    EXPECT_THROW(saveTableDataToFile2(folder / "blank", {{" ", 1}}), Error);
    EXPECT_FALSE(std::filesystem::exists(folder / "blank"));
    EXPECT_FALSE(saveTableDataToFile2(folder / "usedInfo_py.py/below", record));
}

TEST(TableDumps, comeBackWholeOrNotAtAll)
{
    const TempFolder folder;
    LocalData local(folder / "local.db");
    // The key "1" must return as a name, not as a place in a list.
    const Value record{{"words", "a \"b\", [c]\n"}, {"deep", {{"list", {1, -2.5, false}}, {"1", "one"}}}};
    const std::string dump = readFile(saveTableDataToFile(folder.path(), "t", record));
    const auto load = [&](const std::string& text) {
        local.writeData("dump", text);
        // The entry "own" shows that a load, even a failed one, leaves what was there.
        Value target{{"own", 1}};
        loadDataFromFile(local, "dump", target);
        EXPECT_EQ(target.erase("own"), 1u);
        return target;
    };
    EXPECT_EQ(load(dump), record);
    for (const std::string& broken :
         {dump.substr(0, dump.size() / 2), std::string("{ [1] = run(), }"), std::string("no")})
        EXPECT_TRUE(load(broken).empty()) << broken;
}

}
}
