#include "scripts/defence/field_throws.h"

#include "scripts/defence/match_field.h"

ThrowChoice FieldThrows::choose() const { return {}; }
int FieldThrows::receiver_for(int) const { return -1; }
bool FieldThrows::short_lead(int) const { return false; }
void FieldThrows::advance_holder(double) {}
void FieldThrows::launch_throw(const Throw&) {}
double FieldThrows::arrival_time(int) const { return INFINITY; }
bool FieldThrows::can_request_ball() const { return false; }
bool FieldThrows::request_ball() { return false; }
void FieldThrows::cancel_request() {}
