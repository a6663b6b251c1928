// The functions that write each output format. They depend on this library, so it calls them
// through this table, which writers/entries fills when the plug-in starts. Functions of
// output_selection.h choose the writers that a recipe asks for, and those of output.h call them.
//
// Null means that a format isn't supported yet. A job that selects it must fail with a message.
#pragma once

#include <string>
#include <vector>

#include "structure/dvf/file.h"

// What an earlier structure file says about its result: the model, and the files that belong to it.
struct dvfStructureContents {
  std::string root;  // name of the top component, which is that of the model
  // Files of shapes and of author states (saved presentations of the model), relative to the
  // structure file's folder.
  std::vector<std::string> shapes;
};

struct dvfWriterTable {
  // Functions that write structure files, one for each format. They return 1 on success, 0 if only
  // this file failed, and -1 if the job must stop and fail.
  dvfFinishStep edV1;
  dvfFinishStep edV1a;
  dvfFinishStep edV2;
  dvfFinishStep edV2a;
  dvfFinishStep edV3;
  dvfFinishStep edV3a;
  dvfFinishStep edV3b;
  dvfFinishStep edV3c;
  dvfFinishStep edV3d;
  dvfFinishStep vdiV3;
  dvfFinishStep vdiV4;
  dvfFinishStep ps;

  // Functions that write shape files, one for each format. They return 0 on success, 1 if the file
  // was written but the shape must stay in memory, and -1 on failure.
  dvfShapeWriter olV4;
  dvfShapeWriter olV6;
  dvfShapeWriter olV7;
  dvfShapeWriter olV7a;
  dvfShapeWriter olV7b;
  dvfShapeWriter olV8;
  dvfShapeWriter olV9;
  dvfShapeWriter ksg;
  dvfShapeWriter bgf;
  dvfShapeWriter gbf;
  dvfShapeWriter thumbnail;
  dvfShapeWriter hpglShape;  // a drawing of the shape: needs no shape file name

  // Reads an existing structure file (.kss) and returns in `contents` which model and which shapes
  // it describes. Returns true on success, false if the file can't be read.
  bool (*structureContents)(const char* path, dvfStructureContents* contents);
};

extern dvfWriterTable dvfWriters;
