/*
 * Checks the leak files, the reports by owner name and the usage statistics, mostly by comparing
 * them with exact text. A Watch switches the debugger on in an empty temporary folder and discards
 * its records at the end, so request numbers start from 0 in each test that uses one. Tests that
 * leave traces in the whole process are disabled here, and a partner test runs them in a child
 * process and examines the output. The Pooled tests need a working debugger, whereas the Plain
 * test expects that nothing is watched or written.
 */
#include "toolkit/memory/debugger.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "platform/plat/test_folder.h"
#include "toolkit/memory/app_names.h"
#include "toolkit/memory/array.h"
#include "toolkit/memory/report.h"
#include "toolkit/memory/usage.h"
#include "toolkit/test_child.h"

namespace {

// Watches the blocks that a test allocates. The debugger's files are written to a temporary folder.
struct Watch {
  explicit Watch(const std::string& knownLeaks = "") : before(std::filesystem::current_path()) {
    std::filesystem::current_path(folder.path);
    // The file must be there before debugmem_on, because the debugger reads it when it gets its
    // index and not again later.
    if (!knownLeaks.empty()) folder.write("memmgr0.dat", knownLeaks);
    debugmem_on();
  }
  ~Watch() {
    // Without this, the next Watch would find the old debugger, with its counts, and its file of
    // known leaks would not be read. The destructor's body runs before `folder` is destroyed, so
    // the process has left the folder by then.
    debugmem_end_all();
    std::filesystem::current_path(before);
  }

  TestFolder folder;
  std::filesystem::path before;
};

// Builds one line of a leak file: ("viewer", 2, 24) gives "viewer 0 2 24". The 0 is the number of
// the first thread that had a block watched, which is expected to be the one that runs the tests.
std::string line(const char* owner, uint32_t request, uint32_t size) {
  return std::string(owner) + " 0 " + std::to_string(request) + " " + std::to_string(size) + "\n";
}

// Calls the hook directly, without the memory manager, so that one real block can have several
// records.
uint32_t take(btkMemoryHooks* hooks, void* block, const char* owner) {
  return debugmem_alloc(memmgr_master_arena(), hooks, block, owner);
}

btkMemoryHooks* hooksOf(btkArena* arena) {
  btkMemoryHooks** hooks = nullptr;
  memmgr_debug_hooks(arena, &hooks);
  return hooks ? *hooks : nullptr;
}

// After random allocations, the file must list exactly the blocks that weren't freed.
TEST(Pooled, DebuggerFindsWhatIsNeverFreed) {
  const Watch watch;
  btkPool* pool = pool_create(40, 0, 0);
  struct Block {
    void* data;
    uint32_t size;
    bool isItem;
  };
  // The descending order is also that of the file, so the expected text can be built in one pass.
  std::map<uint32_t, Block, std::greater<>> live;  // key: number of the request, the latest first
  // The fixed seed gives the same steps in each run.
  std::mt19937 random(1);
  // Mirrors the debugger's own counter, so it must go up once for each block, pool item and move.
  uint32_t requests = 0;
  // Needs at least one live block. The choice of `action` ensures this by allocating when there is
  // none.
  const auto any = [&] { return std::next(live.begin(), random() % live.size()); };
  for (int step = 0; step < 3000; step++) {
    // Blocks of this size are too large for a pool, so moving them makes two requests.
    const uint32_t size = 1032 + 8 * (random() % 50);
    // Of six equally likely values, two allocate a block, one takes a pool item, two free
    // something and one moves a block.
    const auto action = live.empty() ? 0 : random() % 6;
    if (action < 2) {
      live[requests++] = {getmem(size), size, false};
    } else if (action == 2) {
      live[requests++] = {pool_getmem(pool), 40, true};
    } else if (action < 5) {
      const auto block = any();
      freemem(block->second.data);
      live.erase(block);
    } else {
      const auto block = any();
      // Pool items aren't moved, and a move to the same size is left out. Neither uses up a
      // request number.
      if (block->second.isItem || block->second.size == size) continue;
      const Block moved = {relocmem(block->second.data, size), size, false};
      live.erase(block);
      live[requests++] = moved;
    }
  }
  debugmem_off();
  // Allocated after watching has stopped, so it must not appear in the file.
  void* later = getmem(8);
  debugmem_write_all();
  std::string expected;
  for (const auto& [request, block] : live) expected += line("-", request, block.size);
  EXPECT_EQ(watch.folder.read("memmgr0.dat"), expected);

  // These blocks were recorded while watching was on. Freeing them must remove their records
  // although it is off now, which leaves the file empty.
  for (const auto& [request, block] : live) freemem(block.data);
  freemem(later);
  debugmem_write_all();
  EXPECT_EQ(watch.folder.read("memmgr0.dat"), "");
  pool_destroy(pool);
}

// Global, so that the callback can reach it without a capture.
std::vector<void*> notReleased;

TEST(Pooled, DebuggerRecognisesLeaksOfTheLastRun) {
  // Expects request 3 with the right size and request 1 with a wrong one. The "viewer" line
  // belongs to another owner and thread and must not match, and "broken" ends the reading because
  // it has only one field.
  const Watch watch(line("-", 3, 64) + line("-", 1, 99) + "viewer 1 2 3\nbroken");
  memmgr_set_not_released_callback([](void* block) { notReleased.push_back(block); }, 0);
  notReleased.clear();
  testing::internal::CaptureStdout();
  void* blocks[5];
  // The position in the array equals the request number, as these are the first requests of "-"
  // since the Watch began.
  for (void*& block : blocks) block = getmem(64);
  const std::string output = testing::internal::GetCapturedStdout();
  // Request 1 is reported although its size is 64 and not 99. The difference only adds the message
  // that is checked below.
  EXPECT_EQ(notReleased, (std::vector{blocks[1], blocks[3]}));
  const std::string mismatch = "Problem reproducing results: - request id ";
  EXPECT_NE(output.find(mismatch + "1 size doesn't match"), output.npos) << output;
  EXPECT_EQ(output.find(mismatch + "3"), output.npos) << output;
  EXPECT_NE(output.find("won't get released. (owner: -)"), output.npos) << output;
  for (void* block : blocks) freemem(block);
  // Otherwise leaks recognised in later tests would still be added to notReleased.
  memmgr_set_not_released_callback(nullptr, 0);
}

TEST(Pooled, DebuggerReusesRecords) {
  const Watch watch;
  btkMemoryHooks* hooks = hooksOf(memmgr_master_arena());
  debugmem_off();  // so that only blocks of the test are watched
  void* block = getmem(24);
  debugmem_on();

  // This is request 0. The next call gets record 1 again, but as request 1.
  EXPECT_EQ(take(hooks, block, "viewer"), 1u);
  debugmem_free(nullptr, hooks, 1);
  uint32_t record = take(hooks, block, "viewer");
  EXPECT_EQ(record, 1u);
  // The move is request 2 and needs a second record, since record 1 is kept until the block is
  // freed. The owner given here is ignored: the block stays with "viewer".
  debugmem_realloc(nullptr, hooks, &record, block, "-");
  EXPECT_EQ(record, 2u);
  char name[256];
  debugmem_owner_name(nullptr, hooks, record, name);
  EXPECT_STREQ(name, "viewer");
  take(hooks, block, nullptr);  // a block of the memory manager itself isn't listed
  debugmem_write_all();
  EXPECT_EQ(watch.folder.read("memmgr0.dat"), line("viewer", 2, 24));

  debugmem_free(nullptr, hooks, record);  // the record from before the block was moved
  // Freeing record 2 has released record 1 as well, so the two calls get 1 and 2, in whichever
  // order they run. If one of them hadn't been released, a new record 4 would push the sum above
  // 3.
  EXPECT_LE(take(hooks, block, "viewer") + take(hooks, block, "viewer"), 3u);

  debugmem_pause(nullptr, hooks, 1);
  EXPECT_EQ(take(hooks, block, "viewer"), 0u);
  debugmem_pause(nullptr, hooks, 0);
  EXPECT_NE(take(hooks, block, "viewer"), 0u);
  // Must come before freemem, because debugmem_end still writes to the number stored with each
  // block.
  debugmem_end_all();
  freemem(block);
}

// A new debugger must ignore records of an older one.
TEST(Pooled, DebuggerStartsAfresh) {
  const Watch watch;
  void* old = getmem(8);
  debugmem_end_all();
  debugmem_on();
  void* block = getmem(16);
  // `old` had record 1 in the first debugger, and `block` has record 1 in the second. If the
  // number stored with `old` hadn't been cleared, this call would remove the record of `block` and
  // the file would be empty.
  freemem(old);
  debugmem_write_all();
  EXPECT_EQ(watch.folder.read("memmgr0.dat"), line("-", 0, 16));
  freemem(block);
}

TEST(Pooled, DebuggerWatchesAllThreads) {
  const Watch watch;
  std::vector<std::thread> threads;
  // Each thread allocates 2000 blocks of 8 to 107 bytes, moves every third to 300 bytes and frees
  // what it holds at every tenth step. The checks below run at the same time.
  for (int i = 0; i < 8; i++) {
    threads.emplace_back([] {
      std::vector<void*> blocks;
      for (int step = 0; step < 2000; step++) {
        blocks.push_back(getmem(8 + step % 100));
        if (step % 3 == 0) blocks.back() = relocmem(blocks.back(), 300);
        if (step % 10 == 0) {
          for (void* block : blocks) freemem(block);
          blocks.clear();
        }
      }
      for (void* block : blocks) freemem(block);
    });
  }
  testing::internal::CaptureStdout();
  for (int i = 0; i < 50; i++) memmgr_debug_command("c");  // checks blocks that are being moved
  EXPECT_NE(testing::internal::GetCapturedStdout().find("areas checks OK"), std::string::npos);
  for (std::thread& thread : threads) thread.join();
  // Written after all threads have ended, when every block has been freed. A line in the file
  // would be a record that was lost on the way.
  debugmem_write_all();
  EXPECT_EQ(watch.folder.read("memmgr0.dat"), "");
}

// ---- Names and owners

TEST(Pooled, OwnersAreReportedWithTheirNames) {
  const Watch watch;
  btkArena* arena = memmgr_master_arena();
  appname_enable();
  std::vector<void*> blocks = {getmem(8)};
  appname_push(arena, "io");
  appname_push(arena, "reader");
  blocks.push_back(getmem(16));
  blocks.push_back(getmem(24));
  appname_push(arena, "");  // hides the earlier names
  blocks.push_back(getmem(32));
  appname_push(arena, "io");
  // Only the "io" that was pushed after the empty name counts. Popping both brings "io" and
  // "reader" back, with "io" at index 0 although it is printed last.
  EXPECT_EQ(appname_current(arena).size(), 1u);
  const char* text = appname_current(arena)[0];
  appname_pop(arena);
  appname_pop(arena);
  ASSERT_EQ(appname_current(arena).size(), 2u);
  EXPECT_EQ(appname_current(arena)[0], text);  // the text is stored only once
  testing::internal::CaptureStdout();
  appname_print_current(nullptr);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "! reader\n! io\n");

  debugmem_save_reports();
  const std::string report = watch.folder.read("memowner.dat");
  // The blocks of 8 and 32 bytes had no names and those of 16 and 24 bytes had both, so each group
  // has 2 blocks and 40 bytes.
  EXPECT_EQ(report, "\n- 0 40 2\n\n- 1 40 2\n! reader\n! io\n");
  EXPECT_EQ(watch.folder.read("unreleased.memory"), report);

  appname_set_tracking(0);
  appname_pop(arena);
  // Returns the previous setting, the 0 from two lines above.
  EXPECT_EQ(appname_set_tracking(1), 0);
  for (int i = 0; i < 4; i++) appname_pop(arena);  // more often than there are names
  EXPECT_TRUE(appname_current(arena).empty());
  for (void* block : blocks) freemem(block);
}

TEST(Pooled, ArenasAreWatchedLikeTheMasterArena) {
  // `early` gets its name before the debugger is switched on and `late` afterwards. Both names
  // must appear in the report.
  btkArena *const early = memmgr_arena_create(0, 0), *const late = memmgr_arena_create(0, 0);
  appname_enable();
  appname_push(early, "reader");
  const Watch watch;
  appname_push(late, "writer");
  std::vector<void*> blocks = {memmgr_getmem(early, 1104), memmgr_getmem(late, 1208)};
  // Neither arena has a file of its own, so both stop and start with the master arena. The block
  // of 1304 bytes is therefore watched, and `early` has 1104 + 1304 = 2408 bytes in 2 blocks.
  debugmem_off();
  debugmem_on();
  blocks.push_back(memmgr_getmem(early, 1304));
  debugmem_write_owner_report();
  const std::string report = watch.folder.read("memowner.dat");
  for (const char* part : {"- 0 2408 2\n! reader\n", "- 0 1208 1\n! writer\n"}) {
    EXPECT_NE(report.find(part), report.npos) << part << "\n" << report;
  }

  btkArena* const own = memmgr_arena_create(0, 0);
  blocks.push_back(memmgr_getmem(own, 8));
  // Gives the arena index 5, and with it the file "memmgr5.dat". The text that is looked for ends
  // a line because the size is the last field.
  debugmem_start(own, 5, nullptr);
  blocks.push_back(memmgr_getmem(own, 72));
  debugmem_write_all();
  EXPECT_NE(watch.folder.read("memmgr5.dat").find(" 72\n"), std::string::npos);
  for (void* block : blocks) freemem(block);
}

TEST(Pooled, DISABLED_Trackers) {
  // Trackers can't be removed, so they would stay for all later tests of the same process.
  const Watch watch;
  const btkBlockTracker tracker = {
      [](void** word, void*, void*, btkArena*) { *word = getmem(8); },  // this block isn't watched
      [](void** word, void*) { freemem(*word); }, [](FILE*, void**, void*) { putchar('p'); },
      [](void**, void**, void*) { return 0; }, nullptr};
  // One more than there is room for: the fifth must be refused and the first four must still work.
  for (int i = 0; i < 5; i++) debugmem_add_app_tracker(tracker);
  void* block = getmem(8);
  memmgr_debug_command("s");
  memmgr_debug_command("o");
  EXPECT_STREQ(debugmem_set_filter("viewer"), "viewer");
  // Its owner isn't "viewer", so `taken` isn't called for it. `freed` is called all the same, with
  // a null word.
  void* other = getmem(8);
  EXPECT_EQ(debugmem_set_filter("7"), nullptr);
  freemem(block);
  freemem(other);
}
TEST(Pooled, TrackersAreFour) { EXPECT_EQ(runChild("Pooled.DISABLED_Trackers").output, "pppp"); }

TEST(Plain, NobodyIsWatched) {
  const Watch watch;
  void* block = getmem(8);
  appname_enable();
  appname_push(memmgr_current_arena(), "io");
  EXPECT_TRUE(appname_current(memmgr_current_arena()).empty());
  debugmem_save_reports();
  for (const char* command : {"on", "f", "c", "r", "s"}) memmgr_debug_command(command);
  EXPECT_TRUE(std::filesystem::is_empty(watch.folder.path));
  freemem(block);
}

// ---- Usage by size

std::string printed(const btkMemoryUsage& usage) {
  char* text = nullptr;
  size_t size = 0;
  FILE* stream = open_memstream(&text, &size);
  memstat_print(stream, usage);
  // The text and its size are only certain once the stream is closed. The buffer then belongs to
  // the caller, who must free it.
  fclose(stream);
  const std::string result(text, size);
  free(text);
  return result;
}

TEST(Usage, CountsBlocksBySize) {
  btkMemoryUsage usage = {};
  for (const int size : {24, 40, 24}) memstat_add(&usage, {size, 16, false, 0, 0, 0});
  // An array with 3 of 10 elements of 8 bytes in use: 24 bytes of data and 7 * 8 = 56 in reserve,
  // which leaves 96 - 80 = 16 of overhead.
  memstat_add(&usage, {96, 16, false, 8, 3, 10});
  // Counts as a block for clumps, so its 32 bytes aren't among the 88 of the first table. Its 8
  // bytes do add to the overhead: 3 * 16 + 16 + 8 = 72.
  memstat_add(&usage, {32, 8, true, 0, 0, 0});
  usage.items.rows = {{32, 1, 32}};
  usage.itemBytes = 32;
  usage.itemOverhead = -8;
  memstat_sort_rows(&usage.blocks);
  EXPECT_EQ(printed(usage), R"(
 ************* Memory usage statistics ******** 

 ** Getmem (!xarray & !clump) memory blocks **
|  SIZE     |   COUNT   |   BYTES   |
|        40 |         1 |        40 |
|        24 |         2 |        48 |
 3 objects of 2 sizes tracked.
 ** Subcategory total - 88 bytes; Overhead - 72 bytes. **
 **   16 bytes of getmem overhead are caused by xarrays
 **   8 bytes of getmem overhead are caused by clumps

 ** Xarray memory usage
| OBJ_SIZE  | N_ARRAYS  |DATA_BYTES | OBJinARR  |
|         8 |         1 |        24|          3 |
 1 xarrays of 1 object sizes tracked.
 Total memory used by valid data in xarrays: 24 bytes
 Additional memory reserved for xarray expansions: 56 bytes
 0 expandable arrays are empty
 Overhead imposed by xarrays - 16 bytes

 ** Clump memory usage
| OBJ_SIZE  | N_OBJECT  |DATA_BYTES |
|        32 |         1 |        32 |
 1 objects in clumps of 1 object sizes tracked.
 Total useful memory in clumps 32 bytes
 Total clump overhead is -8 bytes
      A negative value of clump overhead indicates overhead reduction

 ** Memory usage summary: 
            useful = 88 + 24 + 32 = 144
            overhead = 72 + 56 + 16 + -8 = 136
            total = 144 + 136 = 280

 ********************************************** 
)");
}

TEST(Pooled, DISABLED_UsageReports) {
  debugmem_start_default();
  void* const first = getmem(24);
  EXPECT_EQ(memstat_increment_report(stdout), 0);
  void* const second = getmem(24);
  double* const array = static_cast<double*>(xar_alloc(3, sizeof(double), 1));
  memstat_increment_report(nullptr);
  freemem(first);
  freemem(second);
  // `array` points to the elements, so the block has to be freed through its header.
  freemem(xar_header(array));
}

// The second report must contain only the difference.
TEST(Pooled, UsageIsReportedAsItChanges) {
  const std::string text = runChild("Pooled.DISABLED_UsageReports").output;
  const size_t second = text.find("INCREMENT REPORT", text.find("INCREMENT REPORT") + 1);
  ASSERT_NE(second, text.npos) << text;
  EXPECT_NE(text.find("|        24 |         1 |        24 |"), text.npos) << text;
  // Two blocks of 24 bytes are in use by now. A report of the total would show 2 and 48 here.
  EXPECT_NE(text.find("|        24 |         1 |        24 |", second), text.npos) << text;
  EXPECT_NE(text.find("|         8 |         1 |        24|          3 |", second), text.npos)
      << text;
}

TEST(Usage, ComparesTwoMoments) {
  btkMemoryUsage before = {}, now = {};
  for (const int size : {24, 40, 64}) memstat_add(&before, {size, 0, false, 0, 0, 0});
  for (const int size : {24, 24, 40, 80}) memstat_add(&now, {size, 0, false, 0, 0, 0});
  memstat_sort_rows(&before.blocks);
  memstat_sort_rows(&now.blocks);
  const btkMemoryUsage change = memstat_diff(now, before);
  // Size 40 occurs once at both moments and gets no row. A size that has disappeared gets negative
  // numbers.
  const int expected[][3] = {{80, 1, 80}, {64, -1, -64}, {24, 1, 24}};
  ASSERT_EQ(change.blocks.rows.size(), 3u);
  for (int i = 0; i < 3; i++) {
    const btkUsageRow& row = change.blocks.rows[i];
    EXPECT_EQ(row.size, expected[i][0]);
    EXPECT_EQ(row.count, expected[i][1]);
    EXPECT_EQ(row.bytes, expected[i][2]);
  }
  // 168 bytes now less 128 before.
  EXPECT_EQ(change.blockBytes, 40);
}

TEST(Usage, KeepsThousandSizes) {
  btkMemoryUsage usage = {};
  for (int size = 1; size <= 1025; size++) memstat_add(&usage, {size, 0, false, 0, 0, 0});
  // Sizes 1 to 1023 get rows of their own. The last two, 1024 and 1025, are added up in `other`.
  EXPECT_EQ(usage.blocks.rows.size(), 1023u);
  EXPECT_EQ(usage.blocks.other.count, 2);
  EXPECT_EQ(usage.blocks.other.bytes, 1024 + 1025);
  EXPECT_NE(printed(usage).find("|  other    |         2 |      2049 |"), std::string::npos);
}

}  // namespace
