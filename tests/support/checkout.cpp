/*
 * Turns two macros, fixed when this source is compiled, into strings.
 */
#include "support/checkout.h"

namespace checkout {

std::string folder() { return CHECKOUT; }
std::string server_program() { return CHECKOUT_SERVER; }

}  // namespace checkout
