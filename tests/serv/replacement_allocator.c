/* A replacement allocator that counts. With INCOMPLETE, one of its four entries is missing. It takes its time to load,
   so that others can act meanwhile. */
#include <stdlib.h>
#include <unistd.h>

int blocks_taken;

__attribute__((constructor)) static void load(void) { usleep(100000); }

static void* counted_malloc(size_t bytes)
{
    ++blocks_taken;
    return malloc(bytes);
}

void* (*q_malloc_dll)(size_t) = counted_malloc;
void* (*q_calloc_dll)(size_t, size_t) = calloc;
void* (*q_realloc_dll)(void*, size_t) = realloc;
#ifndef INCOMPLETE
void (*q_free_dll)(void*) = free;
#endif
