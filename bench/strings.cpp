// Compares the strings of the toolkit with std::string. They should take at most three times as
// long.
#include <benchmark/benchmark.h>

#include <functional>
#include <random>
#include <string>
#include <vector>

#include "toolkit/strings/string.h"

namespace {

// Returns names of 5 to 60 characters. Half of them contain characters outside ASCII.
const std::vector<std::string>& names() {
  // Made at the first call and kept until the program ends. The fixed seed gives all benchmarks
  // and both string types the same names.
  static const std::vector<std::string> names = [] {
    const char* const letters[] = {"a", "e", "n", "t", "_", "1", "ř", "ů", "漢"};
    std::mt19937 random(5);
    std::vector<std::string> made(1000);
    for (size_t i = 0; i < made.size(); i++) {
      // Odd names use the first six letters, which are ASCII. Even names use all nine, of which
      // the last three take two or three bytes in UTF-8, so a name may have more than 60 bytes.
      const size_t kinds = i % 2 ? 6 : 9;
      for (int length = 5 + random() % 56; length > 0; length--) {
        made[i] += letters[random() % kinds];
      }
    }
    return made;
  }();
  return names;
}

template <class String>
void make(benchmark::State& state) {
  for (auto _ : state) {
    // Passes a C string, so that both types must find the length themselves.
    for (const std::string& name : names()) benchmark::DoNotOptimize(String(name.c_str()));
  }
  state.SetItemsProcessed(state.iterations() * names().size());
}

template <class String>
void copy(benchmark::State& state) {
  // Converts the names before the loop, so that only the copying is timed.
  const std::vector<String> sources(names().begin(), names().end());
  for (auto _ : state) {
    for (const String& source : sources) benchmark::DoNotOptimize(String(source));
  }
  state.SetItemsProcessed(state.iterations() * names().size());
}

template <class String>
void assign(benchmark::State& state) {
  // Lives across all iterations, so a string type that keeps its memory can reuse it for the next
  // name.
  String text;
  for (auto _ : state) {
    for (const std::string& name : names()) {
      text = name.c_str();
      benchmark::DoNotOptimize(text);
    }
  }
  state.SetItemsProcessed(state.iterations() * names().size());
}

template <class String>
void join(benchmark::State& state) {
  const std::vector<String> sources(names().begin(), names().end());
  for (auto _ : state) {
    for (const String& source : sources) benchmark::DoNotOptimize(source + ".prt");
  }
  state.SetItemsProcessed(state.iterations() * names().size());
}

template <class String>
void append(benchmark::State& state) {
  for (auto _ : state) {
    // Starts empty in each iteration, so the time includes the growth over 1000 appended names.
    // Declared outside, the text would grow with the number of iterations.
    String text;
    for (const std::string& name : names()) text += name.c_str();
    benchmark::DoNotOptimize(text);
  }
  state.SetItemsProcessed(state.iterations() * names().size());
}

template <class String>
void appendCharacters(benchmark::State& state) {
  for (auto _ : state) {
    String text;
    for (int i = 0; i < 10000; i++) text += 'x';
    benchmark::DoNotOptimize(text);
  }
  state.SetItemsProcessed(state.iterations() * 10000);
}

template <class String, class Compare>
void compare(benchmark::State& state, Compare compare) {
  const std::vector<String> sources(names().begin(), names().end());
  for (auto _ : state) {
    int count = 0;
    // Compares neighbours, 999 pairs for 1000 names, and mostly an ASCII name with a mixed one.
    // The sum uses each result, so that the compiler cannot drop the comparisons.
    for (size_t i = 1; i < sources.size(); i++) count += compare(sources[i], sources[i - 1]);
    benchmark::DoNotOptimize(count);
  }
  state.SetItemsProcessed(state.iterations() * names().size());
}
template <class String>
void equal(benchmark::State& state) {
  // With empty angle brackets the comparison calls the operator of the string type itself, without
  // converting the arguments.
  compare<String>(state, std::equal_to<>());
}
template <class String>
void less(benchmark::State& state) {
  compare<String>(state, std::less<>());
}

// These overloads give both types one spelling. They must stand before search(): for a
// std::string, a later lookup would consider only namespace std. If the part is missing, npos
// becomes -1 as an int.
int find(const std::string& text, const char* part) { return text.find(part); }
int find(const btkString& text, const char* part) { return text.Find(part); }

template <class String>
void search(benchmark::State& state) {
  const std::vector<String> sources(names().begin(), names().end());
  for (auto _ : state) {
    // The names are random, so some contain the part and others are searched to their end.
    for (const String& source : sources) benchmark::DoNotOptimize(find(source, "t_"));
  }
  state.SetItemsProcessed(state.iterations() * names().size());
}

BENCHMARK(make<std::string>);
BENCHMARK(make<btkString>);
BENCHMARK(copy<std::string>);
BENCHMARK(copy<btkString>);
BENCHMARK(assign<std::string>);
BENCHMARK(assign<btkString>);
BENCHMARK(join<std::string>);
BENCHMARK(join<btkString>);
BENCHMARK(append<std::string>);
BENCHMARK(append<btkString>);
BENCHMARK(appendCharacters<std::string>);
BENCHMARK(appendCharacters<btkString>);
BENCHMARK(equal<std::string>);
BENCHMARK(equal<btkString>);
BENCHMARK(less<std::string>);
BENCHMARK(less<btkString>);
BENCHMARK(search<std::string>);
BENCHMARK(search<btkString>);

}  // namespace
