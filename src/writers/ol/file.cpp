// Binary layout, little-endian. The first column gives the sizes of the fields in bytes:
//
//   8   "KVR-OL08", or "KVR+OL08" with copyright notices; the last digit is the version
//   2   "BL"
//       header record: number of sections + 1; for each section 0x01000000 + its number, and its
//       offset; 0x00FFFFFF and the length of the file
//       in versions 8 and 9: a version record
//       the sections, each as a gzip member
#include "writers/ol/file.h"

#include <algorithm>
#include <cerrno>
#include <utility>

#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "platform/plat/error.h"
#include "structure/dvf/module.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

constexpr int64_t kHeaderOffset = 10;  // after the magic
constexpr int32_t kSectionWord = 0x01000000;
constexpr int32_t kEndWord = 0x00FFFFFF;

void writeVersion(Output* output) {
  VersionRecord version;
  version.majorVersion = static_cast<uint8_t>(output->version);
  version.minorVersion = 2;
  write(output, version);
}

bool rewriteHeader(File* file) {
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Rewriting header\n");
  int64_t end = 0;
  if (dfuFileWriteReopenSection(file->output.file, 0, kHeaderOffset, &end) != 0) {
    dpgError(11150, 1, "Failed to rewrite ol header\n");
    return false;
  }
  if (end > INT32_MAX) {
    dpgError(11150, 1, "Failed to rewrite ol header: [%s] is larger than it can tell\n",
             file->fileName.c_str());
    return false;
  }
  writeHeader(file, end);
  return true;
}

bool writeSections(File* file) {
  file->output.memory = nullptr;
  for (Section& section : file->sections) {
    dfuFile* stream = file->output.file;
    if (dfuFileWriteReopenSection(stream, DFU_COMPRESSED, -1, &section.offset) != 0) {
      dpgError(11151 + std::min(section.number, 3), 1, "Failed to start writing ol section\n");
      return false;
    }
    dfuFileWriteSection(stream, std::move(section.bytes));
  }
  return rewriteHeader(file);
}

}  // namespace

File::~File() {
  if (output.file) dfuFileFinish(output.file, false);
}

void writeHeader(File* file, int64_t end) {
  Output* output = &file->output;
  const bool first = end < 0;
  const bool version = first && file->mode >= MODE_V8;
  HeaderRecord header;
  for (const Section& section : file->sections) {
    header.sections.push_back(first ? section.number : kSectionWord + section.number);
    header.sections.push_back(static_cast<int32_t>(section.offset));
  }
  header.sections.push_back(output->text ? -1 : kEndWord);
  header.sections.push_back(static_cast<int32_t>(end));
  open(output, std::move(header));
  // In a text file, the version record is part of the header; in a binary file, it follows the
  // header.
  if (version && output->text) writeVersion(output);
  close(output);
  if (version && !output->text) writeVersion(output);
}

bool finish(File* file) {
  const bool good = file->output.text || writeSections(file);
  if (dfuFileFinish(std::exchange(file->output.file, nullptr), good)) return true;
  if (errno == 0) return false;  // other errors have been reported already
  dpgError(11144, 1, "Failed to write output file [%s]: %s\n", file->fileName.c_str(),
           plat::ErrorText(errno).c_str());
  return false;
}

}  // namespace ol
