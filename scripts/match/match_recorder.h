// What of a match the replay gets to see, and how the world stands still while one watches. Everybody on the field is
// recorded; the replay keeps and shows it. Owned by the match.
#pragma once

#include "scripts/match/play_replay.h"

class DemoMatch;

class MatchRecorder : public engine::Object {
public:
    explicit MatchRecorder(DemoMatch& match);

    void begin_match();
    void begin_play();
    void advance(double dt);                              // in every step of a match
    void mark(PlayRecording::Mark kind, int base, double time) { _replay.mark(kind, base, time); }
    void finish(const std::string& notice);               // and remembers what is worth a second look
    void show_highlight();                                // once a frame: when its moment has come
    engine::Vec3 seen_ball() const;                       // by others than the user, in whose hands it may be

private:
    void _take();
    void _find_user();
    void _find_others();
    void _hold(bool watching);

    DemoMatch& _match;
    PlayReplay& _replay;
    std::vector<PlayRecording::Actor> _actors;            // of one sample
    bool _highlight_wanted = false, _highlight_due = false;
    struct Held {                                         // as it was before
        engine::Handle<engine::Node3D> node;
        bool visible;
        engine::RunMode mode;
    };
    std::vector<Held> _held;
};
