// For tests: passes damaged input to functions that read data from outside.
//
//   int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
//
// makes a program with the arguments [ROUNDS [SEED]]. Each round changes a valid sample at random
// and reads it with one reader. A fault shows as a report of the sanitizers, or as an alarm after
// ten seconds; the input is then in the folder that was printed at the start. The same seed gives
// the same inputs.
#pragma once

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <string>
#include <vector>

#include "foundation/dpg/message.h"
#include "platform/plat/test_folder.h"

namespace fuzz {

struct Reader {
  const char* name;
  void (*read)(const std::string& bytes);
  std::vector<std::string> samples;
};

inline std::mt19937 randomBits;
inline std::string folder;  // ends with '/'

inline size_t below(size_t limit) { return limit == 0 ? 0 : randomBits() % limit; }

inline void store(const std::string& path, const std::string& bytes) {
  std::filesystem::remove(path);  // on some disks, overwriting a file is slower than creating one
  std::ofstream(path, std::ios::binary) << bytes;
}

inline std::string load(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

inline std::string damaged(const Reader& reader) {
  std::string bytes = reader.samples[below(reader.samples.size())];
  for (size_t changes = 1 + below(5); changes > 0; changes--) {
    const size_t at = below(bytes.size() + 1);
    const size_t length = below(std::min<size_t>(bytes.size() - at, 40) + 1);
    switch (below(7)) {
      case 0:  // another byte
        if (at < bytes.size()) bytes[at] = static_cast<char>(randomBits());
        break;
      case 1:  // another bit
        if (at < bytes.size()) bytes[at] ^= static_cast<char>(1 << below(8));
        break;
      case 2:
        bytes.erase(at, length);
        break;
      case 3:
        bytes.insert(at, bytes.substr(at, length));
        break;
      case 4:  // a piece from elsewhere in a sample
        bytes.insert(at, reader.samples[0].substr(below(reader.samples[0].size()), length));
        break;
      case 5:  // an extreme number
        if (at + 4 <= bytes.size())
          bytes.replace(at, 4, below(2) ? "\xFF\xFF\xFF\x7F" : "\xFF\xFF\xFF\xFF");
        break;
      case 6:
        if (below(4) == 0) bytes.resize(at);
        break;
    }
  }
  return bytes;
}

// Runs the test program, which passes changed files to functions that read files. `argc` and `argv`
// are the arguments of main(). `makeReaders` returns these functions, and is called after `folder`
// was created.
inline int run(int argc, char** argv, std::vector<Reader> (*makeReaders)()) {
  const int rounds = argc > 1 ? atoi(argv[1]) : 10000;
  const unsigned seed = argc > 2 ? strtoul(argv[2], nullptr, 10) : 1;
  const TestFolder ownFolder;
  folder = ownFolder.path;
  printf("%d rounds with seed %u, input in %s\n", rounds, seed, folder.c_str());
  fflush(stdout);

  dpgMessageSetConsole(DPG_CONSOLE_NONE);
  randomBits.seed(seed);
  const std::vector<Reader> readers = makeReaders();
  for (int round = 0; round < rounds; round++) {
    const Reader& reader = readers[round % readers.size()];
    alarm(10);
    reader.read(damaged(reader));
  }
  alarm(0);
  return 0;
}

}  // namespace fuzz
