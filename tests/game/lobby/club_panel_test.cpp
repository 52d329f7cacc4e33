// The club lobby panel as players press it, against the real lobby server: two whole clubs, and one who speaks.
#include <array>
#include <cmath>

#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "engine/os/device.h"
#include "scripts/platform/i18n.h"
#include "support/club_member.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"

using namespace engine;
using Member = ClubMember;

namespace {

// The place in this row is also the number of the choice in the panel's list and of the member in
// his team, so the order must match the panel's.
constexpr std::array POSITIONS = {"투수", "포수", "1루수", "2루수", "3루수", "유격수", "좌익수", "중견수", "우익수"};

using Team = std::vector<std::unique_ptr<Member>>;

// A captain with eight who followed his invitation.
Team found_club(const std::string& name, int port) {
    // The captain is at 0, and the member at i is called by the number i + 1: home[3] is 바람4. The
    // captain has to come first, since his invitation brings in the others.
    Team team;
    team.push_back(std::make_unique<Member>(name + "1", name, port));
    // Codes are typed in small letters here, so the lobby has to take them whatever their case.
    // The room code below is treated the same way.
    const std::string invite = lower_ascii(team[0]->invite());
    for (int i = 2; i <= 9; ++i) {
        team.push_back(std::make_unique<Member>(name + std::to_string(i), "", port));
        team.back()->join(invite);
    }
    return team;
}

}  // namespace

TEST(ClubPanel, LeadsTwoClubsOfNineToOneRoster) {
    const TemporaryFolder folder;
    const test_support::RunningServer server({"--plain"});
    Team home = found_club("바람", server.lobby_port()), away = found_club("파도", server.lobby_port());
    home[0]->press("클럽 대기실 만들기");
    home[0]->wait("대기실  ");
    const std::string room = lower_ascii(home[0]->code("대기실"));
    // A member of the other club tries the room before his captain is in, and is turned away. The
    // loop below starts each team at 0, so the captain opens the way and the same member gets in.
    away[1]->type("대기실 초대 코드", room);
    away[1]->press("대기실 입장");
    away[1]->wait("상대 구단장이 먼저 입장해야 합니다");
    // Each seat is confirmed before the next is chosen. Then the pitcher and the catcher first
    // want different leads, which stays open until the catcher gives way.
    for (Team* const team : {&home, &away}) {
        for (size_t i = 0; i < team->size(); ++i) {
            Member& member = *(*team)[i];
            if (&member != home[0].get()) member.enter(room);
            member.choose(int(i), "포지션 변경");
            member.wait(std::string(POSITIONS[i]) + "  " + member.panel->client().nickname);
        }
        (*team)[0]->press("투수 주도");
        (*team)[1]->press("포수 주도");
        (*team)[1]->wait("피치컴  선택 합의 대기");
        (*team)[1]->press("투수 주도");
        (*team)[1]->wait("피치컴  투수 주도");
    }
    away[8]->wait("바람 vs 파도");
    away[8]->wait("우익수  파도9");

    home[3]->type("우리 팀에게", "오늘도 이기자");
    home[3]->press("보내기");
    home[0]->wait("바람4  오늘도 이기자");
    // Time for a stray message to arrive, without which its absence would prove nothing. The exact
    // text also shows that the sender's line came once and not twice.
    for (int i = 0; i < 200; ++i) home[0]->step(), away[0]->step(), usleep(1000);
    EXPECT_EQ(home[0]->find<TextArea>("오늘도 이기자")->text(), "바람4  오늘도 이기자");
    EXPECT_FALSE(away[0]->find<TextArea>("오늘도 이기자")) << "the others hear nothing of it";

    // The shortstop asks for the pitcher's place, which home[0] holds, and he agrees. The battery
    // is a new one after that, so the new pitcher and the catcher choose their lead again before
    // anybody is ready.
    home[5]->press("투수로 교체 요청");
    home[0]->wait("동의");
    home[0]->press("동의");
    for (const int who : {2, 5, 1}) home[size_t(who)]->wait("투수  바람6");
    home[5]->press("투수 주도");
    home[1]->press("투수 주도");

    for (Team* const team : {&home, &away}) {
        for (auto& member : *team) {
            member->press("준비");
            member->wait("준비 취소");
        }
    }
    // One captain confirms when all eighteen are ready, and every one of them sees it.
    home[0]->press("명단 확정");
    for (Team* const team : {&home, &away}) {
        for (auto& member : *team) member->wait("명단 확정  온라인 경기는 아직 지원하지 않습니다.");
    }

    // He leaves the room before he hands over the club. The first in the list is home[1], who gets
    // the captain's button. After that the old captain can leave the club, and is back where clubs
    // are founded.
    home[0]->press("대기실 나가기");
    home[0]->wait("구단장 넘기기");
    home[0]->choose(0, "구단장 넘기기");
    home[0]->press("넘기기");
    home[1]->wait("새 구단 초대 코드");
    home[0]->press("구단 탈퇴");
    home[0]->wait("구단 만들기");
}

// A tone that swells: each moment of it is known again where it is heard.
TEST(ClubPanel, CarriesSpeechWholeAndSoon) {
    const TemporaryFolder folder;
    const test_support::RunningServer server;
    for (const auto& file : std::filesystem::directory_iterator(server.data() / "join"))
        std::filesystem::copy(file, folder.path);  // as the server's friends do
    const ClubEndpoint endpoint = *ClubPanel::configured_endpoint();
    // Mixes into memory, so that the test can read what the listener would hear.
    const auto ear = AudioDevice::open(AudioDevice::Output::memory);
    Member speaker("하나", "바람", endpoint), listener("둘", "", endpoint);
    listener.join(speaker.invite());
    speaker.press("클럽 대기실 만들기");
    speaker.wait("대기실  ");
    listener.enter(speaker.code("대기실"));
    for (int i = 0; i < 300; ++i) speaker.step(), usleep(1000);  // all is said that would take the button away

    // Two seconds at 300 Hz and an even strength of 12000. Its steepest step is 12000 * 2π * 300 /
    // 44100, about 513 between two samples, which the check for clicks relies on.
    constexpr double LENGTH = 2, PITCH = 300;
    for (int i = 0; i < int(LENGTH * 44100); ++i) {
        speaker.microphone->samples.push_back(int16_t(12000 * std::sin(2 * 3.14159265 * PITCH * i / 44100)));
    }
    Button* const talk = speaker.find<Button>("누르고 말하기");
    talk->button_down.emit();
    ASSERT_TRUE(speaker.microphone->on);
    int arrived = 0;
    listener.panel->client().packet_received.connect([&](const Json& packet) { arrived += packet["type"] == "voice"; });
    std::vector<int16_t> heard;
    constexpr double DT = 1.0 / 60;
    const auto begun = std::chrono::steady_clock::now();
    for (int frame = 0; frame < int((LENGTH + 0.5) / DT); ++frame) {
        std::this_thread::sleep_until(begun + std::chrono::duration<double>(frame * DT));  // nobody speaks faster
        // The microphone gives out what would have been spoken by this frame, and no more.
        speaker.microphone->ready = size_t(frame * DT * 44100);
        speaker.step();
        // However busy the machine is, the line takes less than a frame.
        const int sent = int((std::min(frame * DT, LENGTH) * TeamVoice::RATE - 2) / TeamVoice::FRAME_SAMPLES);
        // A frame of no length lets the listener's tree take in packets while its time stands
        // still. A slow machine thus delays the test and leaves no gap in the sound.
        for (int i = 0; i < 3000 && arrived < sent; ++i) listener.tree.frame(0), usleep(1000);
        listener.step();
        ear->update(DT, &heard);
        // One second in, in the middle of the speech, both sides must show who is talking.
        if (frame == 60) {
            EXPECT_TRUE(listener.shows("말하는 팀원: 하나"));
            EXPECT_TRUE(speaker.shows("말하는 중  놓으면 종료"));
        }
    }
    size_t first = 0, last = 0, loud = 0;
    int widest = 0;
    // The samples of the two channels alternate, so i steps along one of them and i / 2 is the
    // moment. Beginning at 2 gives the first comparison a neighbour.
    for (size_t i = 2; i < heard.size(); i += 2) {
        widest = std::max(widest, std::abs(heard[i] - heard[i - 2]));
        // Near its zero crossings the tone itself is this quiet, for about 3 in 100 samples at
        // full strength. That is why nine tenths of the length is asked for below and not all of
        // it.
        if (std::abs(heard[i]) < 500) continue;
        if (!first) first = i / 2;
        last = i / 2;
        ++loud;
    }
    EXPECT_LT(double(first) / 44100, 0.3) << "s late";
    EXPECT_NEAR(double(last - first) / 44100, LENGTH, 0.06) << "s of speech";
    EXPECT_GT(double(loud), 0.9 * LENGTH * 44100) << "without gaps";
    EXPECT_LT(widest, 1000) << "no click: the tone itself moves by 513 a sample";
    talk->button_up.emit();
    EXPECT_FALSE(speaker.microphone->on);

    speaker.find<Button>("누르고 말하기")->button_down.emit();
    ASSERT_TRUE(speaker.microphone->on);
    // Losing the focus has to end the speech by itself, since the button may not report its
    // release. Getting it back does not start it again; he has to press anew. The device is
    // shared, so the focus is restored.
    device().focused = false;  // he looks at another window, and may hold the button for ever
    speaker.step();
    EXPECT_FALSE(speaker.microphone->on);
    device().focused = true;
    speaker.step();
    EXPECT_FALSE(speaker.microphone->on);
    set_trust_store("");
}

TEST(ClubPanel, GivesTheClubToWhomItsCaptainChose) {
    const TemporaryFolder folder;
    const test_support::RunningServer server({"--plain"});
    Member captain("하나", "바람", server.lobby_port());
    const std::string invite = captain.invite();
    std::vector<std::unique_ptr<Member>> others;
    // Two share a name on purpose: the club must go to the one chosen, not to the first who is
    // called so.
    for (const char* const name : {"둘", "셋", "셋"}) {
        others.push_back(std::make_unique<Member>(name, "", server.lobby_port()));
        others.back()->join(invite);
    }
    captain.wait("둘 ● · 셋 #");  // who share a name are told apart
    const auto list = [&] { return captain.panel->find_first<OptionButton>("Choice"); };
    ASSERT_EQ(list()->items().size(), 3u);
    // The panel may not rebuild its list while it is open, even when a member leaves. Comparing
    // the pointers shows that it is still the same one.
    OptionButton* const open = list();
    open->open_list();
    others[0]->press("구단 탈퇴");
    others[0]->wait("구단 만들기");
    for (int i = 0; i < 200; ++i) captain.step(), usleep(1000);
    ASSERT_EQ(list(), open) << "it stays under his finger";
    open->close_list();
    // The third entry of the old list. When the list is rebuilt without the member who left, the
    // same person is the second, at 1: the choice follows the person and not the number.
    open->select(2);
    open->chosen.emit(2);
    for (int i = 0; i < 5; ++i) captain.step();
    ASSERT_EQ(list()->items().size(), 2u);
    EXPECT_EQ(list()->selected(), 1);
    // Taken as the captain reads it, with the mark that tells the namesakes apart, so the question
    // names the right one.
    const std::string chosen = translation::translated(list()->text());
    captain.press("구단장 넘기기");
    EXPECT_TRUE(captain.shows(chosen + " 선수에게 구단장을 넘길까요?"));
    captain.press("넘기기");
    others[2]->wait("새 구단 초대 코드");
    EXPECT_FALSE(others[1]->shows("새 구단 초대 코드"));
}

TEST(ClubPanel, NamesWhoKeepsTheRosterOpenAndWhatHeMustDo) {
    const TemporaryFolder folder;
    const test_support::RunningServer server({"--plain"});
    Member captain("김광명", "바람", server.lobby_port()), mate("둘", "", server.lobby_port());
    mate.join(captain.invite());
    captain.press("클럽 대기실 만들기");
    captain.wait("대기실  ");
    mate.enter(captain.code("대기실"));
    // Both lack a position, and both are named in one line.
    captain.wait("포지션을 고르지 않은 선수: 김광명, 둘");
    mate.press("준비");
    mate.wait("먼저 포지션을 선택해 주세요");
    mate.press("포지션 변경");  // nothing is chosen yet
    mate.wait("먼저 목록에서 선택해 주세요");
    mate.choose(1, "포지션 변경");
    captain.wait("준비를 누르지 않은 선수: 둘");
    mate.wait("준비를 누르지 않은 선수: 둘");
    // The hint starts with this word. It has to go once he has done what it asked.
    EXPECT_FALSE(mate.shows("먼저 ")) << "it is done";
    mate.press("준비");
    mate.wait("준비 취소");
    captain.wait("포지션을 고르지 않은 선수: 김광명");
    EXPECT_FALSE(mate.shows("준비를 누르지 않은 선수"));

    // The language changes under panels that are already open, and they have to follow. It is shut
    // down again at the end, so that later tests keep their own words.
    i18n::setup();
    i18n::set_language(1);
    EXPECT_TRUE(captain.shows("Still without a position: 김광명")) << "a name stays as it was typed";
    EXPECT_TRUE(mate.find<OptionButton>("Catcher")) << "a position is a word";
    i18n::shutdown();
}

TEST(ClubPanel, IsOfferedOnlyWhereAServerIsNamed) {
    const TemporaryFolder folder;
    // Blanks around the host are cut off, and no port need be given. A switch set to false, a host
    // of blanks, port 0 and a file that cannot be read as settings each withhold the offer.
    for (const auto& [file, offered] : std::initializer_list<std::pair<const char*, bool>>{
             {"[server]\nhost=\" club.example \"\n", true}, {"[server]\nhost=\"club.example\"\nenabled=false\n", false},
             {"[server]\nhost=\" \"\n", false}, {"[server]\nhost=\"club.example\"\nport=0\n", false},
              {"rubbish", false}}) {
        // Every round overwrites the same file, so available() has to read it anew and may not
        // keep its first answer.
        files::write_whole(files::user_path("club_endpoint.cfg"), std::string_view(file));
        EXPECT_EQ(ClubPanel::available(), offered) << file;
    }
}
