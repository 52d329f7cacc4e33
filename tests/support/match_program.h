// What the programs that play many matches have in common: how their options are written, and processes that share
// the work.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <functional>
#include <new>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace match_program {

// --name=value, or --name alone. False: the value is none.
struct Option {
    std::string_view name;
    std::function<bool(const std::string& value)> take;
};

inline Option flag(std::string_view name, bool& on) {
    return {name, [&on](const std::string& value) { return on = value.empty(); }};
}

template <class Number> Option number(std::string_view name, Number& into, double least, double unit = 1) {
    return {name, [&into, least, unit](const std::string& value) {
        char* end = nullptr;
        const double read = std::strtod(value.c_str(), &end);
        into = Number(read * unit);
        return end != value.c_str() && *end == 0 && read >= least;
    }};
}

// None: all is well. Else the help is told, and what the program ends with.
inline std::optional<int> read(int count, char** arguments, const char* help, const std::vector<Option>& options) {
    for (int i = 1; i < count; ++i) {
        const std::string argument = arguments[i];
        const size_t equals = std::min(argument.find('='), argument.size());
        const std::string value = argument.substr(std::min(equals + 1, argument.size()));
        const auto option = std::ranges::find(options, argument.substr(0, equals), &Option::name);
        if (option != options.end() && option->take(value)) continue;
        const bool asked = argument == "--help";
        if (!asked) std::fprintf(stderr, "Not understood: %s\n", argument.c_str());
        std::fputs(help, asked ? stdout : stderr);
        return asked ? 0 : 2;
    }
    return {};
}

// Share 0 to jobs - 1 of the work, each in a process of its own: the engine plays one match at a time. Where the system
// gives none, this one plays them in turn. A tally is plain numbers; a share that does not come to its end is a fault.
template <class Tally> Tally play_shares(int jobs, const std::function<Tally(int share)>& play) {
    if (jobs == 1) return play(0);
    void* const shared = ::mmap(nullptr, sizeof(Tally) * size_t(jobs), PROT_READ | PROT_WRITE,
                                MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    Tally* const tallies = static_cast<Tally*>(shared);
    std::fflush(stdout);
    for (int job = 0; job < jobs; ++job) {
        const pid_t child = ::fork();
        if (child > 0) continue;
        (new (&tallies[job]) Tally{})->faults = 1;
        try {
            tallies[job] = play(job);
        } catch (const std::exception& error) {
            std::printf("  FAULT %s\n", error.what());
        }
        std::fflush(stdout);
        if (child == 0) ::_exit(0);
    }
    int status = 0;
    Tally all;
    while (::wait(&status) > 0) {
        if (status != 0) std::printf("FAULT a process ended with %d\n", status);
    }
    for (int job = 0; job < jobs; ++job) all += tallies[job];
    ::munmap(shared, sizeof(Tally) * size_t(jobs));
    return all;
}

}  // namespace match_program
