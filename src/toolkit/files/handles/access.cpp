/*
 * Answers questions about access, owner, group and the hidden flag for files of the standard file
 * system. pfafs_register_access enters four functions that take a file record; they turn it into a
 * path, and three of them pass that on to the functions at the end, which can also be called with
 * a path directly. Causes of failure travel through win::GetLastError, so nothing may change that
 * value between a failed call and its report.
 */
#include "toolkit/files/handles/access.h"

#include <unistd.h>

#include <cstring>
#include <string>

#include "platform/plat/text.h"
#include "platform/win/error.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"
#include "toolkit/text/wide.h"

namespace {

// These are bits, but checkAccess accepts just 0, 1, 2, 4 and 6: running can't be combined with
// the others.
constexpr int32_t kToRun = 1, kToWrite = 2, kToRead = 4;

// Goes by the extension alone, in any case, and not by permissions: tool.Exe counts as executable
// with mode 0644.
bool isExecutable(const pfa* file) {
  pfaText extension;
  if (pfa_get_part(file, PFA_PART_EXT, extension, kPfaRoom) != PFA_E_NO_ERROR) return false;
  for (const char16_t* known : {u"BAT", u"COM", u"EXE", u"DLL"}) {
    if (wstr_casecmp(extension, known) == 0) return true;
  }
  return false;
}

// Returns whether this process may read or write a file, as `mode` asks. A file without any write
// permission counts as read-only even for root.
bool isAllowed(const std::string& path, int32_t mode) {
  const int wanted = (mode & kToWrite ? W_OK : 0) | (mode & kToRead ? R_OK : 0);
  struct stat info;
  const plat::Disk& disk = btk_disk();
  if (disk.access(path.c_str(), wanted) != 0) return false;
  // access has already approved this process, so any write bit is enough here. With mode 0444,
  // root passes access but is refused by this test. Folders, and files whose stat fails, keep the
  // answer of access.
  return !(mode & kToWrite) || disk.stat(path.c_str(), &info) != 0 || S_ISDIR(info.st_mode) ||
         (info.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) != 0;
}

// Returns 1 or 0, not a status. A missing file gives 0 for every mode, even a bad one, which is
// then not reported. Looking with lstat means that a link is itself the thing found, whether or
// not its target exists.
int32_t checkAccess(pfa* file, int32_t mode, int32_t) {
  std::string path;
  struct stat info;
  if (!pfafs_find(file, btk_disk().lstat, &path, &info)) return 0;
  switch (mode) {
    case 0:
      return 1;
    case kToRun:
      return isExecutable(file);
    case kToWrite:
    case kToRead:
    case kToRead | kToWrite:
      return isAllowed(path, mode);
    default:
      dbg_err_info("Win32_pfa_access_work", "bad mode %d", mode);
      return 0;
  }
}

// An empty path means that the record has no name on the local disk, which is PFA_E_NOT_VALID,
// here and in the two functions below.
int32_t getOwners(pfa* file, char* owner, char* group, char* sameOwner) {
  const std::string path = pfafs_path(file);
  return path.empty() ? int32_t{PFA_E_NOT_VALID}
                      : pfa_get_owners(path.c_str(), owner, group, sameOwner);
}

int32_t setOwners(pfa* file, const char* owner, const char* group) {
  const std::string path = pfafs_path(file);
  return path.empty() ? int32_t{PFA_E_NOT_VALID}
                      : pfafs_set_owner_group(plat::ToUtf16(path).c_str(), owner, group);
}

int32_t hide(pfa* file) {
  const std::string path = pfafs_path(file);
  return path.empty() ? int32_t{PFA_E_NOT_VALID} : pfafs_hide_file(plat::ToUtf16(path).c_str());
}

int32_t fail(const char* routine, const char* what) {
  dbg_err_info(routine, "%s failed: %d", what, static_cast<int>(win::GetLastError()));
  return PFA_E_ERROR;
}

// A name needs one byte more for its end, so 31 bytes fit and 32 don't. One that is too long
// leaves `to` unchanged and sets the last error, which fail then reports. With a null `to` there
// is nothing to do, and that counts as success.
bool hand(const std::string& name, char* to) {
  constexpr size_t kRoom = 32;
  if (to && name.size() < kRoom) memcpy(to, name.c_str(), name.size() + 1);
  return !to || name.size() < kRoom || win::Fail(win::ERROR_BUFFER_TOO_SMALL);
}

}  // namespace

void pfafs_register_access() {
  pfaRegister<PfaAccess, checkAccess>(PFA_STD_FILESYSTEM);
  pfaRegister<PfaGetOwners, getOwners>(PFA_STD_FILESYSTEM);
  pfaRegister<PfaChown, setOwners>(PFA_STD_FILESYSTEM);
  pfaRegister<PfaMakeHidden, hide>(PFA_STD_FILESYSTEM);
}

int32_t pfa_get_owners(const char* name, char* owner, char* group, char* sameOwner) {
  constexpr char kName[] = "pfa_get_owners";
  std::string user, userGroup;
  // One lookup serves both owner names, and what wasn't asked for isn't looked up. The group comes
  // first, so it may already be filled in when the owner fails.
  const bool wantsOwner = owner || sameOwner;
  if (group && !btk_GetFileOwner(name, nullptr, &userGroup)) {
    // Tells two failures apart: the file couldn't be read, or its owner is a number without an
    // account name.
    const bool isUnknown = win::GetLastError() == win::ERROR_NO_ACCOUNT;
    return fail(kName, isUnknown ? "LookupAccountSid for group" : "GetFileSecurity");
  }
  if (!hand(userGroup, group)) return fail(kName, "LookupAccountSid for group");
  if (wantsOwner && !btk_GetFileOwner(name, &user, nullptr)) {
    const bool isUnknown = win::GetLastError() == win::ERROR_NO_ACCOUNT;
    return fail(kName, isUnknown ? "LookupAccountSid for owner" : "GetFileSecurity");
  }
  if (!hand(user, owner) || !hand(user, sameOwner)) {
    return fail(kName, "LookupAccountSid for owner");
  }
  return PFA_E_NO_ERROR;
}

int32_t pfafs_set_owner_group(const char16_t* name, const char* owner, const char* group) {
  if (btk_SetFileOwner(name, owner, group)) return PFA_E_NO_ERROR;
  const bool isUnknown = win::GetLastError() == win::ERROR_NO_ACCOUNT;
  return fail("pfa_chown", isUnknown ? "LookupAccountName" : "SetFileSecurity");
}

int32_t pfafs_hide_file(const char16_t* name) {
  const uint32_t attributes = btk_GetFileAttributesW(name);
  if (attributes == win::NO_ATTRIBUTES) {
    dbg_err_info("pfa_make_file_hidden", "Could not find attributes, %d",
                 static_cast<int>(win::GetLastError()));
    return PFA_E_ERROR;
  }
  // A file that is hidden already isn't changed. If setting the flag fails, the result is
  // PFA_E_ERROR without a report, unlike above.
  const bool isHidden = attributes & win::ATTRIBUTE_HIDDEN ||
                        btk_SetFileAttributesW(name, attributes | win::ATTRIBUTE_HIDDEN);
  return isHidden ? PFA_E_NO_ERROR : PFA_E_ERROR;
}
