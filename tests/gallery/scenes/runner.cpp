// The human on the bases: what his own eye sees of the park and of himself, and what others see of him.
#include <algorithm>
#include <filesystem>

#include "gallery/strip.h"
#include "scripts/ballpark/ballpark.h"
#include "support/base_run.h"
#include "support/checkout.h"

using namespace gallery;

namespace {

// Moves a runner by hand through runs, slides and dives and puts the moments side by side in one
// picture. OwnEye joins the runner, a BaseRun that steps him and a list of images: the each_step
// hook updates his camera and takes a picture at every chosen number of steps, while scenes may
// also call take themselves. save joins the images and empties the list for the next sequence. The
// last scene works without OwnEye and stands copies of his model in rows, one row to each
// movement.
constexpr double DT = 1.0 / 60;

// He is moved here and now, out of the tree's own steps; what he sees is taken every few of them.
struct OwnEye {
    Stage& stage;
    // Members are initialised in the order of declaration: the stage must come before the body
    // made in it, and the body before the run that moves it.
    FpRunner& body = stage.view.make<FpRunner>("Runner");
    BaseRun run{body, {}};
    int every = 0, step = 0;  // steps between two pictures; 0: only when asked
    std::vector<Image> taken{};

    explicit OwnEye(Stage& s) : stage(s) {
        stage.view.size = {480, 270};
        stage.view.samples = 2;
        body.set_frame_steps(false);
        body.audio_enabled = false;
        // The hook holds this, so an OwnEye must stay where it was built and not be copied or
        // moved.
        run.each_step = [this] {
            body.update_camera(DT);
            // The count runs on when every changes: after 48 steps a switch from 8 to 17 gives the
            // next picture at step 51, three steps later. With every at 0 it stands still.
            if (every > 0 && ++step % every == 0) take();
        };
    }
    void start(const Vec3& at, const Vec3& towards) {
        body.start(at, yaw_of(towards.x - at.x, towards.z - at.z));
        // Set again after each start, so that the tree does not move him beside the run's own
        // steps. Automatic pictures are off until the scene asks for them.
        body.set_physics_steps(false);
        every = step = 0;
    }
    void take() {
        stage.renderer.draw(stage.view);
        taken.push_back(stage.renderer.read_back(stage.view));
    }
    // Four in a row.
    void save(const std::string& file) {
        // Needs at least one picture, and all of them in the size of the first.
        const size_t width = size_t(taken[0].width), height = size_t(taken[0].height);
        // Rounded up to whole rows: five pictures need (5 + 3) / 4 = 2.
        Image all(int(4 * width), int((taken.size() + 3) / 4 * height));
        for (size_t i = 0; i < taken.size(); ++i) {
            for (size_t y = 0; y < height; ++y) {
                // Counted in pixels, four bytes each. For picture 5 of 480 by 270, row 0: (1 * 270
                // + 0) * 1920 + 480 = 518880, the second place in the second row.
                const size_t to = (i / 4 * height + y) * 4 * width + i % 4 * width;
                std::copy_n(&taken[i].pixels[y * width * 4], width * 4, &all.pixels[to * 4]);
            }
        }
        all.save_png(std::filesystem::path(checkout::folder()) / "tests/out" / (file + ".png"));
        taken.clear();
    }
};

}  // namespace

// Out of the box and over first; feet first into second, and up; home on his hands.
SCENE(runner_eyes) {
    Ballpark& park = stage.view.make<Ballpark>("Park");
    park.build_field("classic");
    park.build_venue();
    OwnEye eye(stage);
    FpRunner& body = eye.body;
    const Vec3 first = BaseRun::bag(1), second = BaseRun::bag(2), home(0, 0, -0.2f);

    eye.start({0.95f, 0, -0.1f}, first);
    for (const double pitch : {0.0, -0.4, -0.7, -1.04}) {
        body.look_pitch = pitch;
        eye.run.wait(0.8);
        eye.take();
    }
    for (const auto& [pitch, away] : {std::pair(-0.1, 17.0), {-0.6, 9.0}, {-1.04, 0.7}}) {
        // Looking ahead, a picture every 26 steps is enough; looking down at his legs takes twice
        // as many.
        eye.every = pitch > -0.5 ? 26 : 13;
        body.look_pitch = pitch;
        eye.run.run_to(first, away);
    }
    eye.every = 3;  // the foot on the bag
    eye.run.run_to(first, 0.1);
    eye.every = 0;
    // Put on the bag directly, not through eye.start, as every is already 0 and the pictures taken
    // so far belong to the same file.
    body.start(first, 0.4);
    body.look_pitch = -1.04;
    eye.run.wait(1);
    eye.take();
    eye.save("runner_eyes_run");

    eye.start(second + Vec3(9, 0, 9), second);
    body.look_pitch = -0.15;
    eye.run.run_to(second, 4.5);
    // The slide starts out of the run, at speed; only then is the input let go, so nothing steers
    // him while he slides and gets up.
    body.start_slide();
    body.release_input();
    eye.every = 8;
    eye.run.wait(0.8);
    eye.every = 17;
    eye.run.wait(3);
    eye.save("runner_eyes_slide");

    for (const auto& [name, hand] : {std::pair("right", Vec2(0.3f, 1)), {"left", Vec2(-0.8f, 1)}}) {
        eye.start(home + Vec3(-9, 0, -9), home);
        body.look_pitch = -0.35;
        eye.run.run_to(home, 5.9);
        body.start_slide();
        body.release_input();
        // The hand is chosen once the slide has begun, from the same approach for both sides, so
        // the two files differ by the hand alone.
        body.set_home_hand(hand, true);
        eye.every = 8;
        eye.run.wait(1.1);
        eye.every = 27;
        eye.run.wait(1.8);
        eye.save(std::string("runner_eyes_home_") + name);
    }
}

// He looks down at himself and about, standing and in a run: no hollow shirt, no loose end of an arm.
SCENE(runner_looks_about) {
    stage.afternoon();
    stage.put(shapes::flat_quad(160, 160), Color::hex("#a5683f"), {0, 0, 0});
    OwnEye eye(stage);
    FpRunner& body = eye.body;
    eye.start({0, 0, -50}, {1, 0, -50});
    for (const bool runs : {false, true}) {
        for (const double aside : {0.0, 0.8, 1.4, 3.1}) {
            for (const double pitch : {-0.5, -1.04}) {
                // In the run the look is measured from where his body points now, in the stand
                // from yaw 0.
                const double ahead = runs ? body.body_yaw : 0;
                body.look_yaw = ahead + aside;
                body.look_pitch = pitch;
                // The move is relative to the look, so it is turned back by the same angle and he
                // keeps running straight on. At aside 0 it is (0, -1), forwards; at 1.4 about
                // (0.99, -0.17), almost sideways to his eye.
                if (runs) body.set_move({std::sin(aside), -std::cos(aside)});
                eye.run.wait(runs ? 0.37 : 1);
                eye.take();
            }
        }
    }
    eye.save("runner_looks_about");
}

// Beside first base: a foot on it in the run, both in a stand; a slide into it and the getting up.
SCENE(runner_at_the_bag) {
    stage.afternoon();
    stage.put(shapes::flat_quad(160, 160), Color::hex("#a5683f"), {0, 0, 0});
    const Vec3 first = BaseRun::bag(1);
    // Its centre lies at half of its height, 0.049, so that it rests on the ground.
    stage.put(shapes::box({0.46f, 0.098f, 0.46f}), Color::hex("#f4f1e6"), first + Vec3(0, 0.049f, 0))
        .set_rotation({0, PI / 4, 0});
    OwnEye eye(stage);
    Camera& beside = stage.view.make<Camera>("Beside");
    const auto watch = [&](std::initializer_list<double> pauses, const Vec3& from, const Vec3& at) {
        // Made current on every call, because the runner is started anew between them and his own
        // camera must not be the one drawn.
        beside.make_current();
        beside.set_position(first + from);
        beside.look_at(first + at);
        beside.fov = 60;
        for (const double pause : pauses) {
            eye.run.wait(pause);
            eye.take();
        }
    };
    eye.start({0.95f, 0, -0.1f}, first);
    eye.run.run_to(first, 1);
    // Seven moments here and the single one of the stand fill two rows of four, so the slide
    // begins on a row of its own.
    watch({0, 0.05, 0.05, 0.05, 0.05, 0.05, 0.05}, {1.4f, 0.6f, 1.4f}, {0, 0.6f, 0});
    eye.start(first, BaseRun::bag(2));
    watch({1}, {1.4f, 0.6f, 1.4f}, {0, 0.6f, 0});
    eye.start({5, 0, -5}, first);
    eye.run.run_to(first, 4);
    eye.body.start_slide();
    eye.body.release_input();
    watch({0.2, 0.1, 0.1, 0.15, 0.4, 0.3, 0.3, 0.2, 0.2, 0.2, 0.2, 0.8}, {1.2f, 0.9f, 2.2f}, {-0.3f, 0.55f, 0.3f});
    eye.save("runner_at_the_bag");
}

// From the side: a start, a run and a stop in true places; a slide into a bag and the getting up on it; the dive home.
SCENE(runner_body) {
    Strip strip{stage};
    strip.columns = 13;
    FpRunner& body = stage.view.make<FpRunner>("Runner");
    BaseRun run{body, {}};
    const auto row = [&](const Vec3& from, const Vec3& to, double near, std::initializer_list<double> times,
                         auto&& begin) {
        body.start(from, yaw_of(to.x - from.x, to.z - from.z));
        // With near at 0 he begins from a stand at from; otherwise he first runs until he is that
        // close to the goal. The movement to be shown starts in begin.
        if (near > 0) run.run_to(to, near);
        begin();
        const Vec3 start = body.world_position(), way = to - from;
        const bool slides = body.sliding;
        double now = 0;
        int column = 0;
        for (const double time : times) {
            // times count from begin and must rise, since just the difference to the last one is
            // waited.
            run.wait(time - now);
            now = time;
            // Slides get wider places, because a lying body is longer: eight of them reach from
            // -6.9 to 6.05.
            const Vec3 place(float(column++) * (slides ? 1.85f : 0.75f) - 6.9f, 0, -strip.row_depth * float(strip.row));
            // Turns the way he goes towards positive x, whatever its direction on the field, so
            // that every row is seen from the side. A way along negative z has the angle PI and is
            // turned by -PI / 2.
            const Transform there(turn_y(PI / 2 - std::atan2(way.x, way.z)), place);
            auto twin = models::duplicate(*body.model);
            // Hides the parts meant for his own eye; &= leaves hidden what was hidden before.
            for (MeshInstance* mesh : twin->all<MeshInstance>()) mesh->visible &= mesh->layers != layers::first_person;
            // Runs keep the distance really covered since begin, on top of the column's place;
            // slides are held in their columns.
            const Vec3 gone = slides ? Vec3(0.0f) : body.world_position() - start;
            twin->set_transform(there * Transform(gone) * body.model->transform());
            stage.view.add(std::move(twin));
            // As the sliding body is held in place, the bag is set by its distance from him and
            // comes closer from column to column.
            const Vec3 bag = to - body.world_position();
            if (slides && glm::length(bag) < 1.6f) {
                stage.put(shapes::box({0.38f, 0.08f, 0.38f}), Color::hex("#f4f1e6"), there * Vec3(bag.x, 0.04f, bag.z));
            }
        }
        ++strip.row;
    };
    const Vec3 first = BaseRun::bag(1), second = BaseRun::bag(2), home(0, 0, -0.2f);
    const auto slide = [&] {
        body.start_slide();
        body.release_input();
    };
    const auto steps = {0.0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 1.0, 1.1};
    row({0, 0, 0}, first, 0, steps, [&] { body.set_move({0, -1}); });
    row({0, 0, 0}, first, 12, {0, 0.05, 0.1, 0.15, 0.2, 0.25, 0.3, 0.35, 0.4, 0.45, 0.5, 0.55, 0.6}, [] {});
    row({0, 0, 0}, first, 12, steps, [&] { body.release_input(); });
    row(first, second, 4.5, {0.05, 0.1, 0.2, 0.3, 0.4, 0.5, 0.7, 0.9}, slide);
    // The same slide again from the start: its sixteen moments are too wide for one row, so the
    // later eight follow here.
    row(first, second, 4.5, {1.1, 1.4, 1.7, 1.9, 2.1, 2.3, 2.5, 3.5}, slide);
    row({-9, 0, -9}, home, 5, {0.05, 0.15, 0.3, 0.45, 0.6, 0.9, 1.2, 1.5}, slide);
    row({-9, 0, -9}, home, 5, {1.7, 1.9, 2.1, 2.3, 2.5, 2.7, 2.9, 3.4}, slide);
    body.stop();
    strip.save();
}
