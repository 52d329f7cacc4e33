/*
 * Damages sample messages and posts them to a running server to find those it answers with status
 * 500. send_mutants takes its damage from one seeded generator and now and then damages the
 * finished request too. The draws run in a fixed order, so one added or left out changes what a
 * seed gives from there on.
 */
#include "support/mutants.h"

#include <algorithm>
#include <memory>

#include "support/peer.h"
#include "support/running_server.h"

namespace test_support {

using engine::Random;

// Gives 0 to count - 1, so count must be at least 1. Callers pass size() + 1 where the end of a
// text is a place too.
static size_t any(Random& random, size_t count) { return size_t(random.integer(0, int64_t(count) - 1)); }

std::string mutant(Random& random, const std::vector<std::string>& samples) {
    static const std::vector<std::string> ODD = {
        "null", "true", "-1", "0", "1e308", "-1e999", "9223372036854775807", "18446744073709551616", "0.1", "\"\"",
        "{}", "[]", "[[[[", "{\"\":", "\"", "\\", "\\u0000", "\\ud800", "\xff", "\xed\xa0\x80", "한", ",", ":", "}", "]",
        "\n", "\r\n", std::string(1, '\0'), std::string(20000, 'a'), std::string(40, '[')};
    std::string text = samples[any(random, samples.size())];
    for (int64_t faults = random.integer(1, 4); faults > 0; --faults) {
        const size_t at = any(random, text.size() + 1);
        const size_t length = std::min(any(random, 24), text.size() - at);
        const std::string& other = samples[any(random, samples.size())];
        const size_t from = any(random, other.size() + 1);
        switch (random.integer(0, 5)) {
            case 0: if (at < text.size()) text[at] = char(random.integer(0, 255)); break;
            case 1: text.erase(at, length); break;
            case 2: text.insert(at, text.substr(at, length)); break;
            case 3: text.replace(at, length, other, from, length); break;
            case 4: text.insert(at, ODD[any(random, ODD.size())]); break;
            default: {  // in the place of a whole value
                // With at 0 in {"a":1,"b":2} the colon is at 4 and the end at 6, so the 1 is
                // replaced. Without a colon both are npos and this fault changes nothing.
                const size_t colon = text.find(':', at), end = text.find_first_of(",}", colon);
                if (end != text.npos) text.replace(colon + 1, end - colon - 1, ODD[any(random, ODD.size())]);
            }
        }
    }
    return text;
}

std::vector<std::string> send_mutants(const RunningServer& server, const std::string& path,
                                      const std::vector<std::string>& samples, int count, int64_t seed) {
    Random random(seed);
    std::vector<std::string> failures;
    for (int i = 0; i < count; ++i) {
        const std::string body = mutant(random, samples);
        std::string request = "POST " + path + " HTTP/1.1\r\nContent-Type: application/json\r\nContent-Length: " +
                              std::to_string(body.size()) + "\r\nConnection: close\r\n\r\n" + body;
        // Up to here Content-Length fits the damaged body. One request in ten is damaged as a
        // whole, so its head can be wrong as well.
        if (random.integer(0, 9) == 0) request = mutant(random, {request});
        Peer peer(server.port());
        peer.send(request);
        peer.end_sending();
        if (peer.read_all().starts_with("HTTP/1.1 500")) failures.push_back(request);
    }
    return failures;
}

}  // namespace test_support
