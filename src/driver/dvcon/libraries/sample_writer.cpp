// For tests: a library that writes another format. Its files only contain the name of the product
// and of the format.
#include <fstream>
#include <string>

#include "structure/dvf/file.h"

#define EXPORT(type, name) extern "C" __attribute__((visibility("default"))) type name

namespace {
std::string format;
}

EXPORT(void, ExternWriter_Initialize)(dvfFile*, const char* name) { format = name; }

EXPORT(int, ExternWriter_StructureWrite)(dvfFile* file) {
  if (format == "none") return 1;
  if (format == "broken") return -1;
  const std::string name = file->outputName.get();
  std::ofstream(std::string(file->outputDirectory.get()) + "/" + name + "." + format)
      << name << " as " << format;
  return format == "half" ? 0 : 1;
}

EXPORT(int, ExternWriter_ShapeWrite)(dvfFile*, dvfAssembly*) { return 0; }
