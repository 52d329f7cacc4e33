// Lets the players of a club room speak to each other while a button is held, over their lobby connection. Late sound
// is thrown away, never sent later. Made by the club lobby panel, as its child.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/audio/audio_device.h"
#include "engine/io/json_fwd.h"
#include "engine/scene/node.h"

class ClubClient;

class TeamVoice : public engine::Node {
public:
    static constexpr int RATE = 16000, FRAME_SAMPLES = 320, FRAME_BYTES = 640;  // 20 ms of one channel
    static constexpr const char* PERMISSION = "android.permission.RECORD_AUDIO";

    explicit TeamVoice(std::unique_ptr<engine::Microphone> microphone = engine::Microphone::open());

    void setup(ClubClient& transport);
    bool start_talking();                    // false, with a notice, where he cannot
    void stop_talking();
    bool receive_muted = false;

    engine::Signal<bool> transmission_changed;               // his first frame is out; he has ended
    engine::Signal<std::string, bool> speaker_changed;       // player id, speaking
    engine::Signal<std::string> notice;                      // in Korean, for the player

    void on_exit_tree() override { stop_talking(); }
    void frame_step(double dt) override;

private:
    struct Speaker {
        engine::Voice voice;
        double idle = 0;                     // s since his last frame
        bool active = false;
        int64_t last = -1;                   // number of his newest frame
    };
    bool _may_record();
    bool _in_room() const;
    void _listen_to_microphone();
    bool _make_frames();                     // false: the push has ended
    void _drop_captured();
    void _take(const engine::Json& packet);
    void _hear(const std::string& player, int64_t number, const std::string& pcm);
    void _remove_speaker(const std::string& player);
    void _remove_all();

    ClubClient* _client = nullptr;
    std::unique_ptr<engine::Microphone> _microphone;
    bool _capturing = false, _transmitting = false;
    bool _asking = false, _allowed = false;  // for the microphone
    std::vector<int16_t> _source;            // captured, at the microphone's rate
    double _phase = 0;                       // place in it, in its samples
    std::string _frame;                      // bytes of the one being filled
    int64_t _sequence = 0;
    double _elapsed = 0;                     // s of this push
    std::map<std::string, Speaker> _speakers;
};
