/*
 * Builds a geometry or material file as one string of nested blocks. Opening a block pushes an
 * empty buffer on a stack, and values go into the buffer on top. Closing it appends the buffer,
 * now of known length, to the one below. The bottom element is the file itself, so every opened
 * block must be closed before finish() takes the result.
 */
#include <utility>

#include "foundation/dpg/error.h"
#include "writers/viz2/output.h"

namespace viz2 {
namespace {

template <class T>
std::string bytesOf(const T* values, size_t count) {
  // Copies the values as they lie in memory, so the byte order in the file is that of the machine.
  return std::string(reinterpret_cast<const char*>(values), count * sizeof(T));
}
template <class T>
std::string bytesOf(const std::vector<T>& values) {
  return bytesOf(values.data(), values.size());
}

std::string byte(uint8_t value) { return std::string(1, static_cast<char>(value)); }

// Returns the text with a terminating zero, which belongs to the file format.
std::string ended(const std::string& text) { return text + '\0'; }

// Writes the binary form. The length of a block comes before its content, so the content of each
// open block is first collected in memory.
class BinaryOutput : public Output {
 public:
  void header(bool materials) override {
    open(HEADER);
    add(VERSION, byte(kMajorVersion) + byte(kMinorVersion));
    materials ? add(FILE_TYPE, byte(TYPE_MATERIALS)) : add(UNIT, byte(UNIT_METRES));
    close();
  }

  void boundary(const float box[6], const float sphere[4]) override {
    const float none[3] = {};
    open(BOUNDARY);
    add(SPHERE, bytesOf(sphere, 4));
    // Six floats for the corners and three zeros make 36 bytes of content.
    add(BOX, bytesOf(box, 6) + bytesOf(none, 3));
    close();
  }

  void openObject() override { open(OBJECT); }

  void openLevel(const Level& level) override {
    open(LEVEL);
    const float distances[2] = {level.nearDist, level.farDist};
    add(DISTANCE, bytesOf(distances, 2));
    if (level.centre) add(CENTRE, bytesOf(*level.centre));
  }

  void openGroup(const std::string& material, bool bothSides, uint8_t format) override {
    open(GEO_GROUP);
    add(FRONT_MATERIAL, byte(MATERIAL_BY_NAME) + ended(material));
    if (bothSides) add(BACK_MATERIAL, byte(BACK_AS_FRONT));
    // A group whose vertices have nothing but a position gets no VERTEX_FORMAT.
    if (format) add(VERTEX_FORMAT, byte(format));
  }

  void openMesh(const Vertices& vertices) override {
    open(MESH);
    add(vertices);
  }
  void strip(const std::vector<uint32_t>& indices) override {
    add(STRIP, byte(STRIP_OF_INDICES) + bytesOf(indices));
  }
  void triangles(const std::vector<uint32_t>& indices) override {
    add(TRIANGLES, bytesOf(indices));
  }
  void line(const Vertices& vertices) override { addAll(LINE, vertices); }
  void points(const Vertices& vertices) override { addAll(POINTS, vertices); }

  void openTexture(const std::string& name) override {
    open(TEXTURE);
    add(NAME, ended(name));
  }
  void openMaterial(const std::string& name) override {
    open(MATERIAL);
    if (!name.empty()) add(NAME, ended(name));
  }
  void text(Token entry, const std::string& text) override {
    // These three entries have a byte before their text that says how to use it. Other entries
    // consist of the text alone.
    const std::string kind = entry == TEXTURE_DETAIL         ? byte(DETAIL_MODULATE)
                             : entry == MATERIAL_TEXTURE     ? byte(TEXTURE_BY_NAME)
                             : entry == MATERIAL_ENVIRONMENT ? byte(ENVIRONMENT_STANDARD)
                                                             : "";
    add(entry, kind + ended(text));
  }
  void mode(Token entry, uint32_t mode) override {
    // An unknown filter is reported and its block left out, while the rest of the file is still
    // written. Modes of other entries are not checked here.
    if (entry == TEXTURE_MINIFY && mode >= minifyModes.size()) {
      dpgError(11067, 1, "Unknown minify type (%d)\n", static_cast<int>(mode));
    } else if (entry == TEXTURE_MAGNIFY && mode >= magnifyModes.size()) {
      dpgError(11068, 1, "Unknown magnify type (%d)\n", static_cast<int>(mode));
    } else {
      add(entry, byte(static_cast<uint8_t>(mode)));
    }
  }
  void numbers(Token entry, const std::vector<float>& numbers) override {
    add(entry, bytesOf(numbers));
  }

  void close() override {
    // The block must leave the stack before it is added, because add() writes to whatever is on
    // top, which is then the enclosing block.
    const Open inner = std::move(open_.back());
    open_.pop_back();
    add(inner.token, inner.content);
  }

  std::string finish() override {
    add(END, "");
    // Moves the content out, so finish() can be called only once.
    return std::move(open_.front().content);
  }

 private:
  struct Open {
    uint16_t token;
    std::string content;
  };

  void open(uint16_t token) { open_.push_back({token, ""}); }

  void add(uint16_t token, const std::string& content) {
    const size_t size = content.size();
    // The width is the power of two of the number of length bytes. A MESH (0x46) with 300 bytes
    // has width 1: its token becomes 0x4046, and the length follows as 2C 01.
    const int width = size < 0x100 ? 0 : size < 0x10000 ? 1 : 2;
    const auto word = static_cast<uint16_t>(token | width << 14);
    std::string& target = open_.back().content;
    target += bytesOf(&word, 1);
    for (int i = 0; i < 1 << width; i++) target += static_cast<char>(size >> 8 * i);
    target += content;
  }

  // The flags are part of the token: vertices with a normal and texture coordinates get 0x80 + 0x9
  // = 0x89.
  void add(const Vertices& vertices) { add(VERTICES + vertices.format, bytesOf(vertices.values)); }
  void addAll(uint16_t token, const Vertices& vertices) {
    open(token);
    add(vertices);
    close();
  }

  // The token 0 of this element doesn't reach the file, since finish() returns just its content.
  std::vector<Open> open_ = {{0, kMagic}};  // the first element is the file itself
};

}  // namespace

std::unique_ptr<Output> createBinaryOutput() { return std::make_unique<BinaryOutput>(); }

}  // namespace viz2
