// Inside the library: what the steps of one shape file share.
//
// First prepare() finds the appearances and line styles that the file needs, gathers all attributes
// in one table and finds which sections there are.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/dpg/attributes.h"
#include "writers/ol/records/output.h"

struct dappAppearance;
struct dglEdgeLineStyle;
struct dglMSCurve;
struct dotLodSet;
struct dvfAssembly;
struct dvfFile;
struct dvfShape;

namespace ol {

enum Mode : int32_t { MODE_V6 = 1, MODE_V7, MODE_V7A, MODE_V7B, MODE_V8, MODE_V9 };

// Every attribute of the shape with all its values, each value once. Other records refer to both by
// their places here.
class AttributeTable {
 public:
  struct Attribute {
    const dpgAttrKey* key;
    std::vector<const char*> values;  // shared strings
    std::unordered_map<const char*, int32_t> places;
  };

  void merge(const dpgAttrList& list);
  void writeUses(Output* output, const dpgAttrList& list) const;
  const std::vector<Attribute>& list() const { return attributes_; }

 private:
  std::vector<Attribute> attributes_;
  std::unordered_map<const dpgAttrKey*, int32_t> places_;
};

struct Section {
  int32_t number;
  int64_t offset = -1;
};

struct Context {
  dvfFile* file;
  dvfAssembly* node;
  dvfShape* shape;
  Mode mode;
  bool compact;  // vertices are positions only
  bool doubles;  // exact values in double precision
  std::string fileName;
  Output output;

  // In use, with their places once the table is written. The first face's one heads it.
  std::unordered_map<const dappAppearance*, int32_t> appearances;
  const dappAppearance* firstAppearance = nullptr;
  AttributeTable attributes;
  std::vector<Section> sections;
  size_t startedSections = 0;
  std::unordered_map<const dglEdgeLineStyle*, int32_t> lineStyles;  // -1 until it has its place

  std::unordered_map<const dglMSCurve*, int32_t> edges;  // numbers in the order of first use
};

// Each returns false after reporting what failed.
bool prepare(Context* context);
bool writeTables(Context* context);    // section 0
bool writeTopology(Context* context);  // section 1

// Starts the next section and opens its record, which ends with close(&output).
bool startSection(Context* context);

Text text(const char* text);  // in the character set of the file; none for null

void writeMeshes(Context* context, const dotLodSet* set);  // nothing for null

// How records refer to an appearance: its place, -1 for none, -2 for "none, drawn as wireframe".
int32_t reference(const Context* context, const dappAppearance* appearance);

}  // namespace ol
