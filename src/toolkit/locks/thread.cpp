/*
 * Ties the calling thread, which sched_setaffinity knows as 0, to one processor, once its number
 * is in range.
 */
#include "toolkit/locks/thread.h"

#include <sched.h>

#include "toolkit/core/machine.h"

btkStatus btk_set_thread_affinity(uint32_t processor) {
  if (processor >= static_cast<uint32_t>(btk_num_processor_cores())) return BTK_E_INVALID_ARG;
  cpu_set_t one;
  CPU_ZERO(&one);
  CPU_SET(processor, &one);
  return sched_setaffinity(0, sizeof one, &one) == 0 ? BTK_E_OK : BTK_E_NOT_ALLOWED;
}
