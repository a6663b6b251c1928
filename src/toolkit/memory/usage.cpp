/*
 * Turns the memory debugger's live blocks into two kinds of reports: a file that sums them by
 * owner, and printed tables that sum them by size. For the tables, memstat_collect describes each
 * block with useOf and adds it to a btkMemoryUsage, which memstat_print writes. An increment
 * report subtracts the measurement that the previous one left in lastUsage. That subtraction walks
 * two tables side by side and needs both sorted by size, so it starts from memstat_collect_sorted.
 * Code that walks the blocks calls btkDebuggerPrepare first and then holds an ArenaLock until it
 * is done.
 */
#include "toolkit/memory/usage.h"

#include <algorithm>
#include <utility>

#include "platform/plat/file.h"
#include "platform/plat/lasting.h"
#include "toolkit/memory/app_names.h"
#include "toolkit/memory/array.h"
#include "toolkit/memory/debugger_record.h"
#include "toolkit/memory/pooled.h"
#include "toolkit/runtime/streams.h"

// ---- By owner

namespace {

constexpr const char* kOwnerFile = "memowner.dat";

}  // namespace

// Sorts the live blocks so that each group lies side by side, then writes a paragraph where a
// group ends. If the file can't be opened, nothing is written and the caller isn't told.
void debugmem_write_owner_report() {
  if (!btkDebuggerPrepare()) return;
  // Held to the end of the function, because `live` has pointers to the debugger's records, which
  // are read up to the last paragraph.
  const pooled::ArenaLock lock;
  std::vector<btkWatchedBlock*> live = debugmem_collect_live_slots();
  // The loop below compares only neighbours. This order must therefore keep blocks together that
  // debugmem_compare_slots calls equal, or an owner would get several paragraphs.
  std::sort(live.begin(), live.end(), [](btkWatchedBlock* a, btkWatchedBlock* b) {
    return debugmem_compare_for_report(a, b) < 0;
  });
  FILE* file = fopen(kOwnerFile, "w");
  if (!file) return;
  for (size_t i = 0, first = 0; i < live.size(); i++) {
    // Skips ahead until `i` is the last block of the group that began at `first`. If blocks 0 to 2
    // form a group and have 16, 32 and 48 bytes, only i = 2 gets past this line: the sum is 96,
    // the count is 2 + 1 - 0 = 3, and the next group begins at 3.
    if (i + 1 < live.size() && debugmem_compare_slots(live[i], live[i + 1]) == 0) continue;
    uint64_t size = 0;
    for (size_t each = first; each <= i; each++) size += live[each]->size;
    fprintf(file, "\n%s %u %llu %zu\n", live[i]->owner->name.c_str(), live[i]->request,
            static_cast<unsigned long long>(size), i + 1 - first);
    btkPrintTrackers(file, live[i]);
    first = i + 1;
  }
  fclose(file);
}

// The copy must come last, since it reads the file that debugmem_write_owner_report has just
// closed.
void debugmem_save_reports() {
  if (!btkDebuggerPrepare()) return;
  debugmem_write_all();
  debugmem_write_owner_report();
  plat::CopyFile(kOwnerFile, "unreleased.memory");
}

void memmgr_debug_command(const char* text) {
  if (!text) return;
  switch (text[0]) {
    case 'o':
      // The second letter matters only here. "off" also begins with an o and does nothing; it
      // takes "f" to stop the debugger.
      if (text[1] == 'n') debugmem_start_default();
      break;
    case 'f':
      debugmem_stop_all();
      break;
    case 'c':
      memmgr_check_pools();
      break;
    case 'r':
      debugmem_write_all();
      break;
    case 's':
      debugmem_write_owner_report();
      break;
    case 'u':
      appname_enable();
      break;
  }
}

// ---- By size

namespace {

constexpr size_t kMostRows = 1023;

// Counts one block in the row for its size, and adds that row when the size is new. Each size has
// one row at most, but rows are in the order in which sizes turn up, not sorted.
void addTo(btkUsageTable* table, int32_t size, int32_t bytes) {
  auto row = std::find_if(table->rows.begin(), table->rows.end(),
                          [size](const btkUsageRow& each) { return each.size == size; });
  if (row == table->rows.end() && table->rows.size() < kMostRows) {
    // Takes the iterator that insert returns, because the old one is invalid once the vector has
    // grown. If the table is full, `row` stays at the end and the block is counted in `other`.
    row = table->rows.insert(row, {size, 0, 0});
  }
  btkUsageRow* found = row == table->rows.end() ? &table->other : &*row;
  found->count++;
  found->bytes += bytes;
}

btkUsageRow difference(const btkUsageRow& now, const btkUsageRow& before) {
  return {now.size, now.count - before.count, now.bytes - before.bytes};
}

// Merges two tables whose rows go from the largest size to the smallest. With sizes 64 and 16 now,
// and 32 and 16 before, 64 is new, 32 is gone and 16 is in both. Each round moves on in at least
// one table, and in both if the sizes are equal.
btkUsageTable difference(const btkUsageTable& now, const btkUsageTable& before) {
  btkUsageTable result = {{}, difference(now.other, before.other)};
  auto a = now.rows.begin();
  auto b = before.rows.begin();
  while (a != now.rows.end() || b != before.rows.end()) {
    const bool isNew = b == before.rows.end() || (a != now.rows.end() && a->size > b->size);
    const bool isGone = a == now.rows.end() || (b != before.rows.end() && b->size > a->size);
    // A size that is gone is subtracted from a row of zeros: 3 blocks with 96 bytes become a count
    // of -3 and -96 bytes.
    btkUsageRow row = isNew ? *a : isGone ? difference({b->size, 0, 0}, *b) : difference(*a, *b);
    if (isNew || isGone || row.bytes != 0) result.rows.push_back(row);
    if (!isGone) ++a;
    if (!isNew) ++b;
  }
  return result;
}

// Includes the blocks in `other`, so the result can be more than the rows add up to.
int32_t countOf(const btkUsageTable& table) {
  int32_t count = table.other.count;
  for (const btkUsageRow& row : table.rows) count += row.count;
  return count;
}

void printRows(FILE* stream, const btkUsageTable& table) {
  for (const btkUsageRow& row : table.rows) {
    fprintf(stream, "|%10d |%10d |%10d |\n", row.size, row.count, row.bytes);
  }
}

void printBlocks(FILE* stream, const btkMemoryUsage& usage) {
  const btkUsageTable& blocks = usage.blocks;
  fprintf(stream, "\n ** Getmem (!xarray & !clump) memory blocks **\n");
  fprintf(stream, "|%10s |%10s |%10s |\n", "  SIZE    ", "   COUNT  ", "   BYTES  ");
  printRows(stream, blocks);
  if (blocks.other.bytes) {
    fprintf(stream, "|%10s |%10d |%10d |\n", "  other   ", blocks.other.count, blocks.other.bytes);
  }
  fprintf(stream, " %d objects of %zu sizes tracked.\n", countOf(blocks), blocks.rows.size());
  fprintf(stream, " ** Subcategory total - %d bytes; Overhead - %d bytes. **\n", usage.blockBytes,
          usage.blockOverhead);
  fprintf(stream, " **   %d bytes of getmem overhead are caused by xarrays\n",
          usage.overheadOfArrays);
  fprintf(stream, " **   %d bytes of getmem overhead are caused by clumps\n",
          usage.overheadOfItems);
}

void printArrays(FILE* stream, const btkMemoryUsage& usage) {
  const btkUsageTable& arrays = usage.arrays;
  fprintf(stream, "\n ** Xarray memory usage\n");
  fprintf(stream, "|%10s |%10s |%10s |%10s |\n", " OBJ_SIZE ", " N_ARRAYS ", "DATA_BYTES",
          " OBJinARR ");
  for (const btkUsageRow& row : arrays.rows) {
    // The average number of elements in an array: 2 arrays of 8-byte elements with 48 bytes of
    // data give 48 / 8 / 2 = 3. In a difference the count can be 0 while the bytes have changed,
    // hence the check.
    const double perArray = row.count ? double(row.bytes) / row.size / row.count : 0;
    fprintf(stream, "|%10d |%10d |%10d| %10g |\n", row.size, row.count, row.bytes, perArray);
  }
  // Tests the count, unlike printBlocks, because arrays without elements have no bytes of data but
  // should still show up.
  if (arrays.other.count) {
    fprintf(stream, "|%10s |%10d |%10d %s |\n", "  other   ", arrays.other.count,
            arrays.other.bytes, " ");
  }
  fprintf(stream, " %d xarrays of %zu object sizes tracked.\n", countOf(arrays),
          arrays.rows.size());
  fprintf(stream, " Total memory used by valid data in xarrays: %d bytes\n", usage.arrayBytes);
  fprintf(stream, " Additional memory reserved for xarray expansions: %d bytes\n",
          usage.reservedBytes);
  fprintf(stream, " %d expandable arrays are empty\n", usage.emptyArrays);
  fprintf(stream, " Overhead imposed by xarrays - %d bytes\n", usage.arrayOverhead);
}

void printItems(FILE* stream, const btkMemoryUsage& usage) {
  fprintf(stream, "\n ** Clump memory usage\n");
  fprintf(stream, "|%10s |%10s |%10s |\n", " OBJ_SIZE ", " N_OBJECT ", "DATA_BYTES");
  printRows(stream, usage.items);
  fprintf(stream, " %d objects in clumps of %zu object sizes tracked.\n", countOf(usage.items),
          usage.items.rows.size());
  fprintf(stream, " Total useful memory in clumps %d bytes\n", usage.itemBytes);
  fprintf(stream, " Total clump overhead is %d bytes\n", usage.itemOverhead);
  if (usage.itemOverhead < 0) {
    fprintf(stream, "%5s A negative value of clump overhead indicates overhead reduction\n", " ");
  }
}

}  // namespace

// Splits an array's block into three parts that add up to its size. A block of 120 bytes with 5
// elements of 12 bytes and a capacity of 8 has 60 bytes of data, 36 reserved and 120 - 96 = 24 of
// overhead. An array is counted as such even if it is an item of a pool.
void memstat_add(btkMemoryUsage* usage, const btkBlockUse& block) {
  usage->blockOverhead += block.overhead;
  if (block.elementSize) {
    const int32_t bytes = block.elementSize * block.count;
    const int32_t room = block.elementSize * block.capacity;
    usage->overheadOfArrays += block.overhead;
    usage->arrayOverhead += block.size - room;
    usage->reservedBytes += room - bytes;
    usage->emptyArrays += block.count == 0;
    usage->arrayBytes += bytes;
    addTo(&usage->arrays, block.elementSize, bytes);
  } else if (block.isItem) {
    // Adds only the overhead. The item's size is added by memstat_collect, so other callers must
    // do that themselves.
    usage->overheadOfItems += block.overhead;
  } else {
    usage->blockBytes += block.size;
    addTo(&usage->blocks, block.size, block.size);
  }
}

void memstat_sort_rows(btkUsageTable* table) {
  std::sort(table->rows.begin(), table->rows.end(),
            [](const btkUsageRow& a, const btkUsageRow& b) { return a.size > b.size; });
}

btkMemoryUsage memstat_diff(const btkMemoryUsage& now, const btkMemoryUsage& before) {
  btkMemoryUsage result = now;
  for (btkUsageTable btkMemoryUsage::*table :
       {&btkMemoryUsage::blocks, &btkMemoryUsage::arrays, &btkMemoryUsage::items}) {
    result.*table = difference(now.*table, before.*table);
  }
  // Starting from a copy of `now`, each total has to be listed here to become a difference. One
  // that is left out would keep its full value.
  for (int32_t btkMemoryUsage::*total :
       {&btkMemoryUsage::blockBytes, &btkMemoryUsage::blockOverhead,
        &btkMemoryUsage::overheadOfArrays, &btkMemoryUsage::overheadOfItems,
        &btkMemoryUsage::arrayBytes, &btkMemoryUsage::arrayOverhead, &btkMemoryUsage::emptyArrays,
        &btkMemoryUsage::reservedBytes, &btkMemoryUsage::itemBytes,
        &btkMemoryUsage::itemOverhead}) {
    result.*total -= before.*total;
  }
  return result;
}

void memstat_print(FILE* stream, const btkMemoryUsage& usage) {
  fprintf(stream, "\n ************* Memory usage statistics ******** \n");
  printBlocks(stream, usage);
  printArrays(stream, usage);
  printItems(stream, usage);
  // overheadOfArrays and overheadOfItems stay out of these sums, since blockOverhead has them
  // already and they would count twice.
  const int32_t useful = usage.blockBytes + usage.arrayBytes + usage.itemBytes;
  const int32_t overhead =
      usage.blockOverhead + usage.reservedBytes + usage.arrayOverhead + usage.itemOverhead;
  fprintf(stream, "\n ** Memory usage summary: \n");
  fprintf(stream, " %10s useful = %d + %d + %d = %d\n", " ", usage.blockBytes, usage.arrayBytes,
          usage.itemBytes, useful);
  fprintf(stream, " %10s overhead = %d + %d + %d + %d = %d\n", " ", usage.blockOverhead,
          usage.reservedBytes, usage.arrayOverhead, usage.itemOverhead, overhead);
  fprintf(stream, " %10s total = %d + %d = %d\n", " ", useful, overhead, useful + overhead);
  fprintf(stream, "\n ********************************************** \n");
}

// ---- Collecting the blocks in use

namespace {

// Describes a block: its size, and whether it is an item of a pool or a growing array. It counts as
// an array if it begins with an array's header whose capacity fits the size of the block.
btkBlockUse useOf(void* block) {
  const bool isItem = pooled::kindOf(block) == pooled::ITEM_USED;
  constexpr int32_t kInFrontOfItem = 8, kInFrontOfBlock = 16;
  const auto size = static_cast<int32_t>(getmem_size(block));
  btkBlockUse use = {size, isItem ? kInFrontOfItem : kInFrontOfBlock, isItem, 0, 0, 0};
  btkXarHeader header = {};
  // Too small for a header, so copying one would read past the end of the block.
  if (size < static_cast<int32_t>(sizeof(header))) return use;
  memcpy(&header, block, sizeof(header));
  // The block can hold arbitrary data, so the fields must agree with each other and with the
  // block's size. The product is computed in 64 bits, because such data could overflow 32. A size
  // above 0 also keeps the division below valid.
  const bool isArray = header.tag == 'I' && header.size > 0 && header.count >= 0 &&
                       header.capacity + sizeof(header) == static_cast<uint32_t>(size) &&
                       uint64_t{header.size} * header.count <= header.capacity;
  if (isArray) {
    use.elementSize = header.size;
    use.count = header.count;
    // The header gives the capacity in bytes. 100 bytes for elements of 12 make 8 elements, and
    // the 4 bytes left over end up in arrayOverhead.
    use.capacity = static_cast<int32_t>(header.capacity / header.size);
  }
  return use;
}

// The sorted measurement of the latest increment report, in full and not as a difference.
// memstat_report leaves it alone, so it doesn't affect what the next increment is compared with.
plat::Lasting<btkMemoryUsage> lastUsage;
bool hasLastUsage = false;

void printReport(FILE* stream, const char* title, const btkMemoryUsage& usage) {
  if (!stream) stream = btk_stdout();
  fprintf(stream, " *** MEMORY USAGE %s REPORT *** \n", title);
  memstat_print(stream, usage);
}

}  // namespace

int32_t memstat_collect(btkMemoryUsage* usage) {
  *usage = {};
  if (!btkDebuggerPrepare()) return 0;
  // Needed for the whole loop, since useOf reads the contents of blocks that must not be freed
  // meanwhile.
  const pooled::ArenaLock lock;
  for (const btkWatchedBlock* watched : debugmem_collect_live_slots()) {
    const btkBlockUse use = useOf(watched->block);
    memstat_add(usage, use);
    // Makes the same choice as memstat_add: an item that holds an array was counted there as an
    // array, and must not be counted again.
    if (!use.isItem || use.elementSize) continue;
    addTo(&usage->items, use.size, use.size);
    usage->itemBytes += use.size;
  }
  return 0;
}

int32_t memstat_collect_sorted(btkMemoryUsage* usage) {
  const int32_t status = memstat_collect(usage);
  for (btkUsageTable* table : {&usage->blocks, &usage->arrays, &usage->items}) {
    memstat_sort_rows(table);
  }
  return status;
}

int32_t memstat_report(FILE* stream) {
  if (!btkDebuggerPrepare()) return memmgr_style();
  btkMemoryUsage usage;
  memstat_collect(&usage);
  printReport(stream, "STATISTICS", usage);
  return 0;
}

int32_t memstat_increment_report(FILE* stream) {
  if (!btkDebuggerPrepare()) return memmgr_style();
  btkMemoryUsage now;
  memstat_collect_sorted(&now);
  // Has to come before the move below, which replaces the earlier measurement and empties `now`.
  printReport(stream, "INCREMENT", hasLastUsage ? memstat_diff(now, *lastUsage) : now);
  *lastUsage = std::move(now);
  hasLastUsage = true;
  return 0;
}

int32_t memstat_report_last(FILE* stream) {
  if (!btkDebuggerPrepare()) return memmgr_style();
  printReport(stream, "STATISTICS", *lastUsage);
  return 0;
}
