// Binary layout, little-endian. The first column gives the sizes of the fields in bytes:
//
//   10  "KS-KSS0304"; the last four digits are the version
//    4  offset of the first section (0 until the file is complete)
//    2  number of sections
//    2  0
//       for each section: type (1), 1 for compressed (1), length of the description (variable),
//       description, length of the section (4; 0 until the file is complete)
//       the sections, each as a gzip member
#include "writers/kss/writer.h"

#include <cassert>
#include <cerrno>

#include "foundation/dfu/file.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/error.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "writers/kss/context.h"

namespace kss {
namespace {

constexpr int64_t kIndexOffset = 10;  // after the magic

const char* version(Mode mode) {
  static const char* const kVersions[] = {"0202", "0202", "0301", "0301", "0302", "0303", "0304"};
  return kVersions[mode - MODE_V2];
}

// Returns the index of a binary file: everything between its first ten bytes and the first section.
// The index has the same size before and after the offsets of the sections are known. `end` is the
// length of the file.
std::string index(const Context& context, int64_t end) {
  const auto append = [](std::string* bytes, int64_t value, int count) {
    for (int i = 0; i < count; i++) *bytes += static_cast<char>(value >> (8 * i));
  };
  std::string index;
  append(&index, context.sections[0].offset, 4);
  append(&index, static_cast<int64_t>(context.sections.size()), 2);
  append(&index, 0, 2);
  for (size_t i = 0; i < context.sections.size(); i++) {
    const Section& section = context.sections[i];
    const int64_t next = i + 1 < context.sections.size() ? context.sections[i + 1].offset : end;
    const std::string description = section.key ? dpgStringSystemToUtf8(section.key->c_str()) : "";
    append(&index, section.type, 1);
    append(&index, 1, 1);
    appendVariable(&index, static_cast<uint32_t>(description.size()));
    index += description;
    append(&index, next - section.offset, 4);
  }
  return index;
}

bool put(const Context& context, const std::string& bytes) {
  return dfuFileWrite(context.output.file, static_cast<int64_t>(bytes.size()), 1, bytes.data()) ==
         0;
}

bool writeXmlHeader(Context* context) {
  Output* output = &context->output;
  bool good = dfuFilePrintf(output->file, "<KS_FILE type=\"KSS\" version=\"%s\">\n",
                            version(context->mode)) == 0;
  good = good && Element(output, {0, "section_index"}).write(true);
  for (const Section& section : context->sections) {
    Element element(output, {0, "internal_section"});
    element.integer(0, "type", section.type);
    if (section.key) element.text(0, "description", dpgStringSystemToUtf8(section.key->c_str()));
    good = good && element.write();
  }
  return good && end(output, {0, "section_index"});
}

bool writeHeader(Context* context) {
  const std::string started =
      dvfFileStartOutput(context->file, DVF_OUTPUT_FILE_STRUCTURE, context->outputName);
  if (started.empty()) return false;
  context->output.file = dfuFileOpenWrite(started.c_str(), DFU_PLAIN);
  if (!context->output.file) {
    dpgError(11163, 1, "Failed to open [%s] for writing: %s\n", context->outputName.c_str(),
             plat::ErrorText(errno).c_str());
    return false;
  }
  const bool good = context->output.xml
                        ? writeXmlHeader(context)
                        : put(*context, std::string("KS-KSS") + version(context->mode)) &&
                              put(*context, index(*context, 0));
  if (!good) dpgError(11164, 1, "Failed to write index of [%s]\n", context->outputName.c_str());
  return good;
}

bool writeStructure(Context* context) {
  if (!startSection(context)) {
    dpgError(1, 1, "Failed to start writing of [%s] structure section\n",
             context->outputName.c_str());
    return false;
  }
  const bool started = Element(&context->output, kStructure).write(true);
  if (started && (!writeAppearanceTable(context) || !writeComponents(context))) return false;
  sortProperties(context);
  if (started && end(&context->output, kStructure)) return true;
  dpgError(1, 1, "Failed to write [%s] structure section\n", context->outputName.c_str());
  return false;
}

// Completes the file: writes the last tag of an XML file, or the offsets of the sections into the
// index of a binary file. Returns false after reporting an error.
bool complete(Context* context) {
  if (context->output.xml) return put(*context, "</KS_FILE>\n");
  int64_t end = 0;
  if (dfuFileWriteReopen(context->output.file, 0, kIndexOffset, &end) != 0) {
    dpgError(11204, 1, "Failed to rewrite ed2 header\n");
  } else if (end > UINT32_MAX) {
    dpgError(11204, 1, "Failed to rewrite ed2 header: [%s] is larger than its index can tell\n",
             context->outputName.c_str());
  } else if (put(*context, index(*context, end))) {
    return true;
  }
  dpgError(1, 1, "Failed to rewrite index of [%s]\n", context->outputName.c_str());
  return false;
}

bool writeFile(Context* context) {
  if (!dvfEd2Collect(context) || !writeHeader(context)) return false;
  for (const Section& section : context->sections) {
    const bool good = section.type == SECTION_SYMBOLS     ? writeSymbols(context)
                      : section.type == SECTION_STRUCTURE ? writeStructure(context)
                                                          : writeProperties(context, section.key);
    if (!good) return false;
  }
  return context->stateTexts.write(context->file) && complete(context);
}

}  // namespace

bool startSection(Context* context) {
  assert(context->startedSections < context->sections.size());
  Section& section = context->sections[context->startedSections++];
  return context->output.xml ||
         dfuFileWriteReopen(context->output.file, DFU_COMPRESSED, -1, &section.offset) == 0;
}

PropertiesKey keyOf(const Context& context, const dvfAttributeGroup* group) {
  return context.groupAttributes && group->name ? PropertiesKey(group->name) : std::nullopt;
}

bool isCollapsed(const dvfAssembly* node) {
  return (node->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED) != 0;
}

bool isLibrary(const dvfAssembly* node) { return (node->flags & DVF_ASSEMBLY_LIBRARY) != 0; }

bool isExcluded(const dvfAssembly* node) {
  return (node->secondFlags & DVF_ASSEMBLY_EXCLUDED) != 0;
}

bool isComponent(const dvfAssembly* child) {
  return !child->instanceOf && !(child->secondFlags & DVF_ASSEMBLY_ABSORBED);
}

}  // namespace kss

int dvfEd2Write(dvfFile* file, int mode) {
  assert(mode >= kss::MODE_V2 && mode <= kss::MODE_V3D);
  kss::Context context;
  context.file = file;
  context.mode = static_cast<kss::Mode>(mode);
  context.groupAttributes = drcpFileGetInteger(file->recipe->adapter, "useAttributeGroups", 1) != 0;
  context.output.xml = (file->outputFlags & DVF_OUTPUT_ASCII_ED) != 0;
  context.output.doubleOrientation = mode >= kss::MODE_V3;
  context.outputName = dvfFileOutputPath(file, file->outputName, "kss");
  dpgMonitor(dvfModule, DVF_MONITOR_OUTPUT, "Writing KSS file to [%s]\n",
             context.outputName.c_str());

  bool good = kss::writeFile(&context);
  if (context.output.file && !dfuFileFinish(context.output.file, good)) {
    good = false;
    if (errno != 0) {
      dpgError(1, 1, "Failed to write [%s]: %s\n", context.outputName.c_str(),
               plat::ErrorText(errno).c_str());
    }
  }
  if (good) dpgMonitor(dvfModule, DVF_MONITOR_OUTPUT, "Writing complete\n");
  return good ? 1 : 0;
}
