#include "server/lobby_clubs.h"

#include <algorithm>
#include <charconv>

#include "engine/core/text.h"
#include "server/secrets.h"

namespace server {

// A token: who he is, some random digits, and the seal.
static constexpr size_t ID_DIGITS = 16, RANDOM_DIGITS = 16, INVITE_LENGTH = 8;

LobbyClubs::LobbyClubs(const std::filesystem::path& folder, WallClock clock)
    : _clock(std::move(clock)),
      _data(folder / "lobby.db",
            {"CREATE TABLE club (id INTEGER PRIMARY KEY, name TEXT NOT NULL, owner INTEGER NOT NULL)",
             "CREATE TABLE player (id INTEGER PRIMARY KEY, nickname TEXT NOT NULL, club INTEGER REFERENCES club,"
             " token TEXT NOT NULL UNIQUE, fresh_token TEXT UNIQUE)",
             "CREATE INDEX members ON player (club) WHERE club IS NOT NULL",
             "CREATE TABLE invite (code TEXT PRIMARY KEY, club INTEGER NOT NULL REFERENCES club ON DELETE CASCADE,"
             " until REAL NOT NULL)",
             "CREATE INDEX invites ON invite (club)", "CREATE TABLE seal (key TEXT NOT NULL)"}) {
    if (_data.rows("SELECT key FROM seal").empty()) _data.run("INSERT INTO seal VALUES (?)", {random_token(64)});
    _key = _data.rows("SELECT key FROM seal").front().text(0);
    _newest = _data.rows("SELECT max(id) FROM player").front().whole(0);
}

// 0 for a token that is not of this server.
int64_t LobbyClubs::_owner_of(const std::string& token) const {
    int64_t id = 0;
    if (is_sealed(token, _key)) std::from_chars(token.data(), token.data() + ID_DIGITS, id, 16);
    return id;
}

// Members are found by the hashes of their tokens. How long that takes tells about a hash, which helps nobody to guess
// its token.
Refusal LobbyClubs::admit(Player& player, bool renew) {
    const std::string used = hash_of(player.token);
    const auto member = _data.rows("SELECT id FROM player WHERE token = ? OR fresh_token = ?", {used, used});
    if (!member.empty()) {
        player.id = member.front().whole(0);
        if (!renew) return {};
    } else if (player.token.empty()) {
        player.id = _newest = std::max(_newest + 1, int64_t(_clock() * 1e6));  // no other has come in that microsecond
    } else {
        player.id = _owner_of(player.token);
        if (!player.id || !_data.rows("SELECT 1 FROM player WHERE id = ?", {player.id}).empty()) return "invalid_token";
    }
    player.token = sealed(engine::format("%0*llx", int(ID_DIGITS), static_cast<long long>(player.id)) +
                              random_token(RANDOM_DIGITS), _key);
    if (!member.empty()) {
        _data.run("UPDATE player SET nickname = ?, token = ?, fresh_token = ? WHERE id = ?",
                  {player.nickname, used, hash_of(player.token), player.id});
    }
    return {};
}

void LobbyClubs::_enter(const Player& player, int64_t club) {
    _data.run("INSERT INTO player (id, nickname, club, token) VALUES (?, ?, ?, ?)"
              " ON CONFLICT (id) DO UPDATE SET club = excluded.club",
              {player.id, player.nickname, club, hash_of(player.token)});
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
    _data.run("DELETE FROM invite WHERE club = ? AND code NOT IN"
              " (SELECT code FROM invite WHERE club = ? ORDER BY until DESC LIMIT ?)",
              {club.id, club.id, INVITES_KEPT});
    change.commit();
    return {};
}

Refusal LobbyClubs::join(const Player& player, const std::string& code) {
    if (club_of(player.id).id) return "already_in_club";
    const auto invite = _data.rows("SELECT club FROM invite WHERE code = ? AND until > ?", {hash_of(code), _clock()});
    if (invite.empty()) return "invite_invalid";
    const int64_t club = invite.front().whole(0);
    const auto members = _data.rows("SELECT count(*) FROM player WHERE club = ?", {club});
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
    _data.run("DELETE FROM player WHERE id = ?", {player});
    if (last) _data.run("DELETE FROM club WHERE id = ?", {club.id});
    change.commit();
    return {};
}

Refusal LobbyClubs::hand_over(int64_t player, int64_t to) {
    const Club club = club_of(player);
    if (!club.id) return "not_in_club";
    if (club.owner != player) return "captain_only";
    const auto is_heir = [&](const Member& member) { return member.id == to && to != player; };
    if (std::none_of(club.members.begin(), club.members.end(), is_heir)) return "invalid_teammate";
    _data.run("UPDATE club SET owner = ? WHERE id = ?", {to, club.id});
    return {};
}

}  // namespace server
