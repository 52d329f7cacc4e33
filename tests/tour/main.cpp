// Uses the whole game as a player does, for long or from his first day on, and tells what is wrong.
#include <cstdio>
#include <cstring>

#include "engine/core/log.h"
#include "tour/tour.h"

static constexpr const char* HELP = R"(tour changes [--count=200] [--pictures]
  from mode to mode so often: does memory grow, does a mode leave something behind?
tour newcomer [--keys] [--size=1600x900]
  a new player's first day, by touch or by mouse and keys, with a picture of each screen in tests/out/newcomer
The exit code is 1 where something is wrong.
)";

int main(int count, char** texts) {
    // Gives what follows the name, so --count=50 yields 50. A bare switch such as --pictures
    // yields an empty text, which is why callers compare with nullptr. The search starts behind
    // the tour's name.
    const auto value = [&](const char* name, const char* otherwise) -> const char* {
        const size_t length = std::strlen(name);
        for (int i = 2; i < count; ++i) {
            if (std::strncmp(texts[i], name, length) == 0) return texts[i] + length;
        }
        return otherwise;
    };
    const std::string tour = count > 1 ? texts[1] : "";
    // No name at all is a plain call for help and gives 0; an unknown name prints the same help
    // but gives 1.
    int wrong = tour.empty() ? 0 : 1;
    if (tour == "changes") {
        wrong = change_modes(std::atoi(value("--count=", "200")), value("--pictures", nullptr) != nullptr);
    } else if (tour == "newcomer") {
        wrong = first_day({.keys = value("--keys", nullptr) != nullptr, .size = value("--size=", "1600x900")});
    } else {
        std::fputs(HELP, stdout);
    }
    // An error in the engine's log makes the run fail, even if the tour itself found nothing.
    return wrong || engine::errors_logged() > 0;
}
