#include "server/lobby_clubs.h"

#include <algorithm>

#include "server/secrets.h"

namespace server {

static constexpr size_t TOKEN_LENGTH = 64, INVITE_LENGTH = 8;

LobbyClubs::LobbyClubs(const std::filesystem::path& folder, WallClock clock)
    : _clock(std::move(clock)),
      _data(folder / "lobby.db",
            {"CREATE TABLE club (id INTEGER PRIMARY KEY, name TEXT NOT NULL, owner INTEGER NOT NULL)",
             "CREATE TABLE player (id INTEGER PRIMARY KEY, nickname TEXT NOT NULL, club INTEGER REFERENCES club,"
             " token TEXT NOT NULL UNIQUE, fresh_token TEXT UNIQUE)",
             "CREATE INDEX members ON player (club) WHERE club IS NOT NULL",
             "CREATE TABLE invite (code TEXT PRIMARY KEY, club INTEGER NOT NULL REFERENCES club ON DELETE CASCADE,"
             " until REAL NOT NULL)",
             "CREATE INDEX invites ON invite (club)"}) {}

// Tokens are found by their hashes. How long that takes tells about a hash, which helps nobody to guess its token.
Refusal LobbyClubs::admit(const std::string& token, const std::string& nickname, int64_t& player,
                          std::string& fresh_token) {
    fresh_token = random_token(TOKEN_LENGTH);
    const std::string fresh = hash_of(fresh_token), used = hash_of(token);
    if (token.empty()) {
        if (_data.rows("SELECT max(id) FROM player").front().whole(0) >= MOST_PLAYERS) return "busy";
        _data.run("INSERT INTO player (nickname, token) VALUES (?, ?)", {nickname, fresh});
        player = _data.last_id();
        return {};
    }
    const auto found = _data.rows("SELECT id FROM player WHERE token = ? OR fresh_token = ?", {used, used});
    if (found.empty()) return "invalid_token";
    player = found.front().whole(0);
    _data.run("UPDATE player SET nickname = ?, token = ?, fresh_token = ? WHERE id = ?",
              {nickname, used, fresh, player});
    return {};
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

Refusal LobbyClubs::found(int64_t player, const std::string& name) {
    if (club_of(player).id) return "already_in_club";
    Transaction change(_data);
    _data.run("INSERT INTO club (name, owner) VALUES (?, ?)", {name, player});
    _data.run("UPDATE player SET club = ? WHERE id = ?", {_data.last_id(), player});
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

Refusal LobbyClubs::join(int64_t player, const std::string& code) {
    if (club_of(player).id) return "already_in_club";
    const auto invite = _data.rows("SELECT club FROM invite WHERE code = ? AND until > ?", {hash_of(code), _clock()});
    if (invite.empty()) return "invite_invalid";
    const int64_t club = invite.front().whole(0);
    const auto members = _data.rows("SELECT count(*) FROM player WHERE club = ?", {club});
    if (size_t(members.front().whole(0)) >= MOST_MEMBERS) return "club_full";
    _data.run("UPDATE player SET club = ? WHERE id = ?", {club, player});
    return {};
}

Refusal LobbyClubs::leave(int64_t player) {
    const Club club = club_of(player);
    if (!club.id) return "not_in_club";
    const bool last = club.members.size() == 1;
    if (club.owner == player && !last) return "transfer_captain_first";
    Transaction change(_data);
    _data.run("UPDATE player SET club = NULL WHERE id = ?", {player});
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
