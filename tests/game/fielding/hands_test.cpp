// Long seeded sessions of fungo practice, looked at in every frame: through the player's own eye and from outside.
#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/characters/base_contact.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/fielding/fielder_ai.h"
#include "support/checkout.h"
#include "support/patience.h"

using namespace engine;

namespace {

constexpr double DT = 1.0 / 60;
constexpr Vec3 SHORTSTOP{-18, 0, -32}, HOME{0, 1.6f, 0};
// At 60 frames a second 0.25 m in one frame is 15 m/s; a joint that goes faster counts as a leap
// of the pose.
constexpr float MOST_MOVE = 0.25f;   // m of a joint in one frame
constexpr float MOST_SUNK = 0.015f;  // m of a sole in the ground

// One practice session, run frame by frame. The constructor builds the scene, step() advances it
// and measures the poses, and expect_whole() judges the worst that was measured. view is made from
// tree, so tree has to be declared before it.
struct Session {
    Tree tree;
    View& view = tree.root().make<View>("View");
    Player* fielder;
    Fungo* fungo;
    FielderAi* helper;
    std::vector<base_contact::Marker> soles;
    int total = 0, caught = 0, seen = 0;
    // Keeps the greatest value and the moment it happened. It starts at 0 and takes only larger
    // values, so a sole above the ground, whose depth is negative, leaves no trace, and the first
    // of two equal values stays.
    struct Worst {
        float size = 0;
        std::string when;
        void see(float now, const std::string& what) {
            if (now > size) size = now, when = what;
        }
    } moved, sunk;
    // Four empty lists, in the order of WHO in look(). Being empty, they give the first frame
    // nothing to be compared with.
    std::vector<std::vector<Vec3>> last{4};

    // With alone set the helper's assist is off and step() does not touch the view. Otherwise the
    // test does the pressing, and step() turns the view home between balls.
    explicit Session(bool alone, IVec2 screen = {1600, 900}) {
        view.size = screen;
        files::set_resource_root(checkout::folder());
        view.make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
        fielder = &view.make<Player>("Walker");
        fielder->finish_loading();
        fungo = &view.make<Fungo>("FungoSession");
        fungo->setup(*fielder);
        fungo->auto_throw = true;
        // A fixed seed repeats the same draws in each run, so that the numbers of catches asked
        // for below can be strict.
        fungo->rng.reseed(99);
        helper = &view.make<FielderAi>("Helper");
        helper->setup(*fielder, *fungo);
        helper->assist = !alone;
        soles = base_contact::markers(*fielder->avatar(), *fielder->avatar_skeleton());
        // Counts each judged ball. For a caught one it checks at that very moment whether the
        // pocket of the glove is in the picture, since the hands move on afterwards.
        fungo->judged.connect([this](const std::string& outcome, const std::string&) {
            ++total;
            if (outcome != "caught") return;
            ++caught;
            const Vec3 pocket = fielder->fp_arms()->bone_camera(fielder->fp_arms()->bones.pocket);
            // The pocket is already in camera coordinates, so the projection alone leads to clip
            // space. A point is in the picture where x and y lie between -w and w: with w at 0.5
            // an x of 0.4 is seen and one of 0.6 is not.
            const Vec4 at = fielder->camera()->projection(float(view.size.x) / float(view.size.y)) * Vec4(pocket, 1);
            seen += at.w > 0 && std::abs(at.x) < at.w && std::abs(at.y) < at.w;
        });
        fielder->set_view(SHORTSTOP, HOME);
        fungo->start();
    }
    // The automatic throw turned him to first base. The autopilot looks back by itself, a person has to.
    void look_home() {
        const Vec3 way = HOME - fielder->world_position();
        // Only the level direction to home counts, and a fraction of the remaining angle is turned
        // in each frame, so the view glides back.
        fielder->set_basis(turn_y(lerp_angle(fielder->yaw(), yaw_of(way.x, way.z), ease_fraction(6, DT))));
    }
    void step() {
        if (fungo->phase == Fungo::Phase::wait && helper->assist) look_home();
        // The poses are measured last, when both ticks have moved them.
        tree.physics_tick(DT);
        tree.frame(DT);
        look();
    }
    // Compares each joint with the one at the same place in the previous frame's list. The lists
    // therefore have to be filled in one fixed order, the left side first, the hand before the
    // elbow and the shoulder before the knee, which is also the order of the names below.
    void look() {
        const std::string clip(catch_facts(fielder->catching().kind).clip);
        const std::string when = fungo->current + " " + clip + " at " +
                                 std::to_string(fielder->catching().time) + (fielder->throwing() ? ", throwing" : "");
        std::vector<Vec3> now[4];
        for (const Side side : BOTH_SIDES) {
            const auto joints = [&](int who, const Skeleton& skeleton, const PlayerBones& bones) {
                for (const int bone : {bones.arm[side].end, bones.arm[side].lower})
                    now[who].push_back(skeleton.global_pose(bone).origin);
            };
            joints(0, *fielder->fp_arms()->skeleton, fielder->fp_arms()->bones);
            // From outside, a throwing hand is nearly as fast as its ball.
            if (side == Side::L || !fielder->throwing()) joints(1, *fielder->avatar_skeleton(), fielder->bones());
            joints(2, *fungo->first_baseman->skeleton, fungo->first_baseman->bones);
            if (fielder->catching()) {
                for (const int bone : {fielder->bones().arm[side].upper, fielder->bones().leg[side].lower})
                    now[3].push_back(fielder->avatar_skeleton()->global_pose(bone).origin);
            }
        }
        for (size_t who = 0; who < 4; ++who) {
            // Lists of different length are not compared. When a throw begins, the body's list
            // shrinks from four joints to two, and when a catch begins, the last list grows from
            // none to four; such frames are passed over.
            for (size_t i = 0; i < now[who].size() && now[who].size() == last[who].size(); ++i) {
                static constexpr const char* WHO[] = {"before his eye: ", "body: ", "first baseman: ", "catching: "};
                static constexpr const char* JOINT[] = {"left hand, ", "left elbow, ", "right hand, ", "right elbow, "};
                static constexpr const char* BODY[] = {"left shoulder, ", "left knee, ", "right shoulder, ",
                                                       "right knee, "};
                // For who 3 and i 1 the text begins with "catching: left knee, ".
                moved.see(glm::distance(now[who][i], last[who][i]),
                          std::string(WHO[who]) + (who == 3 ? BODY : JOINT)[i] + when);
            }
            last[who] = std::move(now[who]);
        }
        // Depth is his own height minus that of the point: with him at 0, a sole at -0.02 gives
        // 0.02, which is over MOST_SUNK.
        for (const Vec3& point : base_contact::points(*fielder->avatar_skeleton(), soles))
            sunk.see(fielder->world_position().y - point.y, when);
        const std::pair<Skeleton*, const PlayerBones*> bodies[] = {
            {fielder->fp_arms()->skeleton, &fielder->fp_arms()->bones},
            {fielder->avatar_skeleton(), &fielder->bones()}};
        // The elbows of the arms before his eye and of the body share the soles' limit.
        for (const auto& [skeleton, bones] : bodies) {
            for (const Side side : BOTH_SIDES) {
                const float elbow = skeleton->world_pose(bones->arm[side].lower).origin.y;
                sunk.see(fielder->world_position().y - elbow, "elbow, " + when);
            }
        }
    }
    void expect_whole() const {
        EXPECT_LT(moved.size, MOST_MOVE) << moved.when;
        EXPECT_LT(sunk.size, MOST_SUNK) << sunk.when;
    }
};

}  // namespace

// Thirty balls are scripted, six of each of five kinds, and the session runs until 100 are judged.
// If 90 are caught, 0.95 * 90 is 85.5, so the pocket has to be seen in 86 of them.
TEST(Hands, TakeTheBallBeforeHisEyesWithoutALeap) {
    Session session(true);
    for (int round = 0; round < 6; ++round) {
        for (const char* kind : {"dive_liner_g", "dive_liner_b", "dive_grounder_g", "dive_grounder_b", "sinker"})
            session.fungo->scripted.push_back(kind);
    }
    for (Patience wait; wait(session.total < 100);) session.step();
    EXPECT_GE(session.caught, 90);
    EXPECT_GE(session.seen, 0.95 * session.caught);
    session.expect_whole();
}

// Whoever presses for himself sees the ball into his glove: with the helper's moment or his own, held from before the
// hit or not, judged by practice's rules or a match's, on a wide screen, a phone and an old one.
TEST(Hands, HaveTheGloveInThePicture) {
    using Phase = Fungo::Phase;
    struct Way {
        const char* name;
        bool held, manual;
        int least;  // of 40 balls, some of which only a dive would get
    };
    for (const Way& way :
         {Way{"pressed", false, false, 32}, {"held", true, false, 30}, {"held, as in a match", true, true, 28}}) {
        // Width over height is 1.78, 2.22 and 1.33. Each pair of way and screen gets a session of
        // its own, so that no state is carried over.
        for (const IVec2 screen : {IVec2(1600, 900), {2400, 1080}, {1600, 1200}}) {
            SCOPED_TRACE(std::string(way.name) + ", " + std::to_string(screen.x));
            Session session(false, screen);
            Player& fielder = *session.fielder;
            Fungo& fungo = *session.fungo;
            fungo.manual_controls = way.manual;
            int hidden = 0;
            for (Patience wait; wait(session.total < 40);) {
                const bool waits = fungo.phase == Phase::swing || fungo.phase == Phase::live;
                // The catch is pressed from the swing on, and pressed anew if the hold ends while
                // the ball is still in play.
                if (way.held && waits && !fielder.catching().held) fielder.hold_catch(CatchKind::plain);
                if (way.held && !waits && fielder.catching().follows) fielder.release_catch();
                if (!way.held && fungo.ball_live() && !session.helper->pressed)
                    session.helper->request(CatchKind::plain, false, false);
                session.step();
                // Until the ball comes he sees the field.
                const Vec3 hand = fielder.fp_arms()->bone_camera(fielder.fp_arms()->bones.arm.left.end);
                // The hand is in camera coordinates, so a y above 0 is the upper half of the
                // picture. waits was read before the step and the phase after it; once
                // intercept_time is down to 0.8 the glove may rise.
                hidden += waits && (fungo.phase == Phase::swing || fungo.intercept_time > 0.8) && hand.y > 0;
            }
            EXPECT_EQ(hidden, 0);
            EXPECT_GE(session.caught, way.least);
            EXPECT_GE(session.seen, 0.95 * session.caught);
            session.expect_whole();
        }
    }
}
