// The process-wide lock. It needs no start-up code, so that buffers can be taken before main.
#include <mutex>

#include "core/core.h"

static std::mutex lock;

void zyn_serv_lock() { lock.lock(); }
void zyn_serv_unlock() { lock.unlock(); }
