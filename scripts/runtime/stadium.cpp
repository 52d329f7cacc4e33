#include "runtime/stadium.h"

#include "ballpark/dugout_broadcast.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "runtime/impact_feel.h"
#include "runtime/loading_screen.h"
#include "runtime/performance_profile.h"
#include "runtime/scripted_runs.h"
#include "runtime/stadium_audio.h"
#include "runtime/stadium_state.h"
#include "runtime/ui_kit.h"

using namespace engine;

void Stadium::on_enter_tree() {
    set_input(true);
    tree()->back_requested.connect(*this, [this] { handle_back(); });
    run(_create());
}

Task<void> Stadium::_loading_step(double progress) {
    auto* screen = dynamic_cast<LoadingScreen*>(tree()->first_in_group(LoadingScreen::GROUP));
    if (!screen) co_return;
    screen->set_progress(progress);
    co_await tree()->next_frame();
}

std::string Stadium::_chosen_park() {
    // The switch names the first park of the run; later ones are chosen in the lobby.
    static bool first_park = true;
    if (std::exchange(first_park, false)) {
        if (const std::string wanted = command_line().value("--stadium"); !wanted.empty()) return stadium_definitions::valid_id(wanted);
    }
    return stadium_definitions::saved_id();
}

// The order is the components' own: who is made later may count on those before him.
Task<void> Stadium::_create() {
    co_await _loading_step(0.31);
    _build_field(_chosen_park());
    co_await _loading_step(0.35);
    _build_venue();
    co_await _loading_step(0.4);

    character_camera = &make<Camera>("CharacterCamera");
    character_camera->fov = 48;
    goto_view(0);
    performance_profile = &add(std::make_unique<PerformanceProfile>(*this));
    stadium_audio = &make<StadiumAudio>("StadiumAudio");
    stadium_audio->setup(read_stadium(*this));
    impact_feel = &make<ImpactFeel>("ImpactFeel");
    impact_feel->setup(read_stadium(*this));
    deferred([this] { run(_prepare_session()); });
}

// What the dugouts' televisions show.
static BroadcastPlay read_broadcast(const Stadium& root) {
    BroadcastPlay play;
    if (root.performance_profile) play.quality = root.performance_profile->level;
    return play;
}

Task<void> Stadium::_prepare_session() {
    dugout_broadcast = &make<DugoutBroadcast>("DugoutBroadcast");
    dugout_broadcast->setup(dugout_tv_screens, [this] { return read_broadcast(*this); });
    co_await _loading_step(1.0);
    runtime_ready = true;
    runtime_prepared.emit();
    co_await scripted_runs::run(*this);
}

void Stadium::goto_view(int index) {
    struct Preset {
        Vec3 position, target;
    };
    static constexpr float EYE = 1.62f;
    static const std::array<Preset, 4> presets{{{{-18, 0.08f, -32}, {0, 1.6f, 0}},
                                                {{0, 0.08f, 2.6f}, {0, 1.7f, -25}},
                                                {{10, 0.08f, -94}, {0, 2.5f, -4}},
                                                {{-39, 18, 19}, {8, 2, -46}}}};
    Preset preset = presets[size_t(clamp(index, 0, 3))];
    if (stadium_definition.roof) preset.position.y = std::min(preset.position.y, 15.0f);  // the dome's stands are lower: not into their roof
    character_camera->set_position(preset.position + Vec3(0, EYE, 0));
    character_camera->look_at(preset.target);
    character_camera->make_current();
}

void Stadium::input(InputEvent& event) {
    if (event.kind != InputEvent::Kind::key || event.key != Key::escape || !event.pressed || event.repeat) return;
    handle_back();
    event.handled = true;
}

void Stadium::handle_back() {
    if (!runtime_ready || (back_dialog && back_dialog->is_open())) return;
    _ask_to_quit();
}

void Stadium::_ask_to_quit() {
    if (back_dialog) back_dialog->parent()->free();
    auto& layer = make<CanvasLayer>("QuitDialog", 40);
    back_dialog = &layer.make<ConfirmDialog>("BackDialog", "달보린", "달보린을 종료할까요?", "종료", "계속");
    ui_kit::skin(*back_dialog);
    back_dialog->confirmed.connect(*this, [] { device().quit(0); });
    back_dialog->open({440, 180});
}
