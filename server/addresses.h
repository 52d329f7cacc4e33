// The addresses of this machine.
#pragma once

#include <string>
#include <vector>

namespace server {

struct OwnAddress {
    std::string text;
    bool nearby = false;  // IPv4, on a network that it is connected to, be it a cable between two machines
};
std::vector<OwnAddress> own_addresses();  // all of them

std::string address_for_others();         // that they see on the network; 127.0.0.1 where there is none

}  // namespace server
