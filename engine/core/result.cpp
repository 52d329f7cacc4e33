/*
 * Turns an error value into a constant text that the caller must not free.
 */
#include "engine/core/result.h"

namespace engine {

const char* error_name(Error error) {
    // Without a default, compilers can warn when a new enumerator has no case.
    switch (error) {
        case Error::ok: return "ok";
        case Error::not_found: return "not found";
        case Error::cannot_open: return "cannot open";
        case Error::cannot_create: return "cannot create";
        case Error::cannot_write: return "cannot write";
        case Error::corrupt: return "damaged";
        case Error::too_large: return "too large";
        case Error::invalid_parameter: return "invalid parameter";
        case Error::busy: return "busy";
        case Error::unconfigured: return "not configured";
        case Error::unavailable: return "unavailable";
        case Error::timed_out: return "timed out";
    }
    // Reached only by a number cast to Error that matches no enumerator.
    return "unknown";
}

}  // namespace engine
