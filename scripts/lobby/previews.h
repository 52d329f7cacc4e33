// What the lobby shows in 3D: players, what they wear, what the shop sells, how they throw. Each is made when a page
// first asks for it and stays while pages go on asking, so a page that is written anew costs no model. Follows what the
// player wears by itself. Owned by the lobby; a page writes `page.show(page.lobby.previews->player(id), place)`.
#pragma once

#include <map>

#include "scripts/lobby/outfit_preview.h"
#include "scripts/lobby/pitch_form_preview.h"

class DemoProfile;

class Previews : public engine::Node {
public:
    explicit Previews(const DemoProfile& profile);

    Studio& portrait(const std::string& character);  // head and shoulders, a still picture
    Studio& player(const std::string& character);    // as the user would play him now: moves, turns
    Studio& item(std::string_view id);               // of the shop, but for pitch cards; a character in his plain look
    Studio& sample(std::string_view id);             // the same, small: a still picture
    PitchFormPreview& delivery(const std::string& character);
    OutfitPreview& outfit();                         // for the page where he is dressed, which says in what

    void page_written();                       // frees what this page does not show; portraits stay
    void warmup();                             // what the first page shows, while the game loads

private:
    struct Kept {
        Studio* studio = nullptr;
        int look = 0;                          // the revision he is dressed for
        bool shown = false;
    };
    template <class Make> Studio& _kept_or(const std::string& what, bool follows_look, const Make& make);
    std::string _body_kind(const std::string& character) const;
    const DemoProfile& _profile;
    std::map<std::string, Kept, std::less<>> _kept;  // by what it shows
};
