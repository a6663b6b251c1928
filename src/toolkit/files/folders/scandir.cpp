// Listing a whole folder: filtering, sorting, keeping only the newest versions.
#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <thread>
#include <tuple>
#include <utility>

#include "toolkit/core/cleanup.h"
#include "toolkit/files/folders/dir_filter.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/stream.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/console.h"

namespace {

// An entry of the listing. Its name is kept as texts, because sorting compares them very often.
// Names that differ only in case belong to different files.
struct Found {
  pfaOwner entry;
  bool isDir;
  std::u16string name;  // without the version
  std::u16string folded;
  std::u16string version;  // a version that is a text

  explicit Found(pfaOwner file) : entry(std::move(file)), isDir(pfa_is_dir(entry.get())) {
    pfaText text;
    if (isDir) {
      name = pfaEntryName(entry.get());
    } else if (pfa_get_file_wname_masked(entry.get(), PFA_NAME_EXT, text) == 0) {
      name = text;
    }
    folded = pfaFolded(name);
    version = pfaPartView(entry.get(), PFA_PART_ITER);
  }

  auto order() const {  // comparing the length first puts 9 before 10
    return std::tuple(isDir, std::u16string_view(folded), std::u16string_view(name), version.size(),
                      std::u16string_view(version), entry->version);
  }
};

// Keeps only the newest version of each file. It stands where the first version of that file stood
// in the list.
void keepNewest(std::vector<Found>* all) {
  std::map<std::u16string_view, Found*> first;
  for (Found& found : *all) {
    if (found.isDir) continue;
    const auto [known, isNew] = first.try_emplace(found.name, &found);
    if (isNew) continue;
    Found& kept = *known->second;
    if (kept.order() < found.order()) {
      std::swap(kept.entry, found.entry);
      std::swap(kept.version, found.version);
    }
    found.entry.reset();
  }
  std::erase_if(*all, [](const Found& found) { return !found.entry; });
}

int32_t readAll(pfa* dir, pfaFilterContext* context, std::vector<Found>* all) {
  int32_t status = PFA_E_NO_ERROR;
  for (bool fits = true; status == 0 || !fits;) {
    pfa* entry = nullptr;
    if ((status = pfa_alloc_zem_file(&entry)) != 0) return status;
    pfaOwner owner(entry);
    status = pfaReadEntry(dir, entry, context, &fits);
    if (status == 0) all->emplace_back(std::move(owner));
  }
  return status == PFA_E_QUIT || status == PFA_E_INVALID_NAME ? int32_t{PFA_E_NO_ERROR} : status;
}

void print(const std::vector<Found>& all) {
  msg_printf("\nA list of %d entries from pfa_scandir():\n%s\n", static_cast<int>(all.size()),
             std::string(40, '-').c_str());
  for (const Found& found : all) {
    pfaText name;
    if (pfa_get_full_wname(found.entry.get(), name) == 0) msg_printf("%ws\n", name);
  }
}

// ---- The last listing of each thread

// Remembers the last listing of each thread, which the thread's next listing frees.
//
// This can't be a thread_local variable: its destructor would prevent unloading a library that
// another thread of the program has called. Threads of the toolkit also free their listing when
// they end; what other threads leave is freed at the end of the library.
class LastListings {
 public:
  // Remembers a new listing for the calling thread and frees its old one. Returns true if the
  // thread had none before.
  bool put(pfa** entries) {
    std::unique_lock locker(lock_);
    const auto [mine, isNew] = all_.try_emplace(std::this_thread::get_id());
    std::swap(mine->second, entries);
    locker.unlock();
    release(entries);
    return isNew;
  }
  void drop() {
    std::unique_lock locker(lock_);
    const auto mine = all_.extract(std::this_thread::get_id());
    locker.unlock();
    if (mine) release(mine.mapped());
  }
  ~LastListings() {
    for (const auto& [thread, entries] : all_) release(entries);
  }

 private:
  static void release(pfa** entries) {
    for (pfa* entry : xar_elements(entries)) pfa_dispose(&entry);
    xar_free(&entries);
  }

  std::mutex lock_;  // a std::mutex, which works for threads of the host, too
  std::map<std::thread::id, pfa**> all_;
};

std::atomic<LastListings*> gLast = nullptr;

LastListings* lastListings() {
  [[maybe_unused]] static const bool isMade = [] {
    // Frees the listings of all threads when the toolkit is unloaded, while everything that this
    // needs still exists.
    const auto deleteAll = [](void*) { delete gLast.exchange(nullptr); };
    gLast = new LastListings;
    return btk_module_register_object(deleteAll, nullptr);
  }();
  return gLast;
}

void dropMine(void* /*argument*/) {
  if (LastListings* const all = gLast) all->drop();
}

}  // namespace

int32_t pfa_scandir(pfa* dir, int32_t flags, const pfaDirPatterns* filter, int32_t* count,
                    pfa*** entries) {
  if (!count || !entries) return PFA_E_INVALID_INPUT;
  *count = 0;
  *entries = nullptr;
  if (pfaloc_call_F(dir, PfaCaseSensitiveLoc) == 0) flags |= PFA_LIST_IGNORES_CASE;
  if (pfaloc_call_F(dir, PfaLocUsesInstIndex) != 0) flags &= ~PFA_LIST_INSTANCES;
  if (filter && filter->newestOnly) flags |= PFA_LIST_NEWEST_ONLY;
  if (pfa_open_dir_subset(dir, nullptr, nullptr, flags) != 0) return PFA_E_CANT_OPEN;

  pfaFilterContext context = {filter, flags, false};
  std::vector<Found> all;
  int32_t status = readAll(dir, &context, &all);
  if (!(flags & PFA_LIST_STAYS_OPEN) || status != 0) {
    const int32_t closed = pfa_close(dir);
    if (status == 0) status = closed;
  }
  if (status != 0) return status;

  if (flags & PFA_LIST_NEWEST_ONLY) keepNewest(&all);
  if (flags & PFA_LIST_SORTED) {
    std::ranges::sort(all, [](const Found& a, const Found& b) { return a.order() < b.order(); });
  }
  if (flags & PFA_LIST_PRINT) print(all);

  pfa** list = nullptr;
  for (Found& found : all) xar_append(&list, found.entry.release());
  if (!(flags & PFA_LIST_CALLER_OWNS)) {
    LastListings* const last = lastListings();
    if (last && last->put(list)) btk_thread_register_object(dropMine, nullptr);
  }
  *count = static_cast<int32_t>(all.size());
  *entries = list;
  return PFA_E_NO_ERROR;
}
