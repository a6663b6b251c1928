/*
 * Runs whole operations on files that callers give by plain name or by record: reading a file into
 * memory, listing a folder's names, making temporary files, and deriving or completing names.
 * Functions that take a name parse it into a record they own for the length of the call, then hand
 * it to functions that take records. Temporary files are built in steps: pfa_set_temp_name puts a
 * random name into a record, and pfa_create_exclusive or pfa_copy_file then makes the file. Work
 * begun with pfa_local_temp_copy is ended with pfa_local_temp_finish.
 */
#include "toolkit/files/named_files.h"

#include <algorithm>
#include <cinttypes>
#include <string>
#include <utility>

#include "platform/plat/env.h"
#include "platform/plat/file.h"
#include "platform/plat/text.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/content_hint.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/names/type_of_file.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/stream_tools.h"
#include "toolkit/memory/array.h"
#include "toolkit/runtime/table.h"
#include "toolkit/text/copies.h"

// ---- Reading a whole file

int32_t pfa_read_whole_xar(pfa* file, const char* mode, int32_t choice, char** bytes,
                           int32_t* length, int32_t* encoding) {
  constexpr int32_t kBlock = 4096;
  constexpr int32_t kGrowth = 129;  // array setting: grow by half
  if (!bytes) return PFA_E_INVALID_INPUT;
  if (const int32_t status = pfa_fopen_a(file, choice, mode)) return status;
  // The array has elements of one byte and belongs to the caller from here on, even if reading
  // fails later; it then holds the blocks that came before the failure. If opening failed, it is
  // left untouched.
  xar_alloc_or_resize(bytes, 0, 1, kGrowth);
  int32_t status = PFA_E_NO_ERROR;
  while (status == 0) {
    char block[kBlock];
    int32_t count = 0;
    status = pfa_read_file(file, kBlock, &count, block);
    // The status ends the loop, not an empty block. Data that arrives together with PFA_E_QUIT is
    // therefore still appended below before the loop stops.
    if (count == 0) continue;
    // A block that would pass the limit is dropped whole, and PFA_E_NO_SPACE replaces whatever
    // status the read gave.
    const bool fits = xar_count(bytes) + count <= kXarBytes;
    if (!fits || !xar_alloc_or_append(bytes, count, 1, kGrowth, block)) status = PFA_E_NO_SPACE;
  }
  const int32_t found = pfa_get_encode(file);
  // Text gets a zero byte at its end, and the length counts it: an empty text file gives 1, an
  // empty raw file 0.
  if (found != ENC_T_RAW) xar_append(bytes, '\0');
  const int32_t closed = pfa_close(file);
  if (length) *length = xar_count(bytes);
  if (encoding) *encoding = found;
  // PFA_E_QUIT is the normal end of the file, so the result of closing decides then. Any other
  // error is returned in preference to it.
  return status == PFA_E_QUIT ? closed : status;
}

// Calls the function `read` with the file record `file`. Returns PFA_E_CANT_OPEN if the record is
// null, because its name couldn't be parsed.
template <class Read, class... Arguments>
static int32_t readNamed(pfaOwner file, Read read, Arguments... arguments) {
  // The owner is a parameter, so the record lives until `read` has returned and is freed on each
  // path.
  return file ? read(file.get(), arguments...) : int32_t{PFA_E_CANT_OPEN};
}

int32_t pfa_read_whole_name(const char* name, const char* mode, int32_t choice, char** bytes,
                            int32_t* length, int32_t* encoding) {
  return readNamed(pfaOwner(pfa_alloc_parsed(name)), pfa_read_whole_xar, mode, choice, bytes,
                   length, encoding);
}
int32_t pfa_read_whole_wname(const char16_t* name, const char* mode, int32_t choice, char** bytes,
                             int32_t* length, int32_t* encoding) {
  return readNamed(pfaOwner(pfa_alloc_parsed_w(name)), pfa_read_whole_xar, mode, choice, bytes,
                   length, encoding);
}
int32_t pfa_read_whole_block_name(const char* name, const char* mode, int32_t choice, char** block,
                                  int32_t* length, int32_t* encoding) {
  return readNamed(pfaOwner(pfa_alloc_parsed(name)), pfa_read_whole_block, mode, choice, block,
                   length, encoding);
}
int32_t pfa_read_whole_block_wname(const char16_t* name, const char* mode, int32_t choice,
                                   char** block, int32_t* length, int32_t* encoding) {
  return readNamed(pfaOwner(pfa_alloc_parsed_w(name)), pfa_read_whole_block, mode, choice, block,
                   length, encoding);
}

// ---- Lists of names

int32_t pfa_scandir_filtered(pfa* dir, int32_t flags, const char16_t* patterns, int32_t* count,
                             pfa*** entries, bool newestOnly) {
  pfaDirPatterns* filter = nullptr;
  if (const int32_t status = pfa_make_dir_filter(patterns, newestOnly, 0, &filter)) return status;
  const int32_t status = pfa_scandir(dir, flags, filter, count, entries);
  // The filter is needed only during the scan and is freed whether or not the scan succeeded.
  pfa_free_dir_filter(filter);
  return status;
}

// Appends copies of the names to `names` and returns how many were added. A failure also gives 0,
// so it looks like a folder without matches. The caller frees each name and the array.
int32_t pfa_list_dir_names_low(const char16_t* dir, const char16_t* patterns, int32_t pieces,
                               int32_t flags, char16_t*** names, bool newestOnly) {
  const pfaOwner folder(pfa_alloc_parsed_w(dir));
  int32_t count = 0;
  pfa** entries = nullptr;
  if (!folder || pfa_scandir_filtered(folder.get(), flags | PFA_LIST_CALLER_OWNS, patterns, &count,
                                      &entries, newestOnly) != 0) {
    return 0;
  }
  int32_t added = 0;
  for (pfa* entry : xar_elements(entries)) {
    pfaText name;
    if (pfa_get_file_wname_masked(entry, pieces, name) == 0 && xar_append(names, wstr_dup(name))) {
      added++;
    }
    // PFA_LIST_CALLER_OWNS leaves the records to this function, so each is disposed of even if its
    // name wasn't added.
    pfa_dispose(&entry);
  }
  xar_free(&entries);
  return added;
}

int32_t pfa_list_dir_names(const char16_t* dir, const char16_t* patterns, int32_t pieces,
                           char16_t*** names) {
  return pfa_list_dir_names_low(dir, patterns, pieces, PFA_LIST_FILES, names, true);
}

// ---- Temporary files

// Returns the folder in which a temporary file for `file` is created. That is the folder of `file`,
// if it is on the local disk and can be written, else the system's folder for temporary files. If
// `file` is a folder, it is used itself.
static std::string temporaryFolder(pfa* file) {
  const bool hasPlace = file->objectType != OBJ_TYPE_UNKNOWN && pfa_is_local_host(file) != 0 &&
                        file->location == PFA_STD_FILESYSTEM;
  pfaScratch folder;
  // The chain stops at the first step that fails, and any failure leads to the system's folder
  // instead of an error.
  int32_t found = !hasPlace          ? int32_t{PFA_E_NOT_FOUND}
                  : pfa_is_dir(file) ? pfa_copy_record(file, &folder)
                                     : pfa_get_parent(file, &folder);
  if (found == 0) found = pfa_make_rooted(&folder);
  if (found == 0 && pfa_access(&folder, 2)) return pfafs_path(&folder);
  return plat::TempFolder();
}

// Replaces the name in `file`, whose old place helps to choose the folder. Nothing is created
// here, so the name isn't reserved; whoever creates the file must cope with one that exists.
int32_t pfa_set_temp_name(pfa* file, int32_t type) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  uint64_t number = 0;
  if (!btk_disk().randomNumber(&number)) return PFA_E_ERROR;
  char name[40];
  // The number is padded to 16 hexadecimal digits: 255 gives "/tmp00000000000000ff", 20
  // characters, which fit the buffer with their end.
  snprintf(name, sizeof name, "/tmp%016" PRIx64, number);
  std::string path = "C:" + temporaryFolder(file) + name;
  const std::string ext = type == OBJ_TYPE_DIR ? "" : search_by_type(type)->ext;
  if (!ext.empty()) path += "." + plat::ToUtf8(pfaFolded(plat::ToUtf16(ext)));
  if (type == OBJ_TYPE_DIR) path += "/";
  const int32_t status = pfa_w_parse_in_location(
      file, PFA_STD_FILESYSTEM, plat::ToUtf16(path).c_str(), PFA_PARSE_TEXT, false);
  return status != 0 ? status : pfa_put_obj_type(file, type);
}

int32_t pfa_make_temp_dir(pfa* dir) {
  if (const int32_t status = pfa_set_temp_name(dir, OBJ_TYPE_DIR)) return status;
  if (btk_disk().mkdir(pfafs_new_path(dir).c_str(), 0700) != 0) return pfafs_status_of_errno();
  // A cached listing of folders could otherwise miss the new one.
  dir_cache_invalidate_pfa(dir, true);
  return PFA_E_NO_ERROR;
}

// Creates a file, and fails if it exists. On the local disk it is created with permissions for its
// owner only, so nobody else can ever read it. Returns a pfaStatus.
int32_t pfa_create_exclusive(pfa* file, const char* mode) {
  constexpr int32_t kOwnerOnly = 0700;
  if (pfa_access(file, 0)) return PFA_E_EXIST;
  const bool isLocal = pfa_is_valid(file) && file->location == PFA_STD_FILESYSTEM;
  // The file is made with its final permissions before it is opened, so there is no moment at
  // which it has wider ones.
  if (isLocal && !btk_disk().makeFile(pfafs_new_path(file).c_str(), kOwnerOnly)) {
    return pfafs_status_of_errno();
  }
  int32_t status = pfa_fopen_a(file, PFA_AS_NAMED, mode);
  // Elsewhere than on the local disk nothing was made before the open, so there is nothing to
  // remove if it fails.
  if (status != 0 && !isLocal) return status;
  if (status == 0 && !isLocal) status = pfa_chmod(file, kOwnerOnly);
  if (status == 0) return status;
  // Reached if a local file was made but couldn't be opened, or if the permissions of another
  // couldn't be set. The file is closed before it is deleted, and the first error is the one
  // returned.
  if (pfa_is_open(file)) static_cast<void>(pfa_close(file));
  static_cast<void>(pfa_delete_file(file, PFA_DELETE_NAMED));
  return status;
}

// Returns the file open, or null on failure. The caller closes it, deletes it and disposes of the
// record.
pfa* pfa_create_temp_file(int32_t type, const char* mode, bool mayBeEnciphered) {
  pfa* file = nullptr;
  if (!mode || pfa_alloc_case_preserving(&file) != 0) return nullptr;
  pfaOwner owner(file);
  if (pfa_set_temp_name(file, type) != 0) return nullptr;
  if (!mayBeEnciphered) file->flags |= PFA_RAW;
  return pfa_create_exclusive(file, mode) == 0 ? owner.release() : nullptr;
}

bool pfa_local_temp_copy(pfa* file, pfa** copy, int32_t type, bool copies) {
  if (!copy) return false;
  *copy = nullptr;
  pfa* made = nullptr;
  // False needn't mean an error: a file on the local disk needs no copy, and *copy stays null.
  if (!file || pfaloc_is_local_filesystem(file) || pfa_alloc_zem_file(&made) != 0) return false;
  pfaOwner owner(made);
  if (pfa_set_temp_name(made, type) != 0) return false;
  // Without `copies`, only a name is chosen and no file exists yet.
  if (copies && pfa_copy_file(false, file, PFA_AS_NAMED, made, PFA_AS_NAMED) != 0) return false;
  *copy = owner.release();
  return true;
}

bool pfa_local_temp_copy_auto(pfa* file, pfa** copy, int32_t type) {
  return pfa_local_temp_copy(file, copy, type, true);
}

bool pfa_local_temp_finish(pfa* file, pfa** copy, bool isDropped) {
  if (!copy || !*copy) return false;
  const bool isBack =
      isDropped || pfa_copy_file(false, *copy, PFA_AS_NAMED, file, PFA_AS_NAMED) == 0;
  // If copying back fails, the temporary file and its record are kept, so the changed content
  // isn't lost and the call can be repeated.
  if (!isBack) return false;
  const int32_t deleted = pfa_delete_file(*copy, PFA_DELETE_NAMED);
  // The record is disposed of first in the condition, so it is freed even if the deletion failed.
  return pfa_dispose(copy) == 0 && deleted == 0;
}

// ---- Records and names from others

pfa* pfa_dup_parent(pfa* file) {
  pfa* parent = nullptr;
  if (!pfa_is_valid(file) || pfa_alloc_zem_file(&parent) != 0) return nullptr;
  pfaOwner owner(parent);
  return pfa_get_parent(file, parent) == 0 ? owner.release() : nullptr;
}

pfa* pfa_make_related(pfa* file, const char* name, int32_t type, uint32_t hintFlags) {
  constexpr uint32_t kBelongsTo = 4;
  pfaOwner related(pfa_duplicate(file));
  if (!related) return nullptr;
  pfaText model;
  // An empty name keeps the name of `file`, and OBJ_TYPE_ALL keeps its type.
  const bool isNamed = pfa_get_file_wname_masked(file, PFA_NAME_EXT, model) == 0 &&
                       (!name || !name[0] || pfa_parse_with_base(related.get(), file, name) == 0) &&
                       (type == OBJ_TYPE_ALL || pfa_put_obj_type(related.get(), type) == 0) &&
                       pfa_make_rooted(related.get()) == 0;
  if (!isNamed) return nullptr;
  // The status is ignored: the record is returned even if the hints couldn't be set.
  pfa_set_content_hints_name(related.get(), model, kBelongsTo, hintFlags);
  return related.release();
}

int32_t pfa_set_content_hints_name(pfa* file, const char16_t* model, uint32_t kind,
                                   uint32_t flags) {
  const pfaOwner named(pfa_alloc_parsed_via_narrow(model));
  const bool isOwnKind = kind == 1 || kind == 5;
  if (named && isOwnKind && pfa_get_obj_type(file) == OBJ_TYPE_FOREIGN_PART) {
    pfa_put_obj_type_keep_ext(named.get(), OBJ_TYPE_FOREIGN_PART);
  }
  return pfa_set_content_hints_pfa(file, named.get(), kind, flags, nullptr, 0, nullptr);
}

int32_t pfa_set_hints_then_delete(const char16_t* name, const char16_t* model, uint32_t kind) {
  const pfaOwner file(pfa_alloc_parsed_w(name));
  if (!file) return PFA_E_CANT_OPEN;
  const int32_t status = pfa_set_content_hints_name(file.get(), model, kind, 0);
  // The file is deleted only once its hints are set; otherwise it stays.
  return status != 0 ? status : pfa_delete_file(file.get(), PFA_DELETE_NEWEST);
}

int32_t pfa_name_from_content_hints(pfa* file) {
  constexpr uint32_t kIsModel = 1;
  if (!pfaloc_supports_method(file, PfaGetContentNames)) return PFA_E_NO_ERROR;
  pfaContentHints hints;
  const int32_t status = pfa_get_content_hints(file, &hints);
  if (status != 0 || !hints.model || hints.kind == kIsModel) return status;
  const std::u16string model = hints.model;
  const size_t dot = model.rfind(u'.');
  // The last dot divides the name: "a.b.prt" gives "a.b" and "prt". A dot at the start doesn't
  // count, so ".cfg" is all name and the extension becomes empty.
  const bool hasExt = dot != std::u16string::npos && dot > 0;
  const int32_t named = pfa_put_name(file, model.substr(0, hasExt ? dot : model.size()).c_str());
  if (named != 0) return named;
  return pfa_put_ext(file, hasExt ? model.substr(dot + 1).c_str() : u"");
}

int32_t pfa_full_wname_of(const char16_t* name, pfaText& full) {
  if (!name || !name[0]) return pfa_get_full_wname(pfa_get_cur_dir(), full);
  const pfaOwner file(pfa_alloc_parsed_w(name));
  if (!file) {
    // `name` and `full` may be the same buffer. The caller's text is then kept instead of being
    // cleared.
    if (name != full) full[0] = 0;
    return PFA_E_INVALID_INPUT;
  }
  const int32_t status = pfa_make_rooted(file.get());
  return status != 0 ? status : pfa_get_full_wname(file.get(), full);
}

// Folds the name and extension but not the folders: "C:\Work\Bolt.PRT.3" becomes
// "C:\Work\bolt.prt.3".
int32_t pfa_fold_wname(const char16_t* name, pfaText& folded) {
  const pfaOwner file(name ? pfa_alloc_parsed_w(name) : nullptr);
  if (!file || pfa_fold_name_ext(file.get()) != 0) return PFA_E_ERROR;
  return pfa_get_full_wname(file.get(), folded);
}

// A null name, or one that can't be parsed, gives false, so false alone doesn't prove that a name
// is complete.
bool pfa_name_is_relative(const char16_t* name) {
  const pfaOwner file(name ? pfa_alloc_parsed_w(name) : nullptr);
  return file && !pfa_is_rooted(file.get());
}
