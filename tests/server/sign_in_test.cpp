/*
 * Takes a SignIn through its whole course with a clock moved by hand and a signer that plays
 * Google's part. A challenge gives a nonce, a token signed over that nonce turns it into a
 * session, and the session token then serves as the bearer for session and logout. Restarting on
 * the same folder shows what outlasts the process. The key file can be changed under the running
 * service.
 */
#include "server/sign_in.h"

#include <gtest/gtest.h>

#include "engine/core/log.h"
#include "support/id_token_signer.h"
#include "support/temporary_folder.h"

using namespace server;
using test_support::IdTokenSigner;

namespace {

struct SignInTest : testing::Test {
    // Stands first because keys is built from it, and so that it goes last, after the service that
    // works in it.
    TemporaryFolder folder;
    double now = 1'800'000'000;
    IdTokenSigner google{"key 1"};
    std::filesystem::path keys = folder.path / "keys.json";
    std::unique_ptr<SignIn> service;

    void SetUp() override {
        publish(google.public_key());
        restart();
    }
    // Replaces the whole file, so the key given is the only one that counts afterwards.
    void publish(const Json& key) {
        engine::files::write_whole(keys, json::write({{"keys", Json::array({key})}}));
        // The file's time must differ, however quick the test is.
        const auto time = std::filesystem::last_write_time(keys);
        // The first write is moved on by one second, the second by two, so two writes in the same
        // tick of the file clock still differ.
        std::filesystem::last_write_time(keys, time + std::chrono::seconds(++_writes));
    }
    void restart(const std::filesystem::path& with_keys) {
        // The old service must be gone before the new one opens the folder; assigning alone would
        // have both alive for a moment.
        service.reset();
        service = std::make_unique<SignIn>(folder.path, with_keys, "game", [this] { return now; });
    }
    void restart() { restart(keys); }
    Reply ask(const std::string& method, const std::string& step, const std::string& bearer = "",
              const Json& body = Json::object()) {
        return service->answer({.method = method, .path = "/auth/" + step, .bearer = bearer, .body = body});
    }
    Json challenge() { return ask("POST", "challenge").body; }
    // Claims that are good in every point, so that a test can spoil one and know what was refused.
    Json claims(const Json& challenge) const {
        return {{"iss", "https://accounts.google.com"}, {"aud", "game"}, {"sub", "117"}, {"name", "김선수"},
                {"nonce", challenge["nonce"]}, {"exp", int64_t(now) + 3600}};
    }
    Reply verify(const Json& challenge, const std::string& id_token) {
        return ask("POST", "verify", "", {{"challenge_id", challenge["challenge_id"]}, {"id_token", id_token}});
    }
    // Signs in from the start, with a new challenge each time. The result is empty if the sign-in
    // was refused.
    std::string session() {
        const Json made = challenge();
        return verify(made, google.token(claims(made))).body.value("session_token", "");
    }

private:
    int _writes = 0;
};

}  // namespace

TEST_F(SignInTest, AnIdTokenForItsChallengeOpensASessionUntilItIsLeft) {
    const Json made = challenge();
    // The challenge has to outlast a restart between its two steps.
    restart();
    const Reply verified = verify(made, google.token(claims(made)));
    ASSERT_EQ(verified.status, 200) << verified.body;
    EXPECT_EQ(verified.body["account"]["display_name"], "김선수");
    const std::string token = verified.body["session_token"];
    for (const std::string& text : {made["challenge_id"].get<std::string>(), made["nonce"].get<std::string>(), token}) {
        EXPECT_EQ(text.size(), 64u);
        EXPECT_EQ(text.find_first_not_of("0123456789abcdef"), text.npos);
    }
    restart();
    EXPECT_EQ(ask("GET", "session", token).body["account"], verified.body["account"]);
    // A second sign-in with the same "sub" must lead to the same account, not to a new one.
    EXPECT_EQ(ask("GET", "session", session()).body["account"]["id"], verified.body["account"]["id"]);
    EXPECT_EQ(ask("POST", "logout", token).status, 200);
    EXPECT_EQ(ask("GET", "session", token).status, 401);
}

TEST_F(SignInTest, ASessionLasts90DaysFromItsLastUse) {
    const std::string token = session();
    for (int use = 0; use < 3; ++use) {
        // Three times 89 days are 267, far beyond 90 from the start, so each use must renew the
        // session.
        now += 89 * 24 * 3600;
        EXPECT_EQ(ask("GET", "session", token).status, 200);
    }
    now += 91 * 24 * 3600;
    EXPECT_EQ(ask("GET", "session", token).status, 401);
}

TEST_F(SignInTest, AChallengeHoldsTenMinutesAndOneTry) {
    const Json used = challenge(), late = challenge();
    // Even a failed try uses the challenge up, and the restart must not bring it back.
    EXPECT_EQ(verify(used, "rubbish").status, 401);
    restart();
    EXPECT_EQ(verify(used, google.token(claims(used))).status, 401);
    now += 601;
    EXPECT_EQ(verify(late, google.token(claims(late))).status, 401);
    // The token is right for its nonce; only the challenge's id is unknown.
    Json made_up = challenge();
    made_up["challenge_id"] = std::string(64, '7');
    EXPECT_EQ(verify(made_up, google.token(claims(made_up))).status, 401);
}

TEST_F(SignInTest, TakesOnlyWhatGoogleSignedForThisGameAndChallenge) {
    // The stranger uses the published key's name with a key of his own, so only the signature
    // gives him away. The other names a key that is not in the file.
    const IdTokenSigner stranger("key 1"), unknown("key 2");
    // Each case needs its own challenge, or it would be refused merely because the one before had
    // used it.
    const auto refused = [&](const auto& make_token) {
        const Json made = challenge();
        return verify(made, make_token(claims(made))).status == 401;
    };
    // A token 61 seconds past its end is refused, and one at 59 seconds is taken below, which puts
    // the tolerance at about a minute.
    const Json wrong[] = {{{"iss", "https://accounts.example"}}, {{"aud", "another game"}}, {{"sub", ""}},
                          {{"nonce", std::string(64, '0')}}, {{"exp", int64_t(now) - 61}}, {{"exp", nullptr}}};
    for (const Json& change : wrong) {
        EXPECT_TRUE(refused([&](Json claims) {
            claims.update(change);
            return google.token(claims);
        })) << change;
    }
    EXPECT_TRUE(refused([&](const Json& claims) { return stranger.token(claims); }));
    EXPECT_TRUE(refused([&](const Json& claims) { return unknown.token(claims); }));
    EXPECT_TRUE(refused([&](const Json& claims) { return google.token(claims, "none"); }));
    EXPECT_TRUE(refused([&](const Json& claims) { return google.token(claims, "HS256"); }));
    EXPECT_TRUE(refused([&](Json claims) {
        const std::string token = google.token(claims);
        claims["sub"] = "118";
        // Keeps the signed token's head and signature and puts other claims between them.
        return token.substr(0, token.find('.') + 1) + test_support::base64_url(claims) + token.substr(token.rfind('.'));
    }));
    EXPECT_FALSE(refused([&](Json claims) {
        claims["exp"] = int64_t(now) - 59;
        return google.token(claims);
    })) << "clocks may differ a little";
}

TEST_F(SignInTest, FollowsTheKeyFileAndTakesNothingWithoutKeys) {
    const IdTokenSigner next("key 2");
    // The service is not restarted, so it must notice the new file by itself, drop the old key and
    // take the new one.
    publish(next.public_key());
    const Json first = challenge(), second = challenge(), third = challenge(), fourth = challenge();
    EXPECT_EQ(verify(first, google.token(claims(first))).status, 401);
    EXPECT_EQ(verify(second, next.token(claims(second))).status, 200);
    engine::LogCapture log;
    // Keys read earlier may not go on counting once their file is gone.
    engine::files::remove(keys);
    EXPECT_EQ(verify(third, next.token(claims(third))).status, 401);
    restart("");
    EXPECT_EQ(verify(fourth, next.token(claims(fourth))).status, 401);
}
