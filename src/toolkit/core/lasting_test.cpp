/*
 * Checks that btkLasting skips the destructor when the process exits and runs it otherwise.
 */
#include "toolkit/core/lasting.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

namespace {

struct Loud {
  ~Loud() { fputs("destroyed", stderr); }
  int value = 7;
};

TEST(Lasting, IsntDestroyedAtTheExitOfTheProcess) {
  const auto leave = [] {
    static btkLasting<Loud> lasting;
    exit(lasting->value);
  };
  // The pattern demands an empty stderr, to which ~Loud would have written.
  EXPECT_EXIT(leave(), testing::ExitedWithCode(7), "^$");
  testing::internal::CaptureStderr();
  { const btkLasting<Loud> local; }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "destroyed") << "as when a module goes";
}

}  // namespace
