#include "toolkit/files/location_call.h"
#include "toolkit/files/names/instance.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/names/type_of_file.h"
#include "toolkit/files/versions.h"
#include "toolkit/report/errors.h"

namespace {

// Searches `folder` for the file that the file record `file` names. `hint` is passed on to the
// place where the folder is kept, such as a server. On success the record names the file that was
// found.
bool isIn(pfa* folder, pfa* file, const char16_t* hint) {
  return pfa_is_valid(folder) && pfa_library_search(folder, file, hint) == 0;
}

// A server keeps files in two spaces, the user's workspace and the common space. If `folder` lies
// in one of them, searches the other one for the file that the file record `file` names, and
// returns whether it is there. `hint` is passed on to the server.
bool isInOtherSpace(pfa* folder, pfa* file, const char16_t* hint) {
  pfaScratch other;
  return pfa_other_pdm_space(folder, &other) && isIn(&other, file, hint);
}

bool isInSpace(int32_t (*find)(pfaText&), pfa* file) {
  pfaText text;
  pfaScratch space;
  return find(text) == 0 && pfa_w_parse_to_zem_file(&space, text) == 0 &&
         isIn(&space, file, nullptr);
}

}  // namespace

pfa* pfa_find_generic(pfa* instance) {
  if (!pfa_is_instance_name(instance)) return nullptr;
  pfaOwner generic(pfa_duplicate(instance));
  pfaText hint;
  if (!generic || !pfa_remove_inst_w(generic.get(), &hint)) return nullptr;
  if (pfa_loc_numeric_versions(generic.get()) &&
      pfa_get_latest_version(generic.get(), nullptr) == 0) {
    return generic.release();
  }
  pfaScratch folder;
  if (pfa_get_parent(generic.get(), &folder) != 0 ||
      pfa_set_location_low(generic.get(), u"", -1, false) != 0) {
    return nullptr;
  }
  if (!isIn(&folder, generic.get(), hint) && !isInOtherSpace(&folder, generic.get(), hint)) {
    return nullptr;
  }
  pfa_get_latest_version(generic.get(), nullptr);
  return generic.release();
}

pfa* pfa_find_in_pdm_spaces(pfa* instance) {
  if (!pfa_is_instance_name(instance)) return nullptr;
  pfaOwner file(pfa_duplicate(instance));
  pfaText place;
  if (!file || pfa_get_location(file.get(), place) != 0) return nullptr;
  if (!pfa_name_in_pdm_space(place)) return file.release();
  const bool isFound = pfa_set_location_low(file.get(), u"", -1, false) == 0 &&
                       (isInSpace(pfa_get_pdm_workspace, file.get()) ||
                        isInSpace(pfa_get_pdm_commonspace, file.get()));
  return isFound ? file.release() : nullptr;
}

bool pfa_adjust_orphan_instance(pfa** file) {
  if (!file || !pfa_is_instance_name(*file) || pfaloc_call_F(*file, PfaLocUsesInstIndex) != 0) {
    return false;
  }
  pfaOwner generic(pfa_find_generic(*file));
  pfaText family, instance;
  if (!generic || pfa_split_family_w(*file, family, instance) != 0 ||
      pfa_put_inst(generic.get(), instance) != 0) {
    return false;
  }
  const int32_t type = (*file)->objectType;
  if (generic->objectType != type) {
    pfa_put_obj_type_keep_ext(generic.get(), type);
    dbg_err_info("pfa_adjust_orphan_instance", "preserved instance type %d", type);
  }
  if (pfa_add_inst_pfa(generic.get(), *file) != 0) return false;
  *file = generic.release();
  return true;
}

int32_t pfa_library_search(pfa* library, pfa* target, const char16_t* hint) {
  pfaText name;
  if (!pfa_is_dir(library) || !pfa_is_valid(target)) {
    dbg_err_crash("pfa_library_search", "invalid input");
    return PFA_E_INVALID_INPUT;
  }
  int32_t status = pfa_get_full_wname(target, name);
  if (status != 0) return status;
  const char16_t* const names[] = {name};
  const char16_t* const hints[] = {hint};
  int32_t result = PFA_E_NOT_FOUND;
  status = pfa_library_search_names(library, 1, names, hints, &result);
  if (status == 0 && result == 0) status = pfa_w_parse_with_base(target, library, name);
  return status != 0 ? status : result;
}

int32_t pfa_library_search_names(pfa* library, int32_t count, const char16_t* const* names,
                                 const char16_t* const* hints, int32_t* result) {
  if (!pfa_is_dir(library) || count < 1) return PFA_E_INVALID_INPUT;
  return pfaloc_call_FIPPP(library, PfaLibrarySearch, count, names, hints, result);
}
