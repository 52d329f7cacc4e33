// Failure is a value: what an operation on files, devices or peers answers.
#pragma once

namespace engine {

enum class Error {
    ok = 0,
    not_found,          // there is no such thing: often no fault at all
    cannot_open,        // it is there but cannot be read
    cannot_create,
    cannot_write,
    corrupt,            // read, but not what it should be
    too_large,
    invalid_parameter,
    busy,
    unconfigured,
    unavailable,
    timed_out,
};

const char* error_name(Error error);

}  // namespace engine
