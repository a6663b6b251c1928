// Inside the library: files on other computers, and in the spaces of a server for product data.
//
// Names in such a space begin with its prefix: hdws://server/folder/bolt.prt. Their locations are registered by the
// program that has the server. Without it there are no spaces, and these functions find none.
#pragma once

#include "toolkit/files/names.h"

// What a prefix stands for. Any space will do for 0.
enum pfaSpace : uint32_t {
  PFA_SPACE_OWN = 1,     // the user's workspace
  PFA_SPACE_OLDER = 2,   // of an older server
  PFA_SPACE_THIRD = 4,   // of another maker's
  PFA_SPACE_SERVER = 8,  // of the server
};

// True when the text begins with a prefix that has all of the wishes.
bool pfa_loc_prefix_matches(const char16_t* text, uint32_t wishes);
bool pfa_pdm_loc_has(pfa* file, uint32_t wishes);
bool pfa_part_pdm_has(const pfa* file, int32_t part, uint32_t wishes);
bool pfa_in_pdm_location(pfa* file);
bool pfa_in_pdm_workspace(pfa* file);
bool pfa_in_mg_loc(pfa* file);
bool pfa_in_kob_loc(pfa* file);
bool pfa_in_hd_loc(pfa* file);

// 91 for a file in one of them, which some callers refuse; 0 after pfa_set_pdm_name_check(false).
int32_t pfa_check_pdm_name(pfa* file);
bool pfa_set_pdm_name_check(bool on);  // what it was before

// The location of a name as it is written, also of a model that is in session. `text` may be null.
int32_t pfa_get_eff_loc_type(pfa* file, pfaText* text, int32_t* location);

int32_t pfa_get_dir_path_n(pfa* file, char* buffer, int32_t room);  // pfa_get_dir_wpath
int32_t pfa_get_dir_path(pfa* file, pfaNarrow& buffer);

// ---- Computers

int32_t pfa_is_local_host(pfa* file);  // 0: it names another one; -1: no record
const char* pfa_computer_name();

// ---- Spaces

int32_t pfa_get_pdm_server(pfa* file, pfaText& name);
int32_t pfa_get_pdm_workspace(pfaText& text);  // PFA_E_INVALID_NAME: there is none
int32_t pfa_get_pdm_commonspace(pfaText& text);
bool pfa_name_in_pdm_space(const char16_t* name);
bool pfa_other_pdm_space(pfa* file,
                         pfa* other);  // the common one for the workspace, and the other way round

int32_t pfa_query_pdm_preferred_space(void* argument);  // asks the program. 1
const char* pfa_set_pdm_preferred_space(const char* name);
const char* pfa_pdm_preferred_space();

// ---- Transactions, and an address for the browser

int32_t pfa_open_transaction(pfa* file, int32_t kind, void* data);
int32_t pfa_add_transaction_hints(pfa* file, int32_t kind, void* data);
int32_t pfa_test_transaction(pfa* file, int32_t kind, void* data, int32_t* answer, void** details);
int32_t pfa_get_properties_url(pfa* file, pfaLongNarrow& url);
int32_t pfa_properties_url(pfa* file, pfaLongNarrow& url);

// ---- How many remote files are open

int32_t pfa_update_remote_count(pfa* file, bool opens);  // their number now
int32_t pfa_get_remote_count();
inline bool pfa_remote_mounted_flag(const pfa* file) { return pfa_has_flag(file, PFA_REMOTE); }
int32_t pfa_set_remote_mounted(pfa* file, bool on);  // from now on nobody asks the location. 1
