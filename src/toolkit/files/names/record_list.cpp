/*
 * Keeps track of existing file records by address and reports those that are created or freed out
 * of turn. A single lock guards the entries, the count and the switch, and nothing is noted before
 * the switch is on. Freed records keep their entry, marked as not live, so that a second freeing
 * can be recognized and a new record at the same address takes the entry over.
 */
#include "toolkit/files/names/record_list.h"

#include <algorithm>
#include <string>
#include <vector>

#include "platform/plat/lasting.h"
#include "platform/plat/text.h"
#include "toolkit/files/pfa.h"
#include "toolkit/report/errors.h"
#include "toolkit/threads/mutex.h"

namespace {

struct Entry {
  const pfa* file;
  // It is copied because the record's own text is gone by the time a second freeing is reported.
  std::u16string name;  // set when the record is freed
  bool isLive;
};

struct List {
  MT_LIBRARY_GUARD lock;
  std::vector<Entry> entries;
  int32_t live = 0;
  bool isOn = false;
};

plat::Lasting<List> list;

constexpr char kRoutine[] = "pfa_mem_debug";

// Reads the text of live records, so the caller must hold the lock. The number printed is the
// index of the entry, which has gaps where records were freed.
void printAll(const List& all) {
  dbg_err_info(kRoutine, "%d allocated pfas", all.live);
  for (size_t i = 0; i < all.entries.size(); i++) {
    const Entry& entry = all.entries[i];
    if (!entry.isLive) continue;
    dbg_err_info(kRoutine, "%d, at %p, %s\n", static_cast<int>(i),
                 static_cast<const void*>(entry.file), plat::ToUtf8(entry.file->text).c_str());
  }
}

void noteNew(List* all, Entry* entry) {
  if (entry->isLive) {
    dbg_err_info(kRoutine, "double allocation at %x", pfaShownAddress(entry->file));
  }
  entry->isLive = true;
  entry->name.clear();
  all->live++;
}

void noteFreed(List* all, Entry* entry) {
  if (!entry->isLive) {
    dbg_err_info(kRoutine, "freeing %s, now %s, at %x twice", plat::ToUtf8(entry->name).c_str(),
                 plat::ToUtf8(entry->file->text).c_str(), pfaShownAddress(entry->file));
  }
  entry->isLive = false;
  entry->name = entry->file->text;
  all->live--;
}

}  // namespace

uint32_t pfaShownAddress(const pfa* file) {
  // Keeps the low 32 bits, which is what %x prints; two records may thus show the same number
  // where pointers are longer.
  return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(file));
}

void pfa_mem_debug_start() {
  const thrLocker locker(&list->lock);
  list->isOn = true;
}

void pfa_mem_debug(const pfa* file, bool isNew) {
  List& all = *list;
  const thrLocker locker(&all.lock);
  if (!all.isOn) return;
  if (!file && isNew) return printAll(all);
  if (!file) {
    dbg_err_info(kRoutine, "total of %d pfas, %d entries", all.live,
                 static_cast<int>(all.entries.size()));
    return;
  }
  const auto entry = std::find_if(all.entries.begin(), all.entries.end(),
                                  [file](const Entry& known) { return known.file == file; });
  if (entry == all.entries.end()) {
    // A record made before the list was switched on ends up here. It was never counted, so `live`
    // stays as it is.
    if (!isNew) {
      dbg_err_info(kRoutine, "freeing unknown pfa at %x", pfaShownAddress(file));
      return;
    }
    all.entries.push_back({file, {}, true});
    all.live++;
  } else if (isNew) {
    noteNew(&all, &*entry);
  } else {
    noteFreed(&all, &*entry);
  }
}
