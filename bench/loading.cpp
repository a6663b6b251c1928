// Measures how long it takes to load and unload a module that contains the toolkit, alone and while
// another such module stays loaded.
//
// It should take less than 2 ms, most of it in the system's loader.
#include <benchmark/benchmark.h>
#include <dlfcn.h>

namespace {

void loadAndUnload(benchmark::State& state, const char* resident) {
  void* other = resident ? dlopen(resident, RTLD_NOW) : nullptr;
  for (auto _ : state) {
    void* module = dlopen(GUEST_A, RTLD_NOW);
    if (!module) return state.SkipWithError(dlerror());
    dlclose(module);
  }
  if (other) dlclose(other);
}
BENCHMARK_CAPTURE(loadAndUnload, alone, nullptr)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(loadAndUnload, besideAnother, GUEST_B)->Unit(benchmark::kMicrosecond);

}  // namespace
