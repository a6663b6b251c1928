// Compares the growing arrays of the toolkit with std::vector. Appending single elements should
// take at most three times as long.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <vector>

#include "ratios.h"
#include "toolkit/memory/array.h"

namespace {

struct Point {
  double at[3];
};

template <class T>
void appendToVector(benchmark::State& state) {
  for (auto _ : state) {
    std::vector<T> elements;
    for (int i = 0; i < state.range(0); i++) elements.push_back(T{});
    benchmark::DoNotOptimize(elements.data());
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

template <class T>
void appendToArray(benchmark::State& state) {
  for (auto _ : state) {
    T* elements = nullptr;
    for (int i = 0; i < state.range(0); i++) xar_append(&elements, T{});
    xar_free(&elements);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Measures how long it takes to append single elements to an array of the toolkit with the
// functions that only know the size of an element, not its type.
template <class T>
void appendBytes(benchmark::State& state) {
  for (auto _ : state) {
    void* elements = xar_alloc(0, sizeof(T), 16);
    for (int i = 0; i < state.range(0); i++) {
      const T element{};
      xar_append(&elements, 1, &element);
    }
    xar_free(&elements);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// ---- Sorting pointers by the values to which they point; should take at most 1.5 times as long

int compare(const void* a, const void* b) {
  return *static_cast<const int*>(a) - *static_cast<const int*>(b);
}

template <class Sort>
void sortPointers(benchmark::State& state, const Sort& sort) {
  std::mt19937 random(1);
  std::vector<int> values(state.range(0));
  for (int& value : values) value = random() % 1000000;
  std::vector<void*> pointers(values.size());
  for (auto _ : state) {
    state.PauseTiming();
    for (size_t i = 0; i < values.size(); i++) pointers[i] = &values[i];
    state.ResumeTiming();
    sort(pointers);
  }
}

void sortWithArrays(benchmark::State& state) {
  sortPointers(state, [](std::vector<void*>& pointers) {
    ptr_array_sort(pointers.size(), compare, pointers.data());
  });
}
void sortWithStandard(benchmark::State& state) {
  btkPointerOrder* order = compare;
  // Hides from the compiler which function `order` points to. If the compiler knew it, it could
  // inline the comparisons here, but not in sortWithArrays, and the benchmark would be unfair.
  benchmark::DoNotOptimize(order);
  sortPointers(state, [order](std::vector<void*>& pointers) {
    std::sort(pointers.begin(), pointers.end(),
              [order](const void* a, const void* b) { return order(a, b) < 0; });
  });
}
BENCHMARK(sortWithArrays)->Arg(100)->Arg(100000);
BENCHMARK(sortWithStandard)->Arg(100)->Arg(100000);

BENCHMARK(appendToVector<int>)->Arg(100)->Arg(10000)->Arg(1000000);
BENCHMARK(appendToArray<int>)->Arg(100)->Arg(10000)->Arg(1000000);
BENCHMARK(appendBytes<int>)->Arg(100)->Arg(10000)->Arg(1000000);
BENCHMARK(appendToVector<Point>)->Arg(100)->Arg(10000)->Arg(1000000);
BENCHMARK(appendToArray<Point>)->Arg(100)->Arg(10000)->Arg(1000000);
BENCHMARK(appendBytes<Point>)->Arg(100)->Arg(10000)->Arg(1000000);

}  // namespace

int main(int argc, char** argv) {
  return runWithRatios(argc, argv,
                       {{"appendBytes<int>", "appendToVector<int>", 3},
                        {"appendBytes<Point>", "appendToVector<Point>", 3}});
}
