/*
 * Takes the club panel from its connection page to a full room with no server behind it. The scene
 * writes the client's fields itself, emits packets as if they had arrived, and signals the change
 * so that the panel catches up. Data piles up from state to state, so the order counts.
 */
#include "screens/screens.h"

#include <algorithm>

#include "engine/io/json.h"
#include "scripts/lobby/club_panel.h"
#include "scripts/profile/demo_profile.h"

using engine::Json;

// Every page of it, as a server with the longest names would have it.
SCREEN(club_panel) {
    auto made = std::make_unique<ClubPanel>();
    DemoProfile profile;
    profile.team_name = "WWWWWWWWWWWW";
    made->setup(&profile, ClubEndpoint{"club.example", 42600, true});
    ClubPanel& panel = stage.view.make<engine::CanvasLayer>("Lobby", 12).add(std::move(made));
    ClubClient& client = panel.client();
    // The signal and two steps come before the search, so the scroll area found is the one on the
    // page after the change.
    const auto show = [&](const std::string& name, float scroll = 0) {
        stage.state(name, [&] {
            client.state_changed.emit();
            stage.step(2);
            panel.find_first<engine::ScrollArea>()->set_scroll(scroll);
            stage.step();
        });
    };
    show("connection");
    client.authenticated = true;
    client.player_id = "1";
    client.nickname = "WWWWWWWWWWWWWWWWWWWW";
    show("no_club");

    const char* const roles[] = {"P", "C", "1B", "2B", "3B", "SS", "LF", "CF", "RF"};
    Json members = Json::array(), players = Json::array();
    // Two teams of nine: i / 9 is the team and i % 9 the role, so i = 10 is player "11", on team
    // 1, as C. The first nine are the club's members too, and "1" is the client himself.
    for (int i = 0; i < 18; ++i) {
        const Json player = {{"id", std::to_string(i + 1)}, {"nickname", client.nickname}, {"online", true},
                             {"team", i / 9}, {"role", roles[i % 9]}, {"ready", true}};
        players.push_back(player);
        if (i < 9) members.push_back(player);
    }
    client.club = {{"name", "WWWWWWWWWWWWWWWWWWWWWWWW"}, {"owner", "1"}, {"members", members}};
    client.packet_received.emit({{"type", "ok"}, {"result", {{"invite", "WWWWWWWWWWWW"}}}});
    show("club");
    // The button is found by its exact label, so a new wording in the panel has to be followed
    // here.
    const auto buttons = panel.all<engine::Button>();
    (*std::ranges::find(buttons, "구단장 넘기기", &engine::Button::text))->fire();
    show("hand_over");
    client.room = {{"code", "WWWWWWWWWWWW"}, {"team", 0}, {"clubs", {client.club, client.club}}, {"players", players},
                   {"captain", "1"}, {"phase", "roster_locked"}, {"pitchcom", {{"agreed", true}, {"mode", "pitcher"}}}};
    show("room");
    Json waiting = players;
    // Nobody is ready, and players at odd indexes have no role, so both kinds of gap show at once.
    for (int i = 0; i < 18; ++i) {
        waiting[size_t(i)]["ready"] = false;
        if (i % 2) waiting[size_t(i)]["role"] = "";
    }
    // Swaps in a room without code, clubs, phase or pitchcom and keeps the full one, which is put
    // back after the state.
    const Json confirmed = std::exchange(client.room, {{"team", 0}, {"players", waiting}, {"captain", "1"}});
    show("room_missing", 700);
    client.room = confirmed;
    for (int i = 0; i < 20; ++i) {
        client.packet_received.emit(
            {{"type", "chat"}, {"message", {{"nickname", client.nickname}, {"text", "WWWW WWWW"}}}});
    }
    show("room_middle", 700);
    show("room_chat", 100000);
    // The player going out is "1", the client himself.
    client.room["pitcher_change"] = {{"id", "1"}, {"incoming", "2"}, {"outgoing", "1"}};
    show("pitcher_change", 900);
}
