// The last play once more: records what is on the field while one is live, and shows it as ghosts, slowly, from three
// sides. The stadium root makes one for the whole run; the match says what to record. Pause, results page and the
// match's own highlights open it. It moves nothing but its ghosts: who owns the world stops and hides it while one
// watches.
#pragma once

#include <functional>

#include "engine/core/signal.h"
#include "scripts/match/play_recording.h"

class ReplayHud;
struct ReplayFace;

class PlayReplay : public engine::Node3D {
public:
    PlayReplay();
    void on_enter_tree() override;

    // --- recording. Nothing of it happens while one watches
    void begin_play();
    bool due(double dt);                                  // it is time for another sample; once a step
    void take(const PlayRecording::Moment& moment);
    void mark(PlayRecording::Mark kind, int base, double time);  // another sample is due at once
    bool recording() const { return _records; }
    void finish(const std::string& label);                // from now on this play is the last one, if it was one
    void forget();                                        // also the last one

    // --- watching
    bool playing = false;
    std::function<bool()> may_open;                       // none: always
    engine::Signal<bool> watching;                        // before it shows, and when the world has its eye back
    const PlayRecording& last() const { return _last; }
    bool available() const { return _last.size() > 1; }
    bool open();
    bool open_highlight(const std::string& text);         // the end of it, whatever may_open says; closes by itself
    void close();
    void frame_step(double dt) override;

    enum class View : uint8_t { judgement, overview, player };
    void next_view();
    void from_start();
    void play_or_pause();
    void next_speed();
    void move_to(double share);                           // 0..1 of the play
    View view = View::judgement;
    bool paused = false;
    double rate = 0.35;                                   // of real time
    double cursor = 0;                                    // s of the match clock
    engine::Camera* camera = nullptr;

private:
    struct Ghost {
        engine::Node3D* root = nullptr;
        engine::Skeleton* skeleton = nullptr;
        std::vector<engine::MeshInstance*> meshes;
        std::vector<engine::BonePose> pose;
    };
    bool _open();
    Ghost _make_ghost(const PlayRecording::Man& man);
    void _frame_decision();
    engine::Vec3 _last_in_park() const;                   // the ball
    void _show();
    struct Seen {                                         // a man in a frame
        const PlayRecording::Frame& frame;
        const PlayRecording::Body& body;
    };
    static void _pose(Ghost& ghost, const Seen& from, const Seen& to, double share);
    void _look(const PlayRecording::Frame& before, const PlayRecording::Frame& after, double share);
    ReplayFace _face() const;
    const PlayRecording::Event* _decision() const;

    PlayRecording _recording, _last;
    bool _records = false;
    double _since = 0;                                    // s since the last sample
    std::string _highlight;                               // its text; "": the player watches
    double _held = 0;                                     // s that a highlight has stood at its end
    engine::Vec3 _focus{0.0f};
    std::vector<Ghost> _ghosts;                           // of the recording's men
    engine::MeshInstance* _ball = nullptr;
    ReplayHud* _hud = nullptr;
    engine::Handle<engine::Camera> _eye;                  // that was the world's
};
