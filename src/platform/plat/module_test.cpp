#include "platform/plat/module.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

namespace {

// A host may unload the plug-in, and the plug-in may have loaded libraries through this module.
TEST(Module, ALibraryThatLoadedOthersCanBeUnloaded) {
  void* sample = plat::ModuleLoad(SAMPLE);
  ASSERT_TRUE(sample) << plat::ModuleError();
  auto* findsNothing = reinterpret_cast<bool (*)()>(plat::ModuleSymbol(sample, "findsNothing"));
  ASSERT_TRUE(findsNothing);
  EXPECT_TRUE(findsNothing());
  EXPECT_TRUE(plat::ModuleUnload(sample));
  EXPECT_FALSE(dlopen(SAMPLE, RTLD_NOW | RTLD_NOLOAD)) << "it is still loaded";
}

}  // namespace
