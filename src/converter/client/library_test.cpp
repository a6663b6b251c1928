// Tests the shared library from outside: its exported symbols, and that loading and unloading it
// leaves no memory behind.

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <malloc.h>

extern "C" size_t __sanitizer_get_current_allocated_bytes();

namespace {

size_t heapInUse() {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  return __sanitizer_get_current_allocated_bytes();
#else
  return mallinfo2().uordblks;
#endif
}

TEST(Library, ExportsWhatTheHostLooksUp) {
  void* library = dlopen(PLUGIN, RTLD_NOW);
  ASSERT_TRUE(library) << dlerror();
  for (const char* name : {
           "user_initialize_plus",
           "user_terminate_plus",
           "dont_ever_call_me_p50_222",
           "_ZN7xstringC1EPKc",           // xstring::xstring(const char*)
           "_ZN8btkEvent11CurrentKindE",  // btkEvent::CurrentKind
           "_ZN10btkProcess9StdStreamE",  // btkProcess::StdStream
           "_ZN12btkMBStrFunc7mbsModeE",  // btkMBStrFunc::mbsMode
           "ZEM_OS_TYPE",
       }) {
    EXPECT_TRUE(dlsym(library, name)) << name;
  }
  const auto* machine = static_cast<const char**>(dlsym(library, "ZEM_MACHINE_TYPE"));
  ASSERT_TRUE(machine);
  EXPECT_STREQ(*machine, "x64_windows");
  EXPECT_FALSE(dlsym(library, "_Z14btk_initializev")) << "the library's own affair";
  dlclose(library);
}

TEST(Library, CanBeLoadedAgainAndAgain) {
  const auto loadAndUnload = [] {
    void* library = dlopen(PLUGIN, RTLD_NOW);
    ASSERT_TRUE(library) << dlerror();
    dlclose(library);
    ASSERT_FALSE(dlopen(PLUGIN, RTLD_NOW | RTLD_NOLOAD)) << "something keeps it";
  };
  for (int i = 0; i < 3; i++) loadAndUnload();
  const size_t before = heapInUse();
  constexpr int kTimes = 8;
  for (int i = 0; i < kTimes; i++) loadAndUnload();
  // The system keeps up to 2 kB for each load of a sanitized library. The leak sanitizer reports
  // lost blocks of the library itself.
  EXPECT_LT(heapInUse(), before + kTimes * 3000);
}

}  // namespace
