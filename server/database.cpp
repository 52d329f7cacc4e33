/*
 * Runs SQL over one SQLite connection and keeps prepared statements in a map under their text, to
 * be used again. run() is built on rows(), and rows() on prepared(), so binding, stepping and
 * errors are dealt with in one place. The constructor brings the tables up to date through the
 * same calls, with a Transaction for each step. Database and Transaction share the count of open
 * transactions, which decides whether a new one begins or only sets a savepoint. SQLite is opened
 * without its own lock, so two threads must not use one Database at once.
 */
#include "server/database.h"

#include <sqlite3.h>

#include "engine/core/log.h"

namespace server {

int64_t Row::whole(size_t column) const {
    const auto* value = std::get_if<int64_t>(&_cells.at(column));
    return value ? *value : 0;
}
double Row::real(size_t column) const {
    const auto* value = std::get_if<double>(&_cells.at(column));
    return value ? *value : double(whole(column));
}
const std::string& Row::text(size_t column) const {
    // The result is a reference, so the empty text must outlive the call.
    static const std::string none;
    const auto* value = std::get_if<std::string>(&_cells.at(column));
    return value ? *value : none;
}

Database::Database(const std::filesystem::path& file, const std::vector<std::string>& steps) : _name(file.string()) {
    // No destructor runs for an object whose constructor threw, so the connection is closed here.
    try {
        if (sqlite3_open_v2(file.c_str(), &_file, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX,
                            nullptr) != SQLITE_OK) {
            fail("opening");
        }
        sqlite3_extended_result_codes(_file, 1);
        rows("PRAGMA journal_mode = WAL");
        rows("PRAGMA synchronous = FULL");
        // SQLite ignores this inside a transaction and forgets it with the connection, so it is
        // set at each opening, before the steps.
        rows("PRAGMA foreign_keys = ON");
        // A new file says 0. With 4 steps and a file that says 2, steps[2] and steps[3] run, and
        // the file then says 4.
        const auto seen = size_t(rows("PRAGMA user_version").front().whole(0));
        if (seen > steps.size()) throw DatabaseError(_name + " is of a newer version");
        for (size_t step = seen; step < steps.size(); ++step) {
            // A step and its number are committed together, so a crash cannot leave a step done
            // but not counted.
            Transaction change(*this);
            run(steps[step]);
            run("PRAGMA user_version = " + std::to_string(step + 1));
            change.commit();
        }
    } catch (...) {
        close();
        throw;
    }
}

Database::~Database() { close(); }

void Database::close() {
    // sqlite3_close() refuses to close while prepared statements are left.
    for (const auto& [text, statement] : _statements) sqlite3_finalize(statement);
    _statements.clear();
    sqlite3_close(_file);
    _file = nullptr;
}

void Database::fail(std::string_view doing) const {
    DatabaseError error(_name + ": " + std::string(doing) + ": " + sqlite3_errmsg(_file));
    // Extended codes keep the general one in their low byte: 2067, a broken UNIQUE, gives 19,
    // which is SQLITE_CONSTRAINT.
    error.taken = (sqlite3_errcode(_file) & 0xff) == SQLITE_CONSTRAINT;
    throw error;
}

sqlite3_stmt* Database::prepared(std::string_view text, const std::vector<Bound>& values) {
    // A reference into the map: a failed prepare leaves null there, so the next call tries again.
    sqlite3_stmt*& statement = _statements[std::string(text)];
    if (!statement) {
        const char* rest = nullptr;
        if (sqlite3_prepare_v3(_file, text.data(), int(text.size()), SQLITE_PREPARE_PERSISTENT, &statement, &rest) !=
            SQLITE_OK) {
            fail(text);
        }
        if (rest != text.data() + text.size()) throw DatabaseError("more than one statement: " + std::string(text));
    }
    // A reset statement keeps its old values, so a missing one would silently be that of an
    // earlier call.
    if (size_t(sqlite3_bind_parameter_count(statement)) != values.size()) {
        throw DatabaseError("wrong number of values: " + std::string(text));
    }
    for (size_t i = 0; i < values.size(); ++i) {
        const Cell& cell = values[i].cell;
        const int at = int(i) + 1;
        // Texts are copied by SQLite (SQLITE_TRANSIENT), since the binding lasts longer than
        // `values`.
        if (const auto* whole = std::get_if<int64_t>(&cell)) sqlite3_bind_int64(statement, at, *whole);
        else if (const auto* real = std::get_if<double>(&cell)) sqlite3_bind_double(statement, at, *real);
        else if (const auto* held = std::get_if<std::string>(&cell))
            sqlite3_bind_text(statement, at, held->data(), int(held->size()), SQLITE_TRANSIENT);
        else sqlite3_bind_null(statement, at);
    }
    return statement;
}

std::vector<Row> Database::rows(std::string_view text, const std::vector<Bound>& values) {
    sqlite3_stmt* statement = prepared(text, values);
    std::vector<Row> all;
    int state;
    while ((state = sqlite3_step(statement)) == SQLITE_ROW) {
        std::vector<Cell> cells;
        for (int column = 0; column < sqlite3_column_count(statement); ++column) {
            switch (sqlite3_column_type(statement, column)) {
                case SQLITE_INTEGER: cells.emplace_back(int64_t(sqlite3_column_int64(statement, column))); break;
                case SQLITE_FLOAT: cells.emplace_back(sqlite3_column_double(statement, column)); break;
                case SQLITE_NULL: cells.emplace_back(nullptr); break;
                default: {
                    // The text is asked for before its length, because fetching it may convert the
                    // value and change the length. Blobs come this way too.
                    const auto* bytes = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
                    cells.emplace_back(std::string(bytes, size_t(sqlite3_column_bytes(statement, column))));
                }
            }
        }
        all.emplace_back(std::move(cells));
    }
    if (state != SQLITE_DONE) {
        const std::string doing(text);
        // The message is read before the reset, but the reset must follow, or the statement would
        // stay active.
        try {
            fail(doing);
        } catch (...) {
            sqlite3_reset(statement);
            throw;
        }
    }
    sqlite3_reset(statement);
    return all;
}

int64_t Database::run(std::string_view text, const std::vector<Bound>& values) {
    // The difference also counts rows changed by triggers and foreign keys, and is 0 for BEGIN,
    // where sqlite3_changes() would repeat an older number.
    const int64_t before = sqlite3_total_changes64(_file);
    rows(text, values);
    return sqlite3_total_changes64(_file) - before;
}

int64_t Database::last_id() const { return sqlite3_last_insert_rowid(_file); }

Transaction::Transaction(Database& database) : _database(database), _inner(database._transactions > 0) {
    // IMMEDIATE takes the write lock now, not at the first write. If this throws, the count has
    // not been raised yet.
    _database.run(_inner ? "SAVEPOINT inside" : "BEGIN IMMEDIATE");
    ++_database._transactions;
}

void Transaction::commit() {
    _database.run(_inner ? "RELEASE inside" : "COMMIT");
    // Reached only if COMMIT worked; otherwise the destructor still rolls back.
    _open = false;
    --_database._transactions;
}

Transaction::~Transaction() {
    if (!_open) return;
    --_database._transactions;
    if (sqlite3_get_autocommit(_database._file)) return;  // SQLite has undone it: the disk is full, mostly
    try {
        // ROLLBACK TO undoes the changes but leaves the savepoint standing, so it is released as
        // well. Nested ones may share a name: SQLite takes the innermost.
        _database.run(_inner ? "ROLLBACK TO inside" : "ROLLBACK");
        if (_inner) _database.run("RELEASE inside");
    } catch (const DatabaseError& error) {
        engine::log_error(error.what());
    }
}

}  // namespace server
