// Points and ways as seen from above: heights do not count. For vectors of either precision.
#pragma once

#include <cmath>

template <class V> V flat(const V& v) { return {v.x, 0, v.z}; }
template <class A, class B> auto flat_distance(const A& a, const B& b) { return std::hypot(a.x - b.x, a.z - b.z); }
