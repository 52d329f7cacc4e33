// A file of SQLite for what a service must not lose. What run() has done outside a transaction, and what a committed
// transaction did, is on the disk. Errors are thrown as DatabaseError; the request that met one is answered with 500.
//
//     Database data(folder / "clubs.db", {"CREATE TABLE club (name TEXT UNIQUE, points INTEGER)"});
//     Transaction change(data);
//     data.run("INSERT INTO club VALUES (?, ?)", {name, 0});
//     for (const Row& row : data.rows("SELECT name, points FROM club")) use(row.text(0), row.whole(1));
//     change.commit();
#pragma once

#include <cstdint>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace server {

struct DatabaseError : std::runtime_error {
    using std::runtime_error::runtime_error;
    bool taken = false;  // a value that must be unique was there already, or another rule of the table was broken
};

using Cell = std::variant<std::nullptr_t, int64_t, double, std::string>;

class Row {
public:
    explicit Row(std::vector<Cell> cells) : _cells(std::move(cells)) {}
    bool empty(size_t column) const { return std::holds_alternative<std::nullptr_t>(_cells.at(column)); }
    int64_t whole(size_t column) const;  // 0 for another kind
    double real(size_t column) const;    // whole numbers too
    const std::string& text(size_t column) const;  // "" for another kind

private:
    std::vector<Cell> _cells;
};

// One value for a "?": numbers, truth values, texts, nullptr.
struct Bound {
    Cell cell;
    Bound(std::nullptr_t) : cell(nullptr) {}
    Bound(bool value) : cell(int64_t(value)) {}
    Bound(int value) : cell(int64_t(value)) {}
    Bound(int64_t value) : cell(value) {}
    Bound(double value) : cell(value) {}
    Bound(const char* value) : cell(std::string(value)) {}
    Bound(std::string_view value) : cell(std::string(value)) {}
    Bound(std::string value) : cell(std::move(value)) {}
};

class Database {
public:
    // `steps` make the tables, in order. A file remembers how many it has seen: later versions append steps.
    Database(const std::filesystem::path& file, const std::vector<std::string>& steps);
    ~Database();
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;

    int64_t run(std::string_view statement, const std::vector<Bound>& values = {});  // rows that it changed
    std::vector<Row> rows(std::string_view statement, const std::vector<Bound>& values = {});
    int64_t last_id() const;  // of the row inserted last

private:
    friend class Transaction;
    sqlite3_stmt* prepared(std::string_view statement, const std::vector<Bound>& values);
    [[noreturn]] void fail(std::string_view doing) const;
    void close();

    const std::string _name;
    sqlite3* _file = nullptr;
    std::unordered_map<std::string, sqlite3_stmt*> _statements;
    int _transactions = 0;  // open, one within another
};

// All or nothing: undone unless committed. One within another is on the disk with the outer one.
class Transaction {
public:
    explicit Transaction(Database& database);
    ~Transaction();
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;
    void commit();

private:
    Database& _database;
    bool _inner, _open = true;
};

}  // namespace server
