// Two friends play one match: he who makes the room pitches, he who joins it catches, computers do the rest. From the
// panel where they meet to the result and back. The pitcher's device plays the match; the catcher's shows it and sends
// his hands. Nothing of it is saved, and however it ends the game is as it was before.
//
// The stadium root makes one when the friends' page asks for it, and frees it when it has ended.
#pragma once

#include "engine/ui/controls.h"
#include "scripts/coop/match_replica.h"
#include "scripts/coop/play_records.h"
#include "scripts/match/match_partner.h"

class BatteryClient;
class CoopPanel;
class RemoteCatcher;

class BatteryCoop : public engine::Node, public MatchPartner {
public:
    // take_field: the user's fielder and the match's screen are made ready.
    BatteryCoop(DemoMatch& match, std::function<void()> take_field);
    ~BatteryCoop() override;
    engine::Signal<> closed;                             // by its player: the way leads to the lobby

    bool in_panel() const { return !_ended && (!_playing || _finish); }  // before the match, or after it
    bool playing() const { return _playing; }
    bool held() const;                                   // somebody cannot go on, or does not want to
    void end();                                          // leaves room and match; the game is as it was
    void press_action();                                 // ready, or begins the match

    // --- as the match's partner
    bool is_host() const override;
    void new_plate() override;
    void before_step(double dt) override;
    void after_ball(const engine::Vec3& ball_before) override;
    bool set() const override;
    bool settled() const override;
    void finish() override;
    void event(Event event) override;
    void toggle_pause() override;
    Wait wait() const override;
    void close() override;

    void on_enter_tree() override;
    void on_exit_tree() override { end(); }
    void frame_step(double dt) override;
    void physics_step(double dt) override;

    // --- for who looks on
    const BatteryClient& client() const { return *_client; }
    CoopPanel& panel() const { return *_panel; }
    const MatchReplica* replica() const { return _replica.get(); }
    const RemoteCatcher* remote() const { return _remote.get(); }
    const std::string& badge() const { return _badge->text(); }

private:
    static constexpr float BADGE_SIZE = 16;              // units
    // --- battery_coop.cpp: the room
    void _make_badge();
    void _wire();
    void _enter_room(bool make_it);
    void _copy_code();
    void _network_changed();
    void _tell(const std::string& what);
    std::string _room_message() const;
    bool _compatible(const DeviceRecord& record) const;
    std::string _compatibility_message() const;
    DeviceRecord _self() const;

    // --- battery_coop_play.cpp: the match
    void _packet(const engine::Json& record);
    void _start();
    void _hold();
    void _send();
    void _send_picture();
    CatcherRecord _hands() const;
    void _take(const HostRecord& record);
    void _show_result();

    engine::Handle<DemoMatch> _match;
    std::function<void()> _take_field;
    BatteryClient* _client = nullptr;
    CoopPanel* _panel = nullptr;
    engine::Label* _badge = nullptr;

    std::string _room;                                   // its token; another one, another friend
    double _told_until = 0;                              // s: so long an answer to a press stands
    DeviceRecord _peer;                                  // as he last said
    bool _ready = false, _playing = false, _paused = false, _ended = false;
    std::string _epoch;                                  // which match: time of the start and the room's code
    bool _understands = true;                            // the pitcher's pictures
    bool _was_read_only = false;                         // the profile, before the match
    std::optional<FinishRecord> _finish;

    std::unique_ptr<RemoteCatcher> _remote;              // on the pitcher's device
    std::unique_ptr<MatchReplica> _replica;              // on the catcher's
    double _next_picture = 0;                            // s
    std::vector<CatcherHands::Event> _events;            // not yet acknowledged, the oldest first
    int64_t _event_serial = 0;
};
