// Inside the library: what the steps of one structure file share.
//
// dvfEd2Collect (collect.cpp) runs before the file is opened: it finds the repeated texts, the
// appearances and the sections. The sections follow in the order of `sections`. Components get their
// numbers when they are written, and sortProperties needs them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/output_files.h"
#include "writers/kss/encoding.h"
#include "writers/kss/state_file.h"

struct dappAppearance;
struct dvfAssembly;
struct dvfAttributeGroup;
struct dvfFile;
struct dpgAttrList;

namespace kss {

enum Mode : int32_t {
  MODE_V2 = 2,  // "0202"
  MODE_V2A,     // the same
  MODE_V3,      // "0301"
  MODE_V3A,     // the same version, with overrides of instances
  MODE_V3B,     // "0302"
  MODE_V3C,     // "0303"
  MODE_V3D,     // "0304"
};

enum SectionType : uint8_t { SECTION_SYMBOLS = 1, SECTION_STRUCTURE = 2, SECTION_PROPERTIES = 3 };

// The group of attributes that a properties section holds; none for attributes without a group.
using PropertiesKey = std::optional<std::string>;

struct Section {
  SectionType type;
  PropertiesKey key;
  int64_t offset = 0;
};

// What one properties section says about a component (`instance` -1) or one of its instances.
struct Properties {
  int32_t component;
  int32_t instance;
  const dpgAttrList* attributes;  // null: the generated properties of `node`
  const dvfAssembly* node;
};

// The appearances that this file refers to. The last one that was added has number 0.
class AppearanceTable {
 public:
  void add(const dappAppearance* appearance) {
    if (places_.emplace(appearance, list_.size()).second) list_.push_back(appearance);
  }
  // 0 also for one that isn't in the table.
  uint32_t number(const dappAppearance* appearance) const {
    const auto found = places_.find(appearance);
    return found == places_.end() ? 0 : static_cast<uint32_t>(list_.size() - 1 - found->second);
  }
  bool has(const dappAppearance* appearance) const { return places_.count(appearance) > 0; }

  // One "appearance" element for each, in the order of their numbers.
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
  std::unordered_map<PropertiesKey, std::vector<Properties>> properties;  // by section

  int32_t componentCount = 0;
  int32_t currentComponent = -1;  // open references of a properties section
  int32_t currentInstance = -1;

  bool hasDefaultState = false;                       // there is one in a file at most
  dvfStateTexts stateTexts = {DPG_CHARSET_UTF8, {}};  // of MODE_V2
};

// Each of these returns false after reporting what failed.
bool dvfEd2Collect(Context* context);
bool startSection(Context* context);  // the next one of `sections`
bool writeSymbols(Context* context);
bool writeAppearanceTable(Context* context);
bool writeComponents(Context* context);
void sortProperties(Context* context);
bool writeProperties(Context* context, const PropertiesKey& key);

// What a component holds besides its shape and its instances: drawings, documents and pictures
// (viewables.cpp), and author states (states.cpp).
bool hasViewables(const dvfAssembly* node);
bool writeViewables(Context* context, const dvfAssembly* node);
bool hasStates(const Context& context, const dvfAssembly* node);
bool writeStates(Context* context, dvfAssembly* node);

// In UTF-8: texts of the structure model, and those in the adapter's character set.
inline const char* system(const char* text) { return dpgStringSystemToUtf8(text); }
inline const char* dapi(const char* text) { return dpgStringDapiToUtf8(text); }

// How this file refers to another one of the job.
inline std::string reference(const Context& context, const char* name) {
  return dvfFileOutputReference(context.file, DVF_FOLDER_VIEWER, context.file->outputName,
                                DVF_FOLDER_VIEWER, name);
}

// Where the attributes of a group go.
PropertiesKey keyOf(const Context& context, const dvfAttributeGroup* group);

// The children of this component became part of its own shape.
bool isCollapsed(const dvfAssembly* node);
bool isLibrary(const dvfAssembly* node);
bool isExcluded(const dvfAssembly* node);

// Whether the child is a component of the file, neither an instance of one nor part of a merged shape.
bool isComponent(const dvfAssembly* child);

// Generated properties: of the model file behind a component, and of the adapter on the root.
bool wantsSourceProperties(const dvfAssembly* node);
bool wantsAdapterProperties(const Context& context, const dvfAssembly* node);

}  // namespace kss
