/*
 * Writes the geometry file of one node as text or binary. The shape is first turned into a Scene,
 * and the scene into a complete string in memory, before any file is opened. Text is saved as it
 * is, while binary content goes through writeBinary, which puts a header in front and compresses
 * the section. Failures are reported through dpgError where they occur, and the caller only gets
 * -1.
 */
#include "writers/ksg/writer.h"

#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "platform/plat/error.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "writers/ksg/scene.h"
#include "writers/shared/output_file.h"

namespace {

enum : int32_t {
  CANT_OPEN = 11163,
  CANT_WRITE_INDEX = 11164,
  CANT_START_SECTION = 11201,
  CANT_REWRITE_HEADER = 11204,
  CANT_WRITE_SECTION = 11205,
};

// Writes 25 bytes whatever the values are: 10 for the magic text, 4 for the start, 2 + 2 + 3 for
// constants and 4 for the size. The length must stay fixed, because the second header replaces the
// first one in place.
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

// Writes the binary file. Its header contains the size of the compressed section, which is known
// only at the end, so the header is then written once more. Returns false after reporting an error.
bool writeBinary(dfuFile* stream, const std::string& path, const std::string& section) {
  const auto fail = [&](int32_t code, const char* what) {
    dpgError(code, 1, "Failed to write %s of [%s]: %s\n", what, path.c_str(),
             plat::ErrorText(dfuFileWriteError(stream)).c_str());
    return false;
  };
  int64_t start = 0, end = 0;
  writeHeader(stream, 0, 0);
  // The header is written without a check of its own, so a disk that fills up within it is
  // reported here, as an index error. `start` becomes 25, the position just behind the header.
  if (dfuFileWriteReopenSection(stream, DFU_PLAIN, -1, &start) != 0) {
    return fail(CANT_WRITE_INDEX, "index");
  }
  if (dfuFileWriteReopenSection(stream, DFU_COMPRESSED, -1, nullptr) != 0) {
    return fail(CANT_START_SECTION, "start");
  }
  dfuFileWrite(stream, static_cast<int64_t>(section.size()), 1, section.data());
  // Ends the compressed section and goes back to offset 0 for the final header. `end` receives the
  // position behind the compressed data, so end - start is its compressed size.
  if (dfuFileWriteReopenSection(stream, DFU_PLAIN, 0, &end) != 0) {
    return fail(CANT_WRITE_SECTION, "bodies");
  }
  // The size field has 32 bits, and writeHeader would silently cut off a larger value.
  if (end - start > UINT32_MAX) {
    dpgError(CANT_REWRITE_HEADER, 1,
             "Failed to rewrite KSG1 header: the file is larger than it can tell\n");
    return false;
  }
  writeHeader(stream, start, end - start);
  return true;
}

}  // namespace

int dvfKsgShapeWrite(dvfFile* file, dvfAssembly* node) {
  if (!node->shape) return 0;
  const bool isText = file->outputFlags & DVF_OUTPUT_ASCII_OL;
  const std::string name = writers::shapePath(file, node, DVF_FOLDER_VIEWER, "ksg");
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing %sKSG file -> [%s]\n",
             isText ? "Ascii " : "", name.c_str());
  const ksg::Scene scene = ksg::sceneOf(file, node->shape);
  const std::string content = isText ? ksg::textFile(scene) : ksg::binarySection(scene);
  const auto write = [&](dfuFile* stream) { return writeBinary(stream, name, content); };
  // The binary form needs a callback instead of finished content, since its header depends on the
  // compressed size.
  const bool good = isText ? writers::saveFile(file, DVF_OUTPUT_FILE_SHAPE, name, content,
                                               CANT_OPEN, CANT_WRITE_SECTION)
                           : writers::saveFile(file, DVF_OUTPUT_FILE_SHAPE, name, write, CANT_OPEN,
                                               CANT_REWRITE_HEADER);
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing complete (%d)\n", good ? 0 : -1);
  return good ? 0 : -1;
}
