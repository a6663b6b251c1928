// Binary layout, little-endian:
//   8   "KVR-OL08", or "KVR+OL08" with copyright notices
//   2   "BL"
//       header: sections + 1; for each section 0x01000000 + number and its offset; 0x00FFFFFF and
//       the length of the file
//       version 8 and 9: a version record
//       the sections, one gzip member each
#include "writers/ol/writer.h"

#include <cassert>
#include <cstdlib>
#include <utility>

#include "foundation/dfu/file.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/monitor.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shape.h"
#include "writers/ol/context.h"

namespace ol {
namespace {

constexpr int64_t kHeaderOffset = 10;  // behind the magic
constexpr int32_t kSectionWord = 0x01000000;
constexpr int32_t kEndWord = 0x00FFFFFF;

void writeVersion(Context* context) {
  Record version(&context->output, Tag::version);
  version.byte(Tag::flags, 3);
  version.byte(Tag::majorVersion, context->mode == MODE_V9 ? 9 : 8);
  version.byte(Tag::minorVersion, 2);
  version.write();
}

// First with offsets of -1, which stay in an ASCII file, and again when all sections are written.
void writeHeader(Context* context, int64_t end) {
  Output* output = &context->output;
  const bool first = end < 0;
  const bool version = first && context->mode >= MODE_V8;
  Record header(output, Tag::header);
  header.integer(Tag::sectionCount, static_cast<int32_t>(context->sections.size()) + 1);
  for (const Section& section : context->sections) {
    const int32_t word = first ? section.number : kSectionWord + section.number;
    const int32_t entry[] = {word, static_cast<int32_t>(section.offset)};
    header.ints(Tag::section, entry);
  }
  const int32_t last[] = {output->ascii ? -1 : kEndWord, static_cast<int32_t>(end)};
  header.ints(Tag::section, last);
  header.open();
  // The version stands within the braces of an ASCII header, but behind a binary one.
  if (version && output->ascii) writeVersion(context);
  close(output, Tag::header);
  if (version && !output->ascii) writeVersion(context);
}

bool open(Context* context) {
  const char* const versions[] = {"06", "07", "07", "07", "08", "09"};
  const bool notices = context->shape->copyrights && context->mode > MODE_V6;
  const std::string magic =
      std::string(notices ? "KVR+OL" : "KVR-OL") + versions[context->mode - 1];
  Output* output = &context->output;
  output->file =
      dfuFileOpenWrite(context->fileName.c_str(), output->ascii ? DFU_LOCALE : DFU_PLAIN);
  if (!output->file) {
    dpgError(11144, 1, "Failed to open output file [%s]\n", context->fileName.c_str());
    return false;
  }
  dfuFileWriteString(output->file, (magic + (output->ascii ? "A \n" : "BL")).c_str());
  return true;
}

bool rewriteHeader(Context* context) {
  int64_t end = 0;
  if (dfuFileWriteReopenSection(context->output.file, 0, kHeaderOffset, &end) != 0) {
    dpgError(11150, 1, "Failed to rewrite ol header\n");
    return false;
  }
  if (end > INT32_MAX) {
    dpgError(11150, 1, "Failed to rewrite ol header: [%s] is larger than it can tell\n",
             context->fileName.c_str());
    return false;
  }
  writeHeader(context, end);
  return true;
}

bool writeFile(Context* context) {
  if (!prepare(context) || !open(context)) return false;
  writeHeader(context, -1);
  if (!writeTables(context)) return false;
  if (context->sections.size() > 1 && !writeTopology(context)) return false;
  return context->output.ascii || rewriteHeader(context);
}

std::string fileName(const dvfFile* file, const dvfAssembly* node) {
  char* path = dpgFileNameCreateInOlfiles(file->outputDirectory, file->useSubDirectories, nullptr,
                                          node->shapeFileName, nullptr);
  std::string name = path;
  free(path);
  if (name.ends_with(".???")) name.replace(name.size() - 3, 3, "ol");
  return name;
}

}  // namespace

bool startSection(Context* context) {
  assert(context->startedSections < context->sections.size());
  const size_t started = context->startedSections++;
  Section& section = context->sections[started];
  if (!context->output.ascii &&
      dfuFileWriteReopenSection(context->output.file, DFU_COMPRESSED, -1, &section.offset) != 0) {
    dpgError(11151 + section.number, 1, "Failed to start writing ol section\n");
    return false;
  }
  Record record(&context->output, Tag::section);
  record.integer(Tag::sectionNumber, section.number);
  record.open();
  return true;
}

}  // namespace ol

int dvfOlWrite(dvfFile* file, dvfAssembly* node, int mode) {
  assert(mode >= ol::MODE_V6 && mode <= ol::MODE_V9);
  if (!node->shape) return -1;
  ol::Context context;
  context.file = file;
  context.node = node;
  context.shape = node->shape;
  context.mode = static_cast<ol::Mode>(mode);
  context.compact = drcpFileGetInteger(file->recipe->adapter, "compactOLSize", 0) != 0;
  context.fileName = ol::fileName(file, node);
  context.output.ascii = (file->outputFlags & DVF_OUTPUT_ASCII_OL) != 0;
  context.output.doubles = (file->optionFlags & DVF_OPTION_DOUBLE_PRECISION) != 0;
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_FILES,
             "Writing Shape for Assembly [%s] to OL v6 file [%s]\n", node->name ? node->name : "",
             context.fileName.c_str());

  const bool good = ol::writeFile(&context);
  if (!context.output.file) return -1;
  if (dfuFileFinish(context.output.file, good)) return 0;
  return dpgError(11144, 1, "Failed to write output file [%s]\n", context.fileName.c_str());
}

int dvfOlWriteV6(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V6); }
int dvfOlWriteV7(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V7); }
int dvfOlWriteV7a(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V7A); }
int dvfOlWriteV7b(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V7B); }

int dvfOlWriteV8(dvfFile* file, dvfAssembly* node) {
  dpgWriterCharSetSet(DPG_CHARSET_UTF8);
  return dvfOlWrite(file, node, ol::MODE_V8);
}

int dvfOlWriteV9(dvfFile* file, dvfAssembly* node) {
  dpgWriterCharSetSet(DPG_CHARSET_UTF8);
  return dvfOlWrite(file, node, ol::MODE_V9);
}
