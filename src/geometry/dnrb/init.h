// Registers the modules "dmd" and "dnrb" with the monitor, which prints debug output of chosen
// modules. Only the first call has an effect. dglInit calls it.
#pragma once

void dnrbInit();
