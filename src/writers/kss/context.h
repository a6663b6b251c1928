// Inside the library: what the steps of one structure file share.
//
// dvfEd2Collect (collect.cpp) runs before the file is opened: it finds the repeated texts, the
// appearances and the sections. The sections follow in the order of `sections`.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "writers/kss/encoding.h"

struct dappAppearance;
struct dvfAssembly;
struct dvfAttributeGroup;
struct dvfFile;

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

struct Context {
  dvfFile* file;
  Mode mode;
  bool groupAttributes;
  std::string outputName;
  Output output;

  dappAppearance* appearances = nullptr;  // linked through writerNext, then numbered
  std::vector<Section> sections;
  size_t startedSections = 0;

  int32_t componentCount = 0;
  int32_t currentComponent = -1;  // open references of a properties section
  int32_t currentInstance = -1;
};

// Each of these returns false after reporting what failed.
bool dvfEd2Collect(Context* context);
bool startSection(Context* context);  // the next one of `sections`
bool writeSymbols(Context* context);
bool writeAppearanceTable(Context* context);
bool writeComponents(Context* context);
bool writeProperties(Context* context, const PropertiesKey& key);

// Where the attributes of a group go.
PropertiesKey keyOf(const Context& context, const dvfAttributeGroup* group);

// The children of this component became part of its own shape.
bool isCollapsed(const dvfAssembly* node);
bool isLibrary(const dvfAssembly* node);
bool isExcluded(const dvfAssembly* node);

// Generated properties: of the model file behind a component, and of the adapter on the root.
bool wantsSourceProperties(const dvfAssembly* node);
bool wantsAdapterProperties(const Context& context, const dvfAssembly* node);

}  // namespace kss
