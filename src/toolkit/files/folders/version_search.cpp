#include "toolkit/files/folders/version_search.h"

#include <dirent.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <utility>

#include "platform/plat/ascii.h"
#include "platform/plat/lasting.h"
#include "platform/plat/text.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/lending.h"
#include "toolkit/files/folders/listing_trust.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/host.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/versions.h"
#include "toolkit/runtime/table.h"

namespace {

// ---- Names in a folder

using NameFound = std::function<void(std::u16string_view name, bool isDir)>;

int32_t tellName(pfa* /*dir*/, const char16_t* name, int32_t isDir, void* context, pfa* /*entry*/) {
  (*static_cast<const NameFound*>(context))(name, isDir != 0);
  return 1;  // rejects the entry, so that no record is made
}

int32_t forEachName(pfa* openDir, const NameFound& found) {
  pfaScratch none;
  constexpr int32_t kFlags =
      PFA_LIST_FILES | PFA_LIST_DIRS | PFA_LIST_TELLS_DIRS | PFA_LIST_IGNORES_CASE;
  const int32_t status =
      pfaloc_call_FLPPPI(openDir, PfaDirReadNext, &none, tellName, &found, kFlags);
  return status == PFA_E_QUIT || status == PFA_E_INVALID_NAME ? int32_t{PFA_E_NO_ERROR} : status;
}

constexpr int32_t kNoVersion = INT32_MIN;
// Returns the version of a folder entry: 3 for "bolt.prt.3", 0 for "bolt.prt". `length` is the
// length of the name without the version. Returns kNoVersion if something else follows the name.
int32_t versionBehind(std::u16string_view entry, size_t length) {
  const std::u16string_view rest = entry.substr(length);
  if (rest.empty()) return 0;
  const int32_t number = rest.starts_with(u'.') ? pfaVersionOfText(rest.substr(1)) : 0;
  return number != 0 ? number : kNoVersion;
}

// ---- The newest version of one name

// The highest versions found for one name: `file` among files only, `any` among files and folders.
// A folder may be named "bolt.prt.3": it can't be opened as a file, but no new file can get that
// name.
struct Highest {
  int32_t file = -1;
  int32_t any = -1;

  void add(int32_t version, bool isDir) {
    any = std::max(any, version);
    if (!isDir) file = std::max(file, version);
  }
};
struct Newest {
  Highest exact;
  Highest anyCase;
  std::u16string spelling;  // name of the file without a version, in any case

  void addAnyCase(std::u16string_view name, int32_t version, bool isDir) {
    anyCase.add(version, isDir);
    if (version == 0 && !isDir) spelling = name;
  }
};

class Search {
 public:
  explicit Search(std::u16string_view name) : name_(name) {}

  void operator()(std::u16string_view entry, bool isDir) {
    if (!pfaBeginsInAnyCase(entry, name_)) return;
    const int32_t version = versionBehind(entry, name_.size());
    if (version == kNoVersion) return;
    newest_.addAnyCase(entry, version, isDir);
    if (entry.starts_with(name_)) newest_.exact.add(version, isDir);
  }
  const Newest& newest() const { return newest_; }

 private:
  const std::u16string_view name_;
  Newest newest_;
};

// ---- The newest versions of all names, for callers that open every file of a folder

// For each name of a model file without its version, such as "bolt.prt", the newest versions of
// that file.
//
// Each file has two entries. The entry under the name as it is written stores the versions with
// exactly this name, in `exact`. The entry under the name in lower case stores the versions of all
// names that differ only in case, in `anyCase` and `spelling`.
using NewestOfAll = std::unordered_map<std::u16string, Newest>;
using SharedNewest = std::shared_ptr<const NewestOfAll>;

void note(NewestOfAll* all, std::u16string_view name, int32_t version, bool isDir) {
  (*all)[std::u16string(name)].exact.add(version, isDir);
  (*all)[pfaFolded(name)].addAnyCase(name, version, isDir);
}

int32_t readAll(pfa* openDir, NewestOfAll* all) {
  return forEachName(openDir, [&](std::u16string_view entry, bool isDir) {
    note(all, entry, 0, isDir);
    const size_t dot = entry.rfind(u'.');
    const int32_t number = dot == entry.npos ? 0 : pfaVersionOfText(entry.substr(dot + 1));
    if (number != 0) note(all, entry.substr(0, dot), number, isDir);
  });
}

Newest find(const NewestOfAll& all, std::u16string_view name) {
  const auto exact = all.find(std::u16string(name));
  const auto anyCase = all.find(pfaFolded(name));
  Newest newest = anyCase == all.end() ? Newest() : anyCase->second;
  newest.exact = exact == all.end() ? Highest() : exact->second.exact;
  return newest;
}

// Remembers the newest versions of all files in some folders. The key is the number of the folder's
// cached listing (pfa_kept_listing). Numbers increase, so the lowest belongs to the oldest listing.
class Known {
 public:
  SharedNewest get(uint64_t listing) {
    const std::lock_guard locker(lock_);
    const auto found = all_.find(listing);
    return found == all_.end() ? nullptr : found->second;
  }
  void put(uint64_t listing, SharedNewest newest) {
    constexpr size_t kMost = 16;
    const std::lock_guard locker(lock_);
    all_[listing] = std::move(newest);
    if (all_.size() > kMost) all_.erase(all_.begin());
  }

 private:
  std::mutex lock_;  // a std::mutex, which works for threads of the host, too
  std::map<uint64_t, SharedNewest> all_;
};

plat::Lasting<Known> known;

int32_t searchFolder(pfa* openDir, std::u16string_view name, Newest* newest) {
  const uint64_t listing = pfa_kept_listing(openDir);
  if (listing == 0) {
    Search search(name);
    const int32_t status = forEachName(openDir, std::ref(search));
    *newest = search.newest();
    return status;
  }
  const auto all = std::make_shared<NewestOfAll>();
  const int32_t status = readAll(openDir, all.get());
  if (status != 0) return status;
  *newest = find(*all, name);
  known->put(listing, all);
  return PFA_E_NO_ERROR;
}

// ---- The newest version of one name, read directly from the local disk

// Returns whether any function is registered that has to be called when this event happens.
bool isAsked(pfaEvent event) {
  bool isAnybody = false;
  zemForEachListener(pfa_notification_key(), event,
                     [&](btkFunction*, int32_t, void*) { return !(isAnybody = true); });
  return isAnybody;
}

// Returns whether the folder is unchanged since the last call for it. Then the caller is probably
// opening all files of the folder, and it is faster to read all names at once. While somebody saves
// files into the folder, it changes each time, and results for all names would be useless.
bool isAskedAgain(const std::string& path) {
  constexpr size_t kMost = 256;
  static std::mutex lock;
  static plat::Lasting<std::map<std::pair<uint64_t, uint64_t>, timespec>> asked;
  const pfaFolderStamp stamp = nt_folder_stamp(path);
  if (!stamp.isVouched) return false;
  const std::lock_guard locker(lock);
  if (asked->size() > kMost) asked->clear();
  timespec& changed = (*asked)[{stamp.device, stamp.node}];
  const timespec before = std::exchange(changed, stamp.changed);
  return before.tv_sec == changed.tv_sec && before.tv_nsec == changed.tv_nsec;
}

// Quickly rejects most folder entries that don't begin with `name`. Returns false if an ASCII
// letter differs by more than its case. After true the names still have to be compared.
bool mayBegin(const char* entry, const std::string& name) {
  for (const char letter : name) {
    const char other = *entry++;
    if (letter == other) continue;
    if ((letter | other) & 0x80) return true;
    if (plat::ToLower(letter) != plat::ToLower(other)) return false;
  }
  return true;
}

bool isFolder(const std::string& path, const char* name, unsigned char type) {
  if (type != DT_LNK && type != DT_UNKNOWN) return type == DT_DIR;
  return btk_disk().isFolder(path + "/" + name);
}

int32_t searchDisk(const std::string& path, std::u16string_view name, Newest* newest) {
  const std::string narrow = plat::ToUtf8(name);
  Search search(name);
  const bool isWhole = btk_disk().list(path.c_str(), [&](const char* entry, unsigned char type) {
    if (mayBegin(entry, narrow)) search(plat::ToUtf16(entry), isFolder(path, entry, type));
  });
  *newest = search.newest();
  return isWhole || errno == ENOENT ? int32_t{PFA_E_NO_ERROR} : pfafs_status_of_errno();
}

int32_t searchNewest(pfa* dir, std::u16string_view name, Newest* newest) {
  const uint64_t listing = pfa_kept_listing(dir);
  if (const SharedNewest all = known->get(listing)) {
    *newest = find(*all, name);
    return PFA_E_NO_ERROR;
  }
  if (listing == 0 && dir->location == PFA_STD_FILESYSTEM && !isAsked(PFA_OPENS_DIR)) {
    if (const int32_t status = pfa_make_rooted(dir)) return status;
    const std::string path = pfafs_path(dir);
    if (path.empty()) return PFA_E_INVALID_NAME;
    if (!isAskedAgain(path)) return searchDisk(path, name, newest);
  }
  if (const int32_t status = pfa_open_dir(dir)) return status;
  const int32_t status = searchFolder(dir, name, newest);
  const int32_t closed = pfa_close(dir);
  return status != 0 ? status : closed;
}

}  // namespace

int32_t pfaFindVersions(pfa* dir, std::u16string_view name, const pfaVersionFound& found) {
  if (const int32_t status = pfa_open_dir(dir)) return status;
  const int32_t status = forEachName(dir, [&](std::u16string_view entry, bool isDir) {
    if (isDir || !pfaBeginsInAnyCase(entry, name)) return;
    const int32_t version = versionBehind(entry, name.size());
    if (version != kNoVersion) found(version, entry.starts_with(name));
  });
  const int32_t closed = pfa_close(dir);
  return status != 0 ? status : closed;
}

int32_t pfaNewestVersion(pfa* dir, std::u16string_view name, bool alsoFolders, int32_t* version,
                         std::u16string* spelling) {
  Newest newest;
  if (const int32_t status = searchNewest(dir, name, &newest)) return status;
  const bool tellsCase = pfaloc_call_F(dir, PfaCaseSensitiveLoc) != 0;
  const auto versionOf = [alsoFolders](const Highest& highest) {
    return alsoFolders ? highest.any : highest.file;
  };
  *version = versionOf(newest.exact);
  if (*version < 0 && !tellsCase) *version = versionOf(newest.anyCase);
  *spelling = tellsCase || newest.exact.any >= 0 ? u"" : newest.spelling;
  return PFA_E_NO_ERROR;
}

int32_t pfa_version_matcher(pfa* /*dir*/, const char16_t* entry, int32_t /*isDir*/, void* context,
                            pfa* /*record*/) {
  const auto& match = *static_cast<const pfaVersionMatch*>(context);
  const std::u16string_view name(match.name, match.length);
  int32_t exact = -1;
  int32_t anyCase = -1;
  const char16_t* spelling = nullptr;
  if (pfaBeginsInAnyCase(entry, name)) {
    const int32_t found = versionBehind(entry, name.size());
    const bool isExact = std::u16string_view(entry).starts_with(name);
    if (found != kNoVersion) (isExact ? exact : anyCase) = found;
    if (anyCase == 0) spelling = entry;
  }
  match.found(exact, anyCase, spelling, match.argument);
  return 1;
}
