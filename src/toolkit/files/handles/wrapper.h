// Locations that show the files of another one under names of their own. Each record of such a file holds the record of
// the real one, and whatever is done to it is done there.
//
//   int32_t claim(pfa* file, const char16_t* name, const char16_t* colon, int16_t* consumed) {
//     ...  // the parts of the name
//     return pfawrap_put_appinfo_pfa(file, pfa_alloc_os_path(...));
//   }
//
//   pfa_loc_register_setup(PFA_SANDBOX);
//   pfawrap_register_methods(PFA_SANDBOX);
//   pfaRegister<PfaClaimLocation, claim>(PFA_SANDBOX);
#pragma once

#include "toolkit/files/pfa.h"

// All methods but PfaClaimLocation, which puts where a file lies into PFA_PART_LOC3. The location has no other parts, so
// that its names are never taken for relative ones.
void pfawrap_register_methods(int32_t type);

// Those of open files alone. With `dropsFile` closing one frees the record of the real file.
void pfawrap_register_stream_methods(int32_t type, bool dropsFile);

// The real file. A record that doesn't have one is claimed again; null when that doesn't help. Both mean the same
// version.
pfa* pfawrap_get_appinfo_pfa(pfa* file);

// It belongs to `file` from now on. A change of the name takes it away.
int32_t pfawrap_put_appinfo_pfa(pfa* file, pfa* real);
