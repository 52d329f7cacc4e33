// What the match screen works out before it paints: its words, the memory of a throw, the aiming of a pitch.
#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/hud/match_graphics.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/practice/pitch_aim.h"

using namespace engine;

namespace {

// Paints the scoreboard into a Drawing in memory, so that the tests can read back where something
// landed. Text is found by its words, lamps and bases by comparing two paintings that differ in
// one count. The canvas, the view and the layout all measure 1600 by 900 at scale 1, so positions
// from one mean the same in the others.
struct Scoreboard {
    struct Screen : FittedScreen {
        Screen() : FittedScreen("Screen") {}
        void place_all() override {}
    };
    Scoreboard() {
        View& view = tree.root().make<View>("View");
        view.size = {1600, 900};
        // Units, view and window get one size, so that no scaling comes between the layout and
        // what is painted.
        view.units = tree.view_size = tree.window_size = {1600, 900};
        // The tree owns the screen. The bare pointer lives as long as the tree beside it.
        screen = &view.add(std::make_unique<Screen>());
    }
    Drawing paint(const GameState& game) const {
        Drawing drawing;
        Canvas canvas(drawing, {1600, 900}, 1);
        const MatchView seen{.game = game, .teams = {"AWAY", "HOME"}};
        match_graphics::scoreboard({canvas, *screen, seen, layout, {}, {}});
        return drawing;
    }
    // Compares the whole text, so "2" does not find "12". The first match wins, which is why the
    // tests choose numbers that differ from each other. With no match it records a failure and
    // returns the origin instead of stopping the test.
    Vec2 place_of(const GameState& game, std::string_view text) const {
        for (const Drawing::Piece& piece : paint(game).pieces) {
            if (piece.text && piece.text->text == text) return piece.baseline;
        }
        ADD_FAILURE() << text << " is not on the board";
        return Vec2(0.0f);
    }
    // Middle of what shows another colour.
    Vec2 changed(const GameState& before, const GameState& after) const {
        // The two paintings are compared vertex by vertex, which works as long as a lit lamp or a
        // taken base changes colours and not the number or order of the shapes. Should the second
        // painting have more vertices, at() throws.
        const Drawing was = paint(before), is = paint(after);
        // A negative width means that nothing has been found yet. The first changed vertex
        // replaces it, and later ones widen the rectangle.
        Rect spot{{0, 0}, Vec2(-1.0f)};
        for (size_t i = 0; i < is.vertices.size(); ++i) {
            if (is.vertices[i].color == was.vertices.at(i).color) continue;
            const Rect at{is.vertices[i].position, Vec2(0.0f)};
            spot = spot.size.x < 0 ? at : spot.merged(at);
        }
        EXPECT_GE(spot.size.x, 0) << "nothing changed";
        return spot.centre();
    }
    Tree tree;
    Screen* screen = nullptr;
    MatchLayout layout = MatchLayout::make({1600, 900}, 1, ControlPreferences());
};

}  // namespace

TEST(MatchPicture, Says_how_many_are_out_and_who_is_on_base) {
    // A base of -1 is empty, and any other number is a runner, 0 included, as the last case shows
    // with its man on second. That case also has three out and still reads as two, since the words
    // stop at two.
    const std::tuple<int, std::array<int, 3>, const char*> cases[] = {{0, {-1, -1, -1}, "무사  주자 없음"},
                                                                      {1, {4, 5, 6}, "1사  만루"},
                                                                      {2, {4, -1, 6}, "2사  1·3루"},
                                                                      {3, {-1, 0, -1}, "2사  2루"}};
    for (const auto& [outs, bases, text] : cases) {
        GameState game;
        game.outs = outs;
        game.bases = bases;
        EXPECT_EQ(match_graphics::situation_text(game), text);
    }
}

TEST(MatchPicture, Each_lamp_of_the_scoreboard_stands_for_its_own_count) {
    const Scoreboard board;
    GameState game;
    // The last number is how many lamps are tried: three balls, two strikes, two outs.
    const std::tuple<const char*, int GameState::*, int> counts[] = {
        {"B", &GameState::balls, 3}, {"S", &GameState::strikes, 2}, {"O", &GameState::outs, 2}};
    // Carried through both loops, so the whole row has to run from left to right: B, its three
    // lamps, S, its two, O, its two. A lamp lit in a neighbour's place would break the order.
    float last = 0;
    for (const auto& [letter, count, most] : counts) {
        const float begin = board.place_of(game, letter).x;
        EXPECT_GT(begin, last) << letter;
        last = begin;
        for (int lit = 0; lit < most; ++lit) {
            // The counts pile up in one game, so before and after differ by exactly one and
            // changed() finds a single lamp.
            const GameState before = game;
            ++(game.*count);
            const float lamp = board.changed(before, game).x;
            EXPECT_GT(lamp, last) << letter << lit;
            last = lamp;
        }
    }
}

TEST(MatchPicture, The_scoreboard_shows_bases_and_runs_where_they_belong) {
    const Scoreboard board;
    const GameState empty;
    std::array<Vec2, 3> bases;
    for (size_t base = 0; base < 3; ++base) {
        // A fresh state for each base, so that the one taken base is all that differs from the
        // empty board. Which runner stands there does not matter.
        GameState taken;
        taken.bases[base] = 7;
        bases[base] = board.changed(empty, taken);
    }
    const auto& [first, second, third] = bases;  // as seen from home
    // x grows to the right and y downwards, so second base must lie between the other two and
    // above both. The 5 keeps a near tie from passing.
    EXPECT_GT(first.x, second.x + 5);
    EXPECT_LT(third.x, second.x - 5);
    EXPECT_LT(second.y, std::min(first.y, third.y) - 5);

    GameState game;
    game.score = {3, 12};
    game.inning = 2;
    // A run total belongs to the team on whose line it stands: the first score beside the away
    // team, the second beside the home team. The inning comes to the right of the scores.
    EXPECT_NEAR(board.place_of(game, "3").y, board.place_of(game, "AWAY").y, 5);
    EXPECT_NEAR(board.place_of(game, "12").y, board.place_of(game, "HOME").y, 5);
    EXPECT_GT(board.place_of(game, "2").x, board.place_of(game, "12").x);
}

TEST(MatchPicture, Shows_a_throw_on_for_a_moment_but_not_beyond_the_play) {
    MatchView view;
    view.on = true;
    view.mode = UserMode::fielding;
    view.phase = MatchPhase::live;
    // Power that is still being loaded is not yet a throw, so nothing is remembered.
    view.throwing.loading = true;
    ThrowMemory memory;
    memory.follow(view, 0.1);
    EXPECT_EQ(memory.left, 0);
    view.throwing = {.committed = true, .power = 0.7};
    memory.follow(view, 0.1);
    // The view has forgotten the throw, and the memory has to show its power of 0.7 for more than
    // another 1.1.
    view.throwing = {};  // the ball is away
    memory.follow(view, 1.1);
    EXPECT_GT(memory.left, 0);
    EXPECT_EQ(memory.thrown.power, 0.7);
    // The end of live play drops the memory at once, however little time has passed.
    view.phase = MatchPhase::between;
    memory.follow(view, 0.01);
    EXPECT_EQ(memory.left, 0);
}

TEST(MatchPicture, Messages_leave_the_glove_in_sight_from_when_the_ball_is_his) {
    const Scoreboard board;
    CaptionPlace place;
    MatchView view;
    view.mode = UserMode::fielding;
    view.message = "타구!";
    // Lets the place follow the view before painting, as a frame would, and returns the baseline
    // of the last piece painted. A large y is low on the screen, a small one high. The place is
    // kept from call to call, so the order of the checks below matters.
    const auto height = [&] {
        place.follow(view);
        Drawing drawing;
        Canvas canvas(drawing, {1600, 900}, 1);
        match_graphics::message_band({.canvas = canvas, .screen = *board.screen, .view = view, .layout = board.layout,
                                      .faces = {}, .last_throw = {}, .captions_high = place.high});
        return drawing.pieces.back().baseline.y;
    };
    EXPECT_GT(height(), 500);
    view.ball_for_him = true;
    EXPECT_LT(height(), 300);
    view.ball_for_him = false;  // another has it after all: what is being read stays where it is
    EXPECT_LT(height(), 300);
    view.message.clear();
    // The place must see the empty message, for that is what lets the next one be placed afresh,
    // low again.
    place.follow(view);
    view.message = "아웃!";
    EXPECT_GT(height(), 500);
    // Here the same message moves up without being cleared, because the mode and the phase have
    // changed.
    view.mode = UserMode::catching;
    view.phase = MatchPhase::pitch;
    EXPECT_LT(height(), 300);
    view.mode = UserMode::pitching;
    EXPECT_LT(height(), 300);
}

TEST(PitchAimTest, A_finger_across_its_area_goes_through_all_courses) {
    Tree tree;
    View& view = tree.root().make<View>("View");
    view.size = {1600, 900};
    view.units = tree.view_size = tree.window_size = {1600, 900};
    Camera& eye = view.make<Camera>("Eye");
    // The eye stands where a pitcher does, 17 from home plate at the origin and looking at it.
    eye.set_position({0, 1.7f, -17});
    eye.look_at({0, 0.9f, 0});
    eye.make_current();
    PitchAim& aim = view.add(std::make_unique<PitchAim>());
    aim.set_rect({0, 0, 1600, 900});
    PitcherView pitcher{.shows = true, .can_aim = true, .aim = {0, 0.875}};
    aim.show(pitcher);
    // Outside any course he could choose, so a signal that does not come cannot pass for a right
    // answer.
    DVec2 course(9, 9);
    aim.aimed.connect(aim, [&](const DVec2& chosen) { course = chosen; });

    const Rect area = aim.area();
    EXPECT_GE(area.size.x, 240);
    EXPECT_GE(area.size.y, 270);
    // One whole gesture in three signals. Showing the pitcher first hands over his own aim of {0,
    // 0.875} again, so that a drag does not build on the one before.
    const auto drag = [&](bool from_finger, const Vec2& from, const Vec2& to) {
        aim.show(pitcher);
        aim.began.emit({.at = from, .from_finger = from_finger});
        aim.moved.emit({.at = to, .by = to - from, .from_finger = from_finger});
        aim.ended.emit({.at = to, .from_finger = from_finger});
    };
    const Vec2 middle = area.centre();
    // A finger moves the aim by how far it travels: half the width of the area takes it from 0 to
    // the edge at X, and half the height from 0.875 to HIGH.
    drag(true, middle, {area.position.x, middle.y});  // he looks towards home: first base is on his left
    EXPECT_NEAR(course.x, PitchAim::X, 0.03);
    drag(true, middle, {middle.x, area.position.y});
    EXPECT_NEAR(course.y, PitchAim::HIGH, 0.04);
    drag(false, middle, *aim.seen_at({-0.2, 0.6}));   // the mouse brings it under the pointer
    EXPECT_NEAR(course.x, -0.2, 0.01);
    EXPECT_NEAR(course.y, 0.6, 0.01);

    // Now the eye looks the other way, with home behind it. There is no area left, and the point
    // that was its middle a moment ago is no longer taken.
    eye.look_at({0, 2, -60});
    EXPECT_FALSE(aim.area().has_area());
    EXPECT_FALSE(aim.has_point(middle));
}
