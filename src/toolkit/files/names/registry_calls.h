// Inside the library: queries to a file's location that need more than a single call
// (location_call.h).
//
// They return PFA_NO_METHOD if the location doesn't have the method, unless a comment says
// otherwise. The meaning of untyped arguments is up to the location and its callers.
#pragma once

#include "toolkit/files/pfa.h"

// ---- The kind of location

bool pfaloc_is_type(const pfa* file, int32_t type);
// Like pfaloc_is_type, but for a model in session also checks the file that it stands for.
bool pfaloc_is_type_effective(pfa* file, int32_t type);
bool pfaloc_is_local_filesystem(pfa* file);

bool pfa_loc_case_sensitive(pfa* file);  // true if the location doesn't have the method
bool pfa_loc_is_transient(pfa* file);
int32_t pfa_loc_get_versioning(pfa* file);
bool pfa_loc_versioning_on(pfa* file);  // true if the location doesn't have the method
bool pfa_loc_is_logical_offline(pfa* file);
bool pfa_loc_disallows_draxon(pfa* file);
bool pfa_is_remote_mounted(pfa* file);

// ---- Folders that are shown with columns

int32_t pfa_dir_allowed_disp_modes(pfa* dir, void* a, void* b);
int32_t pfa_dir_num_detail_columns(pfa* dir, void* count);
int32_t pfa_dir_get_column_info(pfa* dir, void* a, int32_t column, void* b, void* c, void* d,
                                void* e);
int32_t pfa_dir_get_entry_info(pfa* dir, pfa* entry, int32_t a, int32_t b, int32_t c, void* d,
                               void* e, void* f);
int32_t pfa_dir_rls_entry_info(pfa* dir, void* info);
bool pfa_dir_has_detail_configs(pfa* dir, void* a, void* b);
// `a` and `b` become arrays of pointers, which the caller frees with xar_free.
int32_t pfa_dir_get_detail_configs(pfa* dir, void*** a, void*** b, void* c, void* d);
int32_t pfa_dir_set_detail_config(pfa* dir, void* a, void* b);
// Frees the data of all location types. `perType` has one element for each; null: no data.
int32_t pfaloc_free_detail_config_data(void* (&perType)[PFA_LOCATION_TYPES]);

// `names` becomes an array of new texts.
int32_t pfa_dir_get_categories_for_type(pfa* dir, int32_t a, int32_t objectType, int32_t b,
                                        char16_t*** names, int32_t* flag);

// ---- How a file is presented to the user

// Output pointers may be null; otherwise each needs room for 1040 bytes.
int32_t pfa_get_ui_info(pfa* file, pfa* other, void* a, void* b, void* c, void* d);
int32_t pfa_get_icon_paths(pfa* file, void* a, void* b);
bool pfa_get_2nd_content_msg(pfa* file, void* a, void* b, int32_t* count, void* c, void* d);

// ---- Transactions, and data that a location keeps

// Returns PFA_E_NOT_FOUND if the location doesn't have the method.
int32_t pfa_get_transaction_owner(pfa* file, pfa* owner);
int32_t pfa_close_transaction(pfa* file, int32_t transaction, int32_t* count, void** messages);
int32_t pfa_txn_msg_get_info(int32_t location, void* message, void* a, void* b, void* c);
int32_t pfa_txn_msg_free(int32_t location, void* message);
// Frees the messages and the array.
void pfa_txn_msgs_free(int32_t location, int32_t count, void** messages);

// Does nothing unless the first hint is set.
int32_t pfa_set_content_hints(pfa* file, void* const* hints);
int32_t pfa_invalidate_cache(pfa* file);
int32_t pfa_free_loc_data(pfa* file);

// ---- Queries to all locations

// Collects the top folders of all locations in a new array of records. If there are none, returns
// PFA_E_NOT_FOUND and sets `folders` to null.
int32_t pfaloc_top_level_folders(pfa*** folders, void* argument);
int32_t pfaloc_top_level_folders_basic(pfa*** folders, void* argument);

int32_t pfaloc_get_browser_config_vals(void* a, void* b, void* c);

// Creates three new arrays, in which each location enters names, labels and a record for each
// folder. `types` lists 17 location types to ask in this order, or is null for all.
int32_t pfaloc_get_browser_shortcuts(void* argument, char16_t*** names, char16_t*** labels,
                                     pfa*** folders, const int32_t* types);

// ---- Functions of the user interface, which can change the results of some queries

struct pfaInterface {
  int32_t (*folders)(void* folders, void* argument, void* a, void* b);
  int32_t (*parentName)(pfa* file, char* name, void* scratch);
  int32_t (*info)(pfa* file, pfa* other, void* a, void* b, void* c, void* d);
  int32_t (*parent)(const char16_t* folder, char16_t* parent);
};

// Four null functions remove the user interface. Registering a second one is refused and reported
// as an error.
void pfa_register_ui_mgr(const pfaInterface& functions);
const pfaInterface& pfaUserInterface();
int32_t pfa_call_ui_mgr_folders(void* a, void* b, void* c, void* d);  // always returns 0
// Whether `info` is called even for two different records; returns the previous value.
bool pfa_set_ui_info_always(bool on);
