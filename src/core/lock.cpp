// The process-wide lock. It needs no start-up code, so that buffers can be taken before main.
#include <pthread.h>

#include <mutex>

#include "core/core.h"

static std::mutex lock;

void zyn_serv_lock() { lock.lock(); }
void zyn_serv_unlock() { lock.unlock(); }

// A child process has none of the other threads, and would wait for ever for a lock that one of them holds.
static const int registered = pthread_atfork(zyn_serv_lock, zyn_serv_unlock, zyn_serv_unlock);
