// Reports about memory in use: watched blocks (debugger.h) by owner, and by size. Only programs
// outside the repository use this header.
#pragma once

#include <cstdint>
#include <cstdio>
#include <vector>

// ---- By owner. Only with the pooled memory set

// Writes the file "memowner.dat" in the current folder, which tells who uses memory. An owner is
// the name that the program gives when it allocates a block. The file has a paragraph for each
// owner and application name (app_names.h): the owner's latest request, the number of bytes and of
// blocks, and the names.
void debugmem_write_owner_report();
// Writes all reports about the blocks in use: "memowner.dat", a file such as "memmgr0.dat" for each
// arena, which is a group of blocks (debugmem_write_all), and "unreleased.memory", a copy of
// "memowner.dat" that the next run doesn't overwrite.
void debugmem_save_reports();

// Controls the memory debugger by a command: "on", "f" (off), "c" (check), "r" (write the blocks in
// use), "s" (write the owner report) or "u" (record application names). Only the first letters
// count. Anything else does nothing.
void memmgr_debug_command(const char* text);

// Tell whether an id is in one of two lists. Nothing fills these lists, so the answer is always 0.
inline int32_t id_in_list_a(int32_t /*id*/) { return 0; }
inline int32_t id_in_list_b(int32_t /*id*/) { return 0; }

// ---- By size: the blocks that the memory debugger watches
//
// Example:
//
//   debugmem_start_default();
//   memstat_increment_report(nullptr);  // the first report has everything, later ones the changes

// Prints how much memory is in use, by the size of blocks. A null `stream` is standard output. This
// function and the next two return 0. If memory isn't pooled (memmgr.h), they print nothing and
// return 2.
int32_t memstat_report(FILE* stream);
int32_t memstat_increment_report(FILE* stream);
int32_t memstat_report_last(FILE* stream);  // the complete data of the last increment report

struct btkUsageRow {
  int32_t size, count, bytes;
};

struct btkUsageTable {
  std::vector<btkUsageRow> rows;
  btkUsageRow other;  // all other sizes, when there are already 1,023 rows
};

// The memory in use, by size. All totals are in bytes. They can be negative in the result of
// memstat_diff, which subtracts an earlier measurement from a later one.
struct btkMemoryUsage {
  btkUsageTable blocks;
  int32_t blockBytes, blockOverhead;
  int32_t overheadOfArrays, overheadOfItems;  // included in blockOverhead
  btkUsageTable arrays;                       // by element size
  int32_t arrayBytes, arrayOverhead;
  int32_t emptyArrays;
  int32_t reservedBytes;  // memory into which arrays can still grow
  btkUsageTable items;    // items of the pools for small blocks
  int32_t itemBytes, itemOverhead;
};

struct btkBlockUse {
  int32_t size, overhead;
  bool isItem;
  int32_t elementSize, count, capacity;  // elementSize is 0 if the block isn't an array
};
int32_t memstat_collect(btkMemoryUsage* usage);         // returns 0
int32_t memstat_collect_sorted(btkMemoryUsage* usage);  // returns 0; the largest sizes come first
void memstat_add(btkMemoryUsage* usage, const btkBlockUse& block);
void memstat_sort_rows(btkUsageTable* table);  // the largest size first
// Returns how the memory in use has changed between two measurements: `now` minus `before`. The
// tables of both must be sorted (memstat_sort_rows). The result has no rows for sizes of
// which as many bytes are in use as before.
btkMemoryUsage memstat_diff(const btkMemoryUsage& now, const btkMemoryUsage& before);
void memstat_print(FILE* stream, const btkMemoryUsage& usage);
