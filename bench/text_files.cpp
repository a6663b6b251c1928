// Reads and writes text files of 50 MB with the portable file access, and for comparison with the C
// library and iconv.
#include <benchmark/benchmark.h>
#include <iconv.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "ratios.h"
#include "toolkit/files/stream.h"

namespace {

// 52,428,800 bytes.
constexpr int64_t kSize = 50 << 20;

// A file with many lines. The destructor removes it.
class TextFile {
 public:
  // Builds the text in UTF-8 and converts it to `encoding`. The size is reached in UTF-8: in
  // ISO-8859-1 each line is two bytes shorter, because "ö" and "ß" take one byte instead of two.
  // The rates of both encodings are still computed from kSize.
  explicit TextFile(const char* encoding) : encoding_(encoding) {
    std::string text;
    for (int i = 0; static_cast<int64_t>(text.size()) < kSize; i++) {
      text += "line " + std::to_string(i) + " with some Größe and a name, 12.5 mm\n";
    }
    FILE* const file = fopen(name.c_str(), "w");
    const iconv_t converter = iconv_open(encoding, "UTF-8");
    // Four times the text is ample, since neither of the two encodings used here makes it longer.
    std::string bytes(text.size() * 4, 0);
    char *from = text.data(), *to = bytes.data();
    size_t left = text.size(), room = bytes.size();
    iconv(converter, &from, &left, &to, &room);
    iconv_close(converter);
    // iconv has lowered `room` by the bytes it wrote, so the difference is the length of the
    // result.
    fwrite(bytes.data(), 1, bytes.size() - room, file);
    fclose(file);
  }
  ~TextFile() { unlink(name.c_str()); }

  pfaOwner open() const {
    pfaOwner file(pfa_fopen_name(name.c_str(), "r", PFA_AS_NAMED));
    // Only the first letter counts: "UTF-8" gives ENC_UTF8, and every name without a leading "U"
    // gives 11. A third encoding needs its own case.
    pfa_put_encode(file.get(), encoding_[0] == 'U' ? ENC_UTF8 : 11);
    return file;
  }

  // The process id keeps programs that run at the same time apart. Two objects in one process
  // would share the file, so only one may exist at a time.
  const std::string name = "/tmp/bench_text_" + std::to_string(getpid());

 private:
  const char* const encoding_;
};

void lines(benchmark::State& state, const char* encoding) {
  const TextFile text(encoding);
  char line[200];
  int32_t got;
  for (auto _ : state) {
    const pfaOwner file = text.open();
    // A line has about 50 bytes and fits the buffer. The loop ends with the first result other
    // than 0.
    while (pfa_read_line(file.get(), sizeof line, &got, line) == 0) {}
  }
  state.SetBytesProcessed(state.iterations() * kSize);
}
BENCHMARK_CAPTURE(lines, utf8, "UTF-8")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(lines, latin1, "ISO-8859-1")->Unit(benchmark::kMillisecond);

void blocks(benchmark::State& state, const char* encoding) {
  const TextFile text(encoding);
  static char block[65536];
  int32_t got;
  for (auto _ : state) {
    const pfaOwner file = text.open();
    while (pfa_read_file(file.get(), sizeof block, &got, block) == 0) {}
  }
  state.SetBytesProcessed(state.iterations() * kSize);
}
BENCHMARK_CAPTURE(blocks, utf8, "UTF-8")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(blocks, latin1, "ISO-8859-1")->Unit(benchmark::kMillisecond);

void bytes(benchmark::State& state) {
  const TextFile text("UTF-8");
  for (auto _ : state) {
    const pfaOwner file = text.open();
    // One call for each byte. main() compares this loop with getcAlone.
    while (pfa_fgetc(file.get()) >= 0) {}
  }
  state.SetBytesProcessed(state.iterations() * kSize);
}
BENCHMARK(bytes)->Unit(benchmark::kMillisecond);

void writing(benchmark::State& state) {
  const std::string name = "/tmp/bench_written_" + std::to_string(getpid());
  for (auto _ : state) {
    const pfaOwner file(pfa_fopen_name(name.c_str(), "w", PFA_AS_NAMED));
    // 37 is the length of the line below with its line feed, and must change with it. The loop
    // writes 1,416,995 lines, 15 bytes more than kSize.
    for (int64_t size = 0; size < kSize; size += 37) {
      if (pfa_fputs(file.get(), "a line with some text in it, 12.5 mm\n") != 0) abort();
    }
  }
  unlink(name.c_str());
  state.SetBytesProcessed(state.iterations() * kSize);
}
BENCHMARK(writing)->Unit(benchmark::kMillisecond);

void writingBytes(benchmark::State& state) {
  const std::string name = "/tmp/bench_written_" + std::to_string(getpid());
  for (auto _ : state) {
    const pfaOwner file(pfa_fopen_name(name.c_str(), "w", PFA_AS_NAMED));
    for (int64_t i = 0; i < kSize; i++) {
      if (pfa_fputc('a', file.get()) != 0) abort();
    }
  }
  unlink(name.c_str());
  state.SetBytesProcessed(state.iterations() * kSize);
}
BENCHMARK(writingBytes)->Unit(benchmark::kMillisecond);

// ---- The C library, for comparison

void getlineAlone(benchmark::State& state) {
  const TextFile text("UTF-8");
  // getline allocates the buffer and enlarges it when needed. It is kept for all iterations and
  // freed once after them.
  char* line = nullptr;
  size_t room = 0;
  for (auto _ : state) {
    FILE* const file = fopen(text.name.c_str(), "r");
    // The length includes the line feed, so an empty line gives 1 and does not end the loop.
    while (getline(&line, &room, file) > 0) {}
    fclose(file);
  }
  free(line);
  state.SetBytesProcessed(state.iterations() * kSize);
}
BENCHMARK(getlineAlone)->Unit(benchmark::kMillisecond);

void getcAlone(benchmark::State& state) {
  const TextFile text("UTF-8");
  for (auto _ : state) {
    FILE* const file = fopen(text.name.c_str(), "r");
    while (getc(file) != EOF) {}
    fclose(file);
  }
  state.SetBytesProcessed(state.iterations() * kSize);
}
BENCHMARK(getcAlone)->Unit(benchmark::kMillisecond);

void putcAlone(benchmark::State& state) {
  const std::string name = "/tmp/bench_written_" + std::to_string(getpid());
  for (auto _ : state) {
    FILE* const file = fopen(name.c_str(), "w");
    for (int64_t i = 0; i < kSize; i++) {
      if (putc('a', file) == EOF) abort();
    }
    // Closing writes out what is still buffered, so it belongs to the time.
    fclose(file);
  }
  unlink(name.c_str());
  state.SetBytesProcessed(state.iterations() * kSize);
}
BENCHMARK(putcAlone)->Unit(benchmark::kMillisecond);

void iconvAlone(benchmark::State& state) {
  const TextFile text("ISO-8859-1");
  // A byte of ISO-8859-1 takes at most two bytes in UTF-8, so a full block always fits into the
  // result. No character spans two blocks, because each is a single byte.
  static char block[65536], result[2 * sizeof block];
  for (auto _ : state) {
    FILE* const file = fopen(text.name.c_str(), "r");
    const iconv_t converter = iconv_open("UTF-8", "ISO-8859-1");
    while (size_t left = fread(block, 1, sizeof block, file)) {
      // iconv moves both pointers and lowers both counts, so they are set again for each block.
      char *from = block, *to = result;
      size_t room = sizeof result;
      iconv(converter, &from, &left, &to, &room);
    }
    iconv_close(converter);
    fclose(file);
  }
  state.SetBytesProcessed(state.iterations() * kSize);
}
BENCHMARK(iconvAlone)->Unit(benchmark::kMillisecond);

}  // namespace

// The names must be exactly those registered above. If one of a pair did not run, for example
// because of a filter, its ratio is left out without a message.
int main(int argc, char** argv) {
  return runWithRatios(argc, argv, {{"bytes", "getcAlone", 2}, {"writingBytes", "putcAlone", 2}});
}
