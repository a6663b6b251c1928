// Registers the module "dm" with the monitor, which prints debug output of chosen modules. Only the
// first call has an effect. The mesh library's dotInit calls it.
#pragma once

void dmInit();
