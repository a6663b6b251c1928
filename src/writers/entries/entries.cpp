/*
 * Connects the output formats to the functions that write them. dvfWritersInit fills the global
 * table `dvfWriters`, whose entries are called later with a file. Small adapters give the
 * structure writers a common signature: they bind a mode or version number, report it to the
 * monitor and pass the writer's result back unchanged.
 */
#include "writers/entries/entries.h"

#include "foundation/dpg/monitor.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output/writers.h"
#include "writers/ed/writer.h"
#include "writers/gbf/writer.h"
#include "writers/hpgl/writer.h"
#include "writers/ksg/writer.h"
#include "writers/kss/writer.h"
#include "writers/listing/writer.h"
#include "writers/ol/writer.h"
#include "writers/ol4/writer.h"
#include "writers/vdi/writer.h"
#include "writers/viz2/writer.h"

namespace {

// The mode selects the layout, while the version text goes no further than the monitor message.
// Both must therefore be kept in step in the adapters below.
int writeKss(dvfFile* file, int mode, const char* version) {
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Generating ed %s assembly files\n", version);
  return dvfEd2Write(file, mode);
}

int writeEd(dvfFile* file, int mode, const char* version) {
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Generating ed %s assembly files\n", version);
  return dvfEd1Write(file, mode);
}

int writeScene(dvfFile* file, int version) {
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Generating vdi v%d assembly files\n", version);
  return dvfVdiWrite(file, version);
}

// Modes count separately for the two structure writers: 2 means "v1a" for dvfEd1Write but "v2" for
// dvfEd2Write.
int dvfEd1WriteV1(dvfFile* file) { return writeEd(file, 1, "v1"); }
int dvfEd1WriteV1a(dvfFile* file) { return writeEd(file, 2, "v1a"); }
int dvfEd2WriteV2(dvfFile* file) { return writeKss(file, 2, "v2"); }
int dvfEd2WriteV2a(dvfFile* file) { return writeKss(file, 3, "v2a"); }
int dvfEd2WriteV3(dvfFile* file) { return writeKss(file, 4, "v3"); }
int dvfEd2WriteV3a(dvfFile* file) { return writeKss(file, 5, "v3a"); }
int dvfEd2WriteV3b(dvfFile* file) { return writeKss(file, 6, "v3b"); }
int dvfEd2WriteV3c(dvfFile* file) { return writeKss(file, 7, "v3c"); }
int dvfEd2WriteV3d(dvfFile* file) { return writeKss(file, 8, "v3d"); }
int dvfVdiWriteV3(dvfFile* file) { return writeScene(file, 3); }
int dvfVdiWriteV4(dvfFile* file) { return writeScene(file, 4); }

}  // namespace

// Assigns every entry anew, so a second call leaves the same table. It has to run before a job
// looks up a writer.
void dvfWritersInit() {
  dvfWriters.edV1 = dvfEd1WriteV1;
  dvfWriters.edV1a = dvfEd1WriteV1a;
  dvfWriters.edV2 = dvfEd2WriteV2;
  dvfWriters.edV2a = dvfEd2WriteV2a;
  dvfWriters.edV3 = dvfEd2WriteV3;
  dvfWriters.edV3a = dvfEd2WriteV3a;
  dvfWriters.edV3b = dvfEd2WriteV3b;
  dvfWriters.edV3c = dvfEd2WriteV3c;
  dvfWriters.edV3d = dvfEd2WriteV3d;
  dvfWriters.olV4 = dvfOlWriteV4;
  dvfWriters.olV6 = dvfOlWriteV6;
  dvfWriters.olV7 = dvfOlWriteV7;
  dvfWriters.olV7a = dvfOlWriteV7a;
  dvfWriters.olV7b = dvfOlWriteV7b;
  dvfWriters.olV8 = dvfOlWriteV8;
  dvfWriters.olV9 = dvfOlWriteV9;
  dvfWriters.ksg = dvfKsgShapeWrite;
  dvfWriters.hpglShape = dvfHpglShapeWrite;
  dvfWriters.thumbnail = dvfOlWriteThumbnail;
  dvfWriters.structureContents = dvfEd2ReadContents;
  // Here a structure writer and its shape writer are registered as a pair. The two scene rows
  // share the format and the shape writer; they differ in the number, the name and the version of
  // the structure writer.
  dvfWriters.others = {
      {DVF_FORMAT_SCENE, 700, "vdi v4", dvfVdiWriteV4, "bgf shape", dbgfShapeWrite, DVF_LEVEL_VDI,
       DVF_SHAPE_BGF},
      {DVF_FORMAT_SCENE, 1, "vdi v3", dvfVdiWriteV3, "bgf shape", dbgfShapeWrite, DVF_LEVEL_VDI,
       DVF_SHAPE_BGF},
      {DVF_FORMAT_LISTING, 1, "_ps", dvfPsWrite, "gbf shape", dvfGbfShapeWrite, DVF_LEVEL_PS,
       DVF_SHAPE_GBF},
  };
}
