#include "core/local_data.h"

#include "core/files.h"
#include "core/log.h"
#include "core/parsing.h"

#include <sqlite3.h>

namespace vq
{

namespace
{

struct Finalize {
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};
struct FreeBytes {
    void operator()(unsigned char* bytes) const { sqlite3_free(bytes); }
};
using Statement = std::unique_ptr<sqlite3_stmt, Finalize>;

Statement prepare(sqlite3* store, const char* sql)
{
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(store, sql, -1, &statement, nullptr);
    return Statement(statement);
}

std::string_view text(sqlite3_stmt* row, int column)
{
    const auto* bytes = reinterpret_cast<const char*>(sqlite3_column_text(row, column));
    return {bytes ? bytes : "", static_cast<std::size_t>(sqlite3_column_bytes(row, column))};
}

// Gives SQLITE_DONE when all rows could be read.
int readAll(sqlite3* store, std::map<std::string, Value, std::less<>>& values)
{
    const Statement rows = prepare(store, "SELECT key, value FROM data");
    while (rows && sqlite3_step(rows.get()) == SQLITE_ROW) {
        const std::string key(text(rows.get(), 0));
        try {
            values[key] = parseOutside(text(rows.get(), 1));
        } catch (const DataError&) {
            printError("the stored value of {} is broken and counts as absent", key);
        }
    }
    return sqlite3_errcode(store);
}

// A file can be read without its journal, too, and without any room on the disk.
void readAsItLies(const std::filesystem::path& file, std::map<std::string, Value, std::less<>>& values)
{
    std::string address = "file:";
    for (const char sign : file.string())
        if (std::string_view("?#%").find(sign) != std::string_view::npos)
            address += fmt::format("%{:02X}", sign);
        else
            address += sign;
    sqlite3* store = nullptr;
    sqlite3_open_v2((address + "?immutable=1").c_str(), &store, SQLITE_OPEN_READONLY | SQLITE_OPEN_URI, nullptr);
    readAll(store, values);
    sqlite3_close(store);
}

bool writeValue(sqlite3* store, const std::string& key, const Value& value)
{
    const std::string json = value.dump(-1, ' ', false, Value::error_handler_t::replace);
    const Statement write = prepare(store, "INSERT OR REPLACE INTO data VALUES (?, ?)");
    sqlite3_bind_text(write.get(), 1, key.data(), static_cast<int>(key.size()), SQLITE_STATIC);
    if (value.type() == Value::value_t::number_integer)
        sqlite3_bind_int64(write.get(), 2, value);
    else
        sqlite3_bind_text(write.get(), 2, json.data(), static_cast<int>(json.size()), SQLITE_STATIC);
    return sqlite3_step(write.get()) == SQLITE_DONE;
}

}

LocalData::LocalData(std::filesystem::path file) : file_(std::move(file))
{
    // If there is only a copy, the file was lost: an earlier start may have ended between the steps that follow here.
    std::error_code ignored;
    const bool isLost = !std::filesystem::exists(file_, ignored) && std::filesystem::exists(beside(".copy"), ignored);
    if (isLost || !open()) {
        std::filesystem::rename(file_, beside(".broken"), ignored);
        discard();
        readAsItLies(beside(".copy"), values_);
        for (const auto& [key, value] : values_)
            unkept_.insert(key);
        open();
    }
    keep();
    keepCopy();
}

LocalData::~LocalData()
{
    if (!unkept_.empty())
        keep();
    keepCopy();
    sqlite3_close(store_);
}

// Reads all there is. False when the file is broken, which one without a table is, too: SQLite would take what is left
// of a file that was cut near its start for a new one.
bool LocalData::open()
{
    std::error_code ignored;
    const bool isNew = !std::filesystem::exists(file_, ignored);
    sqlite3_open(file_.c_str(), &store_);
    sqlite3_busy_timeout(store_, 1000);
    sqlite3_exec(store_, "PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL", nullptr, nullptr, nullptr);
    if (isNew)
        return true;

    const int fault = readAll(store_, values_);
    if (fault == SQLITE_DONE)
        return true;
    printError("the store {} can't be used: {}", file_.string(), sqlite3_errmsg(store_));
    if (fault == SQLITE_CORRUPT || fault == SQLITE_NOTADB || fault == SQLITE_ERROR)
        return false;
    // The journal's index needs room on the disk, unless this program alone uses the file.
    sqlite3_close(store_);
    sqlite3_open(file_.c_str(), &store_);
    sqlite3_exec(store_, "PRAGMA locking_mode = EXCLUSIVE; PRAGMA synchronous = FULL", nullptr, nullptr, nullptr);
    if (readAll(store_, values_) != SQLITE_DONE)
        readAsItLies(file_, values_);
    return true;
}

void LocalData::discard()
{
    sqlite3_close(std::exchange(store_, nullptr));
    values_.clear();
    std::error_code ignored;
    for (const char* ending : {"", "-wal", "-shm"})
        std::filesystem::remove(beside(ending), ignored);
}

// Writes what isn't on the disk yet, also what a full disk didn't take before. The table is made in the same step as
// its first values, so there is never an empty one.
void LocalData::keep()
{
    // A full disk may have had no room even for an empty file. Then the file is opened once more.
    if (std::error_code ignored;
        sqlite3_errcode(store_) == SQLITE_CANTOPEN && !std::filesystem::exists(file_, ignored)) {
        sqlite3_close(store_);
        open();
    }
    const auto run = [this](const char* sql) {
        return sqlite3_exec(store_, sql, nullptr, nullptr, nullptr) == SQLITE_OK;
    };
    const bool isKept =
        run("BEGIN IMMEDIATE") && run("CREATE TABLE IF NOT EXISTS data (key TEXT PRIMARY KEY, value) WITHOUT ROWID") &&
        std::ranges::all_of(unkept_, [this](const auto& key) { return writeValue(store_, key, values_[key]); }) &&
        run("COMMIT");
    if (isKept)
        return unkept_.clear();
    printError("the store {} can't be written: {}", file_.string(), sqlite3_errmsg(store_));
    run("ROLLBACK");
}

// SQLite hands out the bytes. Whoever opened the file anew would end all its locks when he closes it, and the next
// window of the game would take the journal that is in use for a leftover.
void LocalData::keepCopy()
{
    if (!unkept_.empty())
        return;
    sqlite3_int64 size = 0;
    const std::unique_ptr<unsigned char, FreeBytes> bytes(sqlite3_serialize(store_, "main", &size, 0));
    if (bytes)
        guard("copy of the store", [&] {
            replaceFile(beside(".copy"), {reinterpret_cast<const char*>(bytes.get()), static_cast<std::size_t>(size)});
        });
}

Value LocalData::getData(std::string_view key) const
{
    const auto found = values_.find(key);
    return found == values_.end() ? Value::object() : found->second;
}

std::int64_t LocalData::getDataByInt(std::string_view key, std::int64_t fallback) const
{
    const auto found = values_.find(key);
    return found != values_.end() && found->second.is_number_integer() ? found->second.get<std::int64_t>() : fallback;
}

void LocalData::writeData(const std::string& key, const Value& value)
{
    values_[key] = value;
    unkept_.insert(key);
    keep();
}

}
