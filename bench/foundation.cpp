// Compares containers and file streams of the foundation with those of the standard library and
// zlib.
//
// Compare "…/ours" with "…/theirs" from the same run: "ours" should take at most 1.5 times as long,
// and the foundation's memory pool should be faster than malloc. The time to search for a missing
// name must not grow with the size of the folder. Opening the next log may take half a microsecond
// for each old one.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <random>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/dfu/file.h"
#include "foundation/dpg/hash.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table.h"
#include "platform/plat/path.h"
#include "platform/plat/test_folder.h"

namespace {

constexpr int kKeys = 10000;
// Slightly more than kKeys, so there is about one key per bucket, and the standard map need not
// rehash while it is filled.
constexpr uint32_t kBuckets = 10007;

// Returns names like those of the parts in a large assembly, in random order.
const std::vector<std::string>& names() {
  static const std::vector<std::string> list = [] {
    std::mt19937 random(1);
    std::vector<std::string> made;
    for (int i = 0; i < kKeys; i++) {
      // The index at the end keeps the names distinct even if a random number occurs twice. The
      // fixed seed makes them the same in every run.
      made.push_back("part_" + std::to_string(random() % 1000000) + "_" + std::to_string(i) +
                     ".prt");
    }
    return made;
  }();
  return list;
}

// Returns the names for which the containers are searched: the same texts as names(), but at other
// addresses and in another order.
const std::vector<std::string>& sought() {
  static const std::vector<std::string> list = [] {
    // Copying the strings gives them new addresses, so a search has to compare the characters.
    // Shuffling keeps it from following the order in which the names were added.
    std::vector<std::string> copy = names();
    std::shuffle(copy.begin(), copy.end(), std::mt19937(2));
    return copy;
  }();
  return list;
}

const std::vector<uint64_t>& soughtNumbers() {
  static const std::vector<uint64_t> list = [] {
    std::vector<uint64_t> made;
    // These must be exactly the keys that the two benchmarks for numbers add, since the search in
    // the standard map uses its result without checking for a miss. The first is 7919 and the last
    // 79190000.
    for (uint64_t i = 1; i <= kKeys; i++) made.push_back(i * 7919);
    std::shuffle(made.begin(), made.end(), std::mt19937(3));
    return made;
  }();
  return list;
}

// Reports the throughput in items, where `items` is the number handled in one pass of the loop.
// Call it after the loop, when the number of iterations is final.
void count(benchmark::State& state, int64_t items) {
  state.SetItemsProcessed(state.iterations() * items);
}

// ---- Hash table

void hashFillOurs(benchmark::State& state) {
  for (auto _ : state) {
    // Creating and freeing the table belong to the measured time, as do the constructor and
    // destructor of the map in hashFillTheirs. The table's own address serves as the value for
    // each name, since the value does not matter here.
    dpgHash* table = dpgHashCreate(kBuckets, dpgHashString, dpgHashCompareString);
    for (const std::string& name : names()) dpgHashAdd(table, name.c_str(), table);
    dpgHashFree(table);
  }
  count(state, kKeys);
}
BENCHMARK(hashFillOurs)->Name("hash fill/ours");

void hashFillTheirs(benchmark::State& state) {
  for (auto _ : state) {
    std::unordered_map<std::string, void*> table(kBuckets);
    // Passing c_str() makes the map determine the length and build a string, so it starts from the
    // same plain C string as the other table.
    for (const std::string& name : names()) table.emplace(name.c_str(), &table);
    benchmark::DoNotOptimize(table);
  }
  count(state, kKeys);
}
BENCHMARK(hashFillTheirs)->Name("hash fill/theirs");

void hashFindOurs(benchmark::State& state) {
  dpgHash* table = dpgHashCreate(kBuckets, dpgHashString, dpgHashCompareString);
  // The table is filled before the loop and freed after it, so only the searches are timed.
  for (const std::string& name : names()) dpgHashAdd(table, name.c_str(), table);
  for (auto _ : state) {
    for (const std::string& name : sought()) {
      benchmark::DoNotOptimize(dpgHashFind(table, name.c_str()));
    }
  }
  dpgHashFree(table);
  count(state, kKeys);
}
BENCHMARK(hashFindOurs)->Name("hash find/ours");

void hashFindTheirs(benchmark::State& state) {
  std::unordered_map<std::string, void*> table(kBuckets);
  for (const std::string& name : names()) table.emplace(name.c_str(), &table);
  for (auto _ : state) {
    for (const std::string& name : sought()) {
      // Reading `second` without a check is valid only because sought() contains the same names as
      // names().
      benchmark::DoNotOptimize(table.find(name.c_str())->second);
    }
  }
  count(state, kKeys);
}
BENCHMARK(hashFindTheirs)->Name("hash find/theirs");

void hashNumbersOurs(benchmark::State& state) {
  dpgHash* table = dpgHashCreate(kBuckets, dpgHashInt, dpgHashCompareInt);
  // Uses the same formula as soughtNumbers(). If one changes, the other must, too.
  for (uint64_t i = 1; i <= kKeys; i++) dpgHashAdd(table, dpgHashIntKey(i * 7919), table);
  for (auto _ : state) {
    for (uint64_t number : soughtNumbers()) {
      benchmark::DoNotOptimize(dpgHashFind(table, dpgHashIntKey(number)));
    }
  }
  dpgHashFree(table);
  count(state, kKeys);
}
BENCHMARK(hashNumbersOurs)->Name("hash find numbers/ours");

void hashNumbersTheirs(benchmark::State& state) {
  std::unordered_map<uint64_t, void*> table(kBuckets);
  for (uint64_t i = 1; i <= kKeys; i++) table.emplace(i * 7919, &table);
  for (auto _ : state) {
    for (uint64_t number : soughtNumbers()) {
      benchmark::DoNotOptimize(table.find(number)->second);
    }
  }
  count(state, kKeys);
}
BENCHMARK(hashNumbersTheirs)->Name("hash find numbers/theirs");

// ---- Shared strings: new ones, and existing ones

void stringsNewOurs(benchmark::State& state) {
  for (auto _ : state) {
    for (const std::string& name : names()) benchmark::DoNotOptimize(dpgStringShare(name.c_str()));
    // Each pass needs names that are new to the string table, so it is purged in between, while
    // the clock stands still. Otherwise, later passes would measure the same as stringsAgainOurs.
    state.PauseTiming();
    dpgPurge();
    state.ResumeTiming();
  }
  count(state, kKeys);
}
BENCHMARK(stringsNewOurs)->Name("strings new/ours");

void stringsNewTheirs(benchmark::State& state) {
  for (auto _ : state) {
    // Has many more buckets than there are keys, so filling the set causes no rehash.
    std::unordered_set<std::string> strings(49157);
    for (const std::string& name : names()) {
      benchmark::DoNotOptimize(strings.emplace(name.c_str()).first->c_str());
    }
    state.PauseTiming();
    // Releases the strings while the clock stands still, like the purge in stringsNewOurs. Only
    // the destruction of the empty set is still timed.
    strings.clear();
    state.ResumeTiming();
  }
  count(state, kKeys);
}
BENCHMARK(stringsNewTheirs)->Name("strings new/theirs");

void stringsAgainOurs(benchmark::State& state) {
  // Shares each name once beforehand, so that the loop only meets existing strings.
  for (const std::string& name : names()) dpgStringShare(name.c_str());
  for (auto _ : state) {
    for (const std::string& name : sought()) benchmark::DoNotOptimize(dpgStringShare(name.c_str()));
  }
  // Keeps the names from still being shared when a later benchmark expects new ones.
  dpgPurge();
  count(state, kKeys);
}
BENCHMARK(stringsAgainOurs)->Name("strings again/ours");

void stringsAgainTheirs(benchmark::State& state) {
  std::unordered_set<std::string> strings(49157);
  for (const std::string& name : names()) strings.emplace(name.c_str());
  for (auto _ : state) {
    for (const std::string& name : sought()) {
      // For an existing text, emplace() leaves the set unchanged and returns the element already
      // there, so this yields the shared characters as dpgStringShare() does.
      benchmark::DoNotOptimize(strings.emplace(name.c_str()).first->c_str());
    }
  }
  count(state, kKeys);
}
BENCHMARK(stringsAgainTheirs)->Name("strings again/theirs");

// ---- Small records: many are allocated, then released in another order

template <class Take, class Give>
void records(benchmark::State& state, Take take, Give give) {
  // The sizes are in words of 8 bytes, from 24 to 152 bytes. The index of a record determines its
  // size: record 7 has kWords[2], which is 8 words or 64 bytes.
  constexpr uint32_t kWords[] = {3, 5, 8, 12, 19};
  std::vector<int> order(kKeys);
  for (int i = 0; i < kKeys; i++) order[i] = i;
  // The order is shuffled once, outside the timed loop. Its fixed seed makes both allocators
  // release their records in the same order.
  std::shuffle(order.begin(), order.end(), std::mt19937(1));
  std::vector<void*> blocks(kKeys);
  for (auto _ : state) {
    for (int i = 0; i < kKeys; i++) {
      blocks[i] = take(kWords[i % 5]);
      *static_cast<int*>(blocks[i]) = i;
    }
    // Here `i` is the index of the record, not the position in the order, so each block is
    // released with the size with which it was allocated.
    for (int i : order) give(blocks[i], kWords[i % 5]);
  }
  count(state, kKeys);
}

void poolOurs(benchmark::State& state) {
  // The pool gets the size again on release, whereas free() needs only the address. That is why
  // `give` has a second parameter, which poolTheirs ignores.
  records(
      state, [](uint32_t words) { return dpgPoolAlloc(words, false); },
      [](void* block, uint32_t words) { dpgPoolFree(block, words); });
}
BENCHMARK(poolOurs)->Name("records/ours");

void poolTheirs(benchmark::State& state) {
  records(
      state, [](uint32_t words) { return malloc(words * 8); },
      [](void* block, uint32_t) { free(block); });
}
BENCHMARK(poolTheirs)->Name("records/theirs");

// ---- File streams

constexpr int kNumbers = 1 << 18;

// Returns numbers that can be compressed about as much as geometry, since their high bytes are
// similar.
const std::vector<int32_t>& numbers() {
  static const std::vector<int32_t> list = [] {
    std::mt19937 random(1);
    std::vector<int32_t> made;
    // The random part is below 5000, or 0x1388, so the upper two bytes are 0x3F00 in each number
    // and only the lower two vary.
    for (int i = 0; i < kNumbers; i++) made.push_back(0x3F000000 + random() % 5000);
    return made;
  }();
  return list;
}

struct TemporaryFile {
  TestFolder folder;
  // Is initialized from `folder`, which must therefore be declared first.
  std::string name = folder.path + "file";
};

// Measures writing a file of numbers with the file functions of src/foundation. Each call of
// dfuFileWrite writes `items` numbers. `flags` is 0 or DFU_COMPRESSED.
void writeOurs(benchmark::State& state, uint32_t flags, int items) {
  TemporaryFile temporary;
  for (auto _ : state) {
    // Each pass starts without the file, so it measures creating one and not overwriting the last.
    remove(temporary.name.c_str());
    dfuFile* file = dfuFileOpenWrite(temporary.name.c_str(), flags);
    // `items` must divide kNumbers, or the last call would read beyond the end of the list. With
    // 1024 items there are 256 calls, with 1 item 262144.
    for (int i = 0; i < kNumbers; i += items) dfuFileWrite(file, items, 4, &numbers()[i]);
    dfuFileClose(file);
  }
  // Counts the numbers before compression, about 1 MB in each pass, so the rates with and without
  // compression can be compared.
  state.SetBytesProcessed(state.iterations() * kNumbers * 4);
}

void writeTheirs(benchmark::State& state, int items) {
  TemporaryFile temporary;
  for (auto _ : state) {
    remove(temporary.name.c_str());
    FILE* file = fopen(temporary.name.c_str(), "wb");
    for (int i = 0; i < kNumbers; i += items) fwrite(&numbers()[i], 4, items, file);
    // Closing is part of the measured time, since it writes what is still in the buffer.
    fclose(file);
  }
  state.SetBytesProcessed(state.iterations() * kNumbers * 4);
}

void writeGzipTheirs(benchmark::State& state, int items) {
  TemporaryFile temporary;
  for (auto _ : state) {
    remove(temporary.name.c_str());
    gzFile file = gzopen(temporary.name.c_str(), "wb");
    // gzwrite() takes a length in bytes, hence the factor 4. The mode "wb" names no level, so zlib
    // uses its default.
    for (int i = 0; i < kNumbers; i += items) gzwrite(file, &numbers()[i], 4 * items);
    gzclose(file);
  }
  state.SetBytesProcessed(state.iterations() * kNumbers * 4);
}

// Writes all numbers with one call. Both sides of each reading benchmark use this function, so
// they read files with the same content, whichever library does the reading.
void store(const std::string& name, uint32_t flags) {
  dfuFile* file = dfuFileOpenWrite(name.c_str(), flags);
  dfuFileWrite(file, kNumbers, 4, numbers().data());
  dfuFileClose(file);
}

void readOurs(benchmark::State& state, uint32_t flags, int items) {
  TemporaryFile temporary;
  store(temporary.name, flags);
  std::vector<int32_t> buffer(items);
  for (auto _ : state) {
    // Each pass opens the file anew and reads to its end. The loop stops at the first result other
    // than 0, so `items` should divide kNumbers, as it does in the benchmarks below.
    dfuFile* file = dfuFileOpenRead(temporary.name.c_str(), nullptr, 0);
    while (dfuFileRead(file, items, 4, buffer.data()) == 0) benchmark::DoNotOptimize(buffer[0]);
    dfuFileClose(file);
  }
  state.SetBytesProcessed(state.iterations() * kNumbers * 4);
}

void readTheirs(benchmark::State& state, int items) {
  TemporaryFile temporary;
  store(temporary.name, 0);
  std::vector<int32_t> buffer(items);
  for (auto _ : state) {
    // fread() returns the number of items it has read, so this loop ends when nothing is left.
    FILE* file = fopen(temporary.name.c_str(), "rb");
    while (fread(buffer.data(), 4, items, file) > 0) benchmark::DoNotOptimize(buffer[0]);
    fclose(file);
  }
  state.SetBytesProcessed(state.iterations() * kNumbers * 4);
}

void readGzipTheirs(benchmark::State& state, int items) {
  TemporaryFile temporary;
  store(temporary.name, DFU_COMPRESSED);
  std::vector<int32_t> buffer(items);
  for (auto _ : state) {
    // gzread() returns bytes, 0 at the end and a negative number after an error. The comparison
    // with 0 ends the loop in both cases.
    gzFile file = gzopen(temporary.name.c_str(), "rb");
    while (gzread(file, buffer.data(), 4 * items) > 0) benchmark::DoNotOptimize(buffer[0]);
    gzclose(file);
  }
  state.SetBytesProcessed(state.iterations() * kNumbers * 4);
}

// The values after the label are passed on as further arguments, here no flags and one number per
// call. Name() replaces the label in the output, so both sides of a pair differ only in their
// ending.
BENCHMARK_CAPTURE(writeOurs, single, 0, 1)->Name("write numbers/ours");
BENCHMARK_CAPTURE(writeTheirs, single, 1)->Name("write numbers/theirs");
BENCHMARK_CAPTURE(writeOurs, blocks, 0, 1024)->Name("write blocks/ours");
BENCHMARK_CAPTURE(writeTheirs, blocks, 1024)->Name("write blocks/theirs");
BENCHMARK_CAPTURE(writeOurs, gzip, DFU_COMPRESSED, 1)->Name("write gzip numbers/ours");
BENCHMARK_CAPTURE(writeGzipTheirs, single, 1)->Name("write gzip numbers/theirs");
BENCHMARK_CAPTURE(readOurs, single, 0, 1)->Name("read numbers/ours");
BENCHMARK_CAPTURE(readTheirs, single, 1)->Name("read numbers/theirs");
BENCHMARK_CAPTURE(readOurs, blocks, 0, 1024)->Name("read blocks/ours");
BENCHMARK_CAPTURE(readTheirs, blocks, 1024)->Name("read blocks/theirs");
BENCHMARK_CAPTURE(readOurs, gzip, DFU_COMPRESSED, 1)->Name("read gzip numbers/ours");
BENCHMARK_CAPTURE(readGzipTheirs, single, 1)->Name("read gzip numbers/theirs");
BENCHMARK_CAPTURE(readOurs, gzipBlocks, DFU_COMPRESSED, 1024)->Name("read gzip blocks/ours");
BENCHMARK_CAPTURE(readGzipTheirs, blocks, 1024)->Name("read gzip blocks/theirs");

// ---- Folders with many files

void missingName(benchmark::State& state) {
  const TestFolder folder;
  for (int64_t i = 0; i < state.range(0); i++) folder.write("part" + std::to_string(i), "");
  // Gives the folder a fixed time, the epoch of the file clock. This has to follow the writing,
  // since each new file changes the time of its folder.
  std::filesystem::last_write_time(folder.path, std::filesystem::file_time_type());
  // Makes each name a new one, so an answer remembered for one name cannot serve for the next.
  int next = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        plat::ExistingVersion(folder.path + "missing" + std::to_string(next++)));
  }
}
BENCHMARK(missingName)->Name("missing name")->Arg(100)->Arg(10000);

void nextLog(benchmark::State& state) {
  const TestFolder folder;
  // The old logs are numbered from 1 and begin with "run_", to match the path "run" that is opened
  // below.
  for (int64_t i = 1; i <= state.range(0); i++) {
    folder.write("run_" + std::to_string(i) + ".log", "");
  }
  for (auto _ : state) dpgLogFileOpen((folder.path + "run").c_str(), DPG_LOG_NUMBERED);
  // Comes after the timed loop but before `folder` goes out of scope.
  dpgLogFileOpen(nullptr, 0);
}
BENCHMARK(nextLog)->Name("next log")->Arg(100)->Arg(10000);

}  // namespace
