// How memory is used: what the memory debugger (debugger.h) watches, by owner, and all blocks by their size.
#pragma once

#include <cstdint>
#include <cstdio>
#include <vector>

// ---- By owner, with the pooled memory set

// "memowner.dat" in the current folder: for each owner and application name the latest request, the bytes, the
// blocks and the names.
void debugmem_write_owner_report();
// That, the files of debugmem_write_all, and "unreleased.memory", which the next run leaves alone.
void debugmem_save_reports();

// "on", "f" (off), "c" (check), "r" (what isn't released), "s" (owners), "u" (use application names). The first
// letters count, anything else does nothing.
void memmgr_debug_command(const char* text);

// ---- By size: the blocks that the memory debugger watches
//
//   debugmem_start_default();
//   memstat_increment_report(nullptr);  // prints what there is, and each further one what has changed since the last

// On standard output without a stream. They answer 0, or memmgr_style() when nothing is printed: the plain memory set
// has no debugger.
int32_t memstat_report(FILE* stream);
int32_t memstat_increment_report(FILE* stream);
int32_t memstat_report_last(FILE* stream);  // all that the last increment report saw

struct btkUsageRow {
  int32_t size, count, bytes;
};

struct btkUsageTable {
  std::vector<btkUsageRow> rows;
  btkUsageRow other;  // sizes that came when there were 1,023
};

// Totals are bytes. Differences of two may be negative.
struct btkMemoryUsage {
  btkUsageTable blocks;
  int32_t blockBytes, blockOverhead;
  int32_t overheadOfArrays, overheadOfItems;  // parts of it
  btkUsageTable arrays;                       // by the size of an element
  int32_t arrayBytes, arrayOverhead;
  int32_t emptyArrays;
  int32_t reservedBytes;  // for arrays to grow
  btkUsageTable items;    // of pools for small blocks
  int32_t itemBytes, itemOverhead;
};

struct btkBlockUse {
  int32_t size, overhead;
  bool isItem;
  int32_t elementSize, count, capacity;  // elementSize is 0 unless it is an array
};
int32_t memstat_collect(btkMemoryUsage* usage);         // 0
int32_t memstat_collect_sorted(btkMemoryUsage* usage);  // the largest sizes first
void memstat_add(btkMemoryUsage* usage, const btkBlockUse& block);
void memstat_sort_rows(btkUsageTable* table);  // the largest size first
// Of sorted tables. Sizes whose bytes are the same are left out.
btkMemoryUsage memstat_diff(const btkMemoryUsage& now, const btkMemoryUsage& before);
void memstat_print(FILE* stream, const btkMemoryUsage& usage);
