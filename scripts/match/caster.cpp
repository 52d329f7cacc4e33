#include "scripts/match/caster.h"

#include <algorithm>
#include <vector>

#include "engine/core/text.h"
#include "engine/io/files.h"

using namespace engine;

namespace {

struct Lines {
    std::string_view key;
    std::vector<std::string_view> texts;  // one of them is said
};

const Lines LINES[] = {
    {"play_ball", {"자, 경기 시작합니다!", "플레이볼! 오늘 경기 시작합니다."}},
    {"inning_us", {"{inning}회{half}, 우리 팀 공격입니다.", "{inning}회{half}, 이번엔 우리가 칠 차례죠."}},
    {"inning_them", {"{inning}회{half}, 수비 나갑니다.", "{inning}회{half}, 상대 공격을 막아야 합니다."}},

    {"hit_hard", {"잘 맞았습니다!", "정타! 빠르게 뻗어갑니다!"}},
    {"hit_ground", {"땅볼 타구!", "굴러갑니다!"}},
    {"hit_fly", {"높이 뜹니다!", "띄웠습니다!"}},
    {"hit_liner", {"라인드라이브!", "총알 같은 타구!"}},
    {"guess_hit", {"노림수 적중! 기다리던 공입니다!", "딱 노리던 공이 들어옵니다!"}},
    {"late", {"배트가 한 박자 늦습니다.", "늦었어요!"}},
    {"early", {"타이밍이 빨랐습니다.", "너무 빨리 나갔어요."}},
    {"homerun_us", {"큽니다, 큽니다… 넘어갑니다! 홈런!", "담장 밖으로! 홈런입니다!"}},
    {"homerun_them", {"아… 넘어갑니다. 홈런 허용.", "담장을 넘어갑니다. 한 방 맞았어요."}},

    {"fly_out", {"{pos} 자리 잡고… 잡아냅니다. 아웃!", "{pos} 앞으로… 잡았습니다!"}},
    {"fly_out_me", {"잡았습니다! 깔끔하게 처리합니다!", "끝까지 따라가서… 잡아냅니다!"}},
    {"dive_me", {"몸을 날립니다… 잡았어요! 호수비!", "다이빙! 이걸 잡아냅니다!"}},
    {"jump_me", {"점프! 잡아냅니다!", "뛰어올라서… 잡았습니다!"}},
    {"wall_me", {"담장 앞에서… 잡았습니다! 홈런을 훔쳐냅니다!"}},
    {"ground_out_1", {"{pos} 잡아서… 1루 아웃!", "{pos} 침착하게, 1루에서 잡아냅니다."}},
    {"ground_out_2", {"2루에서 아웃!"}},
    {"ground_out_3", {"3루에서 아웃!"}},
    {"out_home", {"홈에서… 아웃! 막아냅니다!"}},
    {"out_me", {"직접 처리합니다! 아웃!", "깔끔한 수비! 아웃!"}},
    {"double_play", {"병살! 한 번에 두 개 잡아냅니다!", "더블플레이! 이닝을 지워버립니다!"}},

    {"strikeout_us", {"헛스윙 삼진!", "삼진입니다. 다음 타석을 노려야죠."}},
    {"strikeout_them", {"삼진! 돌려세웁니다!", "꼼짝 못 합니다, 삼진!"}},
    {"walk", {"볼넷, 1루로 걸어 나갑니다.", "볼넷입니다."}},
    {"hbp", {"몸에 맞는 공, 1루로 나갑니다."}},
    {"single_us", {"안타! 1루까지 갑니다!", "깨끗한 안타!"}},
    {"double_us", {"2루타! 2루까지 들어갑니다!"}},
    {"triple_us", {"3루타! 3루까지 내달립니다!"}},
    {"single_them", {"안타 허용.", "빠져나가는 안타."}},
    {"extra_them", {"장타를 맞았습니다."}},
    {"score_us", {"홈인! 득점합니다!", "들어옵니다! 점수 납니다!"}},
    {"score_them", {"실점합니다.", "홈을 내줍니다."}},

    {"chance", {"득점권 찬스! 한 방이면 됩니다.", "주자 나가 있습니다. 여기서 쳐줘야죠!"}},
    {"walkoff_chance", {"끝내기 찬스입니다!", "여기서 치면 끝납니다!"}},
    {"walkoff", {"끝내기! 경기 끝납니다!"}},
    {"win", {"경기 끝! 승리합니다!", "이겼습니다! 오늘 경기 잘했어요!"}},
    {"lose", {"경기 종료. 아쉽게 집니다."}},
    {"draw", {"경기 종료, 무승부입니다."}},
};

std::string filled(std::string_view line, Caster::Words words) {
    std::string text(line);
    for (const auto& [name, value] : words) {
        const std::string mark = "{" + std::string(name) + "}";
        if (const size_t at = text.find(mark); at != std::string::npos) text.replace(at, mark.size(), value);
    }
    return text;
}

}  // namespace

Caster::Caster() : Node("Caster") { _random.seed_from_system(); }

void Caster::on_enter_tree() {
    _voice = &make<SoundPlayer>("Voice");
    _voice->set_volume_db(1.5);
    set_frame_steps(true);
}

bool Caster::say(std::string_view key, int weight, double seconds, Words words, std::optional<size_t> line) {
    const auto* lines = std::ranges::find(LINES, key, &Lines::key);
    if (!enabled || lines == std::end(LINES) || weight < level) return false;
    const size_t chosen = line ? *line : size_t(_random.integer(0, int64_t(lines->texts.size()) - 1));
    text = filled(lines->texts[chosen], words);
    time_left = seconds;
    level = weight;
    last_key = key;

    const std::string clip = format("assets/audio/caster/%s_%d.ogg", last_key.c_str(), int(chosen) + 1);
    if (!voice_enabled || !files::resource_exists(clip)) return true;
    _voice->sound = Sound::load(clip);
    if (_voice->sound) _voice->play();
    return true;
}

void Caster::hush() {
    text.clear();
    time_left = 0;
    level = 0;
}

void Caster::frame_step(double dt) {
    time_left -= dt;
    if (time_left <= 0) hush();
}
