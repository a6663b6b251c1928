// Listing folders on the local disk. A folder is read completely when it is opened; entries are
// then returned from memory.
#include <dirent.h>

#include <cerrno>
#include <cstring>
#include <memory>
#include <utility>
#include <vector>

#include "platform/plat/text.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/listing_trust.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/parse_location.h"
#include "toolkit/files/stream.h"
#include "toolkit/names/patterns.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"
#include "toolkit/services/file_types.h"

namespace {

struct Entry {
  std::u16string name;
  bool isFolder;
  bool isLink;
};

// The data of an open folder. The folder's stream holds their address as its handle. An ordinary
// folder uses `entries`. The result of a search is presented as an open folder, too. It uses
// `searched`, the folder in which the search began, and `matches`, the files that were found.
struct Listing {
  std::string path;
  pfaFolderStamp stamp;
  std::vector<Entry> entries;
  std::u16string prefix;  // only names that begin with it are returned
  size_t next = 0;
  bool leftOut = false;  // an entry was skipped because no record can hold its name

  pfaOwner searched;
  std::vector<pfaOwner> matches;
};

Listing* listingOf(pfa_stream* stream) { return static_cast<Listing*>(stream->handle); }

// Returns whether the folder is "pfafs:drives", whose entries are the drives. Its file record has a
// "/" in the part for the drive.
bool isListOfDrives(const pfa* dir) { return pfaPartView(dir, PFA_PART_LOC2) == u"/"; }

// ---- Opening

Entry entryOf(const std::string& folder, const char* name, unsigned char type) {
  Entry entry = {plat::ToUtf16(name), type == DT_DIR, type == DT_LNK};
  if (type != DT_UNKNOWN) return entry;
  struct stat info = {};
  btk_disk().lstat((folder + "/" + name).c_str(), &info);
  entry.isFolder = S_ISDIR(info.st_mode);
  entry.isLink = S_ISLNK(info.st_mode);
  return entry;
}

// Reads all entries of the folder into `listing`. A folder that doesn't exist counts as empty.
// Returns a pfaStatus.
int32_t readFolder(Listing* listing) {
  const bool isWhole =
      btk_disk().list(listing->path.c_str(), [listing](const char* name, unsigned char type) {
        if (strcmp(name, ".") == 0 || strcmp(name, "..") == 0) return;
        listing->entries.push_back(entryOf(listing->path, name, type));
      });
  return isWhole || errno == ENOENT ? int32_t{PFA_E_NO_ERROR} : pfafs_status_of_errno();
}

int32_t openFolder(pfa* dir, pfa_stream* stream, const char16_t* /*name*/, const char16_t* pattern,
                   void* /*details*/, int32_t /*flags*/) {
  if (Listing* const kept = listingOf(stream)) {
    kept->next = 0;
    kept->leftOut = false;
    kept->prefix = pattern ? pattern : u"";
    return PFA_E_NO_ERROR;
  }
  auto listing = std::make_unique<Listing>();
  if (isListOfDrives(dir)) {
    constexpr uint32_t kDriveC = 4;
    const bool isHidden = pfafs_drive_policy_mask(0) & kDriveC;
    if (!isHidden) listing->entries.push_back({u"C:\\", true, false});
  } else {
    struct stat info;
    const bool isThere = pfafs_find(dir, btk_disk().stat, &listing->path, &info);
    if (listing->path.empty()) return PFA_E_INVALID_NAME;
    if (isThere) listing->stamp = nt_folder_stamp(listing->path, info);
    if (const int32_t status = readFolder(listing.get())) return status;
  }
  if (pattern) listing->prefix = pattern;
  const bool isVouched = listing->stamp.isVouched;
  stream->handle = listing.release();
  return isVouched ? PFA_E_NO_ERROR : PFA_E_NOT_CACHABLE;
}

int32_t closeFolder(pfa* /*dir*/, pfa_stream* stream) {
  if (!stream->handle) return PFA_E_INVALID_INPUT;
  delete static_cast<Listing*>(std::exchange(stream->handle, nullptr));
  return PFA_E_NO_ERROR;
}

// ---- Reading

// Returns whether an entry is a folder, or a symbolic link to one. Links are followed again at each
// call, because what a link leads to may change without a change of the folder that contains the
// link.
bool isFolder(const Listing& listing, const Entry& entry) {
  return entry.isFolder ||
         (entry.isLink && btk_disk().isFolder(listing.path + "/" + plat::ToUtf8(entry.name)));
}

// Parses the name of the entry `found` of the folder `dir` into the file record `entry`.
// `isInFolder` says that the entry is a folder itself. Fails if the record would name another file
// than this one. Returns a pfaStatus.
int32_t parseEntry(pfa* dir, pfa* entry, const Entry& found, bool isInFolder, int32_t flags) {
  entry->location = dir->location;
  if (isListOfDrives(dir)) {
    return pfa_w_parse_in_location(entry, dir->location, found.name.c_str(), PFA_PARSE_DIR, false);
  }
  if (found.name.find(u'\\') != std::u16string::npos) return PFA_E_INVALID_NAME;
  const int32_t status = pfa_w_parse_in_location(entry, PFA_NO_LOCATION, found.name.c_str(),
                                                 isInFolder ? PFA_PARSE_DIR : PFA_PARSE_TEXT,
                                                 !(flags & PFA_LIST_IGNORES_CASE));
  if (status != 0) return status;
  entry->flags |= PFA_LISTED;
  pfaText written;
  const bool isSame =
      pfa_get_file_wname_masked(entry, PFA_WHOLE_FILE, written) == 0 && written == found.name;
  return isSame ? PFA_E_NO_ERROR : PFA_E_INVALID_NAME;
}

int32_t readListing(pfa* dir, Listing* listing, pfa* entry, pfaDirFilter* filter, void* context,
                    int32_t flags) {
  while (listing->next < listing->entries.size()) {
    const Entry& found = listing->entries[listing->next++];
    if (!pfaBeginsInAnyCase(found.name, listing->prefix)) continue;
    const bool isTold = (flags & PFA_LIST_TELLS_DIRS) && isFolder(*listing, found);
    if (filter && filter(dir, found.name.c_str(), isTold, context, nullptr) != 0) continue;
    if (parseEntry(dir, entry, found, isTold || isFolder(*listing, found), flags) != 0) {
      listing->leftOut = true;
      continue;
    }
    entry->flags &= ~(PFA_HIDDEN | PFA_LINK);
    if (found.name[0] == u'.') entry->flags |= PFA_HIDDEN;
    if (found.isLink) entry->flags |= PFA_LINK;
    return PFA_E_NO_ERROR;
  }
  return listing->leftOut ? PFA_E_INVALID_NAME : PFA_E_QUIT;
}

int32_t readSearch(pfa* dir, Listing* listing, pfa* entry, pfaDirFilter* filter, void* context,
                   int32_t flags) {
  while (listing->next < listing->matches.size()) {
    pfa* const match = listing->matches[listing->next++].get();
    pfaText name;
    if (const int32_t status = pfa_get_file_wname_masked(match, PFA_NAME_EXT, name)) return status;
    const bool isTold = pfa_is_dir(match) && (flags & PFA_LIST_TELLS_DIRS);
    if (filter && filter(dir, name, isTold, context, nullptr) != 0) continue;
    const int32_t status = pfa_copy_record(match, entry);
    entry->flags &= ~PFA_HIDDEN;
    return status;
  }
  return PFA_E_QUIT;
}

int32_t readFolderEntry(pfa* dir, pfa_stream* stream, pfa* entry, pfaDirFilter* filter,
                        void* context, int32_t flags) {
  Listing* const listing = listingOf(stream);
  if (!listing) return PFA_E_INVALID_INPUT;
  const auto read = listing->searched ? readSearch : readListing;
  return read(dir, listing, entry, filter, context, flags);
}

// ---- What the folder cache asks

int32_t isEligible(pfa* dir, const char16_t* name) {
  return name && name[0] && !isListOfDrives(dir) && get_nt_directory_caching() != 0;
}

int32_t isStale(pfa* /*dir*/, pfa_stream* stream, const char16_t* /*name*/) {
  const Listing* const listing = listingOf(stream);
  if (!listing) return PFA_E_INVALID_INPUT;
  return !nt_directory_cache_check(listing->path, listing->stamp);
}

int32_t listsSubset(pfa* /*dir*/) { return 0; }  // 0: a pattern may be used

// ---- Searches

// Collects all entries below `dir` whose names match `pattern`, which is in lower case. A folder
// can match and is searched as well. Folders that can't be read are skipped. Returns a pfaStatus.
int32_t searchBelow(pfa* dir, const std::u16string& pattern, std::vector<pfaOwner>* matches) {
  std::vector<pfaOwner> entries;
  const int32_t status = pfaReadEntries(dir, &entries);
  for (pfaOwner& entry : entries) {
    const bool isBranch = pfa_is_dir(entry.get()) && !pfa_has_flag(entry.get(), PFA_LINK);
    if (isBranch) static_cast<void>(searchBelow(entry.get(), pattern, matches));
    const std::u16string name = pfaFolded(pfaEntryName(entry.get()));
    if (zem_glob_match_w(pattern.c_str(), name.c_str(), false))
      matches->push_back(std::move(entry));
  }
  const bool isLeftOut = status == PFA_E_INVALID_NAME || status == PFA_E_NO_SPACE;
  return isLeftOut ? int32_t{PFA_E_NO_ERROR} : status;
}

}  // namespace

int32_t pfafs_wildcard_search(pfa* dir, const char16_t* pattern, pfa** result) {
  if (!pfa_is_dir(dir) || !pattern || !result) return PFA_E_INVALID_INPUT;
  auto found = std::make_unique<Listing>();
  found->searched.reset(pfa_duplicate(dir));
  int32_t status = pfa_make_rooted(found->searched.get());  // as the matches are
  if (status == 0) status = searchBelow(dir, pfaFolded(pattern), &found->matches);
  if (status != 0) return status;
  if (pfa_make_wildcard_dir(dir, pattern, found.get(), result) != 0) {
    dbg_err_crash("pfafs_wildcard_search", "couldn't make dir");
    return PFA_E_ERROR;
  }
  found.release();
  return PFA_E_NO_ERROR;
}

bool pfafs_search_entry_name(pfa* search, pfa* match, pfaText& name) {
  name[0] = 0;
  const Listing* const listing = pfa_is_open(search) ? listingOf(search->stream) : nullptr;
  if (!listing || !listing->searched) return false;
  pfaScratch folder;
  pfaText from;
  pfaText to;
  if (pfa_get_parent(match, &folder) != 0 ||
      pfa_get_neutral_location(listing->searched.get(), from) != 0 ||
      pfa_get_neutral_location(&folder, to) != 0) {
    return false;
  }
  const std::u16string_view start = from;
  if (!std::u16string_view(to).starts_with(start)) return false;
  std::u16string_view(to).substr(start.size()).copy(name, kPfaRoom);
  name[std::u16string_view(to).size() - start.size()] = 0;
  return true;
}

bool pfafs_entry_details(pfa* dir, pfa* entry, pfaEntryDetails* details, int64_t* size) {
  const Listing* const listing = pfa_is_open(dir) ? listingOf(dir->stream) : nullptr;
  struct stat info;
  if (!listing || listing->searched) return false;
  if (btk_disk().stat(pfafs_path(entry).c_str(), &info) != 0) return false;
  *details = {static_cast<uint32_t>(info.st_size), info.st_mtim.tv_sec};
  *size = info.st_size;
  return true;
}

// ---- Drives that the user's policies hide

uint32_t pfafs_drive_policy_mask(int32_t which) {
  const auto read = [](const char* name) {
    constexpr char kPolicies[] = "Software\\Microsoft\\Windows\\CurrentVersion\\Policies\\Explorer";
    uint32_t mask = 0;
    reg_read_dword(win::CURRENT_USER, kPolicies, name, &mask);
    return mask;
  };
  if (which != 1) return read("NoDrives");
  static const uint32_t notViewed = read("NoViewOnDrive");
  return notViewed;
}

bool pfafs_drive_viewable(const pfa* file) {
  const bool isLocal = pfa_is_valid(file) && file->location == PFA_STD_FILESYSTEM;
  const std::u16string_view device = isLocal ? pfaPartView(file, PFA_PART_LOC2) : u"";
  const int32_t drive = device.size() == 1 ? pfafs_drive_number(device[0]) : -1;
  return drive < 1 || !(pfafs_drive_policy_mask(1) >> (drive - 1) & 1);
}

void pfafs_register_listing() {
  constexpr int32_t kType = PFA_STD_FILESYSTEM;
  pfaRegister<PfaDirOpen, openFolder>(kType);
  pfaRegister<PfaDirClose, closeFolder>(kType);
  pfaRegister<PfaDirReadNext, readFolderEntry>(kType);
  pfaRegister<PfaDirCacheEligible, isEligible>(kType);
  pfaRegister<PfaDirCacheInvalid, isStale>(kType);
  pfaRegister<PfaDirCanOpenSubset, listsSubset>(kType);
  pfaRegister<PfaWildcardSearch, pfafs_wildcard_search>(kType);
}
