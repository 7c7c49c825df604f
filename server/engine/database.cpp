/*
 * Runs SQL on one SQLite connection, with statements that are prepared once and kept by their
 * text. A question goes through prepare() and bind(), then Rows steps through the answer and
 * resets the statement when it is destroyed, which frees it for the next use. Failures to open,
 * prepare, bind or step leave as an Error thrown by must().
 */
#include "server/engine/database.h"

#include <sqlite3.h>

namespace vq::server
{

namespace
{
void must(int result, int expected, sqlite3* handle)
{
    if (result != expected)
        throw Error(fmt::format("the server's data: {}", handle ? sqlite3_errmsg(handle) : sqlite3_errstr(result)));
}
}

void Database::Close::operator()(sqlite3* handle) const
{
    sqlite3_close(handle);
}

Database::Database(const std::filesystem::path& file)
{
    sqlite3* handle = nullptr;
    const int result = sqlite3_open(file.empty() ? ":memory:" : file.c_str(), &handle);
    // Owned before the check, because SQLite usually hands out a handle even when opening fails,
    // and that one has to be closed too.
    handle_.reset(handle);
    must(result, SQLITE_OK, handle);
    run("PRAGMA locking_mode = EXCLUSIVE"); // a second server on the same data ends at once
    run("PRAGMA journal_mode = WAL");
    run("PRAGMA synchronous = NORMAL"); // a killed server loses nothing, a power failure at most the last moments
}

Database::~Database()
{
    // This runs before handle_ is destroyed. sqlite3_close refuses to close a connection that
    // still has statements.
    for (const auto& [sql, statement] : statements_)
        sqlite3_finalize(statement);
}

sqlite3_stmt* Database::prepare(const char* sql)
{
    // A reference into the map, so preparing fills the entry itself. After a failure it stays null
    // and the next call tries again.
    sqlite3_stmt*& statement = statements_[sql];
    if (!statement)
        must(sqlite3_prepare_v2(handle_.get(), sql, -1, &statement, nullptr), SQLITE_OK, handle_.get());
    require(!sqlite3_stmt_busy(statement), "a statement is asked again while its answer is being read");
    return statement;
}

std::int64_t Database::changes() const
{
    return sqlite3_total_changes64(handle_.get());
}

void Database::bind(sqlite3_stmt* statement, int place, std::int64_t number)
{
    must(sqlite3_bind_int64(statement, place, number), SQLITE_OK, sqlite3_db_handle(statement));
}

void Database::bind(sqlite3_stmt* statement, int place, std::string_view text)
{
    const char* bytes = text.empty() ? "" : text.data(); // no bytes at all would mean NULL
    // SQLite makes its own copy, so the caller's text may be gone by the time the statement is
    // stepped.
    must(sqlite3_bind_text64(statement, place, bytes, text.size(), SQLITE_TRANSIENT, SQLITE_UTF8), SQLITE_OK,
         sqlite3_db_handle(statement));
}

Database::Rows::~Rows()
{
    if (statement_)
        sqlite3_reset(statement_);
}

bool Database::Rows::next()
{
    // After false, don't ask again: SQLite would start the statement over.
    const int result = sqlite3_step(statement_);
    if (result != SQLITE_DONE)
        must(result, SQLITE_ROW, sqlite3_db_handle(statement_));
    return result == SQLITE_ROW;
}

std::int64_t Database::Rows::number(int column) const
{
    return sqlite3_column_int64(statement_, column);
}

std::string Database::Rows::text(int column) const
{
    const auto* bytes = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
    // The length is asked for after the text, since fetching the text may convert the value and
    // change its size.
    return std::string(bytes, static_cast<std::size_t>(sqlite3_column_bytes(statement_, column)));
}

Database::Transaction::~Transaction()
{
    if (open_)
        guard("rollback", [this] { home_.run("ROLLBACK"); });
}

void Database::Transaction::commit()
{
    // If this throws, open_ stays true and the destructor rolls back.
    home_.run("COMMIT");
    open_ = false;
}

}
