// Seconds that this thread has had a processor: what others do on the machine does not count.
#pragma once

#include <ctime>

inline double processor_time() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}
