// Selects the formats that a job writes, as its recipe says.
#pragma once

#include <cstdint>
#include <string>

#include "structure/dvf/settings.h"

struct dregNode;
struct dvfFile;

// Formats of structure files, as stored in dvfFileSettings::outputLevel.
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

// Reads from the recipe which files the job writes and in which formats, creates the output
// folders, and stores in `file` the functions that write the files. Returns 0 on success, or -1
// after an error if a folder can't be created or a format isn't supported.
int dvfFileSelectOutputs(dvfFile* file);

// Returns true if the recipe asks for any output: a structure file, shapes or copies of the model
// files. Otherwise reports an error and returns false.
bool dvfFileHasOutputs(const dvfFile* file);

// Returns the extension of the structure files that the function `writer` writes, such as ".kss".
// For listings, which all have the same name, returns that name: "_ps".
std::string dvfFileStructureExtension(dvfFinishStep writer);

// Returns the extension of the shape files that the function `writer` writes, such as ".ol" or
// ".bgf". Names of shape files end with ".???" until this extension replaces it.
const char* dvfFileShapeExtension(const dvfFile* file, dvfShapeWriter writer);

// Returns the path that the main output file of the job will get, such as "/out/frame.kss", or ""
// if it has none.
std::string dvfFilePlannedOutput(const dvfFile* file);

// Returns true if all shape files that the job writes contain the names of hidden layers. Some
// formats can't store them: the viewer's oldest one, KSG as text, and those of scenes (.vdi),
// assembly listings (_ps) and drawings of shapes.
bool dvfFileHidesLayers(const dvfFile* file);

// Returns false if the job writes only shape files that can't contain textures.
bool dvfFileTakesTextures(const dvfFile* file);

// What all structure files that the job writes can store about colours. What they can't store must
// be in the triangles. Files of formats without geometry don't count.
struct dvfColourStorage {
  bool ofPaths;       // colours that an assembly gives to anything below it
  bool ofFaces;       // with `ofPaths`: also to single faces, whose ids all shape files contain
  bool ofComponents;  // a component's colour, which covers everything in the component
  bool ofAssemblies;  // an assembly's colour for everything below it that has none
};
dvfColourStorage dvfFileColourStorage(const dvfFile* file);

// What all files of the job can store. Viewers of some show faces without pictures, or glass as if
// it were opaque.
struct dvfLookStorage {
  bool pictures;
  bool transparency;
};
dvfLookStorage dvfFileLookStorage(const dvfFile* file);

// Returns true if all shape files that the job writes can store datum points, axes and coordinate
// systems. Those for viewers before release 700, light ones, scenes and listings can't.
bool dvfFileTakesDatums(const dvfFile* file);

// Returns true if the recipe asks for the current format of the viewer and for author states (saved
// presentations of the model). `adapter` is the section "adapter" of the recipe.
bool dvfFileIsKStelOutput(const dregNode* adapter);
