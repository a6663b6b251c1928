#include "platform/plat/path.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/plat/ascii.h"
#include "platform/plat/folder_entries.h"
#include "platform/plat/lasting.h"
#include "platform/plat/letters.h"

namespace plat {
namespace {

bool IsThere(const std::string& path) {
  return faccessat(AT_FDCWD, path.c_str(), F_OK, AT_SYMLINK_NOFOLLOW) == 0;
}

// ---- Folder listings, kept for names that aren't there: a job may ask for thousands of them

bool SortsBefore(const std::string& a, const std::string& b) {
  const int order = CompareInAnyCase(a, b);
  return order != 0 ? order < 0 : a < b;
}

struct Listing {
  std::vector<std::string> names;  // in the order of SortsBefore
  timespec modified;               // the folder's modification time when its entries were read
  bool settled;                    // whether any later change will give the folder another time
};
using SharedListing = std::shared_ptr<const Listing>;

double Seconds(const timespec& time) {
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

bool IsSettled(const timespec& modified) {
  // The clock that gives a folder its modification time advances in steps of up to 10 ms, or of 2 s
  // on old file systems, which store no fractions of a second. Two changes within a step give the
  // same time. So the time is only reliable when the last change is some steps ago.
  const double step = modified.tv_nsec != 0 ? 0.01 : 2;
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  return std::abs(Seconds(now) - Seconds(modified)) > 2 * step;
}

SharedListing ReadListing(const char* folder, const timespec& modified) {
  auto listing = std::make_shared<Listing>();
  listing->modified = modified;
  listing->settled = IsSettled(modified);

  const bool isWhole = ForEachEntry(
      opendir(folder), [&](const dirent& entry) { listing->names.emplace_back(entry.d_name); });
  if (!isWhole) listing->settled = false;  // not complete, so the next call reads the folder again
  std::sort(listing->names.begin(), listing->names.end(), SortsBefore);
  return listing;
}

struct KnownFolder {
  SharedListing listing;
  timespec asked = {};  // the folder's time when a single name was last looked for
};

bool IsSameTime(const timespec& a, const timespec& b) {
  return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
}

// Returns the names in a folder ("" is the current one). They are kept, and only read again after a
// change. With `forOneName`, returns null at the first call after a change: a program that saves
// many files changes the folder each time, and reading all of it for a single name would be slow.
SharedListing ListFolder(const std::string& folder, bool forOneName = false) {
  constexpr size_t kMostNames = 1000000;  // about 50 MB
  static std::mutex lock;
  static plat::Lasting<std::map<std::pair<dev_t, ino_t>, KnownFolder>> known;
  static size_t nameCount;

  const char* path = folder.empty() ? "." : folder.c_str();
  struct stat info;
  if (stat(path, &info) != 0) return std::make_shared<Listing>();
  const std::lock_guard guard(lock);
  auto& [listing, asked] = (*known)[{info.st_dev, info.st_ino}];
  if (listing && listing->settled && IsSameTime(listing->modified, info.st_mtim)) return listing;
  if (forOneName && !(IsSameTime(asked, info.st_mtim) && IsSettled(info.st_mtim))) {
    asked = info.st_mtim;
    return nullptr;
  }
  if (listing) nameCount -= listing->names.size();
  listing = ReadListing(path, info.st_mtim);
  nameCount += listing->names.size();
  const SharedListing result = listing;
  if (nameCount > kMostNames) {
    known->clear();
    nameCount = 0;
  }
  return result;
}

// Returns the entry of the folder that equals `name` except for case, or "". If there are several,
// returns the one that equals `name` for the most characters, and of those the first in sorted
// order.
std::string EntryIgnoringCase(const SharedListing& listing, const std::string& name) {
  auto entry = std::lower_bound(listing->names.begin(), listing->names.end(), name,
                                [](const std::string& candidate, const std::string& wanted) {
                                  return CompareInAnyCase(candidate, wanted) < 0;
                                });
  std::string found;
  std::ptrdiff_t longest = -1;
  for (; entry != listing->names.end() && IsSameInAnyCase(*entry, name); entry++) {
    const auto alike =
        std::mismatch(name.begin(), name.end(), entry->begin(), entry->end()).first - name.begin();
    if (alike > longest) found = *entry;
    longest = std::max(longest, alike);
  }
  return found;
}

// Returns the entry of `folder` that equals `name` except for case, or "". Unless the folder's
// entries are known already, each is only compared once, which takes less time than sorting all of
// them.
std::string EntryIgnoringCase(const std::string& folder, const std::string& name) {
  if (const SharedListing kept = ListFolder(folder, true)) return EntryIgnoringCase(kept, name);
  auto listing = std::make_shared<Listing>();
  ForEachEntry(opendir(folder.empty() ? "." : folder.c_str()), [&](const dirent& entry) {
    if (IsSameInAnyCase(entry.d_name, name)) listing->names.emplace_back(entry.d_name);
  });
  std::sort(listing->names.begin(), listing->names.end(), SortsBefore);
  return EntryIgnoringCase(listing, name);
}

// Calls use(entry, rest) for each entry of a folder that begins with `start` in any case; `rest` is
// what follows there.
template <class Use>
void ForEachWithStart(const SharedListing& listing, std::string_view start, const Use& use) {
  auto entry = std::lower_bound(listing->names.begin(), listing->names.end(), start,
                                [](std::string_view name, std::string_view from) {
                                  return TakeStartInAnyCase(&name, from) < 0;
                                });
  for (; entry != listing->names.end(); entry++) {
    std::string_view rest = *entry;
    if (TakeStartInAnyCase(&rest, start) != 0) return;
    use(*entry, rest);
  }
}

// Returns the number of a version, or -1 when `text` isn't one.
long VersionNumber(std::string_view text) {
  const bool isNumber = !text.empty() && text.find_first_not_of("0123456789") == text.npos;
  return isNumber ? strtol(std::string(text).c_str(), nullptr, 10) : -1;
}

// Returns the newest version of a file: the entry NAME.NUMBER with the greatest number, or "" when
// there is none.
std::string NewestVersion(const SharedListing& listing, const std::string& name, bool ignoreCase) {
  const std::string begin = name + ".";
  std::string newest;
  long newestNumber = -1;
  ForEachWithStart(listing, begin, [&](const std::string& entry, std::string_view rest) {
    const long number = VersionNumber(rest);
    if (number <= newestNumber || (!ignoreCase && !entry.starts_with(begin))) return;
    newest = entry;
    newestNumber = number;
  });
  return newest;
}

}  // namespace

std::string LinuxPath(std::string_view name) {
  const bool longForm = name.starts_with("\\\\?\\");
  if (longForm) name.remove_prefix(4);
  if (name.size() >= 2 && name[1] == ':' && IsLetter(name[0])) {
    if (name[0] != 'c' && name[0] != 'C') return "";
    name.remove_prefix(2);
  } else if (longForm || name.starts_with("\\\\")) {
    return "";
  }
  if (IsSameIgnoringCase(name, "NUL")) return "/dev/null";
  std::string path(name);
  std::replace(path.begin(), path.end(), '\\', '/');
  return path;
}

std::string ExistingPath(std::string_view name) {
  const std::string path = LinuxPath(name);
  if (path.empty() || IsThere(path)) return path;

  std::string found;
  size_t begin = 0;
  while (begin < path.size()) {
    const size_t slash = path.find('/', begin);
    const size_t end = slash == std::string::npos ? path.size() : slash;
    std::string part = path.substr(begin, end - begin);
    if (!part.empty() && !IsThere(found + part)) {
      part = EntryIgnoringCase(found, part);
      if (part.empty()) return path;
    }
    found += part;
    if (slash == std::string::npos) break;
    found += '/';
    begin = slash + 1;
  }
  return found;
}

std::string ExistingVersion(std::string_view name) {
  const std::string path = LinuxPath(name);
  if (path.empty() || path.ends_with('/')) return "";
  if (IsThere(path)) return path;
  const size_t last = path.rfind('/') + 1;
  std::string folder = path.substr(0, last);
  const std::string file = path.substr(last);
  SharedListing listing = ListFolder(folder);
  if (listing->names.empty()) {  // a readable folder has at least "."
    folder = ExistingPath(folder);
    listing = ListFolder(folder);
  }
  std::string found = NewestVersion(listing, file, false);
  if (found.empty()) found = EntryIgnoringCase(listing, file);
  if (found.empty()) found = NewestVersion(listing, file, true);
  return found.empty() ? "" : folder + found;
}

bool HasOtherSpelling(std::string_view name) {
  const std::string path = LinuxPath(name);
  const size_t last = path.rfind('/') + 1;
  const std::string file = path.substr(last);
  const SharedListing listing = ListFolder(path.substr(0, last));
  bool isThere = false;
  ForEachWithStart(listing, file, [&](const std::string& entry, std::string_view rest) {
    const bool isVersion = rest.starts_with('.') && VersionNumber(rest.substr(1)) >= 0;
    isThere |= (rest.empty() || isVersion) && !entry.starts_with(file);
  });
  return isThere;
}

std::string NewPath(std::string_view name) {
  const std::string path = LinuxPath(name);
  const size_t slash = path.find_last_not_of('/') == std::string::npos
                           ? std::string::npos
                           : path.rfind('/', path.find_last_not_of('/'));
  if (slash == std::string::npos || slash == 0) return path;
  return ExistingPath(path.substr(0, slash)) + path.substr(slash);
}

}  // namespace plat
