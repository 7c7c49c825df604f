#pragma once

#include "core/errors.h"

#include <concepts>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

struct sqlite3;
struct sqlite3_stmt;

namespace vq::server
{

// The file that holds everything the server knows. Values never become part of a statement's text.
//
//     for (auto row = db.ask("SELECT name, lv FROM player WHERE lv > ?", 10); row.next();)
//         use(row.text(0), row.number(1));
class Database
{
public:
    // Rows of an answer, one after the other. The statement is free again when this goes.
    class Rows
    {
    public:
        explicit Rows(sqlite3_stmt* statement) : statement_(statement) {}
        Rows(Rows&& other) noexcept : statement_(std::exchange(other.statement_, nullptr)) {}
        ~Rows();

        bool next();
        std::int64_t number(int column) const;
        std::string text(int column) const;

    private:
        sqlite3_stmt* statement_;
    };

    // Everything since its making is undone unless it is committed.
    class Transaction
    {
    public:
        explicit Transaction(Database& home) : home_(home) { home_.run("BEGIN"); }
        Transaction(const Transaction&) = delete;
        ~Transaction();
        void commit();

    private:
        Database& home_;
        bool open_ = true;
    };

    // An empty name keeps everything in memory.
    explicit Database(const std::filesystem::path& file);
    Database(const Database&) = delete;
    ~Database();

    template <class... Args>
    Rows ask(const char* sql, const Args&... args)
    {
        sqlite3_stmt* statement = prepare(sql);
        int place = 0;
        (bind(statement, ++place, args), ...);
        return Rows(statement);
    }

    // For statements without an answer.
    template <class... Args>
    void run(const char* sql, const Args&... args)
    {
        Rows rows = ask(sql, args...);
        while (rows.next())
            ;
    }

    // How many rows were written so far.
    std::int64_t changes() const;

private:
    sqlite3_stmt* prepare(const char* sql);
    static void bind(sqlite3_stmt* statement, int place, std::int64_t number);
    static void bind(sqlite3_stmt* statement, int place, std::string_view text);

    struct Close {
        void operator()(sqlite3* handle) const;
    };
    std::unique_ptr<sqlite3, Close> handle_;
    std::map<std::string_view, sqlite3_stmt*> statements_; // by their text, which is always a literal
};

}
