// Saves the next version of a model in a folder with other models. For comparison, system calls
// alone find the next version by reading the folder each time.
#include <benchmark/benchmark.h>
#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>

#include "ratios.h"
#include "toolkit/files/stream.h"

namespace {

// A temporary folder with a given number of models, each of which exists in one version.
class Folder {
 public:
  explicit Folder(int64_t models) {
    std::filesystem::create_directory(path);
    for (int64_t i = 0; i < models; i++) {
      std::ofstream(path + "/part" + std::to_string(i) + ".prt.1");
    }
  }
  ~Folder() { std::filesystem::remove_all(path); }

  const std::string path = "/tmp/bench_versions_" + std::to_string(getpid());
};

void saveNext(benchmark::State& state) {
  const Folder folder(state.range(0));
  const std::string name = folder.path + "/bolt.prt";
  for (auto _ : state) {
    const pfaOwner file(pfa_fopen_name(name.c_str(), "wb", PFA_NEXT));
    if (!file || pfa_close(file.get()) != 0) return state.SkipWithError("not saved");
  }
}

void saveNextByCalls(benchmark::State& state) {
  const Folder folder(state.range(0));
  const std::string begin = "bolt.prt.";
  for (auto _ : state) {
    int newest = 0;
    DIR* const entries = opendir(folder.path.c_str());
    while (const dirent* entry = readdir(entries)) {
      if (strncmp(entry->d_name, begin.c_str(), begin.size()) != 0) continue;
      newest = std::max(newest, atoi(entry->d_name + begin.size()));
    }
    closedir(entries);
    const std::string next = folder.path + "/" + begin + std::to_string(newest + 1);
    close(open(next.c_str(), O_WRONLY | O_CREAT | O_EXCL, 0666));
  }
}

// The number of iterations is fixed, since each one adds a file to the folder.
BENCHMARK(saveNext)->Arg(1000)->Arg(10000)->Iterations(500)->Unit(benchmark::kMicrosecond);
BENCHMARK(saveNextByCalls)->Arg(1000)->Arg(10000)->Iterations(500)->Unit(benchmark::kMicrosecond);

}  // namespace

int main(int argc, char** argv) {
  return runWithRatios(argc, argv, {{"saveNext", "saveNextByCalls", 2}});
}
