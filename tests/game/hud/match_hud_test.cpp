// The screen of a match: what it offers at each moment, and what fingers, mouse and keys do on it.
#include <gtest/gtest.h>

#include "engine/core/random.h"
#include "engine/os/device.h"
#include "engine/ui/ui.h"
#include "scripts/hud/match_hud.h"
#include "scripts/characters/player.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/scripted_player.h"
#include "scripts/match/user_role.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/pitching.h"
#include "scripts/runtime/screen_hands.h"
#include "support/bare_match.h"

using namespace engine;
using enum MatchButton;

namespace {

// Writes the shown buttons as one line in the order of match_buttons(), so that a whole screen can
// be compared with one string. A disabled button stands in brackets, a line break in its text
// becomes a slash, and a face without text of its own takes the row's. The pause button is left
// out.
std::string shown(const MatchView& view) {
    const MatchFaces faces = match_faces(view, "");
    std::string all;
    for (const MatchButtonRow& row : match_buttons()) {
        const ButtonFace& face = faces[row.button];
        if (!face.shown || row.button == pause_match) continue;
        std::string name = face.text.empty() ? row.text : face.text;
        std::ranges::replace(name, '\n', '/');
        all += (all.empty() ? "" : " ") + (face.enabled ? name : "(" + name + ")");
    }
    return all;
}

// A match with its screen, without a window. Tests send touches and keys through the tree, run
// frames, and read the outcome from the match's own state. The members are declared in order of
// need, as each initializer uses those above it.
struct MatchScreen : testing::Test {
    void begin(std::string_view role) {
        // The seed has to be set before the match starts, so that the start already draws from it.
        match.seed = 3;
        match.start_match(role);
        run(1);
    }
    // One sixtieth of a second, in the order physics, frame, drawing.
    void frame() {
        tree.physics_tick(1.0 / 60);
        tree.frame(1.0 / 60);
        tree.drawn();
    }
    void run(double seconds) {
        // Whole frames only: 0.1 seconds are 6 frames, and anything below a sixtieth runs none.
        for (int i = 0; i < int(60 * seconds); ++i) frame();
    }
    void send(InputEvent event) { tree.send(event); }
    void touch(int finger, Vec2 at, bool down, bool cancelled = false) {
        send(InputEvent::touch(finger, at, down, cancelled));
    }
    void drag(int finger, Vec2 from, Vec2 to) { send(InputEvent::drag(finger, to, to - from)); }
    // Taken from the present layout. A test that keeps the point goes on touching the same spot
    // after the buttons there have changed.
    Vec2 middle(MatchButton which) const { return hud.button(which).global_rect().centre(); }

    Tree tree;
    BareMatch bare{&tree.root()};
    DemoMatch& match = bare.match();
    ControlPreferences preferences;
    CanvasLayer& layer = tree.root().make<CanvasLayer>("Layer", 7);
    MatchHud& hud = layer.add(std::make_unique<MatchHud>(&match, preferences));
    // Batting controls are active only during a match in which the user bats; the callback asks
    // anew each time.
    BattingHud& batting = layer.add(std::make_unique<BattingHud>(
        match.stage.batting, preferences, [this] { return match.active && match.mode == UserMode::batting; }));
};

}  // namespace

// Most views are copies of an earlier one with a field or two changed, so that a difference
// between two expected lines comes from those fields.
TEST(MatchFaces, Each_moment_has_its_buttons) {
    using enum UserMode;
    using enum MatchPhase;
    MatchView loose{.mode = catching, .phase = live, .plays_ball = true, .ball_loose = true, .can_pick_up = true};
    MatchView far = loose;
    // Out of reach, the pick-up button stays but is disabled. Without a loose ball, as in others,
    // it goes away.
    far.can_pick_up = false;
    MatchView others = far;
    others.ball_loose = false;
    MatchView paused = loose;
    paused.paused = true;
    MatchView asked{.mode = fielding, .phase = live, .request = MatchView::Request::pending};
    MatchView holds{.mode = fielding, .phase = live, .has_ball = true, .throwing = {.possible = true}};
    MatchView ends = holds;
    ends.can_call_time = ends.throwing.loading = true;
    // The same loading throw reads differently by role: the fielder's button says 놓기, the
    // catcher's stays 송구.
    MatchView catcher_ends = ends;
    catcher_ends.mode = catching;
    MatchView steal{.mode = catching, .phase = live, .has_ball = true, .throwing = {.possible = true}, .steal = true};
    MatchView pitches{.mode = pitching, .phase = ready, .can_pitch = true, .can_pick_off = {true, false, false}};
    // Runners are on first and third, and -1 leaves second empty. Only first may be picked off, so
    // its button is enabled, third's is in brackets and second has none.
    pitches.game.bases = {4, -1, 7};
    MatchView winds{.mode = pitching, .phase = MatchPhase::pitch, .can_pitch = true};
    // During the wind-up the moment to press replaces the pitch button's text, and the kind and
    // the full effort can no longer be changed.
    winds.pitcher.now = true;
    const std::pair<MatchView, const char*> cases[] = {
        {paused, "경기 계속 로비로 화질 "},
        {loose, "(공 요청) 공 회수"},
        {far, "(공 요청) (공 회수)"},
        {others, "(공 요청)"},
        {asked, "포구 (요청 중)"},
        {holds, "(공 요청) 송구 1루 2루 3루 홈"},
        {ends, "타임 놓기 1루 2루 3루 홈"},
        {catcher_ends, "타임 송구 1루 2루 3루 홈"},
        {steal, "(공 요청) 도루/저지 1루 2루 3루 홈"},
        {{.mode = fielding, .phase = ready}, "포구 (다이빙) (슬라이딩) (공 요청)"},
        {pitches, "투구 구종 ◎/직구 전력 1루/견제 (3루/견제)"},
        {winds, "지금! (구종 ◎/직구) (전력)"},
        {{.mode = running, .phase = live}, "슬라이딩"},
        {{.mode = running, .phase = live, .can_reach = true, .hand = -0.5}, "왼손"},
        {{.mode = dugout, .phase = live, .way = MatchView::Way{}}, ""},
        {{.fast_forward = true, .mode = bench, .phase = live}, "빨리 감는 중… 눌러서 보기"},
        {{.mode = batting, .phase = ready}, ""}};
    for (const auto& [view, buttons] : cases) EXPECT_EQ(shown(view), buttons);
}

// --- in a match

TEST_F(MatchScreen, The_thumb_on_the_throw_loads_it_aims_it_and_lets_it_go) {
    begin("SS");
    match.begin_play({.fair = true}, 5);
    run(0.1);
    const ThrowControl& throwing = match.controls->throwing;
    // The spot is kept for the whole test, since the button's text changes while it is held.
    const Vec2 hand = middle(throw_ball);
    touch(0, hand, true);
    ASSERT_TRUE(throwing.throw_holding);
    touch(1, hand, true);  // a second thumb changes nothing
    touch(1, hand, false);
    run(0.3);
    EXPECT_TRUE(throwing.throw_holding);
    EXPECT_EQ(hud.button(throw_ball).text(), "놓기");
    // A cancelled touch has to drop the throw: it neither stays loaded nor is thrown.
    touch(0, hand, false, true);
    EXPECT_FALSE(throwing.throw_holding || throwing.committed) << "the system took the finger away";

    run(1);
    // The base is tapped before the throw is loaded and has to last until the release, where it is
    // read back as 2.
    touch(1, middle(to_second), true);
    touch(1, middle(to_second), false);
    touch(0, hand, true);
    ASSERT_TRUE(throwing.throw_holding);
    run(0.3);
    // basis[2] is the camera's axis along its line of sight. For unit vectors a distance of 0.05
    // is a turn of about 3 degrees, so the drag must have moved the aim visibly.
    const Vec3 before = match.stage.walker.camera()->world_transform().basis[2];
    drag(0, hand, hand + Vec2(60, 0));
    run(0.1);
    EXPECT_GT(glm::distance(before, match.stage.walker.camera()->world_transform().basis[2]), 0.05f);
    touch(0, hand, false);
    // Stops here if nothing was thrown, because the next line reads through the optional.
    ASSERT_TRUE(throwing.committed);
    EXPECT_EQ(throwing.committed->base, 2);
}

TEST_F(MatchScreen, A_hold_goes_on_where_its_button_has_made_way_for_another) {
    begin("SS");
    // No holder is named here, so the catch button shows first; receive() below hands him the ball
    // while the finger is still down.
    match.begin_play({.fair = true});
    run(0.1);
    const Vec2 hand = middle(catch_ball);
    touch(0, hand, true);
    EXPECT_TRUE(hud.button(catch_ball).held());
    match.field->receive(5, false);  // the ball is in his glove: the throw's button shows there
    run(0.1);
    ASSERT_TRUE(hud.button(throw_ball).visible());
    // The finger went down on the catch button, so lifting it over the throw button must not
    // throw. Only a new press at the same spot loads the throw.
    touch(0, hand, false);
    EXPECT_FALSE(match.controls->throwing.throw_holding || match.controls->throwing.committed);
    touch(0, hand, true);
    EXPECT_TRUE(match.controls->throwing.throw_holding);
    // Cancelled, so that the key below starts with nothing loaded.
    touch(0, hand, false, true);
    run(1);
    send(InputEvent::key_press(Key::e));  // as the key that catches does
    EXPECT_TRUE(match.controls->throwing.throw_holding);
}

TEST_F(MatchScreen, Two_flicks_dive_and_one_catch_is_held_at_a_time) {
    begin("SS");
    // Takes the place of the screen's own view of the match and forces can_jump, so that the catch
    // and the jump can both be pressed.
    hud.facts = [this] {
        MatchView view = match_view(match);
        view.can_jump = true;
        return view;
    };
    match.begin_play({.fair = true});
    run(0.1);
    // The first finger keeps the catch, and the second button refuses to be held as long as it
    // does.
    touch(1, middle(catch_ball), true);
    touch(2, middle(jump_catch), true);
    EXPECT_TRUE(hud.button(catch_ball).held());
    EXPECT_FALSE(hud.button(jump_catch).held());
    touch(2, middle(jump_catch), false);
    touch(1, middle(catch_ball), false);

    const Vec2 rest = hud.to_view(hud.stick().rest);
    // The check at the top runs before each flick, so it also proves that one flick alone does not
    // dive. No frame passes between the two.
    for (int flick = 0; flick < 2; ++flick) {
        EXPECT_FALSE(match.stage.walker.is_diving());
        touch(0, rest, true);
        drag(0, rest, rest + Vec2(80, 0));
        touch(0, rest + Vec2(80, 0), false);
    }
    EXPECT_TRUE(match.stage.walker.is_diving());
}

// With four kinds, right on the wheel is kinds[1], down kinds[2] and left kinds[3].
TEST_F(MatchScreen, The_pitch_is_chosen_from_the_wheel) {
    begin("P");
    run(3);
    const Pitching& rig = match.stage.pitching;
    const std::vector<int> kinds = rig.available_kinds;
    const Vec2 button = middle(pitch_kind), centre = hud.to_view(hud.whole_view().centre());
    // Offsets are in the screen's own units from the middle of the view, and the scale turns them
    // into view coordinates.
    const auto at = [&](Vec2 way) { return centre + way * hud.scale(); };
    // Presses the button, slides to a point of the wheel and lifts there, all with one finger. It
    // returns the kind that is set afterwards, which is the old one if nothing was chosen.
    const auto slide = [&](Vec2 way, bool cancelled = false) {
        touch(0, button, true);
        drag(0, button, at(way));
        touch(0, at(way), false, cancelled);
        frame();
        return rig.kind;
    };
    ASSERT_EQ(kinds.size(), 4u);
    EXPECT_EQ(slide({150, 0}), kinds[1]);
    EXPECT_EQ(slide({0, 200}), kinds[2]) << "outside the ring, and near enough";
    // 60 is too near the centre and 215 too far out, while 200 was still taken above. The kind has
    // to stay as it was.
    for (const Vec2 nothing : {Vec2(0, -60), Vec2(0, -215)}) EXPECT_EQ(slide(nothing), kinds[2]);
    EXPECT_EQ(slide({0, -150}, true), kinds[2]) << "taken away";
    touch(0, button, true);
    // A tap without a slide leaves the wheel open, so another finger can choose from it.
    touch(0, button, false);  // stays open
    frame();
    touch(3, at({-150, 0}), true);
    touch(3, at({-150, 0}), false);
    EXPECT_EQ(rig.kind, kinds[3]);
    send(InputEvent::key_press(Key::digit_1));
    EXPECT_EQ(rig.kind, kinds[0]);
}

// Two fingers are down when the role changes. The one on the stick loses its hold without being
// lifted, while the one on open ground goes on turning the view, now that of the new role.
TEST_F(MatchScreen, Another_role_keeps_only_the_eyes) {
    begin("SS");
    const Vec2 rest = hud.to_view(hud.stick().rest), open = hud.to_view(hud.size() * Vec2(0.6f, 0.2f));
    touch(0, rest, true);
    drag(0, rest, rest + Vec2(80, 0));
    touch(1, open, true);
    match.take_role(UserMode::bench);
    frame();
    EXPECT_FALSE(hud.stick().held());
    // The camera is asked of the match's role again, as the role has just changed.
    const Vec3 before = match.role()->camera()->world_transform().basis[2];
    drag(1, open, open + Vec2(90, 0));
    run(0.1);
    EXPECT_GT(glm::distance(before, match.role()->camera()->world_transform().basis[2]), 0.05f);
}

TEST_F(MatchScreen, A_pause_lets_go_of_all_and_only_its_own_buttons_work) {
    begin("SS");
    match.begin_play({.fair = true}, 5);
    run(0.1);
    touch(0, middle(throw_ball), true);
    touch(1, middle(pause_match), true);
    touch(1, middle(pause_match), false);
    EXPECT_TRUE(match.frozen);
    // Finger 0 was never lifted; the pause itself has to drop the throw, and does so before the
    // next frame. The buttons follow one frame later, which is why frame() comes before the check
    // of visibility.
    EXPECT_FALSE(match.controls->throwing.throw_holding);
    frame();
    EXPECT_FALSE(hud.button(throw_ball).visible());
    touch(1, middle(resume_match), true);
    touch(1, middle(resume_match), false);
    EXPECT_FALSE(match.frozen);
}

// Whatever the player wants to press is there at that moment.
TEST_F(MatchScreen, Whole_matches_are_played_through_it) {
    int caught = 0, surprises = 0, misled = 0;  // balls that he was not told to be his before; others' that he was
    const std::pair<std::string_view, int64_t> matches[] = {{"P", 3}, {"C", 3}, {"SS", 3}, {"SS", 6}, {"SS", 7}};
    for (const auto& [role, seed] : matches) {
        std::unique_ptr<ScreenHands> hands;
        if (role == "SS") hands = std::make_unique<KeyHands>(match, hud, batting);
        else hands = std::make_unique<TouchHands>(match, hud, batting);
        // The reference is taken before the hands are moved into the player, who owns them from
        // then on, and it is used only while he lives.
        const ScreenHands& told = *hands;
        match.seed = seed;
        match.start_match(role);
        ScriptedPlayer player(match, seed, {}, std::move(hands));
        bool told_his = false, foretold = false, held = false;
        int holder = -1;
        // The limit on age ends a match that hangs; the check of the phase after the loop then
        // fails.
        while (match.phase != MatchPhase::finished && match.age < 2400) {
            player.step(1.0 / 60);
            frame();
            const MatchView& now = hud.view();
            const bool holds = now.mode == UserMode::fielding && now.has_ball;
            const bool fields = role == "SS";  // a ball hit back at the pitcher comes too fast for words
            // Counts the frame in which he gets the ball, not those in which he keeps it. foretold
            // still comes from the frames before, as it is renewed further down.
            if (fields && holds && !held) ++caught, surprises += !foretold;
            held = holds;
            // Puts the new holder in place and yields the old one, so a change is seen once. -1
            // means that nobody has the ball.
            const int before = std::exchange(holder, match.field->play.possession);
            const bool others = holder >= 0 && holder != before && holder != match.user_position;
            misled += fields && others && told_his;
            told_his = match_faces(now, "").hint.starts_with("내 공이다!");
            // Stays set once the hint has shown, even if it vanishes before the catch, and is
            // cleared when he holds the ball or play is no longer live.
            foretold = now.phase == MatchPhase::live && !holds && (foretold || told_his);
        }
        EXPECT_EQ(match.phase, MatchPhase::finished) << role;
        EXPECT_GE(told.presses, 5) << role;  // a catcher mostly drags his mitt
        for (const auto& [name, times] : told.missing) ADD_FAILURE() << role << ": " << name << " was not there";
    }
    EXPECT_GT(caught, 3);
    EXPECT_EQ(surprises, 0);
    EXPECT_EQ(misled, 0);
}

// Fingers and keys go down, move, lift or are taken away at random, also where nothing takes them; the match is paused
// and loses the player's attention. When all is let go, nothing is held, and the match goes on.
TEST_F(MatchScreen, Nothing_stays_held_whatever_was_pressed) {
    for (const char* role : {"P", "C", "SS"}) {
        begin(role);
        Random random(5);
        ScriptedPlayer player(match, 3, {});
        // Where each finger went down, empty for one that is up. keys does the same for the keys,
        // so that at the end exactly what is still down can be let go.
        std::array<std::optional<Vec2>, 5> fingers;
        std::array<bool, size_t(Key::count)> keys{};
        // The surroundings of the stick are always in the list, so it is never empty. Buttons that
        // lead out of the match are left out, or there would be nothing to go on with.
        const auto somewhere = [&] {
            std::vector<Vec2> places{
                hud.to_view(hud.stick().rest + Vec2(random.range(-80, 80), random.range(-80, 80)))};
            for (const MatchButtonRow& row : match_buttons()) {
                const bool leads_away = row.button == leave_match || row.button == watch_replay;
                if (hud.button(row.button).usable() && !leads_away) places.push_back(middle(row.button));
            }
            return places[size_t(random.integer(0, int64_t(places.size()) - 1))];
        };
        // One random deed out of ten: four turn a finger's state over, one drags, one changes the
        // focus, one the pause, and the other three turn a key over.
        const auto act = [&] {
            const int finger = int(random.integer(0, 4));
            std::optional<Vec2>& at = fingers[size_t(finger)];
            switch (random.integer(0, 9)) {
                case 0: case 1: case 2: case 3:
                    // exchange() empties the entry and yields the old point, so the finger counts
                    // as up from here on. Three in ten are cancelled instead of lifted.
                    if (at) touch(finger, *std::exchange(at, {}), false, random.uniform() < 0.3);
                    else touch(finger, *(at = somewhere()), true);
                    break;
                case 4:
                    // The stored point is not moved, so the later lift comes where the finger
                    // first went down.
                    if (at) drag(finger, *at, *at + Vec2(60, -40));
                    break;
                case 5: device().focused = !device().focused; break;
                case 6: match.toggle_pause(); break;
                default: {
                    const Key key = Key(random.integer(int(Key::a), int(Key::digit_4)));
                    bool& down = keys[size_t(key)];
                    send(InputEvent::key_press(key, down = !down));
                }
            }
        };
        while (match.age < 400 && match.phase != MatchPhase::finished) {
            // Five seconds with a deed in about 15 of 100 frames, some 45 in all, before
            // everything is let go.
            for (int i = 0; i < 300; ++i) {
                if (random.uniform() < 0.15) act();
                frame();
            }
            // Focus comes back first, then the fingers and keys are let go, and the pause ends
            // last, so letting go is also tried while the match is frozen.
            device().focused = true;
            for (int finger = 0; finger < 5; ++finger) {
                std::optional<Vec2>& at = fingers[size_t(finger)];
                // Even fingers are cancelled and odd ones lifted, so both ways of ending a touch
                // have to leave nothing held.
                if (at) touch(finger, *std::exchange(at, {}), false, finger % 2 == 0);
            }
            for (size_t key = 0; key < keys.size(); ++key) {
                if (std::exchange(keys[key], false)) send(InputEvent::key_press(Key(key), false));
            }
            if (match.frozen) match.toggle_pause();
            frame();
            for (const MatchButtonRow& row : match_buttons()) EXPECT_FALSE(hud.button(row.button).held()) << row.text;
            EXPECT_EQ(hud.stick().value(), Vec2(0.0f));
            EXPECT_FALSE(match.controls->throwing.throw_holding || match.controls->home_control_held());
            EXPECT_FALSE(match.stage.catching.block_pressed || match.stage.walker.paused());
            // Of the ten seconds run below, more than five must count as match time, which would
            // fail if the match were still frozen.
            const double before = match.age;
            for (int i = 0; i < 600; ++i) {  // and he plays on
                player.step(1.0 / 60);
                frame();
            }
            EXPECT_GT(match.age, before + 5) << role;
        }
    }
}
