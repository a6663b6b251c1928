// Inside the library: files on other computers, and in the spaces of a server for product data.
//
// Names in such a space begin with its prefix, such as hdws://server/folder/bolt.prt. The program
// that works with the server registers the locations for them. Without it there are no spaces, and
// these functions find none.
#pragma once

#include "toolkit/files/names.h"

// Properties of a space, which its prefix tells. As an argument, 0 accepts every space.
enum pfaSpace : uint32_t {
  PFA_SPACE_OWN = 1,     // the user's workspace
  PFA_SPACE_OLDER = 2,   // belongs to an older server
  PFA_SPACE_THIRD = 4,   // belongs to a server of another maker
  PFA_SPACE_SERVER = 8,  // belongs to the current server
};

// Whether the text begins with the prefix of a space that has all properties in `wishes`.
bool pfa_loc_prefix_matches(const char16_t* text, uint32_t wishes);
bool pfa_pdm_loc_has(pfa* file, uint32_t wishes);
bool pfa_part_pdm_has(const pfa* file, int32_t part, uint32_t wishes);
bool pfa_in_pdm_location(pfa* file);
bool pfa_in_pdm_workspace(pfa* file);
bool pfa_in_mg_loc(pfa* file);
bool pfa_in_kob_loc(pfa* file);
bool pfa_in_hd_loc(pfa* file);

// Returns 91 for a file in such a space, which some callers refuse, else 0. After
// pfa_set_pdm_name_check(false) always 0.
int32_t pfa_check_pdm_name(pfa* file);
bool pfa_set_pdm_name_check(bool on);  // returns the previous value

// Gets the location type that the file's written name tells, even for a model in session. `text`
// may be null.
int32_t pfa_get_eff_loc_type(pfa* file, pfaText* text, int32_t* location);

// Narrow form of pfa_get_dir_wpath.
int32_t pfa_get_dir_path_n(pfa* file, char* buffer, int32_t room);
int32_t pfa_get_dir_path(pfa* file, pfaNarrow& buffer);

// ---- Computers

int32_t pfa_is_local_host(pfa* file);  // 0: the name refers to another computer; -1: invalid record
const char* pfa_computer_name();

// ---- Spaces

int32_t pfa_get_pdm_server(pfa* file, pfaText& name);
int32_t pfa_get_pdm_workspace(pfaText& text);  // PFA_E_INVALID_NAME: there is none
int32_t pfa_get_pdm_commonspace(pfaText& text);
bool pfa_name_in_pdm_space(const char16_t* name);
// Gets the common space for a file in the workspace, and the other way round. False for other
// files.
bool pfa_other_pdm_space(pfa* file, pfa* other);

// Asks the host for the preferred space; always returns 1.
int32_t pfa_query_pdm_preferred_space(void* argument);
const char* pfa_set_pdm_preferred_space(const char* name);
const char* pfa_pdm_preferred_space();

// ---- Transactions, and the web address of a file's properties

int32_t pfa_open_transaction(pfa* file, int32_t kind, void* data);
int32_t pfa_add_transaction_hints(pfa* file, int32_t kind, void* data);
int32_t pfa_test_transaction(pfa* file, int32_t kind, void* data, int32_t* answer, void** details);
int32_t pfa_get_properties_url(pfa* file, pfaLongNarrow& url);
int32_t pfa_properties_url(pfa* file, pfaLongNarrow& url);

// ---- How many remote files are open

int32_t pfa_update_remote_count(pfa* file, bool opens);  // returns the new number
int32_t pfa_get_remote_count();
inline bool pfa_remote_mounted_flag(const pfa* file) { return pfa_has_flag(file, PFA_REMOTE); }
// Sets the flag, so that the location isn't asked any more; returns 1.
int32_t pfa_set_remote_mounted(pfa* file, bool on);
