// Where clubs meet before a match: found or join one, take a position in a room, agree, write and speak. It lies over
// the lobby, writes itself anew whenever the lobby server tells something, and keeps its connection while it is closed.
// Made by the lobby's club pages where a lobby server is configured.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "engine/ui/containers.h"
#include "engine/ui/text_controls.h"
#include "scripts/network/club_client.h"
#include "scripts/network/team_voice.h"
#include "scripts/platform/fitted_screen.h"

class DemoProfile;

struct ClubEndpoint {
    std::string host;
    int port = ClubClient::PORT;
    bool tls = true;
};

class ClubPanel : public FittedScreen {
public:
    explicit ClubPanel(std::unique_ptr<engine::Microphone> microphone = engine::Microphone::open());

    // As `club_endpoint.cfg` in the player's folder names it. None: the panel has nowhere to lead.
    static std::optional<ClubEndpoint> configured_endpoint();
    static bool available() { return configured_endpoint().has_value(); }

    void setup(const DemoProfile* profile, const std::optional<ClubEndpoint>& endpoint);
    void open();
    void close();                             // the connection stays

    engine::Signal<> closed;
    ClubClient& client() { return *_client; }

    void on_enter_tree() override;
    void frame_step(double dt) override;

protected:
    void place_all() override;

private:
    using Do = std::function<void()>;
    // --- the parts that its pages are written with
    engine::Label& _say(engine::Control& to, std::string text, float size = 21, bool translate = true);
    engine::Label& _word(engine::Control& to, std::string text);  // beside others
    engine::Button& _button(engine::Control& to, std::string text, Do act);
    engine::TextField& _field(engine::Control& to, const char* hint, std::string& draft, int most);
    engine::Row& _row(engine::Control& to);
    void _code(engine::Control& to, const std::string& name, const std::string& code);
    struct Item {
        std::string id, name;
    };
    // Whatever comes and goes beside it, the list keeps what he chose; once that is gone, nothing is chosen. `first`:
    // the id that is chosen before he has.
    void _choice(engine::Control& to, std::vector<Item> items, const std::string& first, const char* text,
                 std::function<void(const std::string& id)> act);
    bool _choosing() const;                   // a list is open
    static std::vector<Item> _people(const std::vector<engine::Json>& players);

    void _rebuild();                          // once the frame is over
    void _write();
    void _connection_page(engine::Control& page);
    void _new_club_page(engine::Control& page);
    void _club_page(engine::Control& page);
    void _room_ways(engine::Control& page, bool captain);
    void _hand_over(engine::Control& page, const std::vector<engine::Json>& others);
    void _room_page(engine::Control& page);
    void _line_up(engine::Control& page);
    void _missing(engine::Control& page);
    void _pitch_calls(engine::Control& page);
    void _pitcher_change(engine::Control& page);
    void _chat_box(engine::Control& page);

    void _send(const std::string& operation, const engine::Json& fields = engine::Json::object());
    void _send_chat();
    void _take(const engine::Json& packet);
    enum class Tone : uint8_t { news, refusal };
    void _show_notice(const std::string& text, Tone tone = Tone::news);
    void _show_chat();
    void _show_speakers();
    void _show_talking(bool sending);

    ClubClient* _client;
    TeamVoice* _voice;
    ClubEndpoint _endpoint;
    std::string _name = "선수", _club_name, _invite, _room_code, _last_invite, _notice, _chat;  // as typed
    Tone _tone = Tone::news;                  // of the notice
    std::map<std::string, std::string> _choices;  // ids, by the text of the button beside the list
    std::string _role;                        // his position when its list was written
    std::string _heir;                        // to whom he is about to give his club; "": he was not asked
    std::deque<std::string> _lines;           // of the chat
    std::set<std::string> _speaking;          // player ids
    engine::Control* _paper = nullptr;
    engine::Handle<engine::ScrollArea> _body;
    engine::Handle<engine::Label> _notice_line, _speakers;
    engine::Handle<engine::TextArea> _chat_view;
    engine::Handle<engine::TextField> _chat_entry;
    engine::Handle<engine::Button> _talk;
    bool _stale = false, _postponed = false;  // it is to be written anew; once he has chosen from an open list
};
