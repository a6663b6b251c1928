#include "toolkit/files/streams/file_system.h"

#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/location.h"

void pfafs_register() {
  pfa_loc_register_setup(PFA_STD_FILESYSTEM);
  pfafs_register_names(PFA_STD_FILESYSTEM);
  pfafs_register_streams();
  pfafs_register_folders();
  pfa_loc_register_setup(0);

  pfa_loc_register_setup(PFA_STDIO);
  pfafs_register_names(PFA_STDIO);
  pfafs_register_standard_streams();
  pfa_loc_register_setup(0);
}

static int32_t yes(pfa* /*file*/) { return 1; }

static int32_t isNotThere(pfa* /*file*/, int32_t /*mode*/, int32_t /*folds*/) { return 0; }

// Registers the location type of network shares. It only recognises their names, so that a share
// isn't taken for a local file; the files can't be reached.
void pfafs_register_unc() {
  pfa_loc_register_setup(PFA_UNC);
  pfafs_register_names(PFA_UNC);
  pfaRegister<PfaIsRemoteMounted, yes>(PFA_UNC);
  pfaRegister<PfaAccess, isNotThere>(PFA_UNC);
  pfa_loc_register_setup(0);
}
