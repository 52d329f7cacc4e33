// Friends who play and a member of a club who listens, while strangers on one machine do what they can: they load the
// game without end, also without gzip and without reading it, send lines and fields that never end, come to the lobby
// as newcomers, make and leave rooms, take rooms from all addresses of one household, enter and leave the draft, and
// fill rooms of clubs, where all say without end that they are ready and that they are not.
// build/dev/bench/bench_strangers [--seconds=10] [--strangers=1] [--tls=1]
#include <csignal>

#include <sys/resource.h>

#include "engine/core/random.h"
#include "engine/io/codecs.h"
#include "room_load.h"
#include "support/temporary_folder.h"

using namespace server_load;

namespace {

constexpr int ROOMS = 20, LOADING = 8, SILENT = 60, ENDLESS = 4, NEWCOMERS = 300, MAKERS = 100, DRAFTED = 100,
              HOUSEHOLD = 50, CLUB_ROOMS = 16;
constexpr const char* GZIP = "Accept-Encoding: gzip\r\n";

struct Target {
    Load http, lobby;
};

void lay_page(const std::filesystem::path& folder) {
    engine::Random random(1);
    engine::Bytes pack(27'000'000);
    for (uint8_t& byte : pack) byte = uint8_t('a' + random.next() % 16);
    engine::files::write_whole(folder / "index.html", "page");
    engine::files::write_whole(folder / "build" / "game.pack", pack);
    engine::files::write_whole(folder / "build" / "game.pack.gz", engine::gzip(pack));
}

std::string get_pack(const std::string& headers) {
    return "GET /build/game.pack HTTP/1.1\r\nHost: 127.0.0.1\r\nConnection: close\r\n" + headers + "\r\n";
}

awaitable<void> load_again_and_again(Thread& thread, const Load& load, std::string headers) {
    while (Clock::now() < load.end) {
        const auto connection = co_await connect(thread, load.port, load.tls);
        co_await connection->write(get_pack(headers));
        while (Clock::now() < load.end && !(co_await connection->read()).empty()) {}
    }
}

awaitable<void> ask_and_never_read(Thread& thread, const Load& load) {
    const auto connection = co_await connect(thread, load.port, load.tls);
    co_await connection->write(get_pack(""));
    co_await thread.wait(load.end - Clock::now());
}

// `begin` opens a chunked body; then `more` comes until he is cut off.
awaitable<void> never_come_to_an_end(Thread& thread, const Load& load, std::string begin, std::string more) {
    const std::string piece = engine::repeated(more, int(16'000 / more.size()));
    while (Clock::now() < load.end) {
        const auto connection = co_await connect(thread, load.port, load.tls);
        co_await connection->write("POST /api/battery HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n" + begin);
        while (Clock::now() < load.end && co_await connection->write(piece)) co_await thread.wait(5ms);
    }
}

awaitable<void> be_new_each_second(Thread& thread, const Load& load, int number) {
    co_await thread.wait(1000ms * number / NEWCOMERS);
    while (Clock::now() < load.end) {
        const auto connection = co_await connect(thread, load.port, load.tls);
        co_await ask_lobby(*connection, R"({"op":"hello","protocol":1,"nickname":"Player","token":""})");
        co_await thread.wait(1s);
    }
}

awaitable<void> make_and_leave_rooms(Thread& thread, const Load& load) {
    const auto connection = co_await connect(thread, load.port, load.tls);
    while (Clock::now() < load.end) {
        Json room = json::parse(co_await post(*connection, R"({"protocol":1,"op":"create"})")).value_or(Json::object());
        room.update({{"protocol", 1}, {"op", "leave"}});
        co_await post(*connection, json::write(room));
    }
}

awaitable<void> take_rooms(Thread& thread, const Load& load, int member) {
    const auto connection = co_await connect(thread, load.port, load.tls);
    for (int i = 0; Clock::now() < load.end; ++i) {
        const std::string from = engine::format("X-Forwarded-For: 2001:db8:1:2::%x:%x\r\n", member + 1, i % 65536);
        co_await post(*connection, R"({"protocol":1,"op":"create"})", from);
    }
}

awaitable<Json> ask_club_api(Connection& connection, std::string op, std::string token) {
    const Json request = {{"protocol", 1}, {"op", op}, {"token", token}, {"name", "Player"}};
    const std::string reply = co_await post(connection, json::write(request), "", "/api/club");
    co_return json::parse(reply).value_or(Json());
}

awaitable<void> enter_and_leave_the_draft(Thread& thread, const Load& load) {
    const auto connection = co_await connect(thread, load.port, load.tls);
    const Json player = co_await ask_club_api(*connection, "register", "");
    const std::string token = json::text(json::at(player, "token"));
    while (Clock::now() < load.end) {
        co_await ask_club_api(*connection, "draft_enter", token);
        co_await ask_club_api(*connection, "draft_leave", token);
    }
}

awaitable<void> look_at_the_club(Thread& thread, const Load& load) {
    const auto connection = co_await connect(thread, load.port, load.tls);
    const Json player = co_await ask_club_api(*connection, "register", "");
    const std::string token = json::text(json::at(player, "token"));
    while (Clock::now() < load.end) {
        const auto sent = Clock::now();
        thread.missed += !json::is_true(json::at(co_await ask_club_api(*connection, "me", token), "ok"));
        if (sent >= load.begin)
            thread.times.push_back(std::chrono::duration<double, std::milli>(Clock::now() - sent).count());
        co_await thread.wait(100ms);
    }
}

awaitable<void> listen_in_the_lobby(Thread& thread, const Load& load) {
    const auto connection = co_await connect(thread, load.port, load.tls);
    co_await ask_lobby(*connection, R"({"op":"hello","protocol":1,"nickname":"Player","token":""})");
    while (Clock::now() < load.end) {
        const auto sent = Clock::now();
        thread.missed += (co_await ask_lobby(*connection, R"({"op":"ping"})")).find("\"ok\"") == std::string::npos;
        if (sent >= load.begin)
            thread.times.push_back(std::chrono::duration<double, std::milli>(Clock::now() - sent).count());
        co_await thread.wait(100ms);
    }
}

using Line = std::shared_ptr<Connection>;

std::string command(const char* op, const char* key = "about", const Json& value = {}) {
    return json::write({{"op", op}, {"protocol", 1}, {key, value}}) + "\n";
}

// Reads on until a packet of that type.
awaitable<Json> hear(Connection& line, const char* type) {
    std::string all;
    for (;;) {
        const std::string_view came = co_await line.read();
        if (came.empty()) throw std::runtime_error("the server hung up");
        all += came;
        for (size_t end; (end = all.find('\n')) != all.npos; all.erase(0, end + 1)) {
            const Json packet = json::parse(all.substr(0, end)).value_or(Json());
            if (json::text(json::at(packet, "type")) == type) co_return packet;
        }
    }
}

awaitable<void> press_ready(Thread& thread, const Load& load, Line line, std::string position) {
    std::string next = command("role", "role", position);
    for (bool ready = true; Clock::now() < load.end; ready = !ready) {
        co_await line->write(next);
        co_await hear(*line, "ok");
        next = command("ready", "ready", ready);
        co_await thread.wait(100ms);
    }
}

const std::vector<std::string> POSITIONS = {"P", "C", "1B", "2B", "3B", "SS", "LF", "CF", "RF"};

awaitable<void> fill_club_room(Thread& thread, const Load& load, std::vector<Line>& players) {
    Json invite, code;
    for (size_t i = 0; i < 2 * POSITIONS.size(); ++i) {
        const Line line = co_await connect(thread, load.port, load.tls);
        players.push_back(line);
        const std::string hello = command("hello", "nickname", "Player"), invites = command("club_invite");
        co_await line->write(hello);
        co_await hear(*line, "welcome");
        const bool captain = i % POSITIONS.size() == 0;
        const std::string to_club =
            captain ? command("club_create", "name", "Club") : command("club_join", "code", invite);
        co_await line->write(to_club);
        co_await hear(*line, "club");
        if (captain) {
            co_await line->write(invites);
            const Json answer = co_await hear(*line, "ok");
            invite = answer["result"]["invite"];
        }
        const std::string to_room = i == 0 ? command("room_create") : command("room_join", "code", code);
        co_await line->write(to_room);
        const Json entered = co_await hear(*line, "room");
        code = entered["room"]["code"];
    }
}

awaitable<void> open_a_room(Thread& thread, const Load& load) {
    co_await thread.wait(load.end - Clock::now() - 500ms);
    Player late(thread, load);
    thread.missed += json::text(json::at(co_await late.enter("create", ""), "code")).empty();
}

void start_strangers(Thread& one, Thread& other, const Target& target) {
    for (int i = 0; i < LOADING; ++i) {
        one.start(load_again_and_again(one, target.http, GZIP));
        one.start(load_again_and_again(one, target.http, ""));
    }
    for (int i = 0; i < SILENT; ++i) one.start(ask_and_never_read(one, target.http));
    for (int i = 0; i < ENDLESS; ++i) {
        one.start(never_come_to_an_end(one, target.http, "1;", "a"));
        one.start(never_come_to_an_end(one, target.http, "0\r\n", "a: b\r\n"));
    }
    for (int i = 0; i < NEWCOMERS; ++i) other.start(be_new_each_second(other, target.lobby, i));
    for (int i = 0; i < MAKERS; ++i) other.start(make_and_leave_rooms(other, target.http));
    for (int i = 0; i < DRAFTED; ++i) other.start(enter_and_leave_the_draft(other, target.http));
}

}  // namespace

int main(int count, char** arguments) {
    std::signal(SIGPIPE, SIG_IGN);
    const int seconds = number(count, arguments, "--seconds=", 10);
    const bool tls = number(count, arguments, "--tls=", 1) != 0;
    const bool strangers = number(count, arguments, "--strangers=", 1) != 0;
    const TemporaryFolder page;
    lay_page(page.path);
    std::vector<std::string> switches = {"--page=" + page.path.string()};
    if (!tls) switches.push_back("--plain");
    const test_support::RunningServer server(switches);
    SSL_CTX* const trust = tls ? SSL_CTX_new(TLS_client_method()) : nullptr;  // speed is measured, not trust

    Thread friends, member, owner, late, one, other, household, clubs;
    const Load lobby{server.lobby_port(), trust};
    std::vector<std::vector<Line>> rooms(strangers ? CLUB_ROOMS : 0);
    for (std::vector<Line>& room : rooms) clubs.start(fill_club_room(clubs, lobby, room));
    clubs.lane.context.run();  // before anything is measured: each member waits for the disk
    clubs.lane.context.restart();

    const auto begin = Clock::now() + 3s, end = begin + std::chrono::seconds(seconds);
    const Target target{{server.port(), trust, begin, end}, {server.lobby_port(), trust, begin, end}};
    for (int i = 0; i < ROOMS; ++i) friends.start(fill_room(friends, target.http, 10ms * i));
    member.start(listen_in_the_lobby(member, target.lobby));
    owner.start(look_at_the_club(owner, target.http));
    late.start(open_a_room(late, target.http));
    if (strangers) {
        start_strangers(one, other, target);
        for (int i = 0; i < HOUSEHOLD; ++i) household.start(take_rooms(household, target.http, i));
        for (const std::vector<Line>& room : rooms) {
            for (size_t i = 0; i < room.size(); ++i)
                clubs.start(press_ready(clubs, target.lobby, room[i], POSITIONS[i % POSITIONS.size()]));
        }
    }
    std::vector<std::thread> running;
    for (Thread* thread : {&friends, &member, &owner, &late, &one, &other, &household, &clubs}) {
        const bool is_stranger = thread == &one || thread == &other || thread == &household || thread == &clubs;
        running.emplace_back([thread, is_stranger] {
            // Theirs would be another machine: here they take what the friends and the server leave.
            if (is_stranger) setpriority(PRIO_PROCESS, 0, 10);
            thread->lane.context.run();
        });
    }
    long memory = 0;
    while (Clock::now() < end) {
        std::this_thread::sleep_for(100ms);
        memory = std::max(memory, server.memory());
    }
    for (std::thread& thread : running) thread.join();
    if (clubs.missed) std::printf("%d of the rooms of clubs did not fill\n", clubs.missed);
    std::printf("friends' exchanges: %s, %d missed\nlobby's answers: %s, %d missed\nclub's page: %s, %d missed\n"
                "a friend's new room: %s\nserver held %.0f MB, %.2f processors\n",
                times_text(friends.times).c_str(), friends.missed, times_text(member.times).c_str(), member.missed,
                times_text(owner.times).c_str(), owner.missed, late.missed ? "none" : "made",
                double(memory) / 1e6, server.processor_time() / (seconds + 3.0));
    SSL_CTX_free(trust);
}
