// Helps to write locations (places where files are kept) that show the files of another location
// under different names. Each record of such a file holds the record of the real file, and all
// operations are done with that one. Only programs outside the repository use this header.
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

// Registers functions for all operations on files of the location type `type`, except
// PfaClaimLocation, which recognises their names. The caller has to write that function: it puts
// the folder into the part PFA_PART_LOC3 of the file record's name and leaves PFA_PART_LOC1 and
// PFA_PART_LOC2 empty. Names of this type always count as absolute.
void pfawrap_register_methods(int32_t type);

// For a location type whose files show real files under other names. Registers only functions for
// open files, such as reading and writing, which then use the real file; pfawrap_register_methods
// also registers those for names and folders. With `dropsFile`, closing a file also frees the file
// record of the real file.
void pfawrap_register_stream_methods(int32_t type, bool dropsFile);

// `file` shows a real file under another name. Returns the file record of the real file, with the
// same version as `file`. If `file` has no such record yet, the functions of its location are asked
// to recognise its name again, which creates the record. Returns null if that fails.
pfa* pfawrap_get_appinfo_pfa(pfa* file);

// `file` shows a real file under another name. Stores `real`, the file record of the real file, in
// `file`, which then owns it. It is deleted when the name of `file` changes. Returns a pfaStatus.
int32_t pfawrap_put_appinfo_pfa(pfa* file, pfa* real);
