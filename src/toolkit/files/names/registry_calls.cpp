#include "toolkit/files/names/registry_calls.h"

#include <utility>

#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/current_dir.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/text/copies.h"

namespace {

constexpr int32_t kAllCategories = 58467;  // a run mode

constinit pfaInterface userInterface = {};
constinit bool isInfoAlways = false;

bool isAny(const pfaInterface& functions) {
  return functions.folders || functions.parentName || functions.info || functions.parent;
}

template <class Work>
void forEachType(Work work) {
  for (int32_t type = PFA_LOCATION_TYPES - 1; type > PFA_NO_LOCATION; type--) {
    if (pfaloc_type_registered(type)) work(type);
  }
}

template <class Element>
void makeArray(Element** array) {
  *array = static_cast<Element*>(xar_alloc(0, sizeof(Element), 16));
}

int32_t keepIfAny(pfa*** folders) {
  if (xar_count(folders) > 0) return PFA_E_NO_ERROR;
  xar_free(folders);
  return PFA_E_NOT_FOUND;
}

int32_t orElse(int32_t answer, int32_t withoutMethod) {
  return answer == PFA_NO_METHOD ? withoutMethod : answer;
}

bool answersZero(pfa* file, pfaMethod method) {
  return pfa_is_valid(file) && pfaloc_call_F(file, method) == 0;
}

}  // namespace

// ---- What kind of location

bool pfaloc_is_type(const pfa* file, int32_t type) {
  return pfa_is_valid(file) && file->location == type;
}

bool pfaloc_is_type_effective(pfa* file, int32_t type) {
  if (pfaloc_is_type(file, type)) return true;
  if (type == PFA_IN_SESSION || !pfaloc_is_type(file, PFA_IN_SESSION)) return false;
  int32_t own = PFA_NO_LOCATION;
  return pfa_get_eff_loc_type(file, nullptr, &own) == 0 && own == type;
}

bool pfaloc_is_local_filesystem(pfa* file) {
  return pfaloc_is_type_effective(file, PFA_STD_FILESYSTEM) ||
         (pfaloc_is_type_effective(file, PFA_UNC) && unc_check_disabled());
}

bool pfa_loc_case_sensitive(pfa* file) { return pfaloc_call_F(file, PfaCaseSensitiveLoc) != 0; }

bool pfa_loc_is_transient(pfa* file) {
  return orElse(pfaloc_call_F(file, PfaLocIsTransient), 0) != 0;
}

int32_t pfa_loc_get_versioning(pfa* file) { return pfaloc_call_F(file, PfaLocGetVersioning); }

bool pfa_loc_versioning_on(pfa* file) {
  // The lowest bit says whether the place where the file is kept has numbered versions of files. If
  // that place can't tell, the number is PFA_NO_METHOD, which is -1. Its lowest bit is set, too, so
  // the answer is then true.
  return pfa_is_valid(file) && (pfa_loc_get_versioning(file) & 1);
}

bool pfa_loc_is_logical_offline(pfa* file) { return answersZero(file, PfaLocIsLogicalOffline); }
bool pfa_loc_disallows_draxon(pfa* file) { return answersZero(file, PfaLocDisallowsDraxon); }

bool pfa_is_remote_mounted(pfa* file) {
  if (!pfa_is_valid(file)) return false;
  if (file->flags & PFA_REMOTE_KNOWN) return file->flags & PFA_REMOTE;
  return orElse(pfaloc_call_F(file, PfaIsRemoteMounted), 0) != 0;
}

// ---- Folders with columns

int32_t pfa_dir_allowed_disp_modes(pfa* dir, void* a, void* b) {
  return pfa_is_valid(dir) ? pfaloc_call_FPP(dir, PfaDirAllowedDispModes, a, b)
                           : int32_t{PFA_E_ERROR};
}

int32_t pfa_dir_num_detail_columns(pfa* dir, void* count) {
  return pfaloc_call_FP(dir, PfaDirNumDetailColumns, count);
}

int32_t pfa_dir_get_column_info(pfa* dir, void* a, int32_t column, void* b, void* c, void* d,
                                void* e) {
  if (!pfa_is_valid(dir)) return PFA_E_NOT_VALID;
  return pfaloc_call_FPIPPPP(dir, PfaDirGetColumnInfo, a, column, b, c, d, e);
}

int32_t pfa_dir_get_entry_info(pfa* dir, pfa* entry, int32_t a, int32_t b, int32_t c, void* d,
                               void* e, void* f) {
  if (!pfa_is_valid(dir)) return PFA_E_NOT_VALID;
  char unused = 0;
  return pfaloc_call_FLFIIIPPP(dir, PfaDirGetEntryInfo, entry, a, b, c, d, e, f ? f : &unused);
}

int32_t pfa_dir_rls_entry_info(pfa* dir, void* info) {
  return pfa_is_valid(dir) ? pfaloc_call_FP(dir, PfaDirRlsEntryInfo, info)
                           : int32_t{PFA_E_NOT_VALID};
}

bool pfa_dir_has_detail_configs(pfa* dir, void* a, void* b) {
  return pfa_is_valid(dir) && pfaloc_call_FPP(dir, PfaDirHasDetailConfigs, a, b) == 1;
}

int32_t pfa_dir_get_detail_configs(pfa* dir, void*** a, void*** b, void* c, void* d) {
  if (!pfa_is_valid(dir)) return PFA_E_NOT_VALID;
  makeArray(a);
  makeArray(b);
  return pfaloc_call_FPPPP(dir, PfaDirGetDetailConfigs, a, b, c, d);
}

int32_t pfa_dir_set_detail_config(pfa* dir, void* a, void* b) {
  return pfa_is_valid(dir) ? pfaloc_call_FPP(dir, PfaDirSetDetailConfig, a, b)
                           : int32_t{PFA_E_NOT_VALID};
}

int32_t pfaloc_free_detail_config_data(void* (&perType)[PFA_LOCATION_TYPES]) {
  for (int32_t type = 0; type < PFA_LOCATION_TYPES; type++) {
    if (perType[type]) pfaloc_call_P(type, PfaDirFreeDetailConfigData, &perType[type]);
  }
  return PFA_E_NO_ERROR;
}

int32_t pfa_dir_get_categories_for_type(pfa* dir, int32_t a, int32_t objectType, int32_t b,
                                        char16_t*** names, int32_t* flag) {
  constexpr int32_t kExchange = 134, kStep = 539;
  if (!run_mode_active(kAllCategories) || (objectType != kExchange && objectType != kStep)) {
    return pfaloc_call_FIIIPP(dir, PfaDirGetCategoriesForType, a, objectType, b, names, flag);
  }
  makeArray(names);
  *flag = objectType == kExchange;
  if (objectType == kStep) {
    xar_append(names, wstr_dup(u"STEP file"));
  } else {
    xar_append(names, wstr_dup(u"IGES Input"));
    xar_append(names, wstr_dup(u"IGES Output"));
  }
  return PFA_E_NO_ERROR;
}

// ---- What is shown of a file

int32_t pfa_get_ui_info(pfa* file, pfa* other, void* a, void* b, void* c, void* d) {
  alignas(8) pfaLongNarrow unused[4] = {};
  if (!a) a = unused[0];
  if (!b) b = unused[1];
  if (!c) c = unused[2];
  if (!d) d = unused[3];
  const int32_t status = pfaloc_call_FFPPPP(file, PfaGetUIInfo, other, a, b, c, d);
  if (userInterface.info && (file == other || isInfoAlways)) {
    userInterface.info(file, other, a, b, c, d);
  }
  return status;
}

int32_t pfa_get_icon_paths(pfa* file, void* a, void* b) {
  if (!pfa_is_valid(file) || !a || !b) return PFA_E_INVALID_INPUT;
  return orElse(pfaloc_call_FPP(file, PfaGetIconPaths, a, b), PFA_E_NOT_VALID);
}

bool pfa_get_2nd_content_msg(pfa* file, void* a, void* b, int32_t* count, void* c, void* d) {
  if (!pfa_is_valid(file) || !a || !b || !count) return false;
  const int32_t status = pfaloc_call_FPPPPP(file, PfaGet2ndContentMsg, a, b, count, c, d);
  if (status == PFA_NO_METHOD) *count = 0;
  return status == 0;
}

// ---- Transactions and what a location keeps

int32_t pfa_get_transaction_owner(pfa* file, pfa* owner) {
  return orElse(pfaloc_call_FF(file, PfaGetTransactionOwner, owner), PFA_E_NOT_FOUND);
}

int32_t pfa_close_transaction(pfa* file, int32_t transaction, int32_t* count, void** messages) {
  if (count) *count = 0;
  if (messages) *messages = nullptr;
  return orElse(pfaloc_call_FIPP(file, PfaCloseTransaction, transaction, count, messages), 0);
}

int32_t pfa_txn_msg_get_info(int32_t location, void* message, void* a, void* b, void* c) {
  return pfaloc_call_PPPP(location, PfaTxnMsgGetInfo, message, a, b, c);
}

int32_t pfa_txn_msg_free(int32_t location, void* message) {
  return pfaloc_call_P(location, PfaTxnMsgFree, message);
}

void pfa_txn_msgs_free(int32_t location, int32_t count, void** messages) {
  for (int32_t i = 0; i < count; i++) pfa_txn_msg_free(location, messages[i]);
  freemem(messages);
}

int32_t pfa_set_content_hints(pfa* file, void* const* hints) {
  return file && hints && *hints ? pfaloc_call_F(file, PfaSetContentHints) : 0;
}

int32_t pfa_invalidate_cache(pfa* file) {
  return pfa_is_valid(file) ? pfaloc_call_F(file, PfaInvalidateCache) : int32_t{PFA_E_NOT_VALID};
}

int32_t pfa_free_loc_data(pfa* file) { return pfaloc_call_F(file, PfaFree); }

// ---- All locations together

int32_t pfaloc_top_level_folders(pfa*** folders, void* argument) {
  makeArray(folders);
  forEachType([&](int32_t type) { pfaloc_call_PP(type, PfaTopLevelFolders, folders, argument); });
  pfa_call_ui_mgr_folders(folders, argument, nullptr, nullptr);
  return keepIfAny(folders);
}

int32_t pfaloc_top_level_folders_basic(pfa*** folders, void* argument) {
  makeArray(folders);
  forEachType([&](int32_t type) {
    const bool isBasic = type != PFA_IN_SESSION && type != PFA_VAULTLINE && type != PFA_FAVORITES &&
                         type != PFA_TRY_OUT;
    if (isBasic) pfaloc_call_PP(type, PfaTopLevelFolders, folders, argument);
  });
  return keepIfAny(folders);
}

int32_t pfaloc_get_browser_config_vals(void* a, void* b, void* c) {
  forEachType([&](int32_t type) { pfaloc_call_PPP(type, PfaGetBrowserConfigVals, a, b, c); });
  return PFA_E_NO_ERROR;
}

int32_t pfaloc_get_browser_shortcuts(void* argument, char16_t*** names, char16_t*** labels,
                                     pfa*** folders, const int32_t* types) {
  char16_t** paths;
  makeArray(&paths);
  makeArray(names);
  makeArray(labels);
  makeArray(folders);
  for (int32_t i = 0; i < PFA_LOCATION_TYPES - 1; i++) {
    const int32_t type = types ? types[i] : PFA_LOCATION_TYPES - 1 - i;
    if (!pfaloc_type_registered(type)) continue;
    pfaloc_call_PPPPP(type, PfaGetBrowserShortcuts, argument, names, labels, &paths, folders);
    while (xar_count(folders) < xar_count(&paths)) {
      xar_append(folders, pfa_alloc_parsed_w(paths[xar_count(folders)]));
    }
  }
  xar_destroy_with(&paths, [](void* path) { freemem(path); });
  return PFA_E_NO_ERROR;
}

// ---- The user interface

void pfa_register_ui_mgr(const pfaInterface& functions) {
  if (isAny(functions) && isAny(userInterface)) {
    dbg_err_crash(__func__, "tried to register multiple ui mgrs");
    return;
  }
  userInterface = functions;
}

const pfaInterface& pfaUserInterface() { return userInterface; }

int32_t pfa_call_ui_mgr_folders(void* a, void* b, void* c, void* d) {
  if (userInterface.folders) userInterface.folders(a, b, c, d);
  return 0;
}

bool pfa_set_ui_info_always(bool on) { return std::exchange(isInfoAlways, on); }
