// The way between two games and their relay, as long and as bad as a test wants it. It is the games' server as far as
// they can see, and asks the real one for them, or the relay itself by the test's own clock. Worked once a frame.
#pragma once

#include <cmath>
#include <functional>
#include <list>
#include <string>

#include "engine/core/random.h"

namespace test_support {

class SlowLine {
public:
    using Relay = std::function<std::pair<int, std::string>(const std::string& body)>;  // status and body
    struct Weather {
        double delay = 0;                                // s there and back
        double jitter = 0;                               // s more each way, at most
        double loss = 0;                                 // 0..1 of the exchanges that break off
        bool down = false;                               // nobody is reached
        bool frozen = false;                             // what is under way never moves again, and nobody is told
    } weather;

    SlowLine(Relay relay, int64_t seed);
    ~SlowLine();
    SlowLine(const SlowLine&) = delete;
    SlowLine& operator=(const SlowLine&) = delete;

    int port() const { return _port; }
    void work(double now);                               // s of the test's clock
    // s from now on in which surely no answer reaches a game and none of them asks again.
    double quiet(double now) const;
    int64_t exchanges = 0, bytes_up = 0, bytes_down = 0; // bodies alone
    size_t largest = 0;

private:
    struct Connection {
        int socket;
        std::string heard, answer;
        double due = -1;                                 // s, of the next station; below 0: nothing is under way
        double answered = -INFINITY;                     // s, the last time
        bool asked = false;                              // the relay has answered
        bool dead = false;                               // it froze
        enum class Fate : uint8_t { arrives, lost_there, lost_back } fate = Fate::arrives;
    };
    void _accept();
    bool _work(Connection& connection, double now);      // false: it has ended
    double _one_way();                                   // s
    bool _read(Connection& connection);
    std::string _take_body(Connection& connection) const;

    Relay _relay;
    engine::Random _random;
    int _listener = -1, _port = 0;
    std::list<Connection> _connections;
};

}  // namespace test_support
