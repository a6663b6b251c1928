// Reads the contents of an existing structure file: the name of its top component, and the names of
// the shapes, states and drawings to which it refers. The layout is described in writer.cpp and
// encoding.h. The file may come from an unknown source.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <memory>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "foundation/dfu/file.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/filename.h"
#include "platform/plat/file.h"
#include "platform/plat/meant_folder.h"
#include "structure/dvf/output/writers.h"
#include "writers/kss/context.h"
#include "writers/kss/writer.h"

namespace kss {
namespace {

// Largest section that is read; larger ones count as damaged.
constexpr size_t kLargest = size_t{1} << 29;

// Most memory for the names in a file, enough for millions of shapes. If they need more, the file
// counts as damaged: a few bytes can refer to a long name, so a small file could fill the memory.
constexpr size_t kMostForNames = size_t{1} << 28;

struct Damaged : std::runtime_error {
  Damaged() : runtime_error("damaged") {}
};

struct FileCloser {
  void operator()(dfuFile* file) const { dfuFileClose(file); }
};

struct Bytes {
  std::string_view rest;

  std::string_view take(size_t size) {
    if (size > rest.size()) throw Damaged();
    const std::string_view taken = rest.substr(0, size);
    rest.remove_prefix(size);
    return taken;
  }
  uint32_t number(size_t size) {
    uint32_t value = 0;
    if (size > sizeof value) throw Damaged();
    const std::string_view taken = take(size);
    for (size_t i = 0; i < size; i++) value |= uint32_t{static_cast<uint8_t>(taken[i])} << (8 * i);
    return value;
  }
  uint32_t variable() {  // the reverse of appendVariable
    uint32_t value = 0;
    for (int shift = 0; shift < 35; shift += 7) {
      const uint32_t byte = number(1);
      value |= (byte & 0x7F) << shift;
      if (byte < 0x80) return value;
    }
    throw Damaged();
  }
};

// Appends `name` to `names`. `room` is how much memory is left for names.
void addName(std::string_view name, std::vector<std::string>* names, size_t* room) {
  const size_t size = sizeof(std::string) + name.size();
  if (size > *room) throw Damaged();
  *room -= size;
  names->emplace_back(name);
}

std::string readRest(dfuFile* file) {
  std::string bytes;
  for (int byte; (byte = dfuFileReadChar(file)) >= 0;) {
    if (bytes.size() == kLargest) throw Damaged();
    bytes += static_cast<char>(byte);
  }
  if (dfuFileReadFailed(file)) throw Damaged();
  return bytes;
}

std::string readSection(dfuFile* file, int64_t offset, int64_t length) {
  if (dfuFileReadReopen(file, 0, offset, length) != 0) throw Damaged();
  return readRest(file);
}

std::vector<std::string> readSymbols(const std::string& section, size_t* room) {
  Bytes bytes{section};
  const uint32_t word = bytes.number(2);
  bytes.take((word >> 9 & 7) + (word >> 12 & 7));
  std::vector<std::string> symbols;
  for (uint32_t count = bytes.variable(); count > 0; count--) {
    addName(bytes.take(bytes.variable()), &symbols, room);
  }
  return symbols;
}

bool isState(uint32_t code) { return code >= kViewState.code && code <= kSequence.code; }

// Reads the names in the structure section, which lists the components. Each component comes before
// those that contain it, so the last one is the top component.
void readStructure(const std::string& section, const std::vector<std::string>& symbols,
                   size_t* room, dvfStructureContents* contents) {
  const auto text = [&](Bytes* body) -> std::string_view {
    const uint32_t length = body->variable();
    if (length % 2 == 0) return body->take(length / 2);
    if (length / 2 >= symbols.size()) throw Damaged();
    return symbols[length / 2];
  };
  std::string_view root = contents->root;
  for (Bytes bytes{section}; !bytes.rest.empty();) {
    const uint32_t word = bytes.number(2);
    if (word == 0) continue;  // end of the children of an element
    const uint32_t length = bytes.number(word >> 9 & 7);
    bytes.take(word >> 12 & 7);
    Bytes body{bytes.take(length)};
    const uint32_t code = word & 0x1FF;
    if (code == kComponent.code) root = text(&body);
    if (code == kShapeSource.code || code == kDrawingSource.code) {
      addName(text(&body), &contents->shapes, room);
    }
    if (code == kAlternateShapeSource.code || isState(code)) {
      text(&body);  // skips the id or the name
      addName(text(&body), &contents->shapes, room);
    }
  }
  contents->root = std::string(root);
}

void readBinary(dfuFile* file, dvfStructureContents* contents) {
  char fixed[8];
  if (dfuFileRead(file, 1, sizeof fixed, fixed) != 0) throw Damaged();
  Bytes start{{fixed, sizeof fixed}};
  int64_t offset = start.number(4);
  const uint32_t count = start.number(2);
  const int64_t indexLength = offset - 18;  // length of the magic and of `fixed`
  if (indexLength < 0 || indexLength > int64_t{1} << 20) throw Damaged();
  std::string index(static_cast<size_t>(indexLength), '\0');
  if (dfuFileRead(file, 1, indexLength, index.data()) != 0) throw Damaged();

  std::vector<std::string> symbols;
  size_t room = kMostForNames;
  Bytes entries{index};
  for (uint32_t i = 0; i < count; i++) {
    const uint32_t type = entries.number(1);
    entries.take(1);
    entries.take(entries.variable());
    const uint32_t length = entries.number(4);
    if (type == SECTION_SYMBOLS) symbols = readSymbols(readSection(file, offset, length), &room);
    if (type == SECTION_STRUCTURE) {
      readStructure(readSection(file, offset, length), symbols, &room, contents);
    }
    offset += length;
  }
}

std::string unescape(std::string_view text) {
  static constexpr struct {
    std::string_view escaped;
    char character;
  } kEscapes[] = {{"&quot;", '"'}, {"&amp;", '&'},  {"&lt;", '<'},
                  {"&#9;", '\t'},  {"&#10;", '\n'}, {"&#13;", '\r'}};
  std::string result;
  while (!text.empty()) {
    size_t length = 1;
    char character = text[0];
    for (const auto& escape : kEscapes) {
      if (!text.starts_with(escape.escaped)) continue;
      length = escape.escaped.size();
      character = escape.character;
    }
    result += character;
    text.remove_prefix(length);
  }
  return result;
}

void readXml(std::string_view text, dvfStructureContents* contents) {
  if (!text.ends_with("</KS_FILE>\n")) throw Damaged();
  const auto value = [](std::string_view rest, std::string_view start) {
    rest.remove_prefix(start.size());
    return unescape(rest.substr(0, rest.find('"')));
  };
  for (size_t at = 0; (at = text.find('<', at)) != std::string_view::npos; at++) {
    const std::string_view rest = text.substr(at);
    constexpr std::string_view kRoot = "<component name=\"", kFile = " file_name=\"";
    if (rest.starts_with(kRoot)) contents->root = value(rest, kRoot);
    if (!rest.starts_with("<shape_source ") && !rest.starts_with("<alternate_shape_source ") &&
        !rest.starts_with("<drawing_source ") && !rest.starts_with("<model_")) {
      continue;
    }
    const size_t name = rest.substr(0, rest.find('<', 1)).find(kFile);  // no value contains a '<'
    if (name != std::string_view::npos) contents->shapes.push_back(value(rest.substr(name), kFile));
  }
}

// An ordinary file that stays the same while it is read, whatever others put under its name.
class OpenFile {
 public:
  explicit OpenFile(const std::string& path)
      : descriptor_(plat::Open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK)) {
    if (descriptor_ < 0 || fstat(descriptor_, &info) != 0 || !S_ISREG(info.st_mode)) return;
    file.reset(dfuFileOpenRead(plat::HeldName(descriptor_, path).c_str(), nullptr, 0));
  }
  ~OpenFile() {
    if (descriptor_ >= 0) close(descriptor_);
  }
  OpenFile(const OpenFile&) = delete;

  struct stat info = {};
  std::unique_ptr<dfuFile, FileCloser> file;  // null if there is none

 private:
  const int descriptor_;
};

// Reads the names of the files with author states (saved presentations of components) from the text
// file beside a structure file. Only structure files of the oldest version have such a text file.
// The name is the last field but one of each line, here "top.ksa":
// "0<@@>top<@@>model<@@><@@>APART<@@>top.ksa<@@>1".
void readStateTexts(const char* path, dvfStructureContents* contents) {
  const std::string structure = path, base = structure.substr(0, structure.rfind('.'));
  contents->shapes.push_back(dpgFileNameSkipPath((base + ".etb").c_str()));
  const OpenFile texts(base + ".etb");
  const auto accessOf = [](const struct stat& file) {
    return std::tuple(file.st_uid, file.st_gid, file.st_mode);
  };
  // Only `contents->file` tells who may have written the names.
  if (!texts.file || accessOf(texts.info) != accessOf(contents->file)) return;
  constexpr std::string_view kSeparator = "<@@>";
  std::istringstream lines(readRest(texts.file.get()));
  for (std::string line; std::getline(lines, line);) {
    const size_t end = line.rfind(kSeparator);
    if (end == 0 || end == std::string::npos) continue;
    const size_t before = line.rfind(kSeparator, end - 1);
    if (before == std::string::npos) continue;
    const size_t name = before + kSeparator.size();
    if (name < end) contents->shapes.push_back(line.substr(name, end - name));
  }
}

}  // namespace
}  // namespace kss

bool dvfEd2ReadContents(const char* path, dvfStructureContents* contents) {
  *contents = dvfStructureContents();
  const kss::OpenFile structure(path);
  dfuFile* file = structure.file.get();
  contents->file = structure.info;
  char magic[10];
  if (!file || dfuFileRead(file, 1, sizeof magic, magic) != 0) return false;
  const std::string_view start(magic, sizeof magic);
  bool isOldest = start == "KS-KSS0202";
  try {
    if (start.starts_with("KS-KSS")) {
      kss::readBinary(file, contents);
    } else if (start == "<KS_FILE t") {
      const std::string text = kss::readRest(file);
      kss::readXml(text, contents);
      isOldest = text.substr(0, text.find('>')).ends_with("version=\"0202\"");
    }
    if (isOldest) kss::readStateTexts(path, contents);
  } catch (const kss::Damaged&) { return false; }
  for (std::string& name : contents->shapes) name = dpgStringUtf8ToSystem(name.c_str());
  return !contents->root.empty();
}
