// Whole matches with a scripted player in the field, looked at in every step: through his own eye and from outside.
#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/scripted_player.h"
#include "support/bare_match.h"

using namespace engine;

namespace {

constexpr double DT = 1.0 / 60;

struct Worst {
    float size = 0;
    std::string when;
    void see(float now, const std::string& what) {
        if (now > size) size = now, when = what;
    }
};

// What the user sees of himself.
struct Eyes {
    DemoMatch& match;
    Player& fielder = match.stage.walker;
    int catches = 0;
    std::array<int, 3> seen{};                     // the glove, on a wide screen, a phone and an old one
    static constexpr std::array<float, 3> SHAPES = {16 / 9.0f, 20 / 9.0f, 4 / 3.0f};
    Worst moved, ball_off, turned;
    std::vector<Vec3> last;
    Connection taken;

    explicit Eyes(DemoMatch& played) : match(played) {
        taken = match.field->possessed.connect([this](const CatchRecord& record) {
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
        return format("at %.2f, %s %.2f%s", match.age, fielder.action_kind.c_str(), fielder.action_time,
                      fielder.throw_active ? ", throwing" : "");
    }
    void look() {
        if (match.mode != UserMode::fielding || match.phase == MatchPhase::ready) return last.clear();
        std::vector<Vec3> now;
        for (const Side side : BOTH_SIDES) {
            for (const int bone : {fielder.fp_arms->bones.arm[side].end, fielder.fp_arms->bones.arm[side].lower})
                now.push_back(fielder.fp_arms->skeleton->global_pose(bone).origin);
            for (const int bone : {fielder.bones.arm[side].lower, fielder.bones.leg[side].lower, fielder.bones.leg[side].end,
                                   fielder.bones.arm[side].end})
                now.push_back(fielder.avatar_skeleton->global_pose(bone).origin);
        }
        static constexpr const char* JOINTS[] = {"eye's hand", "eye's elbow", "elbow", "knee", "foot", "hand"};
        for (size_t i = 0; i < last.size(); ++i) {
            const bool throws = i >= 6 && fielder.throw_active;  // that arm is nearly as fast as the ball
            if (!throws && std::getenv("ALL") && glm::distance(now[i], last[i]) > 0.25f)
                std::printf("  %.2f %s %d %s speed %.1f\n", glm::distance(now[i], last[i]), JOINTS[i % 6], int(i / 6), when().c_str(), fielder.ground_speed());
            if (!throws) moved.see(glm::distance(now[i], last[i]), format("%s %d ", JOINTS[i % 6], int(i / 6)) + when());
        }
        last = std::move(now);
    }
};

}  // namespace

TEST(OwnField, LooksRightInWholeMatches) {
    const char* wanted = std::getenv("OWN");  // POSITION SEED COUNT
    char position[4] = "SS";
    int seed = 1, count = 1;
    if (wanted) std::sscanf(wanted, "%3s %d %d", position, &seed, &count);
    BareMatch bare;
    DemoMatch& match = bare.match();
    for (int i = 0; i < count; ++i, ++seed) {
        match.seed = seed;
        match.start_match(position);
        ScriptedPlayer player(match, seed, {});
        Eyes eyes(match);
        while (match.phase != MatchPhase::finished) {
            player.step(DT);
            match.advance(DT);
            eyes.look();
        }
        std::printf("%s %d: %d catches, glove seen %d %d %d; moved %.2f %s\n", position, seed, eyes.catches, eyes.seen[0],
                    eyes.seen[1], eyes.seen[2], eyes.moved.size, eyes.moved.when.c_str());
    }
}
