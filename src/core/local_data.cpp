#include "core/local_data.h"

#include "core/files.h"
#include "core/log.h"
#include "core/outside.h"

#include <sqlite3.h>

namespace vq
{

namespace
{

struct Finalize {
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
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

// SQLITE_DONE when nothing was in the way.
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

}

LocalData::LocalData(std::filesystem::path file) : file_(std::move(file))
{
    // A file that is gone while its copy is there was lost: the program may have ended between the next few steps.
    std::error_code ignored;
    const bool isLost = !std::filesystem::exists(file_, ignored) && std::filesystem::exists(beside(".copy"), ignored);
    if (isLost || !open()) {
        std::filesystem::rename(file_, beside(".broken"), ignored);
        discard();
        std::filesystem::copy_file(beside(".copy"), file_, ignored);
        if (!open()) {
            discard();
            open();
        }
    }
    keepCopy();
}

LocalData::~LocalData()
{
    keepCopy();
    sqlite3_close(store_);
}

// Reads all there is. False when the file is broken; when it can't be used for another reason, such as a full disk,
// what is written lasts for this run.
bool LocalData::open()
{
    // SQLite would take what is left of a file that was cut near its start for a new one, so only we make new ones.
    std::error_code ignored;
    const bool isNew = !std::filesystem::exists(file_, ignored);
    sqlite3_open(file_.c_str(), &store_);
    sqlite3_busy_timeout(store_, 1000);
    sqlite3_exec(store_, "PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL", nullptr, nullptr, nullptr);
    if (isNew)
        sqlite3_exec(store_, "CREATE TABLE data (key TEXT PRIMARY KEY, value) WITHOUT ROWID", nullptr, nullptr,
                     nullptr);

    const int fault = readAll(store_, values_);
    if (fault == SQLITE_DONE)
        return true;
    printError("the store {} can't be used: {}", file_.string(), sqlite3_errmsg(store_));
    if (fault == SQLITE_CORRUPT || fault == SQLITE_NOTADB || fault == SQLITE_ERROR)
        return false;
    // The journal's index needs room on the disk, unless nobody else has to see it.
    sqlite3_close(store_);
    sqlite3_open(file_.c_str(), &store_);
    sqlite3_exec(store_, "PRAGMA locking_mode = EXCLUSIVE; PRAGMA synchronous = FULL", nullptr, nullptr, nullptr);
    if (readAll(store_, values_) == SQLITE_DONE)
        return true;
    // Without a journal the file can still be read as it lies.
    sqlite3* asItLies = nullptr;
    sqlite3_open_v2(("file:" + file_.string() + "?immutable=1").c_str(), &asItLies,
                    SQLITE_OPEN_READONLY | SQLITE_OPEN_URI, nullptr);
    readAll(asItLies, values_);
    sqlite3_close(asItLies);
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

void LocalData::keepCopy()
{
    guard("copy of the store", [this] {
        if (sqlite3_exec(store_, "PRAGMA wal_checkpoint(TRUNCATE)", nullptr, nullptr, nullptr) == SQLITE_OK)
            replaceFile(beside(".copy"), readFile(file_));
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
    const std::string json = value.dump(-1, ' ', false, Value::error_handler_t::replace);
    const Statement write = prepare(store_, "INSERT OR REPLACE INTO data VALUES (?, ?)");
    sqlite3_bind_text(write.get(), 1, key.data(), static_cast<int>(key.size()), SQLITE_STATIC);
    if (value.type() == Value::value_t::number_integer)
        sqlite3_bind_int64(write.get(), 2, value);
    else
        sqlite3_bind_text(write.get(), 2, json.data(), static_cast<int>(json.size()), SQLITE_STATIC);
    if (sqlite3_step(write.get()) != SQLITE_DONE)
        printError("{} is kept for this run only: {}", key, sqlite3_errmsg(store_));
}

}
