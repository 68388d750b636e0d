// What the kernels expect of the library's core module. These routines stay inside the library; the core module's BLAS
// routines are exported and stand in the public headers.
#pragma once

#include <cstdint>

extern "C" {

void zyn_serv_lock();  // one lock for the whole process, never taken twice by the same thread
void zyn_serv_unlock();
int32_t zyn_serv_check_ptr(const void* buffer, const char* caller);  // 0: the work buffer may be used
int32_t zyn_serv_cpu_detect();

/// A message's text with its values in it, readable until the same thread asks again. The values are texts, but for the
/// numbers that take a double.
const char* zyn_serv_zyn_get_msg(int32_t number, int32_t count, ...);
void zyn_serv_zyn_print(int32_t one, int32_t number, int32_t count, ...);

/// The routine of that name that runs a transform on several threads, always the same one, or null. Its callers know
/// its type.
typedef void zyn_thread_routine(void);
zyn_thread_routine* zyn_serv_load_thread_fun(const char* name);
}

/// Tests set it to reach the paths without a work buffer.
extern bool zyn_core_refuse_buffers;
