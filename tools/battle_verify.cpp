#include "core/files.h"
#include "core/table_files.h"
#include "places.h"
#include "sim/battle.h"

#include <algorithm>
#include <cstdio>

// battle-verify FILE [TABLES]: fights the battle whose start data the file holds, and prints its record. The tables are
// the game's own, or those of another folder.

using namespace vq;

int main(int count, char** arguments)
{
    if (count != 2 && count != 3) {
        fmt::print(stderr, "battle-verify FILE [TABLES]\n");
        return 2;
    }
    try {
        const sim::BattleTables tables(tablesIn(count == 3 ? arguments[2] : inSource("content/tables")));
        fmt::print("{}\n", sim::verification(tables, Value::parse(readFile(arguments[1]))));
    } catch (const std::exception& error) {
        // One line, whatever names the file holds.
        std::string text = error.what();
        std::replace_if(
            text.begin(), text.end(), [](unsigned char c) { return c < ' ' || c == 127; }, ' ');
        fmt::print(stderr, "{}: {}\n", arguments[1], text);
        return 2;
    }
}
