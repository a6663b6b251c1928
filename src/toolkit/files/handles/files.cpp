/*
 * Answers questions about files, performs single steps such as renaming, lists folders, and
 * provides the permission functions. Paths are converted with pfuSystemPath before the system sees
 * them, and one that doesn't fit gives PFU_TOO_LONG. The queries rest on examine, which keeps the
 * full 64-bit size apart from the 32-bit one that callers get. A listing is opened, read until
 * PFU_END_OF_FILE and closed; pfu_list_dir goes through this whole sequence itself. The default
 * modes are shared by the whole process, and the functions here only store and return them.
 */
#include "toolkit/files/handles/files.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <string>
#include <utility>

#include "toolkit/editing/text_arrays.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/memory/array.h"
#include "toolkit/names/patterns.h"
#include "toolkit/runtime/table.h"

namespace {

// examine reports this class for every file, so the ownership checks further down compare with it.
constexpr int32_t kOwner = 6;
constexpr int32_t kLargest = std::numeric_limits<int32_t>::max();

int32_t defaultFolderMode = 0755;
int32_t defaultFileMode = 0644;

// Converts a path whose folders are separated by '|', such as "C:|work|bolt.prt", to a path of the
// operating system, and passes it to the function `call`. Returns a pfuStatus. If `call` returns
// false, the status is that for errno.
template <class Call>
int32_t forSystem(const char* path, const Call& call) {
  pfuPath name;
  // `call` runs only if the conversion succeeded, and its result is turned into a status at once,
  // before another call can change errno.
  return pfuSystemPath(path, name) ? pfuResult(call(name)) : PFU_TOO_LONG;
}

// Gets the properties of a file. `size` is correct even if the file is too large for `info->size`.
// Returns a pfuStatus.
int32_t examine(const char* path, pfu_file_info* info, int64_t* size) {
  pfuPath name;
  if (!pfuSystemPath(path, name)) return PFU_TOO_LONG;
  win::Status<int64_t> status;
  if (btk_stati64(name, &status) != 0) return pfu_status_from_errno();
  // The upper four bits of the mode hold the type. A folder with permissions 0755 has mode 0x41ED,
  // and masking leaves 0x4000.
  constexpr uint16_t kType = 0xF000, kFolder = 0x4000;
  *size = status.size;
  *info = {.isFolder = (status.mode & kType) == kFolder,
           .isReadable = 1,
           .isWritable = 1,
           .isExecutable = 1,
           .isLink = btk_disk().isLink(btk_disk().existingPath(name)),
           .modified = status.written,
           .size = static_cast<int32_t>(std::min<int64_t>(status.size, kLargest)),
           .permissionClass = kOwner,
           .permissions = 0};
  return PFU_SUCCESS;
}

// Uses examine instead of pfu_stat, so that a file of 2 GB or more still has its flags. If the
// file can't be examined, the answer is 0.
int32_t isSet(const char* path, int32_t pfu_file_info::*flag) {
  pfu_file_info info = {};
  int64_t size = 0;
  return examine(path, &info, &size) == PFU_SUCCESS && info.*flag;
}

}  // namespace

// ---- What is there

int32_t pfu_stat(const char* path, pfu_file_info* info) {
  pfu_file_info found = {};
  int64_t size = 0;
  const int32_t status = examine(path, &found, &size);
  // On failure `info` stays as the caller left it. For a file that is too large it is filled in
  // before PFU_TOO_LARGE is returned, with the size capped at 2147483647.
  if (status != PFU_SUCCESS || !info) return status;
  *info = found;
  return size <= kLargest ? PFU_SUCCESS : PFU_TOO_LARGE;
}

int32_t pfu_get_file_size(const char* path, int32_t* size) {
  pfu_file_info info;
  const int32_t status = pfu_stat(path, &info);
  // `size` is also left alone for PFU_TOO_LARGE, so the capped size never reaches the caller.
  if (status == PFU_SUCCESS) *size = info.size;
  return status;
}

int32_t pfu_is_dir(const char* path) { return isSet(path, &pfu_file_info::isFolder); }
int32_t pfu_is_link(const char* path) { return isSet(path, &pfu_file_info::isLink); }
int32_t pfu_is_readable(const char* path) { return isSet(path, &pfu_file_info::isReadable); }
int32_t pfu_is_writable(const char* path) { return isSet(path, &pfu_file_info::isWritable); }
int32_t pfu_is_executable(const char* path) { return isSet(path, &pfu_file_info::isExecutable); }

// ---- Single steps

int32_t pfu_chdir(const char* path) {
  return forSystem(path, [](const char* name) { return btk_chdir(name) == 0; });
}
int32_t pfu_mkdir(const char* path) {
  return forSystem(path, [](const char* name) { return btk_mkdir(name) == 0; });
}
int32_t pfu_rmdir(const char* path) {
  return forSystem(path, [](const char* name) { return btk_rmdir(name) == 0; });
}
int32_t pfu_unlink(const char* path) {
  return forSystem(path, [](const char* name) { return btk_unlink(name) == 0; });
}

int32_t pfu_rename(const char* from, const char* to, int32_t) {
  pfuPath target;
  // Both names need converting: this one here, `from` in forSystem. Nothing is moved unless both
  // fit.
  if (!pfuSystemPath(to, target)) return PFU_TOO_LONG;
  return forSystem(from,
                   [&](const char* name) { return btk_MoveFileExA(name, target, win::MOVE_OVER); });
}

int32_t pfu_set_file_time(const char* path, int32_t seconds) {
  const win::FileTimes times = {seconds, seconds};
  return forSystem(path, [&](const char* name) { return btk_utime(name, &times) == 0; });
}

// ---- Listings

struct pfu_dir {
  // Holds the entry read last and is overwritten by the next one, so pfu_readdir passes names on
  // in the caller's own buffer.
  win::FindData<char> entry;
  win::Handle search;
  bool isPending = true;  // the first entry was read when the search began
};

int32_t pfu_opendir(const char* path, pfu_dir** listing) {
  pfuPath name;
  if (!pfuSystemPath(path, name)) return PFU_TOO_LONG;
  std::string pattern = name;
  // Without this check an empty path would become "\*" and list the root folder.
  if (pattern.empty()) return PFU_NOT_FOUND;
  // "C:\work" becomes "C:\work\*", but "C:\" becomes "C:\*", without a second separator.
  pattern += pattern.ends_with('\\') ? "*" : "\\*";
  // Owned here until the search has begun, so a failure frees it and leaves `listing` unchanged.
  auto made = std::make_unique<pfu_dir>();
  made->search = btk_FindFirstFileA(pattern.c_str(), &made->entry);
  if (made->search == win::INVALID_HANDLE) return pfu_status_from_errno();
  *listing = made.release();
  return PFU_SUCCESS;
}

int32_t pfu_readdir(pfu_dir* listing, pfuPath& name) {
  for (;;) {
    // In the first round the exchange gives true, and the entry found by pfu_opendir is used
    // without reading another, which would skip it.
    const bool isFound = std::exchange(listing->isPending, false) ||
                         btk_FindNextFileA(listing->search, &listing->entry);
    if (!isFound) return PFU_END_OF_FILE;
    const std::string_view found = listing->entry.name;
    if (found == "." || found == "..") continue;
    // The entry is used up even if its name is too long, so the next call goes on with the one
    // after it.
    return pfuEntryName(listing->entry.name, name) ? PFU_SUCCESS : PFU_TOO_LONG;
  }
}

int32_t pfu_readdir_match(pfu_dir* listing, const char* pattern, pfuPath& name) {
  for (;;) {
    const int32_t status = pfu_readdir(listing, name);
    const bool takesAll = !pattern || !*pattern;
    // Any status other than success also ends the loop, including PFU_END_OF_FILE; only names that
    // don't match are passed over.
    if (status != PFU_SUCCESS || takesAll || simple_glob_match(name, pattern)) return status;
  }
}

void pfu_closedir(pfu_dir** listing) {
  btk_FindClose((*listing)->search);
  // Also sets the caller's pointer to null.
  delete std::exchange(*listing, nullptr);
}

int32_t pfu_list_dir(const char* path, const char* pattern, char*** names) {
  pfu_dir* listing;
  int32_t status = pfu_opendir(path, &listing);
  if (status != PFU_SUCCESS) return status;
  *names = static_cast<char**>(xar_alloc(0, sizeof(char*), 4));
  pfuPath name;
  while ((status = pfu_readdir_match(listing, pattern, name)) == PFU_SUCCESS) {
    str_xar_insert(names, -1, name);
  }
  pfu_closedir(&listing);
  // The end of the folder is the expected way out, even if no name matched. After any other status
  // the names collected so far are freed, and the caller has nothing to free.
  if (status == PFU_END_OF_FILE) return PFU_SUCCESS;
  str_xar_free(names);
  return status;
}

// ---- Permissions

void pfu_set_default_modes(const int32_t* folders, const int32_t* files) {
  defaultFolderMode = *folders;
  defaultFileMode = *files;
}
void pfu_get_default_file_mode(int32_t* permissions) { *permissions = defaultFileMode; }
void pfu_get_default_dir_mode(int32_t* permissions) { *permissions = defaultFolderMode; }

int32_t pfu_mode_add_bits(int32_t*, int32_t, int32_t) { return 0; }
int32_t pfu_mode_remove_bits(int32_t*, int32_t, int32_t) { return 0; }
int32_t pfu_set_mode(const char*, const int32_t*) { return PFU_SUCCESS; }
int32_t pfu_same_mode(const int32_t*, const int32_t*) { return 1; }

int32_t pfu_change_permissions(const char* path, int32_t bits, int32_t permissionClass,
                               pfuBitChange* change) {
  pfu_file_info info;
  int64_t size;
  // examine doesn't fail for files of 2 GB or more, as pfu_stat would. `change` gets a local copy
  // of the permissions.
  const int32_t status = examine(path, &info, &size);
  if (status != PFU_SUCCESS) return status;
  if (!change(&info.permissions, bits, permissionClass)) return PFU_NO_CHANGE;
  return info.permissionClass == kOwner ? pfu_set_mode(path, &info.permissions) : PFU_NOT_OWNER;
}

int32_t pfu_add_permissions(const char* path, int32_t bits, int32_t permissionClass) {
  return pfu_change_permissions(path, bits, permissionClass, pfu_mode_add_bits);
}
int32_t pfu_remove_permissions(const char* path, int32_t bits, int32_t permissionClass) {
  return pfu_change_permissions(path, bits, permissionClass, pfu_mode_remove_bits);
}

int32_t pfu_grant_parent_access(const char* path, int32_t bits, pfuPath& parent,
                                int32_t* permissions, int32_t* isChanged) {
  *isChanged = 0;
  int32_t status = pfu_get_parent_dir(path, &parent, nullptr);
  if (status != PFU_SUCCESS) return status;
  pfu_file_info info;
  status = pfu_stat(parent, &info);
  if (status != PFU_SUCCESS) return status;
  *permissions = info.permissions;
  *isChanged = pfu_mode_add_bits(&info.permissions, bits, kOwner);
  // pfu_mode_add_bits returns 0, so the function ends here. By then the parent folder has been
  // found, and `permissions` has its value.
  if (!*isChanged) return PFU_SUCCESS;
  return info.permissionClass == kOwner ? pfu_set_mode(parent, &info.permissions) : PFU_NOT_OWNER;
}

int32_t pfu_get_fixed_number(int32_t* number) {
  *number = 14500;
  return PFU_SUCCESS;
}
