// Selects the formats that a job writes, as its recipe says.
#pragma once

#include <cstdint>

#include "structure/dvf/settings.h"

struct dregNode;
struct dvfFile;

// Formats of structure files.
enum dvfOutputLevel : int32_t {
  DVF_LEVEL_PS = 1,
  DVF_LEVEL_VDI = 3,
  DVF_LEVEL_ED_V1 = 4,
  DVF_LEVEL_ED_V2 = 5,  // ASCII; each binary form has the next higher number
  DVF_LEVEL_ED_V2A = 9,
  DVF_LEVEL_ED_V3 = 11,
  DVF_LEVEL_ED_V3A = 13,
  DVF_LEVEL_ED_V3B = 15,
  DVF_LEVEL_ED_V3C = 17,
  DVF_LEVEL_ED_V3D = 19,
  DVF_LEVEL_EXTERNAL = 21,
};

enum dvfShapeFormat : int32_t {
  DVF_SHAPE_GBF = 1,
  DVF_SHAPE_BGF = 2,
  DVF_SHAPE_OL_V4 = 4,
  DVF_SHAPE_OL_V6 = 6,
  DVF_SHAPE_OL_V7 = 7,
  DVF_SHAPE_OL_V8 = 10,
  DVF_SHAPE_OL_V9 = 11,
  DVF_SHAPE_KSG = 12,
  DVF_SHAPE_EXTERNAL = 13,
};

// Creates the output folders, reads the recipe's switches and registers the writers. Returns 0 on
// success. Returns -1 after an error if a folder can't be created or a format can't be written.
int dvfFileSelectOutputs(dvfFile* file);

// Returns whether the recipe asks for structure, shapes or source files. If not, reports an error,
// since the job can only fail.
bool dvfFileHasOutputs(const dvfFile* file);

// Returns the extension of the shape files that a writer makes, such as ".ol" or ".bgf". It
// replaces the ".???" in the name of a shape.
const char* dvfFileShapeExtension(const dvfFile* file, dvfShapeWriter writer);

// Returns whether every shape file of the job says which layers are hidden. The oldest version,
// text files of KSG, scenes, listings and drawings of shapes don't say it.
bool dvfFileHidesLayers(const dvfFile* file);

// Returns whether the recipe asks for the current viewer format with its author states.
bool dvfFileIsKStelOutput(const dregNode* adapter);
