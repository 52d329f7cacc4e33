// Sound requests with a fault in them: bytes changed, pieces cut out, doubled or taken from another, numbers and marks
// where none belong. The same seed makes the same ones.
#pragma once

#include <string>
#include <vector>

#include "engine/core/random.h"

namespace test_support {

class RunningServer;

std::string mutant(engine::Random& random, const std::vector<std::string>& samples);

// Sends so many mutants of the JSON bodies there, one request each; now and then the head is one too. A service must
// refuse them or do what they say: the answers with status 500 come back, best none.
std::vector<std::string> send_mutants(const RunningServer& server, const std::string& path,
                                      const std::vector<std::string>& samples, int count, int64_t seed = 1);

}  // namespace test_support
