#include "toolkit/files/folders/version_search.h"

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <utility>

#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/lending.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/stream.h"

namespace {

using NameFound = std::function<void(std::u16string_view name, bool isDir)>;

int32_t tellName(pfa* /*dir*/, const char16_t* name, int32_t isDir, void* context, pfa* /*entry*/) {
  (*static_cast<const NameFound*>(context))(name, isDir != 0);
  return 1;  // so that no entry is made
}

int32_t forEachName(pfa* openDir, const NameFound& found) {
  pfaScratch none;
  constexpr int32_t kFlags =
      PFA_LIST_FILES | PFA_LIST_DIRS | PFA_LIST_TELLS_DIRS | PFA_LIST_IGNORES_CASE;
  const int32_t status =
      pfaloc_call_FLPPPI(openDir, PfaDirReadNext, &none, tellName, &found, kFlags);
  return status == PFA_E_QUIT || status == PFA_E_INVALID_NAME ? int32_t{PFA_E_NO_ERROR} : status;
}

template <class Found>
int32_t findVersions(pfa* openDir, std::u16string_view name, Found found) {
  return forEachName(openDir, [&](std::u16string_view entry, bool isDir) {
    if (!pfaBeginsInAnyCase(entry, name)) return;
    const std::u16string_view rest = entry.substr(name.size());
    const int32_t number = rest.starts_with(u'.') ? pfaVersionOfText(rest.substr(1)) : 0;
    if (rest.empty() || number != 0) found(number, entry.starts_with(name), isDir, entry);
  });
}

// ---- The newest version of every name: whoever opens all files of a folder asks for each

// A folder may have the name of a version. It can't be opened, but no new file gets that name.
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
  Highest anyCase;          // of a name in lower case
  std::u16string spelling;  // of the file without a version, in whatever case

  void addAnyCase(std::u16string_view name, int32_t version, bool isDir) {
    anyCase.add(version, isDir);
    if (version == 0 && !isDir) spelling = name;
  }
};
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
  return {exact == all.end() ? Highest() : exact->second.exact,
          anyCase == all.end() ? Highest() : anyCase->second.anyCase,
          anyCase == all.end() ? std::u16string() : anyCase->second.spelling};
}

// By the numbers of kept listings, which rise.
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
  std::mutex lock_;  // also for threads of the host
  std::map<uint64_t, SharedNewest> all_;
};

Known& known() {
  static Known all;
  return all;
}

int32_t searchFolder(pfa* openDir, std::u16string_view name, Newest* newest) {
  const uint64_t listing = pfa_kept_listing(openDir);
  if (listing == 0) {
    return findVersions(openDir, name, [&](int32_t found, bool isExact, bool isDir, auto entry) {
      newest->addAnyCase(entry, found, isDir);
      if (isExact) newest->exact.add(found, isDir);
    });
  }
  const auto all = std::make_shared<NewestOfAll>();
  const int32_t status = readAll(openDir, all.get());
  if (status != 0) return status;
  *newest = find(*all, name);
  known().put(listing, all);
  return PFA_E_NO_ERROR;
}

}  // namespace

int32_t pfaFindVersions(pfa* dir, std::u16string_view name, const pfaVersionFound& found) {
  if (const int32_t status = pfa_open_dir(dir)) return status;
  const int32_t status =
      findVersions(dir, name, [&](int32_t version, bool isExact, bool isDir, auto) {
        if (!isDir) found(version, isExact);
      });
  const int32_t closed = pfa_close(dir);
  return status != 0 ? status : closed;
}

int32_t pfaNewestVersion(pfa* dir, std::u16string_view name, bool alsoFolders, int32_t* version,
                         std::u16string* spelling) {
  Newest newest;
  if (const SharedNewest all = known().get(pfa_kept_listing(dir))) {
    newest = find(*all, name);
  } else {
    if (const int32_t status = pfa_open_dir(dir)) return status;
    const int32_t status = searchFolder(dir, name, &newest);
    const int32_t closed = pfa_close(dir);
    if (status != 0 || closed != 0) return status != 0 ? status : closed;
  }
  const bool tellsCase = pfaloc_call_F(dir, PfaCaseSensitiveLoc) != 0;
  const Highest& highest = tellsCase ? newest.exact : newest.anyCase;
  *version = alsoFolders ? highest.any : highest.file;
  *spelling = tellsCase || newest.exact.any >= 0 ? u"" : newest.spelling;
  return PFA_E_NO_ERROR;
}
