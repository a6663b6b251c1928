// Inside the library: the data that the steps of writing a structure file share.
//
// dvfEd2Collect (collect.cpp) runs before the file is opened: it finds the repeated texts, the
// appearances and the sections. Then the sections are written in the order of `sections`. Writing
// the components gives them their numbers, so sortProperties must come after it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/output_place.h"
#include "writers/kss/encoding.h"
#include "writers/kss/state_file.h"

struct dappAppearance;
struct dvfAssembly;
struct dvfAttributeGroup;
struct dvfFile;
struct dpgAttrList;

namespace kss {

enum Mode : int32_t {
  MODE_V2 = 2,  // version "0202"
  MODE_V2A,     // version "0202"
  MODE_V3,      // version "0301"
  MODE_V3A,     // version "0301", with overrides of instances
  MODE_V3B,     // version "0302"
  MODE_V3C,     // version "0303"
  MODE_V3D,     // version "0304"
};

enum SectionType : uint8_t { SECTION_SYMBOLS = 1, SECTION_STRUCTURE = 2, SECTION_PROPERTIES = 3 };

// The name of the attribute group that a properties section contains. Attributes without a group
// have a section with the key nullopt.
using PropertiesKey = std::optional<std::string>;

struct Section {
  SectionType type;
  PropertiesKey key;
  int64_t offset = 0;
};

// The properties of a component (`instance` is -1) or of one of its instances within one section.
struct Properties {
  int32_t component;
  int32_t instance;
  // If null, the properties are generated from `node`.
  const dpgAttrList* attributes;
  const dvfAssembly* node;
};

// The appearances to which the file refers. The one that was added last has the number 0.
class AppearanceTable {
 public:
  void add(const dappAppearance* appearance) {
    if (places_.emplace(appearance, list_.size()).second) list_.push_back(appearance);
  }
  // Returns the number of an appearance, or 0 if it isn't in the table.
  uint32_t number(const dappAppearance* appearance) const {
    const auto found = places_.find(appearance);
    return found == places_.end() ? 0 : static_cast<uint32_t>(list_.size() - 1 - found->second);
  }
  bool has(const dappAppearance* appearance) const { return places_.count(appearance) > 0; }

  // Writes one "appearance" element for each entry, in the order of the numbers.
  bool write(Output* output) const;
  bool isEmpty() const { return list_.empty(); }

 private:
  std::vector<const dappAppearance*> list_;
  std::unordered_map<const dappAppearance*, size_t> places_;
};

struct Context {
  dvfFile* file;
  Mode mode;
  bool groupAttributes;
  std::string outputName;
  Output output;

  AppearanceTable appearances;
  std::vector<Section> sections;
  size_t startedSections = 0;
  std::unordered_map<PropertiesKey, std::vector<Properties>> properties;  // for each section

  int32_t componentCount = 0;
  // The component and the instance whose elements are open in a properties section, or -1.
  int32_t currentComponent = -1;
  int32_t currentInstance = -1;

  bool hasDefaultState = false;  // whether a default state was written; a file may have only one
  dvfStateTexts stateTexts = {DPG_CHARSET_UTF8, {}};  // used in MODE_V2
};

// Each of these functions returns false after it has reported an error.
bool dvfEd2Collect(Context* context);
bool startSection(Context* context);  // starts the next one of `sections`
bool writeSymbols(Context* context);
bool writeAppearanceTable(Context* context);
bool writeComponents(Context* context);
void sortProperties(Context* context);
bool writeProperties(Context* context, const PropertiesKey& key);

// Other contents of a component: drawings, documents and pictures (viewables.cpp) and author states
// (states.cpp).
bool hasViewables(const dvfAssembly* node);
bool writeViewables(Context* context, const dvfAssembly* node);
bool hasStates(const Context& context, const dvfAssembly* node);
bool writeStates(Context* context, dvfAssembly* node);

// Convert texts to UTF-8: system() those of the structure model, dapi() those in the adapter's
// character set.
inline const char* system(const char* text) { return dpgStringSystemToUtf8(text); }
inline const char* dapi(const char* text) { return dpgStringDapiToUtf8(text); }

// Returns the path of another file of the job, relative to this file.
inline std::string reference(const Context& context, const char* name) {
  return dvfFileOutputReference(context.file, DVF_FOLDER_VIEWER, context.file->outputName,
                                DVF_FOLDER_VIEWER, name);
}

// Returns the key of the section for the attributes of a group.
PropertiesKey keyOf(const Context& context, const dvfAttributeGroup* group);

// Whether the shapes of the component's children were merged into its own shape.
bool isCollapsed(const dvfAssembly* node);
bool isLibrary(const dvfAssembly* node);
bool isExcluded(const dvfAssembly* node);

// Whether the child is written as a component of its own. False for an instance of another
// component and for a part of a merged shape.
bool isComponent(const dvfAssembly* child);

// Whether generated properties are written for a node: those of the model file behind it, and those
// of the adapter, which only the root gets.
bool wantsSourceProperties(const dvfAssembly* node);
bool wantsAdapterProperties(const Context& context, const dvfAssembly* node);

}  // namespace kss
