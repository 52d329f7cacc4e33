// The user in the field in whole matches, looked at in every step: through his own eye and from outside.
#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/match_watch.h"
#include "scripts/match/scripted_player.h"
#include "support/bare_match.h"

using namespace engine;

namespace {

constexpr double DT = 1.0 / 60;
constexpr float MOST_MOVE = 0.25f;  // m of a joint in a step
constexpr float IN_HAND = 0.01f;    // m from where a held ball sits

struct Worst {
    float size = 0;
    std::string when;
    void see(float now, const std::string& what) {
        if (now > size) size = now, when = what;
    }
};

struct Eyes {
    DemoMatch& match;
    Player& fielder = match.stage.walker;
    int catches = 0;
    std::array<int, 3> seen{};  // the glove, on a wide screen, a phone and an old one
    static constexpr std::array<float, 3> SHAPES = {16 / 9.0f, 20 / 9.0f, 4 / 3.0f};
    Worst moved, ball_off;
    std::vector<Vec3> last;

    explicit Eyes(DemoMatch& played) : match(played) {}
    void watch() {  // a match that has just begun
        match.field->possessed.connect([this](const CatchRecord& record) {
            if (record.actor != match.user_position || match.mode != UserMode::fielding) return;
            ++catches;
            const Vec3 pocket = fielder.fp_arms->bone_camera(fielder.fp_arms->bones.pocket);
            for (size_t i = 0; i < SHAPES.size(); ++i) {
                const Vec4 at = fielder.camera->projection(SHAPES[i]) * Vec4(pocket, 1);
                seen[i] += at.w > 0 && std::abs(at.x) < at.w && std::abs(at.y) < at.w;
            }
        });
    }
    std::string when() const {
        return format("%s at %.2f, %s %.2f%s", match.match_id.c_str(), match.age, fielder.action_kind.c_str(),
                      fielder.action_time, fielder.throw_active ? ", throwing" : "");
    }
    void look() {
        if (match.mode != UserMode::fielding || match.phase == MatchPhase::ready) return last.clear();
        const Baseball& ball = *match.active_ball;
        if (match.phase == MatchPhase::live && match.field->holds(match.user_position) && ball.capture_t >= 1)
            ball_off.see(glm::distance(ball.world_position(), match.fielder->ball_seat()), when());
        std::vector<Vec3> now;
        const auto joints = [&](const Skeleton& skeleton, std::initializer_list<int> bones) {
            for (const int bone : bones) now.push_back(skeleton.global_pose(bone).origin);
        };
        for (const Side side : BOTH_SIDES) {
            const PlayerBones& before_eye = fielder.fp_arms->bones;
            joints(*fielder.fp_arms->skeleton, {before_eye.arm[side].end, before_eye.arm[side].lower});
            joints(*fielder.avatar_skeleton, {fielder.bones.leg[side].lower, fielder.bones.leg[side].end});
            joints(*fielder.avatar_skeleton, {fielder.bones.arm[side].lower, fielder.bones.arm[side].end});
        }
        static constexpr const char* JOINTS[] = {"hand before his eye", "elbow before his eye", "knee", "foot", "elbow", "hand"};
        for (size_t i = 0; i < last.size(); ++i) {
            if (i >= 10 && fielder.throw_active) break;  // from outside, a throwing hand is nearly as fast as its ball
            moved.see(glm::distance(now[i], last[i]), std::string(JOINTS[i % 6]) + (i < 6 ? " L " : " R ") + when());
        }
        last = std::move(now);
    }
};

}  // namespace

TEST(OwnField, ShowsHandsBallAndGloveWhereTheyAre) {
    const char* more = std::getenv("OWN_FIELD");  // position, first seed, matches
    char position[4] = "SS";
    int first = 5, count = 2;
    if (more) std::sscanf(more, "%3s %d %d", position, &first, &count);
    BareMatch bare;
    DemoMatch& match = bare.match();
    Eyes eyes(match);
    for (int seed = first; seed < first + count; ++seed) {
        match.seed = seed;
        match.start_match(position);
        eyes.watch();
        ScriptedPlayer player(match, seed, {});
        while (match.phase != MatchPhase::finished) {
            player.step(DT);
            match.advance(DT);
            eyes.look();
        }
    }
    if (more) std::printf("%s: %d catches, seen %d %d %d, moved %.2f\n", position, eyes.catches, eyes.seen[0], eyes.seen[1],
                          eyes.seen[2], eyes.moved.size);
    EXPECT_GT(eyes.catches, 3);
    for (const int seen : eyes.seen) EXPECT_GE(seen, 0.95 * eyes.catches);
    EXPECT_LT(eyes.moved.size, MOST_MOVE) << eyes.moved.when;
    EXPECT_LT(eyes.ball_off.size, IN_HAND) << eyes.ball_off.when;
}

// Who touches nothing looks where he looked; only for a new plate he may be put in his place.
TEST(OwnField, LeavesTheViewToThePlayer) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 3;
    match.start_match("SS");
    Worst turned;
    Vec3 last(0.0f);
    while (match.rules.half_serial == 0 && match.phase != MatchPhase::finished) {
        match.advance(DT);
        const Vec3 back = match.stage.walker.camera->world_transform().basis[2];
        if (match.phase != MatchPhase::ready) turned.see(glm::distance(back, last), format("at %.2f", match.age));
        last = back;
    }
    EXPECT_LT(turned.size, 0.0005f) << turned.when;
}

// All controls at random, also those that do not apply, with pauses between them.
TEST(OwnField, IsNeverStuckWhateverIsPressed) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    for (const char* position : {"2B", "CF"}) {
        const match_run::Order order{.role = position, .seed = 11, .told = {}};
        match.seed = order.seed;
        MatchWatch watch(match, order);
        match.start_match(position);
        ScriptedPlayer elsewhere(match, 1, {});
        Random random(7);
        const auto stick = [&] { return Vec2(random.range(-1, 1), random.range(-1, 1)); };
        while (match.phase != MatchPhase::finished && !watch.stuck) {
            MatchControls& controls = *match.controls;
            const bool defends = match.mode == UserMode::fielding;
            switch (defends ? random.integer(0, 400) : -1) {
                case 0: controls.catch_press("Catch"); break;
                case 1: controls.catch_press("CatchJump"); break;
                case 2: controls.catch_release(); break;
                case 3: controls.dive(stick()); break;
                case 4: controls.slide_catch(stick()); break;
                case 5: controls.barehand_begin(); break;
                case 6: controls.request_ball(); break;
                case 7: controls.select_throw_base(int(random.integer(-1, 6))); break;
                case 8: case 9: case 10: controls.throw_begin(); break;
                case 11: case 12: controls.throw_release(); break;
                case 13: controls.throw_cancel(); break;
                case 14: controls.glove_toss_begin(); break;
                case 15: controls.begin_home_control(); break;
                case 16: controls.drag_home_control(stick() * 200.0f); break;
                case 17: controls.end_home_control(); break;
                case 18: controls.call_time(); break;
                case 19: case 20: case 21: controls.set_move(stick()); break;
                case 22: controls.drag_look(stick() * 300.0f); break;
                case 23:
                    match.toggle_pause();
                    EXPECT_FALSE(match.stage.walker.catch_hold || controls.throwing.throw_holding || controls.throwing.committed);
                    match.advance(DT);
                    match.toggle_pause();
                    break;
                default: break;
            }
            if (!defends) elsewhere.step(DT);
            match.advance(DT);
            watch.after_step(DT);
        }
        watch.finish();
        for (const std::string& fault : watch.report.faults) ADD_FAILURE() << fault;
    }
}
