// Goes through the modes of the game, over and over and in ever other orders. A mode must come up the same wherever one
// came from: what shows, what moves and what sounds then is written down, and told where it differs from the first
// time.
#pragma once

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <map>
#include <set>

#ifdef __GLIBC__
#include <malloc.h>
#endif
#include <unistd.h>

#include "engine/audio/sound_player.h"
#include "engine/core/random.h"
#include "engine/core/text.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/fielding/fungo.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_situation.h"
#include "scripts/practice/skill_practice.h"
#include "support/visitor.h"

class ModeChanges {
public:
    using Face = std::set<std::string>;

    explicit ModeChanges(Visitor& visitor) : _visitor(visitor) {
        using Kind = destination::SkillPractice::Kind;
        for (const char* position : {"P", "C", "SS", "CF"})
            _add(format("match %s", position), destination::Match{position});
        for (const auto& piece : MatchSituation::all())
            _add("set piece " + std::string(piece.id), destination::Situation{std::string(piece.id)});
        for (int kind = 0; kind < int(Kind::count); ++kind) {
            if (Kind(kind) != Kind::fielding) _add(format("practice %d", kind), destination::SkillPractice{Kind(kind)});
        }
        _add("drill SS", destination::FieldDrill{});
        _add("drill CF", destination::FieldDrill{DrillPosition::CF, DrillKind::relay, true});
        _add("free roam", destination::FreeRoam{.coached = true});
    }
    size_t modes() const { return _stops.size(); }
    const std::string& name(size_t mode) const { return _stops[mode].name; }

    // Enters it, stays for so many steps and answers what is otherwise than the first time.
    std::vector<std::string> enter(size_t mode, int steps) {
        Stop& stop = _stops[mode];
        Stadium& stadium = *_visitor.stadium;
        stadium.demo_match->seed = int64_t(mode);
        stadium.routes.go(stop.way);
        stadium.fungo->rng.reseed(int64_t(mode));
        _visitor.step(SETTLED);
        const std::vector<std::string> found = _compare(stop.name, stop.first);
        _visitor.step(std::max(0, steps - SETTLED));
        return found;
    }
    std::vector<std::string> go_home() {
        _visitor.stadium->routes.home();
        _visitor.step(SETTLED);
        return _compare("lobby", _lobby);
    }

    // To another park and back, as the lobby's page of parks does: each time everything starts anew.
    void see_another_park() {
        constexpr std::array PARKS = {"community", "dome", "urban_night"};
        for (const char* park : {PARKS[size_t(_parks_seen++) % PARKS.size()], "classic"}) {
            _visitor.stadium->routes.home();
            _visitor.stadium->apply_stadium_selection(park);
            _visitor.start();
        }
    }

    struct Held {
        double megabytes = 0, in_use = 0;                 // of the system's memory; of it by us
        int64_t nodes = 0;
        size_t models = 0;                                // forms, each counted once
    };
    Held held() const {
        Held now;
#ifdef __GLIBC__
        malloc_trim(0);
        const auto heap = mallinfo2();
        now.in_use = double(heap.uordblks + heap.hblkhd) / 1e6;
#endif
        int64_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages >> pages;
        now.megabytes = double(pages) * double(sysconf(_SC_PAGESIZE)) / 1e6;
        std::set<const engine::Mesh*> meshes;
        _visitor.tree.root().visit([&](engine::Node& node) {
            ++now.nodes;
            if (const auto* const form = dynamic_cast<const engine::MeshInstance*>(&node))
                meshes.insert(form->mesh.get());
            return true;
        });
        now.models = meshes.size();
        return now;
    }

private:
    static constexpr int SETTLED = 30;                    // steps until a mode has set itself up
    struct Stop {
        std::string name;
        Destination way;
        Face first;
    };
    static std::string format(const char* form, auto value) { return engine::format(form, value); }
    void _add(std::string name, Destination way) { _stops.push_back({std::move(name), std::move(way), {}}); }

    // Of the parts of the park and of what lies in them: enough to see whose they are.
    Face _face() const {
        Face face;
        for (const auto& part : _visitor.stadium->children()) {
            if (part->frame_steps()) face.insert(part->name + " runs");
            if (part->physics_steps()) face.insert(part->name + " plays");
            const auto seen = [&](const engine::Node& node, const std::string& path) {
                if (!node.visible_in_tree()) return;
                const bool shows =
                    dynamic_cast<const engine::Control*>(&node) || dynamic_cast<const engine::Node3D*>(&node);
                if (shows) face.insert(path + " shows");
            };
            seen(*part, part->name);
            for (const auto& child : part->children()) seen(*child, part->name + "/" + child->name);
        }
        const auto read = [&](const auto& written) {
            for (const auto* text : written) {
                const bool seen =
                    text->visible_in_tree() && text->opacity() > 0 && engine::View::of(*text) == _visitor.window;
                if (seen && !text->text().empty()) face.insert(text->parent()->name + " says " + text->text());
            }
        };
        read(_visitor.tree.root().all<engine::Label>());
        read(_visitor.tree.root().all<engine::Button>());
        const auto listen = [&](const auto& players) {
            for (const auto* player : players) {
                if (player->playing()) face.insert(player->parent()->name + "/" + player->name + " sounds");
            }
        };
        listen(_visitor.tree.root().all<engine::SoundPlayer>());
        listen(_visitor.tree.root().all<engine::SoundPlayer3D>());
        return face;
    }
    std::vector<std::string> _compare(const std::string& mode, Face& first) const {
        const Face now = _face();
        std::vector<std::string> found;
        if (first.empty()) first = now;
        for (const std::string& what : now) if (!first.contains(what)) found.push_back(mode + ": now " + what);
        for (const std::string& what : first) if (!now.contains(what)) found.push_back(mode + ": no longer " + what);
        return found;
    }

    Visitor& _visitor;
    std::vector<Stop> _stops;
    Face _lobby;
    int _parks_seen = 0;
};
