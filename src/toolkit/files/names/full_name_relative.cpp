/*
 * Makes relative names absolute and finds the relative way between two folders. To resolve a name,
 * the neutral text of the folder and the way are joined, each ".." is removed, and the result is
 * set as the target's location; the other resolving functions end in pfa_resolve_rel_text.
 * pfa_make_rooted takes the current folder as the base, or that of the drive for a name such as
 * C:x. In the other direction, two rooted folders are compared and "../" is written for each
 * folder to leave.
 */
#include <algorithm>
#include <string>

#include "platform/win/volume.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/full_name.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/parse_location.h"
#include "toolkit/files/names/record_text.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/text/copies.h"

namespace {

using View = std::u16string_view;

// Removes each ".." in a path together with the folder before it. `root` is the position at which
// the path begins, behind host and drive. Fails if a ".." leads above the root. Returns a
// pfaStatus.
int32_t climb(std::u16string* text, size_t root) {
  wpath_collapse_dotdot(text->data() + root);
  // The text was shortened in place, so the string must be cut at its new zero, or old characters
  // would stay at the end.
  text->resize(View(text->c_str()).size());
  // A ".." with no folder before it is left over: /a/../../x/ becomes /../x/, which leads above
  // the root.
  return text->compare(root, 4, u"/../") == 0 ? PFA_E_ROOT_DIR : PFA_E_NO_ERROR;
}

// Finds the position at which the path begins in `text`, behind host and drive. `text` is the name
// of the folder `dir` as pfa_get_neutral_name writes it, such as ///C/work/. Returns a pfaStatus.
int32_t findRoot(pfa* dir, View text, size_t* root) {
  const size_t server = text.find(u"://");
  *root = server == View::npos ? 0 : std::min(text.find(u'/', server + 3), text.size());
  int32_t path = -1;
  pfaloc_get_part_indices(dir, nullptr, nullptr, &path);
  if (path < 0) return PFA_E_NO_ERROR;
  // Writes the same place with "/" as its path and takes the position of that last slash. For
  // ///C/work/ this gives ///C/, so the root is at 4, behind the drive. The further of the two
  // positions counts.
  pfa place;
  int32_t status = pfa_copy_loc_parts(dir, &place);
  if (status == 0) status = pfaPutPart(&place, path, u"/");
  pfaText top;
  if (status == 0) status = pfa_get_neutral_location(&place, top);
  if (status == 0) *root = std::max(*root, View(top).size() - 1);
  return status;
}

// Gives `target` the drive of `dir` and the folder `text`. Used if `dir` is only a drive or a
// computer, without a folder. Returns a pfaStatus.
int32_t resolveInDrive(const pfa* dir, pfa* target, const char16_t* text) {
  // The new location is put together in a temporary record, so a failure leaves `target`
  // unchanged.
  pfa place;
  int32_t status = pfa_copy_loc_parts(dir, &place);
  if (status == 0) status = pfa_set_dir_path(&place, text);
  return status != 0 ? status : pfaPutPlace(&place, target);
}

// Returns the index of the part that holds the path, or a negative number if the location has
// none.
int32_t partOfPath(pfa* file) {
  int32_t path = -1;
  pfaloc_get_part_indices(file, nullptr, nullptr, &path);
  return path;
}

// ---- From one file to another

bool haveSameRoot(pfa* dir, pfa* target) {
  if (dir->location != target->location) return false;
  const auto differ = pfa_loc_case_sensitive(dir) ? pfa_part_compare : pfa_part_compare_nocase;
  if (differ(dir, target, PFA_PART_LOC1) || differ(dir, target, PFA_PART_LOC2)) return false;
  // On a local file system a folder without a path, such as a bare drive, gives no starting point
  // for a relative way.
  return pfa_has_part(dir, PFA_PART_LOC3) || !pfaloc_is_local_filesystem(dir);
}

// Returns the relative path between two folders: "../../x/" from "/a/b/c/" to "/a/x/". Names that
// differ only in case are different folders here, since both may exist.
std::u16string wayBetween(View from, View to) {
  std::u16string a(from);
  if (!a.ends_with(u'/')) a += u'/';
  const size_t common = std::mismatch(a.begin(), a.end(), to.begin(), to.end()).first - a.begin();
  // Goes back to the last slash in the common text, since names may agree only in part: /ab/ and
  // /ac/ share "/a", but only "/" is a common folder. The way is then ../ac/.
  const size_t shared = common ? a.rfind(u'/', common - 1) + 1 : 0;  // 0 without a '/'
  std::u16string way;
  // `to` lies in `from` or is the same folder, so nothing has to be left: /a/ to /a/b/ gives ./b/.
  if (common == a.size()) way = u"./";
  for (size_t i = shared; common < a.size() && i < a.size(); i++) {
    // Each slash behind the shared part stands for one folder to leave. Of several slashes in a
    // row only the last one counts.
    if (a[i] == u'/' && (i + 1 == a.size() || a[i + 1] != u'/')) way += u"../";
  }
  return way += to.substr(shared);
}

std::u16string pathWithoutDots(const pfa* file) {
  std::u16string path(pfaPartView(file, PFA_PART_LOC3));
  wpath_collapse_dotdot(path.data());
  // The new string ends at the zero that the collapse has written, not at the old length.
  return path.c_str();
}

// The status is an error, but the buffer may hold the target's full name, which a caller can use
// in place of the relative one.
int32_t nameInstead(pfa* target, pfaText& buffer) {
  static_cast<void>(pfa_get_full_wname(target, buffer));  // empty if that fails
  return PFA_E_INVALID_NAME;
}

// A part that is missing on one side stands for the own host or drive. If `a` has no drive and `b`
// has C, they match if `own` is C. Two parts that are both present must be equal except for case.
bool areSameOrLocal(const pfa* a, const pfa* b, int32_t part, const char16_t* own) {
  if (part < 0 || pfa_part_compare_nocase(a, b, part) == 0) return true;
  if (pfa_has_part(a, part) && pfa_has_part(b, part)) return false;
  return pfa_part_compare_text_nocase(pfa_has_part(a, part) ? a : b, part, own, -1) == 0;
}

// Makes a name such as C:x absolute. It is relative to the current folder of drive C. Returns a
// pfaStatus.
int32_t rootInDrive(pfa* file) {
  // The record must have a drive, as one that pfafs_is_drive_relative accepts does.
  const char16_t letter = pfaPartView(file, PFA_PART_LOC2).front();
  const int32_t drive = pfafs_drive_number(letter);
  if (drive < 0) return PFA_E_ERROR;
  const char16_t root[] = {letter, u':', u'\\', 0};
  if (btk_GetDriveTypeW(root) == win::DRIVE_UNKNOWN) return PFA_E_NOT_VALID;
  pfaText folder;
  if (!btk_wgetdcwd(drive, folder, kPfaRoom)) return PFA_E_ERROR;
  std::u16string text = folder;
  if (!text.ends_with(u'\\')) text += u'\\';
  // If the current folder of drive C is C:\work, the path x/ gives C:\work\x/.
  text += pfaPartView(file, PFA_PART_LOC3);
  if (text.size() >= kPfaRoom) return PFA_E_INVALID_NAME;
  return pfa_set_location_low(file, text.c_str(), PFA_STD_FILESYSTEM, true);
}

}  // namespace

// ---- Resolving

int32_t pfa_resolve_rel_text(pfa* dir, pfa* target, const char16_t* text) {
  // `dir` and `target` may be the same record, because the folder is copied before the target is
  // written.
  if (!pfa_is_valid(dir) || !pfa_is_valid(target)) return PFA_E_NOT_VALID;
  if (!pfa_is_dir(dir) || !text) return PFA_E_INVALID_INPUT;
  if (!*text) return pfa_copy_location(dir, target);
  // A bare drive has no path to which the text could be joined, so it gets the text as its whole
  // path.
  if (pfaloc_is_local_filesystem(dir) && !pfa_has_part(dir, partOfPath(dir))) {
    return resolveInDrive(dir, target, text);
  }
  pfaText folder, way;
  int32_t status = pfa_get_neutral_location(dir, folder);
  if (status == 0) status = pfaTidyFolder(text, way);
  if (status != 0) return status;
  std::u16string joined = folder;
  // A '|' at the end is dropped before the slash is added, so that the way follows the folder
  // directly.
  if (joined.ends_with(u'|')) joined.pop_back();
  if (!joined.empty() && !joined.ends_with(u'/')) joined += u'/';
  joined += way;
  // ///C/work/ with ../x/ is joined to ///C/work/../x/ and becomes ///C/x/. With ../../x/ it would
  // lead above the drive, which fails before the target is touched. If a '|' stands at the root,
  // the path begins one place behind it.
  if (View(way).starts_with(u"../")) {
    size_t root;
    status = findRoot(dir, joined, &root);
    if (status == 0) status = climb(&joined, joined[root] == u'|' ? root + 1 : root);
    if (status != 0) return status;
  }
  if (joined.size() >= kPfaRoom) return PFA_E_INVALID_NAME;
  return pfa_set_location(target, joined.c_str(), dir->location);
}

// A target that is rooted already is refused with PFA_E_ROOT_DIR, so callers that accept such
// files have to check first, as pfa_resolve_in_dir does.
int32_t pfa_make_abs_in_dir(pfa* dir, pfa* target) {
  if (!pfa_is_valid(dir) || !pfa_is_valid(target)) return PFA_E_NOT_VALID;
  if (!pfa_has_location(dir, nullptr)) return PFA_E_INVALID_NAME;
  if (dir != target && pfa_is_rooted(target)) return PFA_E_ROOT_DIR;
  pfaText text;
  const int32_t status = pfa_get_neutral_location(target, text);
  return status != 0 ? status : pfa_resolve_rel_text(dir, target, text);
}

int32_t pfa_resolve_in_dir(pfa* dir, pfa* file, pfa* target) {
  if (!pfa_is_valid(dir) || !pfa_is_valid(file) || !pfa_is_valid(target)) return PFA_E_NOT_VALID;
  // Copying `file` into `target` would overwrite the folder before it is used, so the folder is
  // copied first.
  if (dir == target && file != target) {
    pfaScratch folder;
    const int32_t status = pfa_copy_record(dir, &folder);
    return status != 0 ? status : pfa_resolve_in_dir(&folder, file, target);
  }
  if (file != target) {
    const int32_t status = pfa_copy_record(file, target);
    if (status != 0) return status;
  }
  // An empty folder record means that there is nothing to resolve against. The target is then just
  // the copy of `file`, which counts as success.
  if (!*dir->text) return PFA_E_NO_ERROR;
  if (!pfa_is_dir(dir)) return PFA_E_NOT_VALID;
  return pfa_is_rooted(target) ? int32_t{PFA_E_NO_ERROR} : pfa_make_abs_in_dir(dir, target);
}

int32_t pfa_resolve_pfa_in_dir(pfa* dir, pfa* relative, pfa* target) {
  if (!pfa_is_dir(dir) || !pfa_is_dir(relative) || !pfa_is_valid(target)) return PFA_E_NOT_VALID;
  if (dir == target && relative != target) {
    pfaScratch folder;
    const int32_t status = pfa_copy_record(dir, &folder);
    return status != 0 ? status : pfa_resolve_pfa_in_dir(&folder, relative, target);
  }
  if (relative != target) {
    const int32_t status = pfa_copy_record(relative, target);
    if (status != 0) return status;
  }
  // Unlike in pfa_resolve_in_dir, a rooted `relative` is an error, and `target` already holds a
  // copy of it by then.
  return pfa_make_abs_in_dir(dir, target);
}

int32_t pfa_descend(pfa* dir, const char16_t* text, pfa* target) {
  if (!pfa_is_dir(dir) || !text || !pfa_is_valid(target)) return PFA_E_INVALID_INPUT;
  // The target takes everything else from `dir` before its location is changed. If resolving
  // fails, it has therefore already lost its old contents.
  if (dir != target && pfa_copy_record(dir, target) != 0) return PFA_E_NOT_VALID;
  return pfa_resolve_rel_text(dir, target, text);
}

int32_t pfa_descend_a(pfa* dir, const char* text, pfa* target) {
  if (!pfa_is_dir(dir) || !text) return PFA_E_NOT_VALID;
  return pfa_descend(dir, wstr_of(text).c_str(), target);
}

// ---- Rooted names

bool pfa_is_rooted(pfa* file) {
  if (!pfa_is_valid(file) || file->location == PFA_NO_LOCATION) return false;
  int32_t host, device, path;
  pfaloc_get_part_indices(file, &host, &device, &path);
  // The first part that is present decides. A host makes the name rooted; a drive does so unless
  // the path is relative to it, as in C:x; without both, the beginning of the path counts.
  if (pfa_has_part(file, host)) return true;
  if (pfa_has_part(file, device)) return !pfafs_is_drive_relative(file);
  // Where the location has no path, there is nothing that could be relative.
  if (path < 0) return true;
  const View folder = pfaPartView(file, path);
  return folder.starts_with(u'/') || folder.starts_with(u"hdpub:") ||
         folder.starts_with(u"hdws:") || folder.starts_with(u"kob:");
}

int32_t pfa_make_rooted(pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  // Kept aside because the steps below may set the location anew. The flag is put back at the end,
  // even after a failure.
  const uint32_t listed = file->flags & PFA_LISTED;
  int32_t status = PFA_E_NO_ERROR;
  if (pfa_part_contains(file, u"..", partOfPath(file))) {
    pfaText folder;
    status = pfa_get_dir_wpath(file, folder);
    const int32_t path = partOfPath(file);
    if (status == 0)
      status = *folder ? pfa_set_dir_path(file, folder) : pfaPutPart(file, path, u"");
  }
  // Must come before the general case. C:x isn't rooted either, and would otherwise be resolved in
  // the current folder, which may be on another drive.
  if (status == 0 && pfafs_is_drive_relative(file)) {
    status = rootInDrive(file);
  } else if (status == 0 && !pfa_is_rooted(file)) {
    status = pfa_make_abs_in_dir(pfa_get_cur_dir(), file);
  }
  file->flags |= listed;
  return status;
}

int32_t pfa_get_rooted_full_name(pfa* file, pfaNarrow& buffer) {
  buffer[0] = 0;
  if (pfa_is_rooted(file)) return pfa_get_full_name(file, buffer);
  // Rooting is done in a copy, so the caller's record stays relative.
  pfaScratch rooted;
  int32_t status = pfa_copy_record(file, &rooted);
  if (status == 0) status = pfa_make_rooted(&rooted);
  return status != 0 ? status : pfa_get_full_name(&rooted, buffer);
}

// ---- Relative names

int32_t pfa_generate_relative_path(pfa* dir, pfa* target, pfaText& buffer) {
  buffer[0] = 0;
  if (!pfa_is_dir(dir) || !pfa_is_rooted(dir) || !pfa_is_rooted(target)) return PFA_E_INVALID_INPUT;
  // With another location, host or drive there is no relative way, and the caller gets the full
  // name with an error.
  if (!haveSameRoot(dir, target)) return nameInstead(target, buffer);
  std::u16string way = wayBetween(pathWithoutDots(dir), pathWithoutDots(target));
  if (!way.ends_with(u'/')) {
    dbg_err_info(__func__, "no trailing slash");
    way += u'/';
  }
  // The way leads only to the folder of a file, so its name is added: ../x/ becomes ../x/bolt.prt.
  if (!pfa_is_dir(target)) {
    pfaText name;
    if (pfa_get_file_wname_masked(target, PFA_WHOLE_FILE, name) != 0) return PFA_E_INVALID_NAME;
    way += name;
  }
  if (way.size() >= kPfaRoom) return PFA_E_NO_SPACE;
  // copy returns the number of units written, which is where the zero belongs. The check above has
  // left room for it.
  buffer[way.copy(buffer, way.size())] = 0;
  return PFA_E_NO_ERROR;
}

int32_t pfa_generate_relative_path_a(pfa* dir, pfa* target, pfaNarrow& buffer) {
  buffer[0] = 0;
  pfaText text;
  const int32_t status = pfa_generate_relative_path(dir, target, text);
  return status != 0 ? status : pfa_wstrtos(text, buffer, sizeof(buffer));
}

// Writes into `relative` the path that leads from `a` down to `b`, and fails if `b` isn't inside
// `a`. `relative` must be a separate record, since it is emptied before the other two are read.
int32_t pfa_dir_relative(pfa* a, pfa* b, pfa* relative) {
  if (!pfa_is_dir(a) || !pfa_is_dir(b) || !pfa_is_valid(relative) || a->location != b->location) {
    return PFA_E_NOT_VALID;
  }
  std::fill(std::begin(relative->parts), std::end(relative->parts), pfa::Range{0, 0});
  relative->text[0] = 0;
  relative->objectType = OBJ_TYPE_UNKNOWN;
  relative->version = 0;

  int32_t host, device, path;
  pfaloc_get_part_indices(a, &host, &device, &path);
  pfaText drive = {};
  pfa* const current = pfa_get_cur_dir();
  int32_t currentDevice = -1;
  pfaloc_get_part_indices(current, nullptr, &currentDevice, nullptr);
  if (pfa_has_part(current, currentDevice)) {
    static_cast<void>(pfa_get_part(current, currentDevice, drive, kPfaRoom));
  }
  // A missing host counts as this computer and a missing drive as that of the current folder, so
  // /a/ and C:/a/b/ belong together while the current folder is on C.
  if (!areSameOrLocal(a, b, host, wstr_of(pfa_computer_name()).c_str()) ||
      !areSameOrLocal(a, b, device, drive) || path < 0) {
    return PFA_E_ERROR;
  }
  // The slash is added to the caller's record itself. Without it /a/b would also be a prefix of
  // /a/bc/.
  if (pfa_has_part(a, path) && !pfaPartView(a, path).ends_with(u'/')) {
    const int32_t status = pfa_part_append_char(a, path, u'/');
    if (status != 0) return status;
  }
  if (!pfa_part_is_prefix(a, b, path)) return PFA_E_ERROR;
  // With /a/ and /a/b/c/ the first three characters are dropped and b/c/ remains. Two equal
  // folders give an empty path.
  const int32_t status =
      pfaPutPart(relative, path, pfaPartView(b, path).substr(pfa_part_len(a, path)));
  return status != 0 ? status : pfa_put_obj_type(relative, OBJ_TYPE_DIR);
}
