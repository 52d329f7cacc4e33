// What the match screen works out before it paints: its words, the memory of a throw, the aiming of a pitch.
#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/hud/match_graphics.h"
#include "scripts/practice/pitch_aim.h"

using namespace engine;

TEST(MatchPicture, Says_how_many_are_out_and_who_is_on_base) {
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

TEST(MatchPicture, Shows_a_throw_on_for_a_moment_but_not_beyond_the_play) {
    MatchView view;
    view.on = true;
    view.mode = UserMode::fielding;
    view.phase = MatchPhase::live;
    view.throwing.loading = true;
    ThrowMemory memory;
    memory.follow(view, 0.1);
    EXPECT_EQ(memory.left, 0);
    view.throwing = {.committed = true, .power = 0.7};
    memory.follow(view, 0.1);
    view.throwing = {};  // the ball is away
    memory.follow(view, 1.1);
    EXPECT_GT(memory.left, 0);
    EXPECT_EQ(memory.thrown.power, 0.7);
    view.phase = MatchPhase::between;
    memory.follow(view, 0.01);
    EXPECT_EQ(memory.left, 0);
}

TEST(PitchAimTest, A_finger_across_its_area_goes_through_all_courses) {
    Tree tree;
    View& view = tree.root().make<View>("View");
    view.size = {1600, 900};
    view.units = tree.view_size = tree.window_size = {1600, 900};
    Camera& eye = view.make<Camera>("Eye");
    eye.set_position({0, 1.7f, -17});
    eye.look_at({0, 0.9f, 0});
    eye.make_current();
    PitchAim& aim = view.add(std::make_unique<PitchAim>());
    aim.set_rect({0, 0, 1600, 900});
    PitcherView pitcher{.shows = true, .can_aim = true, .aim = {0, 0.875}};
    aim.show(pitcher);
    DVec2 course(9, 9);
    aim.aimed.connect(aim, [&](const DVec2& chosen) { course = chosen; });

    const Rect area = aim.area();
    EXPECT_GE(area.size.x, 240);
    EXPECT_GE(area.size.y, 270);
    const auto drag = [&](bool from_finger, const Vec2& from, const Vec2& to) {
        aim.show(pitcher);
        aim.began.emit({.at = from, .from_finger = from_finger});
        aim.moved.emit({.at = to, .by = to - from, .from_finger = from_finger});
        aim.ended.emit({.at = to, .from_finger = from_finger});
    };
    const Vec2 middle = area.centre();
    drag(true, middle, {area.position.x, middle.y});  // he looks towards home: first base is on his left
    EXPECT_NEAR(course.x, PitchAim::X, 0.03);
    drag(true, middle, {middle.x, area.position.y});
    EXPECT_NEAR(course.y, PitchAim::HIGH, 0.04);
    drag(false, middle, *aim.seen_at({-0.2, 0.6}));   // the mouse brings it under the pointer
    EXPECT_NEAR(course.x, -0.2, 0.01);
    EXPECT_NEAR(course.y, 0.6, 0.01);

    eye.look_at({0, 2, -60});
    EXPECT_FALSE(aim.area().has_area());
    EXPECT_FALSE(aim.has_point(middle));
}
