// Inside the library: the end of the shared strings, for dpgPurge.
#pragma once

#include "foundation/dpg/string_table.h"

void dpgStringTableFree();  // both tables with their strings; dpgLayerKey becomes null
