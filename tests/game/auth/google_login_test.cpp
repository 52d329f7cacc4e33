#include "scripts/auth/google_login.h"

#include <thread>

#include <gtest/gtest.h>

#include "engine/io/json.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "support/id_token_signer.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"
#include "support/test_server.h"

using namespace engine;

namespace {

const std::string CLIENT = "123456789012-abcdefghijklmnop.apps.googleusercontent.com";

// The phone: the player takes the account that it offers.
struct Phone : GoogleLoginPlugin {
    // The first test gives this signer's public half to the server, which is how tokens made here
    // come to be accepted.
    test_support::IdTokenSigner google{"key 1"};
    std::string stored, id_token;  // the second: in place of a true one
    bool cancels = false;
    std::string read_session() override { return stored; }
    // Answers by signal before it returns. The token repeats the client and nonce that were passed
    // in, so it fits the challenge of this very attempt, and it expires an hour (3600 s) ahead.
    void sign_in(const std::string& client, const std::string& nonce) override {
        if (cancels) return login_failed.emit("cancelled", "");
        if (!id_token.empty()) return id_token_received.emit(id_token);
        id_token_received.emit(google.token({{"iss", "https://accounts.google.com"}, {"aud", client}, {"sub", "117"},
                                             {"name", "김선수"}, {"nonce", nonce},
                                             {"exp", int64_t(clocks::unix_seconds()) + 3600}}));
    }
    void store_session(const std::string& session) override { stored = session; }
    void clear_session() override { stored.clear(); }
    void sign_out() override {}
};

struct GoogleLoginTest : testing::Test {
    TemporaryFolder folder;  // of the player
    // Declared before the tree and so destroyed after it: logins still in the tree never outlive
    // the plugin that they were given.
    Phone phone;
    Tree tree;
    std::vector<std::string> failures;

    GoogleLoginTest() {
        device().build = Device::Build::android;
        plugins::provide(std::string(GoogleLogin::NATIVE_NAME), &phone);
    }
    // Runs while the phone still exists; a pointer left behind would dangle in the next test.
    ~GoogleLoginTest() override {
        plugins::provide(std::string(GoogleLogin::NATIVE_NAME), nullptr);
        device().build = Device::Build::desktop;
        set_trust_store("");
    }
    // Plays a restart of the app: earlier logins are freed, and only what the phone has stored
    // carries over. References from an earlier call are invalid afterwards.
    GoogleLogin& start(const std::string& url) {
        for (GoogleLogin* old : tree.root().all<GoogleLogin>()) old->free();
        auto login = std::make_unique<GoogleLogin>(GoogleLoginConfig{true, CLIENT, url});
        // Connected before the login joins the tree, so that a failure told on joining is caught
        // as well.
        login->failed.connect([this](const std::string& text) { failures.push_back(text); });
        return tree.root().add(std::move(login));
    }
    // Until nothing is under way.
    void settle(const GoogleLogin& login) {
        // Signing out goes on in a node of its own, "Logout", after the login itself is ready
        // again, hence the second condition. It gives up after 10000 rounds of at least 1 ms, some
        // ten seconds, without failing; the checks that follow then tell.
        for (int i = 0; i < 10000 && (login.status_text() == "Google 계정 확인 중…" || tree.root().find("Logout")); ++i) {
            tree.frame(0.001);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
};

}  // namespace

TEST_F(GoogleLoginTest, LinksAnAccountThatHoldsOverARestartUntilHeSignsOut) {
    // Written before the server starts, which gets only the path.
    files::write_whole(folder.path / "keys.json", json::write({{"keys", Json::array({phone.google.public_key()})}}));
    const test_support::RunningServer server(
        {"--google-keys=" + (folder.path / "keys.json").string(), "--google-client-id=" + CLIENT});
    std::filesystem::copy(server.authority(), folder.path / "game_server.pem");
    const std::string url = server.url("/auth/");
    GoogleLogin* login = &start(url);
    ASSERT_TRUE(login->can_sign_in());
    EXPECT_EQ(login->account_label(), "게스트");
    login->sign_in();
    settle(*login);
    EXPECT_TRUE(login->is_signed_in());
    EXPECT_EQ(login->account_label(), "김선수");
    const std::string kept = phone.stored;

    // No sign_in() here: the stored session alone must bring the account back.
    login = &start(url);
    settle(*login);
    EXPECT_EQ(login->account_label(), "김선수");
    login->sign_out();
    // Checked before settle(): the player need not wait for the server to be a guest again.
    EXPECT_TRUE(login->can_sign_in());
    settle(*login);
    EXPECT_EQ(phone.stored, "");
    EXPECT_TRUE(failures.empty()) << failures[0];

    phone.stored = kept;  // the server has heard of it, too
    login = &start(url);
    settle(*login);
    EXPECT_FALSE(login->is_signed_in());
    EXPECT_EQ(phone.stored, "");
}

TEST_F(GoogleLoginTest, TellsAtWhichStepItFailed) {
    // A nonce with one capital is refused even though its length is right.
    const std::string good(64, 'a'), capital = "A" + good.substr(1), kept = R"({"token":")" + good + R"("})";
    const std::string challenge = R"({"ok":true,"challenge_id":")" + good + R"(","nonce":")" + good + R"("})";
    const std::string lost = "계정을 확인하지 못했습니다. 인터넷 연결을 확인하고 다시 로그인해 주세요.";
    struct Case {
        std::vector<std::pair<int, std::string>> answers;
        std::string stored, id_token, message;
        bool still_stored = false;
    };
    // A 401 drops the stored session, while a 500 says nothing about it, so it stays. The token of
    // 99 characters is refused on the device: its case lists one answer, so a second request would
    // break the count.
    const Case cases[] = {
        {{{401, "{}"}}, kept, "", lost},
        {{{500, "{}"}}, kept, "", lost, true},
        {{{302, "{}"}}, "", "", lost},
        {{{200, "{}"}}, "", "", "로그인 응답을 확인하지 못했습니다."},
        {{{200, R"({"ok":true,"challenge_id":")" + good + R"(","nonce":")" + capital + R"("})"}}, "", "",
         "로그인 요청을 준비하지 못했습니다."},
        {{{200, challenge}}, "", std::string(99, 'x'), "Google 계정 확인에 실패했습니다."},
        {{{200, challenge}, {200, R"({"ok":true})"}}, "", "", "계정 확인 정보가 올바르지 않습니다."},
        {{{200, challenge}, {200, R"({"ok":true,"account":{"id":"1"},"session_token":"short"})"}}, "", "",
         "로그인 정보를 안전하게 저장하지 못했습니다."},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.message + " " + std::to_string(c.answers[0].first));
        std::atomic<size_t> asked = 0;
        const test_support::TestServer server([&](test_support::Connection& connection) {
            while (!connection.read_http().empty()) {
                // Requests beyond the list get the last answer again but still count: with two
                // answers, a third request makes asked 3 and fails the comparison below.
                const auto& [status, body] = c.answers[std::min(asked++, c.answers.size() - 1)];
                connection.reply_http(status, body);
            }
        }, (folder.path / "game_server.pem").string());
        failures.clear();
        phone.stored = c.stored;
        phone.id_token = c.id_token;
        GoogleLogin& login = start(server.url("/auth"));
        // A stored session is checked without being asked; otherwise the player has to begin.
        if (c.stored.empty()) login.sign_in();
        settle(login);
        EXPECT_EQ(failures, std::vector{c.message});
        EXPECT_EQ(asked, c.answers.size());
        EXPECT_TRUE(login.can_sign_in());
        EXPECT_EQ(!phone.stored.empty(), c.still_stored);
    }
}

TEST_F(GoogleLoginTest, IsOfferedOnlyWhereItCanWork) {
    phone.stored = R"({"token":")" + std::string(63, 'a') + R"("})";  // one too short: the server is not asked
    EXPECT_EQ(start("https://127.0.0.1:1/auth").status_text(), "게스트로 플레이 중");
    // No encryption, a user name before the host, and a query: each makes the address unusable,
    // and sign_in() then reports that at once, without settle().
    for (const char* url : {"http://127.0.0.1:1/auth", "https://me@elsewhere/auth", "https://x/?a"}) {
        GoogleLogin& login = start(url);
        EXPECT_EQ(login.status_text(), "Google 로그인 준비 중") << url;
        login.sign_in();
        EXPECT_EQ(failures.back(), "Google 로그인 준비 중");
    }
    device().build = Device::Build::desktop;
    EXPECT_EQ(start("https://127.0.0.1:1/auth").status_text(), "Google 로그인은 Android 앱에서 지원됩니다");
}
