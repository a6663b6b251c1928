/*
 * Checks when a Lasting value is made and destroyed: made at first use, even before main(), left
 * alone at process exit, and destroyed after the ordinary static variables when a library is
 * unloaded.
 */
#include "platform/plat/lasting.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/plat/module.h"

namespace {

extern plat::Lasting<std::vector<std::string>> words;

// Uses `words` before this is constructed, since static variables are constructed in their order.
const bool isUsedEarly = [] {
  words->push_back("early");
  return true;
}();

// The constructor is constexpr, so the function is in place before `isUsedEarly` runs, and nothing
// resets the value here afterwards.
plat::Lasting<std::vector<std::string>> words([] { return std::vector<std::string>{"first"}; });

TEST(Lasting, ExistsBeforeMain) { EXPECT_EQ(*words, (std::vector<std::string>{"first", "early"})); }

struct Loud {
  ~Loud() { fputs("destroyed", stderr); }
  int value = 7;
};

TEST(Lasting, IsntDestroyedWhenTheProcessExits) {
  const auto leave = [] {
    static plat::Lasting<Loud> lasting;
    exit(lasting->value);
  };
  // Code 7 proves that the value was made; the empty error output proves that its destructor
  // didn't run.
  EXPECT_EXIT(leave(), testing::ExitedWithCode(7), "^$");
}

TEST(Lasting, IsDestroyedLastWhenItsLibraryIsUnloaded) {
  void* sample = plat::ModuleLoad(SAMPLE);
  ASSERT_TRUE(sample) << plat::ModuleError();
  auto* tellEnd = reinterpret_cast<void (*)(std::string*)>(plat::ModuleSymbol(sample, "tellEnd"));
  ASSERT_TRUE(tellEnd);
  std::string end;
  // The library keeps this address and writes to `end` while it is unloaded, so `end` must outlive
  // ModuleUnload.
  tellEnd(&end);
  EXPECT_EQ(end, "");
  EXPECT_TRUE(plat::ModuleUnload(sample));
  EXPECT_EQ(end, "static, lasting") << "the destructors of static variables may use lasting ones";
}

}  // namespace
