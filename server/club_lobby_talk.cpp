// What the players of a team say to each other, written and spoken.
#include "engine/core/text.h"
#include "engine/io/codecs.h"
#include "server/club_lobby.h"

namespace server {

namespace json = engine::json;

static constexpr size_t CHAT_LENGTH = 240;
static constexpr size_t VOICE_FRAME = 640;    // bytes: 20 ms of 16-bit samples, 16000 a second
static constexpr size_t VOICE_QUEUE = 32768;  // bytes; who has more waiting than that, half a second, misses frames

Refusal ClubLobby::_chat(Visitor& visitor, Command& command) {
    const std::string text = json::text(json::at(command.fields, "text"));
    // The length is counted in characters, not bytes. A text refused here costs nothing of the
    // chat allowance, which is taken afterwards.
    if (engine::character_count(text) > CHAT_LENGTH || !readable(text)) return "invalid_text";
    if (!visitor.chat.take(_clock())) return "rate_limited";
    ClubRoom& room = _room(visitor);
    const int team = room.find(visitor.player)->team;
    Json message = {{"nickname", visitor.nickname}, {"text", text}};
    _tell_team(room, team, {{"type", "chat"}, {"message", message}});
    // Comes after the telling because it moves the message away. The writer gets his own line too,
    // since nobody was excepted.
    room.keep_talk(team, std::move(message));
    return {};
}

Refusal ClubLobby::_begin_speaking(Visitor& visitor, Command&) {
    // Nobody is told yet; the flag only lets _speak pass frames on. Beginning twice does no harm.
    _room(visitor).find(visitor.player)->speaking = true;
    return {};
}

Refusal ClubLobby::_speak(Visitor& visitor, Command& command) {
    ClubRoom& room = _room(visitor);
    const ClubRoom::Player& speaker = *room.find(visitor.player);
    if (!speaker.speaking) return "voice_not_started";
    const Json &number = json::at(command.fields, "seq"), &sound = json::at(command.fields, "pcm");
    const auto samples = engine::from_base64(json::text(sound));
    // The sound must decode to exactly one frame; shorter, longer or undecodable sound is refused,
    // as is a negative or broken number.
    if (!json::is_whole(number) || json::whole(number) < 0 || !samples || samples->size() != VOICE_FRAME)
        return "invalid_voice";
    // Written once and used for all listeners. The 640 bytes take 856 characters in base64.
    const std::string frame = json::write({{"type", "voice"},
                                           {"player_id", std::to_string(speaker.id)},
                                           {"seq", json::whole(number)},
                                           {"pcm", engine::base64(*samples)}});
    for (const ClubRoom::Player& player : room.players()) {
        if (player.team != speaker.team || player.id == speaker.id) continue;
        const auto listener = _online.find(player.id);
        // A teammate without a line or with too much waiting just misses this frame. The others
        // still get it and the speaker is still answered "ok".
        if (listener != _online.end() && listener->second->client->waiting() < VOICE_QUEUE) _tell(player.id, frame);
    }
    return {};
}

Refusal ClubLobby::_end_speaking(Visitor& visitor, Command&) {
    ClubRoom& room = _room(visitor);
    _hush(room, *room.find(visitor.player));
    return {};
}

void ClubLobby::_hush(const ClubRoom& room, ClubRoom::Player& speaker) {
    // Clears the flag and looks at what it was, so a second end, or leaving without having spoken,
    // sends no "voice_stop". The speaker himself is left out of the news.
    if (!std::exchange(speaker.speaking, false)) return;
    _tell_team(room, speaker.team, {{"type", "voice_stop"}, {"player_id", std::to_string(speaker.id)}}, speaker.id);
}

}  // namespace server
