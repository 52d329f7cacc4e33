/*
 * Puts together the text of one section of the licence page. The engine's and the components'
 * sections are drawn from one JSON resource, parsed once and shared; the third joins plain text
 * files. Each call builds its string anew.
 */
#include "scripts/lobby/license_notices.h"

#include "engine/io/files.h"
#include "engine/io/json.h"

namespace json = engine::json;
using engine::Json;

namespace {

// Made by art/notices/make_licenses.py out of what is installed with the libraries.
const Json& register_of_rights() {
    // Parsed on the first call and kept for the program's life. A file that is missing or can't be
    // parsed leaves an empty Json, not an error.
    static const Json notices =
        json::parse(engine::files::read_resource_text("assets/licenses.json").value_or("")).value_or(Json());
    return notices;
}

std::string engine_text() {
    const Json& notices = register_of_rights();
    return json::text(json::at(notices, "name")) + " " + json::text(json::at(notices, "version")) + "\n\n" +
           json::text(json::at(notices, "text"));
}

std::string component_texts() {
    const Json& notices = register_of_rights();
    std::string out = json::text(json::at(notices, "name")) + " 구성요소\n\n";
    // The parts name their licence only; the full texts follow once each after the list, however
    // many parts share them.
    for (const Json& component : json::at(notices, "components")) {
        out += json::text(json::at(component, "name")) + "\n";
        for (const Json& part : json::at(component, "parts")) {
            for (const Json& holder : json::at(part, "holders")) out += json::text(holder) + "\n";
            out += "License: " + json::text(json::at(part, "license")) + "\n";
        }
        out += "\n";
    }
    for (const auto& [license, text] : json::at(notices, "texts").items())
        out += license + "\n" + json::text(text) + "\n\n";
    return out;
}

std::string resource_texts() {
    std::string out = "게임에 사용한 리소스와 저작권 고지\n\n";
    for (const char* name : {"THIRD_PARTY_NOTICES.txt", "assets/Noto-LICENSE.txt", "assets/DejaVu-LICENSE.txt",
                             "assets/LeagueSpartan-LICENSE.txt"}) {
        // A file that can't be read is left out, and the rest still appear.
        if (const auto text = engine::files::read_resource_text(name)) out += *text + "\n";
    }
    return out;
}

}  // namespace

std::string license_notices::text_for(int section) {
    return section == 0 ? engine_text() : section == 1 ? component_texts() : resource_texts();
}
