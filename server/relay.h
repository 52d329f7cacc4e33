// Rooms of two for the battery: one pitches, the other joins with the room's code and catches. The latest record of
// each is kept and handed to the other with his next exchange; what is in it is theirs. The room closes with the one
// who pitches, and tells so together with his last record. Rooms live in memory only.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "server/http.h"
#include "server/shares.h"

namespace server {

class Relay : public Service {
public:
    using Now = std::function<double()>;  // s, never going back
    // Where several processes share the players, each begins its codes with a letter of its own.
    explicit Relay(std::string letter = "", Now now = nullptr);
    Reply answer(const Request& request) override;
    bool is_light() const override { return true; }

private:
    struct Player {
        std::string token_hash, name;         // no token: nobody sits here
        double seen = 0;                      // when he last asked for anything
        double second = 0;                    // since then he was
        int exchanges = 0;                    // heard so often
        int64_t seq = 0;                      // of his record; 0: none yet
        int64_t before = 0;                   // where the one who sat here before him had come to
        std::shared_ptr<const std::string> data;
    };
    struct Room {
        Player pitcher, catcher;
        std::string household;
        bool left() const { return pitcher.token_hash.empty(); }  // by him who made it
    };

    struct Asked {
        double protocol = 0;
        std::string op, code, token, name;
        int64_t seq = 0;
        std::string_view data = "null";           // as it is written
    };

    static std::optional<Asked> read(std::string_view text);
    static void keep(Player& own, const Asked& asked, std::shared_ptr<const std::string>& data);
    static Json tell_of(const Player& other, double now);
    Reply create(const Asked& asked, const std::string& household);
    Reply join(const Asked& asked);
    Reply exchange(const Asked& asked);
    Reply leave(const Asked& asked);
    Room* find(const std::string& code, double now);
    void end(const std::string& code, double now);
    void sweep(double now);
    void forget_oldest();  // of those that ended

    const std::string _letter;
    const Now _now;
    std::mutex _mutex;  // for what follows
    std::unordered_map<std::string, Room> _rooms;            // by code
    Shares _shares;                                          // of the rooms
    std::unordered_set<std::string> _ended;                  // codes; to tell who comes too late
    std::deque<std::pair<double, std::string>> _ended_in_order;  // the same, and when
    double _swept = 0;
};

}  // namespace server
