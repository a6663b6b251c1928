// The table of all writers of output formats, which are upper modules: writers/entries fills it
// when the plug-in starts. Functions of output_selection.h choose the writers that a recipe asks
// for, and those of output.h call them.
//
// A null entry isn't supported yet: selecting it must fail with a message.
#pragma once

#include <string>
#include <vector>

#include "structure/dvf/file.h"

// Content of an earlier structure file, as dvfWriterTable::structureContents reads it.
struct dvfStructureContents {
  std::string root;  // name of the top component, which is that of the model
  // Files of shapes and states, relative to the structure file's folder.
  std::vector<std::string> shapes;
};

struct dvfWriterTable {
  // Writers of structure files. They return 1 on success, 0 if only this file failed, and -1 if the
  // job must stop and fail.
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

  // Writers of shape files. They return 0 on success, 1 if the file was written but the shape is
  // still needed, and -1 on failure.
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

  // Reads which model and which shapes a structure file (.kss) describes. Returns false if the file
  // can't be read.
  bool (*structureContents)(const char* path, dvfStructureContents* contents);
};

extern dvfWriterTable dvfWriters;
