#include "platform/plat/module.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

namespace {

// A host unloads the plug-in, whatever that asked of this room.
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
