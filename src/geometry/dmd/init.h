// Registers the monitor module "dmd" once. dnrbInit calls it.
#pragma once

void dmdInit();
