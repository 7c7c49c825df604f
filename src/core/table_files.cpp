/*
 * Builds tables from JSON files: curves are expanded into rows, written rows are laid over them,
 * the files are merged, and an amending file comes on top. For a row with `for`, workOutCurves
 * makes a Curve, which steps through the loops, sets named_ and adds one row for each combination.
 * Braces are replaced by fill and workOut through formula and lookUp, which calls workOut again
 * for a `let` name.
 */
#include "core/table_files.h"

#include "core/formula.h"
#include "core/parsing.h"
#include "core/record.h"

#include <sstream>

namespace vq
{

namespace
{

constexpr std::size_t mostRows = 200'000; // of one file: more is a slip in a range

// One row with `for`, and the rows that it stands for.
class Curve
{
public:
    // Keeps references to the id and the rows, so both must outlive the object. The row is a copy,
    // since `for` and `let` are cut out of it to leave the template.
    Curve(const std::string& id, Value row, Value& rows) : id_(id), rows_(rows)
    {
        for (const auto& [names, values] : row["for"].items())
            loops_.push_back({wordsOf(names), values.is_object() ? range(values) : values});
        lets_ = row.value("let", Value::object());
        for (const auto& [name, written] : lets_.items())
            if (written.is_array() && written.dump().find('{') == std::string::npos) // the same for all rows
                named_[name] = workOut(written);
        row.erase("for");
        row.erase("let");
        row_ = std::move(row);
    }

    // Each depth sets the names of one loop and goes on to the next; past the last loop the row is
    // made. Two kinds and 30 levels give 60 rows.
    void addRows(std::size_t depth = 0)
    {
        if (depth == loops_.size())
            return addRow();
        const auto& [names, values] = loops_[depth];
        for (const Value& value : values) {
            if (names.size() > 1)
                record::needLength(value, names.size(), {nullptr, "for"});
            for (std::size_t i = 0; i < names.size(); ++i)
                named_[names[i]] = names.size() > 1 ? value[i] : value;
            addRows(depth + 1);
        }
    }

private:
    struct Loop {
        std::vector<std::string> names;
        Value values;
    };

    static std::vector<std::string> wordsOf(const std::string& text)
    {
        std::istringstream stream(text);
        return {std::istream_iterator<std::string>(stream), {}};
    }

    static Value range(const Value& ends)
    {
        const std::int64_t from = readRecord<int>(ends.at("from")), to = readRecord<int>(ends.at("to")),
                           step = readRecord<int>(ends.value("step", Value(1)));
        // Checked before the list is built, as a step of 0 would go on for ever. Ends in the wrong
        // order give an empty list and so no rows; 64 bits keep the difference of two ints from
        // overflowing.
        if (step < 1 || (to - from) / step > std::int64_t(mostRows))
            throw DataError("a range has no end");
        Value values = Value::array();
        for (std::int64_t value = from; value <= to; value += step)
            values.push_back(value);
        return values;
    }

    void addRow()
    {
        // What `let` names may depend on the loops' current values, so the results of the last row
        // have to go before the id is filled.
        worked_.clear();
        const std::string id = fill(id_);
        if (rows_.contains(id) || rows_.size() >= mostRows)
            throw DataError(fmt::format("{} comes twice, or is one too many", id));
        rows_[id] = workOut(row_);
    }

    // What `let` names is worked out when it is first needed, so the order of the names doesn't matter.
    const Value& lookUp(std::string_view name)
    {
        if (const auto found = named_.find(name); found != named_.end())
            return found->second;
        const auto let = lets_.find(name);
        if (let == lets_.end())
            throw DataError(fmt::format("nobody says what {} is", name));
        // The empty entry goes in before the work starts, so a name that is met again on the way
        // is still empty: with a as "{b}" and b as "{a}", the second look at a throws instead of
        // recursing without end.
        const auto [known, isNew] = worked_.try_emplace(let.key());
        if (isNew)
            known->second = workOut(*let);
        if (!known->second)
            throw DataError(fmt::format("{} is made of itself", name));
        return *known->second;
    }

    Value formula(std::string_view text)
    {
        return workOutFormula(text, [this](std::string_view name) { return lookUp(name); });
    }

    // With kind as "B7" and lv as 1, "{kind}_{lv}" becomes "B7" and then "B7_1". Texts go in
    // without quotes, anything else as JSON.
    std::string fill(std::string_view text)
    {
        std::string filled;
        for (std::size_t open; (open = text.find('{')) != text.npos;) {
            const std::size_t close = text.find('}', open);
            if (close == text.npos)
                throw DataError("a { without its }");
            const Value value = formula(text.substr(open + 1, close - open - 1));
            filled.append(text.substr(0, open)).append(value.is_string() ? value.get<std::string>() : value.dump());
            text.remove_prefix(close + 1);
        }
        return filled.append(text);
    }

    Value workOut(const Value& written)
    {
        if (written.is_string()) {
            const std::string_view text = written.get_ref<const std::string&>();
            // The first closing brace has to be the last sign: "{lv}" gives the number 1, while
            // "{kind}_{lv}" is filled in as a text.
            const bool alone = text.starts_with('{') && text.find('}') == text.size() - 1;
            return alone ? formula(text.substr(1, text.size() - 2)) : Value(fill(text));
        }
        if (written.is_primitive())
            return written;
        Value worked(written.type());
        for (const auto& entry : written.items()) {
            Value value = workOut(entry.value());
            if (value.is_null())
                continue;
            if (written.is_array())
                worked.push_back(std::move(value));
            else
                worked[fill(entry.key())] = std::move(value);
        }
        return worked;
    }

    const std::string& id_;
    Value& rows_;
    Value row_, lets_;
    std::vector<Loop> loops_;
    std::map<std::string, Value, std::less<>> named_;
    std::map<std::string, std::optional<Value>> worked_;
};

}

// A table is large, so what has no curve moves on as it is.
Value workOutCurves(Value written)
{
    if (!written.is_object())
        throw DataError("a map from id to row is needed");
    Value rows = Value::object();
    for (const auto& [id, row] : written.items()) {
        try {
            if (row.contains("for"))
                Curve(id, row, rows).addRows();
        } catch (const std::exception& error) {
            throw DataError(fmt::format("row {}: {}", id, error.what()));
        }
    }
    // All curves are worked out by now, so a written row finds the one it changes wherever it
    // stands in the file. Null is asked about first, because merge_patch would turn the row into
    // null instead of removing it.
    for (auto& [id, row] : written.get_ref<Value::object_t&>()) {
        if (row.is_null())
            rows.erase(id);
        else if (const auto curved = rows.find(id); curved != rows.end())
            curved->merge_patch(row);
        else if (!row.contains("for"))
            rows[id] = std::move(row);
    }
    return rows;
}

Value readTable(const Packs& packs, const std::string& place, FunctionRef<void(const Value&)> check)
{
    std::vector<std::string> files = packs.list(place + "/");
    if (packs.has(place + ".json"))
        files.insert(files.begin(), place + ".json");
    Value all;
    for (const std::string& file : files) {
        auto rows = packs.load(file, [&](const std::string& text) {
            Value part = workOutCurves(parsePacked(text));
            for (const auto& entry : part.items())
                if (all.contains(entry.key()))
                    throw DataError(fmt::format("row {} stands in another file too", entry.key()));
            check(part);
            return part;
        });
        if (!rows)
            return {};
        // Merging moves the rows without copying them and would leave equal ids behind; the check
        // in the callback has ruled those out.
        if (all.is_null())
            all = *std::move(rows);
        else
            all.get_ref<Value::object_t&>().merge(rows->get_ref<Value::object_t&>());
    }
    auto amended = packs.load("amends/" + place + ".json", [&](const std::string& text) {
        // Works on a copy, so a refused amendment leaves `all` as it was for the return at the
        // end.
        Value rows = all;
        rows.merge_patch(workOutCurves(parsePacked(text)));
        check(rows);
        return rows;
    });
    if (amended)
        return *std::move(amended);
    return all;
}

std::function<Value(std::string_view)> tablesIn(const std::filesystem::path& folder)
{
    // Shared, because a std::function can be copied: all copies use the same packs, which live as
    // long as the last of them.
    const auto packs = std::make_shared<Packs>();
    packs->open(folder);
    return [packs](std::string_view name) { return readTable(*packs, std::string(name), [](const Value&) {}); };
}

}
