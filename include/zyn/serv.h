/* Memory services: pooled work buffers, aligned blocks.

       double* work = zyn_serv_allocate(1000 * sizeof *work, 64);
       double* table = zyn_serv_zyn_malloc(1000 * sizeof *table, 64);
       if (work && table) work[0] = table[0] = 1;
       zyn_serv_deallocate(work);
       zyn_serv_zyn_free(table);

   A work buffer serves one call, and the next one gets it quickly. What lives longer is an aligned block. Each goes
   back to its own routine. */
#ifndef ZYN_SERV_H
#define ZYN_SERV_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Work buffers. Each thread keeps up to five of them for its next call; any thread may give one back.
   Null for size 0 or without memory. The buffer is aligned as asked (a power of two from 4 on; 64 for any other
   number), but above 40 MiB, and when the thread holds five already, only as the allocator does it. */
void* zyn_serv_allocate(uint64_t size, int32_t alignment);
void zyn_serv_deallocate(void* buffer);
void zyn_serv_zyn_thread_free_buffers(void); /* frees the calling thread's idle buffers */
void zyn_serv_freebuffers(void);             /* frees all threads' idle buffers, while no other thread uses the pools */
int64_t zyn_serv_zyn_memstat(int32_t* count); /* bytes held; count: buffers, or -1 when the pools are off */

/* Aligned blocks, each with the allocator's own pointer in the 8 bytes below it. */
void* zyn_serv_zyn_malloc(uint64_t size, int32_t alignment);
void* zyn_serv_zyn_calloc(uint64_t count, uint64_t size, int32_t alignment);
void* zyn_serv_zyn_realloc(void* block, uint64_t size); /* a block that moves may lose its alignment */
void zyn_serv_zyn_free(void* block);

/* 1 when two option strings begin with the same letter, in either case. */
int32_t zyn_serv_lsame(const char* a, const char* b);

int32_t dll_cpu_version(void); /* 1 */

#ifdef __cplusplus
}
#endif

#endif
