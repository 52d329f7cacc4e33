/*
 * Keeps the two teams and their players and judges each request against them: an empty refusal
 * means it was done, any other leaves the room as it was. Players enter, take positions, settle
 * who calls the pitches and report ready; then the captain, the first in the list, locks the
 * roster. From then on positions change only by a change of pitcher, which one player asks for and
 * the other answers, until somebody leaves and the lock falls. The caller hands in the time, and
 * apart from find, enter and leave, methods given a player's id expect him to be in the room.
 */
#include "server/club_room.h"

#include <algorithm>

#include "engine/io/json.h"

namespace server {

using engine::Json;

static constexpr size_t ROOM_FOR_TALK = 16000;  // bytes; a line of the lobby holds 16384

// ---------------------------------------------------------------- who is here

ClubRoom::Player* ClubRoom::find(int64_t player) {
    const auto found = std::find_if(_players.begin(), _players.end(), [&](const Player& p) { return p.id == player; });
    // Points into the vector, so it holds only until somebody enters or leaves.
    return found == _players.end() ? nullptr : &*found;
}

// Null means that nobody has taken the position and the computer plays it.
const ClubRoom::Player* ClubRoom::_at(int team, std::string_view position) const {
    const auto found = std::find_if(_players.begin(), _players.end(),
                                    [&](const Player& p) { return p.team == team && p.position == position; });
    return found == _players.end() ? nullptr : &*found;
}

size_t ClubRoom::_count(int team) const {
    return size_t(std::count_if(_players.begin(), _players.end(), [&](const Player& p) { return p.team == team; }));
}

int ClubRoom::_team_of(int64_t club) const {
    // Free teams bear club id 0, so a search for 0 gives the first free one, team 0 before team 1.
    const auto found = std::find_if(_teams.begin(), _teams.end(), [&](const Team& t) { return t.club.id == club; });
    return found == _teams.end() ? NO_TEAM : int(found - _teams.begin());
}

bool ClubRoom::has_club(int64_t club) const { return _team_of(club) != NO_TEAM; }

int64_t ClubRoom::pitcher(int team) const {
    const Player* const found = _at(team, "P");
    return found ? found->id : 0;
}

// The caller makes sure that he has no seat yet; the list is not searched for him here.
Refusal ClubRoom::enter(int64_t player, std::string nickname, const Club& club) {
    if (_locked) return "room_locked";
    int team = _team_of(club.id);
    if (team == NO_TEAM) {
        team = _team_of(0);
        if (team == NO_TEAM) return "room_not_found";  // the code is for others
        if (club.owner != player) return "opposing_captain_first";
        // Nothing can be refused after the place is claimed: a team that was free has no players,
        // so the size check below passes.
        _teams[team].club = club;
    }
    if (_count(team) >= TEAM_SIZE) return "team_full";
    _players.push_back({.id = player, .nickname = std::move(nickname), .team = team});
    return {};
}

void ClubRoom::leave(int64_t player) {
    const Player* const leaver = find(player);
    if (!leaver) return;
    // Read now, because after the erase the pointer no longer means him.
    const int team = leaver->team;
    const PitcherChange& change = _teams[team].change;
    // answer_change looks up both players without a check, so a change must not outlive either of
    // them.
    if (change.incoming == player || change.outgoing == player) _teams[team].change = {};
    _players.erase(_players.begin() + (leaver - _players.data()));
    // Resets everything of the team, its chat and pitch calls included, and frees the place for
    // another club.
    if (_count(team) == 0) _teams[team] = {};
    // Those who stay keep their "ready", so they need not report again before the next lock.
    _locked = false;
}

// ---------------------------------------------------------------- the roster

void ClubRoom::_move(Player& player, std::string position) {
    player.position = std::move(position);
    // The wish belonged to the old position; whoever is now in the battery has to choose anew.
    player.pitch_calls.clear();
    // Under a locked roster "ready" stays, since set_ready would refuse to give it back.
    if (!_locked) player.ready = false;
}

Refusal ClubRoom::choose_position(int64_t id, std::string_view position) {
    Player& player = *find(id);
    if (_locked) return "room_locked";
    if (!is_position(position)) return "invalid_text";
    const Player* const holder = _at(player.team, position);
    // Choosing one's own position again costs neither "ready" nor the wish about pitch calls.
    if (holder == &player) return {};
    if (holder) return "role_occupied";
    PitcherChange& change = _teams[player.team].change;
    // Otherwise a later "yes" could put the incoming player at "P" beside somebody who took the
    // free position meanwhile.
    if (change.outgoing == id) change = {};  // he pitches no more
    _move(player, std::string(position));
    return {};
}

Refusal ClubRoom::set_ready(int64_t id, bool ready) {
    Player& player = *find(id);
    if (_locked) return "room_locked";
    // Together with _move this keeps a rule: who is ready has a position. lock_roster therefore
    // need not look at positions.
    if (ready && player.position.empty()) return "position_first";
    player.ready = ready;
    return {};
}

Refusal ClubRoom::lock_roster(int64_t id) {
    if (_players.front().id != id) return "captain_only";
    if (_locked) return "room_locked";
    // A missing opponent is answered like one who is not ready.
    if (_count(0) == 0 || _count(1) == 0) return "not_all_ready";
    if (!std::all_of(_players.begin(), _players.end(), [](const Player& p) { return p.ready; })) return "not_all_ready";
    if (!_pitch_calls(0).agreed || !_pitch_calls(1).agreed) return "pitchcom_disagreement";
    _locked = true;
    return {};
}

// ---------------------------------------------------------------- who calls the pitches

// The battery's two people must want the same; beside a computer the one decides, between two computers the team.
ClubRoom::PitchCalls ClubRoom::_pitch_calls(int team) const {
    const Player* const pitcher = _at(team, "P");
    const Player* const catcher = _at(team, "C");
    if (!pitcher && !catcher) return {true, true, _teams[team].computers_calls};
    const std::string& mode = (pitcher ? pitcher : catcher)->pitch_calls;
    // A lone pitcher or catcher decides by his own choice. With both, "pitcher" against "" or
    // "catcher" is no agreement, while "catcher" from both gives that mode.
    if (mode.empty() || (catcher && catcher->pitch_calls != mode)) return {};
    return {true, false, mode};
}

Refusal ClubRoom::choose_pitch_calls(int64_t id, std::string_view mode) {
    Player& player = *find(id);
    if (mode != "pitcher" && mode != "catcher") return "invalid_text";
    // The lock is not asked about here, because a change of pitcher under a locked roster clears
    // wishes that must then be chosen again.
    if (_pitch_calls(player.team).anyone_may_choose) {
        _teams[player.team].computers_calls = mode;
    } else if (player.position == "P" || player.position == "C") {
        player.pitch_calls = mode;
    } else {
        return "battery_only";
    }
    return {};
}

// ---------------------------------------------------------------- a new pitcher

Refusal ClubRoom::ask_for_pitcher(int64_t id, int64_t incoming, double now) {
    const int team = find(id)->team;
    const Player* const pitcher = _at(team, "P");
    const Player* const other = find(incoming);
    // Also refused while the computer pitches, as there is nobody to trade places with.
    if (!pitcher || !other || other->team != team || other == pitcher) return "invalid_teammate";
    if (id != incoming && id != pitcher->id) return "participants_only";
    // Goes by the flag, not the time: an overdue change blocks a new one until expire_changes has
    // closed it.
    if (_teams[team].change.open) return "change_pending";
    // Numbers start at 1, which leaves 0 for "no change". Asked at 100, it can be answered until
    // just before 160.
    _teams[team].change = {++_changes, incoming, pitcher->id, id, now + CHANGE_WAITS, true};
    return {};
}

bool ClubRoom::expire_changes(double now) {
    bool any = false;
    for (Team& team : _teams) {
        if (!team.change.open || now < team.change.until) continue;
        team.change.open = false;  // kept, so that a late answer is told why it came to nothing
        any = true;
    }
    return any;
}

Refusal ClubRoom::answer_change(int64_t id, std::string_view change_id, bool accept, double now) {
    PitcherChange& change = _teams[find(id)->team].change;
    if (change.id == 0 || std::to_string(change.id) != change_id) return "change_not_found";
    if (id != change.incoming && id != change.outgoing) return "participants_only";
    // The time is checked as well, since expire_changes may not have run yet.
    if (!change.open || now >= change.until) return "change_expired";
    // Asking was his consent already; the change keeps waiting for the other.
    if (accept && id == change.asked_by) return {};
    if (accept) {
        Player &incoming = *find(change.incoming), &outgoing = *find(change.outgoing);
        // Copied before _move overwrites it. If catcher 9 comes in for pitcher 7, 9 gets "P" and 7
        // gets "C"; if 9 had no position, 7 ends up without one.
        std::string left = incoming.position;
        _move(incoming, "P");
        _move(outgoing, std::move(left));
    }
    // A "no" from either comes straight here, so the asker can also withdraw. Any further answer
    // finds no change.
    change = {};
    return {};
}

// ---------------------------------------------------------------- what is seen and said

Json ClubRoom::seen_by(int viewers) const {
    const Team& own = _teams[viewers];
    Json clubs = Json::array(), people = Json::array(), change = Json::object();
    // Both teams are listed, a free one with an empty name, so that a player's "team" is the index
    // into this list.
    for (const Team& team : _teams) clubs.push_back({{"name", team.club.name}});
    for (const Player& player : _players) {
        people.push_back({{"id", std::to_string(player.id)},
                          {"nickname", player.nickname},
                          {"team", player.team},
                          {"role", player.position},
                          {"ready", player.ready}});
    }
    // Only the viewers' own change is shown, and below only their own pitch calls.
    if (own.change.open) {
        change = {{"id", std::to_string(own.change.id)},
                  {"incoming", std::to_string(own.change.incoming)},
                  {"outgoing", std::to_string(own.change.outgoing)}};
    }
    const PitchCalls calls = _pitch_calls(viewers);
    return {{"code", _code},
            {"team", viewers},
            {"clubs", std::move(clubs)},
            {"players", std::move(people)},
            {"captain", std::to_string(_players.front().id)},
            {"phase", _locked ? "roster_locked" : "open"},
            {"pitchcom", {{"agreed", calls.agreed}, {"mode", calls.mode}}},
            {"can_choose_ai_pitchcom", calls.anyone_may_choose},
            {"pitcher_change", std::move(change)}};
}

void ClubRoom::keep_talk(int team, Json message) {
    std::deque<Json>& talk = _teams[team].talk;
    talk.push_back(std::move(message));
    // The 51st line pushes out the oldest.
    if (talk.size() > TALK_KEPT) talk.pop_front();
}

Json ClubRoom::talk(int team) const {
    const std::deque<Json>& talk = _teams[team].talk;
    auto first = talk.end();
    // Goes back from the newest line and stops before the one that would not fit; the 1 is for the
    // comma. With lines of 6000 bytes the sums are 6001, 12002 and 18003, so the newest two are
    // sent, the older of them first.
    for (size_t bytes = 0; first != talk.begin(); --first) {
        bytes += engine::json::write(*std::prev(first)).size() + 1;
        if (bytes > ROOM_FOR_TALK) break;
    }
    return Json(Json::array_t(first, talk.end()));
}

}  // namespace server
