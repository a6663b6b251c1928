// Registers the monitor module "dm" once. The mesh library's dotInit calls it.
#pragma once

void dmInit();
