#pragma once

#include <string>

int change_modes(int count, bool pictures);

struct FirstDay {
    bool keys = false;
    std::string size;
};
int first_day(const FirstDay& how);

struct Watch {
    std::string position = "SS";
    int seed = 1, apart = 3;
    double from = 0, to = 60;
    bool large = false;
};
int watch(const Watch& how);
