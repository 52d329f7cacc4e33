// Looks at everybody on the field of a match as he would be drawn: found in the tree, whoever made him, not in the
// match's own lists. Each must be somebody whom the match knows, nobody is there twice, and no two stand in each other
// for half a second. Slides aside, and the crowd that a play brings to the plate. Changes nothing.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/core/math.h"

namespace engine {
class Skeleton;
}

class DemoMatch;

class PeopleWatch {
public:
    PeopleWatch(DemoMatch& match, std::function<void(const std::string&)> fault);
    void advance(double dt);                              // after each step that may be seen; s

private:
    struct Person {
        const engine::Skeleton* body;
        std::string role;                                 // empty: he has none
        engine::Vec3 hips, head;                          // world
        bool lies;
    };
    using Roles = std::map<const engine::Skeleton*, std::string>;
    using Pair = std::pair<const engine::Skeleton*, const engine::Skeleton*>;
    Roles _roles() const;
    std::vector<Person> _on_field() const;                // not in a dugout, nor in the stands
    static double _apart(const Person& one, const Person& other);
    bool _collide(const Person& one, const Person& other) const;

    DemoMatch& _match;
    const std::function<void(const std::string&)> _fault;
    double _since = 0;                                    // s since he looked
    std::map<Pair, int> _together;                        // looks in a row at two who are wrong, or at one stranger
};
