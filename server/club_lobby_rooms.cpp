// What a player does about clubs and in a room.
#include "engine/core/text.h"
#include "server/club_lobby.h"
#include "server/secrets.h"

namespace server {

namespace json = engine::json;

static constexpr size_t CLUB_NAME_LENGTH = 24, ROOM_CODE_LENGTH = 8;

// Invitations and room codes both come through here. Trimming and upper-casing let a hastily typed
// " ab3k " be looked up as "AB3K".
static std::string code_in(const engine::Json& fields) {
    return engine::upper_ascii(engine::trimmed(json::text(json::at(fields, "code"))));
}

// ---------------------------------------------------------------- clubs

Refusal ClubLobby::_found_club(Visitor& visitor, Command& command) {
    const auto name = name_in(json::at(command.fields, "name"), 1, CLUB_NAME_LENGTH);
    if (!name) return "invalid_text";
    // The name has been checked by now; an unusable one returns before the clubs are asked. On
    // success the club is fetched afresh, because only then does the founder have one to show.
    const Refusal refusal = _clubs.found({visitor.player, visitor.nickname, visitor.token}, *name);
    if (refusal.empty()) _show_club(_clubs.club_of(visitor.player));
    return refusal;
}

Refusal ClubLobby::_join_club(Visitor& visitor, Command& command) {
    // Taken before the code is looked up, so wrong codes use up the allowance as well as right
    // ones. _join_room draws on the same one.
    if (!visitor.codes.take(_clock())) return "rate_limited";
    const Refusal refusal = _clubs.join({visitor.player, visitor.nickname, visitor.token}, code_in(command.fields));
    if (refusal.empty()) _show_club(_clubs.club_of(visitor.player));
    return refusal;
}

Refusal ClubLobby::_invite(Visitor& visitor, Command& command) {
    std::string code;
    const Refusal refusal = _clubs.invite(visitor.player, code);
    // The code goes into the result that accompanies the "ok", so only the player who asked gets
    // it by this way.
    if (refusal.empty()) command.result["invite"] = code;
    return refusal;
}

Refusal ClubLobby::_leave_club(Visitor& visitor, Command&) {
    // A seat is tied to the club it was taken for. It also counts while his line is down, so he
    // has to give it up first.
    if (_seats.contains(visitor.player)) return "leave_room_first";
    // A copy, taken while he still belongs to the club: afterwards it could no longer be found
    // through him. His own entry is then struck from the copy, which leaves those who stay.
    LobbyClubs::Club club = _clubs.club_of(visitor.player);
    const Refusal refusal = _clubs.leave(visitor.player);
    if (!refusal.empty()) return refusal;
    std::erase_if(club.members, [&](const LobbyClubs::Member& member) { return member.id == visitor.player; });
    _show_club(club);
    // An empty object instead of a club tells him that he is in none.
    _tell(visitor.player, json::write({{"type", "club"}, {"club", Json::object()}}));
    return {};
}

Refusal ClubLobby::_hand_club_over(Visitor& visitor, Command& command) {
    const Refusal refusal = _clubs.hand_over(visitor.player, id_in(json::at(command.fields, "player_id")));
    if (refusal.empty()) _show_club(_clubs.club_of(visitor.player));
    return refusal;
}

// ---------------------------------------------------------------- rooms

ClubRoom* ClubLobby::_room_of_club(int64_t club) {
    // Looks through the rooms one by one; null when the club is in none. The id must not be 0: a
    // free team bears club 0, so a room with a free place would match. Both callers turn away
    // players without a club first.
    for (auto& [code, room] : _rooms) {
        if (room.has_club(club)) return &room;
    }
    return nullptr;
}

Refusal ClubLobby::_open_room(Visitor& visitor, Command&) {
    const LobbyClubs::Club club = _clubs.club_of(visitor.player);
    if (!club.id) return "not_in_club";
    if (club.owner != visitor.player) return "captain_only";
    if (_seats.contains(visitor.player)) return "leave_room_first";
    // The owner may have left a room in which clubmates still sit. He then has to join that one by
    // its code, as a club is in one room at a time.
    if (_room_of_club(club.id)) return "club_already_in_room";
    const std::string code = random_code(ROOM_CODE_LENGTH);
    // References to elements of an unordered_map outlive a rehash, so the pointers kept in _seats
    // hold until the room itself is erased.
    ClubRoom& room = _rooms.try_emplace(code, code).first->second;
    room.enter(visitor.player, visitor.nickname, {club.id, club.name, club.owner});
    _seats[visitor.player] = &room;
    _show_room(room, visitor.player);
    return {};
}

Refusal ClubLobby::_join_room(Visitor& visitor, Command& command) {
    if (!visitor.codes.take(_clock())) return "rate_limited";
    const LobbyClubs::Club club = _clubs.club_of(visitor.player);
    if (!club.id) return "not_in_club";
    if (_seats.contains(visitor.player)) return "leave_room_first";
    const auto found = _rooms.find(code_in(command.fields));
    if (found == _rooms.end()) return "room_not_found";
    ClubRoom& room = found->second;
    // Clubmates already in this very room are no obstacle, only those in another one.
    if (ClubRoom* const own = _room_of_club(club.id); own && own != &room) return "club_already_in_room";
    const Refusal refusal = room.enter(visitor.player, visitor.nickname, {club.id, club.name, club.owner});
    if (!refusal.empty()) return refusal;
    // The seat is noted only after the room has accepted him, so a refusal leaves nothing to undo.
    _seats[visitor.player] = &room;
    _show_room(room, visitor.player);
    _show_talk(room, *room.find(visitor.player));
    return {};
}

Refusal ClubLobby::_leave_room(Visitor& visitor, Command&) {
    _give_seat_up(visitor.player);
    // He is told this even when the room goes on for the others.
    _tell(visitor.player, json::write({{"type", "room_closed"}}));
    return {};
}

// The order matters: he is hushed while the room still knows him and his team, then leaves, then
// loses his seat. The room is erased last, as nothing may use the reference after that.
void ClubLobby::_give_seat_up(int64_t player) {
    ClubRoom& room = *_seats.at(player);
    _hush(room, *room.find(player));
    room.leave(player);
    _seats.erase(player);
    if (room.players().empty()) {
        // The key is copied because code() refers to a string inside the room that is being
        // erased.
        _rooms.erase(std::string(room.code()));
    } else {
        _show_room(room);
    }
}

Refusal ClubLobby::_arrange_room(Visitor& visitor, Command& command) {
    const auto field = [&](std::string_view key) -> const Json& { return json::at(command.fields, key); };
    const auto is = [&](std::string_view op) { return command.op == op; };
    const int64_t player = visitor.player;
    ClubRoom& room = _room(visitor);
    const int team = room.find(player)->team;
    // Noted before the command runs, to be compared with the pitcher afterwards.
    const int64_t pitcher = room.pitcher(team);
    // The last branch takes whatever op has no test of its own, so a new op sent here needs its
    // branch before it or it is treated as an answer to a pitcher change.
    const Refusal refusal =
        is("role")              ? room.choose_position(player, json::text(field("role")))
        : is("ready")           ? room.set_ready(player, json::is_true(field("ready")))
        : is("lock_roster")     ? room.lock_roster(player)
        : is("pitchcom_vote")   ? room.choose_pitch_calls(player, json::text(field("mode")))
        : is("pitcher_request") ? room.ask_for_pitcher(player, id_in(field("incoming")), _clock())
                                : room.answer_change(player, json::text(field("change_id")),
                                                     json::is_true(field("accept")), _clock());
    if (!refusal.empty()) return refusal;
    _show_room(room);
    // A vote need not change the pitcher: he stays after a "no", or after a "yes" from the one who
    // asked. If 9 asked to replace 7 and 7 accepts, the pitcher goes from 7 to 9 and the team
    // hears of it.
    if (is("pitcher_vote") && room.pitcher(team) != pitcher) _tell_team(room, team, {{"type", "pitcher_changed"}});
    return {};
}

}  // namespace server
