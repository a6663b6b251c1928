#include "writers/entries/entries.h"

#include "foundation/dpg/monitor.h"
#include "structure/dvf/module.h"
#include "structure/dvf/writers.h"
#include "writers/ed/writer.h"
#include "writers/kss/writer.h"
#include "writers/ol/writer.h"

namespace {

int writeKss(dvfFile* file, int mode, const char* version) {
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Generating ed %s assembly files\n", version);
  return dvfEd2Write(file, mode);
}

int writeEd(dvfFile* file, int mode, const char* version) {
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Generating ed %s assembly files\n", version);
  return dvfEd1Write(file, mode);
}

int dvfEd1WriteV1(dvfFile* file) { return writeEd(file, 1, "v1"); }
int dvfEd1WriteV1a(dvfFile* file) { return writeEd(file, 2, "v1a"); }
int dvfEd2WriteV2(dvfFile* file) { return writeKss(file, 2, "v2"); }
int dvfEd2WriteV2a(dvfFile* file) { return writeKss(file, 3, "v2a"); }
int dvfEd2WriteV3(dvfFile* file) { return writeKss(file, 4, "v3"); }
int dvfEd2WriteV3a(dvfFile* file) { return writeKss(file, 5, "v3a"); }
int dvfEd2WriteV3b(dvfFile* file) { return writeKss(file, 6, "v3b"); }
int dvfEd2WriteV3c(dvfFile* file) { return writeKss(file, 7, "v3c"); }
int dvfEd2WriteV3d(dvfFile* file) { return writeKss(file, 8, "v3d"); }

}  // namespace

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
  dvfWriters.olV6 = dvfOlWriteV6;
  dvfWriters.olV7 = dvfOlWriteV7;
  dvfWriters.olV7a = dvfOlWriteV7a;
  dvfWriters.olV7b = dvfOlWriteV7b;
  dvfWriters.olV8 = dvfOlWriteV8;
  dvfWriters.olV9 = dvfOlWriteV9;
  dvfWriters.thumbnail = dvfOlWriteThumbnail;
  dvfWriters.structureContents = dvfEd2ReadContents;
}
