// Measures the file streams of the toolkit, and for comparison those of the standard library and
// the system's read().
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <string>

#include "ratios.h"
#include "toolkit/streams/file.h"

namespace {

// A file with 50 MB of lines. The destructor removes it.
class LinesOnDisk {
 public:
  static constexpr int64_t kSize = 50 << 20;
  LinesOnDisk() {
    std::ofstream file(name);
    for (int64_t i = 0, size = 0; size < kSize; i++) {
      const std::string line = "line " + std::to_string(i) + " with some text in it, 12.5 mm\n";
      file << line;
      size += static_cast<int64_t>(line.size());
    }
  }
  ~LinesOnDisk() { unlink(name.c_str()); }
  const std::string name = "/tmp/bench_streams_" + std::to_string(getpid());
};

void lines(benchmark::State& state) {
  const LinesOnDisk text;
  btkString line;
  for (auto _ : state) {
    btkFileStream file;
    file.OpenRead(text.name.c_str());
    while (file.ReadString(line, '\n')) {}
  }
  state.SetBytesProcessed(state.iterations() * text.kSize);
}
BENCHMARK(lines)->Unit(benchmark::kMillisecond);

// Measures reading lines while asking for the position before each one, as programs do that return
// to a line later.
void linesWithPlaces(benchmark::State& state) {
  const LinesOnDisk text;
  btkString line;
  for (auto _ : state) {
    btkFileStream file;
    file.OpenRead(text.name.c_str());
    for (int i = 0; i < 100000 && file.ReadString(line, '\n'); i++) {
      benchmark::DoNotOptimize(file.Tell());
    }
  }
}
BENCHMARK(linesWithPlaces)->Unit(benchmark::kMillisecond);

void getlineAlone(benchmark::State& state) {
  const LinesOnDisk text;
  std::string line;
  for (auto _ : state) {
    std::ifstream file(text.name);
    while (std::getline(file, line)) {}
  }
  state.SetBytesProcessed(state.iterations() * text.kSize);
}
BENCHMARK(getlineAlone)->Unit(benchmark::kMillisecond);

// Measures reading a file in pieces. The benchmark's argument is the number of bytes in each piece.
void binary(benchmark::State& state) {
  const LinesOnDisk text;
  std::string piece(state.range(0), 0);
  for (auto _ : state) {
    btkFileStream file;
    file.OpenRead(text.name.c_str(), btkBinarySerializer::Instance());
    while (file.Read(piece.data(), static_cast<int64_t>(piece.size())) > 0) {}
  }
  state.SetBytesProcessed(state.iterations() * text.kSize);
}
BENCHMARK(binary)->Arg(1000)->Arg(65536)->Unit(benchmark::kMillisecond);

void readAlone(benchmark::State& state) {
  const LinesOnDisk text;
  std::string piece(state.range(0), 0);
  for (auto _ : state) {
    const int file = open(text.name.c_str(), O_RDONLY);
    while (read(file, piece.data(), piece.size()) > 0) {}
    close(file);
  }
  state.SetBytesProcessed(state.iterations() * text.kSize);
}
BENCHMARK(readAlone)->Arg(65536)->Unit(benchmark::kMillisecond);

void writing(benchmark::State& state) {
  const std::string name = "/tmp/bench_written_" + std::to_string(getpid());
  for (auto _ : state) {
    btkFileStream file;
    file.OpenCreate(name.c_str());
    for (int i = 0; i < 1000000; i++) file << "a line with some text in it, 12.5 mm\n";
  }
  unlink(name.c_str());
}
BENCHMARK(writing)->Unit(benchmark::kMillisecond);

void ofstreamAlone(benchmark::State& state) {
  const std::string name = "/tmp/bench_written_" + std::to_string(getpid());
  for (auto _ : state) {
    std::ofstream file(name);
    for (int i = 0; i < 1000000; i++) file << "a line with some text in it, 12.5 mm\n";
  }
  unlink(name.c_str());
}
BENCHMARK(ofstreamAlone)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
  return runWithRatios(argc, argv, {{"lines", "getlineAlone", 2}, {"binary", "readAlone", 1.6}});
}
