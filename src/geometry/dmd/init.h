// Registers the module "dmd" with the monitor, which prints debug output of chosen modules. Only
// the first call has an effect. dnrbInit calls it.
#pragma once

void dmdInit();
