// Inside the library: writes elements and their values, in binary or XML form.
//
// A binary element; all numbers are little-endian:
//
//   u16   bits 0-8: code; 9-11: number of bytes of the length; 12-14: of the mask; 15: has children
//   0-4   length of the attribute values
//   0-4   mask with one bit for each optional attribute that is present
//   ...   attribute values in a fixed order, without names
//   ...   if bit 15 is set: the children, then the 16-bit number 0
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

// The texts that occur more than once in a file, if they have at least three bytes. The binary form
// stores them only once, in a table. All texts are UTF-8.
class Symbols {
 public:
  void offer(const char* text);
  int find(const char* text) const;  // returns the index of a text, or -1

  const std::vector<const std::string*>& list() const { return list_; }
  uint32_t bytes() const { return bytes_; }  // size of all symbols in the file

 private:
  struct Hash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  };
  // All texts so far. The value is the index in the table, or -1 if the text has occurred only
  // once.
  std::unordered_map<std::string, int, Hash, std::equal_to<>> seen_;
  std::vector<const std::string*> list_;
  uint32_t bytes_ = 0;
};

struct Output {
  dfuFile* file = nullptr;
  bool xml = false;
  bool doubleOrientation = true;  // true for version "0301" and later
  int indentation = 0;            // used in XML
  Symbols symbols;                // used in binary files
};

// Collects the attributes of one element and writes the element. Add the attributes in the order of
// the file format. `mask` is 0 for a required attribute; for an optional one it is the bit that
// says that the attribute is present. These bits must ascend. Texts are UTF-8; a null pointer is
// written as an empty text.
class Element {
 public:
  Element(Output* output, Tag tag) : output_(*output), tag_(tag) {}

  void integer(uint32_t mask, const char* name, uint32_t value);
  void flag(uint32_t mask, const char* name);
  void mark(uint32_t mask) {  // sets only the bit; for the binary form
    assert(mask == 0 || mask > mask_);
    mask_ |= mask;
  }
  void floats(uint32_t mask, const char* name, std::span<const float> values);
  void translation(uint32_t mask, const char* name, const double vector[3]);
  void orientation(uint32_t mask, const char* name, const double rotation[9]);
  void text(uint32_t mask, const char* name, const char* text);
  void symbolText(uint32_t mask, const char* name, const char* text);  // the text may be a symbol

  void symbolDefinition(std::string_view text);  // binary form only
  // Adds an attribute whose value is already escaped for XML. Call this only if the file is written
  // as XML, not in binary form.
  void escaped(const char* name, std::string_view value);

  // textList adds a list of texts to the element, and pairList a list of texts with a number for
  // each. The binary form stores each number behind its text. The XML form has one attribute for
  // the texts and one for the numbers, with commas between the values.
  void textList(const char* name, std::span<const std::string> texts);
  void pairList(const char* name, std::span<const std::string> texts, const char* numberName,
                std::span<const uint32_t> numbers);

  // Writes the element and its attributes. With `children`, the element stays open for child
  // elements until end() is called. Returns false if writing failed.
  bool write(bool children = false);

 private:
  void binaryInteger(uint32_t value);
  void binaryText(std::string_view text);

  Output& output_;
  Tag tag_;
  uint32_t mask_ = 0;
  std::string body_;  // binary values or XML attributes so far
};

bool end(Output* output, const Tag& tag);

// Returns the text with '?' in place of everything that XML can't contain: bytes that aren't valid
// UTF-8, and the characters U+FFFE and U+FFFF. Control bytes are left as they are.
std::string charactersOf(std::string_view text);

// Appends a number with seven bits in each byte, the lowest first; bit 7 is set if another byte
// follows.
void appendVariable(std::string* bytes, uint32_t value);

}  // namespace kss
