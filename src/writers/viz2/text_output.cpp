// The text form: "KVR-VIZ2", then the blocks of blocks.h as words. Their entries are in round
// brackets, their content in curly brackets, and each open bracket indents by two blanks.
#include <algorithm>
#include <utility>

#include "foundation/dpg/error.h"
#include "writers/shared/output_file.h"
#include "writers/viz2/output.h"

namespace viz2 {
namespace {

using writers::list;

// The words with which the text form begins each entry of a texture or material. The value follows.
constexpr struct {
  Token entry;
  // The words include the opening bracket, and add() appends the value and the closing one. DETAIL
  // and ENVIRONMENT also contain a fixed first value. The blanks before the brackets differ
  // between entries, and the tests compare them exactly.
  const char* words;
} kEntries[] = {
    {TEXTURE_IMAGE, "MAP {"},         {TEXTURE_MINIFY, "MINIFY {"},
    {TEXTURE_MAGNIFY, "MAGNIFY {"},   {TEXTURE_WRAP_U, "WRAP_U {"},
    {TEXTURE_WRAP_V, "WRAP_V {"},     {TEXTURE_DETAIL, "DETAIL {MODULATE, "},
    {MATERIAL_TEXTURE, "TEXTURE {"},  {MATERIAL_ENVIRONMENT, "ENVIRONMENT {STANDARD, "},
    {MATERIAL_AMBIENT, "AMBIENT{"},   {MATERIAL_DIFFUSE, "DIFFUSE {"},
    {MATERIAL_SPECULAR, "SPECULAR{"}, {MATERIAL_EMISSIVE, "EMISSIVE {"},
    {MATERIAL_OPACITY, "OPACITY {"},
};

// Works on a copy. Names from plainName have no quotation marks left, but image and detail file
// names come here directly, and a mark inside them would end the text early.
std::string quoted(std::string text) {
  std::replace(text.begin(), text.end(), '"', '\'');
  return '"' + text + '"';
}

std::string braced(const std::string& text) { return '{' + text + '}'; }

// Builds the file line by line in text_. Indentation follows from the brackets that pass through
// put(), so each method must either balance its brackets or leave exactly one curly bracket open
// for close().
class TextOutput : public Output {
 public:
  void header(bool materials) override {
    put("HEADER");
    put("(");
    put("VERSION=2:08;");
    put("UNIT=m;");
    if (materials) put("FILETYPE=MATERIAL;");
    put(")");
    put("{");
    put("}");
    text_ += '\n';
  }

  void boundary(const float box[6], const float sphere[4]) override {
    put("BOUNDARY");
    put("{");
    // The box has six numbers and three zeros follow, so the entry always has nine.
    put("BBOX " + braced(list(box, 6, ",") + ",0,0,0"));
    put("SPHERE " + braced(list(sphere, 4, ",")));
    put("}");
  }

  void openObject() override {
    put("OBJECT");
    put("(");
    put(")");
    put("{");
  }

  void openLevel(const Level& level) override {
    const float distances[2] = {level.nearDist, level.farDist};
    // A missing far limit is written as -1, such as "DISTANCE= 80, -1". The reference point
    // appears only if the level has a centre, which must then have three coordinates.
    put("LOD (DISTANCE= " + list(distances, 2) +
        (level.centre ? "; REFERENCE=" + list(level.centre->data(), 3) : "") + ") ");
    put("{");
  }

  void openGroup(const std::string& material, bool bothSides, uint8_t format) override {
    put("GEOGROUP ");
    put("(");
    put("F_MATERIAL=" + quoted(material) + ";");
    // The back refers to the front's material instead of repeating its name.
    if (bothSides) put("B_MATERIAL=F_MATERIAL;");
    // Format 0 means positions only and gets no VERTEX entry. With normals alone the entry is
    // "VERTEX=NORMALS ;".
    if (format) {
      put(std::string("VERTEX=") + (format & NORMAL ? "NORMALS " : "") +
          (format & COLOUR ? "RGB " : "") + (format & UV ? "2D_TEXTURE " : "") + ";");
    }
    put(")");
    put("{");
  }

  // The vertex pool is complete after this call, but PMESH stays open for the strips and
  // triangles, whose indices count the rows of the pool from 0.
  void openMesh(const Vertices& vertices) override {
    put("PMESH {");
    rows("VERTEX_POOL {", vertices);
  }
  void strip(const std::vector<uint32_t>& indices) override {
    put("STRIP_LIST {");
    put(list(indices.data(), indices.size()));
    put("}");
  }
  void triangles(const std::vector<uint32_t>& indices) override {
    put("CONNECTION_LIST {");
    // Each row takes three indices, so their number must be a multiple of 3.
    for (size_t i = 0; i < indices.size(); i += 3) put(braced(list(&indices[i], 3)));
    put("}");
  }
  // Lines and points close their own bracket and need no close().
  void line(const Vertices& vertices) override { rows("LINE {", vertices); }
  void points(const Vertices& vertices) override { rows("POINTLIST {", vertices); }

  void openTexture(const std::string& name) override {
    openBody("TEXTURE(NAME=" + quoted(name) + ")");
  }
  void openMaterial(const std::string& name) override {
    openBody("MATERIAL(" + (name.empty() ? "" : "NAME=" + quoted(name)) + ")");
  }
  void text(Token entry, const std::string& text) override { add(entry, quoted(text)); }
  void mode(Token entry, uint32_t mode) override {
    if (entry == TEXTURE_MINIFY) {
      // An unknown filter keeps its entry with an empty value, such as "MAGNIFY {}" for 9. The
      // error is reported, but writing goes on.
      add(entry, mode < minifyModes.size() ? minifyModes[mode] : "");
      if (mode >= minifyModes.size()) {
        dpgError(11070, 1, "Unknown minify type (%d)\n", static_cast<int>(mode));
      }
    } else if (entry == TEXTURE_MAGNIFY) {
      add(entry, mode < magnifyModes.size() ? magnifyModes[mode] : "");
      if (mode >= magnifyModes.size()) {
        dpgError(11071, 1, "Unknown magnify type (%d)\n", static_cast<int>(mode));
      }
    } else {
      // The other modes are the two wrap entries, for which the number isn't looked at.
      add(entry, "CLAMP");
    }
  }
  void numbers(Token entry, const std::vector<float>& numbers) override {
    add(entry, list(numbers.data(), numbers.size()));
  }

  void close() override {
    put("}");
    // Only textures and materials set the flag. Resetting it here keeps the empty line away from
    // the blocks that close later.
    if (std::exchange(hasBody_, false)) text_ += '\n';
  }

  // Moves the text out, so this must be the last call.
  std::string finish() override { return std::move(text_); }

 private:
  void put(const std::string& line) {
    // A closing bracket moves left before it is written, an opening one moves the lines after it.
    // Only a line that consists of the closing bracket counts: "MINIFY {TRILINEAR}" leaves the
    // indentation alone. As indent_ is unsigned, a bracket closed too often would wrap it to a
    // huge number.
    if (line == "}" || line == ")") indent_ -= 2;
    text_.append(indent_, ' ').append(line) += '\n';
    if (line.back() == '{' || line == "(") indent_ += 2;
  }

  // Begins the content of a texture or material. There is an empty line before and after its
  // entries.
  void openBody(const std::string& head) {
    put(head);
    put("{");
    // Added directly, since put() looks at the last character and needs a line that isn't empty.
    text_ += '\n';
    hasBody_ = true;
  }

  void add(Token entry, const std::string& value) {
    // The result is used as found, so a new entry needs its row in kEntries first.
    const auto known = std::find_if(std::begin(kEntries), std::end(kEntries),
                                    [=](const auto& e) { return e.entry == entry; });
    put(known->words + value + "}");
  }

  void rows(const char* head, const Vertices& vertices) {
    // Numbers per vertex: a position with normal takes 6, and one with normal, colour and texture
    // coordinates 3 + 3 + 4 + 2 = 12. The values must be laid out by the same format, or the rows
    // shift.
    const size_t size = 3 + (vertices.format & NORMAL ? 3 : 0) +
                        (vertices.format & COLOUR ? 4 : 0) + (vertices.format & UV ? 2 : 0);
    put(head);
    for (size_t i = 0; i < vertices.values.size(); i += size) {
      put(braced(list(&vertices.values[i], size)));
    }
    put("}");
  }

  std::string text_ = std::string(kTextMagic) + "\n";
  size_t indent_ = 0;
  bool hasBody_ = false;
};

}  // namespace

std::unique_ptr<Output> createTextOutput() { return std::make_unique<TextOutput>(); }

}  // namespace viz2
