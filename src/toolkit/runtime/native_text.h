// Inside the library: what a session without Unicode does to the run-time table.
#pragma once

// All conversions of the toolkit's narrow text (btk_cur_mbs_to_wcs ...) become those of the system's
// (btk_nat_mbs_to_wcs ...) and follow these from then on. A layer that was installed goes.
void btkUseNativeText();
