// A player at the club lobby panel, on a device of his own, who presses what he reads; and what he says.
#pragma once

#include <thread>

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/io/json.h"
#include "engine/scene/tree.h"
#include "engine/ui/translation.h"
#include "engine/ui/ui.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/lobby/club_panel.h"
#include "scripts/profile/demo_profile.h"
#include "support/checkout.h"

// Hears what a test says, as fast as time goes.
struct SpokenSound : engine::Microphone {
    std::vector<int16_t> samples;
    // Counts of samples: heard have been taken, ready have been said so far. The test moves ready
    // on, and what lies beyond it stays unheard.
    size_t heard = 0, ready = 0;
    bool on = false;
    int rate() const override { return 44100; }
    bool start() override { return on = true; }
    void stop() override { on = false; }
    size_t take(int16_t* into, size_t most) override {
        // The inner min keeps the unsigned difference from wrapping when ready lies behind heard.
        // With 1000 samples, ready 500, heard 300 and room for 480, the three bounds are 200, 700
        // and 480, so 200 are given.
        const size_t count = std::min({ready - std::min(ready, heard), samples.size() - heard, most});
        std::copy_n(samples.begin() + ptrdiff_t(heard), count, into);
        heard += count;
        return count;
    }
};

// One player at his panel, on a device of his own.
struct ClubMember {
    engine::Tree tree;
    std::unique_ptr<SpokenSound> sound = std::make_unique<SpokenSound>();
    // Taken before the constructor moves sound into the panel, which leaves sound empty. It has to
    // be declared after sound, since members are initialised in that order.
    SpokenSound* const microphone = sound.get();
    ClubPanel* panel = nullptr;

    ClubMember(const std::string& name, const std::string& club, int port)
        : ClubMember(name, club, ClubEndpoint{"127.0.0.1", port, false}) {}
    ClubMember(const std::string& name, const std::string& club, const ClubEndpoint& server) {
        engine::files::set_resource_root(checkout::folder());  // fields take the letters that its typefaces have
        engine::Ui::of(tree);
        engine::View& window = tree.root().make<engine::View>("Window");
        window.units = tree.view_size = tree.window_size = {1600, 900};
        DemoProfile profile;
        profile.team_name = name;
        auto made = std::make_unique<ClubPanel>(std::move(sound));
        made->client().remember_identity = false;
        made->setup(&profile, server);
        panel = &window.make<engine::CanvasLayer>("Lobby").add(std::move(made));
        step();
        press("서버 연결");
        wait("연결 끊기");
        if (!club.empty()) {
            type("구단 이름", club);
            press("구단 만들기");
            wait("새 구단 초대 코드");
        }
    }
    void step() { tree.frame(1.0 / 60); }
    // Compares the translated text and takes the first that contains the words, so a short text
    // may find an earlier node than the one meant.
    template <class T> T* find(std::string_view text) {
        for (T* const found : panel->all<T>()) {
            if (engine::translation::translated(found->text()).find(text) != std::string::npos) return found;
        }
        return nullptr;
    }
    bool shows(std::string_view text) {
        return find<engine::Label>(text) || find<engine::Button>(text) || find<engine::TextArea>(text) ||
               panel->find(text);
    }
    void wait(std::string_view text) {
        // The server answers in real time, so each frame also sleeps 1 ms: at least 4 s of
        // waiting, while the panel lives through up to 4000 / 60, about 67 s.
        for (int i = 0; i < 4000 && !shows(text); ++i) {
            step();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_TRUE(shows(text)) << panel->client().nickname << " waits for " << text;
    }
    void press(std::string_view text) {
        engine::Button* const button = find<engine::Button>(text);
        ASSERT_TRUE(button) << text;
        button->fire();
        step();
    }
    void type(const char* hint, const std::string& text) {
        auto* const field = panel->find_first<engine::TextField>(hint);
        ASSERT_TRUE(field) << hint;
        field->set_text("");
        field->type(text);
    }
    void choose(int index, std::string_view button) {
        for (engine::OptionButton* const list : panel->all<engine::OptionButton>()) {
            // A list is known by the button that ends its row; the same words then press that
            // button below.
            auto* const beside = dynamic_cast<engine::Button*>(list->parent()->children().back().get());
            if (beside->text() != button) continue;
            list->select(index);
            // Emitted by hand, so that whoever listens to the list learns the index before the
            // button is pressed.
            list->chosen.emit(index);
        }
        press(button);
    }
    // What stands behind a row's name.
    std::string code(const std::string& name) {
        // Two spaces part name and code, and the name must begin the text: for "Kim  AB12" the cut
        // is at 3 + 2, which leaves "AB12". Sizes are bytes, on both sides alike.
        const engine::Label* const label = find<engine::Label>(name + "  ");
        return label ? label->text().substr(name.size() + 2) : "";
    }

    // --- of a captain
    std::string invite() {
        press("새 구단 초대 코드");
        // The two spaces at the end matter: the button just pressed holds the same words with one
        // space behind them, and would end the wait at once.
        wait("구단 초대  ");
        return code("구단 초대");
    }
    // --- of everyone else
    void join(const std::string& club_invite) {
        type("구단 초대 코드", club_invite);
        press("구단 가입");
        wait("구단 탈퇴");
    }
    void enter(const std::string& room) {
        type("대기실 초대 코드", room);
        press("대기실 입장");
        wait("포지션 변경");
    }
};
