// So many at once, then so many a second.
#pragma once

#include <algorithm>

namespace server {

class Allowance {
public:
    Allowance(double at_once, double a_second) : _most(at_once), _a_second(a_second), _left(at_once) {}

    bool take(double now) {
        _left = std::min(_most, _left + std::max(now - _last, 0.0) * _a_second);
        _last = now;
        if (_left < 1.0) return false;
        _left -= 1.0;
        return true;
    }

private:
    double _most, _a_second, _left, _last = 0.0;
};

}  // namespace server
