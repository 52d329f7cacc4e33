// One play of nine computer fielders against computer runners, without pitch, plate and umpires: put men on, hit a
// ball, see who is out and when.
#pragma once

#include "scripts/ball/bags.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/baserunning.h"
#include "scripts/practice/batting.h"

// Builds a match scene with ball, runners and fielders in the given world and drives one play
// through it. Men are put on first, then hit() or steal() opens the play, and step() or play()
// carries it on, while the rulings gather in ruled. Both openings clear that list last, so it
// holds only what follows. The ruling handler keeps the address of this object, which therefore
// must stay where it was made.
struct LivePlay {
    explicit LivePlay(engine::Node& world, int outs = 0)
        : batting(world.make<Batting>("Batting")),
          runners(world.add(std::make_unique<MatchRunners>(scene))),
          field(world.add(std::make_unique<MatchField>(scene, runners, batting.body->hand_frames))),
          baserunning(scene, runners, field, batting) {
        batting.start();
        scene.active_ball = batting.ball;
        scene.active = true;
        scene.user_position = -1;
        scene.rules.outs = outs;
        scene.facts.ruled = [this](const RuledFact& fact) {
            ruled.push_back(fact);
            if (fact.fact.kind == FieldFact::Kind::fly) scene.play.fly_caught = true;
            if (fact.is_out || fact.ruling == Ruling::home_touch) runners.sync();
        };
    }

    // A new man at bat, who is on that base before the next one comes. The furthest first.
    int put_on(int base) {
        const int id = scene.rules.start_live_ball();
        // He touches the bases in turn within a live ball of his own: for base 2 that is first,
        // then second.
        for (int next = 1; next <= base; ++next) scene.rules.touch_base(id, next, scene.age);
        scene.rules.end_play();
        return id;
    }

    int hit(const engine::DVec3& velocity, const engine::DVec3& from = {0, 0.9, -0.4}) {
        scene.phase = MatchPhase::ready;
        runners.sync();
        // Runners and fielders take their places from the rules before the new batter becomes a
        // live runner.
        field.reset(false);
        scene.rules.begin_pitch();
        const int batter = scene.plate.batter = scene.rules.start_live_ball();
        // Nobody judges the ball here, so it counts as fair from the start.
        scene.play = {.outs_before = scene.rules.outs, .fair = true};
        scene.phase = MatchPhase::live;
        scene.phase_age = 0;
        baserunning.start_batter({0.9f, 0, -0.1f});
        baserunning.begin_play();
        scene.active_ball->launch(from, velocity);
        field.start();
        ruled.clear();
        return batter;
    }

    // He runs with the pitch, which the catcher has by now: so many seconds later.
    void steal(int runner, double after) {
        scene.phase = MatchPhase::pitch;
        runners.sync();
        field.reset(false);
        scene.rules.begin_pitch();
        scene.play = {.origin = PlayFacts::Origin::pitch};
        // The goal is one base beyond where the rules have him, so he must already be on base.
        scene.pitch.steal_goals[runner] = scene.rules.runner(runner)->base + 1;
        batting.clock = 1;
        // The delay is played in steps of a sixtieth, about 30 for half a second; runners and
        // fielders move, but no ruling is asked for.
        for (scene.step = 1.0 / 60; after > 0; after -= scene.step) {
            scene.age += scene.step;
            baserunning.advance(scene.step);
            field.advance_pitch(scene.step);
        }
        scene.rules.pitch(PitchCall::ball, true, scene.age);
        scene.phase = MatchPhase::live;
        scene.phase_age = 0;
        field.start(1);
        ruled.clear();
    }

    void step(double dt) {
        scene.step = dt;
        scene.age += dt;
        scene.phase_age += dt;
        scene.facts.open();
        field.begin_step();
        // The fielders get the ball's place before it moved, so they can judge its whole path in
        // this step. A bounce is marked before their turn, and the ruling waits until all have
        // moved.
        const engine::Vec3 before = scene.active_ball->world_position();
        scene.active_ball->advance(dt);
        baserunning.advance(dt);
        if (scene.active_ball->state.bounces > 0) scene.play.ground_touched = true;
        field.advance(dt, before);
        scene.facts.rule();
        if (each_step) each_step();
    }

    // Until nobody can be put out any more, or so many seconds.
    void play(double dt = 1.0 / 60, double seconds = 20) {
        // Calm must last 1.3 s without a break, about 78 steps at the default rate. A loose ball
        // or a runner in danger sets it back to 0.
        double calm = 0;
        for (double t = 0; t < seconds && calm < 1.3; t += dt) {
            step(dt);
            calm = field.play.possession >= 0 && !scene.facts.danger() ? calm + dt : 0;
        }
    }

    std::vector<RuledFact> outs() const {
        std::vector<RuledFact> made;
        std::ranges::copy_if(ruled, std::back_inserter(made), &RuledFact::is_out);
        return made;
    }

    // Stays ahead of the other members: they are initialised in this order, and the runners, the
    // field and the baserunning are built on the scene.
    MatchScene scene;
    Batting& batting;
    MatchRunners& runners;
    MatchField& field;
    Baserunning baserunning;
    std::vector<RuledFact> ruled;
    std::function<void()> each_step;
};
