#include "server/sign_in.h"

#include <algorithm>

#include <gtest/gtest.h>
#include <openssl/bn.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>

#include "engine/core/log.h"
#include "engine/io/codecs.h"
#include "support/temporary_folder.h"

using namespace server;

namespace {

std::string base64_url(const engine::Bytes& bytes) {
    std::string text = engine::base64(bytes);
    std::replace(text.begin(), text.end(), '+', '-');
    std::replace(text.begin(), text.end(), '/', '_');
    return text.substr(0, text.find('='));
}
std::string base64_url(const Json& value) {
    const std::string text = json::write(value);
    return base64_url(engine::Bytes(text.begin(), text.end()));
}

// One who signs ID tokens, as Google does.
class Signer {
public:
    explicit Signer(std::string name) : _name(std::move(name)) {}
    ~Signer() { EVP_PKEY_free(_key); }
    Json public_key() const {
        const auto number = [&](const char* which) {
            BIGNUM* value = nullptr;
            EVP_PKEY_get_bn_param(_key, which, &value);
            engine::Bytes bytes(size_t(BN_num_bytes(value)));
            BN_bn2bin(value, bytes.data());
            BN_free(value);
            return base64_url(bytes);
        };
        return {{"kty", "RSA"},
                {"kid", _name},
                {"n", number(OSSL_PKEY_PARAM_RSA_N)},
                {"e", number(OSSL_PKEY_PARAM_RSA_E)}};
    }
    std::string token(const Json& claims, const std::string& method = "RS256") const {
        const std::string text = base64_url(Json{{"alg", method}, {"kid", _name}}) + "." + base64_url(claims);
        EVP_MD_CTX* const context = EVP_MD_CTX_new();
        EVP_DigestSignInit(context, nullptr, EVP_sha256(), nullptr, _key);
        const auto* const bytes = reinterpret_cast<const uint8_t*>(text.data());
        engine::Bytes signature(256);
        size_t length = signature.size();
        EVP_DigestSign(context, signature.data(), &length, bytes, text.size());
        EVP_MD_CTX_free(context);
        return text + "." + base64_url(signature);
    }

private:
    std::string _name;
    EVP_PKEY* _key = EVP_RSA_gen(2048);
};

struct SignInTest : testing::Test {
    TemporaryFolder folder;
    double now = 1'800'000'000;
    Signer google{"key 1"};
    std::filesystem::path keys = folder.path / "keys.json";
    std::unique_ptr<SignIn> service;

    void SetUp() override {
        publish(google.public_key());
        restart();
    }
    void publish(const Json& key) {
        engine::files::write_whole(keys, json::write({{"keys", Json::array({key})}}));
        // The file's time must differ, however quick the test is.
        const auto time = std::filesystem::last_write_time(keys);
        std::filesystem::last_write_time(keys, time + std::chrono::seconds(++_writes));
    }
    void restart(const std::filesystem::path& with_keys) {
        service.reset();
        service = std::make_unique<SignIn>(folder.path, with_keys, "game", [this] { return now; });
    }
    void restart() { restart(keys); }
    Reply ask(const std::string& method, const std::string& step, const std::string& bearer = "",
              const Json& body = Json::object()) {
        return service->answer({.method = method, .path = "/auth/" + step, .bearer = bearer, .body = body});
    }
    Json challenge() { return ask("POST", "challenge").body; }
    Json claims(const Json& challenge) const {
        return {{"iss", "https://accounts.google.com"}, {"aud", "game"}, {"sub", "117"}, {"name", "김선수"},
                {"nonce", challenge["nonce"]}, {"exp", int64_t(now) + 3600}};
    }
    Reply verify(const Json& challenge, const std::string& id_token) {
        return ask("POST", "verify", "", {{"challenge_id", challenge["challenge_id"]}, {"id_token", id_token}});
    }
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
    EXPECT_EQ(ask("GET", "session", session()).body["account"]["id"], verified.body["account"]["id"]);
    EXPECT_EQ(ask("POST", "logout", token).status, 200);
    EXPECT_EQ(ask("GET", "session", token).status, 401);
}

TEST_F(SignInTest, ASessionLasts90DaysFromItsLastUse) {
    const std::string token = session();
    for (int use = 0; use < 3; ++use) {
        now += 89 * 24 * 3600;
        EXPECT_EQ(ask("GET", "session", token).status, 200);
    }
    now += 91 * 24 * 3600;
    EXPECT_EQ(ask("GET", "session", token).status, 401);
}

TEST_F(SignInTest, AChallengeHoldsTenMinutesAndOneTry) {
    const Json used = challenge(), late = challenge();
    EXPECT_EQ(verify(used, "rubbish").status, 401);
    restart();
    EXPECT_EQ(verify(used, google.token(claims(used))).status, 401);
    now += 601;
    EXPECT_EQ(verify(late, google.token(claims(late))).status, 401);
    Json made_up = challenge();
    made_up["challenge_id"] = std::string(64, '7');
    EXPECT_EQ(verify(made_up, google.token(claims(made_up))).status, 401);
}

TEST_F(SignInTest, TakesOnlyWhatGoogleSignedForThisGameAndChallenge) {
    const Signer stranger("key 1"), unknown("key 2");
    const auto refused = [&](const auto& make_token) {
        const Json made = challenge();
        return verify(made, make_token(claims(made))).status == 401;
    };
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
        return token.substr(0, token.find('.') + 1) + base64_url(claims) + token.substr(token.rfind('.'));
    }));
    EXPECT_FALSE(refused([&](Json claims) {
        claims["exp"] = int64_t(now) - 59;
        return google.token(claims);
    })) << "clocks may differ a little";
}

TEST_F(SignInTest, FollowsTheKeyFileAndTakesNothingWithoutKeys) {
    const Signer next("key 2");
    publish(next.public_key());
    const Json first = challenge(), second = challenge(), third = challenge(), fourth = challenge();
    EXPECT_EQ(verify(first, google.token(claims(first))).status, 401);
    EXPECT_EQ(verify(second, next.token(claims(second))).status, 200);
    engine::LogCapture log;
    engine::files::remove(keys);
    EXPECT_EQ(verify(third, next.token(claims(third))).status, 401);
    restart("");
    EXPECT_EQ(verify(fourth, next.token(claims(fourth))).status, 401);
}
