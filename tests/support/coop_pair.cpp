/*
 * Runs a pitcher's and a catcher's game against one relay on one clock, each game in a forked
 * child unless the catcher is asked for here. Parent and children share two Desks in shared
 * memory. A byte on the orders pipe starts a batch of frames, and a byte on the reports pipe says
 * that its results are written, so the pipes alone keep the two sides from touching a Desk at
 * once. step() shows one frame of the batch, asks for another batch when all are shown, then moves
 * the clock and the line.
 */
#include "support/coop_pair.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstring>
#include <thread>

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include "scripts/coop/battery_coop.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/play_replay.h"
#include "server/relay.h"

using namespace engine;

namespace test_support {

// A real server keeps real time and a catcher here is stepped one frame at a time, so neither can
// run ahead.
CoopPair::CoopPair(const Order& order) : _ahead(order.ahead && !order.real_server && !order.catcher_here) {
    std::signal(SIGPIPE, SIG_IGN);  // a device that has ended hears no more orders
    // Mapped before the forks, so that both children write into the same pages. A Desk has to hold
    // plain data: a pointer into one process means nothing in another.
    void* const shared = ::mmap(nullptr, 2 * sizeof(Desk), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    _desks = new (shared) Desk[2];
    SlowLine::Relay relay;
    if (order.real_server) {
        _server = std::make_unique<RunningServer>(std::vector<std::string>{"--plain"});
        relay = [this](const std::string& body) {
            const HttpReply reply = _server->post("/api/battery", body);
            return std::pair(reply.status, reply.text());
        };
    } else {
        // The relay reads the test's own clock, so its time passes only as step() and close() move
        // it.
        _relay = std::make_unique<server::Relay>("", [this] { return now; });
        relay = [this](const std::string& body) {
            server::Request request;
            request.method = "POST";
            request.text = body;
            const server::Reply reply = _relay->answer(request);
            return std::pair(reply.status, reply.text.empty() ? json::write(reply.body) : reply.text);
        };
    }
    _line = std::make_unique<SlowLine>(std::move(relay), order.seed);
    _line->weather = order.weather;
    // The line has to exist by now: a child takes the port from its copy of _line.
    _start(PITCHER, order);
    if (order.catcher_here) {
        _here = std::make_unique<CoopDevice>(_person(CATCHER, order), true);
        _here->reach(_line->port());
    } else {
        _start(CATCHER, order);
    }
}

// The games end first, while _line is still there to serve their leave-taking; then the Desks can
// go.
CoopPair::~CoopPair() {
    for (const Who who : {PITCHER, CATCHER}) close(who);
    ::munmap(_desks, 2 * sizeof(Desk));
}

void CoopPair::_start(Who who, const Order& order) {
    int orders[2], reports[2];
    if (::pipe(orders) != 0 || ::pipe(reports) != 0) throw std::runtime_error("no pipe");
    // Text still in the buffers would be copied by the fork and could be printed twice.
    std::fflush(nullptr);
    const int id = ::fork();
    if (id == 0) {
        ::close(orders[1]);
        ::close(reports[0]);
        for (const Process& other : _processes) {        // else it would not see that its end has come
            if (other.id <= 0) continue;
            ::close(other.orders);
            ::close(other.reports);
        }
        // The device dies inside _live; _exit then keeps the child from running the test program's
        // exit handlers or going on with its tests.
        _live(who, order, orders[0], reports[1]);
        ::_exit(0);
    }
    ::close(orders[0]);
    ::close(reports[1]);
    _processes[who] = {id, orders[1], reports[0]};
}

CoopDevice::Person CoopPair::_person(Who who, const Order& order) {
    return {.pitches = who == PITCHER, .seed = order.seed, .calls_after = order.calls_after,
            .mitt_off = order.mitt_off, .calls_dirt = order.calls_dirt};
}

// --- in the game's process

void CoopPair::_live(Who who, const Order& order, int orders, int reports) {
    CoopDevice device(_person(who, order));
    device.reach(_line->port());
    Desk& desk = _desk(who);
    // The last byte stays zero, so the path is terminated even when cut. kill() needs it, as a
    // killed game cannot clear its own folder.
    std::strncpy(desk.folder, device.visitor.folder.path.c_str(), sizeof desk.folder - 1);
    std::string files = device.files();
    // Ends when the parent closes its end of the pipe and read gives 0.
    for (char go; ::read(orders, &go, 1) == 1;) {
        if (std::exchange(desk.again, false)) {
            device.play_again(desk.seed, desk.calls_after);
            files = device.files();
        }
        // Taken once, before the first frame of a batch; a wish made while a batch is being shown
        // waits for the next one.
        switch (std::exchange(desk.wish, Wish::none)) {
            case Wish::pause: device.match().toggle_pause(); break;
            case Wish::back: device.visitor.tree.back_requested.emit(); break;
            case Wish::escape: device.press_escape(); break;
            case Wish::leave: device.match().request_exit(); break;
            case Wish::end: device.session()->finish(); break;
            case Wish::idle: device.idle = !device.idle; break;
            case Wish::pick_up: device.match().controls->recover(); break;
            case Wish::watch: device.match().stage.replay.open(); break;
            case Wish::look_away: engine::device().focused = !engine::device().focused; break;
            case Wish::none: break;
        }
        for (int frame = 0; frame < desk.frames; ++frame) {
            const CoopStatus::Where before = desk.status.where;
            desk.played[frame] = desk.status = device.step(desk.code);
            const bool back = desk.status.where == CoopStatus::Where::lobby && before != CoopStatus::Where::lobby;
            if (!back) continue;
            // Compared with the files of the match's start before the snapshot is renewed; the
            // other order would find them the same each time.
            desk.same_files = device.files() == files;
            desk.saves = device.keeps_what_he_earns();
            files = device.files();
        }
        if (::write(reports, &go, 1) != 1) return;
    }
    device.visitor.window->free();
    desk.same_files = device.files() == files;
}

// --- here

// In which nothing that one device does can reach the other.
int CoopPair::_free_frames() const {
    const bool both_play = seen(PITCHER).where == CoopStatus::Where::field &&
                           seen(CATCHER).where == CoopStatus::Where::field;
    if (!_ahead || !both_play) return 1;
    // The 0.01 keeps a frame that falls just on the next event out of the batch: 3 frames of quiet
    // give 1 + int(2.99) = 3, none gives 1.
    return std::min(MOST_AHEAD, 1 + int(_line->quiet(now) / Visitor::DT - 0.01));
}

// Both games get their byte before either is waited for, so they compute side by side. A catcher
// here fills played[0] alone, which is enough because _ahead is then false.
void CoopPair::_play(int frames) {
    char go = 0;
    for (const Who who : {PITCHER, CATCHER}) _desk(who).frames = frames;
    for (const Process& game : _processes)
        if (game.id > 0 && ::write(game.orders, &go, 1) != 1) throw std::runtime_error("a game has ended by itself");
    if (_here) _desk(CATCHER).played[0] = _here->step(_desk(CATCHER).code);
    for (const Process& game : _processes)
        if (game.id > 0 && ::read(game.reports, &go, 1) != 1) throw std::runtime_error("a game has ended by itself");
    _frames = frames;
    _shown = 0;
}

void CoopPair::step() {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point began = Clock::now();
    if (_shown == _frames) _play(_free_frames());
    // The child has left the status of its last frame here; the one that is due now replaces it.
    for (const Who who : {PITCHER, CATCHER}) _desk(who).status = _desk(who).played[_shown];
    ++_shown;
    // The pitcher's code reaches the catcher through the Desk, for his next batch.
    std::memcpy(_desk(CATCHER).code, seen(PITCHER).code, sizeof seen(PITCHER).code);
    now += Visitor::DT;
    _line->work(now);
    if (_server) std::this_thread::sleep_until(began + std::chrono::duration<double>(Visitor::DT));
}

bool CoopPair::until(const std::function<bool()>& holds, double seconds) {
    // Asked before each step and once more at the end, so the condition may be called twice on one
    // state and should change nothing.
    for (const double end = now + seconds; now < end && !holds();) step();
    return holds();
}

void CoopPair::kill(Who who) {
    Process& game = _processes[who];
    if (game.id <= 0) return;
    ::close(game.orders);
    ::close(game.reports);
    ::kill(game.id, SIGKILL);
    ::waitpid(std::exchange(game.id, -1), nullptr, 0);
    std::error_code ignored;
    std::filesystem::remove_all(_desk(who).folder, ignored);
}

bool CoopPair::close(Who who) {
    Process& game = _processes[who];
    if (game.id <= 0) return true;
    ::close(game.orders);
    ::close(game.reports);
    int state = 0;
    while (::waitpid(game.id, &state, WNOHANG) == 0) {   // it takes its leave
        // The closed pipe tells the game to leave, but it may still talk to the relay on its way
        // out. The line is served and the clock moved until it has gone.
        _line->work(now += 0.001);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    game.id = -1;
    return WIFEXITED(state) && WEXITSTATUS(state) == 0;
}

void CoopPair::again(int64_t seed, double calls_after) {
    for (const Who who : {PITCHER, CATCHER}) {
        _desk(who).seed = seed;
        _desk(who).calls_after = calls_after;
        _desk(who).again = true;
        // Otherwise until() could take the last match's status for the new one's.
        _desk(who).status = {};
    }
    _desk(CATCHER).code[0] = 0;
    if (_here) _here->play_again(seed, calls_after);
}

bool CoopPair::files_as_before(Who who) { return _desk(who).same_files; }
bool CoopPair::saves_again(Who who) { return _desk(who).saves; }

}  // namespace test_support
