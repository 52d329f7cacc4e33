// For what a test waits for and cannot go on without: where it never comes, the test fails there instead of hanging.
//     for (Patience wait; wait(!ball.live);) step();
#pragma once

#include <source_location>
#include <stdexcept>
#include <string>

class Patience {
public:
    explicit Patience(int steps = 200'000, std::source_location here = std::source_location::current())
        : _left(steps), _here(here) {}

    bool operator()(bool goes_on) {
        if (goes_on && --_left < 0) {
            throw std::runtime_error(std::string("waited in vain at ") + _here.file_name() + ":" +
                                     std::to_string(_here.line()));
        }
        return goes_on;
    }

private:
    int _left;
    std::source_location _here;
};
