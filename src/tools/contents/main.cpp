// Tells what is in structure files (.kss) and the shape files (.ol) that they name:
//
//   frame.kss       9 components, 14 instances
//   frame.ol        112 triangles
//
// Walks the records by their sizes alone, so it needs no knowledge of what they hold. ASCII shape
// files are listed without a count. Exit status 1 when a file is missing or cut.
#include <zlib.h>

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace {

namespace fs = std::filesystem;

struct Reader {
  std::string_view data;

  std::string_view take(size_t size) {
    if (size > data.size()) throw std::runtime_error("ends too early");
    const std::string_view taken = data.substr(0, size);
    data.remove_prefix(size);
    return taken;
  }
  uint32_t number(size_t bytes) {  // little-endian
    uint32_t value = 0;
    const std::string_view taken = take(bytes);
    for (size_t i = 0; i < bytes; i++) value |= uint32_t{static_cast<uint8_t>(taken[i])} << (8 * i);
    return value;
  }
  uint32_t variable() {  // seven bits a byte
    uint32_t value = 0;
    for (int shift = 0; shift < 35; shift += 7) {
      const uint32_t byte = number(1);
      value |= (byte & 0x7F) << shift;
      if (byte < 0x80) break;
    }
    return value;
  }
};

std::string inflate(std::string_view member) {
  z_stream stream = {};
  inflateInit2(&stream, MAX_WBITS + 16);  // 16: gzip
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(member.data()));
  stream.avail_in = static_cast<uInt>(member.size());
  std::string result;
  int status = Z_OK;
  while (status == Z_OK) {
    char buffer[65536];
    stream.next_out = reinterpret_cast<Bytef*>(buffer);
    stream.avail_out = sizeof buffer;
    status = inflate(&stream, Z_NO_FLUSH);
    result.append(buffer, sizeof buffer - stream.avail_out);
  }
  inflateEnd(&stream);
  if (status != Z_STREAM_END) throw std::runtime_error("holds a damaged section");
  return result;
}

struct Structure {
  int components = 0;
  int instances = 0;
  std::vector<std::string> shapes;
};

void countElements(Reader section, Structure* structure) {
  enum { COMPONENT = 0x20, INSTANCE = 0x21, SHAPE = 0x23 };
  while (!section.data.empty()) {
    const uint32_t word = section.number(2);
    if (word == 0) continue;  // ends the children of an element
    const uint32_t length = section.number(word >> 9 & 7);
    section.number(word >> 12 & 7);
    Reader body{section.take(length)};
    switch (word & 0x1FF) {
      case COMPONENT:
        structure->components++;
        break;
      case INSTANCE:
        structure->instances++;
        break;
      case SHAPE:
        structure->shapes.emplace_back(body.take(body.variable() / 2));
        break;
    }
  }
}

Structure readBinary(std::string_view file) {
  Structure structure;
  Reader header{file};
  header.take(10);
  size_t offset = header.number(4);
  const uint32_t sections = header.number(2);
  header.number(2);
  for (uint32_t i = 0; i < sections; i++) {
    const uint32_t type = header.number(1);
    header.number(1);
    header.take(header.variable());
    const uint32_t length = header.number(4);
    if (offset + length > file.size()) throw std::runtime_error("ends too early");
    if (type == 2) {
      const std::string section = inflate(file.substr(offset, length));
      countElements({section}, &structure);
    }
    offset += length;
  }
  return structure;
}

Structure readXml(std::string_view file) {
  Structure structure;
  if (!file.ends_with("</KS_FILE>\n")) throw std::runtime_error("ends too early");
  for (size_t at = 0; (at = file.find('<', at)) != std::string_view::npos; at++) {
    const std::string_view rest = file.substr(at);
    constexpr std::string_view kShape = "<shape_source file_name=\"";
    if (rest.starts_with("<component ")) structure.components++;
    if (rest.starts_with("<component_instance ")) structure.instances++;
    if (rest.starts_with(kShape)) {
      structure.shapes.emplace_back(
          rest.substr(kShape.size(), rest.find('"', kShape.size()) - kShape.size()));
    }
  }
  return structure;
}

// Triangles of the finest level; -1 for an ASCII file.
int64_t countTriangles(std::string_view file) {
  enum { LEVEL = 23, FAN = 25, STRIP = 26, TRIANGLES = 27, CONTAINER = 0x01000000 };
  if (file.size() < 10 || file.substr(8, 2) != "BL") return -1;
  Reader header{file.substr(10)};
  header.take(8);
  const uint32_t entries = header.number(4);
  int64_t triangles = 0;
  uint32_t begin = 0;
  for (uint32_t i = 0; i < entries; i++) {
    header.number(4);
    const uint32_t end = header.number(4);
    if (end > file.size() || end < begin) throw std::runtime_error("was never finished");
    if (i > 0) {
      const std::string inflated = inflate(file.substr(begin, end - begin));
      Reader section{inflated};
      bool finest = true;
      while (!section.data.empty()) {
        const uint32_t tag = section.number(4);
        const uint32_t size = section.number(4);
        Reader record{section.take(size)};
        if (tag == (LEVEL | CONTAINER)) finest = record.number(4) == 0;  // from distance 0.0 on
        if (!finest) continue;
        if (tag == TRIANGLES) triangles += size / 12;
        if (tag == STRIP || tag == FAN) triangles += size / 4 - 2;
      }
    }
    begin = end;
  }
  return triangles;
}

std::string readFile(const fs::path& name) {
  std::ifstream stream(name, std::ios::binary);
  if (!stream) throw std::runtime_error("can't be opened");
  return {std::istreambuf_iterator<char>(stream), {}};
}

bool list(const fs::path& name) {
  fs::path current = name;
  try {
    const std::string file = readFile(name);
    const Structure structure = file.starts_with("KS-KSS") ? readBinary(file) : readXml(file);
    printf("%-24s %d components, %d instances\n", name.c_str(), structure.components,
           structure.instances);
    for (const std::string& shape : structure.shapes) {
      current = name.parent_path() / shape;
      const int64_t triangles = countTriangles(readFile(current));
      if (triangles < 0) printf("%s\n", current.c_str());
      if (triangles >= 0) printf("%-24s %jd triangles\n", current.c_str(), intmax_t{triangles});
    }
    return true;
  } catch (const std::runtime_error& error) {
    fprintf(stderr, "%s %s\n", current.c_str(), error.what());
    return false;
  }
}

}  // namespace

int main(int count, char** arguments) {
  bool sound = count > 1;
  if (count < 2) fprintf(stderr, "usage: contents FILE.kss ...\n");
  for (int i = 1; i < count; i++) sound = list(arguments[i]) && sound;
  return sound ? 0 : 1;
}
