/*
 * Signs devices in and keeps their sessions: a challenge goes out, its nonce comes back inside an
 * ID token, and a session token is given in exchange. answer() chooses the step from the end of
 * the path and the method. Accounts, sessions, used challenges and the sealing key share one
 * SQLite database, where session tokens and used challenge ids stand as hashes. _verify() spends
 * the challenge before it looks at the ID token, so a failed try needs a new challenge.
 */
#include "server/sign_in.h"

#include <charconv>

#include "engine/core/text.h"
#include "server/player_input.h"
#include "server/secrets.h"

namespace server {

// TOKEN_LENGTH is the size of a session token and also of a whole challenge id, which is 32 sealed
// digits and 32 digits of seal.
static constexpr size_t TOKEN_LENGTH = 64, NAME_LENGTH = 60;
static constexpr int TRIES_AN_HOUR = 1000;  // from one household: each is kept for a while
// A challenge id: when it was made, some random digits, and the server's seal on both.
static constexpr size_t TIME_DIGITS = 12, SEALED_DIGITS = 32;

SignIn::SignIn(const std::filesystem::path& folder, const std::filesystem::path& google_keys,
               const std::string& google_client_id, WallClock clock)
    : _clock(std::move(clock)),
      _data(folder / "accounts.db",
            {"CREATE TABLE account (id INTEGER PRIMARY KEY, subject TEXT NOT NULL UNIQUE, name TEXT NOT NULL)",
             "CREATE TABLE session (token TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES account,"
             " used_at INTEGER NOT NULL)",
             "CREATE INDEX sessions ON session (account, used_at DESC)",
             "CREATE INDEX oldest_sessions ON session (used_at)",
             "CREATE TABLE used_challenge (id TEXT PRIMARY KEY, used_at INTEGER NOT NULL)",
             "CREATE INDEX oldest_challenges ON used_challenge (used_at)",
             "CREATE TABLE seal (key TEXT NOT NULL)"}),
      _id_tokens(google_keys, google_client_id), _tries(TRIES_AN_HOUR) {
    // The key is made at the first start and read back at later ones, so a challenge handed out
    // before a restart still verifies after it.
    if (_data.rows("SELECT key FROM seal").empty()) _data.run("INSERT INTO seal VALUES (?)", {random_token(64)});
    _key = _data.rows("SELECT key FROM seal").front().text(0);
}

static Reply refused(int status, const char* code) { return {status, {{"ok", false}, {"error", code}}}; }

static Json account_record(const Row& row, size_t id, size_t name) {
    Json account = {{"id", std::to_string(row.whole(id))}};
    if (!row.text(name).empty()) account["display_name"] = row.text(name);
    return account;
}

// Puts what answers() writes under one commit instead of one for each request. Where it reaches
// _verify(), that opens a Transaction of its own inside this one.
void SignIn::together(const std::function<void()>& answers) {
    Transaction all(_data);
    answers();
    all.commit();
}

Reply SignIn::answer(const Request& request) {
    // Without a slash rfind() gives npos, and npos + 1 is 0, so the whole path is the step.
    const std::string step = request.path.substr(request.path.rfind('/') + 1);
    const bool asks = request.method == "GET";
    if (step == "session" && asks) return _session(request.bearer);
    if (step == "challenge" && !asks) return _challenge();
    if (step == "verify" && !asks) return _verify(request);
    if (step == "logout" && !asks) return _log_out(request.bearer);
    return refused(404, "not_found");
}

// ---------------------------------------------------------------- challenges

// Nothing is kept for a challenge until it is used, so asking for many costs the server nothing. Its nonce follows from
// the id, which only the device knows.
Reply SignIn::_challenge() {
    // Zeros fill the time up to 12 hex digits, so that _use_up() finds it at a fixed place:
    // 1800000000 becomes 00006b49d200, and 20 random digits follow.
    const std::string made = engine::format("%0*llx", int(TIME_DIGITS), static_cast<long long>(_clock())) +
                             random_token(SEALED_DIGITS - TIME_DIGITS);
    const std::string id = sealed(made, _key);
    return {200, {{"ok", true}, {"challenge_id", id}, {"nonce", hash_of(id)}}};
}

// True once for each challenge, in time.
bool SignIn::_use_up(const std::string& id) {
    // The length comes first, since the time is read from the first 12 characters below. The seal
    // then shows that this server wrote them.
    if (id.size() != TOKEN_LENGTH || !is_sealed(id, _key)) return false;
    int64_t made = 0;
    std::from_chars(id.data(), id.data() + TIME_DIGITS, made, 16);
    const int64_t now = int64_t(_clock());
    // A challenge made at 1000 still holds at 1600 and is refused at 1601.
    if (now - made > CHALLENGE_HOLDS) return false;
    // What was used longer ago than this was also made longer ago, so the age check refuses it
    // without its row.
    _data.run("DELETE FROM used_challenge WHERE used_at < ?", {now - CHALLENGE_HOLDS});
    // One row is added at the first use and none where the id is there already, so the primary key
    // decides between two tries.
    return _data.run("INSERT OR IGNORE INTO used_challenge VALUES (?, ?)", {hash_of(id), now}) == 1;
}

// ---------------------------------------------------------------- sessions

Reply SignIn::_verify(const Request& request) {
    // Failed tries count too, and an hour's 1001st from one household is turned away before its
    // challenge is spent.
    if (!_tries.take(request.household, _clock())) return refused(503, "busy");
    const Json& fields = request.body;
    const std::string challenge = json::text(json::at(fields, "challenge_id"));
    if (!_use_up(challenge)) return refused(401, "challenge");
    const int64_t now = int64_t(_clock());
    const auto person = _id_tokens.check(json::text(json::at(fields, "id_token")), hash_of(challenge), now);
    if (!person) return refused(401, "id_token");

    // A name that cannot be shown does not stop the sign-in: it is stored empty, and
    // account_record() then leaves display_name out.
    std::string name = engine::first_characters(person->name, NAME_LENGTH);
    if (!readable(name)) name.clear();
    const std::string token = random_token(TOKEN_LENGTH);
    Transaction change(_data);
    // A known subject keeps its id and takes the new name, even an empty one. RETURNING gives a
    // row in both cases, so front() has one.
    const Row account = _data.rows("INSERT INTO account (subject, name) VALUES (?, ?)"
                                   " ON CONFLICT (subject) DO UPDATE SET name = excluded.name RETURNING id, name",
                                   {person->subject, name}).front();
    _data.run("INSERT INTO session VALUES (?, ?, ?)", {hash_of(token), account.whole(0), now});
    // With 20 sessions there already, the one unused for longest goes. Within the same second
    // rowid decides, in favour of the later one.
    _data.run("DELETE FROM session WHERE account = ? AND token NOT IN"
              " (SELECT token FROM session WHERE account = ? ORDER BY used_at DESC, rowid DESC LIMIT ?)",
              {account.whole(0), account.whole(0), SESSIONS_KEPT});
    _data.run("DELETE FROM session WHERE used_at < ?", {now - SESSION_HOLDS});
    change.commit();
    return {200, {{"ok", true}, {"session_token", token}, {"account", account_record(account, 0, 1)}}};
}

Reply SignIn::_session(const std::string& token) {
    const int64_t now = int64_t(_clock());
    // One statement both checks the session and renews it: used on day 80, it holds until day 170.
    // An expired token changes no row and gets the same answer as an unknown one.
    const auto found = _data.rows("UPDATE session SET used_at = ? WHERE token = ? AND used_at >= ? RETURNING account",
                                  {now, hash_of(token), now - SESSION_HOLDS});
    if (found.empty()) return refused(401, "auth");
    const Row account = _data.rows("SELECT id, name FROM account WHERE id = ?", {found.front().whole(0)}).front();
    return {200, {{"ok", true}, {"account", account_record(account, 0, 1)}}};
}

Reply SignIn::_log_out(const std::string& token) {
    // An unknown token deletes nothing and is still answered with ok, so logging out twice does no
    // harm.
    _data.run("DELETE FROM session WHERE token = ?", {hash_of(token)});
    return {200, {{"ok", true}}};
}

}  // namespace server
