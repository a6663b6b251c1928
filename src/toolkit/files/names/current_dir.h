// The current folder as a record. What relative names belong to is pfa_get_cur_dir (names.h).
#pragma once

#include "toolkit/files/pfa.h"

// These change the working folder of the whole process.
[[nodiscard]] int32_t pfa_chdir(pfa* dir);

// For a while, three deep at most. Undoing wants the folder that was left, and takes the latest change back.
[[nodiscard]] int32_t pfa_chdir_temp(pfa* dir);
[[nodiscard]] int32_t pfa_chdir_undo(pfa* dir);

pfa* pfa_get_user_cur_dir();  // before any change for a while
pfa* pfa_get_start_dir();     // the first one there was; null before pfa_get_cur_dir

// ---- Inside the library

pfa* pfa_cur_dir_raw();             // nobody is asked for another one; null before the first use
void pfa_record_cur_dir(pfa* dir);  // null: the process's
void pfa_refresh_start_dir();

bool unc_check_disabled();  // the user allows a network folder as the working one

void pfa_dump(pfa* file, const pfa* currentDir);  // prints it
