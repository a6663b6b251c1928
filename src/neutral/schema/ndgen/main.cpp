// ndgen FOLDER FILE.nds... generates the C++ classes of a schema and writes them into FOLDER.
//
// A file whose text hasn't changed isn't written, so that little has to be compiled again.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "neutral/schema/ndgen/write.h"

namespace {

namespace fs = std::filesystem;

bool readFile(const fs::path& path, std::string& text) {
  std::ifstream stream(path, std::ios::binary);
  std::ostringstream content;
  content << stream.rdbuf();
  text = content.str();
  return stream.good();
}

bool updateFile(const fs::path& path, const std::string& text) {
  std::string old;
  if (readFile(path, old) && old == text) return true;
  std::ofstream stream(path, std::ios::binary);
  stream << text;
  stream.close();
  if (!stream) fprintf(stderr, "%s: can't be written\n", path.c_str());
  return stream.good();
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 3) {
    fprintf(stderr, "usage: ndgen FOLDER FILE.nds...\n");
    return 2;
  }
  Schema schema;
  for (int i = 2; i < count; i++) {
    const fs::path path = arguments[i];
    std::string text;
    if (!readFile(path, text)) {
      fprintf(stderr, "%s: can't be read\n", path.c_str());
      return 1;
    }
    schema.read(path.stem(), text);
  }
  schema.check();
  for (const std::string& error : schema.errors) fprintf(stderr, "%s\n", error.c_str());
  if (!schema.errors.empty()) return 1;

  const fs::path folder = arguments[1];
  fs::create_directories(folder);
  bool isWritten = updateFile(folder / "tables.cpp", writeTables(schema)) &&
                   updateFile(folder / "overlays.h", writeOverlayHeader(schema)) &&
                   updateFile(folder / "overlays.cpp", writeOverlaySource(schema));
  for (const SchemaFile& file : schema.files) {
    isWritten &= updateFile(folder / (file.name + ".h"), writeHeader(schema, file)) &&
                 updateFile(folder / (file.name + ".cpp"), writeSource(schema, file));
  }
  return isWritten ? 0 : 1;
}
