// Inside the library: queries to a file's location that need more than a single call
// (location_call.h).
//
// They return PFA_NO_METHOD if the location doesn't have the method, unless a comment says
// otherwise. The meaning of untyped arguments is up to the location and its callers.
#pragma once

#include "toolkit/files/pfa.h"

// ---- The kind of location

bool pfaloc_is_type(const pfa* file, int32_t type);
// Returns whether a file is kept in a place of this type, such as the local disk. For a model that
// the host program has loaded, this is also true if the file that it was loaded from is kept there.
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
// Asks the place where a folder is kept, such as a server, which details it shows about the
// folder's files. `a` and `b` become arrays of pointers, which the caller frees with xar_free. `c`
// and `d` are passed on. Returns a pfaStatus.
int32_t pfa_dir_get_detail_configs(pfa* dir, void*** a, void*** b, void* c, void* d);
int32_t pfa_dir_set_detail_config(pfa* dir, void* a, void* b);
// Servers and other locations can show details about their files, and keep settings for that. Frees
// these settings. `perType` has one element for each type of location: the address of its settings,
// or null. Always returns 0.
int32_t pfaloc_free_detail_config_data(void* (&perType)[PFA_LOCATION_TYPES]);

// Asks the place where a folder is kept, such as a server, into which categories it divides files
// of the type `objectType`. `names` becomes an array with the names of these categories, as new
// texts. `a`, `b` and `flag` are passed on. Returns a pfaStatus.
int32_t pfa_dir_get_categories_for_type(pfa* dir, int32_t a, int32_t objectType, int32_t b,
                                        char16_t*** names, int32_t* flag);

// ---- How a file is presented to the user

// Asks the place where a file is kept, such as a server, how the file is presented to the user. `a`
// to `d` get the results, whose meaning is up to that place. They may be null; otherwise each needs
// room for 1040 bytes. If `other` is the same record as `file`, the functions of the user interface
// can change the results.
int32_t pfa_get_ui_info(pfa* file, pfa* other, void* a, void* b, void* c, void* d);
int32_t pfa_get_icon_paths(pfa* file, void* a, void* b);
bool pfa_get_2nd_content_msg(pfa* file, void* a, void* b, int32_t* count, void* c, void* d);

// ---- Transactions, and data that a location keeps

// Some places where files are kept, such as servers, change files in transactions. `owner` becomes
// the file to which the transaction of `file` belongs. Returns PFA_E_NOT_FOUND if there are no
// transactions in the place where `file` is kept.
int32_t pfa_get_transaction_owner(pfa* file, pfa* owner);
int32_t pfa_close_transaction(pfa* file, int32_t transaction, int32_t* count, void** messages);
int32_t pfa_txn_msg_get_info(int32_t location, void* message, void* a, void* b, void* c);
int32_t pfa_txn_msg_free(int32_t location, void* message);
// Frees the messages that pfa_close_transaction has returned, and the array that holds them.
// `location` is the type of the location that made them, such as a server.
void pfa_txn_msgs_free(int32_t location, int32_t count, void** messages);

// Tells the place where a file is kept, such as a server, that something is known about the file's
// contents, but not what: `hints` isn't passed on. Does nothing if `hints` is null or its first
// element is. Returns a pfaStatus.
int32_t pfa_set_content_hints(pfa* file, void* const* hints);
int32_t pfa_invalidate_cache(pfa* file);
int32_t pfa_free_loc_data(pfa* file);

// ---- Queries to all locations

// Collects the top folders of all places where files can be kept, such as the local disk and
// servers, in a new array of records. `argument` is passed on to these places. If there are none,
// returns PFA_E_NOT_FOUND and sets `folders` to null.
int32_t pfaloc_top_level_folders(pfa*** folders, void* argument);
int32_t pfaloc_top_level_folders_basic(pfa*** folders, void* argument);

int32_t pfaloc_get_browser_config_vals(void* a, void* b, void* c);

// Asks all types of locations, such as the local disk and servers, for the folders that a file
// browser offers as shortcuts. `names`, `labels` and `folders` become new arrays with their names,
// labels and records. `argument` is passed on. `types` lists 17 types to ask in this order; null
// means all. Always returns 0.
int32_t pfaloc_get_browser_shortcuts(void* argument, char16_t*** names, char16_t*** labels,
                                     pfa*** folders, const int32_t* types);

// ---- Functions of the user interface, which can change the results of some queries

struct pfaInterface {
  int32_t (*folders)(void* folders, void* argument, void* a, void* b);
  int32_t (*parentName)(pfa* file, char* name, void* scratch);
  int32_t (*info)(pfa* file, pfa* other, void* a, void* b, void* c, void* d);
  int32_t (*parent)(const char16_t* folder, char16_t* parent);
};

// Sets the functions with which the user interface changes how files and folders are presented to
// the user. Four null functions remove them. Setting them a second time is refused and reported as
// an error.
void pfa_register_ui_mgr(const pfaInterface& functions);
const pfaInterface& pfaUserInterface();
int32_t pfa_call_ui_mgr_folders(void* a, void* b, void* c, void* d);  // always returns 0
// pfa_get_ui_info(file, other, ...) asks how `file` is presented to the user. The user interface
// may change the answer, but normally only if `other` is the same record as `file`. After a call
// with `on`, it may do so for all records. Returns the previous setting.
bool pfa_set_ui_info_always(bool on);
