// Inside the library: elements and values of the structure file, in its binary and its XML form.
//
// A binary element, all numbers little-endian:
//   u16   bits 0-8 code, 9-11 bytes of the length, 12-14 bytes of the mask, 15 children follow
//   0-4   length of the attribute values
//   0-4   mask: one bit for each optional attribute that is there
//   ...   attribute values in fixed order, without names
//   ...   with bit 15: the children, then the word 0x0000
#pragma once

#include <cassert>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct dfuFile;

namespace kss {

struct Tag {
  uint8_t code;
  const char* name;
};

inline constexpr Tag kSymbols = {0x01, "section_symbols"};
inline constexpr Tag kStructure = {0x02, "section_structure"};
inline constexpr Tag kProperties = {0x03, "section_properties"};
inline constexpr Tag kComponent = {0x20, "component"};
inline constexpr Tag kComponentInstance = {0x21, "component_instance"};
inline constexpr Tag kComponentProxy = {0x22, "component_proxy"};
inline constexpr Tag kShapeSource = {0x23, "shape_source"};
inline constexpr Tag kPropertyComponentRef = {0x2a, "property_component_ref"};
inline constexpr Tag kProperty = {0x2b, "property"};
inline constexpr Tag kPropertyInstanceRef = {0x2d, "property_instance_ref"};
inline constexpr Tag kAppearanceTable = {0x2e, "appearance_table"};
inline constexpr Tag kAppearance = {0x2f, "appearance"};
inline constexpr Tag kAppearanceOverride = {0x30, "appearance_override"};
inline constexpr Tag kView = {0x31, "view"};
inline constexpr Tag kInstanceAppearanceOverride = {0x3c, "instance_appearance_override"};
inline constexpr Tag kModelLayerGroup = {0x41, "model_layer_group"};
inline constexpr Tag kLayerInfo = {0x42, "layer_info"};
inline constexpr Tag kAlternateShapeSource = {0x43, "alternate_shape_source"};
inline constexpr Tag kDrawingSource = {0x24, "drawing_source"};
inline constexpr Tag kDrawingSheet = {0x3a, "drawing_sheet"};
inline constexpr Tag kAdditionalFiles = {0x44, "additional_files"};
inline constexpr Tag kAdditionalFile = {0x45, "additional_file"};
inline constexpr Tag kLanguages = {0x40, "image_illustration_languages"};
inline constexpr Tag kViewState = {0x34, "model_view_state"};
inline constexpr Tag kAlternateRep = {0x35, "model_alternate_rep"};
inline constexpr Tag kExplodeState = {0x36, "model_explode_state"};
inline constexpr Tag kSectionCut = {0x37, "model_section_cut"};
inline constexpr Tag kSequence = {0x38, "model_sequence"};

// Texts that occur at least twice and are at least three bytes long: the binary form stores them
// once. All texts are UTF-8.
class Symbols {
 public:
  void offer(const char* text);
  int find(const char* text) const;  // -1 when it is no symbol

  const std::vector<const std::string*>& list() const { return list_; }
  uint32_t bytes() const { return bytes_; }  // of all symbols as they are written

 private:
  struct Hash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  };
  std::unordered_map<std::string, int, Hash, std::equal_to<>> seen_;  // index; -1: seen once
  std::vector<const std::string*> list_;
  uint32_t bytes_ = 0;
};

struct Output {
  dfuFile* file = nullptr;
  bool xml = false;
  bool doubleOrientation = true;  // from version "0301" on
  int indentation = 0;            // XML
  Symbols symbols;                // binary
};

// Gathers the attributes of one element and writes it. Attributes are given in the order of the
// format; `mask` is the bit of an optional one, 0 for one that is always there. The bits ascend.
// Texts are UTF-8, null is written as an empty text.
class Element {
 public:
  Element(Output* output, Tag tag) : output_(*output), tag_(tag) {}

  void integer(uint32_t mask, const char* name, uint32_t value);
  void flag(uint32_t mask, const char* name);
  void mark(uint32_t mask) {  // binary only
    assert(mask == 0 || mask > mask_);
    mask_ |= mask;
  }
  void floats(uint32_t mask, const char* name, std::span<const float> values);
  void translation(uint32_t mask, const char* name, const double vector[3]);
  void orientation(uint32_t mask, const char* name, const double rotation[9]);
  void text(uint32_t mask, const char* name, const char* text);
  void symbolText(uint32_t mask, const char* name, const char* text);  // may refer to a symbol

  void symbolDefinition(std::string_view text);            // binary only
  void escaped(const char* name, std::string_view value);  // XML only: as it will stand there

  // Parallel lists. The binary form holds texts[0], numbers[0], texts[1] and so on, the XML form
  // one attribute for each list, with commas between the values.
  void textList(const char* name, std::span<const std::string> texts);
  void pairList(const char* name, std::span<const std::string> texts, const char* numberName,
                std::span<const uint32_t> numbers);

  // False when the stream took less. With `children` the element stays open until end().
  bool write(bool children = false);

 private:
  void binaryInteger(uint32_t value);
  void binaryText(std::string_view text);

  Output& output_;
  Tag tag_;
  uint32_t mask_ = 0;
  std::string body_;  // binary values, or XML attributes
};

bool end(Output* output, const Tag& tag);

// '?' for what no XML file can hold although it's no control byte: bytes that aren't UTF-8, and
// U+FFFE and U+FFFF.
std::string charactersOf(std::string_view text);

// Seven bits a byte, least significant first; bit 7 says that more follow.
void appendVariable(std::string* bytes, uint32_t value);

}  // namespace kss
