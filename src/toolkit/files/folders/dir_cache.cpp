#include "toolkit/files/dir_cache.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <utility>

#include "platform/plat/env.h"
#include "platform/plat/text.h"
#include "platform/win/files.h"
#include "toolkit/containers/attached_data.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/files/folders/lending.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/formatted.h"
#include "toolkit/threads/library.h"

namespace {

// A cached listing of a folder. `folder` is the file record of that folder, and `stream` holds the
// names in it, even while other code is reading them.
struct Kept {
  pfa folder;
  pfa_stream stream;
  uint64_t number = 0;
  uint64_t lastUse = 0;
  bool isStale = false;      // dropped as soon as no reader uses it
  bool isUnvouched = false;  // the location advised against keeping this listing
  bool isToCheck = false;    // has to be checked once, even if listings are used without checks
  btkAttached* attached = nullptr;
  int32_t value = -1;

  bool isLent() const { return folder.flags & PFA_LENDS; }
};

using Listings = std::map<std::u16string, Kept>;

struct Cache {
  Listings listings;
  std::set<std::u16string> remembered;
  uint64_t uses = 0;
};

Cache* gCache = nullptr;
std::atomic<bool> gIsUsed = false;  // read without the lock
std::atomic<size_t> gMost = 256;
std::atomic<bool> gKeepsAll = false;

// The lock of the cache. It is a standard mutex, because thrMutex does nothing while the toolkit's
// support for threads is switched off. Even then the host program may list folders in threads of
// its own.
std::recursive_mutex& lock() {
  static std::recursive_mutex one;
  return one;
}

// Returns the folder's full name, which is its key in the cache, or "" if the folder has no such
// name.
std::u16string keyOf(pfa* dir) {
  pfaText text;
  return pfa_get_location(dir, text) == 0 ? text : u"";
}

// ---- Dropping listings

bool drop(Listings::iterator which, const char* reason) {
  Kept& kept = which->second;
  if (kept.isLent()) {
    kept.isStale = true;
    return false;
  }
  dir_cache_trace("cleaned %ws (%s)", which->first.c_str(), reason);
  pfaloc_call_FL(&kept.folder, PfaDirClose);
  kept.folder.flags &= ~PFA_OPEN;
  kept.folder.stream = nullptr;
  pfa_release(&kept.folder);
  cbdata_free_all(&kept.attached);
  gCache->listings.erase(which);
  return true;
}

// Empties and deletes the cache. Called at the end of the process, when no other code uses the
// cache or its lock any more.
void dropAll(void* /*argument*/) {
  while (!gCache->listings.empty()) {
    gCache->listings.begin()->second.folder.flags &= ~PFA_LENDS;
    drop(gCache->listings.begin(), "the end");
  }
  delete std::exchange(gCache, nullptr);
}

Cache* cache() {
  if (!gCache && btk_module_register_object(dropAll, nullptr)) gCache = new Cache;
  gIsUsed = gCache != nullptr;
  return gCache;
}

// Drops the listing of a folder. With `alsoBelow`, also drops those of all folders in it.
void nuke(const std::u16string& key, bool alsoBelow = false) {
  const std::lock_guard locker(lock());
  if (!gCache || key.empty()) return;
  const auto isMeant = [&](const std::u16string& other) {
    return other == key || (alsoBelow && other.starts_with(key));
  };
  auto one = gCache->listings.lower_bound(key);
  while (one != gCache->listings.end() && isMeant(one->first)) drop(one++, "changed");
}

void makeRoom() {
  Listings& listings = gCache->listings;
  if (listings.size() < gMost) return;
  auto oldest = listings.end();
  for (auto one = listings.begin(); one != listings.end(); one++) {
    if (one->second.isLent()) continue;
    if (oldest == listings.end() || one->second.lastUse < oldest->second.lastUse) oldest = one;
  }
  if (oldest != listings.end()) drop(oldest, "slot recycled");
}

// ---- Keeping

bool isKeptAnyway(const std::u16string& key) {
  return gKeepsAll || gCache->remembered.contains(key);
}

bool isStale(const std::u16string& key, Kept* kept) {
  const bool isTrusted = isKeptAnyway(key) && !std::exchange(kept->isToCheck, false);
  if (kept->isStale || isTrusted) return kept->isStale;
  return pfaloc_call_FLP(&kept->folder, PfaDirCacheInvalid, key.c_str()) != 0;
}

Kept* listingOf(pfa* dir) {
  if (!gCache) return nullptr;
  const auto found = gCache->listings.find(keyOf(dir));
  return found == gCache->listings.end() ? nullptr : &found->second;
}

}  // namespace

pfaLending pfa_dir_from_cache(pfa* dir) {
  const std::lock_guard locker(lock());
  const std::u16string key = keyOf(dir);
  if (key.empty() || !cache()) return pfaLending::Refused;
  if (!isKeptAnyway(key) && pfaloc_call_FP(dir, PfaDirCacheEligible, key.c_str()) == 0) {
    dir_cache_trace("%ws not cachable", key.c_str());
    return pfaLending::Refused;
  }
  const auto found = gCache->listings.find(key);
  if (found == gCache->listings.end()) return pfaLending::Unknown;
  Kept& kept = found->second;
  if (isStale(key, &kept)) {
    return drop(found, "invalid") ? pfaLending::Unknown : pfaLending::Refused;
  }
  if (kept.folder.location != dir->location) return pfaLending::Refused;
  if (kept.isLent()) {
    dbg_err_info(__func__, "two people reading the same dir, second one the hard way");
    return pfaLending::Refused;
  }

  kept.lastUse = ++gCache->uses;
  kept.folder.flags |= PFA_LENDS;
  dir->stream->handle = kept.stream.handle;
  dir->flags |= PFA_BORROWS;
  dir_cache_trace("opening %ws from cache", key.c_str());
  return pfaLending::Lent;
}

void pfa_add_dir_to_cache(pfa* dir, int32_t status) {
  const std::lock_guard locker(lock());
  const std::u16string key = keyOf(dir);
  const bool isUnvouched = status == PFA_E_NOT_CACHABLE;
  if (key.empty() || !cache() || gCache->listings.contains(key)) return;
  if (isUnvouched && (!isKeptAnyway(key) || pfaloc_call_F(dir, PfaIsVirtualFolder) == 0)) return;
  makeRoom();
  Kept& kept = gCache->listings[key];
  pfa_copy_record(dir, &kept.folder);
  kept.stream.handle = dir->stream->handle;
  kept.folder.stream = &kept.stream;
  kept.folder.flags |= PFA_OPEN | PFA_LENDS;
  kept.isUnvouched = isUnvouched;
  kept.number = kept.lastUse = ++gCache->uses;
  dir->flags |= PFA_BORROWS;
}

uint64_t pfa_kept_listing(pfa* dir) {
  const std::lock_guard locker(lock());
  Kept* const kept = listingOf(dir);
  return kept && !isStale(keyOf(dir), kept) ? kept->number : 0;
}

void pfa_give_dir_back(pfa* dir) {
  const std::lock_guard locker(lock());
  void* const handle = std::exchange(dir->stream->handle, nullptr);
  dir->flags &= ~PFA_BORROWS;
  if (!gCache) return;
  for (auto one = gCache->listings.begin(); one != gCache->listings.end(); one++) {
    if (one->second.stream.handle != handle) continue;
    one->second.folder.flags &= ~PFA_LENDS;
    if (one->second.isStale) drop(one, "invalid");
    return;
  }
}

// ---- After a change

void dir_cache_invalidate_pfa(pfa* file, bool alsoItself) {
  if (!gIsUsed || !pfa_is_valid(file)) return;
  if (alsoItself && pfa_is_dir(file)) {
    pfaScratch dir;  // listings are kept under the whole names of their folders
    if (pfa_copy_record(file, &dir) == 0 && pfa_make_rooted(&dir) == 0) nuke(keyOf(&dir), true);
  }
  pfaScratch parent;
  if (pfa_get_parent(file, &parent) == 0) nuke(keyOf(&parent));
}

void dir_cache_invalidate_path_w(const char16_t* path) {
  if (!gIsUsed || !path) return;
  // The cache finds folders by their full names in Windows form, so a changed file "/home/x/part"
  // means the folder "C:\home\x\".
  std::u16string whole(win::GetFullPathNameW(path, 0, nullptr, nullptr), 0);
  win::GetFullPathNameW(path, static_cast<uint32_t>(whole.size()), whole.data(), nullptr);
  const pfaOwner file(pfa_alloc_os_path(whole.c_str()));
  dir_cache_invalidate_pfa(file.get(), false);
}

void dir_cache_invalidate_name(const char16_t* dir) {
  if (!gIsUsed || !dir) return;
  if (!dir[0] || std::u16string_view(dir) == u".\\") return nuke(keyOf(pfa_get_cur_dir()));
  const pfaOwner folder(pfa_alloc_dir(plat::ToUtf8(dir).c_str()));
  if (folder && pfa_make_rooted(folder.get()) == 0) nuke(keyOf(folder.get()));
}

// ---- Data kept with a listing

void** dir_cache_attached_data(pfa* dir, int32_t type, bool creates) {
  const std::lock_guard locker(lock());
  Kept* const kept = listingOf(dir);
  return kept ? cbdata_slot_get(&kept->attached, type, creates) : nullptr;
}

bool dir_cache_set_value(pfa* dir, int32_t value) {
  const std::lock_guard locker(lock());
  Kept* const kept = listingOf(dir);
  if (kept) kept->value = value;
  return kept;
}

int32_t dir_cache_get_value(pfa* dir) {
  const std::lock_guard locker(lock());
  const Kept* const kept = listingOf(dir);
  return kept ? kept->value : -1;
}

// ---- Settings

int32_t pfa_dir_cache_eligible(pfa* dir) {
  pfaText name;
  if (!pfa_is_valid(dir) || pfa_get_full_wname(dir, name) != 0) return 0;
  return pfaloc_call_FP(dir, PfaDirCacheEligible, name);
}

bool pfa_set_autocache(bool on) {
  const std::lock_guard locker(lock());
  const bool before = gKeepsAll.exchange(on);
  Listings none;
  Listings& listings = gCache ? gCache->listings : none;
  for (auto one = listings.begin(); before != on && one != listings.end();) {
    const auto kept = one++;
    if (gCache->remembered.contains(kept->first)) continue;
    if (on) kept->second.isToCheck = true;
    if (!on && kept->second.isUnvouched) drop(kept, "autocache expired");
  }
  pfaTellListeners(PFA_AUTOCACHE, int32_t{on}, int32_t{before});
  return before;
}

bool pfa_autocache() { return gKeepsAll; }

void pfa_dir_cache_remember(const char* dir) {
  const pfaOwner folder(dir ? pfa_alloc_dir(dir) : nullptr);
  if (!folder || pfa_make_rooted(folder.get()) != 0) return;
  const std::lock_guard locker(lock());
  if (cache()) gCache->remembered.insert(keyOf(folder.get()));
}

void pfa_dir_cache_remember_w(const char16_t* dir) {
  if (dir) pfa_dir_cache_remember(plat::ToUtf8(dir).c_str());
}

int32_t get_dir_cache_max() { return static_cast<int32_t>(gMost); }

int32_t set_dir_cache_max(const char16_t* number) {
  const int32_t before = get_dir_cache_max();
  int32_t most = 0;
  if (number && sscanf(plat::ToUtf8(number).c_str(), "%d", &most) == 1 && most >= 0) {
    gMost = static_cast<size_t>(most);
    dbg_err_info("set_dir_cache_max", "set max number of dirs to %d", most);
  } else {
    dbg_err_info("set_dir_cache_max", "couldn't parse %s, left max at %d",
                 number ? plat::ToUtf8(number).c_str() : "", before);
  }
  return before;
}

void dir_cache_trace(const char* format, ...) {
  if (!dir_cache_debug()) return;
  BTK_FORMATTED(text);
  msg_printf("dir_cache> t%u %s\n", thrGetCurrentThreadId(), text.value_or("").c_str());
}

bool dir_cache_debug() {
  static const bool isOn = [] {
    const char* const value = plat::FindEnv("___DIR_CACHE_DEBUG");
    return value && value[0] != 'f' && value[0] != 'F';
  }();
  return isOn;
}
