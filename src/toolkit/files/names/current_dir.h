// The current folder, as a file record. To resolve relative names use pfa_get_cur_dir (names.h).
#pragma once

#include "toolkit/files/pfa.h"

// Makes `dir` the working folder of the whole process. pfa_chdir_temp and pfa_chdir_undo do that,
// too. All three return a pfaStatus.
[[nodiscard]] int32_t pfa_chdir(pfa* dir);

// pfa_chdir_temp changes the working folder temporarily; up to three such changes can be nested.
// pfa_chdir_undo takes back the latest one; `dir` is the folder that was current before it. Both
// return a pfaStatus.
[[nodiscard]] int32_t pfa_chdir_temp(pfa* dir);
[[nodiscard]] int32_t pfa_chdir_undo(pfa* dir);

pfa* pfa_get_user_cur_dir();  // the current folder without temporary changes
// Returns the folder that was the current one first. Null before the first call of pfa_get_cur_dir.
pfa* pfa_get_start_dir();

// ---- Inside the library

pfa* pfa_cur_dir_raw();  // doesn't ask listeners for another folder; null before the first use
void pfa_record_cur_dir(pfa* dir);  // null: the working folder of the process
void pfa_refresh_start_dir();

bool unc_check_disabled();  // whether the user allows a network folder as working folder

void pfa_dump(pfa* file, const pfa* currentDir);  // prints the record's fields
