/*
 * Moves the catcher of the match that runs here by what the friend's device sends. The two take()
 * methods bring in his hands and his sign whenever they arrive, while new_plate(), before_step()
 * and after_ball() are called by the match's own course and do the moving. At each plate it is
 * settled anew whether his body holds the catcher's position; while the user's team bats, the
 * steps pass him by.
 */
#include "scripts/coop/remote_catcher.h"

#include "scripts/match/demo_match.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/players/shirt_number.h"
#include "scripts/referee/slots.h"

using engine::Vec3;

static constexpr double GATHERS = 1.3;  // s with the ball in which he may still want to throw it

RemoteCatcher::RemoteCatcher(DemoMatch& match)
    : _match(match), _hands(*match.field, match.stage.batting, match.stage.catching), _throwing(*match.field) {
    _hands.remote = _throwing.from_afar = true;
    _hands.ratings.run = match.stats.run;
    _hands.ratings.arm = match.stats.arm;
    Catching& rig = _hands.rig;
    rig.caught = rig.blocked_count = rig.missed = 0;
    rig.show_whole(true);
}

RemoteCatcher::~RemoteCatcher() {
    // The field was given a pointer to _hands, so it is taken back before _hands ends with this
    // object.
    _match.field->take_position(slots::CATCHER, nullptr);
    _hands.stop();
    _hands.rig.show_whole(false);
}

// --- from afar

void RemoteCatcher::take(const CatcherHands& hands) {
    if (hands.move && hands.place) _hands.lead_to(*hands.move, *hands.place);
    // The view wants pitch first, while look has yaw in x and pitch in y.
    if (hands.look) _hands.set_view({hands.look->y, hands.look->x, 0});
    if (hands.aim) _hands.rig.aim = *hands.aim;
    _hands.block(hands.block);
    if (_match.frozen) _throwing.cancel();  // as on his device
    for (const auto& [id, what] : hands.events) {
        // Events come again until they are acknowledged. With 4 done, a list of 3, 4, 5 does just
        // 5; the ids must rise within the list, or the lower one is lost.
        if (id <= _last_event) continue;
        _last_event = id;
        if (!_match.frozen) _do(what);
    }
}

void RemoteCatcher::_do(MatchPartner::Event what) {
    using enum MatchPartner::Event;
    switch (what) {
        case throw_begin: return void(_throwing.begin());
        case throw_release: return void(_throwing.release());
        case throw_cancel: return _throwing.cancel();
        case recover: return void(_hands.recover());
    }
}

void RemoteCatcher::take(const CatcherCall& call) {
    // A sign may arrive after its pitch is over; it must not count for the next.
    if (call.plate != _match.rules.play_serial) return;
    if (call.confirmed) _match.pitchcom->take_friends_call(call.sign);
    else _match.pitchcom->take_back_friends_call();
}

// --- from the match

void RemoteCatcher::new_plate() {
    const bool fields = !_match.user_team_bats();
    if (!fields && _hands.rig.active) _hands.stop();
    if (fields) _hands.begin(_match.plate.goes_on);
    _match.field->take_position(slots::CATCHER, fields ? &_hands : nullptr);
    _throwing.take(fields ? slots::CATCHER : -1);
    if (fields && !_match.plate.goes_on)
        shirt_number::wear(_hands.rig.body, shirt_number::of(false, _match.order_of_fielder(slots::CATCHER)));
}

void RemoteCatcher::before_step(double dt) {
    if (_match.user_team_bats()) return;
    _throwing.advance(dt, false);
    _hands.advance(dt);
}

void RemoteCatcher::after_ball(const Vec3& ball_before) {
    if (!_match.user_team_bats()) _hands.after_ball(ball_before);
}

bool RemoteCatcher::settled() const {
    const FieldPlay& defence = _match.field->play;
    // With the ball in his hand for less than GATHERS he may be about to throw, so he is not
    // settled yet.
    const bool gathers = defence.possession == slots::CATCHER && defence.gather < GATHERS;
    return _hands.settled() && !_throwing.under_way() && !gathers;
}
