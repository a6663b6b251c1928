// The entries of all writers. The output formats lie above the structure model: writers/entries
// fills this table when the plug-in starts, output_selection.h takes from it what a recipe asks
// for, and output.h calls what was taken.
//
// An entry that is null isn't built: selecting it must fail with a message.
#pragma once

#include "structure/dvf/file.h"

struct dvfStructureContents;

struct dvfWriterTable {
  // Structure files: 1 written, 0 this one failed, -1 stop and fail.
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

  // Shape files: 0 written, 1 written but the shape is still needed, -1 failed.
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

  // What a structure file (.kss) says of itself. False for one that can't be read.
  bool (*structureContents)(const char* path, dvfStructureContents* contents);
};

extern dvfWriterTable dvfWriters;
