// Compares formatted output and input of the toolkit with that of the C library.
//
// Compare "…/ours" with "…/theirs" from the same run: "ours" should take no longer.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <random>
#include <vector>

#include "toolkit/runtime/print.h"
#include "toolkit/runtime/scan.h"

#pragma GCC diagnostic ignored "-Wformat-nonliteral"
#pragma GCC diagnostic ignored "-Wformat-security"

namespace {

// The function is a template argument, so both libraries run through the same loop with the same
// arguments.
template <auto print>
void mixed(benchmark::State& state) {
  char text[200];
  int number = 0;
  for (auto _ : state) {
    print(text, sizeof(text), "%s: %s has %d parts", "Warning", "housing.prt", number++);
    benchmark::DoNotOptimize(text);
  }
}

template <auto print>
void padded(benchmark::State& state) {
  char text[200];
  unsigned number = 0;
  for (auto _ : state) {
    print(text, sizeof(text), "|%-20s|%08x|%5d|%c|", "name", number, 42, 'x');
    benchmark::DoNotOptimize(text);
    // Changes both halves of the number, from 00010001 to 00020002 and so on. Being unsigned, it
    // may wrap around.
    number += 0x10001;
  }
}

std::vector<double> coordinates() {
  std::mt19937 random(1);
  std::vector<double> numbers(1024);
  // The cast makes about half of the numbers negative. They lie between about -1740 and 1740, and
  // the fixed seed gives both libraries the same ones.
  for (double& number : numbers) number = static_cast<int32_t>(random()) / 1234567.0;
  return numbers;
}

// These are named arrays because a string literal cannot be a template argument.
constexpr char kFixed[] = "%.6f", kShort[] = "%g", kExact[] = "%.17g";

template <auto print, const char* format>
void reals(benchmark::State& state) {
  const std::vector<double> numbers = coordinates();
  char text[200];
  size_t at = 0;
  for (auto _ : state) {
    // Cycles through the 1024 numbers, so that the result does not depend on the digits of a
    // single one.
    print(text, sizeof(text), format, numbers[at++ % numbers.size()]);
    benchmark::DoNotOptimize(text);
  }
}

template <auto scan>
void scanned(benchmark::State& state) {
  for (auto _ : state) {
    double real;
    int number;
    char name[20];
    // The width 19 leaves room for the terminating zero in `name`. All three conversions succeed,
    // with -123.45 as the real number.
    benchmark::DoNotOptimize(scan("housing -12.345e1 42", "%19s %lf %d", name, &real, &number));
  }
}

BENCHMARK(mixed<btk_snprintf>)->Name("texts and a number/ours");
BENCHMARK(mixed<snprintf>)->Name("texts and a number/theirs");
BENCHMARK(padded<btk_snprintf>)->Name("widths/ours");
BENCHMARK(padded<snprintf>)->Name("widths/theirs");
BENCHMARK(reals<btk_snprintf, kFixed>)->Name("%.6f/ours");
BENCHMARK(reals<snprintf, kFixed>)->Name("%.6f/theirs");
BENCHMARK(reals<btk_snprintf, kShort>)->Name("%g/ours");
BENCHMARK(reals<snprintf, kShort>)->Name("%g/theirs");
BENCHMARK(reals<btk_snprintf, kExact>)->Name("%.17g/ours");
BENCHMARK(reals<snprintf, kExact>)->Name("%.17g/theirs");
BENCHMARK(scanned<btk_sscanf>)->Name("input/ours");
BENCHMARK(scanned<sscanf>)->Name("input/theirs");

}  // namespace
