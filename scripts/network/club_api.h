// The player's dealings with the clubs of the game server: registers him, founds and fills a club, reports his matches.
// One operation at a time, in the order asked for. Made by the lobby, as its child; the club pages show what it knows.
#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/json_fwd.h"
#include "scripts/network/battery_http.h"
#include "scripts/network/game_server.h"

struct MatchSummary;

// What everyone may see of a player.
struct ClubCard {
    std::string id, name, position;
    int64_t level = 1, home_runs = 0, value = 0;  // the last in diamonds
    double average = 0;
};

struct ClubStanding {
    std::string name;
    int64_t points = 0;
};

struct ClubState {
    ClubCard me;
    bool in_draft = false;
    struct Club : ClubStanding {
        size_t trophies = 0;
        std::string owner_id;
        std::vector<ClubCard> roster;
    };
    std::optional<Club> club;
    int64_t season = 1;
    std::string season_ends;                        // its day, "2027-01-28"
    size_t rewards = 0;                             // not yet claimed
    std::vector<ClubStanding> table;                // the best first
};

class ClubApi : public engine::Node {
public:
    static constexpr int64_t CREATE_COST = 300;     // diamonds

    ClubApi();

    std::string endpoint;
    std::string token, player_id;                   // of his registration; the token is neither shown nor logged
    bool busy = false;
    std::optional<ClubState> state;                 // as last told
    std::vector<ClubCard> draft;                    // the market
    std::string message;                            // why the last operation failed; "" after a success
    bool quick_pending = false;                     // the next match to end is reported

    using Done = std::function<void(const engine::Json& reply)>;
    void call_op(std::string operation, const engine::Json& fields, Done done = {});
    // A deal costs or brings diamonds. The server does it once for its id, and answers the same however often it is
    // asked "outcome" for that id; a deal that had not reached it by then is off.
    enum class Outcome : uint8_t { done, refused, unknown };  // unknown: no answer came
    using Ended = std::function<void(Outcome outcome, const engine::Json& reply)>;
    void deal(std::string operation, const std::string& id, engine::Json fields, Ended ended);
    bool dealing() const;                           // the answer to one is awaited
    std::string account() const;                    // tells his registrations apart, and nothing about their tokens
    bool registered() const { return token.size() == 48; }
    void register_player(const std::string& name);
    void meet_server();                             // whichever the player's files name now
    void refresh();                                 // state and draft; reports what was not answered
    // Until the server answers, also after a restart of the game: by its id the match counts once.
    void report(const MatchSummary& match, int64_t level);

    engine::Signal<> updated;                       // after every reply
    engine::Signal<std::string> failed;             // in Korean, for the player
    engine::Signal<std::string> signed_up;          // from the draft, by the club of that name

    void on_enter_tree() override;

private:
    struct Entry {
        std::string operation, body;
        Ended ended;
        bool deal = false;
    };
    void _ask(std::string operation, const engine::Json& fields, Ended ended, bool deal);
    void _send_next();
    void _judge(const engine::HttpReply& reply);
    void _take_registration(const engine::Json& reply);
    bool _keep(const char* key, const engine::Json& value);  // beside his registration; null: no more
    void _send_report(const engine::Json& report);
    void _watch_draft();
    void _fail(const std::string& text);

    BatteryHttp* _http = nullptr;
    game_server::Identity _server;
    std::deque<Entry> _queue;                       // the first is under way while busy
};
