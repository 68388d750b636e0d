// What this processor is known for. Only the numbers 2 and 3 make a difference, to the threads of small transforms.
#include "core/core.h"

int32_t zyn_serv_cpu_detect() { return 0; }
