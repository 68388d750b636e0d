// Blocks on 32-byte boundaries for the transforms' tables. zyn_serv_zyn_free releases them as well.
#pragma once

#include <cstdint>

namespace zyn {

void* serv_aligned_malloc32(std::int64_t size);  // null for a size below 1, or without memory
void serv_aligned_free32(void* block);

}  // namespace zyn
