/*
 * Checks the formulas, the curves that write many table rows as one pattern, and the reading of
 * tables from several packs. Formulas stand in braces within a curve, and the rows worked out from
 * them are ordinary table rows. Wrong formulas and curves throw DataError, while a wrong table
 * file in an update gives way to the shipped one.
 */
#include "core/formula.h"
#include "core/table_files.h"
#include "core/tables.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

Value withLevelFive(std::string_view formula)
{
    // "lv" is 5 and every other name stands for the list of "a" and "b".
    return workOutFormula(formula, [](std::string_view name) { return name == "lv" ? Value(5) : Value({"a", "b"}); });
}

TEST(Formula, isWorkedOut)
{
    // Powers group from the right and bind before the minus: -(2 ^ 2) + 2 ^ 9 = 508. line() at 5
    // lies half-way between (3, 10) and (7, 30), giving 20, and goes on past its last point,
    // giving 10 + 4 * 10 = 50. curve() grows by equal factors, so half-way from 10 to 1000 is 100.
    // pick() counts from 1 and wraps round: 5 of two is the first, 0 of three the last.
    const std::pair<const char*, Value> cases[] = {
        {"1 + 2 * lv - 4 / 2 - 1", 8},
        {"-2 ^ 2 + 2 ^ 3 ^ 2", 508},
        {"(lv - 1) % 3 ", 1},
        {"lv >= 5 && lv != 6 || 0", true},
        {"nice(1250) + nice(7.4)", 1307},
        {"line(lv, 1, 0, 3, 10, 7, 30)", 20},
        {"line(lv, 1, 10, 2, 20)", 50},
        {"round(curve(lv, 1, 10, 9, 1000))", 100},
        {"if(lv > 5, 1)", nullptr},
        {"if(lv == 5, 'five', 0)", "five"},
        {"pick(lv, list)", "a"},
        {"pick(0, 1, 2, max(3, lv))", 5},
    };
    for (const auto& [formula, result] : cases)
        EXPECT_EQ(withLevelFive(formula), result) << formula;
    // The long run of brackets has to end in an error, not in an exhausted stack.
    for (const std::string& wrong : std::vector<std::string>{"1 +", "(1", "1 2", "1 / 0", "sin(1)", "pick('nan', 1)",
                                                             "list + 1", "'a", std::string(9999, '(')})
        EXPECT_THROW(withLevelFive(wrong), DataError) << wrong;
}

TEST(TableFiles, aCurveStandsForItsRowsAndExceptionsLieOverIt)
{
    // "kind good" steps through pairs, so two pairs and two levels make four rows. At level 2 half
    // is 20 and all is 40, although all is written first. At level 1 the if() gives null and that
    // price is left out. B7_1 then overrides one price, null removes B8_1, and B9_1 has no "for",
    // so its braces stay text.
    const Value rows = workOutCurves(Value::parse(R"({
      "{kind}_{lv}": { "for": { "kind good": [["B7", "W"], ["B8", "S"]], "lv": { "from": 1, "to": 2 } },
                       "let": { "all": "{half * 2}", "half": "{lv * 10}" },
                       "name": "name_{kind}", "price": { "G": "{all}", "{good}": "{if(lv > 1, half)}" } },
      "B7_1": { "price": { "G": 0 } }, "B8_1": null, "B9_1": { "name": "{as it stands}" } })"));
    EXPECT_EQ(rows, Value::parse(R"({
      "B7_1": { "name": "name_B7", "price": { "G": 0 } }, "B7_2": { "name": "name_B7", "price": { "G": 40, "W": 20 } },
      "B8_2": { "name": "name_B8", "price": { "G": 40, "S": 20 } }, "B9_1": { "name": "{as it stands}" } })"));

    // Refused are an id that doesn't vary with its "for", an unknown name, a name defined by
    // itself and a range far too long to write out.
    for (const char* wrong : {R"({"A": {"for": {"n": [1, 2]}}})", R"({"A{n}": {"for": {"n": [1]}, "x": "{m}"}})",
                              R"({"A{n}": {"for": {"n": [1]}, "let": {"m": "{m + 1}"}, "x": "{m}"}})",
                              R"({"A{n}": {"for": {"n": {"from": 1, "to": 2000000000}}}})"})
        EXPECT_THROW(workOutCurves(Value::parse(wrong)), DataError) << wrong;
}

struct Priced {
    int price = 0;
    static void fields(auto& f) { f("price", &Priced::price); }
};

TEST(TableFiles, eachFileOfATableIsUpdatedByItself)
{
    const TempFolder folder;
    folder.write("shipped/tables/item.json", R"({"A": {"price": 1}})");
    folder.write("shipped/tables/item/city.json", R"({"B": {"price": 2}})");
    folder.write("shipped/tables/item/lord.json", R"({"C": {"price": 3}})");
    folder.write("shipped/tables/item_sell.json", R"({"D": {"price": 4}})");
    // Nested so deeply that the file is refused, which leaves the shipped A at 1.
    folder.write("update/tables/item.json", R"({"A": )" + std::string(200000, '[') + std::string(200000, ']') + "}");
    folder.write("update/tables/item/city.json", R"({"B": {"price": 20}})");
    folder.write("update/tables/item/lord.json", R"({"A": {"price": 30}})"); // not its own row
    Packs packs;
    packs.open(folder / "shipped");
    // The pack opened later takes precedence, so the order of these two calls matters.
    packs.open(folder / "update");
    Tables tables(packs);
    std::string seen;
    for (const auto& [id, row] : tables.get<Priced>("item"))
        seen += fmt::format("{}{} ", id, row.price);
    // The item folder's files join item.json, but item_sell is a table of its own. Only the city
    // file's update counts, as the lord file's would bring a row belonging to another file.
    EXPECT_EQ(seen, "A1 B20 C3 ");
}

}

}
