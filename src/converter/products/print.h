// Inside the products: a picture of a drawing, printed by the host.
#pragma once

#include <string>

#include "host/interface/zem.h"

// Shows the drawing in a window of its own and prints its sheets into a TIFF file of this name in the
// working directory. The variable DDL_PCF_PATH may name a plot configuration file for it. The host's
// status.
int dtarnDrawingPrint(ZemMdl drawing, const std::string& fileName);
