/*
 * Answers questions about files and folders and changes them: size, times and modes, deleting,
 * moving, renaming, compressing and making folders. The public functions check the file records
 * and then pass the work to the method of the record's location through the pfaloc_call functions,
 * which yield PFA_NO_METHOD where a location lacks it; some callers then fall back to another way.
 * Operations that alter a folder invalidate the folder cache after success, and moves and renames
 * update the caller's record last. Most results are a pfaStatus with 0 for success, but pfa_access
 * returns nonzero for yes.
 */
#include "toolkit/files/operations.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <span>
#include <string>
#include <utility>

#include "platform/plat/moves.h"
#include "platform/plat/text.h"
#include "toolkit/codecs/compress.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/names/type_of_file.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/streams/container.h"
#include "toolkit/files/streams/text_stream.h"
#include "toolkit/files/versions.h"
#include "toolkit/memory/array.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/names/rules.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"
#include "toolkit/text/copies.h"
#include "toolkit/time/time_records.h"

namespace {

constexpr int32_t kWriteBits = 0222;

std::string nameForReport(pfa* file) {
  pfaText name;
  return pfa_get_full_wname(file, name) == 0 ? plat::ToUtf8(name) : "";
}

// Write the full name under which a file is looked up or created. nameOfOld, for an existing file,
// keeps the case of the name. nameOfNew writes the name in lower case if new files of this type
// need that. Both return a pfaStatus.
int32_t nameOfOld(pfa* file, pfaText& name) { return pfa_get_full_wname_fold(file, name, false); }
int32_t nameOfNew(pfa* file, pfaText& name) {
  return pfa_get_full_wname_fold(file, name, pfafs_folds_new_name(file));
}

int32_t reportInvalid(const char* routine) {
  dbg_err_crash(routine, "Fake Pfa used for input.");
  return PFA_E_NOT_VALID;
}

}  // namespace

// ---- Questions

int32_t pfa_access(pfa* file, int32_t mode) {
  if (!pfa_is_valid(file)) return 0;
  // A record with PFA_LISTED is looked up by exactly its name. Others are looked up without regard
  // to case if their names fold.
  const int32_t folds = !pfa_has_flag(file, PFA_LISTED) && pfa_names_fold_case(file);
  return pfaloc_call_FII(file, PfaAccess, mode, folds);
}

int32_t pfa_access_quiet(pfa* file, int32_t mode) { return pfa_access(file, mode); }

static std::atomic<int32_t> gLimitMode = 3;
// Returns the mode that was set before, so that a caller can put it back later.
int32_t pfa_set_limit_filesize_mode(int32_t mode) { return gLimitMode.exchange(mode); }
int32_t pfa_get_limit_filesize_mode() { return gLimitMode; }

int32_t pfa_get_file_size(pfa* file, int64_t* size) {
  if (!pfa_is_valid(file) || !size) return PFA_E_NOT_VALID;
  const int32_t status = pfaloc_call_FP(file, PfaGetFileSize, size);
  // When the limit is on, a larger size is cut to its low 32 bits and reported with
  // PFA_E_NOT_ALLOWED. 5 GiB, 5368709120, becomes 1073741824; 3 GiB keeps its value, but gets the
  // same status. The caller therefore finds a number in `size` despite the failure.
  if (status != 0 || *size <= INT32_MAX || !get_limit_filesize_to_2GB_in_PFA()) return status;
  *size = static_cast<uint32_t>(*size);
  dbg_err_info(__func__, "truncating to %lld for %s", *size, nameForReport(file).c_str());
  return PFA_E_NOT_ALLOWED;
}

int32_t pfa_get_file_size_long(pfa* file, int32_t* size) {
  int64_t whole = 0;
  if (!size) return PFA_E_NOT_VALID;
  if (const int32_t status = pfa_get_file_size(file, &whole)) return status;
  // Reached when the 2 GB limit is off. `size` is left unwritten on this and every other failure.
  if (whole > INT32_MAX) {
    dbg_err_info(__func__, "overflow in %s", nameForReport(file).c_str());
    return PFA_E_NO_SPACE;
  }
  *size = static_cast<int32_t>(whole);
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_file_time(pfa* file, ptime* accessed, ptime* modified, ptime* changed) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  return pfaloc_call_FPPP(file, PfaGetFileTime, accessed, modified, changed);
}

int32_t pfa_get_mode(pfa* file, int32_t* mode) {
  return pfa_is_valid(file) ? pfaloc_call_FP(file, PfaGetMode, mode) : int32_t{PFA_E_NOT_VALID};
}

int32_t pfa_get_avail_blocks(pfa* file, uint32_t* blocks, uint32_t* blockSize) {
  if (!pfa_is_valid(file)) return reportInvalid(__func__);
  return pfaloc_call_FPP(file, PfaGetAvailBlocks, blocks, blockSize);
}

int32_t pfa_get_avail_bytes(pfa* file, double* bytes) {
  uint32_t blocks = 0;
  uint32_t size = 0;
  *bytes = -1;
  const int32_t status = pfa_get_avail_blocks(file, &blocks, &size);
  // The product is computed as a double because it can exceed 32 bits: 2000000 blocks of 4096
  // bytes are 8192000000 bytes. If the call fails, the caller sees -1.
  if (status == 0) *bytes = static_cast<double>(blocks) * size;
  return status;
}

// ---- Attributes

int32_t pfa_chmod(pfa* file, int32_t mode) {
  return pfa_is_valid(file) ? pfaloc_call_FI(file, PfaChmod, mode) : int32_t{PFA_E_NOT_VALID};
}

int32_t pfa_chown(pfa* file, const char* owner, const char* group) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  return pfaloc_call_FPP(file, PfaChown, owner, group);
}

int32_t pfa_make_file_read_only(pfa* file, bool on) {
  if (!pfa_is_valid(file)) return reportInvalid(__func__);
  int32_t mode = 0;
  if (const int32_t status = pfa_get_mode(file, &mode)) return status;
  // All three write bits change together, and the earlier ones aren't remembered. Mode 0644
  // becomes 0444 when switched on, and 0444 becomes 0666 when switched off.
  return pfa_chmod(file, on ? mode & ~kWriteBits : mode | kWriteBits);
}

int32_t pfa_make_file_hidden(pfa* file) {
  if (!pfa_is_valid(file)) return reportInvalid(__func__);
  // Only a name that begins with a dot can be hidden; others are refused before the location is
  // asked.
  if (!pfaPartView(file, PFA_PART_NAME).starts_with(u'.')) return PFA_E_ERROR;
  return pfaloc_call_F(file, PfaMakeHidden);
}

int32_t pfa_set_file_mtime(pfa* file, const ptime* time) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  ptime now;
  // A null `time` means the current time.
  const int32_t status = pfaloc_call_FP(file, PfaSetFileMTime, time ? time : ptime_now_utc(&now));
  return status == PFA_NO_METHOD ? int32_t{PFA_E_NOT_ALLOWED} : status;
}

int32_t pfa_copy_file_mtime(pfa* from, pfa* to) {
  ptime modified;
  const int32_t status = pfa_get_file_time(from, nullptr, &modified, nullptr);
  return status != 0 ? status : pfa_set_file_mtime(to, &modified);
}

int32_t pfa_truncate_file(pfa* file, int64_t length) {
  if (!pfa_is_open(file)) return PFA_E_ERROR;
  // The text stream is finished before the length changes. If that fails, the file isn't
  // truncated.
  if (const int32_t status = pfaFinishText(file)) return status;
  const int32_t status = pfaloc_call_FLP(file, PfaTruncateFile, &length);
  if (status != 0) return status;
  pfa_stream* const stream = file->stream;
  // With a mark of 3 bytes, a length of 2 cuts into it and the mark counts as gone, while a length
  // of 3 keeps it.
  if (length < stream->markLength) {  // the byte order mark was cut, too
    stream->markLength = 0;
    stream->isMarkDue = true;
  }
  return pfa_rewind(file);  // to the start of the text, which is behind the mark
}

int32_t pfa_setbuf(pfa* file, char* buffer) {
  return pfa_is_open(file) ? pfaloc_call_FLP(file, PfaSetbuf, buffer) : int32_t{PFA_E_INACTIVE};
}

int32_t pfa_set_unbuffered(pfa* file) {
  if (pfa_is_dir(file) || !pfa_is_open(file)) return PFA_E_INACTIVE;
  // The status is dropped on purpose of the return value below: an open file gives success even if
  // its location can't change the buffer.
  pfa_setbuf(file, nullptr);
  return PFA_E_NO_ERROR;
}

int32_t pfa_setvbuf(pfa* file, char* buffer, int32_t mode, int32_t size) {
  if (!pfa_is_open(file)) return PFA_E_INACTIVE;
  return pfaloc_call_FLPII(file, PfaSetvbuf, buffer, mode, size);
}

// ---- Deleting

static int32_t deleteVersion(pfa* file, int32_t version) {
  // The record is pointed at one version only for the call. The flags are saved along with the
  // version because pfaNameVersion may clear PFA_LISTED.
  const int16_t before = file->version;
  const uint32_t flags = file->flags;
  pfaNameVersion(file, version);
  const int32_t status = pfaloc_call_F(file, PfaDeleteFile);
  file->version = before;
  file->flags = flags;
  return status;
}

static int32_t deleteNewest(pfa* file) {
  int32_t newest = 0;
  const int32_t status = pfa_get_file_version(file, PFA_NEWEST, &newest);
  return status != 0 ? status : deleteVersion(file, newest);
}

static int32_t deleteAll(pfa* file) {
  int32_t* versions = nullptr;
  if (pfa_get_versions(file, &versions) < 0) return PFA_E_NO_ACCESS;
  int32_t status = PFA_E_NO_ERROR;
  for (const int32_t version : xar_elements(versions)) {
    // After the first failure the remaining versions are left alone. Versions deleted before it
    // stay deleted.
    if (status == 0) status = deleteVersion(file, version);
  }
  xar_free(&versions);
  return status;
}

int32_t pfa_delete_file(pfa* file, int32_t which) {
  if (!pfa_is_valid(file) || pfa_is_dir(file)) return PFA_E_NOT_VALID;
  if (pfa_is_open(file) || pfa_is_local_host(file) == 0) return PFA_E_NOT_ALLOWED;
  // This status remains if `which` is none of the three known values.
  int32_t status = PFA_E_INVALID_INPUT;
  if (which == PFA_DELETE_NAMED) status = pfaloc_call_F(file, PfaDeleteFile);
  if (which == PFA_DELETE_NEWEST) status = deleteNewest(file);
  if (which == PFA_DELETE_ALL) status = deleteAll(file);
  if (status == 0) dir_cache_invalidate_pfa(file, false);
  return status;
}

// ---- Moving and renaming

// Checks whether `from` may be moved to `to`, and returns 0 if so, otherwise the pfaStatus of the
// failure. A move is refused if it would replace a read-only file, or replace a file by a symbolic
// link to itself. This has to be checked whether the file is moved by renaming or by copying.
static int32_t checkMove(pfa* from, pfa* to) {
  std::string path;
  // Only a source on the local disk is checked. If the target is elsewhere, it is enough that the
  // source can be found.
  if (from->location != PFA_STD_FILESYSTEM) return PFA_E_NO_ERROR;
  if (const int32_t status = pfafs_find_own(from, &path)) return status;
  const bool isLocal = to->location == from->location;
  return isLocal ? pfafs_check_move(path, pfafs_new_path(to)) : int32_t{PFA_E_NO_ERROR};
}

// Moves a file by copying and deleting it, for files that can't be renamed to their new place. If
// that fails, a new `target` is deleted, and an old one on the local disk is restored. Returns a
// pfaStatus.
static int32_t moveByCopy(pfa* from, pfa* target) {
  if (pfa_is_open(from)) return PFA_E_NOT_ALLOWED;  // what is written later would be lost
  const bool isLocal = target->location == PFA_STD_FILESYSTEM;
  // This has to be asked before copying, because afterwards the target exists in either case.
  const bool isNew = !pfa_access(target, 0);
  plat::KeptFile old(isLocal ? pfafs_new_path(target) : "", btk_disk());
  if (isLocal && !old.Keep()) return pfafs_status_of_errno();
  int32_t status = pfa_copy_file(false, from, PFA_AS_NAMED, target, PFA_AS_NAMED);
  if (status != 0) return status;
  // The source is deleted only after the copy succeeded, so a failed copy never costs the
  // original.
  status = pfa_delete_file(from, PFA_DELETE_NAMED);
  if (status == 0) return status;
  if (isLocal) {
    old.PutBack();
    dir_cache_invalidate_pfa(target, false);
  } else if (isNew) {
    static_cast<void>(pfa_delete_file(target, PFA_DELETE_NAMED));
  }
  return status;
}

// Moves a file to a new name or into a folder. The location's own rename is tried first, then a
// copy followed by deleting. `from` may be open, but then it can only be renamed, not copied.
// After success `from` names the file at its new place.
int32_t pfa_move_file(pfa* from, pfa* to) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to) || pfa_is_dir(from)) return PFA_E_NOT_VALID;
  if (!pfa_access(from, 0)) return PFA_E_NOT_FOUND;
  if (pfa_is_open(to) || pfa_is_local_host(to) == 0) return PFA_E_NOT_ALLOWED;
  if (pfa_has_flag(from, PFA_SUBSTITUTE)) {
    dbg_err_crash(__func__, "substitute stream");
    return PFA_E_NOT_ALLOWED;
  }
  pfaScratch inside;
  pfa* target = to;
  if (pfa_is_dir(to)) {
    if (pfa_same_dir(from, to)) {
      dbg_err_info(__func__, "can't copy to itself");
      return PFA_E_NOT_ALLOWED;
    }
    // Given a folder, the move goes to an entry of the same name inside it. That name is built in
    // a scratch record, and `to` stays a folder.
    if (const int32_t status = pfaSameEntryIn(to, from, &inside)) return status;
    target = &inside;
  }
  if (const int32_t status = checkMove(from, target)) return status;
  pfaText oldName;
  pfaText newName;
  if (nameOfOld(from, oldName) != 0 || nameOfNew(target, newName) != 0) { return PFA_E_NOT_VALID; }

  // A plain file that has to be encrypted in its new place is copied there.
  const bool isSameLocation =
      from->location == target->location && !pfac_enciphers_copy(from, target);
  // PFA_NO_METHOD stands here for a rename that wasn't tried. It is nonzero, so it leads to the
  // copy below.
  int32_t status = isSameLocation ? pfaloc_call_FPP(from, PfaRenameFile, oldName, newName)
                                  : int32_t{PFA_NO_METHOD};
  // Within the local disk, a move that failed isn't tried again as a copy, because copying would
  // fail, too.
  const bool isFinal = isSameLocation && from->location == PFA_STD_FILESYSTEM;
  if (status != 0 && !isFinal) status = moveByCopy(from, target);
  if (status != 0) return status;
  dir_cache_invalidate_pfa(from, false);
  dir_cache_invalidate_pfa(target, false);

  // The open stream passes to `to` only if `to` itself names the new file. If `to` is a folder,
  // the target is a scratch record that ends with this function, so the stream stays in `from`.
  if (target == to && pfa_is_open(from)) {
    constexpr uint32_t kOpening = PFA_OPEN | PFA_COUNTED;
    to->stream = std::exchange(from->stream, nullptr);
    to->encoding = from->encoding;
    to->flags |= from->flags & kOpening;
    // The flags leave `from` together with the stream, so that just one of the two records counts
    // as open.
    from->flags &= ~kOpening;
  }
  pfaTellListeners(PFA_MOVED_FILE, from, target);  // before `from` gets its new name
  return pfaTakeName(target, from);
}

int32_t pfa_rename_file(pfa* file, const char16_t* fullName) {
  pfaText name;
  if (!pfa_is_valid(file) || nameOfOld(file, name) != 0) return PFA_E_NOT_VALID;
  const int32_t status = pfaloc_call_FPP(file, PfaRenameFile, name, fullName);
  // The new name is parsed only after a successful rename. If it can't be parsed, pfac_renamed is
  // skipped, but the rename still counts as done.
  const pfaOwner renamed(status == 0 ? pfa_alloc_os_path(fullName) : nullptr);
  if (renamed) pfac_renamed(file, renamed.get());
  return status;
}

static bool isNameFor(const pfa* file, const char16_t* name) {
  constexpr size_t kShort = 32;
  const obj_type* const type = search_by_type(file->objectType);
  const size_t length = std::u16string_view(name).size();
  if (length == 0 || std::u16string_view(name).find_first_of(u"/\\") != std::u16string_view::npos) {
    return false;
  }
  // Names of up to 31 units pass this test for every type. Longer ones must stay below the limit
  // of their type: with a limit of 80, 79 units pass and 80 are refused.
  if (length >= kShort && length >= static_cast<size_t>(type->name_len_limit)) return false;
  return (type->flags & OBJ_TYPE_FREE_NAMES) || file->objectType == OBJ_TYPE_PLAIN ||
         !name_has_invalid_char_cur(name);
}

// Gives the file record of a file or folder a new name. The folder that contains it stays the same.
// Returns a pfaStatus.
static int32_t putName(pfa* file, const char16_t* name) {
  if (!pfa_is_dir(file)) return pfa_put_part(file, PFA_PART_NAME, name);
  // A folder's name is the end of its path, so the record first becomes the parent and then takes
  // the new name below it. pfa_get_parent allows the same record for both arguments.
  const int32_t status = pfa_get_parent(file, file);
  return status != 0 ? status : pfa_resolve_rel_text(file, file, name);
}

static int32_t renameOne(pfa* file, pfa* renamed) {
  pfaText oldName;
  pfaText newName;
  if (nameOfOld(file, oldName) != 0) return PFA_E_INVALID_NAME;
  if (nameOfNew(renamed, newName) != 0) return PFA_E_INVALID_NAME;
  const int32_t status = pfaloc_call_FPP(file, PfaRenameFile, oldName, newName);
  if (status == 0) pfac_renamed(file, renamed);
  return status;
}

static int32_t renameAll(pfa* file, pfa* renamed) {
  pfaText oldName;
  pfaText newName;
  // Both names are written with version 0, for the method that renames all versions at once. The
  // loop below sets a version again for each single rename.
  file->version = renamed->version = 0;
  if (nameOfOld(file, oldName) != 0 || nameOfNew(renamed, newName) != 0) {
    return PFA_E_INVALID_NAME;
  }
  const int32_t atOnce = pfaloc_call_FPP(file, PfaRenamePI, oldName, newName);
  // Only a missing method leads to the loop. A real failure of the method is final.
  if (atOnce != PFA_NO_METHOD) return atOnce;
  int32_t* versions = nullptr;
  int32_t status = pfa_get_versions(file, &versions) > 0 ? PFA_E_NO_ERROR : PFA_E_NOT_FOUND;
  for (const int32_t version : xar_elements(versions)) {
    pfaNameVersion(file, version);
    renamed->version = file->version;
    const int32_t one = renameOne(file, renamed);
    // Unlike deleteAll, the loop goes on after a failure, so as many versions as possible get the
    // new name. The first failure is the one returned, and PFA_E_NOT_FOUND if there were no
    // versions.
    if (status == 0) status = one;
  }
  xar_free(&versions);
  return status;
}

// Creates the next version of the file, still empty, so that no other process takes this version.
// The real file replaces it later. Returns a pfaStatus.
static int32_t reserveNext(pfa* file) {
  const int32_t status = pfa_fopen_a(file, PFA_NEXT, "wb");
  return status != 0 ? status : pfa_close(file);
}

// Renames one version or all versions of a file within its folder. The work is done on two copies
// of the record, one with the old and one with the new name, so `file` gets its new name only
// after the rename succeeded.
int32_t pfa_rename(pfa* file, const char16_t* name, int32_t which) {
  if (!pfa_is_valid(file) || !name) return PFA_E_NOT_VALID;
  if (which < PFA_RENAME_NAMED || which > PFA_RENAME_ALL) return PFA_E_INVALID_INPUT;
  if (!isNameFor(file, name)) return PFA_E_INVALID_NAME;
  if (which == PFA_RENAME_NEWEST) {
    int32_t newest = 0;
    if (const int32_t status = pfa_get_file_version(file, PFA_NEWEST, &newest)) return status;
    // This has to come before the copies are made, because both take their version from `file`.
    // The caller's record keeps this version even if a later step fails.
    pfaNameVersion(file, newest);
  }
  pfaScratch old;
  pfaScratch renamed;
  int32_t status = pfa_copy_record(file, &old);
  if (status == 0) status = pfa_copy_record(file, &renamed);
  if (status == 0) status = putName(&renamed, name);
  // The reservation gives `renamed` its version, so it must come before renameOne writes the new
  // name.
  if (status == 0 && which == PFA_RENAME_TO_NEXT) status = reserveNext(&renamed);
  if (status != 0) return status;

  const int16_t version = file->version;
  status = which == PFA_RENAME_ALL ? renameAll(&old, &renamed) : renameOne(&old, &renamed);
  if (status != 0) {
    // The reserved version is still an empty file, which nothing will replace now.
    if (which == PFA_RENAME_TO_NEXT) pfaloc_call_F(&renamed, PfaDeleteFile);
    return status;
  }
  // renameAll leaves the record at version 0 or at the last version it renamed. A record that
  // named version 2 of three shall still name version 2 afterwards.
  if (which == PFA_RENAME_ALL) renamed.version = version;
  dir_cache_invalidate_pfa(file, true);
  return pfaTakeName(&renamed, file);
}

int32_t pfa_rename_a(pfa* file, const char* name, int32_t which) {
  return name ? pfa_rename(file, plat::ToUtf16(name).c_str(), which) : int32_t{PFA_E_NOT_VALID};
}

// Checks the whole list before any record is changed. All files must share the location of the
// first, because a single call to that location renames them all.
static int32_t checkRenaming(std::span<pfa*> files, std::span<const char16_t*> names) {
  if (!pfaloc_supports_method(files[0], PfaRenameFiles)) return PFA_E_ROOT_DIR;
  if (names.size() != files.size()) return PFA_E_INVALID_INPUT;
  for (size_t i = 0; i < files.size(); i++) {
    if (!pfa_is_valid(files[i])) return PFA_E_NOT_VALID;
    if (files[i]->location != files[0]->location) return PFA_E_INVALID_INPUT;
    if (!names[i] || !isNameFor(files[i], names[i])) return PFA_E_INVALID_NAME;
  }
  return PFA_E_NO_ERROR;
}

int32_t pfa_rename_files(pfa** files, const char16_t** names, void* cookie) {
  const std::span<pfa*> all = xar_elements(files);
  if (all.empty()) return PFA_E_NO_ERROR;
  int32_t status = checkRenaming(all, xar_elements(names));
  char16_t** before = nullptr;
  char16_t** after = nullptr;
  for (size_t i = 0; status == 0 && i < all.size(); i++) {
    pfaText name;
    // The old name has to be written before putName, which changes the record itself. From then on
    // the record can only yield the new name.
    if ((status = nameOfOld(all[i], name)) != 0) break;
    xar_append(&before, wstr_dup(name));
    if ((status = putName(all[i], names[i])) != 0) break;
    if ((status = nameOfNew(all[i], name)) == 0) xar_append(&after, wstr_dup(name));
  }
  if (status == 0) {
    status = pfaloc_call_PPPP(all[0]->location, PfaRenameFiles, files, before, after, cookie);
  }
  // This also runs after a failure, when `before` can hold one name more than `after`. Both lists
  // own their copies of the names.
  for (char16_t*** list : {&before, &after}) {
    for (char16_t* name : xar_elements(*list)) freemem(name);
    xar_free(list);
  }
  return status;
}

int32_t pfa_use_unversioned(pfa* file) {
  constexpr int32_t kNone = 22;
  if (!pfa_is_valid(file)) return PFA_E_INVALID_INPUT;
  if (!pfa_loc_numeric_versions(file)) return PFA_E_NOT_ALLOWED;
  // Only a record without a version or with version 1 can stand for a file without a version
  // number.
  if (file->version != 0 && file->version != 1) return kNone;
  const int16_t before = file->version;
  // Version 0 is tried in the record itself, and the former version is put back if no readable
  // file is found that way.
  pfa_put_version(file, 0);
  if (pfa_access(file, 4)) return PFA_E_NO_ERROR;
  pfa_put_version(file, before);
  return kNone;
}

int32_t pfa_compress_file(pfa* from, pfa* to) {
  constexpr int32_t kPiece = 131072;
  // Room for twice the input and 256 bytes more: 262400 bytes for a piece of 131072.
  constexpr int32_t kOutput = 2 * kPiece + 256;
  if (!pfa_is_valid(from) || !pfa_is_valid(to) || pfa_is_dir(from)) return PFA_E_NOT_VALID;
  if (!pfa_access(from, 0)) return PFA_E_NOT_FOUND;
  if (!pfa_access(from, 4) || !pfa_access(to, 2)) return PFA_E_NO_ACCESS;
  const auto input = std::make_unique<uint8_t[]>(kPiece);
  const auto output = std::make_unique<uint8_t[]>(kOutput);
  compress_state* state = nullptr;
  int32_t status = PFA_E_NO_ERROR;
  while (status == PFA_E_NO_ERROR) {
    int32_t count = 0;
    status = pfa_read_file(from, kPiece, &count, input.get());
    // The count is looked at before the status, so bytes that arrive together with the end of the
    // file are still compressed.
    if (count == 0) continue;
    const int32_t made =
        compress_buffer(output.get(), input.get(), &state, count, COMPRESS_RENEWING);
    const int32_t written = made < 0 ? PFA_E_ERROR : pfa_write_file(to, made, output.get());
    // A failed write replaces the status of the read, even PFA_E_QUIT. The loop then ends, and the
    // failure is returned below.
    if (written != 0) status = written;
  }
  constexpr uint8_t kHeader[] = {0x1F, 0x9D, 0x90};  // an empty file has this header, too
  int32_t made = sizeof kHeader;
  // The state is still null if no bytes were read. Otherwise it is ended here even after a
  // failure, which is why the status is tested only afterwards.
  if (state) {
    made = compress_buffer_end(output.get(), &state);
  } else {
    std::copy_n(kHeader, made, output.get());
  }
  if (status != PFA_E_QUIT) return status;
  return made < 0 ? int32_t{PFA_E_ERROR} : pfa_write_file(to, made, output.get());
}

// ---- Folders

// Removes the last folder from a path: "a/b/" becomes "a/". Returns false when there is none.
static bool cutLastName(std::u16string* path) {
  // Without this, the slash at the end would be found as the last one and nothing would be cut.
  // For "/" alone, nothing remains and the result is false.
  if (path->ends_with(u'/')) path->pop_back();
  const size_t slash = path->rfind(u'/');
  if (slash == std::u16string::npos) return false;
  path->resize(slash + 1);
  return true;
}

// Turns the record of a file into that of the folder containing it: the parts of the file name are
// emptied, and the path is left as it is.
static int32_t becomeFolder(pfa* file) {
  for (const int32_t part : {PFA_PART_NAME, PFA_PART_ITER}) {
    if (const int32_t status = pfa_put_part(file, part, u"")) return status;
  }
  file->version = 0;
  file->objectType = OBJ_TYPE_DIR;
  return pfa_put_part(file, PFA_PART_EXT, u"DIR");
}

// Asks the user interface for the folder that it shows above the folder `dir`. Returns
// PFA_E_NOT_FOUND when it leaves that to the disk.
static int32_t parentShown(pfa* dir, pfa* parent) {
  const auto ask = pfaUserInterface().parent;
  pfaText name;
  pfaText above = u"";
  if (!ask || pfa_get_full_wname(dir, name) != 0) return PFA_E_NOT_FOUND;
  const int32_t status = ask(name, above);
  // The answer is a full name that may lie in another location than `dir`, so it is parsed anew
  // rather than derived from `dir`.
  if (status == 0) return pfa_w_parse_in_location(parent, -1, above, PFA_PARSE_DIR, false);
  // Of the failures, only PFA_E_ROOT_DIR is an answer. The rest let pfa_get_parent work out the
  // folder from the path.
  return status == PFA_E_ROOT_DIR ? status : int32_t{PFA_E_NOT_FOUND};
}

// Finds the folder that contains a file or folder. For a folder the user interface is asked first;
// otherwise the last name is cut from the path. `file` and `parent` may be the same record.
int32_t pfa_get_parent(pfa* file, pfa* parent) {
  if (!pfa_is_valid(file) || !pfa_is_valid(parent)) return PFA_E_NOT_VALID;
  const int32_t shown = pfa_is_dir(file) ? parentShown(file, parent) : int32_t{PFA_E_NOT_FOUND};
  if (shown != PFA_E_NOT_FOUND) return shown;
  if (file != parent) {
    if (const int32_t status = pfa_copy_record(file, parent)) return status;
  }
  if (const int32_t status = pfa_make_rooted(parent)) return status;
  // The path of a file already names its folder, so no part of it has to be cut.
  if (!pfa_is_dir(parent)) return becomeFolder(parent);

  int32_t part = -1;
  pfaloc_get_part_indices(parent, nullptr, nullptr, &part);
  std::u16string path(part < 0 ? u"" : pfaPartView(parent, part));
  // At the top of a path there is nothing to cut, and the location may supply a parent of its own.
  // It reads from a copy because `parent` is also the output. Any failure here means that there is
  // no parent.
  if (path.empty() || path == u"/") {
    pfaScratch root;
    const int32_t status = pfa_copy_record(parent, &root);
    const bool isMade = status == 0 && pfaloc_call_FF(&root, PfaMakeParent, parent) == 0;
    return isMade ? PFA_E_NO_ERROR : PFA_E_ROOT_DIR;
  }
  if (!cutLastName(&path)) return PFA_E_NOT_FOUND;
  // Only the path part changes: for the folder "/a/b/" it becomes "/a/".
  if (const int32_t status = pfa_put_part(parent, part, path.c_str())) return status;
  return becomeFolder(parent);
}

// A file stands for the folder that contains it, so two files, two folders or one of each can be
// compared. Folders in different locations are never the same, and a failure counts as different.
bool pfa_same_dir(pfa* a, pfa* b) {
  pfaScratch folderOfA;
  pfaScratch folderOfB;
  const auto folderOf = [](pfa* file, pfa* folder) {
    return pfa_is_dir(file) ? pfa_copy_record(file, folder) : pfa_get_parent(file, folder);
  };
  if (!pfa_is_valid(a) || !pfa_is_valid(b) || a->location != b->location ||
      folderOf(a, &folderOfA) != 0 || folderOf(b, &folderOfB) != 0) {
    return false;
  }
  pfaText textOfA;
  pfaText textOfB;
  if (pfa_get_location(&folderOfA, textOfA) != 0 || pfa_get_location(&folderOfB, textOfB) != 0) {
    return false;
  }
  if (std::u16string_view(textOfA) == textOfB) return true;
  // The names differ, but may still mean the same folder. On the local disk, it isn't enough to
  // compare them without regard to case, because "a" and "A" can be two folders. So ask the disk.
  if (a->location == PFA_STD_FILESYSTEM) {
    return btk_disk().areSame(pfafs_path(&folderOfA), pfafs_path(&folderOfB));
  }
  // Folded names are compared only if the location says that case doesn't matter, that is, if the
  // method returns 0.
  return pfaloc_call_F(a, PfaCaseSensitiveLoc) == 0 && pfaFolded(textOfA) == pfaFolded(textOfB);
}

// Makes a folder along with the missing folders above it. If only "/a/" exists, the call for
// "/a/b/c/" first calls itself for "/a/b/". The recursion ends at a folder that exists or where no
// parent can be found.
int32_t pfa_make_dir(pfa* dir) {
  if (!pfa_is_valid(dir)) return PFA_E_NOT_VALID;
  if (!pfa_is_dir(dir)) return PFA_E_INVALID_INPUT;
  if (const int32_t status = pfa_make_rooted(dir)) return status;
  if (pfa_access(dir, 0)) return PFA_E_EXIST;
  pfaScratch parent;
  if (const int32_t status = pfa_get_parent(dir, &parent)) return status;
  if (!pfa_access(&parent, 0)) {
    const int32_t status = pfa_make_dir(&parent);
    if (status != 0 && status != PFA_E_EXIST) return status;  // another process may have created it
  } else if (!pfa_access(&parent, 2)) {
    return PFA_E_NO_ACCESS;
  }
  const int32_t status = pfaloc_call_F(dir, PfaMakeDir);
  // Only a folder that was really made invalidates the cache; each recursive call does this for
  // its own folder.
  if (status == 0) dir_cache_invalidate_pfa(dir, true);
  return status;
}
