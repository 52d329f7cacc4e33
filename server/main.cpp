// The game server: rooms for two players, clubs, their lobby, accounts. Each service is added here.
#include <exception>
#include <iostream>
#include <stdexcept>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include "engine/core/log.h"
#include "engine/io/files.h"
#include "server/addresses.h"
#include "server/certificates.h"
#include "server/club_api.h"
#include "server/club_lobby.h"
#include "server/http_server.h"
#include "server/invitation.h"
#include "server/lines.h"
#include "server/network.h"
#include "server/options.h"
#include "server/page.h"
#include "server/relay.h"
#include "server/sign_in.h"

using namespace server;

// Held until the process ends, however it ends.
static void take_folder(const std::filesystem::path& folder) {
    if (engine::files::make_folders(folder) != engine::Error::ok)
        throw std::runtime_error("cannot make the folder " + folder.string());
    // The descriptor stays open on purpose, since closing it would give up the lock. LOCK_NB makes
    // a second server fail at once instead of waiting for the first.
    const int lock = ::open((folder / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock < 0 || ::flock(lock, LOCK_EX | LOCK_NB) != 0)
        throw std::runtime_error("another server uses " + folder.string() + ", or it cannot be written");
}

static void serve(const Options& options) {
    // Comes before the first file is made, because the mask affects only what is created after it.
    umask(0077);  // all that is kept is for its owner only
    // Taken before the certificate and the databases are touched, so that two servers never write
    // to the same folder.
    take_folder(options.data);
    TlsFiles tls{options.certificate, options.key};
    // Plain wins over certificate files that were given: with empty paths the network uses no TLS
    // and listens on the loopback address only. Otherwise given files are used, and without them a
    // certificate is made for the addresses.
    if (options.plain) tls = {};
    else if (tls.certificate.empty()) tls = make_certificate(options.data, options.addresses);
    // A certificate that does not cover a promised address stops the start here, before a port is
    // opened.
    for (const std::string& address : options.addresses) {
        if (!certifies(tls.certificate, address))
            throw std::runtime_error(tls.certificate.string() + " does not vouch for " + address);
    }

    // Declared before the network and so destroyed after it, as listen_for_lines() demands of its
    // service.
    ClubLobby lobby(options.data);
    Network network(tls, options.proxy);
    HttpServer http(network);
    http.add("/api/battery", std::make_unique<Relay>(options.letter));
    http.add("/api/club", std::make_unique<ClubApi>(options.data));
    http.add("/auth/", std::make_unique<SignIn>(options.data, options.google_keys, options.google_client_id));
    if (!options.page.empty()) http.add("/", std::make_unique<Page>(options.page));  // last: all other paths
    const int port = http.listen(options.port);
    const int lobby_port = listen_for_lines(network, options.lobby_port, lobby);
    // Needs the ports that were really taken: for a lobby port of 0 the system picks one, known
    // only once it listens.
    const auto invitation = write_invitation(options, port, lobby_port);
    engine::log_info("ready port=" + std::to_string(port) + " lobby-port=" + std::to_string(lobby_port) + " since " +
                     engine::time_for_log());
    // False only for a plain server with a page. With TLS, or without a page, players need the
    // files.
    const bool for_others = !options.plain || options.page.empty();  // else who opens the page has all he needs
    if (for_others) {
        engine::log_info("To join, put the files in " + invitation.string() +
                         " into the game's data folder (~/.local/share/mirenthal; on Windows"
                         " %APPDATA%\\mirenthal). Both ports must be open.");
        if (!options.plain && options.certificate.empty() && options.addresses.empty()) {
            engine::log_info("These files lead to " + host_name(options) + ". If friends reach this machine by another"
                             " name or address, as behind a router, start the server with --address=NAME.");
        }
        if (!options.plain && host_name(options) == "127.0.0.1") {
            engine::log_warning("This machine is on no network, and nobody else can join. Start the server again once"
                                " it is.");
        }
    }
    if (!options.page.empty()) {
        engine::log_info("To play in a browser, open " + std::string(options.plain ? "http://" : "https://") +
                         in_link(host_name(options)) + ":" + std::to_string(port) + "/");
    }
    // Lobby connections are accepted only from here on; earlier ones wait in the system's queue.
    // Returns after SIGINT or SIGTERM.
    network.run();
}

int main(int count, char** arguments) {
    engine::log_for_months();
    try {
        const Options options = read_options(count, arguments);
        // Whatever is thrown while reading options or starting becomes one logged error and exit
        // code 1. The help text and a stop by signal end with 0.
        options.help ? engine::log_info(USAGE) : serve(options);
        return 0;
    } catch (const std::exception& error) {
        engine::log_error(error.what());
        return 1;
    }
}
