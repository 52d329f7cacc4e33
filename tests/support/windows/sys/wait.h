// Windows makes no copies of a process: programs that share their work among some do it alone there.
#pragma once

#include <sys/types.h>

inline pid_t fork() { return -1; }
inline pid_t wait(int*) { return -1; }
