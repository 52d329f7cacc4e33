// The addresses of this machine, and how addresses are written.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace server {

struct OwnAddress {
    std::string text;
    bool nearby = false;  // IPv4, on a network that it is connected to, be it a cable between two machines
};
std::vector<OwnAddress> own_addresses();  // all of them

bool is_address(const std::string& text);    // of one machine on the internet, 4 or 6
std::string address_in(std::string_view bytes);  // 4 or 16, as in a certificate; "" for any other number
bool is_host_name(const std::string& text);  // "play.example.com"; none that ends in a number, as an address does
std::string in_link(const std::string& host);  // as it stands in one before the port

std::string address_for_others();         // that they see on the network; 127.0.0.1 where there is none

}  // namespace server
