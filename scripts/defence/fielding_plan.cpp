#include "scripts/defence/fielding_plan.h"

#include "scripts/defence/match_field.h"

FieldingPlan::Choice FieldingPlan::choose(const BallState&, const Choice& before) const { return before; }
bool FieldingPlan::infielder_can_catch_normally(const BallState&) const { return false; }
