// Inside the library: freeing the shared strings, for dpgPurge.
#pragma once

#include "foundation/dpg/string_table.h"

void dpgStringTableFree();  // frees all strings and attribute keys; dpgLayerKey becomes null
