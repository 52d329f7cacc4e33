#include "scripts/referee/user_totals.h"

#include "engine/core/text.h"

namespace {

constexpr size_t LINES_KEPT = 4;

}  // namespace

void UserTotals::highlight(int inning, const char* label) {
    const std::string line = engine::format("%d회  %s", inning, label);
    if (!highlights.empty() && highlights.back() == line) return;
    highlights.push_back(line);
    if (highlights.size() > LINES_KEPT) highlights.erase(highlights.begin());
}
