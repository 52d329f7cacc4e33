// One play as it was seen: the bodies with their clothes and gear, the ball, and what was called, sampled often enough
// to be shown again. Filled by the replay. Its room is taken once and kept from play to play: a sample allocates
// nothing.
//
// World frame, metres; times are seconds of the match clock.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "engine/visual/visual_nodes.h"

class PlayRecording {
public:
    static constexpr size_t MAX_FRAMES = 146, MAX_ACTORS = 16, MAX_EVENTS = 24;  // beyond them the oldest are lost

    // Somebody on the field.
    struct Actor {
        const engine::Node3D* model = nullptr;
        const engine::Skeleton* skeleton = nullptr;       // by which he is known again
        // What only his own eye sees of the model, where that hides the rest from him and not from others; none: he is
        // what others see.
        std::span<engine::MeshInstance* const> own_eye{};
    };
    struct Moment {
        double time = 0;
        engine::Vec3 ball{0.0f};
        bool ball_visible = false;
        std::span<const Actor> actors;                    // the user first, else the one nearest the ball
    };
    enum class Mark : uint8_t { out, safe, caught };
    struct Event {
        Mark kind;
        int base;                                         // 0: away from the bases
        double time;
    };

    PlayRecording();
    void clear();
    void take(const Moment& moment);                      // nothing where the last one is of the same time
    void mark(const Event& event);

    // --- what was taken
    struct Garment {                                      // a mesh of somebody's, as he wore it in this play
        engine::Handle<const engine::MeshInstance> worn;
        std::shared_ptr<engine::Mesh> mesh;
        std::shared_ptr<engine::Skin> skin;               // none: it is rigid
        int bone = -1;                                    // on which it hangs; -1: on none
        size_t material = 0;                              // of its first surface, among the man's
    };
    struct Bone {
        std::string name;
        int parent = -1;
        engine::Transform rest;
    };
    struct Man {
        engine::Handle<const engine::Skeleton> skeleton;  // while it is recorded; he may be somebody else since
        std::vector<Bone> bones;
        std::vector<Garment> garments;
        std::vector<std::shared_ptr<engine::Material>> materials;
    };
    struct Rigid {                                        // a garment that does not bend with the body
        engine::Transform place;                          // on its bone, else in the world
        float shape = 0;                                  // weight of its first shape
    };
    struct Body {
        size_t man = 0;
        engine::Transform place;                          // of the skeleton
        uint64_t seen = 0;                                // a bit a garment
        size_t pose = 0, rigid = 0;                       // of the first bone and rigid garment, in the frame's lists
    };
    struct Pose {                                         // of a bone as drawn, in half its room: to half a millimetre
        Pose(const engine::BonePose& pose);
        engine::BonePose whole() const;

    private:
        std::array<int16_t, 4> _rotation;
        std::array<uint16_t, 3> _position, _scale;        // floating-point numbers of 16 bits
    };
    struct Frame {
        double time = 0;
        engine::Vec3 ball{0.0f};
        bool ball_visible = false;
        std::vector<Body> bodies;
        std::vector<Pose> poses;
        std::vector<Rigid> rigids;
        const Body* of(size_t man) const;                 // nullptr: he is not in it
    };
    size_t size() const { return _count; }
    const Frame& operator[](size_t at) const { return _frames[(_first + at) % MAX_FRAMES]; }
    double begin() const { return _count == 0 ? 0 : (*this)[0].time; }
    double end() const { return _count == 0 ? 0 : (*this)[_count - 1].time; }
    size_t at(double time) const;                         // the last frame that is not later; the first one if none
    std::span<const Man> men() const { return {_men.data(), _men_count}; }
    const std::vector<Event>& events() const { return _events; }
    std::string label;                                    // what came of it

private:
    Frame& _next();
    size_t _man(const Actor& actor);
    void _dress(Man& man, const Actor& actor);
    void _put_on(Man& man, const engine::MeshInstance& mesh);
    void _take(Frame& frame, const Actor& actor);

    std::vector<Frame> _frames;                           // a ring
    size_t _first = 0, _count = 0;
    std::vector<Man> _men;
    size_t _men_count = 0;
    std::vector<Event> _events;
    std::vector<engine::BonePose> _drawn;                 // of one man, now
};
