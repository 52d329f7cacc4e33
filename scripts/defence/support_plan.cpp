#include "scripts/defence/support_plan.h"

namespace support_plan {

SupportPlan plan(const SupportScene&) { return {}; }
bool person_covers(int, const SupportScene::Person&, const SupportScene&) { return false; }

}  // namespace support_plan
