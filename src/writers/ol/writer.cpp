/*
 * Writes the shape of an assembly node to a file, as text or binary. dvfOlWrite fills a Context
 * from the node and the job's settings, then writeContent creates the file and calls one function
 * per section, in order. startSection gives such a function the next section of the list and, in a
 * binary file, the buffer that collects its bytes. At the end ol::finish completes the file,
 * either at once or, for a binary file of a job with a writing queue, as a queued task that takes
 * over the context.
 */
#include "writers/ol/writer.h"

#include <cassert>
#include <cerrno>
#include <memory>
#include <utility>

#include "foundation/dfu/file.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pipeline.h"
#include "foundation/drcp/output_text.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/error.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ol/context.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

bool openFile(Context* context) {
  Output* output = &context->output;
  const bool notices = context->shape->copyrights && context->mode > MODE_V6;
  const std::string magic = (notices ? "KVR+OL0" : "KVR-OL0") + std::to_string(output->version);
  const std::string started =
      dvfFileStartOutput(context->file, DVF_OUTPUT_FILE_SHAPE, context->fileName);
  if (started.empty()) return false;
  output->file = dfuFileOpenWrite(started.c_str(), DFU_PLAIN);
  if (!output->file) {
    dpgError(11144, 1, "Failed to open output file [%s]: %s\n", context->fileName.c_str(),
             plat::ErrorText(errno).c_str());
    return false;
  }
  dfuFileWriteString(output->file, (magic + (output->text ? "A \n" : "BL")).c_str());
  return true;
}

// The index is the number of a section; writeGeometry serves both 3 and 4.
constexpr void (*kSectionWriters[])(Context*) = {writeTables, writeTopology, writeWireframes,
                                                 writeGeometry, writeGeometry};

// Writes the header and all sections. The sections of a binary file stay in memory until finish()
// writes them. Returns false, after reporting an error, if the file couldn't be created.
bool writeContent(Context* context) {
  prepare(context);
  if (!openFile(context)) return false;
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing header\n");
  writeHeader(context, -1);
  for (size_t i = 0; i < context->sections.size(); i++) {
    // Each function has to call startSection exactly once, because that call moves on to the next
    // section of the list; otherwise the following sections would get the wrong number and buffer.
    kSectionWriters[context->sections[i].number](context);
  }
  return true;
}

std::string fileName(const dvfFile* file, const dvfAssembly* node, bool thumbnail) {
  std::string name = dvfFileOutputPath(file, node->shapeFileName, nullptr);
  if (name.ends_with(".???")) name.replace(name.size() - 3, 3, thumbnail ? "kst" : "ol");
  return name;
}

// Returns the newest version of shape files that the user's viewer can read. The job's setting
// "outputKStel" is the version of that viewer.
Mode thumbnailMode(const dvfFile* file) {
  const int32_t viewer = drcpFileGetInteger(file->recipe->adapter, "outputKStel", INT32_MAX);
  if (viewer < 800) return MODE_V6;
  if (viewer < 1000) return MODE_V7;
  constexpr uint32_t kAnnotations =
      DVF_OUTPUT_ANNOT_PLANAR | DVF_OUTPUT_ANNOT_FLOAT | DVF_OUTPUT_ANNOT_SCREEN;
  // A viewer of version 1200 gets version 9 only if the job writes annotations; without them, and
  // for viewers from 1000 to 1199, the result is version 8.
  return viewer >= 1200 && (file->outputFlags & kAnnotations) ? MODE_V9 : MODE_V8;
}

}  // namespace

void startSection(Context* context) {
  assert(context->startedSections < context->sections.size());
  const size_t started = context->startedSections++;
  Section& section = context->sections[started];
  if (!context->output.text) {
    // Take a large buffer in which the section is collected. The first section needs none, since it
    // contains only short tables.
    if (started > 0) section.bytes = dfuTakeBuffer();
    context->output.memory = &section.bytes;
  }
  context->output.section = section.number;
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing section %d\n", section.number);
  open(&context->output, SectionRecord{section.number});
}

Text text(const char* text) {
  if (!text) return std::nullopt;
  // The result depends on the writer's character set, so dvfOlWrite has to set that before any
  // text is converted.
  return drcpOutputText(dpgWriterCharSetGet(), dpgCharSetGetSystem(), text);
}

}  // namespace ol

int dvfOlWrite(dvfFile* file, dvfAssembly* node, int mode) {
  assert(mode >= ol::MODE_V6 && mode <= ol::MODE_THUMBNAIL);
  if (!node->shape) return -1;
  ol::Context context;
  context.thumbnail = mode == ol::MODE_THUMBNAIL;
  if (context.thumbnail) mode = ol::thumbnailMode(file);
  // From version 8 on, texts in the file are UTF-8. Readers of older versions expect the character
  // set of the current language.
  dpgWriterCharSetSet(mode >= ol::MODE_V8 ? DPG_CHARSET_UTF8 : DPG_CHARSET_DEFAULT);
  context.file = file;
  context.node = node;
  context.shape = node->shape;
  context.mode = static_cast<ol::Mode>(mode);
  context.compact = drcpFileGetInteger(file->recipe->adapter, "compactOLSize", 0) != 0;
  context.oneForm = drcpFileGetInteger(file->recipe->adapter, "skipSecondaryRep", 0) != 0;
  context.fileName = ol::fileName(file, node, context.thumbnail);
  constexpr int kVersions[] = {6, 7, 7, 7, 8, 9};
  // A thumbnail has been given a real mode above, so mode counts from 1 to 6 here: 1 gives version
  // 6, 2 to 4 give 7, and 6 gives 9.
  context.output.version = kVersions[mode - 1];
  context.output.text = (file->outputFlags & DVF_OUTPUT_ASCII_OL) != 0;
  context.doubles = (file->optionFlags & DVF_OPTION_DOUBLE_PRECISION) != 0;
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing OL id %d file -> [%s]\n", mode,
             node->shapeFileName);
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_FILES,
             "Writing Shape for Assembly [%s] to OL v6 file [%s]\n", node->name ? node->name : "",
             context.fileName.c_str());

  const bool good = ol::writeContent(&context);
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing complete\n");
  if (!good) return -1;
  if (context.output.text || !file->writing) return ol::finish(&context) ? 0 : -1;

  size_t size = 0;
  // The sizes have to be added up before the next statement moves the context away.
  for (const ol::Section& section : context.sections) size += section.bytes.size();
  const auto rest = std::make_shared<ol::File>(std::move(context));
  // Starts as false. The first function stores the result of finish() in it and the second reads
  // it. A failure has to be reported through the flags, because the 0 returned below only means
  // that the file was queued.
  const auto written = std::make_shared<bool>();
  file->writing->add(
      size, [=] { *written = ol::finish(rest.get()); },
      [=] {
        if (!*written) file->shapeFailed = dpgErrors.jobFailed = true;
      });
  return 0;
}

// This function and those below differ only in the mode, which gives them all the same parameters.
int dvfOlWriteV6(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V6); }
int dvfOlWriteV7(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V7); }
int dvfOlWriteV7a(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V7A); }
int dvfOlWriteV7b(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V7B); }

int dvfOlWriteV8(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V8); }
int dvfOlWriteV9(dvfFile* file, dvfAssembly* node) { return dvfOlWrite(file, node, ol::MODE_V9); }
int dvfOlWriteThumbnail(dvfFile* file, dvfAssembly* node) {
  return dvfOlWrite(file, node, ol::MODE_THUMBNAIL);
}
