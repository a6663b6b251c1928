#include "toolkit/files/services/dir_scan.h"

#include <cstring>
#include <mutex>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/stream.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"

namespace {

constexpr int32_t kBlocks = 41, kBlockStep = 5000;

std::recursive_mutex lock;  // recursive, since filters may call allocate_zem_dirent

// The memory in which the names are stored. Each block is larger than the one before, and the first
// one is never freed.
char* blocks[kBlocks];
int32_t current = -1;
char* next;  // where the next entry is stored
char* last;  // last byte of the current block

int32_t room() { return current < 0 ? 0 : static_cast<int32_t>(last - next); }

void use(int32_t block) {
  current = block;
  next = blocks[block];
  last = next + dirent_block_size(block) - 1;
}

bool addBlock() {
  if (current == kBlocks - 1) {
    free_zem_dirent_blocks();
    dbg_err_crash("allocate_zem_dirent_low", "Directory too large !\n");
    return false;
  }
  if (current > 0) dbg_err_info("allocate_zem_dirent_low", "resizing from %d", current);
  blocks[current + 1] = static_cast<char*>(getmem(dirent_block_size(current + 1)));
  use(current + 1);
  return true;
}

}  // namespace

// ---- Memory for the entries

int32_t dirent_block_size(int32_t block) { return (block + 1) * kBlockStep + (block == 1); }

zem_dirent* allocate_zem_dirent_low(const zem_dirent* entry) {
  constexpr int32_t kSize = sizeof(zem_dirent);
  if (entry->length >= sizeof(entry->name)) return nullptr;
  if (room() < kSize && !addBlock()) return nullptr;
  char* const stored = next;
  memcpy(stored, entry, kSize);
  next += sizeof(entry->length) + entry->length + 2;
  return reinterpret_cast<zem_dirent*>(stored);
}

zem_dirent* allocate_zem_dirent(const zem_dirent* entry) {
  const std::lock_guard guard(lock);
  return allocate_zem_dirent_low(entry);
}

int32_t free_zem_dirent_blocks() {
  if (current < 0) return 0;
  for (; current > 0; current--) freemem(blocks[current]);
  use(0);
  return 0;
}

// ---- Scanning

namespace {

zem_dirent** result;

struct Scan {
  const char16_t* dir;
  scandir_filter_fn* filter;
  void *first, *second;
  bool hasRoom = true;
};

// Adds a name to the result if the filter accepts it. Returns false when there is no memory left.
bool add(const std::string& name, const Scan& scan) {
  constexpr size_t kLongest = 116;
  if (name.empty() || name.size() > kLongest) return true;
  zem_dirent entry = {};
  entry.length = static_cast<uint16_t>(name.copy(entry.name, kLongest));
  if (entry.name[entry.length - 1] == '\\') entry.name[--entry.length] = 0;
  const std::u16string wide = plat::ToUtf16(entry.name);
  const bool isKept =
      !scan.filter || scan.filter(scan.dir, wide.c_str(), scan.first, scan.second) != 0;
  if (!isKept) return true;
  zem_dirent* const stored = allocate_zem_dirent_low(&entry);
  return stored && xar_append(&result, stored);
}

int32_t takeName(pfa*, const char16_t* name, int32_t, void* context, pfa*) {
  auto* const scan = static_cast<Scan*>(context);
  scan->hasRoom = scan->hasRoom && add(plat::ToUtf8(name), *scan);
  // Rejecting the entry here keeps the caller from making a file record for it, which might be too
  // small for the whole path.
  return 1;
}

bool readAll(Scan* scan) {
  const bool isNamed = scan->dir && *scan->dir;
  if (!isNamed) dbg_err_info("zem_scandir", "empty dir name");
  const pfaOwner dir(isNamed ? pfa_alloc_dir_wide(scan->dir) : pfa_duplicate(pfa_get_cur_dir()));
  if (!dir || pfa_open_dir(dir.get()) != 0) return false;
  pfaScratch none;
  const int32_t status = pfaloc_call_FLPPPI(dir.get(), PfaDirReadNext, &none, takeName, scan,
                                            PFA_LIST_FILES | PFA_LIST_DIRS);
  return pfa_close(dir.get()) == 0 && status == PFA_E_QUIT && scan->hasRoom;
}

}  // namespace

int32_t zem_scandir(const char16_t* dir, zem_dirent*** entries, scandir_filter_fn* filter,
                    scandir_compare_fn* compare, void* first, void* second) {
  const std::lock_guard guard(lock);
  dbg_err_info("zem_scandir", "dir %s tab_ind %d", dir ? plat::ToUtf8(dir).c_str() : "", current);
  free_zem_dirent_blocks();
  xar_alloc_or_resize(&result, 0, sizeof(*result), 10);
  if (!entries) return -1;
  Scan scan = {dir, filter, first, second};
  const bool isWhole = readAll(&scan);
  if (!isWhole) xar_alloc_or_resize(&result, 0, sizeof(*result), 10);
  const int32_t count = xar_count(&result);
  if (compare) ptr_array_sort_ctx(count, compare, result, nullptr);
  if (count == 0) free_zem_dirent_blocks();
  *entries = result;
  return isWhole ? count : -1;
}
