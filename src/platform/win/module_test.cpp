/*
 * Runs the module calls against the three kinds of module: a real library, the program itself and
 * the built-in table. fileNameOf() also checks the answer for a buffer that is too small.
 */
#include "platform/win/module.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/plat/text.h"
#include "platform/win/error.h"
#include "platform/win/time.h"

using namespace win;

namespace {

std::string fileNameOf(Module module) {
  char16_t path[1000] = u"";
  const uint32_t length = GetModuleFileNameW(module, path, 1000);
  // A room of `length` lacks just the place for the terminating zero: a name of 12 characters with
  // room for 12 answers 13.
  EXPECT_EQ(GetModuleFileNameW(module, path, length), length + 1) << "no room for the end";
  return plat::ToUtf8({path, length});
}

}  // namespace

TEST(Modules, LibrariesAndTheirFunctions) {
  const Module module = LoadLibraryW(u"libm.so.6");
  ASSERT_NE(module, NO_MODULE);
  const auto root = reinterpret_cast<double (*)(double)>(GetProcAddress(module, "sqrt"));
  ASSERT_NE(root, nullptr);
  EXPECT_EQ(root(9), 3);
  // Any address inside the library, here that of a function, must lead back to the same number.
  EXPECT_EQ(ModuleOf(reinterpret_cast<const void*>(root)), module);
  EXPECT_TRUE(fileNameOf(module).ends_with("\\libm.so.6")) << fileNameOf(module);
  EXPECT_EQ(GetProcAddress(module, "noSuchFunction"), nullptr);
  EXPECT_EQ(GetLastError(), ERROR_NO_FUNCTION);
  EXPECT_EQ(GetModuleHandleA("libm.so.6"), module);
  EXPECT_EQ(GetModuleHandleA("NETAPI32"), NO_MODULE);
  EXPECT_TRUE(FreeLibrary(module));

  // A missing file, an empty name, and a file on a drive that isn't there although the library
  // itself exists.
  for (const char* name : {"no such library", "", "D:\\libm.so.6"}) {
    EXPECT_EQ(LoadLibraryA(name), NO_MODULE) << name;
    EXPECT_EQ(GetLastError(), ERROR_NO_MODULE);
    EXPECT_EQ(GetModuleHandleA(name), NO_MODULE) << name;
  }
  // Neither a row of the table nor the start of a library.
  EXPECT_FALSE(FreeLibrary(Module{0x12345678}));
}

TEST(Modules, TheProgramAndWhatIsNone) {
  const Module program = ModuleOf(reinterpret_cast<const void*>(fileNameOf));
  // The program can be named by its own number or by NO_MODULE, and both must give one file.
  EXPECT_EQ(fileNameOf(program), fileNameOf(NO_MODULE));
  EXPECT_TRUE(fileNameOf(program).starts_with("C:\\"));
  // The stack belongs to no library.
  int local = 0;
  EXPECT_EQ(ModuleOf(&local), NO_MODULE);
}

TEST(Modules, OfTheSystem) {
  // Neither case nor the ending may matter for a built-in module.
  const Module kernel = LoadLibraryA("KERNEL32.dll");
  const auto ticks = reinterpret_cast<uint64_t (*)()>(GetProcAddress(kernel, "GetTickCount64"));
  ASSERT_NE(ticks, nullptr);
  EXPECT_LE(ticks(), GetTickCount64());
  EXPECT_EQ(GetProcAddress(kernel, "SHGetFolderPathW"), nullptr) << "is in another one";
  EXPECT_TRUE(FreeLibrary(kernel));
}
