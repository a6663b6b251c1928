// The functions that write each output format. They depend on this library, so it calls them
// through this table, which writers/entries fills when the plug-in starts. Functions of
// output_selection.h choose the writers that a recipe asks for, and those of output.h call them.
//
// Null means that a format isn't supported yet. A job that selects it must fail with a message.
#pragma once

#include <sys/stat.h>

#include <string>
#include <vector>

#include "structure/dvf/file.h"
#include "structure/dvf/output/formats.h"
#include "structure/dvf/output/output_selection.h"

// What an earlier structure file says about its result: the model, and the files that belong to it.
struct dvfStructureContents {
  std::string root;  // name of the top component, which is that of the model
  // Files of shapes and of author states (saved presentations of the model), relative to the
  // structure file's folder.
  std::vector<std::string> shapes;
  struct stat file = {};  // the structure file, which tells who may have written these names
};

// The functions that write a format other than DVF_FORMAT_VIEWER, or a version of it.
struct dvfFormatWriter {
  dvfFormatId format;
  int32_t since;              // the oldest release of its viewers that can open the files
  const char* structureName;  // for messages, such as "vdi v4"
  dvfFinishStep structure;
  const char* shapeName;
  dvfShapeWriter shape;
  // If the job writes no files for the viewer, the conversion asks these two what the files can
  // store. DVF_LEVEL_PS and DVF_SHAPE_GBF stand for the least.
  dvfOutputLevel level;
  dvfShapeFormat shapeFormat;
};

struct dvfWriterTable {
  // Functions that write structure files, one for each version of the viewer's format. They return
  // 1 on success, 0 if only this file failed, and -1 if the job must stop and fail.
  dvfFinishStep edV1;
  dvfFinishStep edV1a;
  dvfFinishStep edV2;
  dvfFinishStep edV2a;
  dvfFinishStep edV3;
  dvfFinishStep edV3a;
  dvfFinishStep edV3b;
  dvfFinishStep edV3c;
  dvfFinishStep edV3d;

  // Functions that write shape files. They return 0 on success, 1 if the file was written but the
  // shape must stay in memory, and -1 on failure.
  dvfShapeWriter olV4;
  dvfShapeWriter olV6;
  dvfShapeWriter olV7;
  dvfShapeWriter olV7a;
  dvfShapeWriter olV7b;
  dvfShapeWriter olV8;
  dvfShapeWriter olV9;
  dvfShapeWriter ksg;
  dvfShapeWriter thumbnail;
  dvfShapeWriter hpglShape;  // a drawing of the shape: needs no shape file name

  // All formats but DVF_FORMAT_VIEWER. Of several entries for a format, the newest comes first.
  std::vector<dvfFormatWriter> others;

  // Reads an existing structure file (.kss) and returns in `contents` which model and which shapes
  // it describes. Returns true on success, false if the file can't be read.
  bool (*structureContents)(const char* path, dvfStructureContents* contents);
};

extern dvfWriterTable dvfWriters;
