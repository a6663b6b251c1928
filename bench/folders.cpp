// Measures operations on single files and whole folders, and for comparison the system calls alone.
//
// A question about a file should take at most twice as long as the system call. Before a file with
// a new name is created, its whole folder is searched for the name in upper or lower case, so the
// system calls beside it read the folder, too.
#include <benchmark/benchmark.h>
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "ratios.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/names.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/paths/entry.h"
#include "toolkit/paths/entry_list.h"

namespace {

// A temporary folder that contains a given number of small files.
class FullFolder {
 public:
  explicit FullFolder(int64_t files) {
    std::filesystem::create_directories(path);
    for (int64_t i = 0; i < files; i++) std::ofstream(name(i)) << "some bytes";
  }
  ~FullFolder() { std::filesystem::remove_all(root); }

  std::string name(int64_t number) const {
    return path + "/file" + std::to_string(number) + ".txt";
  }

  const std::string root = "/tmp/bench_folders_" + std::to_string(getpid());
  const std::string path = root + "/in/some/folders";
};

// Measures how long the function `ask` takes, which finds out something about the folder. It must
// return true if the answer was right.
template <class Ask>
void measureQuestion(benchmark::State& state, const FullFolder& folder, const Ask& ask) {
  for (auto _ : state) {
    if (!ask()) return state.SkipWithError("wrong answer");
  }
  benchmark::DoNotOptimize(folder);
}

// ---- Existence and size

void existenceByAccess(benchmark::State& state) {
  const FullFolder folder(1);
  const std::string name = folder.name(0);
  measureQuestion(state, folder, [&] { return access(name.c_str(), F_OK) == 0; });
}
void existence(benchmark::State& state) {
  const FullFolder folder(1);
  const pfaOwner file(pfa_alloc_parsed(folder.name(0).c_str()));
  measureQuestion(state, folder, [&] { return pfa_access(file.get(), 0) != 0; });
}
void existenceOfEntry(benchmark::State& state) {
  const FullFolder folder(1);
  const btkFSEntry entry(folder.name(0).c_str());
  measureQuestion(state, folder, [&] { return entry.Exists(); });
}
BENCHMARK(existenceByAccess);
BENCHMARK(existence);
BENCHMARK(existenceOfEntry);

void sizeByStat(benchmark::State& state) {
  const FullFolder folder(1);
  const std::string name = folder.name(0);
  struct stat facts;
  measureQuestion(state, folder,
                  [&] { return stat(name.c_str(), &facts) == 0 && facts.st_size == 10; });
}
void size(benchmark::State& state) {
  const FullFolder folder(1);
  const pfaOwner file(pfa_alloc_parsed(folder.name(0).c_str()));
  int64_t bytes;
  measureQuestion(state, folder,
                  [&] { return pfa_get_file_size(file.get(), &bytes) == 0 && bytes == 10; });
}
void sizeOfEntry(benchmark::State& state) {
  const FullFolder folder(1);
  btkFSEntryInfo entry(folder.name(0).c_str());
  measureQuestion(state, folder, [&] { return entry.Refresh() && entry.GetSize() == 10; });
}
BENCHMARK(sizeByStat);
BENCHMARK(size);
BENCHMARK(sizeOfEntry);

// ---- Opening

void openByCall(benchmark::State& state) {
  const FullFolder folder(1);
  const std::string name = folder.name(0);
  measureQuestion(state, folder, [&] {
    FILE* const file = fopen(name.c_str(), "r");
    return file && fclose(file) == 0;
  });
}
void openFile(benchmark::State& state) {
  const FullFolder folder(1);
  const pfaOwner file(pfa_alloc_parsed(folder.name(0).c_str()));
  measureQuestion(state, folder, [&] {
    return pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb") == 0 && pfa_close(file.get()) == 0;
  });
}
BENCHMARK(openByCall);
BENCHMARK(openFile);

// ---- Whole folders

void listByCalls(benchmark::State& state) {
  const FullFolder folder(state.range(0));
  measureQuestion(state, folder, [&] {
    DIR* const entries = opendir(folder.path.c_str());
    int64_t count = -2;  // the folder itself and its parent
    while (readdir(entries)) count++;
    closedir(entries);
    return count == state.range(0);
  });
}
void list(benchmark::State& state) {
  const FullFolder folder(state.range(0));
  const pfaOwner dir(pfa_alloc_dir(folder.path.c_str()));
  measureQuestion(state, folder, [&] {
    if (pfa_open_dir(dir.get()) != 0) return false;
    pfaScratch entry;
    int64_t count = 0;
    while (pfa_read_dir_entry(dir.get(), &entry) == 0) count++;
    return pfa_close(dir.get()) == 0 && count == state.range(0);
  });
}

// Measures listing a folder with system calls, including the time and size of each file. The
// toolkit's lists contain these, too, so the comparison is fair.
void listWithFactsByCalls(benchmark::State& state) {
  const FullFolder folder(state.range(0));
  measureQuestion(state, folder, [&] {
    DIR* const entries = opendir(folder.path.c_str());
    int64_t count = -2;
    while (const dirent* entry = readdir(entries)) {
      struct stat facts;
      if (stat((folder.path + "/" + entry->d_name).c_str(), &facts) == 0) count++;
    }
    closedir(entries);
    return count == state.range(0);
  });
}
void listOfEntries(benchmark::State& state) {
  const FullFolder folder(state.range(0));
  const btkFSEntry entry(folder.path.c_str());
  measureQuestion(state, folder, [&] { return btkFSList(entry).GetCount() == state.range(0); });
}
BENCHMARK(listByCalls)->Arg(10)->Arg(1000);
BENCHMARK(list)->Arg(10)->Arg(1000);
BENCHMARK(listWithFactsByCalls)->Arg(10)->Arg(1000);
BENCHMARK(listOfEntries)->Arg(10)->Arg(1000);

// ---- Copying one file to many new names in a folder with other files

void copyByCalls(benchmark::State& state) {
  const FullFolder folder(state.range(0));
  int64_t next = state.range(0);
  measureQuestion(state, folder, [&] {
    DIR* const entries = opendir(folder.path.c_str());
    for (const dirent* entry = readdir(entries); entry;) entry = readdir(entries);
    closedir(entries);
    return std::filesystem::copy_file(folder.name(0), folder.name(next++));
  });
}
void copy(benchmark::State& state) {
  const FullFolder folder(state.range(0));
  int64_t next = state.range(0);
  const pfaOwner from(pfa_alloc_parsed(folder.name(0).c_str()));
  measureQuestion(state, folder, [&] {
    const pfaOwner to(pfa_alloc_parsed(folder.name(next++).c_str()));
    return pfa_copy_file(false, from.get(), PFA_AS_NAMED, to.get(), PFA_AS_NAMED) == 0;
  });
}
void copyOfEntry(benchmark::State& state) {
  const FullFolder folder(state.range(0));
  int64_t next = state.range(0);
  btkFSEntry from(folder.name(0).c_str());
  measureQuestion(state, folder,
                  [&] { return from.CopyTo(btkFSEntry(folder.name(next++).c_str())); });
}
// The number of iterations is fixed, since each one adds a file to the folder.
BENCHMARK(copyByCalls)->Arg(100)->Arg(10000)->Iterations(500)->Unit(benchmark::kMicrosecond);
BENCHMARK(copy)->Arg(100)->Arg(10000)->Iterations(500)->Unit(benchmark::kMicrosecond);
BENCHMARK(copyOfEntry)->Arg(100)->Arg(10000)->Iterations(500)->Unit(benchmark::kMicrosecond);

}  // namespace

int main(int argc, char** argv) {
  return runWithRatios(argc, argv,
                       {{"existence", "existenceByAccess", 2},
                        {"size", "sizeByStat", 2},
                        {"openFile", "openByCall", 1.5},
                        {"list", "listByCalls", 1.5},
                        {"listOfEntries", "listWithFactsByCalls", 1.5},
                        {"copy", "copyByCalls", 2},
                        {"copyOfEntry", "copyByCalls", 2}});
}
