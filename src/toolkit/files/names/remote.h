// Inside the library: files on other computers, and in the spaces of a server for product data.
//
// Names in such a space begin with its prefix, such as hdws://server/folder/bolt.prt. The program
// that works with the server registers the locations for them. Without it there are no spaces, and
// these functions find none.
#pragma once

#include "toolkit/files/names.h"

// A server for product data keeps files in several spaces, and the beginning of a file's name tells
// which. These are properties of such a space. Functions with the parameter `wishes` only accept
// spaces with all these properties; 0 accepts every space.
enum pfaSpace : uint32_t {
  PFA_SPACE_OWN = 1,     // the user's workspace
  PFA_SPACE_OLDER = 2,   // belongs to an older server
  PFA_SPACE_THIRD = 4,   // belongs to a server of another maker
  PFA_SPACE_SERVER = 8,  // belongs to the current server
};

// Returns whether a file name begins with the prefix of a space on a server that has all properties
// in `wishes` (pfaSpace).
bool pfa_loc_prefix_matches(const char16_t* text, uint32_t wishes);
bool pfa_pdm_loc_has(pfa* file, uint32_t wishes);
bool pfa_part_pdm_has(const pfa* file, int32_t part, uint32_t wishes);
bool pfa_in_pdm_location(pfa* file);
bool pfa_in_pdm_workspace(pfa* file);
bool pfa_in_mg_loc(pfa* file);
bool pfa_in_kob_loc(pfa* file);
bool pfa_in_hd_loc(pfa* file);

// Returns 91 for a file that a server for product data keeps, which some callers refuse, otherwise
// 0. After pfa_set_pdm_name_check(false) always returns 0.
int32_t pfa_check_pdm_name(pfa* file);
bool pfa_set_pdm_name_check(bool on);  // returns the previous value

// Gets the type of the location where the file is kept, such as the local disk or a server. A model
// that the host program has loaded is kept in the program; for it, this is the type of the location
// to which its name belongs. `text` gets the file's folder, and may be null. Returns a pfaStatus.
int32_t pfa_get_eff_loc_type(pfa* file, pfaText* text, int32_t* location);

// The two functions below get the path of the file's folder as a text of type char. `room` is the
// size of the buffer. They return a pfaStatus.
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
// For a file in the user's workspace on a server, makes `other` the server's common space; for a
// file in the common space, makes it the workspace. Returns false for other files.
bool pfa_other_pdm_space(pfa* file, pfa* other);

// A server for product data keeps files in several spaces. Asks the host program which of them the
// user prefers, and remembers the answer. `argument` is passed on; if it is null, nobody is asked.
// Always returns 1.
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
// Stores in the file record whether the file is on another computer, so that this needn't be found
// out again. Returns 1.
int32_t pfa_set_remote_mounted(pfa* file, bool on);
