#include "toolkit/core/thread_context.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <string>
#include <thread>

#include "toolkit/core/start_guest.h"
#include "toolkit/locks/win_handle.h"

namespace {

std::string order;
void add(void* text) { order += static_cast<const char*>(text); }

// A thread does one job after the other.
TEST(ThreadContext, StaysBetweenJobs) {
  order = "";
  std::thread([] {
    EXPECT_EQ(btk_thread_context(), nullptr);
    EXPECT_EQ(btk_thread_context_module(), nullptr);
    btkThreadContext* context = btk_thread_context_create(nullptr);
    EXPECT_STREQ(context->name, "0");

    char first[] = "a", second[] = "b";
    EXPECT_TRUE(btk_thread_register_object(add, first));
    btk_thread_context_teardown(context);
    EXPECT_EQ(order, "a");
    EXPECT_EQ(btk_thread_context(), context);

    btkThreadModuleContext* record = btk_thread_context_module();
    EXPECT_EQ(record->cleanups.count, 0);
    record->release = [](btkThreadModuleContext*) { order += "r"; };
    EXPECT_TRUE(btk_thread_register_object(add, second));
    btk_thread_context_delete(context);
    EXPECT_EQ(order, "abr");
  }).join();
}

TEST(ThreadContext, AnotherRecordStandsInForNone) {
  std::thread([] {
    btkThreadContext* context = btk_thread_context_create(nullptr);
    btkThreadModuleContext job = {}, next = {};
    EXPECT_EQ(btk_thread_context_pop_module(context), nullptr);
    EXPECT_EQ(btk_thread_context_push_module(context, &job), &job);
    EXPECT_EQ(btk_thread_context_module(), &job);
    EXPECT_EQ(btk_thread_context_push_module(context, &next), &job);
    EXPECT_EQ(btk_thread_context_pop_module(context), &next);
    EXPECT_EQ(btk_thread_context_pop_module(context), nullptr);
    EXPECT_NE(btk_thread_context_module(), &job);
    btk_thread_context_delete(context);
  }).join();
}

// A record that a module keeps for a thread must not keep the module from being unloaded.
TEST(ThreadContext, ModuleGoesThoughAThreadThatUsedItLives) {
  void* module = dlopen(GUEST_A, RTLD_NOW);
  ASSERT_NE(module, nullptr) << dlerror();
  const Guest* guest = reinterpret_cast<const Guest* (*)()>(dlsym(module, "guest"))();
  btkWinEvent hasWorked(true, false), isGone(true, false);
  std::thread user([&] {
    guest->work();
    hasWorked.Set();
    isGone.Wait();
  });
  EXPECT_EQ(hasWorked.Wait(), 0);
  dlclose(module);
  EXPECT_EQ(dlopen(GUEST_A, RTLD_NOW | RTLD_NOLOAD), nullptr);
  isGone.Set();
  user.join();
}

}  // namespace
