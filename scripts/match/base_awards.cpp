#include "scripts/match/base_awards.h"

void BaseAwards::begin(const std::string&, const std::optional<Touched>&) {}

void BaseAwards::advance(double) {}

void BaseAwards::touch(int, int) {}
