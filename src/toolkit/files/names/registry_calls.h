// Inside the library: questions to a file's location that need more than a call (location_call.h).
//
// A location without the method answers PFA_NO_METHOD, unless it says otherwise here. What the
// untyped arguments are is a matter between the location and its callers.
#pragma once

#include "toolkit/files/pfa.h"

// ---- What kind of location

bool pfaloc_is_type(const pfa* file, int32_t type);
bool pfaloc_is_type_effective(pfa* file,
                              int32_t type);  // also of the file that one in session stands for
bool pfaloc_is_local_filesystem(pfa* file);

bool pfa_loc_case_sensitive(pfa* file);  // true without the method
bool pfa_loc_is_transient(pfa* file);
int32_t pfa_loc_get_versioning(pfa* file);
bool pfa_loc_versioning_on(pfa* file);  // true without the method
bool pfa_loc_is_logical_offline(pfa* file);
bool pfa_loc_disallows_draxon(pfa* file);
bool pfa_is_remote_mounted(pfa* file);

// ---- Folders with columns

int32_t pfa_dir_allowed_disp_modes(pfa* dir, void* a, void* b);
int32_t pfa_dir_num_detail_columns(pfa* dir, void* count);
int32_t pfa_dir_get_column_info(pfa* dir, void* a, int32_t column, void* b, void* c, void* d,
                                void* e);
int32_t pfa_dir_get_entry_info(pfa* dir, pfa* entry, int32_t a, int32_t b, int32_t c, void* d,
                               void* e, void* f);
int32_t pfa_dir_rls_entry_info(pfa* dir, void* info);
bool pfa_dir_has_detail_configs(pfa* dir, void* a, void* b);
// The first two become arrays of pointers, for xar_free.
int32_t pfa_dir_get_detail_configs(pfa* dir, void*** a, void*** b, void* c, void* d);
int32_t pfa_dir_set_detail_config(pfa* dir, void* a, void* b);
int32_t pfaloc_free_detail_config_data(void* (&perType)[PFA_LOCATION_TYPES]);  // null: none

// `names` becomes an array of new texts.
int32_t pfa_dir_get_categories_for_type(pfa* dir, int32_t a, int32_t objectType, int32_t b,
                                        char16_t*** names, int32_t* flag);

// ---- What is shown of a file

// Outputs may be null; each has room for 1040 bytes.
int32_t pfa_get_ui_info(pfa* file, pfa* other, void* a, void* b, void* c, void* d);
int32_t pfa_get_icon_paths(pfa* file, void* a, void* b);
bool pfa_get_2nd_content_msg(pfa* file, void* a, void* b, int32_t* count, void* c, void* d);

// ---- Transactions and what a location keeps

int32_t pfa_get_transaction_owner(pfa* file, pfa* owner);  // PFA_E_NOT_FOUND without the method
int32_t pfa_close_transaction(pfa* file, int32_t transaction, int32_t* count, void** messages);
int32_t pfa_txn_msg_get_info(int32_t location, void* message, void* a, void* b, void* c);
int32_t pfa_txn_msg_free(int32_t location, void* message);
void pfa_txn_msgs_free(int32_t location, int32_t count, void** messages);  // and their block

int32_t pfa_set_content_hints(pfa* file, void* const* hints);  // no call without a first hint
int32_t pfa_invalidate_cache(pfa* file);
int32_t pfa_free_loc_data(pfa* file);

// ---- All locations together

// A new array of records, filled by whoever has top folders; PFA_E_NOT_FOUND, and null, without any.
int32_t pfaloc_top_level_folders(pfa*** folders, void* argument);
int32_t pfaloc_top_level_folders_basic(pfa*** folders, void* argument);

int32_t pfaloc_get_browser_config_vals(void* a, void* b, void* c);

// New arrays: names and labels by the locations, and a record for each folder. `types` lists 17 types, or is null for
// all in their order.
int32_t pfaloc_get_browser_shortcuts(void* argument, char16_t*** names, char16_t*** labels,
                                     pfa*** folders, const int32_t* types);

// ---- The user interface may take part in some of these

struct pfaInterface {
  int32_t (*folders)(void* folders, void* argument, void* a, void* b);
  int32_t (*parentName)(pfa* file, char* name, void* scratch);
  int32_t (*info)(pfa* file, pfa* other, void* a, void* b, void* c, void* d);
  int32_t (*parent)(const char16_t* folder, char16_t* parent);
};

// Four null functions take it away. A second one is refused, and reported.
void pfa_register_ui_mgr(const pfaInterface& functions);
const pfaInterface& pfaUserInterface();
int32_t pfa_call_ui_mgr_folders(void* a, void* b, void* c, void* d);  // 0
bool pfa_set_ui_info_always(bool on);  // `info` also for two different records. What it was before
