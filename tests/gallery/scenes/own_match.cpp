// Plays of a match as the user's own eye sees them, and from beside him.
#include <functional>
#include <map>

#include "gallery/strip.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/characters/fp_runner.h"
#include "scripts/characters/player.h"
#include "scripts/defence/match_field.h"
#include "scripts/hud/match_hud.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/pitching.h"
#include "support/bare_match.h"
#include "support/own_body.h"
#include "support/slide_to_second.h"

using namespace gallery;

namespace {

// One step of the match, in seconds; the counts of steps in the scenes below are sixtieths of a
// second.
constexpr double DT = 1.0 / 60;

// A match on a stage with a scripted player in the user's place, filmed on two sheets. Start comes
// before everything else; then find or film drive it with step, which lets the player act. The
// scenes at the end use start_play and step_alone instead and press the controls themselves.
struct OwnMatch {
    Stage& stage;
    // The members below refer into this one and are set up in the order they are written, so it
    // has to stay above them.
    BareMatch bare{&stage.view};
    DemoMatch& match = bare.match();
    Player& fielder = match.stage.walker;
    Catching& catcher = match.stage.catching;
    std::unique_ptr<ScriptedPlayer> player;
    std::string moment;  // that is looked for
    const bool felt = std::getenv("FELT");  // time flies where he only waits
    bool is_tagged = false;                 // the user, on the bases, in this step

    int apart = 6;                          // steps between two pictures of own_match
    const ControlPreferences preferences;
    CanvasLayer& screen = stage.view.make<CanvasLayer>("Screen", 7);

    explicit OwnMatch(Stage& in) : stage(in) {
        const char* id = std::getenv("PARK");
        Ballpark& park = stage.view.make<Ballpark>("Park");
        park.build_field(id ? id : "classic");
        park.build_venue();
        stage.view.samples = 2;
        // The sheets are declared farther down, but all members exist before this body runs. The
        // outside sheet was copied from the eye's with the old size, so it has to be given the new
        // one too.
        if (const char* wanted = std::getenv("SHOT"))
            std::sscanf(wanted, "%d %d %d", &apart, &eye.size.x, &eye.size.y);
        outside.size = eye.size;
        // The screen is 900 units high whatever the picture's size: 320 x 180 gives 1600 x 900.
        stage.view.units = stage.tree.view_size = {900.0f * float(eye.size.x) / float(eye.size.y), 900};
        stage.tree.window_size = stage.tree.view_size;
        screen.add(std::make_unique<MatchHud>(&match, preferences));
        // Notes that the user's own runner was put out by a tag. The function holds this object's
        // address, so the object must stay where it is.
        match.rules.recorded.connect([this](const RulesEvent& event) {
            const bool tag = event.event == Ruling::out && event.out.reason == OutReason::tag;
            if (tag && match.own_runner(*match.rules.runner(event.runner))) is_tagged = true;
        });
    }

    bool throws() const { return match.mode == UserMode::fielding ? bool(fielder.throwing()) : catcher.throws(); }
    bool tosses() const { return fielder.throwing().tosses(); }
    // Whether the moment that is looked for is there now. The table is built anew at each call,
    // from the state of the match in this step; a name that it does not know is never found.
    bool comes_to() const {
        const bool live = match.phase == MatchPhase::live, fields = live && match.mode == UserMode::fielding;
        const bool catches = live && match.mode == UserMode::catching, holds = match.field->holds(match.user_position);
        const bool bats = match.phase == MatchPhase::pitch && match.mode == UserMode::batting;
        const std::map<std::string_view, std::function<bool()>> moments = {
            {"wall", [&] { return fields && fielder.catching().jump.over_wall; }},
            {"jump", [&] { return fields && fielder.catching().jump.started && !fielder.catching().jump.over_wall; }},
            {"dive", [&] { return fields && fielder.is_diving(); }},
            {"bare", [&] { return fields && fielder.holds_barehanded(); }},
            {"toss", [&] { return fields && tosses(); }},
            {"throw", [&] { return (fields || catches) && throws(); }},
            {"catch", [&] { return fields && holds; }},
            {"backhand", [&] { return fields && holds && fielder.catching().kind == CatchKind::backhand; }},
            {"tag", [&] { return live && (fielder.tags() || catcher.home_tag.held); }},
            {"mask", [&] { return catches && match.batted(); }},
            {"loose", [&] { return catches && catcher.phase == Catching::Phase::recover; }},
            {"block", [&] { return match.mode == UserMode::catching && catcher.body->block > 0.9; }},
            {"receive", [&] { return match.phase == MatchPhase::pitch && catcher.phase == Catching::Phase::held; }},
            {"tagged", [&] { return is_tagged; }},
            {"hit", [&] { return live && match.mode == UserMode::running && match.batted(); }},
            {"kept", [&] {  // after the play
                 // The play is over, yet the ball has stayed with him.
                 return match.phase == MatchPhase::between && match.mode == UserMode::fielding && fielder.holds_ball();
             }},
            {"slide", [&] { return live && match.mode == UserMode::running && match.runners->runner->sliding; }},
            {"led", [&] {  // another's hit, with him on first
                 // The batter's own number is ruled out, and the runner is looked up before his
                 // base is read, as there may be none by that number.
                 const int id = match.runners->human_runner_id;
                 return live && match.mode == UserMode::running && match.batted() && id != match.plate.batter &&
                        match.rules.runner(id) && match.rules.runner(id)->start_base == 1;
             }},
            {"swing", [&] { return bats && match.stage.batting.stroke.sample_time > 0.68; }},
            {"pitch", [&] { return match.mode == UserMode::pitching && match.phase == MatchPhase::pitch; }},
        };
        const auto known = moments.find(moment);
        return known != moments.end() && known->second();
    }
    // Begins the match for this seed from its first moment. Athlete and difficulty are set before
    // the match starts; its own steps are switched off after that, since this struct moves it.
    void start(const char* position, int seed) {
        match.seed = seed;
        if (const char* athlete = std::getenv("ATHLETE")) bare.become(athlete);  // "power_slugger"
        char level[16] = "average", swing[16] = "balanced";
        int difficulty = 1;
        if (const char* wanted = std::getenv("SKILL"))
            std::sscanf(wanted, "%15s %d %15s", level, &difficulty, swing);
        match.stage.profile.set_difficulty(difficulty);
        match.start_match(position);
        match.set_physics_steps(false);
        match.set_frame_steps(false);
        ScriptedPlayer::Skill skill = ScriptedPlayer::skill_at(level);
        // Full strength for a power swing, 0.65 for whatever else is named.
        skill.strength = std::string_view(swing) == "power" ? 1 : 0.65;
        player = std::make_unique<ScriptedPlayer>(match, seed, skill);
    }
    void step() {
        // Cleared before the match moves, so a tag is seen by comes_to in the very step in which
        // it is recorded.
        is_tagged = false;
        player->step(DT);
        MatchControls& controls = *match.controls;  // what the scripted player never does
        // These presses follow the player's own and come before the match moves, so they count in
        // the same step. They are made only while such a moment is looked for.
        if (moment == "bare" && controls.can_barehand() && !fielder.catching().bare) controls.barehand_begin();
        if (moment == "toss" && !fielder.throwing() && controls.nearest_toss_base() > 0) controls.glove_toss_begin();
        // A toss from the glove is held for 0.9 s and then let go, whoever began it.
        if (tosses() && fielder.held_for() > 0.9) controls.throw_release();
        if (felt) match.physics_step(DT);
        else match.advance(DT);
    }
    // Seed by seed. Leaves the match there.
    int find(const char* position, int seed) {
        // Six seeds at most: from 4 on, these are 4 to 9.
        for (const int last = seed + 6; seed < last; ++seed) {
            start(position, seed);
            while (match.phase != MatchPhase::finished && !comes_to()) step();
            // The loop also stops at the end of a match, so the question is put once more before
            // the seed is given back.
            if (comes_to()) return seed;
        }
        return -1;
    }
    // A picture through his eye and one from beside him.
    Sheet eye{.stage = stage, .size = {320, 180}, .columns = 8}, outside = eye;
    Camera& beside = stage.view.make<Camera>("Beside");
    // Takes the eye's picture first, then shows the whole body, hides the screen and changes the
    // camera for the one from beside, and puts all of it back. The frame at the start brings the
    // stage up to the state of the match.
    void shoot() {
        stage.tree.frame(DT);
        eye.add();
        const bool catching = match.mode == UserMode::catching;
        // At bat and on the bases there is only the picture through his eye, so the outside sheet
        // can be the shorter one.
        if (!catching && match.mode != UserMode::fielding && match.mode != UserMode::pitching) return;
        Node3D& body = catching ? static_cast<Node3D&>(*catcher.body) : fielder;
        // The catcher's body looks along its z axis, the fielder against it, hence the sign.
        const Vec3 at = body.world_position(), ahead = body.transform().basis[2] * (catching ? 1.0f : -1.0f);
        beside.fov = 46;
        // The camera stands in front of him and to his right, 2.2 and 2.4 away, and looks back at
        // his chest.
        beside.set_position(at + ahead * 2.2f + glm::cross(ahead, Vec3(0, 1, 0)) * 2.4f + Vec3(0, 1.5f, 0));
        beside.look_at(at + Vec3(0, 0.9f, 0));
        // Remembered before the other camera takes over; without the way back the next picture of
        // the eye would be taken from beside.
        Camera& own = *stage.view.camera();
        const auto show = [&](bool whole) {
            if (catching) catcher.show_whole(whole);
            else fielder.set_inspection(whole);
            match.active_ball->advance(0);  // held in this body's glove
        };
        show(true);
        screen.visible = false;
        beside.make_current();
        outside.add();
        show(false);
        screen.visible = true;
        own.make_current();
    }
    void save(const std::string& name) {
        eye.save(name + "_eye");
        // Nothing was taken from beside, so there is no such sheet to save.
        if (!outside.rows[0].empty()) outside.save(name + "_outside");
    }
    // From one moment of the match clock to another, a picture each so many steps.
    void film(const char* position, int seed, double from, double to) {
        // The match is played again from its start, even if find has just been through it: the
        // seed leads to the same play.
        start(position, seed);
        for (int taken = 0; match.age < to; ++taken) {
            step();
            if (match.age >= from && taken % apart == 0) shoot();
        }
    }

    // Every ball that they hit is of that kind, and his; or to another infielder, who throws to him.
    void hit_to_him(const std::string& kind) {
        // Kept for the balls that are not to be steered: those hit by the user's own team, and
        // kinds that have no way in the table.
        const auto usual = match.stage.batting.launch_filter;
        // The kind is copied into the function, which is called long after this one has returned.
        match.stage.batting.launch_filter = [this, usual, kind](const DVec3& from, const DVec3& velocity) {
            struct Way {
                double height, pace, aside, wide;  // m at him, m/s, m beside him: at least, and more
            };
            // A height of -2 aims below the ground at his place, so the ball meets the ground
            // before it gets to him.
            static const std::map<std::string, Way> WAYS = {{"fly", {1.8, 0, 0, 6}}, {"liner", {1.3, 33, 0, 1.2}},
                                                            {"grounder", {-2, 27, 0, 3}}, {"dive", {0.7, 30, 1.9, 0.7}},
                                                            {"throw", {-2, 27, 0, 2}}};
            const auto found = WAYS.find(kind);
            if (found == WAYS.end() || match.user_team_bats()) return usual(from, velocity);
            const Way& way = found->second;
            const int to = kind == "throw" ? int(chance.integer(3, 5)) : match.user_position;
            // Home is the origin, so this is the direction from the plate to the man; the line to
            // his side is a quarter turn from it.
            const DVec3 man(match.field->position(to)), ahead = glm::normalize(DVec3(man.x, 0, man.z));
            // A dive lands 1.9 to 2.6 beside him, never nearer. The other kinds have no such gap
            // and fall anywhere within their width on either side.
            const double off = way.aside + chance.range(way.aside > 0 ? 0 : -way.wide, way.wide);
            const double side = chance.uniform() < 0.5 ? -off : off;
            const DVec3 at = man + side * DVec3(-ahead.z, 0, ahead.x) + DVec3(0, way.height, 0);
            const double far = std::hypot(man.x, man.z);
            // The pace gives the time of flight: a grounder at 27 m/s to a man 40 m away takes
            // about 1.5 s. A fly has no pace and gets 3.2 to 4.8 s.
            return ball_physics::solve_launch(from, at, way.pace > 0 ? far / way.pace : chance.range(3.2, 4.8));
        };
    }
    // A fixed seed, so that the same balls come in each run.
    Random chance{5};

    // The last moments of each catch, a row each; of one kind alone, if that is given.
    void film_catches(const char* position, int seed, int wanted, const std::string& kind) {
        // No more than four pictures are kept from before the catch, so at least two of the six
        // show him with the ball.
        constexpr size_t BEFORE = 4, PICTURES = 6;
        // No fixed number of columns: a row is closed below, when it has its pictures.
        eye.columns = 0;
        // Goes on to the next seed, which is why the line that is printed takes one off again.
        const auto next = [&] {
            start(position, seed++);
            hit_to_him(kind);
        };
        next();
        for (int taken = 0; wanted > 0; ++taken) {
            if (match.phase == MatchPhase::finished) next();
            step();
            std::vector<Image>& row = eye.rows.back();
            const bool had = !came.empty();
            // The kind is asked for only in the first step in which he has the ball and is then
            // kept, as the state it is read from changes afterwards.
            came = has_ball() ? had ? came : what_came() : "";
            // Not the kind that is wanted. The empty row also keeps the condition below from
            // taking pictures until he has given the ball away.
            if (!came.empty() && !kind.empty() && came != kind) row.clear();
            if (came.empty() && !ball_comes()) row.clear();  // past him
            // Before the catch a picture needs a ball on its way to him; after it, a row that was
            // begun while the ball came.
            if (taken % apart != 0 || !(came.empty() ? ball_comes() : !row.empty())) continue;
            stage.tree.frame(DT);
            eye.add();
            // The oldest picture goes, so the row always holds the last ones before the catch.
            if (came.empty() && row.size() > BEFORE) row.erase(row.begin());
            if (row.size() < PICTURES) continue;
            std::printf("%s seed %d at %.2f: %s\n", position, seed - 1, match.age, came.c_str());
            eye.end_row();
            --wanted;
        }
    }
    std::string came;  // the ball that he has
    // A reference, so it shows the delivery as it is now and not as it was at the start.
    const Pitching::Delivery& pitched = match.stage.pitching.delivery;
    bool gets_back() const { return match.mode == UserMode::pitching && pitched.returned; }
    // The pitcher has the ball in his hand before he throws, too; only one that has been returned
    // to him counts as caught.
    bool has_ball() const {
        if (match.mode == UserMode::catching && catcher.phase == Catching::Phase::held) return true;
        const bool back = pitched.ball == Pitching::BallAt::glove || pitched.ball == Pitching::BallAt::hand;
        return match.field->holds(match.user_position) || (gets_back() && back);
    }
    // Outside a live play the ball is either the catcher's return or a pitch. In a live play the
    // dive is asked about first, so it wins over the kind of ball.
    std::string what_came() const {
        if (match.phase != MatchPhase::live) return match.mode == UserMode::pitching ? "return" : "pitch";
        if (fielder.is_diving()) return "dive";
        return OwnBody::what_came(match.field->play.last_catch, match.active_ball->state);
    }
    bool ball_comes() const {
        if (gets_back() && pitched.ball == Pitching::BallAt::returning) return true;
        const Baseball& ball = *match.active_ball;
        const bool squats = match.mode == UserMode::catching && match.phase == MatchPhase::pitch;
        const bool fields = match.mode == UserMode::fielding && match.phase == MatchPhase::live;
        if (!ball.live || !(squats || (fields && fielder.catching()))) return false;
        const Vec3 glove = squats ? catcher.body->pocket_world() : fielder.glove_pocket_world();
        // One metre and a fifth of a second of flight: a ball at 40 m/s counts from 9 m on, a slow
        // one only when it is close.
        return glm::distance(ball.world_position(), glove) < 1 + 0.2 * glm::length(ball.velocity());
    }

    // --- what seldom comes by itself
    void start_play(const char* position) {
        // The scripted player brings the match to a live play of the other team's batter. From
        // there the scene moves the user, so the last order to run is taken back.
        start(position, 3);
        while (match.phase != MatchPhase::live || match.phase_age < 0.3 || match.user_team_bats()) step();
        match.controls->set_move(Vec2(0.0f));
    }
    // Through the point in so many seconds.
    void throw_ball(const DVec3& from, const DVec3& to, double seconds) {
        // The straight line, without gravity or air.
        DVec3 velocity = (to - from) / seconds;
        // Each pass flies the ball and adds what it missed by, divided by the time. With gravity
        // alone, a throw of one second drops 4.9 m, and the first pass adds 4.9 m/s upwards; the
        // other passes close in on what the air does.
        for (int pass = 0; pass < 8; ++pass)
            velocity += (to - ball_physics::simulate(from, velocity, seconds).back()) / seconds;
        match.active_ball->launch(from, velocity);
    }
    // The scripted player gets no turn here: the user does only what the scene presses.
    void step_alone() { match.advance(DT); }
    // A ball that nobody else gets.
    void pick_up() {
        // For 1.4 s the ball is put back to the same place in every step, while the play goes on
        // around it; then it is given to the user.
        for (int taken = 0; taken < 84; ++taken) {
            match.active_ball->launch({1, 0.05, -6}, {0, 0, -0.5});
            step_alone();
        }
        match.field->receive(match.user_position, false);
    }
};

}  // namespace

// MOMENT="SS throw": the first such play, from any seed on. Or PLAY="SS 4 4.5 7.5": position, seed, from, to.
// SHOT="6 400 225", for the scenes below, too: steps between pictures, their size. FELT=1: steps of his own time.
// SKILL="expert 0 balanced": his level, difficulty and swing, as play_matches has them. PARK="dome".
// ATHLETE="power_slugger".
SCENE(own_match) {
    OwnMatch own{stage};
    char position[4] = "SS", moment[16] = "throw";
    int seed = 4, before = 15, after = 15;  // tenths of a second
    double from = 0, to = 0;
    std::string name;
    // PLAY goes before MOMENT. In that case no moment is set, so step adds no presses of its own.
    if (const char* play = std::getenv("PLAY")) {
        std::sscanf(play, "%3s %d %lf %lf", position, &seed, &from, &to);
    } else {
        if (const char* wanted = std::getenv("MOMENT"))
            std::sscanf(wanted, "%3s %15s %d %d %d", position, moment, &seed, &before, &after);
        own.moment = moment;
        seed = own.find(position, seed);
        std::printf("%s %s: seed %d at %.2f\n", position, moment, seed, own.match.age);
        if (seed < 0) return;
        // Before and after count tenths of a second: 15 begins the film 1.5 s ahead of the moment.
        from = own.match.age - 0.1 * before, to = own.match.age + 0.1 * after;
        name = std::string("_") + moment;
    }
    // The moment is still set, so step makes the same extra presses as in the search and the play
    // comes out the same.
    own.film(position, seed, from, to);
    own.save(position + name);
}

// PLAY="CF 5 8 fly": position, first seed, catches; and of what, if not of all: a fly, liner, grounder, throw, dive,
// pitch, or the catcher's return to the pitcher.
SCENE(own_match_catches) {
    OwnMatch own{stage};
    char position[4] = "SS", kind[16] = "";
    int seed = 1, wanted = 8;
    if (const char* play = std::getenv("PLAY")) std::sscanf(play, "%3s %d %d %15s", position, &seed, &wanted, kind);
    own.film_catches(position, seed, wanted, kind);
    // The catches are filmed through his eye only, so there is no sheet from beside.
    own.eye.save(position + std::string(kind));
}

SCENE(own_wall_jump) {
    OwnMatch own{stage};
    own.start_play("CF");
    // The fence in the direction of centre field, where z is negative: 1.3 - fence is a place 1.3
    // in front of it.
    const float fence = float(ball_physics::wall_radius(0, -100));
    own.fielder.set_view({0, 0.05f, 1.3f - fence}, {3, 24, 30 - fence});
    // The ball passes 3.3 high and 0.9 in front of the fence after 1.7 s, which is step 102.
    own.throw_ball({4, 26, 40 - fence}, {0.1, 3.3, 0.9 - fence}, 1.7);
    for (int taken = 0; taken < 170; ++taken) {
        // Half a second before the ball gets there.
        if (taken == 72) own.match.controls->catch_press(CatchKind::jump);
        if (taken > 40 && taken % 4 == 0 && own.eye.rows.size() < 5) own.shoot();
        own.step_alone();
    }
    own.save("own");
}

// The glove to a runner at home: a fielder's, then the catcher's.
SCENE(own_tag) {
    OwnMatch own{stage};
    for (const char* position : {"1B", "C"}) {
        own.start_play(position);
        MatchControls& controls = *own.match.controls;
        // Only the fielder is set down beside the plate; the catcher stays where he is.
        if (own.match.mode == UserMode::fielding) own.fielder.set_view({0.5f, 0.05f, 0.9f}, {-6, 0.3f, -6});
        own.pick_up();
        for (int taken = 0; taken < 96; ++taken) {
            // The glove is taken up first, then drawn to one side in small drags and from step 61
            // back across to the other, with pictures all the way.
            if (taken == 12) controls.begin_home_control();
            if (taken > 30 && taken < 60) controls.drag_home_control({-7, 0});
            if (taken > 60 && taken < 80) controls.drag_home_control({14, 5});
            if (taken % 6 == 0) own.shoot();
            own.step_alone();
        }
    }
    own.save("own");
}

// The glove to a runner who slides into second.
SCENE(own_base_tag) {
    OwnMatch own{stage};
    slide_to_second(own.match);
    for (int taken = 0; taken < 60; ++taken) {
        own.step_alone();
        // Pictures at steps 15, 18 and so on to 57, fifteen in all.
        if (taken > 12 && taken % 3 == 0) own.shoot();
    }
    own.save("own");
}

// He comes home too late.
SCENE(own_tagged_out) {
    OwnMatch own{stage};
    own.match.seed = 1;
    // This does not go through start, so there is no scripted player and the match's own steps
    // have to be switched off here. Only step_alone may move it.
    own.match.start_situation("home_escape");
    own.match.set_physics_steps(false);
    own.match.set_frame_steps(false);
    MatchControls& controls = *own.match.controls;
    const FpRunner& man = *own.match.runners->runner;
    // Runs on for 60 steps after the tag, or gives up after 720, which is 12 s.
    for (int taken = 0, after = 0; after < 60 && taken < 720; ++taken) {
        const Vec3 at = man.world_position(), way = glm::normalize(Vec3(-at.x, 0, -at.z));
        // The stick is read from where he looks, so the way home is turned back by his yaw.
        const Vec3 stick = turn_y(-man.look_yaw) * way;
        controls.set_move({stick.x, stick.z});
        const float left = glm::length(Vec2(at.x, at.z));
        if (left < 3) controls.slide_press();
        if (controls.can_home_control()) {
            controls.begin_home_control();
            // The drag is in proportion to what is left to the corner (-1, 1): from the middle it
            // is (-110, -140), and it fades to nothing on arrival.
            controls.drag_home_control(Vec2(110, -140) * (Vec2(-1, 1) - controls.home_control));
        }
        own.step_alone();
        // Starts with the tag and then grows by one in each step. The flag stays set, as
        // step_alone does not clear it.
        after += own.is_tagged || after > 0;
        if (left < 7 && taken % 4 == 0) own.shoot();
    }
    own.save("own");
}

// He holds the throw for a moment, then lets go.
SCENE(own_catcher_throw) {
    OwnMatch own{stage};
    own.start_play("C");
    own.pick_up();
    own.catcher.view = {-0.75f, 0};
    for (int taken = 0; taken < 128; ++taken) {
        // The base is chosen before the throw begins. It is then held from step 12 to step 76, a
        // little over a second.
        if (taken == 8) own.match.controls->select_throw_base(1);
        if (taken == 12) own.match.controls->throw_begin();
        if (taken == 76) own.match.controls->throw_release();
        // 32 pictures, four rows of eight.
        if (taken % 4 == 0) own.shoot();
        own.step_alone();
    }
    own.save("own");
}
