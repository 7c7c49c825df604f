/*
 * Writes records as nested script or Python-like text and reads the script form back as data. The
 * body of both forms comes from entries, by recursion; the save functions wrap it and pass it to
 * write, which logs a failure instead of throwing. DumpReader goes the other way, with one view
 * that shrinks as signs are consumed, and loadDataFromFile copies its result into a target.
 */
#include "core/table_dumps.h"

#include "core/files.h"
#include "core/local_data.h"
#include "core/log.h"

#include <algorithm>

namespace vq
{

namespace
{

constexpr std::string_view blanks = " \t\r\n";
constexpr int deepest = 64;

// What stands before and after a key.
struct Form {
    const char* open;
    const char* close;
};
constexpr Form script{"[", "] = "}, jsonLike{"", " : "};

// Floats get 14 significant digits, so 0.1 + 0.2 is written as 0.3, and 2.0 as 2, which reads back
// as an integer. Broken UTF-8 in a text is replaced, because dump would throw at it otherwise.
std::string literal(const Value& value)
{
    if (value.is_number_float())
        return fmt::format("{:.14g}", value.get<double>());
    return value.dump(-1, ' ', false, Value::error_handler_t::replace);
}

std::string entries(const Value& record, Form form, const DumpKeys& keys, std::size_t depth = 1)
{
    const std::string tabs(depth, '\t');
    std::string text;
    int place = 0;
    for (const auto& [key, value] : record.items()) {
        // Counted before anything is left out, so items keep their places: [5, null, 7] gives [1]
        // = 5 and [3] = 7, which reads back as a record and not as a list.
        ++place;
        if (value.is_null() || (keys && std::ranges::count(*keys, key) == 0))
            continue;
        require(key.find_first_not_of(blanks) != std::string::npos, "key is empty!");
        text += tabs + form.open + (record.is_array() ? literal(place) : literal(key)) + form.close;
        text += value.is_structured() ? "{\n" + entries(value, form, {}, depth + 1) + tabs + "}" : literal(value);
        text += ",\n";
    }
    return text;
}

bool write(const std::filesystem::path& file, const std::string& text)
{
    try {
        replaceFile(file, text);
        return true;
    } catch (const std::exception& error) {
        printError("can't write {}: {}", file.string(), error.what());
        return false;
    }
}

// Reads the record of a dump as data; nothing else in its text means anything.
class DumpReader
{
public:
    explicit DumpReader(std::string_view text) : rest_(text.substr(std::min(text.find('{'), text.size()))) {}

    // What has no keys is a list, and so is what counts up from 1.
    Value record(int depth = 0)
    {
        // The outermost record has depth 0, so 64 levels pass and the next one throws before the
        // recursion can use up the stack.
        require(depth < deepest, "a dump is nested too deep");
        expect('{');
        // Whether this is a list shows only at the end, so both are filled; the first key that
        // isn't its own place stops the list for good.
        Value read = Value::object(), list = Value::array();
        bool isList = true;
        for (std::size_t place = 1; next() != '}'; ++place) {
            const Value key = keyOr(place);
            const Value value = next() == '{' ? record(depth + 1) : plain();
            if (next() != '}')
                expect(',');
            read[key.is_string() ? key.get<std::string>() : key.dump()] = value;
            isList = isList && key == place;
            if (isList)
                list.push_back(value);
        }
        expect('}');
        return isList && !list.empty() ? list : read;
    }

private:
    // Skips blanks and shows the next sign without taking it. Afterwards rest_ begins at that
    // sign, which the callers rely on when they slice it.
    char next()
    {
        rest_.remove_prefix(std::min(rest_.find_first_not_of(blanks), rest_.size()));
        require(!rest_.empty(), "a dump is cut off");
        return rest_.front();
    }

    void expect(char sign)
    {
        require(next() == sign, fmt::format("a dump lacks a {}", sign));
        rest_.remove_prefix(1);
    }

    // What stands before the next value, as `["name"] =` or `name =`; without either it is the item of this place.
    Value keyOr(std::size_t place)
    {
        if (next() == '[') {
            expect('[');
            const Value key = plain();
            expect(']');
            expect('=');
            return key;
        }
        const auto isInName = [](unsigned char sign) { return std::isalnum(sign) || sign == '_'; };
        const auto end = std::ranges::find_if_not(rest_, isInName);
        const std::string_view name(rest_.begin(), end), behind(end, rest_.end());
        const std::size_t sign = std::min(behind.find_first_not_of(blanks), behind.size());
        // A bare word without = is a value, such as true. The view hasn't moved yet, so plain
        // reads the word again from its start.
        if (name.empty() || !behind.substr(sign).starts_with('='))
            return place;
        rest_ = behind.substr(sign + 1);
        return std::string(name);
    }

    // A text, a number, true or false.
    Value plain()
    {
        std::size_t end = 1;
        if (next() == '"') {
            // An escape counts as two signs, so an escaped quote doesn't end the text.
            while (end < rest_.size() && rest_[end] != '"')
                end += rest_[end] == '\\' ? 2 : 1;
            ++end;
        } else {
            end = rest_.find_first_of(",][{}");
        }
        // At least a closing brace follows a value, so one that reaches the end of the text is cut
        // off.
        require(end < rest_.size() && end > 0, "a dump lacks a value");
        return Value::parse(std::exchange(rest_, rest_.substr(end)).substr(0, end));
    }

    std::string_view rest_;
};

}

std::string tableDataText(const std::string& name, const Value& record, const DumpKeys& keys)
{
    return fmt::format("local {0} = {{\n{1}}}\n\nreturn {0}", name, entries(record, script, keys));
}

std::filesystem::path saveTableDataToFile(const std::filesystem::path& folder, std::string name, const Value& record,
                                          const DumpKeys& keys)
{
    std::ranges::replace(name, '.', '_');
    const auto file = folder / (name + ".table");
    write(file, tableDataText(name, record, keys));
    return file;
}

bool saveTableDataToFile2(const std::filesystem::path& file, const Value& record, const DumpKeys& keys)
{
    return write(file, tableDataText("t", record, keys));
}

std::filesystem::path saveTableDataToJsonFile(const std::filesystem::path& folder, std::string name,
                                              const Value& record, const DumpKeys& keys)
{
    std::ranges::replace(name, '.', '_');
    const auto file = folder / (name + ".py");
    write(file, fmt::format("{} = {{\n{}}}\n\n", name, entries(record, jsonLike, keys)));
    return file;
}

Value readTableData(std::string_view text)
{
    return DumpReader(text).record();
}

void loadDataFromFile(const LocalData& local, std::string_view key, Value& target)
{
    const Value stored = local.getData(key);
    if (!stored.is_string())
        return;
    guard("dump", [&] {
        // The dump is read to its end before the first entry is copied, so an error in the middle
        // can't leave target half changed.
        const Value read = readTableData(stored.get_ref<const std::string&>());
        int place = 0;
        // Items of a list go in under "1", "2" and so on; keys that target has already are
        // overwritten, and its others stay.
        for (const auto& [key, value] : read.items())
            target[read.is_array() ? std::to_string(++place) : key] = value;
        printInfo("load {} succeed!", key);
    });
}

}
