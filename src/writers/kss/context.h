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

// Identifies a section with properties, by the name of the attribute group that it contains. The
// section for attributes without a group has the key nullopt.
using PropertiesKey = std::optional<std::string>;

struct Section {
  SectionType type;
  PropertiesKey key;
  int64_t offset = 0;
};

// The properties of a component, or of one of its instances, that belong to the same attribute
// group. The file has a section for each attribute group. `instance` is -1 for the component
// itself.
struct Properties {
  int32_t component;
  int32_t instance;
  // The attributes that are written as properties. If null, other properties are written instead,
  // such as the name of the file from which `node` was made.
  const dpgAttrList* attributes;
  const dvfAssembly* node;
};

// The appearances to which the file refers. They are numbered backwards: the one that was added
// last has the number 0.
class AppearanceTable {
 public:
  void add(const dappAppearance* appearance) {
    if (places_.emplace(appearance, list_.size()).second) list_.push_back(appearance);
  }
  // Returns the number of an appearance. For an appearance that isn't in the table, the result is
  // 0, too; use has() to find out.
  uint32_t number(const dappAppearance* appearance) const {
    const auto found = places_.find(appearance);
    return found == places_.end() ? 0 : static_cast<uint32_t>(list_.size() - 1 - found->second);
  }
  bool has(const dappAppearance* appearance) const { return places_.count(appearance) > 0; }

  // Writes one "appearance" element for each entry, in the order of the numbers. Returns false if
  // writing failed.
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
  // While properties are written: the numbers of the component and instance to which the next ones
  // belong, or -1.
  int32_t currentComponent = -1;
  int32_t currentInstance = -1;

  bool hasDefaultState = false;  // whether a default state was written; a file may have only one
  dvfStateTexts stateTexts = {DPG_CHARSET_UTF8, {}};  // used in MODE_V2
};

// The steps of writing a structure file. Each function that returns bool returns false after
// reporting an error.
bool dvfEd2Collect(Context* context);
bool startSection(Context* context);  // starts the next one of `sections`
bool writeSymbols(Context* context);
bool writeAppearanceTable(Context* context);
bool writeComponents(Context* context);
void sortProperties(Context* context);
bool writeProperties(Context* context, const PropertiesKey& key);

// Functions for what belongs to a component besides its shape: "viewables" are drawings, documents
// and pictures, and "states" are presentations that its author has saved, such as views. The
// functions with "has" tell whether there are any, the others write them.
bool hasViewables(const dvfAssembly* node);
bool writeViewables(Context* context, const dvfAssembly* node);
bool hasStates(const Context& context, const dvfAssembly* node);
bool writeStates(Context* context, dvfAssembly* node);

// Convert texts to UTF-8. system() is for texts in the system's character set, as the structure
// model contains them. dapi() is for texts in the plug-in's own character set
// (foundation/dpg/convert.h).
inline const char* system(const char* text) { return dpgStringSystemToUtf8(text); }
inline const char* dapi(const char* text) { return dpgStringDapiToUtf8(text); }

// Returns the path of another output file of the job, relative to the folder of the structure file.
inline std::string reference(const Context& context, const char* name) {
  return dvfFileOutputReference(context.file, DVF_FOLDER_VIEWER, context.file->outputName,
                                DVF_FOLDER_VIEWER, name);
}

// Properties are attributes that the file stores in sections, one for each attribute group. Returns
// the key that identifies the section of `group`.
PropertiesKey keyOf(const Context& context, const dvfAttributeGroup* group);

// Returns true if the shapes of the component's children were merged into the shape of the
// component itself.
bool isCollapsed(const dvfAssembly* node);
bool isLibrary(const dvfAssembly* node);
bool isExcluded(const dvfAssembly* node);

// Returns true if a child is written as a component of its own. Returns false if it is an instance
// of another component, or if its shape was merged into that of its parent.
bool isComponent(const dvfAssembly* child);

// Tell whether a node gets further properties besides its attributes. For wantsSourceProperties,
// these are the names of the model's file and of the part in it. For wantsAdapterProperties, they
// are the name and version of this program, which only the top component gets.
bool wantsSourceProperties(const dvfAssembly* node);
bool wantsAdapterProperties(const Context& context, const dvfAssembly* node);

}  // namespace kss
