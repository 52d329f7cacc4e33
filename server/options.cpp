#include "server/options.h"

#include <charconv>
#include <stdexcept>
#include <string_view>

namespace server {

static int port_from(std::string_view text) {
    int port = -1;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
    return error == std::errc() && end == text.data() + text.size() && port <= 65535 ? port : -1;
}

Options read_options(int count, const char* const* arguments) {
    static constexpr const char* USAGE =
        "\nserver --data=FOLDER [--port=N] [--lobby-port=N] [--page=FOLDER] [--certificate=FILE --key=FILE] [--plain]"
        " [--letter=A] [--proxy=ADDRESS] [--google-keys=FILE --google-client-id=ID]";
    const auto refuse = [](std::string reason) { throw std::runtime_error(reason + USAGE); };
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        const size_t equals = argument.find('=');
        const std::string_view name = argument.substr(0, equals);
        const std::string_view value = equals == argument.npos ? "" : argument.substr(equals + 1);
        if (argument == "--plain") options.plain = true;
        else if (value.empty()) refuse("unknown or empty: " + std::string(argument));
        else if (name == "--port") options.port = port_from(value);
        else if (name == "--lobby-port") options.lobby_port = port_from(value);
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
    if (options.data.empty()) refuse("--data is missing");
    if (options.port < 0 || options.lobby_port < 0) refuse("a port is a number up to 65535");
    if (options.letter.size() > 1 || options.letter > "Z" || (!options.letter.empty() && options.letter < "A"))
        refuse("--letter is one capital");
    if (options.certificate.empty() != options.key.empty()) refuse("--certificate and --key belong together");
    if (options.google_keys.empty() != options.google_client_id.empty())
        refuse("--google-keys and --google-client-id belong together");
    return options;
}

}  // namespace server
