// Inside the library: switches text conversion to the system's encoding, for a
// session without Unicode.
#pragma once

// Makes all conversions of narrow text (btk_cur_mbs_to_wcs and others) call those for the system's
// encoding (btk_nat_mbs_to_wcs and others), even if these are replaced later. Functions that
// another layer has installed for them are removed.
void btkUseNativeText();
