// Between the string table and dpgPurge.
#pragma once

#include "foundation/dpg/string_table.h"

void dpgStringTableFree();  // both tables with their strings; dpgLayerKey becomes null
