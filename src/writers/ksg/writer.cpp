#include "writers/ksg/writer.h"

#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "writers/ksg/scene.h"
#include "writers/shared/output_file.h"

namespace {

enum ErrorCode : int32_t { CANT_OPEN = 11163, CANT_WRITE = 11164, TOO_LARGE = 11204 };

void writeHeader(dfuFile* stream, int64_t start, int64_t size) {
  dfuFileWriteString(stream, ksg::kMagic);
  dfuFileWriteUInt(stream, static_cast<uint32_t>(start));
  dfuFileWriteUShort(stream, 1);
  dfuFileWriteUShort(stream, 0);
  for (const uint8_t byte : {ksg::kSectionType, uint8_t{1}, uint8_t{0}}) {
    dfuFileWriteByte(stream, byte);
  }
  dfuFileWriteUInt(stream, static_cast<uint32_t>(size));
}

// The header tells the size of the section, which is known once it is compressed.
bool writeBinary(dfuFile* stream, const std::string& section) {
  int64_t start = 0, end = 0;
  writeHeader(stream, 0, 0);
  dfuFileWriteReopenSection(stream, DFU_COMPRESSED, -1, &start);
  dfuFileWrite(stream, static_cast<int64_t>(section.size()), 1, section.data());
  dfuFileWriteReopenSection(stream, DFU_PLAIN, 0, &end);
  if (end - start > UINT32_MAX) {
    dpgError(TOO_LARGE, 1, "Failed to rewrite KSG1 header: the file is larger than it can tell\n");
    return false;
  }
  writeHeader(stream, start, end - start);
  return true;
}

}  // namespace

int dvfKsgShapeWrite(dvfFile* file, dvfAssembly* node) {
  if (!node->shape) return 0;
  const bool isText = file->outputFlags & DVF_OUTPUT_ASCII_OL;
  const std::string name = writers::shapePath(file, node, "olfiles", "ksg");
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing %sKSG file -> [%s]\n",
             isText ? "Ascii " : "", name.c_str());
  const ksg::Scene scene = ksg::sceneOf(file, node->shape);
  const std::string content = isText ? ksg::textFile(scene) : ksg::binarySection(scene);
  const bool good =
      isText ? writers::saveFile(file, DVF_OUTPUT_FILE_SHAPE, name, content, CANT_OPEN, CANT_WRITE)
             : writers::saveFile(
                   file, DVF_OUTPUT_FILE_SHAPE, name,
                   [&](dfuFile* stream) { return writeBinary(stream, content); }, CANT_OPEN,
                   CANT_WRITE);
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing complete (%d)\n", good ? 0 : -1);
  return good ? 0 : -1;
}
