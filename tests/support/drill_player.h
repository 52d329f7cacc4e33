// Plays the field drills as a person would: walks under the ball, looks at it, holds the catch, aims, throws. His hands
// ask the drill itself; who derives from it gives him a screen to press on.
#pragma once

#include <algorithm>
#include <cmath>

#include "scripts/practice/field_practice.h"

class DrillPlayer {
public:
    DrillPlayer(FieldPractice& practice, Player& fielder, Fungo& fungo)
        : _practice(practice), _fielder(fielder), _fungo(fungo) {}
    virtual ~DrillPlayer() = default;
    bool catches = true;

    void act() {  // before each step
        using Phase = FieldPractice::Phase;
        const bool comes = _fungo.ball_live();
        const bool wants = _practice.phase == Phase::prepare || (_practice.phase == Phase::receive && comes && catches);
        if (_practice.throws()) _throw();
        else if (wants && !_holds) _holds = press();
        else if (!wants && _holds) _let_go();
        if (comes) _look_at(_fungo.ball->world_position());
        const auto place = comes ? _meeting() : std::nullopt;
        const engine::Vec3 off = place ? _fielder.to_local(*place) : engine::Vec3(0, 0, -ARMS);
        walk(engine::limit_length(engine::Vec2(off.x, off.z + ARMS) * 2.0f, 1));
    }

protected:
    virtual bool press() { return _practice.press(); }
    virtual void release() { _practice.release(); }
    virtual void walk(const engine::Vec2& stick) { _fielder.steer(stick); }
    virtual void look(const engine::Vec2& drag) { _fielder.look(drag); }

private:
    static constexpr float ARMS = 0.55f;             // m before his feet that the glove meets the ball
    static constexpr float A_RADIAN = 1 / 0.0026f;   // units of a drag

    std::optional<engine::Vec3> _meeting() const {
        if (_fungo.current != "fly") return _fungo.intercept;
        const auto& path = _fungo.samples;
        const auto top = std::ranges::max_element(path, {}, &engine::Vec3::y);
        return *std::ranges::find_if(top, path.end(), [](const engine::Vec3& at) { return at.y < 2.1f; });
    }
    void _turn(const engine::Vec2& off, float share) {  // rad to the right and up
        look(engine::limit_length(engine::Vec2(off.x, -off.y) * A_RADIAN * share, 30));
    }
    void _look_at(const engine::Vec3& place) {
        const engine::Vec3 way = _fielder.camera()->to_local(place);
        _turn({std::atan2(way.x, -way.z), std::atan2(way.y, -way.z)}, 1);
    }
    void _let_go() {
        release();
        _holds = false;
    }
    void _throw() {
        const engine::Vec2 off = _fungo.aim_offset();
        _turn(-off, 0.65f);
        if (_fungo.charging) {
            if (_fungo.power() > 0.7) _let_go();
        } else if (_fungo.can_throw()) {
            if (_holds) _let_go();
            else if (glm::length(off) < 0.1f) _holds = press();
        }
    }
    FieldPractice& _practice;
    Player& _fielder;
    Fungo& _fungo;
    bool _holds = false;
};
