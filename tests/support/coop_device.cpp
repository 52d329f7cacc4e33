/*
 * Plays one person's part of a match for two through the game's own buttons and controls. Each
 * step() finds out where the device stands, presses what is next or acts on the field, moves the
 * visitor on by a frame and then reads what is shown into _status. A ScriptedPlayer does all but
 * the catching, and of that the live play without a thief; signs, mitt and throws at thieves are
 * made here. A device with a replica measures the shown ball, the other one counts the match's
 * events. The sums grow until play_again() clears them.
 */
#include "support/coop_device.h"

#include <cmath>
#include <cstring>
#include <fstream>
#include <sstream>

#include "engine/core/text.h"
#include "engine/io/settings_file.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/coop/battery_coop.h"
#include "scripts/coop/coop_panel.h"
#include "scripts/coop/remote_catcher.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/play_replay.h"
#include "scripts/network/battery_client.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double PRESSES_EVERY = 0.6, READS_RESULT = 1.5;  // s
constexpr double HOLDS_THROW = 0.15, THROWS_AGAIN = 1.2;  // s
constexpr double STARTS = 0.3;                           // m towards the next base: he means to go on
constexpr double LONGEST_PHASE = 90;                     // s of the match's clock
constexpr double LEAP = 0.3, FASTEST_THROW = 45;         // m, m/s
constexpr double FARTHEST_STEP = 0.35;                   // m that a man comes in a frame

// Cuts what is too long, by bytes: a field of 16 keeps 15 and the closing zero, which strncpy
// leaves out when the text fills its room.
template <size_t SIZE> void copy(char (&to)[SIZE], const std::string& from) {
    std::strncpy(to, from.c_str(), SIZE - 1);
    to[SIZE - 1] = 0;
}

CoopSeen seen(const DemoMatch& match, int64_t tick) {
    const GameState& game = match.rules;
    CoopSeen now{.tick = tick, .call = match.last_call.serial, .phase = int(match.phase), .inning = game.inning,
                 .half = game.half, .outs = game.outs, .balls = game.balls, .strikes = game.strikes,
                 .plates = game.completed_plates, .verdict = int(match.last_call.verdict), .winner = game.winner};
    std::ranges::copy(game.score, now.score);
    std::ranges::copy(game.bases, now.bases);
    return now;
}

}  // namespace

// The members' order counts: visitor comes first, because _people takes the match out of its
// stadium, and _people comes after _person and _status, which its callback uses.
CoopDevice::CoopDevice(const Person& person, bool drawn)
    : visitor(drawn ? Vec2(640, 360) : Vec2(1600, 900), Device::Build::desktop, drawn), _person(person),
      _random(uint64_t(person.seed)),
      _people(*visitor.stadium->demo_match, [this](const std::string& what) {
          _fault(format("%s at %.2f: ", _person.pitches ? "pitcher" : "catcher", match().age) + what);
      }) {
    visitor.enter_lobby();
    visitor.skip_course();
    match().rules.recorded.connect([this](const RulesEvent& event) {
        _status.pickoffs += event.event == Ruling::pickoff && !match().user_team_bats();
        if (event.event != Ruling::out || match().phase != MatchPhase::live || match().user_team_bats()) return;
        // Whether the catcher has the ball at the moment of the out; without it the out is not
        // his.
        const bool tagged = event.out.reason == OutReason::tag, his = match().field->holds(slots::CATCHER);
        _status.thrown_out += tagged && match().pitch.steals.contains(event.runner) && !match().batted();
        _status.out_at_home += his && (tagged || event.out.base == HOME);
        _status.tags += his && tagged;
    });
    match().stage.batting.pitch_resolved.connect([this](const Batting::Result& result) {
        // _hands exists only on the field and not while idle, so pitches that nobody plays here
        // are left out.
        if (!_person.pitches || !_hands || match().user_team_bats()) return;
        ++_status.met;
        _status.caught += result.caught;
    });
}
CoopDevice::~CoopDevice() = default;

void CoopDevice::reach(int port) {
    SettingsFile server;
    server.set("server", "host", "127.0.0.1");
    server.set("server", "port", int64_t(port));
    server.set("server", "tls", false);
    server.save(files::user_path("game_server.cfg"));
}

void CoopDevice::join(const std::filesystem::path& invitation) {
    // Merges the folder's contents into his own; a file that is already there makes the copy
    // throw.
    std::filesystem::copy(invitation, visitor.folder.path, std::filesystem::copy_options::recursive);
}

void CoopDevice::play_again(int64_t seed, double calls_after) {
    _person.seed = seed;
    _person.calls_after = calls_after;
    _random.reseed(uint64_t(seed));
    _status = {};
    // The visitor's clock runs on from match to match, so these go back to values that mean none:
    // -10 lies far enough back that THROWS_AGAIN never holds up the first throw.
    _holds_since = _saw_thief = -1;
    _threw_at = -10;
    _catcher.reset();
    _others.clear();
    _half = -1;
}

bool CoopDevice::keeps_what_he_earns() {
    const std::string before = files();
    // The gain must be on the disk as soon as the call returns. When it is refused the files are
    // not read again.
    return visitor.stadium->demo_profile->add_diamonds(1).ok && files() != before;
}

void CoopDevice::press_escape() {
    InputEvent key = InputEvent::key_press(Key::escape);
    visitor.tree.send(key);
}

void CoopDevice::_fault(const std::string& what) {
    // The first fault keeps its text, since what follows may come of it; the others are only
    // counted.
    if (_status.faults++ == 0) copy(_status.fault, what);
}

std::string CoopDevice::files() const {
    std::stringstream all;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(visitor.folder.path)) {
        if (!entry.is_regular_file() || entry.path().filename() == "performance_last.json") continue;
        // The path is part of the text, so a new file shows even when it is empty.
        all << entry.path() << "\n" << std::ifstream(entry.path()).rdbuf() << "\n";
    }
    return all.str();
}

// --- from the lobby and back

void CoopDevice::_press_what_is_next(const std::string& code) {
    using enum CoopStatus::Where;
    if (_status.where == lobby) {
        visitor.stadium->demo_menu->open_page("friends");
        // The button may not be there yet; the next press tries again.
        if (Button* const way = visitor.seen("친구와 배터리 플레이")) way->fire();
        return;
    }
    CoopPanel& panel = session()->panel();
    if (_status.where == result) {
        // Set before he leaves, so that step() presses nothing more in the lobby and no second
        // match begins.
        _status.done = true;
        return panel.leave->fire();
    }
    const BatteryClient& client = session()->client();
    // Without a token he is in no room yet. The pitcher makes one; the catcher can do nothing
    // until the friend's code has come.
    if (client.token.empty()) {
        if (_person.pitches) return panel.create->fire();
        if (code.empty()) return;
        panel.entry->set_text(code);
        return panel.join->fire();
    }
    copy(_status.code, client.code);
    // The same button takes his readiness back once it is given, so it is pressed only while it
    // does not yet say so.
    const bool has_said_so = panel.action->text() == "준비 취소";
    if (!has_said_so) panel.action->fire();
}

const CoopStatus& CoopDevice::step(const std::string& code) {
    using enum CoopStatus::Where;
    const BatteryCoop* const now = session();
    const CoopStatus::Where before = _status.where;
    // The panel alone does not tell the room from the result: it is the result when the session
    // still plays behind it.
    _status.where = !now || !(now->playing() || now->in_panel()) ? lobby : !now->in_panel() ? field
                    : now->playing()                                     ? result : room;
    // A new place starts the wait afresh, so nothing is pressed in the frame in which it appears,
    // and a result stands for 1.5 s.
    if (_status.where != before) _next_press = visitor.now + (_status.where == result ? READS_RESULT : PRESSES_EVERY);
    if (!idle && !_status.done && visitor.now >= _next_press) {
        _next_press = visitor.now + PRESSES_EVERY;
        if (_status.where != CoopStatus::Where::field) _press_what_is_next(code);
    }
    // Set in every frame in the room, so the seed is there whenever the match begins.
    if (_status.where == CoopStatus::Where::room) match().seed = _person.seed;
    // The next match gets new hands, which start from the seed again.
    if (_status.where != CoopStatus::Where::field) _hands.reset();
    else if (!idle) _play();
    visitor.step();
    // Read after the frame, while where still tells of the time before it.
    _status.held = match().active && match().frozen;
    _status.can_watch = match().stage.replay.available();
    _status.watches = match().stage.replay.playing;
    if (session()) copy(_status.room, session()->panel().status->text());
    if (session() && session()->playing()) _count();  // the step may have ended the one from before
    return _status;
}

// --- what he does

void CoopDevice::_play() {
    if (!_hands) _hands = std::make_unique<ScriptedPlayer>(match(), _person.seed, ScriptedPlayer::Skill{});
    if (match().frozen) return;
    // Pitching, batting and the bench are left to the script; what follows is for the catcher
    // alone.
    if (match().mode != UserMode::catching) return _hands->step(Visitor::DT);
    _call();
    _catch();
}

// He holds the mitt where he has called the pitch, and his knees on the ground where he has called it there.
void CoopDevice::_call() {
    MatchPitchcom& pitchcom = *match().pitchcom;
    // A confirmed sign ends it for this pitch; until then a sign that was not taken is tried again
    // in the next frame.
    if (!pitchcom.open() || pitchcom.signs.confirmed || match().phase_age < _person.calls_after) return;
    const std::vector<int> kinds = pitchcom.kinds();
    // Values in braces are drawn from left to right, so the same seed gives the same course.
    const DVec2 course{_random.range(-0.2, 0.2), _person.calls_dirt ? 0.25 : _random.range(0.5, 1.1)};
    MatchControls& controls = *match().controls;
    controls.call_kind(kinds[size_t(_random.integer(0, int64_t(kinds.size()) - 1))]);
    controls.call_course(course);
    controls.send_call();
    _status.signs += pitchcom.signs.confirmed;
    controls.block(_person.calls_dirt);
    const double off = _random.range(0, _person.mitt_off), way = _random.range(0, TAU);
    // A point at a random distance and angle around the called course, less where the mitt is now:
    // the way still to go. The drag counts y downwards, so 0.05 right and 0.05 up becomes (20,
    // -20).
    const Vec2 to = Vec2(course) + Vec2(off * std::cos(way), off * std::sin(way)) - match().catcher->rig.aim;
    controls.drag_mitt(Vec2(to.x, -to.y) / 0.0025f);
}

// A runner who goes back to his base before the pitch, or stands off it, is none.
void CoopDevice::_watch_runners() {
    _thief_to = 0;
    // Cleared in each frame before the pitch, so the lead he has then becomes his nearest and
    // nobody counts as going yet.
    if (match().phase == MatchPhase::ready) _nearest.clear();
    for (const auto& [id, man] : match().rules.runners) {
        const auto where = match().runners->where(id);
        // Only steals of second and third are watched; a man on third is left out.
        if (!where || !man.running() || man.base < 1 || man.base > 2) continue;
        const Vec3 from(BAGS[size_t(man.base)]), to(BAGS[size_t(man.base) + 1]);
        // How far he is along the line to the next base; steps to the side do not count.
        const double off = glm::dot(flat(where->position - from), glm::normalize(flat(to - from)));
        double& nearest = _nearest.try_emplace(id, off).first->second;
        nearest = std::min(nearest, off);
        // With a lead of 3 m that shrinks to 2.5, he goes once he is beyond 2.8. Of two who go,
        // the throw is for the one farther ahead.
        if (off > nearest + STARTS) _thief_to = std::max(_thief_to, man.base + 1);
    }
}

void CoopDevice::_catch() {
    _watch_runners();
    const int thief = _thief_to;
    const bool pitched = match().phase == MatchPhase::pitch || (match().phase == MatchPhase::live && !match().batted());
    // The time is kept from the first frame in which somebody goes, or the reaction would start
    // anew in each one.
    if (!pitched || thief == 0) _saw_thief = -1;
    else if (_saw_thief < 0) _saw_thief = visitor.now;
    const bool goes = _saw_thief >= 0 && visitor.now >= _saw_thief + _person.reaction;
    if (goes && _throw(thief)) return;
    // A throw is loaded in one frame and let go in a later one, at least 0.15 s on, even if the
    // thief has turned back meanwhile.
    if (_holds_since >= 0 && visitor.now >= _holds_since + HOLDS_THROW) {
        match().controls->throw_release();
        _threw_at = visitor.now;
        _holds_since = -1;
    }
    if (match().phase == MatchPhase::live) {
        // The script would move the same man, so it rests while he minds a thief or has a throw
        // loaded.
        if (!goes && _holds_since < 0) _hands->step(Visitor::DT);
        return;
    }
    match().controls->set_move(Vec2(0.0f));              // so he goes back to his place
    if (match().phase == MatchPhase::ready) match().catcher->turn_to(Vec3(RUBBER) + Vec3(0, 1.2f, 0), Visitor::DT);
}

bool CoopDevice::_throw(int base) {
    if (_holds_since >= 0 || visitor.now < _threw_at + THROWS_AGAIN) return false;
    // Aims from his eyes at a point 1.3 m above the bag, since the throw is begun along his view.
    const Vec3 way = Vec3(BAGS[size_t(base)]) + Vec3(0, 1.3f, 0) - match().catcher->camera()->world_position();
    match().catcher->set_view({std::atan2(way.y, glm::length(flat(way))), yaw_of(way.x, way.z), 0});
    match().controls->throw_begin();
    // When the game does not take the throw, nothing is noted and the next frame tries again.
    if (!match().controls->throwing.throw_holding) return false;
    _holds_since = visitor.now;
    return true;
}

// --- what is seen

void CoopDevice::_count() {
    const BatteryCoop& now = *session();
    const bool shows = now.replica() != nullptr;
    int64_t tick = match().completed_frames;
    // The replica's own tick, not that of the local match; -1 until something has arrived.
    if (shows) tick = now.replica()->newest() ? now.replica()->newest()->tick : -1;
    _status.seen = seen(match(), tick);
    _status.age = shows ? now.replica()->shown_age() : match().age;
    _status.seconds = match().age;
    _look_at_catcher();
    _look_at_others();
    if (_status.where == CoopStatus::Where::field && !match().frozen) _people.advance(Visitor::DT);
    copy(_status.badge, now.badge());
    if (now.in_panel()) copy(_status.result, now.panel().code->text());
    if (shows) return _look_at_ball();
    const int pitches = match().pitcher_book->pitch_count;
    // The book counts on through the match, so the difference to the last frame is added while his
    // team fields: from 12 to 13 adds one. The old count has to be used before it is replaced.
    if (!match().user_team_bats()) _status.own_pitches += pitches - _status.pitches;
    _status.pitches = pitches;
    if (now.remote()) _status.heard = now.remote()->last_event();
    const bool goes = match().phase == MatchPhase::live && !match().batted() && !match().pitch.steals.empty();
    if (goes && !match().user_team_bats() && std::exchange(_counted, match().rules.play_serial) != _counted)
        for (const auto& [id, base] : match().pitch.steal_goals) _thieves[id] = base - 1, ++_status.thieves;
    if (match().phase != MatchPhase::live) {
        // Emptied as it is read, so each thief is judged once, when the play is over. One who went
        // from first for second and still runs with base 1 was sent back; one who is out or has
        // moved on was not.
        for (const auto& [id, base] : std::exchange(_thieves, {})) {
            const RunnerRecord* const man = match().rules.runner(id);
            _status.sent_back += man && man->running() && man->base == base;
        }
    }
    _count_throws_home();
    if (!match().frozen && match().phase_age > LONGEST_PHASE && match().phase != MatchPhase::finished)
        _fault(format("phase %d goes on for ever at %.1f, inning %d half %d", int(match().phase), match().age,
                      match().rules.inning, match().rules.half));
}

void CoopDevice::_count_throws_home() {
    const FieldPlay& play = match().field->play;
    const bool goes = match().phase == MatchPhase::live && !match().user_team_bats() && play.throwing &&
                      play.throw_base == HOME && play.receiver == slots::CATCHER;
    // Counts the frame in which the throw begins; its flight lasts for many.
    _status.thrown_home += goes && !_goes_home;
    _goes_home = goes;
}

void CoopDevice::_look_at_catcher() {
    const Catching& rig = match().stage.catching;
    const bool seen_now = rig.active && !match().user_team_bats();
    // No place is kept while he is not active, so his return elsewhere is not taken for a step.
    const std::optional<Vec3> at = seen_now ? std::optional(rig.body->world_position()) : std::nullopt;
    const std::optional<Vec3> before = std::exchange(_catcher, at);
    if (at && before) _status.catchers_step = std::max<double>(_status.catchers_step, flat_distance(*at, *before));
}

void CoopDevice::_look_at_others() {
    std::map<int, Vec3> now;
    const auto look = [&](int who, const ComputerBody& man) { if (man.visible) now[who] = man.world_position(); };
    // Only a half in which a pitch has been awaited matches below. Until then now stays empty,
    // which also forgets the places from before the change.
    if (match().phase == MatchPhase::ready) _half = match().rules.half_serial;
    // Until the first pitch of a half is awaited time flies, and all are put in their places.
    if (match().mode != UserMode::bench && _half == match().rules.half_serial) {
        for (const MatchFielder* man : match().field->actors) look(man->slot, *man);
        // Runners are kept behind the slots, so that an id never meets a fielder's number.
        for (const auto& [id, man] : match().runners->ai_runners) look(slots::COUNT + id, *man.body);
    }
    for (const auto& [who, at] : std::exchange(_others, now)) {
        // Whoever is gone from this frame has made no step, and whoever is new is not among those
        // looked at.
        const double step = now.contains(who) ? flat_distance(at, now[who]) : 0;
        _status.jump = std::max(_status.jump, step);
        _status.jumps += step > FARTHEST_STEP;
    }
}

void CoopDevice::_look_at_ball() {
    const Baseball& ball = *match().active_ball;
    const Vec3 at = ball.world_position();
    const std::optional<Vec3> before = std::exchange(_ball, ball.visible ? std::optional(at) : std::nullopt);
    const double speed = ball.live ? glm::length(ball.velocity()) : FASTEST_THROW;  // from hand to hand, too
    const double shown = before && ball.visible ? glm::distance(at, *before) / Visitor::DT : 0;
    // A ball that is caught or hit slows within a frame but has still come the faster way, so the
    // speed of the frame before counts too. Stored before the return below, or the next frame
    // would compare with an old one.
    const double fastest = std::max(speed, std::exchange(_ball_speed, std::max(speed, shown)));
    const bool another = match().phase == MatchPhase::ready && match().phase_age < 2;  // the pitcher has one
    if (!before || !ball.visible || match().frozen || match().mode != UserMode::catching || another) return;
    // With 40 m/s and a frame of 1/60 s, 1.4 times the flight allows 0.93 m; a step of 1.3 m is
    // then 0.37 beyond it and counts as a leap.
    const double step = shown * Visitor::DT, own = fastest * Visitor::DT * 1.4;
    _status.leap = std::max(_status.leap, step - own);
    _status.leaps += step - own > LEAP;
    // A pitch flies towards greater z; 2 cm back are let pass.
    _status.backward += match().phase == MatchPhase::pitch && ball.live && at.z < before->z - 0.02f;
}
