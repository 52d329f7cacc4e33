// What each household has taken of something that there is for all. Who has IPv6 may own many networks of a household's
// size: those that lie together (/48) have ten times as much, and no more.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <utility>

namespace server {

class Shares {
public:
    explicit Shares(int of_household) : _most(of_household) {}

    // "" takes what it likes: see household_of().
    bool take(const std::string& household) {
        if (household.empty()) return true;
        const std::string region = region_of(household);
        if (_taken(household) >= _most || _taken(region) >= 10 * _most) return false;
        ++_counts[household];
        if (!region.empty()) ++_counts[region];
        return true;
    }
    void give_back(const std::string& household) {
        for (const std::string& who : {household, region_of(household)}) {
            const auto count = _counts.find(who);
            if (count != _counts.end() && --count->second == 0) _counts.erase(count);
        }
    }
    void clear() { _counts.clear(); }

    // The networks that lie together with his; "" with IPv4.
    static std::string region_of(const std::string& household) {
        return household.find('.') == household.npos ? household.substr(0, 12) : "";
    }

private:
    int _taken(const std::string& who) const {
        const auto count = _counts.find(who);
        return count == _counts.end() ? 0 : count->second;
    }

    int _most;
    std::unordered_map<std::string, int> _counts;
};

// So much within an hour, and anew in the next.
class HourlyShares {
public:
    explicit HourlyShares(int of_household) : _shares(of_household) {}

    bool take(const std::string& household, double now) {
        const int64_t hour = int64_t(now) / 3600;
        if (std::exchange(_hour, hour) != hour) _shares.clear();
        return _shares.take(household);
    }

private:
    Shares _shares;
    int64_t _hour = 0;
};

}  // namespace server
