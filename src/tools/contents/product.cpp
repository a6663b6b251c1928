#include "tools/contents/product.h"

#include <zlib.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <utility>

#include "platform/plat/text.h"
#include "tools/contents/scene.h"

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
    if (bytes > 4) throw std::runtime_error("is damaged");
    uint32_t value = 0;
    const std::string_view taken = take(bytes);
    for (size_t i = 0; i < bytes; i++) value |= uint32_t{static_cast<uint8_t>(taken[i])} << (8 * i);
    return value;
  }
  uint32_t variable() {  // seven bits in each byte
    uint32_t value = 0;
    for (int shift = 0; shift < 35; shift += 7) {
      const uint32_t byte = number(1);
      value |= (byte & 0x7F) << shift;
      if (byte < 0x80) break;
    }
    return value;
  }
  // Reads a text. Texts that occur several times are stored once for the whole file (`symbols`),
  // and only their index stands here.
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

// Stores the file to which a component refers, unless it is an address on a server.
void setLink(Component* component, const std::string& file) {
  if (file.find("://") == std::string::npos) component->link = file;
}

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
    if (word == 0) continue;  // end of the children of an element
    const uint32_t length = section.number(word >> 9 & 7);
    const uint32_t mask = section.number(word >> 12 & 7);
    Reader body{section.take(length)};
    switch (word & 0x1FF) {
      case COMPONENT:
        components->emplace_back().name = body.text(symbols);
        break;
      case PROXY:
        components->emplace_back().name = body.text(symbols);
        setLink(&components->back(), body.text(symbols));
        break;
      case INSTANCE:
        addChild(components, body.variable());
        break;
      case SHAPE:
        if (components->empty()) throw std::runtime_error("has a shape outside of any component");
        components->back().shape = body.text(symbols);
        if (mask & HAS_BOX) {
          Box box;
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

// Returns the value of an attribute. `text` begins with the XML element. Returns "" if the element
// doesn't have the attribute.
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
      setLink(&components.back(), attribute(rest, "file_name"));
    } else if (rest.starts_with("<component_instance ")) {
      addChild(&components, static_cast<uint32_t>(atoi(attribute(rest, "index").c_str())));
    } else if (rest.starts_with("<shape_source ") && !components.empty()) {
      components.back().shape = attribute(rest, "file_name");
      Box box;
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

void extend(std::optional<Box>* box, const float point[3]) {
  if (!*box) *box = {point[0], point[1], point[2], point[0], point[1], point[2]};
  for (int axis = 0; axis < 3; axis++) {
    (**box)[axis] = std::min((**box)[axis], point[axis]);
    (**box)[axis + 3] = std::max((**box)[axis + 3], point[axis]);
  }
}

using Matrix = std::array<float, 16>;  // for row vectors, with the translation in row 4
constexpr Matrix kIdentity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// Transformations of the pieces of a shape. The file gives them before the pieces themselves, and
// refers to the pieces by number.
class Placements {
 public:
  void add(Reader* numbers, const Matrix& placement) {
    for (uint32_t left = numbers->number(4); left > 0; left--) all_[numbers->number(4)] = placement;
  }
  Matrix next() {
    const auto found = all_.find(count_++);
    return found == all_.end() ? kIdentity : found->second;
  }

 private:
  std::map<uint32_t, Matrix> all_;
  uint32_t count_ = 0;
};

// The vertices of a mesh. If a shape has several levels of detail, the finest one may use only some
// of them.
struct Vertices {
  std::string_view data;
  size_t size = 0;  // bytes of each vertex

  void read(Reader record) {
    record.number(1);  // flags for the data of a vertex apart from its position
    const uint32_t count = record.number(4);
    data = record.data;
    size = count > 0 ? data.size() / count : 0;
  }
  void extendBox(std::string_view indices, const Matrix& m, std::optional<Box>* box) const {
    for (Reader left{indices}; !left.data.empty();) {
      const size_t at = left.number(4) * size;
      float p[3], point[3];
      if (at + sizeof p > data.size()) throw std::runtime_error("names an unknown vertex");
      memcpy(p, data.data() + at, sizeof p);
      for (int i = 0; i < 3; i++)
        point[i] = p[0] * m[i] + p[1] * m[4 + i] + p[2] * m[8 + i] + m[12 + i];
      extend(box, point);
    }
  }
};

// Reads a shape file, section by section. Annotations are stored as faces, too. An attribute before
// their meshes tells that they are annotations.
class ShapeReader {
 public:
  void read(const std::string& records) {
    Reader section{records};
    while (!section.data.empty()) {
      const uint32_t tag = section.number(4) & ~uint32_t{CONTAINER};
      const uint32_t size = section.number(4);
      readRecord(tag, Reader{section.take(size)});
    }
  }

  ShapeFacts facts = {0, {}};

 private:
  enum : uint32_t {
    ATTRIBUTE = 3,
    BODY = 8,
    ATTRIBUTE_USE = 10,
    REGION = 11,
    SHELL = 12,
    FACE = 13,
    WIREFRAME = 15,
    VERTICES = 22,
    LEVEL = 23,
    FAN = 25,
    STRIP = 26,
    TRIANGLES = 27,
    POLYLINE = 28,
    LINES = 29,
    CONTAINER = 0x01000000,
  };

  void readRecord(uint32_t tag, Reader record) {
    switch (tag) {
      case ATTRIBUTE:
        if (record.take(record.number(4)).starts_with("!ksType")) markOfAnnotations_ = attributes_;
        attributes_++;
        break;
      case BODY:
        readBody(record);
        break;
      case REGION:
        placement_ = regions_.next();
        isAnnotation_ = false;
        break;
      case SHELL:
        wireframes_.add(&record, placement_);
        break;
      case WIREFRAME:
        placement_ = wireframes_.next();
        isAnnotation_ = false;
        break;
      case FACE:
        isAnnotation_ = false;
        break;
      case ATTRIBUTE_USE:
        isAnnotation_ |= record.number(4) == markOfAnnotations_;
        break;
      case VERTICES:
        vertices_.read(record);
        break;
      case LEVEL:
        isFinest_ = record.number(4) == 0;  // shown from distance 0
        break;
      case FAN:
      case STRIP:
      case TRIANGLES:
      case POLYLINE:
      case LINES:
        if (isFinest_ && !isAnnotation_) addMesh(tag, record.data);
        break;
    }
  }

  void readBody(Reader record) {
    record.take(1 + sizeof(Box));  // skips the kind of the body and its box
    placement_ = kIdentity;
    if (record.number(1) != 0) {
      memcpy(placement_.data(), record.take(sizeof placement_).data(), sizeof placement_);
    }
    regions_.add(&record, placement_);
  }

  void addMesh(uint32_t tag, std::string_view indices) {
    const size_t count = indices.size() / 4;
    if (tag == TRIANGLES) facts.triangles += count / 3;
    if (tag == STRIP || tag == FAN) facts.triangles += count - 2;
    vertices_.extendBox(indices, placement_, &facts.box);
  }

  Vertices vertices_;
  Matrix placement_ = kIdentity;  // transformation of the current body
  Placements regions_, wireframes_;
  uint32_t attributes_ = 0;
  uint32_t markOfAnnotations_ = ~uint32_t{0};
  bool isFinest_ = true;
  bool isAnnotation_ = false;
};

// Converts a name to UTF-8. Files for other viewers may have the character set of their system.
void makeUtf8(std::string* name) {
  std::string converted;
  if (!plat::IsUtf8(*name) && plat::FromCodePage("CP1252", *name, &converted)) *name = converted;
}

Components inUtf8(Components components) {
  for (Component& component : components) {
    for (std::string* name : {&component.name, &component.shape, &component.link, &component.path,
                              &component.linkedPath}) {
      makeUtf8(name);
    }
    for (std::string& drawing : component.drawings) makeUtf8(&drawing);
  }
  return components;
}

Components readComponents(const std::string& file) {
  if (file.starts_with("KS-KSS")) return readBinary(file);
  if (file.starts_with("C 1 0")) return inUtf8(readRecords(file));
  return file.starts_with("KVR-VDI") ? inUtf8(readScene(file)) : readXml(file);
}

// Reads a structure file with all files that are linked to it, and joins them to one product. A
// component that only refers to another file is replaced by the product in that file.
class Gatherer {
 public:
  explicit Gatherer(fs::path folder) : folder_(std::move(folder)) {}

  Product gather(const std::string& name) {
    add(name);
    countPlaces(&product_.components);
    return std::move(product_);
  }

 private:
  static constexpr uint32_t UNFINISHED = ~uint32_t{0};
  using Definitions = std::map<std::string, uint32_t>;  // indices in the product by their paths

  // Adds the components of a structure file, with those of linked files. Returns the index of the
  // last one, which is the product in this file.
  uint32_t add(const std::string& name) {
    const auto [known, isNew] = roots_.try_emplace(name, UNFINISHED);
    if (!isNew) {
      if (known->second == UNFINISHED) throw std::runtime_error(name + " is linked to itself");
      return known->second;
    }
    if (!product_.files.empty() && !fs::exists(folder_ / name)) {
      product_.missing.push_back(name);
      product_.components.emplace_back();
      return roots_[name] = static_cast<uint32_t>(product_.components.size()) - 1;
    }
    product_.files.push_back(name);
    Components components =
        namingFile(folder_ / name, [&] { return readComponents(readFile(folder_ / name)); });
    if (components.empty()) throw std::runtime_error(name + " has no component");
    std::vector<uint32_t> places;
    Definitions own, linked;
    for (Component& component : components) {
      if (!component.link.empty()) {
        const std::string link = fromHere(name, component.link);
        places.push_back(add(link));
        linked.insert(definitions_[link].begin(), definitions_[link].end());
        continue;
      }
      const std::string path = component.path;
      const auto definition = linked.find(component.linkedPath);
      places.push_back(place(&component, name, places));
      if (!path.empty()) own[path] = places.back();
      if (definition != linked.end()) {
        product_.components.back().children.push_back(definition->second);
      }
    }
    definitions_[name] = std::move(own);
    return roots_[name] = places.back();
  }

  // Adds a component of a structure file to the product into which all linked files are joined.
  // Returns its index there. `places` has the new indices of the file's earlier components, to
  // which this one refers.
  uint32_t place(Component* component, const std::string& file,
                 const std::vector<uint32_t>& places) {
    for (uint32_t& child : component->children) {
      if (child >= places.size()) {
        throw std::runtime_error(file + " places a component that comes later");
      }
      child = places[child];
    }
    if (!component->shape.empty()) component->shape = fromHere(file, component->shape);
    for (std::string& drawing : component->drawings) drawing = fromHere(file, drawing);
    product_.components.push_back(std::move(*component));
    return static_cast<uint32_t>(product_.components.size()) - 1;
  }

  static std::string fromHere(const std::string& file, const std::string& name) {
    return (fs::path(file).parent_path() / name).lexically_normal();
  }

  const fs::path folder_;
  Product product_;
  std::map<std::string, uint32_t> roots_;
  std::map<std::string, Definitions> definitions_;  // in the libraries of each scene
};

}  // namespace

Product readProduct(const fs::path& structure) {
  Product product = Gatherer(structure.parent_path()).gather(structure.filename());
  if (structure.extension() != ".kss") product.components = joinOccurrences(product.components);
  return product;
}

ShapeFacts readRecordedShape(std::string_view file) {
  if (file.size() < 10 || file.substr(8, 2) != "BL") return {};
  Reader header{file.substr(10)};
  header.take(8);
  ShapeReader shape;
  uint32_t begin = 0;
  for (uint32_t entries = header.number(4), i = 0; i < entries; i++) {
    header.number(4);
    const uint32_t end = header.number(4);
    if (end > file.size() || end < begin) throw std::runtime_error("was never finished");
    if (i > 0) shape.read(inflate(file.substr(begin, end - begin)));
    begin = end;
  }
  return shape.facts;
}

std::vector<std::string> readFileList(const std::filesystem::path& structure) {
  const std::string name = "." + structure.filename().string() + ".shapes";
  std::vector<std::string> files;
  // The job writes a list of the files that belong to a structure file, and puts it beside that
  // file. But if its settings ask for a separate folder for structure files, the list is one folder
  // above that.
  for (const std::string folder : {"", "../"}) {
    std::ifstream stream(structure.parent_path() / (folder + name), std::ios::binary);
    std::string file;
    std::getline(stream, file, '\0');  // skips the name of the model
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
