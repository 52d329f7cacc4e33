/*
 * Keeps clubs, members and invites in a database and tells players apart by sealed tokens. admit()
 * turns a token into the player's id, which the other calls take. A player gets a row when
 * _enter() puts him into a club, and loses it in leave(). Of tokens and invite codes only hashes
 * are stored. Rules are checked before anything is written, a broken one comes back as a word, and
 * changes of several statements share a Transaction.
 */
#include "server/lobby_clubs.h"

#include <algorithm>
#include <charconv>

#include "engine/core/text.h"
#include "server/secrets.h"

namespace server {

// A token: who he is, when it was made, some random digits, and the seal. Older ones do not say when.
static constexpr size_t NUMBER_DIGITS = 16, RANDOM_DIGITS = 16, INVITE_LENGTH = 8;
static constexpr size_t TOKEN_LENGTH = 2 * NUMBER_DIGITS + RANDOM_DIGITS + SEAL_DIGITS;

LobbyClubs::LobbyClubs(const std::filesystem::path& folder, WallClock clock)
    : _clock(std::move(clock)),
      _data(folder / "lobby.db",
            {"CREATE TABLE club (id INTEGER PRIMARY KEY, name TEXT NOT NULL, owner INTEGER NOT NULL)",
             "CREATE TABLE player (id INTEGER PRIMARY KEY, nickname TEXT NOT NULL, club INTEGER REFERENCES club,"
             " token TEXT NOT NULL UNIQUE, fresh_token TEXT UNIQUE)",
             "CREATE INDEX members ON player (club) WHERE club IS NOT NULL",
             "CREATE TABLE invite (code TEXT PRIMARY KEY, club INTEGER NOT NULL REFERENCES club ON DELETE CASCADE,"
             " until REAL NOT NULL)",
             "CREATE INDEX invites ON invite (club)", "CREATE TABLE seal (key TEXT NOT NULL)",
             "ALTER TABLE player ADD COLUMN token_since INTEGER NOT NULL DEFAULT 0"}) {
    // Made once and then kept, so tokens handed out before a restart still pass the seal check.
    if (_data.rows("SELECT key FROM seal").empty()) _data.run("INSERT INTO seal VALUES (?)", {random_token(64)});
    _key = _data.rows("SELECT key FROM seal").front().text(0);
    // Start above the members' ids, so that admit() gives none of them to a new player even if the
    // clock was set back.
    _newest = _data.rows("SELECT max(id) FROM player").front().whole(0);
}

int64_t LobbyClubs::_now() const { return int64_t(_clock() * 1e6); }

LobbyClubs::Token LobbyClubs::_read(const std::string& token) const {
    Token known;
    if (!is_sealed(token, _key)) return known;
    const char* const made = token.data() + NUMBER_DIGITS;
    std::from_chars(token.data(), made, known.player, 16);
    // A token of another length carries no time. It keeps made at 0, so admit() takes it from a
    // member only by its hash.
    if (token.size() == TOKEN_LENGTH) std::from_chars(made, made + NUMBER_DIGITS, known.made, 16);
    return known;
}

// Members are found by the hashes of their tokens. How long that takes tells about a hash, which helps nobody to guess
// its token.
Refusal LobbyClubs::admit(Player& player, bool renew) {
    const std::string used = hash_of(player.token);
    const Token told = _read(player.token);
    auto member = _data.rows("SELECT id FROM player WHERE token = ? OR fresh_token = ?", {used, used});
    // Sealed here, but its hash is unknown. Either its owner is in no club, or the member's row
    // has moved on: with token_since at 500, a token made at 400 is refused and one made at 600 is
    // let in.
    if (member.empty() && told.player) {
        member = _data.rows("SELECT id, token_since FROM player WHERE id = ?", {told.player});
        // Newer than what is known of him: this is a backup that was put back.
        if (!member.empty() && told.made <= member.front().whole(1)) return "invalid_token";
    }
    const int64_t now = _now();
    if (!member.empty()) {
        player.id = member.front().whole(0);
        if (!renew) return {};
    } else if (player.token.empty()) {
        // The microsecond serves as the id. If the newest id is 1000 and the clock still says
        // 1000, the next player gets 1001.
        player.id = _newest = std::max(_newest + 1, now);  // no other has come in that microsecond
    } else {
        player.id = told.player;
        if (!player.id) return "invalid_token";
    }
    player.token = sealed(engine::format("%0*llx%0*llx", int(NUMBER_DIGITS), static_cast<long long>(player.id),
                                         int(NUMBER_DIGITS), static_cast<long long>(now)) +
                              random_token(RANDOM_DIGITS), _key);
    if (!member.empty()) {
        // The token just used moves to the first place and the new one to the second. Who came
        // with A and got B may return with either. If he returns with B, the row holds B and C,
        // and A is refused from then on.
        _data.run("UPDATE player SET nickname = ?, token = ?, fresh_token = ?, token_since = ? WHERE id = ?",
                  {player.nickname, used, hash_of(player.token), now, player.id});
    }
    return {};
}

void LobbyClubs::_enter(const Player& player, int64_t club) {
    // The time of entry becomes token_since, so tokens he was given earlier no longer pass, except
    // the present one, which is found by its hash. If he already has a row, only its club changes.
    _data.run("INSERT INTO player (id, nickname, club, token, token_since) VALUES (?, ?, ?, ?, ?)"
              " ON CONFLICT (id) DO UPDATE SET club = excluded.club",
              {player.id, player.nickname, club, hash_of(player.token), _now()});
}

LobbyClubs::Club LobbyClubs::club_of(int64_t player) {
    const auto found = _data.rows(
        "SELECT club.id, name, owner FROM player JOIN club ON club.id = player.club WHERE player.id = ?", {player});
    if (found.empty()) return {};
    Club club{found.front().whole(0), found.front().text(1), found.front().whole(2), {}};
    for (const Row& row : _data.rows("SELECT id, nickname FROM player WHERE club = ? ORDER BY id", {club.id})) {
        club.members.push_back({row.whole(0), row.text(1)});
    }
    return club;
}

Refusal LobbyClubs::found(const Player& player, const std::string& name) {
    if (club_of(player.id).id) return "already_in_club";
    Transaction change(_data);
    _data.run("INSERT INTO club (name, owner) VALUES (?, ?)", {name, player.id});
    // The id is read before _enter() inserts a row of its own. Both inserts share the transaction,
    // so a club does not stay behind without its owner as a member.
    _enter(player, _data.last_id());
    change.commit();
    return {};
}

Refusal LobbyClubs::invite(int64_t player, std::string& code) {
    const Club club = club_of(player);
    if (!club.id) return "not_in_club";
    if (club.owner != player) return "captain_only";
    code = random_code(INVITE_LENGTH);
    Transaction change(_data);
    _data.run("INSERT INTO invite VALUES (?, ?, ?)", {hash_of(code), club.id, _clock() + INVITE_HOLDS});
    // All invites hold equally long, so the latest end marks the newest. The 21st pushes out the
    // one that would end first.
    _data.run("DELETE FROM invite WHERE club = ? AND code NOT IN"
              " (SELECT code FROM invite WHERE club = ? ORDER BY until DESC LIMIT ?)",
              {club.id, club.id, INVITES_KEPT});
    change.commit();
    return {};
}

Refusal LobbyClubs::join(const Player& player, const std::string& code) {
    if (club_of(player.id).id) return "already_in_club";
    // Using an invite does not remove it: several players can join with the same code until it
    // ends or newer ones push it out.
    const auto invite = _data.rows("SELECT club FROM invite WHERE code = ? AND until > ?", {hash_of(code), _clock()});
    if (invite.empty()) return "invite_invalid";
    const int64_t club = invite.front().whole(0);
    const auto members = _data.rows("SELECT count(*) FROM player WHERE club = ?", {club});
    // With 49 members one more gets in, with 50 nobody does.
    if (size_t(members.front().whole(0)) >= MOST_MEMBERS) return "club_full";
    _enter(player, club);
    return {};
}

Refusal LobbyClubs::leave(int64_t player) {
    const Club club = club_of(player);
    if (!club.id) return "not_in_club";
    const bool last = club.members.size() == 1;
    if (club.owner == player && !last) return "transfer_captain_first";
    Transaction change(_data);
    // His row refers to the club, so it goes before the club does. An owner gets here only as the
    // last member, and then the club ends with him.
    _data.run("DELETE FROM player WHERE id = ?", {player});
    if (last) _data.run("DELETE FROM club WHERE id = ?", {club.id});
    change.commit();
    return {};
}

Refusal LobbyClubs::hand_over(int64_t player, int64_t to) {
    const Club club = club_of(player);
    if (!club.id) return "not_in_club";
    if (club.owner != player) return "captain_only";
    // The new owner must be another member of the same club, so a club is never owned from
    // outside.
    const auto is_heir = [&](const Member& member) { return member.id == to && to != player; };
    if (std::none_of(club.members.begin(), club.members.end(), is_heir)) return "invalid_teammate";
    _data.run("UPDATE club SET owner = ? WHERE id = ?", {to, club.id});
    return {};
}

}  // namespace server
