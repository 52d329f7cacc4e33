// Memory that processes share, for a system that copies none: see wait.h.
#pragma once

#include <cstdlib>

constexpr int PROT_READ = 0, PROT_WRITE = 0, MAP_SHARED = 0, MAP_ANONYMOUS = 0;
inline void* mmap(void*, size_t size, int, int, int, int) { return std::calloc(1, size); }
inline void munmap(void* memory, size_t) { std::free(memory); }
