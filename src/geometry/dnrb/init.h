// Registers the monitor modules "dmd" and "dnrb" once. dglInit calls it.
#pragma once

void dnrbInit();
