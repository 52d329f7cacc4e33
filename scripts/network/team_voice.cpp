/*
 * Turns microphone sound into numbered 20 ms frames of 16 kHz and sends them as base64 text
 * through the club client; in the other direction it feeds the frames that arrive to one voice per
 * player. While a push lasts, frame_step drives the sending: _listen_to_microphone fills _source,
 * and _make_frames resamples it into _frame and sends. Arriving packets run from the signal
 * through _take to _hear. start_talking refuses until setup has supplied a client.
 */
#include "scripts/network/team_voice.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/io/codecs.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "scripts/network/club_client.h"

using namespace engine;

static constexpr double LONGEST_PUSH = 55, SILENT_AFTER = 0.35;  // s
static constexpr double OLDEST_SOUND = 0.2;                      // s; older is not worth sending
static constexpr double HELD = 0.16, LEAD = 0.06;                // s of a speaker kept ready, at most and to begin with
static constexpr int SAMPLES_A_FRAME = 1600;
static constexpr size_t MOST_SPEAKERS = 8;

TeamVoice::TeamVoice(std::unique_ptr<Microphone> microphone) : Node("TeamVoice"), _microphone(std::move(microphone)) {
    run_mode = RunMode::always;
    set_frame_steps(true);
}

void TeamVoice::setup(ClubClient& transport) {
    _client = &transport;
    transport.packet_received.connect(*this, [this](const Json& packet) { _take(packet); });
    transport.connection_changed.connect(*this, [this](bool connected) {
        if (connected) return;
        stop_talking();
        _remove_all();
    });
    transport.request_failed.connect(*this, [this](const std::string& code) {
        // The signal also carries failures of other requests, so only these codes end a push, and
        // only while one runs.
        constexpr std::array<std::string_view, 4> ours = {"voice_not_started", "invalid_voice", "rate_limited",
                                                          "send_backlog"};
        if (!_capturing || std::ranges::find(ours, code) == ours.end()) return;
        stop_talking();
        notice.emit("음성 연결을 확인해 주세요");
    });
}

// --- speaking

bool TeamVoice::_in_room() const { return _client && _client->authenticated && !_client->room.empty(); }

bool TeamVoice::_may_record() {
    if (_allowed || !device().is_android() || !device().ask_permission) return true;
    notice.emit("마이크 권한을 허용한 뒤 다시 눌러 주세요");
    // Another press while the question is open repeats the notice but asks no second time.
    if (std::exchange(_asking, true)) return false;
    // The answer may come after this node is gone, hence the handle. A grant does not start a
    // push; the player has to press again.
    device().ask_permission(PERMISSION, [self = Handle<TeamVoice>(*this)](bool granted) {
        if (!self) return;
        self->_asking = false;
        self->_allowed = granted;
        self->notice.emit(granted ? "마이크를 사용할 수 있습니다. 누르고 말해 주세요" : "마이크 권한이 없어 음성을 보내지 않았습니다");
    });
    return false;
}

bool TeamVoice::start_talking() {
    if (!_in_room()) {
        notice.emit("먼저 팀 대기실에 입장해 주세요");
        return false;
    }
    if (!_may_record()) return false;
    if (_capturing) return true;
    if (!_microphone->start()) {
        notice.emit("마이크를 열 수 없습니다. 연결과 권한을 확인한 뒤 다시 눌러 주세요");
        return false;
    }
    _drop_captured();
    _sequence = 0;
    _elapsed = 0;
    // Set before the command goes out, so that a failure signalled from within send_command can
    // already end the push. That is why the flag is returned and not true.
    _capturing = true;
    _client->send_command("voice_start");
    return _capturing;
}

void TeamVoice::stop_talking() {
    // Clearing the flag first lets a repeated or nested call return at once. It was set only after
    // _in_room, so _client is not null below.
    if (!std::exchange(_capturing, false)) return;
    _microphone->stop();
    _drop_captured();
    if (_client->authenticated) _client->send_command("voice_stop");
    if (std::exchange(_transmitting, false)) transmission_changed.emit(false);
}

void TeamVoice::_drop_captured() {
    _source.clear();
    _frame.clear();
    _phase = 0;
}

void TeamVoice::frame_step(double dt) {
    for (auto& [player, speaker] : _speakers) {
        // The flag is exchanged only once the pause is too long, so a pause is reported once. The
        // speaker stays in the map with his newest number, and old frames are still refused.
        if ((speaker.idle += dt) <= SILENT_AFTER || !std::exchange(speaker.active, false)) continue;
        speaker_changed.emit(player, false);
    }
    if (!_capturing) return;
    _elapsed += dt;
    if (!_in_room() || !device().focused) return stop_talking();
    if (_elapsed >= LONGEST_PUSH) {
        stop_talking();
        return notice.emit("다시 누르면 이어서 말할 수 있습니다");
    }
    _listen_to_microphone();
}

void TeamVoice::_listen_to_microphone() {
    // At 48000 Hz this is 9600 samples. Room for four times as many lets one take show that more
    // than the limit had piled up.
    const size_t oldest = size_t(OLDEST_SOUND * _microphone->rate());
    const size_t before = _source.size();
    _source.resize(before + 4 * oldest);
    const size_t heard = _microphone->take(_source.data() + before, 4 * oldest);
    _source.resize(before + heard);
    if (heard == 0) return;
    // A backlog goes as a whole, with the half-filled frame, since sending it would put all later
    // sound behind.
    if (heard > oldest) return _drop_captured();
    // On false, stop_talking has already cleared the buffer and the phase.
    if (!_make_frames()) return;
    // The phase can lie past the end. With a step of 3 and 8 samples it stops at 9: all 8 are
    // erased and 1 remains, a place in sound yet to come.
    const size_t passed = std::min(size_t(_phase), _source.size());
    _source.erase(_source.begin(), _source.begin() + ptrdiff_t(passed));
    _phase -= double(passed);
    if (_source.size() > oldest) _drop_captured();
}

bool TeamVoice::_make_frames() {
    // Captured samples per sent one: 3 at 48000 Hz, 2.75625 at 44100 Hz. Interpolation needs the
    // next sample too, so the last one waits for the next take.
    const double step = double(_microphone->rate()) / RATE;
    for (int made = 0; made < SAMPLES_A_FRAME && size_t(_phase) + 1 < _source.size(); ++made, _phase += step) {
        const size_t at = size_t(_phase);
        const double sample = std::lerp(double(_source[at]), double(_source[at + 1]), _phase - double(at));
        const auto bits = uint16_t(int16_t(sample));
        // Low byte first, as _hear reads it: -2 becomes 254, 255.
        _frame += {char(bits & 255), char(bits >> 8)};
        if (_frame.size() < FRAME_BYTES) continue;
        const std::string pcm = base64(Bytes(_frame.begin(), _frame.end()));
        _frame.clear();
        if (_client->send_command("voice", {{"seq", _sequence++}, {"pcm", pcm}}).empty()) return stop_talking(), false;
        if (!std::exchange(_transmitting, true)) transmission_changed.emit(true);
    }
    return true;
}

// --- hearing

void TeamVoice::_take(const Json& packet) {
    const std::string type = json::text(json::at(packet, "type")), player = json::text(json::at(packet, "player_id"));
    if (type == "room_closed") {
        stop_talking();
        _remove_all();
    } else if (type == "voice_stop") {
        // Erasing him also forgets his newest number. His next push counts from 0 again and would
        // otherwise be refused as old.
        _remove_speaker(player);
    } else if (type == "voice" && !receive_muted && !player.empty()) {
        // A missing number becomes -1, which _hear drops because last starts at -1.
        _hear(player, json::whole(json::at(packet, "seq"), -1), json::text(json::at(packet, "pcm")));
    }
}

void TeamVoice::_hear(const std::string& player, int64_t number, const std::string& pcm) {
    const auto bytes = from_base64(pcm);
    if (!bytes || bytes->size() != FRAME_BYTES) return;
    // A ninth player is ignored until one of the eight is removed; falling silent alone frees no
    // place.
    if (!_speakers.contains(player) && _speakers.size() >= MOST_SPEAKERS) return;
    Speaker& speaker = _speakers[player];
    // Drops repeated and overtaken frames: after 5 and 7, a late 6 is not played.
    if (number <= speaker.last) return;
    speaker.last = number;
    speaker.idle = 0;
    std::array<int16_t, FRAME_SAMPLES> samples;
    for (size_t i = 0; i < samples.size(); ++i) {
        samples[i] = int16_t(uint16_t((*bytes)[2 * i] | (*bytes)[2 * i + 1] << 8));
    }
    // With 0.13 s waiting, 20 ms more fit under HELD; with 0.15 s they would make 0.17 s, so the
    // voice starts again and the delay cannot grow. The lead is 960 samples of silence.
    const double ready = speaker.voice.fed_seconds();
    if (ready <= 0 || ready + double(FRAME_SAMPLES) / RATE > HELD) {
        // Afresh, a little later than it came: frames come in bunches, and speech must not break between them.
        speaker.voice.stop();
        speaker.voice.start_feed(RATE);
        const std::vector<int16_t> lead(size_t(LEAD * RATE));
        speaker.voice.feed(lead.data(), lead.size());
    }
    speaker.voice.feed(samples.data(), samples.size());
    if (!std::exchange(speaker.active, true)) speaker_changed.emit(player, true);
}

void TeamVoice::_remove_speaker(const std::string& player) {
    if (_speakers.erase(player)) speaker_changed.emit(player, false);
}

// Looks up the first entry anew each time, so no iterator is held while listeners run. The key is
// copied because the erase destroys it before the signal goes out.
void TeamVoice::_remove_all() {
    while (!_speakers.empty()) _remove_speaker(std::string(_speakers.begin()->first));
}
