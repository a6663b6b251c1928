// Which formats a job writes, as its recipe says.
#pragma once

#include <cstdint>

#include "structure/dvf/settings.h"

struct dregNode;
struct dvfFile;

// Structure formats.
enum dvfOutputLevel : int32_t {
  DVF_LEVEL_PS = 1,
  DVF_LEVEL_VDI = 3,
  DVF_LEVEL_ED_V1 = 4,
  DVF_LEVEL_ED_V2 = 5,  // ASCII; the binary form of each is one more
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

// Makes the output folders, reads the switches and registers the writers. -1 when a folder can't be
// made or a format can't be written (reported).
int dvfFileSelectOutputs(dvfFile* file);

// False when the recipe asks for neither structure, shapes nor source files (reported): the job can
// only fail.
bool dvfFileHasOutputs(const dvfFile* file);

// ".ol", ".bgf" ...: what stands for the ".???" in the name of a shape, by the writer of its file.
const char* dvfFileShapeExtension(const dvfFile* file, dvfShapeWriter writer);

// Whether every shape file of the job says which layers are hidden. The oldest ones, text files
// of KSG, scenes, listings and drawings of shapes can't.
bool dvfFileHidesLayers(const dvfFile* file);

// Whether the recipe asks for the current viewer format with its author states.
bool dvfFileIsKStelOutput(const dregNode* adapter);
