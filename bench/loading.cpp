// Modules that carry the toolkit: loading and unloading one, alone and while another one stays.
//
// The aim: below 2 ms, most of which is the system's loader.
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
