/*
 * Turns the command line into an Options in two steps: a loop stores each argument under its name,
 * then checks look at how the values fit together. Whatever is refused leaves as one
 * std::runtime_error, its reason followed by USAGE. Bad ports pass through the loop as negative
 * numbers and are caught by the checks.
 */
#include "server/options.h"

#include <charconv>
#include <stdexcept>
#include <string_view>

#include "server/addresses.h"

namespace server {

const char* const USAGE =
    "server --data=FOLDER [--port=N] [--lobby-port=N] [--address=NAME] [--page=FOLDER] [--certificate=FILE --key=FILE]"
    " [--plain] [--letter=A] [--proxy=ADDRESS] [--google-keys=FILE --google-client-id=ID]\n"
    "--address=NAME: the name or address by which friends reach this machine, where it is not its own: behind a router,"
    " or on a rented machine. It may be given several times; friends are told the first.";

// from_chars takes a minus sign but no plus, and stops at the first character that is no digit. So
// "80x", "70000" and what overflows an int give -1, while "-5" stays -5: the caller has to refuse
// every negative number. 0 passes.
static int port_from(std::string_view text) {
    int port = -1;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
    return error == std::errc() && end == text.data() + text.size() && port <= 65535 ? port : -1;
}

Options read_options(int count, const char* const* arguments) {
    const auto refuse = [](const std::string& reason) { throw std::runtime_error(reason + "\n" + USAGE); };
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        const size_t equals = argument.find('=');
        const std::string_view name = argument.substr(0, equals);
        // Split at the first '=', so a value may hold more of them: "--key=a=b" gives "a=b".
        const std::string_view value = equals == argument.npos ? "" : argument.substr(equals + 1);
        // The two switches are compared whole: "--plain=yes" falls through to the names and is
        // refused as unknown.
        if (argument == "--help") options.help = true;
        else if (argument == "--plain") options.plain = true;
        else if (value.empty()) refuse("unknown or empty: " + std::string(argument));
        else if (name == "--port") options.port = port_from(value);
        else if (name == "--lobby-port") options.lobby_port = port_from(value);
        else if (name == "--address") options.addresses.emplace_back(value);
        else if (name == "--data") options.data = value;
        else if (name == "--page") options.page = value;
        else if (name == "--letter") options.letter = value;
        else if (name == "--proxy") options.proxy = value;
        else if (name == "--certificate") options.certificate = value;
        else if (name == "--key") options.key = value;
        else if (name == "--google-keys") options.google_keys = value;
        else if (name == "--google-client-id") options.google_client_id = value;
        else refuse("unknown: " + std::string(argument));
    }
    // Before the checks, so that --help does without --data; an unknown argument beside it has
    // been refused by now.
    if (options.help) return options;
    if (options.data.empty()) refuse("--data is missing");
    if (options.port < 0 || options.lobby_port < 0) refuse("a port is a number up to 65535");
    for (const std::string& address : options.addresses) {
        if (!is_address(address) && !is_host_name(address))
            refuse("--address is a name or an address alone, as play.example.com or 203.0.113.7: " + address);
    }
    if (options.plain && !options.addresses.empty())
        refuse("--address is for others, who reach nothing of a server that is --plain");
    // Strings compare by their first character here: "a" lies behind "Z", "5" before "A". The size
    // is tested too, as "AB" would lie between them.
    if (options.letter.size() > 1 || options.letter > "Z" || (!options.letter.empty() && options.letter < "A"))
        refuse("--letter is one capital");
    if (options.certificate.empty() != options.key.empty()) refuse("--certificate and --key belong together");
    if (options.google_keys.empty() != options.google_client_id.empty())
        refuse("--google-keys and --google-client-id belong together");
    return options;
}

}  // namespace server
