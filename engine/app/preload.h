// Reads resources beside the running game, so that a loading screen can move: pictures, models and sounds come to lie
// where Texture, models and Sound look for them.
#pragma once

#include <atomic>
#include <string>
#include <thread>
#include <vector>

namespace engine {

class Preload {
public:
    // A picture of plain numbers is named with "plain:" before it, and a model that the game cannot do without
    // "needed:".
    explicit Preload(std::vector<std::string> resource_names);
    ~Preload();  // leaves out what has not been begun
    Preload(const Preload&) = delete;
    Preload& operator=(const Preload&) = delete;

    // The names in a list file of the resource folder, one a line; nothing where there is no such file.
    static std::vector<std::string> read_list(const std::string& resource_name);

    // Once a frame, until it answers that all is read. Where there are no threads (in a browser) it does the reading, for
    // some 12 ms.
    bool go_on();
    double fraction() const;  // 0..1
    bool lacks_needed() const { return _lacks_needed; }  // one of them is missing or damaged

    // What loading needed and freed goes back to the system, where that takes it.
    static void give_back_memory();

private:
    void work();
    void read(const std::string& name);
    std::vector<std::string> _names;
    std::atomic<size_t> _next = 0, _done = 0;
    std::atomic<bool> _lacks_needed = false;
    std::vector<std::thread> _threads;
};

}  // namespace engine
