// Copying, moving, emptying and removing whole folders. Symbolic links in them are copied and
// removed as links.
#include <string>
#include <utility>
#include <vector>

#include "platform/plat/trees.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/named_files.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/streams/container.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"

namespace {

using Entries = std::vector<pfaOwner>;

constexpr int32_t kAllMayWrite = 0777;

bool isLocal(const pfa* file) { return file->location == PFA_STD_FILESYSTEM; }
// isLink says whether an entry that was read from a folder is a symbolic link; for other records it
// is always false. isLinkOnDisk asks the disk.
bool isLink(const pfa* file) { return pfa_has_flag(file, PFA_LINK); }
bool isLinkOnDisk(pfa* dir) { return isLocal(dir) && btk_disk().isLink(pfafs_path(dir)); }

// Returns true when what exists under the name of a folder isn't a folder.
bool isFile(pfa* dir) { return pfaloc_call_F(dir, PfaIsFolder) == PFA_E_NO_ERROR; }

// ---- Whether a tree can be removed

// Remembers the permissions of files that were made writable, and restores them unless the files
// have been removed.
class Unlocked {
 public:
  Unlocked() = default;
  Unlocked(const Unlocked&) = delete;
  ~Unlocked() {
    while (!changed_.empty()) {
      pfa_chmod(changed_.back().first.get(), changed_.back().second);
      changed_.pop_back();
    }
  }

  bool unlock(pfa* file) {
    int32_t mode = 0;
    if (pfa_get_mode(file, &mode) != 0 || pfa_chmod(file, kAllMayWrite) != 0) return false;
    changed_.emplace_back(pfa_duplicate(file), mode);
    return true;
  }
  void keepOpen() { changed_.clear(); }

 private:
  std::vector<std::pair<pfaOwner, int32_t>> changed_;
};

int32_t checkEntries(pfa* dir, bool force, Unlocked* unlocked) {
  Entries entries;
  if (const int32_t status = pfaReadEntries(dir, &entries)) return status;
  for (const pfaOwner& entry : entries) {
    if (isLink(entry.get())) continue;
    const bool isWritable = pfa_access(entry.get(), 2) || (force && unlocked->unlock(entry.get()));
    if (!isWritable) return PFA_E_NO_ACCESS;
    if (!pfa_is_dir(entry.get())) continue;
    if (const int32_t status = checkEntries(entry.get(), force, unlocked)) return status;
  }
  return PFA_E_NO_ERROR;
}

// Checks whether the whole tree can be removed, and returns 0 if so. With `force`, read-only files
// are made writable, and `unlocked` remembers them. Returns PFA_E_NO_SPACE or PFA_E_INVALID_NAME if
// the tree contains a name that is too long or not allowed in a file record, and PFA_E_NO_ACCESS
// for every other failure.
int32_t checkTree(pfa* dir, bool force, Unlocked* unlocked) {
  const int32_t status = checkEntries(dir, force, unlocked);
  const bool isTold = status == 0 || status == PFA_E_NO_SPACE || status == PFA_E_INVALID_NAME;
  return isTold ? status : int32_t{PFA_E_NO_ACCESS};
}

// ---- Removing

int32_t removeEntry(pfa* entry);

// Removes everything in a folder. After a failure it goes on, and returns the first failure at the
// end.
int32_t removeContents(pfa* dir) {
  Entries entries;
  int32_t worst = pfaReadEntries(dir, &entries);
  for (const pfaOwner& entry : entries) {
    const int32_t status = removeEntry(entry.get());
    // An entry that is missing was removed by another process, which is no failure.
    if (worst == 0 && status != PFA_E_NOT_FOUND) worst = status;
  }
  return worst;
}

// Removes a file, or a folder with its contents. On the local disk plat::RemoveTree does the work:
// other processes can't trick it into leaving the folder by putting links into it. Returns a
// pfaStatus.
int32_t removeEntry(pfa* entry) {
  if (!pfa_is_dir(entry)) return pfaloc_call_F(entry, PfaDeleteFile);
  if (isLink(entry)) return pfaloc_call_F(entry, PfaRemoveDir);
  if (isLocal(entry)) {
    const bool isGone = btk_disk().removeTree(pfafs_path(entry).c_str());
    const int32_t status = isGone ? int32_t{PFA_E_NO_ERROR} : pfafs_status_of_errno();
    dir_cache_invalidate_pfa(entry, true);
    return status;
  }
  const int32_t status = removeContents(entry);
  return status != 0 ? status : pfaloc_call_F(entry, PfaRemoveDir);
}

bool isRoot(pfa* dir) { return isLocal(dir) && btk_disk().areSame(pfafs_path(dir), "/"); }

int32_t deleteDir(pfa* dir, bool recursive, bool alsoItself, bool force) {
  if (!pfa_is_dir(dir)) return PFA_E_NOT_VALID;
  if (pfa_is_open(dir)) return PFA_E_NOT_ALLOWED;
  const char* refusal = nullptr;
  if (pfa_same_dir(dir, pfa_get_cur_dir())) refusal = "refusing to delete the working directory";
  if (isRoot(dir)) refusal = "refusing to delete root dir";
  if (refusal) {
    dbg_err_crash("pfa_delete_dir_low", "%s", refusal);
    return PFA_E_NOT_ALLOWED;
  }
  std::string path;
  if (isLocal(dir) && pfafs_find_own(dir, &path) != 0) return PFA_E_NOT_FOUND;
  if (alsoItself && isLinkOnDisk(dir)) return pfaloc_call_F(dir, PfaRemoveDir);

  Unlocked itself;
  const bool isWritable = pfa_access(dir, 2) || (force && itself.unlock(dir));
  if (!isWritable) return PFA_E_NO_ACCESS;
  if (recursive) {
    Unlocked unlocked;
    if (const int32_t status = checkTree(dir, force, &unlocked)) return status;
    unlocked.keepOpen();
    if (const int32_t status = removeContents(dir)) return status;
  }
  if (!alsoItself) return PFA_E_NO_ERROR;
  const int32_t status = pfaloc_call_F(dir, PfaRemoveDir);
  if (status == 0) itself.keepOpen();
  return status;
}

// ---- Copying

int32_t copyLink(pfa* from, pfa* to) {
  if (!isLocal(from) || !isLocal(to)) return PFA_E_NOT_ALLOWED;
  const std::string path = pfafs_path(from);
  const bool isCopied = btk_disk().copyLink(path.c_str(), pfafs_new_path(to).c_str(), true);
  return isCopied ? int32_t{PFA_E_NO_ERROR} : pfafs_status_of_errno();
}

bool isTaken(pfa* file) { return isLocal(file) ? pfafs_is_taken(file) : pfa_access(file, 0) != 0; }

int32_t copyTree(pfa* from, pfa* to);

int32_t copyEntry(pfa* entry, pfa* target) {
  if (isLink(entry)) return copyLink(entry, target);
  if (pfa_is_dir(entry)) return copyTree(entry, target);
  return pfa_copy_file(false, entry, PFA_AS_NAMED, target, PFA_AS_NAMED);
}

// Creates the folder `to` for a copy of `from`. On the local disk it never grants more access than
// `from` does, not even for a moment. Returns a pfaStatus.
int32_t makeFolderLike(pfa* from, pfa* to) {
  return isLocal(from) && isLocal(to) ? pfafs_make_folder_like(from, to) : pfa_make_dir(to);
}

int32_t copyMode(pfa* from, pfa* to) {
  if (isLocal(from) && isLocal(to)) return pfafs_copy_permissions(from, to);
  int32_t mode = 0;
  return pfa_get_mode(from, &mode) == 0 ? pfa_chmod(to, mode) : int32_t{PFA_E_NO_ERROR};
}

// Calls `work` with each entry of the folder `dir`, and with the file or folder of the same name in
// `copy`, which may not exist. Stops at the first failure and returns its pfaStatus.
template <class Work>
int32_t forEachPair(pfa* dir, pfa* copy, Work work) {
  Entries entries;
  int32_t status = pfaReadEntries(dir, &entries);
  for (size_t i = 0; status == 0 && i < entries.size(); i++) {
    pfaScratch target;
    status = pfaSameEntryIn(copy, entries[i].get(), &target);
    if (status == 0) status = work(entries[i].get(), &target);
  }
  return status;
}

int32_t copyContents(pfa* from, pfa* to) {
  const int32_t status = forEachPair(from, to, copyEntry);
  return status != 0 ? status : copyMode(from, to);
}

int32_t copyTree(pfa* from, pfa* to) {
  const int32_t status = makeFolderLike(from, to);
  return status != 0 ? status : copyContents(from, to);
}

// Whether `dir` lies in `tree`: copying a tree into itself would never end. On the local disk this
// follows the real parent folders, since a symbolic link may have led into the tree.
bool liesIn(pfa* dir, pfa* tree) {
  if (isLocal(dir) && isLocal(tree)) {
    return plat::LiesIn(pfafs_path(dir), pfafs_path(tree), btk_disk());
  }
  pfaScratch folder;
  int32_t status = pfa_copy_record(dir, &folder);
  for (; status == 0; status = pfa_get_parent(&folder, &folder)) {
    if (pfa_same_dir(&folder, tree)) return true;
  }
  return false;
}

int32_t findTarget(pfa* from, pfa* to, pfa* target, pfa* parent) {
  if (pfa_access(to, 0)) {
    const int32_t status = pfa_copy_record(to, parent);
    return status != 0 ? status : pfaSameEntryIn(to, from, target);
  }
  const int32_t status = pfa_copy_record(to, target);
  return status != 0 ? status : pfa_get_parent(target, parent);
}

// Copies a tree to the new folder `target`. After a failure, removes what was copied. Returns a
// pfaStatus.
int32_t copyAll(pfa* from, pfa* target) {
  pfaScratch parent;
  int32_t status = pfa_get_parent(target, &parent);
  if (status == 0 && !pfa_access(&parent, 0)) status = pfa_make_dir(&parent);
  if (status != 0 && status != PFA_E_EXIST) return status;
  if ((status = makeFolderLike(from, target)) != 0) return status;
  status = copyContents(from, target);
  if (status != 0) static_cast<void>(deleteDir(target, true, true, true));
  return status;
}

// ---- Moving to another disk: copies the tree, then removes the original

int32_t copyForMove(pfa* from, pfa* target) {
  if (isLinkOnDisk(from)) return copyLink(from, target);
  pfaScratch parent;
  if (const int32_t status = pfa_get_parent(from, &parent)) return status;
  if (!pfa_access(&parent, 2)) return PFA_E_NO_ACCESS;
  {
    Unlocked unlocked;
    if (const int32_t status = checkTree(from, true, &unlocked)) return status;
  }
  return copyAll(from, target);
}

bool isSameFile(pfa* entry, pfa* copy) {
  if (!isLocal(entry) || !isLocal(copy)) return true;
  return plat::IsCopied(pfafs_path(entry), pfafs_path(copy), btk_disk());
}

// Copies files that other processes have added to `dir` or changed in it since `copy` was made.
// Returns a pfaStatus.
int32_t copyChanges(pfa* dir, pfa* copy) {
  return forEachPair(dir, copy, [](pfa* entry, pfa* target) {
    if (!isTaken(target)) return copyEntry(entry, target);
    if (isLink(entry)) return int32_t{PFA_E_NO_ERROR};
    if (pfa_is_dir(entry)) return copyChanges(entry, target);
    if (isSameFile(entry, target)) return int32_t{PFA_E_NO_ERROR};
    return pfa_copy_file(true, entry, PFA_AS_NAMED, target, PFA_AS_NAMED);
  });
}

// Removes the folder `dir`, whose copy is `copy`. Fails at the first file or folder that doesn't
// exist in `copy`, and leaves that one in `dir`. Returns a pfaStatus.
int32_t removeCopied(pfa* dir, pfa* copy) {
  const int32_t status = forEachPair(dir, copy, [](pfa* entry, pfa* target) {
    if (!isTaken(target)) return int32_t{PFA_E_EXIST};
    if (pfa_is_dir(entry) && !isLink(entry)) return removeCopied(entry, target);
    const int32_t removed = pfaloc_call_F(entry, pfa_is_dir(entry) ? PfaRemoveDir : PfaDeleteFile);
    return removed == PFA_E_NOT_FOUND ? int32_t{PFA_E_NO_ERROR} : removed;
  });
  return status != 0 ? status : pfaloc_call_F(dir, PfaRemoveDir);
}

int32_t removeLocked(pfa* dir, pfa* copy) {
  Unlocked unlocked;
  if (!pfa_access(dir, 2) && !unlocked.unlock(dir)) return PFA_E_NO_ACCESS;
  int32_t status = checkTree(dir, true, &unlocked);
  if (status == 0) status = removeCopied(dir, copy);
  if (status == 0) unlocked.keepOpen();
  return status;
}

// Returns whether the status of a failed rename means that the folder can't be renamed to its new
// place at all, so it has to be copied.
bool isUnable(int32_t status) { return status == PFA_E_NOT_ALLOWED || status == PFA_NO_METHOD; }

// Renames a folder, also in the list of encrypted files. Returns a pfaStatus.
int32_t renameDir(pfa* from, pfa* to) {
  const int32_t status = pfaloc_call_FF(from, PfaMoveDir, to);
  if (status == 0) pfac_renamed(from, to);
  return status;
}

// Renames the folder `dir` to an unused random name beside `place`, in the folder that contains
// `place`. `aside` receives the new name. Returns a pfaStatus.
int32_t setAside(pfa* place, pfa* dir, pfa* aside) {
  int32_t status = pfa_get_parent(place, aside);
  if (status == 0) status = pfa_set_temp_name(aside, OBJ_TYPE_DIR);
  if (status != 0) return status;
  if (dir->location != aside->location) return PFA_E_NOT_ALLOWED;
  return renameDir(dir, aside);
}

// Removes the folder `from`, which has been copied to `copy`. If possible, `from` is renamed first,
// so programs that still write into it get an error instead of losing files. After a failure, what
// is left gets its old name back. Returns a pfaStatus.
int32_t removeMoved(pfa* from, pfa* copy) {
  if (isLinkOnDisk(from)) return pfaloc_call_F(from, PfaRemoveDir);
  pfaScratch aside;
  const int32_t named = setAside(from, from, &aside);
  if (named != 0 && !isUnable(named)) return named;
  pfa* const rest = named == 0 ? &aside : from;
  int32_t status = copyChanges(rest, copy);
  if (status == 0) status = removeLocked(rest, copy);
  if (status == 0) pfac_removed(rest);
  if (status != 0 && named == 0) static_cast<void>(renameDir(&aside, from));
  return status;
}

// Returns whether a plain file in the folder `from` has to be encrypted in the new folder `to`.
bool enciphersAny(pfa* from, pfa* to) {
  if (!pfac_is_on() || isLinkOnDisk(from)) return false;
  bool isFound = false;
  static_cast<void>(forEachPair(from, to, [&](pfa* entry, pfa* target) {
    if (isLink(entry)) return int32_t{PFA_E_NO_ERROR};
    isFound = pfa_is_dir(entry) ? enciphersAny(entry, target) : pfac_enciphers_copy(entry, target);
    return isFound ? int32_t{PFA_E_QUIT} : int32_t{PFA_E_NO_ERROR};
  }));
  return isFound;
}

int32_t moveAll(pfa* from, pfa* target) {
  if (from->location == target->location && !enciphersAny(from, target)) {
    const int32_t status = renameDir(from, target);
    if (!isUnable(status)) return status;
  }
  const int32_t status = copyForMove(from, target);
  return status != 0 ? status : removeMoved(from, target);
}

int32_t moveOrCopy(pfa* from, pfa* to, bool copies) {
  const bool isTarget = pfa_is_dir(to) || (pfa_is_valid(to) && to->objectType == OBJ_TYPE_PLAIN);
  if (!pfa_is_dir(from) || !isTarget) return PFA_E_NOT_VALID;
  if (!pfa_access(from, 0)) return PFA_E_NOT_FOUND;
  if (isFile(from)) return PFA_E_NOT_VALID;
  if (pfa_has_flag(from, PFA_SUBSTITUTE)) {
    dbg_err_crash("pfa_move_or_copy_dir", "substitute stream");
    return PFA_E_NOT_ALLOWED;
  }
  if (pfa_is_open(to)) return PFA_E_NOT_ALLOWED;
  if (!pfa_is_dir(to)) {
    if (const int32_t status = pfa_put_obj_type(to, OBJ_TYPE_DIR)) return status;
  }
  pfaScratch target;
  pfaScratch parent;
  if (const int32_t status = findTarget(from, to, &target, &parent)) return status;
  if (pfa_access(&target, 0)) return PFA_E_EXIST;
  if (liesIn(&parent, from)) return PFA_E_NOT_ALLOWED;
  if (pfa_is_local_host(from) == 0 || pfa_is_local_host(&target) == 0) return PFA_E_NO_ACCESS;
  if (pfa_access(&parent, 0) && !pfa_access(&parent, 2)) return PFA_E_NO_ACCESS;

  pfaScratch source;  // a closed copy, even if `from` is open
  if (const int32_t status = pfa_copy_record(from, &source)) return status;
  const int32_t status = copies ? copyAll(&source, &target) : moveAll(&source, &target);
  if (status != 0 || copies) return status;
  dir_cache_invalidate_pfa(from, true);
  dir_cache_invalidate_pfa(&target, true);
  constexpr uint32_t kOpening = PFA_OPEN | PFA_BORROWS | PFA_COUNTED;
  to->stream = std::exchange(from->stream, nullptr);
  to->flags |= from->flags & kOpening;
  from->flags &= ~kOpening;
  return pfaTakeName(&target, to);
}

// ---- Replacing

// Renames the folder `fresh` to `to`, in place of the old folder with that name. `old` receives the
// name that the old folder has afterwards. If the disk supports it, a folder named `to` exists at
// every moment. Returns a pfaStatus.
int32_t swapIn(pfa* fresh, pfa* to, pfa* old) {
  int32_t status = pfa_copy_record(fresh, old);
  if (status == 0) status = pfafs_exchange(fresh, to);
  if (status == 0) pfac_renamed(fresh, to);
  if (status != PFA_E_NOT_ALLOWED) return status;
  status = pfa_get_parent(to, old);
  if (status == 0) status = pfa_set_temp_name(old, OBJ_TYPE_DIR);
  if (status == 0) status = moveAll(to, old);
  if (status != 0) return status;
  status = moveAll(fresh, to);
  if (status != 0) static_cast<void>(moveAll(old, to));
  return status;
}

bool mayGo(pfa* dir) {
  Unlocked none;
  return isLinkOnDisk(dir) || (pfa_access(dir, 2) && checkTree(dir, false, &none) == 0);
}

}  // namespace

int32_t pfa_replace_dir(pfa* from, pfa* to) {
  std::string path;
  if (!pfa_is_dir(from) || !pfa_is_dir(to)) return PFA_E_NOT_VALID;
  if (!isLocal(from) || !isLocal(to)) return PFA_E_NOT_ALLOWED;
  if (const int32_t status = pfafs_find_own(from, &path)) return status;
  if (isFile(from)) return PFA_E_NOT_VALID;
  // A folder exists whose name differs from `to` in case. That isn't the folder to replace.
  if (pfafs_find_own(to, &path) != 0) return PFA_E_EXIST;
  if (pfa_same_dir(to, pfa_get_cur_dir()) || liesIn(from, to) || liesIn(to, from)) {
    return PFA_E_NOT_ALLOWED;
  }
  if (!mayGo(to)) return PFA_E_NO_ACCESS;

  pfaScratch fresh;
  int32_t status = setAside(to, from, &fresh);
  const bool isRenamed = status == 0;
  if (isUnable(status)) status = copyForMove(from, &fresh);
  if (status != 0) return status;
  pfaScratch old;
  if ((status = swapIn(&fresh, to, &old)) != 0) {
    static_cast<void>(isRenamed ? renameDir(&fresh, from) : deleteDir(&fresh, true, true, true));
    return status;
  }
  if (!isRenamed) status = removeMoved(from, to);
  const int32_t removed = deleteDir(&old, true, true, false);
  if (removed == 0) pfac_removed(&old);
  return status != 0 ? status : removed;
}

int32_t pfa_copy_dir(pfa* from, pfa* to) { return moveOrCopy(from, to, true); }
int32_t pfa_move_dir(pfa* from, pfa* to) { return moveOrCopy(from, to, false); }

int32_t pfa_delete_dir(pfa* dir, bool recursive, bool force) {
  return deleteDir(dir, recursive, true, force);
}
int32_t pfa_empty_dir(pfa* dir, bool force) { return deleteDir(dir, true, false, force); }
