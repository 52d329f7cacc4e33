#include "scripts/match/rulings.h"

#include "scripts/match/demo_match.h"

Rulings::Rulings(DemoMatch& match) : _match(match) {}
void Rulings::call(Verdict, int) {}
void Rulings::credit_hit() {}
