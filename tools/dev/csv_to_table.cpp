/*
 * Turns sheets of comma-separated text into JSON tables. getPaths picks the sheets of a folder and
 * hands each to loadMsgFormCSVFile, which has rowsOf build the rows in memory and then writes them
 * in the order of their ids. Chinese headings become field names through one fixed map, and a
 * column whose heading isn't in it is reported and left out. compareWithCSVFiles stands apart and
 * changes nothing.
 */
#include "csv_to_table.h"

#include "core/errors.h"
#include "core/files.h"

#include <ranges>
#include <regex>
#include <set>

namespace vq::dev::CsvToTable
{

namespace
{

using Fields = std::map<std::string, std::string, std::less<>>;

// An empty cell in these stays an empty text, where one in any other field becomes 0.
const std::set<std::string> textFields{"name", "type", "tra", "atk_type"};

// By heading.
Fields allFields()
{
    const Fields growing{{"体质", "con"}, {"力量", "str"}, {"智力", "inte"}, {"统率", "cmd"}, {"防御", "def"}};
    Fields fields{
        {"ID", "id"},          {"名称", "name"},      {"职业", "type"},      {"生命", "hp"},
        {"物理攻击", "p_atk"}, {"物理防御", "p_def"}, {"魔法攻击", "m_atk"}, {"魔法防御", "m_def"},
        {"神圣攻击", "h_atk"}, {"命中率", "hit"},     {"闪避", "dodge"},     {"暴击", "crit"},
        {"抗暴击", "r_crit"},  {"格挡", "aegis"},     {"破格挡", "i_aegis"}, {"攻击类型", "atk_type"},
        {"攻击距离", "h_ran"}, {"攻击路线", "v_ran"}, {"攻击间隔", "a_spd"}, {"移动速度", "m_spd"},
        {"弹道", "tra"},       {"技能1", "skill1"},
    };
    for (const auto& [heading, name] : growing) {
        fields[heading] = name;
        // For example, "3星力量成长" becomes grow_str_3.
        for (int star = 1; star <= 5; ++star)
            fields[fmt::format("{}星{}成长", star, heading)] = fmt::format("grow_{}_{}", name, star);
    }
    return fields;
}

// The pieces point into the text, which must outlive them. An empty text gives no pieces at all,
// but two commas in a row give an empty one between them.
std::vector<std::string_view> split(std::string_view text, char sign)
{
    std::vector<std::string_view> pieces;
    for (const auto piece : std::views::split(text, sign))
        pieces.emplace_back(piece.begin(), piece.end());
    return pieces;
}

std::string_view trim(std::string_view text)
{
    constexpr std::string_view blanks = " \t\r\n";
    const std::size_t from = text.find_first_not_of(blanks);
    return from == text.npos ? "" : text.substr(from, text.find_last_not_of(blanks) - from + 1);
}

// A number where the text reads as one.
Value checkNumber(std::string_view text)
{
    // Parsing without exceptions gives a value that is no number when the text isn't JSON. So "12"
    // becomes 12, while "007" and "true" stay text.
    const Value read = Value::parse(text, nullptr, false);
    return read.is_number() ? read : Value(text);
}

Value rowOf(const std::vector<std::string_view>& headings, const std::vector<std::string_view>& cells)
{
    static const Fields fields = allFields();
    Value row{{"id", checkNumber(trim(cells.front()))}};
    // The first column is the id whatever its heading. Cells beyond the headings are ignored, and
    // fields missing at the end of a short row are not set.
    for (std::size_t i = 1; i < std::min(cells.size(), headings.size()); ++i) {
        const auto field = fields.find(trim(headings[i]));
        if (field == fields.end())
            fmt::print("can not find attibute, {}\n", trim(headings[i]));
        else if (cells[i].empty() && !textFields.contains(field->second))
            row[field->second] = 0;
        else
            row[field->second] = checkNumber(trim(cells[i]));
    }
    return row;
}

}

Value rowsOf(std::string_view sheet)
{
    Value rows = Value::object();
    const auto lines = split(sheet, '\n');
    for (std::string_view line : lines | std::views::drop(1)) {
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        // Lines without an id, such as the empty one after the last line break, are skipped. When
        // an id comes twice, the later row replaces the earlier.
        if (const auto cells = split(line, ','); !cells.empty() && !trim(cells.front()).empty())
            rows[std::string(trim(cells.front()))] = rowOf(split(lines.front(), ','), cells);
    }
    return rows;
}

void loadMsgFormCSVFile(const std::filesystem::path& sheet, const std::filesystem::path& tables)
{
    fmt::print("filename = {}\n", sheet.string());
    require(std::filesystem::is_directory(tables), "the path to save to cannot be found");
    const Value rows = rowsOf(readFile(sheet));
    // Sorted by the id's value, so that 2 comes before 10, which as texts would stand the other
    // way round. A multimap also keeps ids that differ as text but are equal as numbers, such as 1
    // and 1.0.
    std::multimap<Value, std::string> byId;
    for (const auto& [id, row] : rows.items())
        byId.emplace(row.at("id"), fmt::format("  {}: {}", Value(id).dump(), row.dump()));
    replaceFile(tables / sheet.filename().replace_extension(".json"),
                fmt::format("{{\n{}\n}}\n", fmt::join(byId | std::views::values, ",\n")));
}

void getPaths(const std::filesystem::path& folder, const std::string& pattern, const std::filesystem::path& tables)
{
    const std::regex wanted(pattern);
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (entry.path().extension() == ".csv" && std::regex_search(entry.path().filename().string(), wanted))
            loadMsgFormCSVFile(entry.path(), tables);
}

void compareWithCSVFiles(const std::string& a, const std::string& b)
{
    // Compares byte by byte, so different line ends count as a difference too.
    require(readFile(a + ".csv") == readFile(b + ".csv"), "csv is not same!!");
    fmt::print("csv is same\n");
}

}
