/*
 * Checks what a thread can learn about itself, its processor and its thread-local slots. Tests
 * that need a thread without a context, or that change its processor, use a new thread, so the
 * main thread stays as it was for later tests.
 */
#include "toolkit/locks/thread.h"

#include <gtest/gtest.h>
#include <sched.h>

#include <thread>
#include <vector>

#include "toolkit/core/machine.h"

namespace {

TEST(Thread, KnowsItself) {
  EXPECT_EQ(btk_get_thread_id(win::THIS_THREAD), btk_get_current_thread_id());
  EXPECT_TRUE(btk_is_owner_thread());
  EXPECT_FALSE(btk_thread_has_no_context());
  std::thread([] {
    EXPECT_FALSE(btk_is_owner_thread());
    EXPECT_TRUE(btk_thread_has_no_context());
  }).join();
}

TEST(Thread, StaysOnItsProcessor) {
  std::thread([] {
    cpu_set_t usable;
    sched_getaffinity(0, sizeof usable, &usable);
    const btkStatus status = btk_set_thread_affinity(0);
    EXPECT_EQ(status, CPU_ISSET(0, &usable) ? BTK_E_OK : BTK_E_NOT_ALLOWED);
    if (status == BTK_E_OK) { EXPECT_EQ(sched_getcpu(), 0); }
    // Processors count from 0, so the number of cores is the first that is out of range.
    EXPECT_EQ(btk_set_thread_affinity(btk_num_processor_cores()), BTK_E_INVALID_ARG);
  }).join();
}

TEST(Thread, SlotsAreFew) {
  std::vector<btkTlsSlot> slots;
  int32_t status = BTK_E_OK;
  for (;;) {
    const btkTlsSlot slot = btk_tls_slot_create(&status);
    if (slot == kNoTlsSlot) break;
    slots.push_back(slot);
  }
  EXPECT_EQ(status, BTK_E_ERROR);
  ASSERT_FALSE(slots.empty());
  EXPECT_EQ(btk_tls_slot_get(slots[0]), nullptr);
  EXPECT_EQ(btk_tls_slot_set(slots[0], &status), BTK_E_OK);
  EXPECT_EQ(btk_tls_slot_get(slots[0]), &status);
  for (btkTlsSlot& slot : slots) btk_tls_slot_destroy(&slot);
  EXPECT_EQ(btk_tls_slot_set(slots[0], &status), BTK_E_INVALID_ARG);
  // kNoTlsSlot has its highest bit set, like a foreign index, so nothing is freed twice.
  btk_tls_slot_destroy(&slots[0]);  // the slot is already destroyed
}

}  // namespace
