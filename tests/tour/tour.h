/*
 * Declares the tours that main() picks by name; 0 means nothing wrong.
 */
#pragma once

#include <string>

int change_modes(int count, bool pictures);

struct FirstDay {
    bool keys = false;
    std::string size;
};
int first_day(const FirstDay& how);
