// For locations that show the files of another location under different names. Each record of such
// a file holds the record of the real file, and all operations are done with that one.
//
//   int32_t claim(pfa* file, const char16_t* name, const char16_t* colon, int16_t* consumed) {
//     ...  // sets the parts of the name
//     return pfawrap_put_appinfo_pfa(file, pfa_alloc_os_path(...));
//   }
//
//   pfa_loc_register_setup(PFA_SANDBOX);
//   pfawrap_register_methods(PFA_SANDBOX);
//   pfaRegister<PfaClaimLocation, claim>(PFA_SANDBOX);
#pragma once

#include "toolkit/files/pfa.h"

// Registers all methods except PfaClaimLocation. That one has to put the folder into PFA_PART_LOC3
// and leave PFA_PART_LOC1 and PFA_PART_LOC2 empty; such names are never taken for relative ones.
void pfawrap_register_methods(int32_t type);

// Registers only the methods of open files. With `dropsFile`, closing a file also frees the record
// of the real file.
void pfawrap_register_stream_methods(int32_t type, bool dropsFile);

// Returns the record of the real file, with the same version as `file`. If `file` has none yet, its
// name is claimed again; returns null if that fails.
pfa* pfawrap_get_appinfo_pfa(pfa* file);

// Gives `file` the record of its real file and ownership of it. A change of the name deletes that
// record.
int32_t pfawrap_put_appinfo_pfa(pfa* file, pfa* real);
