#include "tools/contents/product.h"

#include <zlib.h>

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "tools/contents/scene.h"

namespace {

struct Reader {
  std::string_view data;

  std::string_view take(size_t size) {
    if (size > data.size()) throw std::runtime_error("ends too early");
    const std::string_view taken = data.substr(0, size);
    data.remove_prefix(size);
    return taken;
  }
  uint32_t number(size_t bytes) {  // little-endian
    if (bytes > 4) throw std::runtime_error("is damaged");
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
  // A text, or the number of one that the file holds once for all.
  std::string text(const std::vector<std::string>& symbols) {
    const uint32_t code = variable();
    if (code % 2 == 0) return std::string(take(code / 2));
    if (code / 2 >= symbols.size()) throw std::runtime_error("names an unknown text");
    return symbols[code / 2];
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

using Texts = std::vector<std::string>;
using Components = std::vector<Component>;

void addChild(Components* components, uint32_t child) {
  if (components->empty()) throw std::runtime_error("places a component outside of any other");
  components->back().children.push_back(child);
}

Texts readSymbols(Reader section) {
  const uint32_t word = section.number(2);
  section.take((word >> 9 & 7) + (word >> 12 & 7));
  Texts symbols;
  for (uint32_t left = section.variable(); left > 0; left--) {
    symbols.emplace_back(section.take(section.variable()));
  }
  return symbols;
}

void readStructure(Reader section, const Texts& symbols, Components* components) {
  enum { COMPONENT = 0x20, INSTANCE = 0x21, PROXY = 0x22, SHAPE = 0x23, DRAWING = 0x24 };
  enum { HAS_BOX = 1 };
  while (!section.data.empty()) {
    const uint32_t word = section.number(2);
    if (word == 0) continue;  // ends the children of an element
    const uint32_t length = section.number(word >> 9 & 7);
    const uint32_t mask = section.number(word >> 12 & 7);
    Reader body{section.take(length)};
    switch (word & 0x1FF) {
      case COMPONENT:
      case PROXY:
        components->emplace_back().name = body.text(symbols);
        break;
      case INSTANCE:
        addChild(components, body.variable());
        break;
      case SHAPE:
        if (components->empty()) throw std::runtime_error("has a shape outside of any component");
        components->back().shape = body.text(symbols);
        if (mask & HAS_BOX) {
          std::array<float, 6> box;
          memcpy(box.data(), body.take(sizeof box).data(), sizeof box);
          components->back().box = box;
        }
        break;
      case DRAWING:
        if (components->empty()) throw std::runtime_error("has a drawing outside of any component");
        components->back().drawings.push_back(body.text(symbols));
        break;
    }
  }
}

Components readBinary(std::string_view file) {
  enum { SYMBOLS = 1, STRUCTURE = 2 };
  Components components;
  Texts symbols;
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
    if (type == SYMBOLS || type == STRUCTURE) {
      const std::string section = inflate(file.substr(offset, length));
      if (type == SYMBOLS) symbols = readSymbols({section});
      if (type == STRUCTURE) readStructure({section}, symbols, &components);
    }
    offset += length;
  }
  return components;
}

// The value of an attribute of the element that `text` begins with; "" without it.
std::string attribute(std::string_view text, const std::string& name) {
  text = text.substr(0, text.find('>'));
  const std::string start = " " + name + "=\"";
  const size_t at = text.find(start);
  if (at == std::string_view::npos) return "";
  text.remove_prefix(at + start.size());
  std::string value(text.substr(0, text.find('"')));
  const struct {
    const char* escape;
    const char* character;
  } escapes[] = {{"&quot;", "\""}, {"&lt;", "<"}, {"&amp;", "&"}};
  for (const auto& e : escapes) {
    for (size_t i = 0; (i = value.find(e.escape, i)) != std::string::npos; i++) {
      value.replace(i, strlen(e.escape), e.character);
    }
  }
  return value;
}

Components readXml(std::string_view file) {
  Components components;
  if (!file.ends_with("</KS_FILE>\n")) throw std::runtime_error("ends too early");
  for (size_t at = 0; (at = file.find('<', at)) != std::string_view::npos; at++) {
    const std::string_view rest = file.substr(at);
    if (rest.starts_with("<component ") || rest.starts_with("<component_proxy ")) {
      components.emplace_back().name = attribute(rest, "name");
    } else if (rest.starts_with("<component_instance ")) {
      addChild(&components, static_cast<uint32_t>(atoi(attribute(rest, "index").c_str())));
    } else if (rest.starts_with("<shape_source ") && !components.empty()) {
      components.back().shape = attribute(rest, "file_name");
      std::array<float, 6> box;
      const std::string numbers = attribute(rest, "bbox");
      if (sscanf(numbers.c_str(), "%f,%f,%f,%f,%f,%f", &box[0], &box[1], &box[2], &box[3], &box[4],
                 &box[5]) == 6) {
        components.back().box = box;
      }
    } else if (rest.starts_with("<drawing_source ") && !components.empty()) {
      components.back().drawings.push_back(attribute(rest, "file_name"));
    }
  }
  return components;
}

void countPlaces(Components* components) {
  if (!components->empty()) components->back().places = 1;
  for (size_t i = components->size(); i-- > 0;) {
    const Component& component = (*components)[i];
    for (const uint32_t child : component.children) {
      if (child >= i) throw std::runtime_error("places a component that comes later");
      (*components)[child].places += component.places;
    }
  }
}

}  // namespace

std::vector<Component> readProduct(std::string_view file) {
  if (file.starts_with("C 1 0")) return joinOccurrences(readRecords(file));
  const bool isScene = file.starts_with("KVR-VDI");
  Components components = isScene                      ? readScene(file)
                          : file.starts_with("KS-KSS") ? readBinary(file)
                                                       : readXml(file);
  countPlaces(&components);
  return isScene ? joinOccurrences(components) : components;
}

int64_t countRecordedTriangles(std::string_view file) {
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

std::vector<std::string> readFileList(const std::filesystem::path& structure) {
  const std::string name = "." + structure.filename().string() + ".shapes";
  std::vector<std::string> files;
  for (const std::string folder : {"", "../"}) {  // recipes may give each kind of file a folder
    std::ifstream stream(structure.parent_path() / (folder + name), std::ios::binary);
    std::string file;
    std::getline(stream, file, '\0');  // the model
    while (std::getline(stream, file, '\0')) files.push_back(folder + file);
    if (!files.empty()) break;
  }
  return files;
}

std::string readFile(const std::filesystem::path& name) {
  std::ifstream stream(name, std::ios::binary);
  if (!stream) throw std::runtime_error("can't be opened");
  return {std::istreambuf_iterator<char>(stream), {}};
}
