// A match as its user hears it, played in his place from a seed: the whole sound, when something in it should move the
// stands, and how loud that was.
#pragma once

#include <memory>
#include <string>
#include <vector>

class DemoMatch;
class ScriptedPlayer;
struct Visitor;

class HeardMatch {
public:
    HeardMatch(const std::string& position, int64_t seed);
    ~HeardMatch();
    DemoMatch& match();
    bool play(double seconds);                            // false: it is over, and the last cheer has been heard

    // What he was there for; nobody hears what he skips.
    enum class Kind : uint8_t { hit, pitch, run, home_run, run_against, own_out };  // hit: heard from his place
    struct Moment {
        Kind kind;
        double at = 0;                                    // s of the sound
    };
    std::vector<Moment> moments;

    // --- dB
    double crowd(double from, double to) const;           // what lasts; a hit or a shout does not count
    double crack(const Moment& hit) const;                // over the crowd of the second before
    double answer(const Moment& moment) const;            // how far the crowd rises
    double drop(const Moment& moment) const;              // its deepest fall within half a second, afterwards
    double peak() const;

    double seconds() const;
    bool write(const std::string& path) const;            // .wav

private:
    static constexpr int RATE = 44100;
    double _level(double from, double to) const;
    void _note(Kind kind);
    std::vector<int16_t> _sound;                          // stereo
    std::unique_ptr<Visitor> _visitor;
    std::unique_ptr<ScriptedPlayer> _player;
};
