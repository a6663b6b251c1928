// Compares the toolkit's memory manager with the C library, on which it is based.
//
// Compare the medians of "…/ours" and "…/theirs" from the same run. Small blocks may take twice as
// long, since the toolkit counts its blocks and overwrites them when they are freed; larger blocks
// may take 1.5 times as long.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <random>
#include <vector>

#include "toolkit/memory/memmgr.h"

namespace {

// Returns random sizes for small blocks of memory. Most are below 64 bytes.
std::vector<uint32_t> smallSizes(std::mt19937& random) {
  std::vector<uint32_t> sizes(4096);
  for (uint32_t& size : sizes) size = 1 + random() % (random() % 5 < 3 ? 64 : 1024);
  return sizes;
}

std::vector<uint32_t> largeSizes(std::mt19937& random) {
  std::vector<uint32_t> sizes(64);
  for (uint32_t& size : sizes) size = 1024 + random() % (1 << 20);
  return sizes;
}

// Measures allocating and freeing. Each step frees the oldest block of the thread and allocates a
// new one.
template <auto take, auto give, auto makeSizes>
void replaceBlocks(benchmark::State& state) {
  std::mt19937 random(state.thread_index());
  const std::vector<uint32_t> sizes = makeSizes(random);
  std::vector<void*> blocks(sizes.size() / 2);
  size_t step = 0;
  for (auto _ : state) {
    void*& block = blocks[step % blocks.size()];
    give(block);
    block = take(sizes[step % sizes.size()]);
    benchmark::DoNotOptimize(block);
    step++;
  }
  for (void* block : blocks) give(block);
}

void* takeTheirs(uint32_t size) { return calloc(1, size); }

#define PAIR(name, sizes)                                                                \
  BENCHMARK(replaceBlocks<getmem, freemem, sizes>)->Name(name "/ours")->Apply(settings); \
  BENCHMARK(replaceBlocks<takeTheirs, free, sizes>)->Name(name "/theirs")->Apply(settings)

void settings(benchmark::internal::Benchmark* benchmark) {
  benchmark->Threads(1)->Threads(8)->UseRealTime()->Repetitions(7)->ReportAggregatesOnly();
}

PAIR("small blocks", smallSizes);
PAIR("large blocks", largeSizes);

}  // namespace
