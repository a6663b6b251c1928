/*
 * Copies locations and names between file records and makes folder records from files. The
 * functions for folders rest on pfa_copy_location or clear the name parts of a duplicate. Those
 * that return a record give it to the caller to free, or return null after keepIf has freed a
 * half-finished one.
 */
#include "toolkit/files/names.h"
#include "toolkit/files/names/full_name.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/versions.h"

namespace {

// Returns `file` if `isGood` is true, else frees it and returns null.
pfa* keepIf(bool isGood, pfa* file) {
  if (!isGood) pfa_free_value(file);
  return isGood ? file : nullptr;
}

// For these types pfa_copy_name_ext lets the new extension choose the type. Others keep the one
// copied from the source.
bool mayChangeWithExt(int32_t type) {
  for (const int32_t known : {-1, -2, -3, -4, -6, -10}) {
    if (type == known) return true;
  }
  return false;
}

}  // namespace

int32_t pfa_copy_location(pfa* from, pfa* to) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to)) return PFA_E_NOT_VALID;
  if (pfa_is_open(to)) return PFA_E_ERROR;
  if (from == to) return PFA_E_NO_ERROR;
  const int32_t before = to->location;
  const int32_t status = pfaPutPlace(from, to);
  // The version is only cleaned up if the kind of location has changed, not for a move within the
  // same kind.
  if (status == 0 && to->location != before) pfa_clean_up_version(to);
  return status;
}

int32_t pfa_set_to_dir_of(pfa* from, pfa* to) {
  // The same record twice is refused because recycling `to` would wipe out the source.
  if (!pfa_is_valid(from) || !pfa_is_valid(to) || from == to) return PFA_E_INVALID_INPUT;
  int32_t status = pfa_recycle_zem_file(&to);
  if (status == 0) status = pfa_copy_location(from, to);
  return status != 0 ? status : pfa_put_obj_type(to, OBJ_TYPE_DIR);
}

pfa* pfa_dup_dir_of(pfa* file) {
  pfa* dir = nullptr;
  if (!pfa_is_valid(file) || pfa_alloc_zem_file(&dir) != 0) return nullptr;
  return keepIf(pfa_set_to_dir_of(file, dir) == 0, dir);
}

pfa* pfa_dup_parent_dir(pfa* file) {
  pfa* const dir = pfa_duplicate(file);
  // A folder gives a copy of itself, not of the folder above it.
  if (!dir || pfa_is_dir(dir)) return dir;
  int32_t status = PFA_E_NO_ERROR;
  for (const int32_t part : {PFA_PART_NAME, PFA_PART_EXT, PFA_PART_ITER}) {
    if (status == 0) status = pfa_put_part(dir, part, u"");
  }
  dir->version = 0;
  if (status == 0) status = pfa_put_obj_type(dir, OBJ_TYPE_DIR);
  return keepIf(status == 0, dir);
}

int32_t pfa_copy_name_ext(pfa* from, pfa* to) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to)) return PFA_E_NOT_VALID;
  if (from == to) return PFA_E_NO_ERROR;
  auto length = static_cast<int32_t>(std::u16string_view(to->text).size());
  for (const int32_t part : {PFA_PART_NAME, PFA_PART_EXT}) {
    length += pfa_part_len(from, part) - pfa_part_len(to, part);
  }
  if (length >= kPfaRoom) return PFA_E_INVALID_INPUT;  // a name that is cut would mean another file
  // Emptied first so that the text is never longer in between than at the end, as it could be with
  // a long new name beside a long old extension.
  int32_t status = pfa_put_part(to, PFA_PART_EXT, u"");
  if (status == 0) status = pfa_copy_part(from, to, PFA_PART_NAME);
  if (status != 0) return status;
  static_cast<void>(pfa_put_obj_type(to, from->objectType));
  status = pfa_copy_part(from, to, PFA_PART_EXT);
  if (status == 0 && mayChangeWithExt(to->objectType)) pfa_type_from_ext(to, 0, false);
  return status;
}
