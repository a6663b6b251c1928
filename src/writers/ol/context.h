// Inside the library: what the steps of one shape file share.
//
// First prepare() finds the appearances and line styles that the file needs, gathers all attributes
// in one table, gives exact faces the form that the file has and finds which sections there are.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/dpg/attributes.h"
#include "writers/ol/face_forms.h"
#include "writers/ol/file.h"
#include "writers/ol/records/geometry.h"

struct dappAppearance;
struct dglCurve;
struct dglEdgeLineStyle;
struct dglLoop;
struct dglMSCurve;
struct dglSurface;
struct dotLodSet;
struct dvfAssembly;
struct dvfContainer;
struct dvfFile;
struct dvfShape;

namespace ol {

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

// Curves, by numbers in the order of first use. The members of a composite come before it.
class CurveTable {
 public:
  int32_t numberOf(const dglCurve* curve);  // -1 for null
  const std::vector<const dglCurve*>& list() const { return curves_; }

 private:
  std::unordered_map<const dglCurve*, int32_t> numbers_;
  std::vector<const dglCurve*> curves_;
};

struct Context : File {
  dvfFile* file;
  dvfAssembly* node;
  dvfShape* shape;
  bool compact;            // vertices are positions only
  bool thumbnail = false;  // the same, and meshes say so
  bool doubles;            // exact values in double precision
  bool oneForm;            // no NURB surfaces beside planes, cylinders and so on

  // In use, with their places once the table is written. The first face's one heads it.
  std::unordered_map<const dappAppearance*, int32_t> appearances;
  const dappAppearance* firstAppearance = nullptr;
  AttributeTable attributes;
  std::unordered_set<std::string> seenTexts;  // by share()
  size_t startedSections = 0;
  std::unordered_map<const dglEdgeLineStyle*, int32_t> lineStyles;  // -1 until it has its place

  FaceForms faceForms;
  std::vector<const dvfContainer*> containers;  // all of the shape

  // Numbers in the order of first use.
  std::unordered_map<const dglMSCurve*, int32_t> edges;
  std::unordered_map<const dglSurface*, int32_t> surfaces;
  CurveTable curves;  // in space
  CurveTable trims;   // in the parameters of surfaces
};

void prepare(Context* context);

void writeTables(Context* context);      // section 0
void writeTopology(Context* context);    // section 1
void writeWireframes(Context* context);  // section 2
void writeGeometry(Context* context);    // section 3, in double precision 4

// Of one container: what section 0 has to hold for its datums and its markups, and their records in
// its shell.
void prepareDatums(Context* context, const dvfContainer* container);
void writeDatums(Context* context, const dvfContainer* container);
void prepareMarkups(Context* context, const dvfContainer* container);
void writeMarkups(Context* context, const dvfContainer* container);

// Starts the next section and opens its record, which ends with close(&output).
void startSection(Context* context);

// For prepare(): a record refers to the appearance.
void use(Context* context, const dappAppearance* appearance);

// For prepare(): a record has this SharedText. A text that comes twice will stand in the file once.
void share(Context* context, const Text& text);

Text text(const char* text);  // in the character set of the file; none for null

void writeLineStyleUse(Context* context, const dglEdgeLineStyle* style);  // nothing for null

void writeMeshes(Context* context, const dotLodSet* set);  // nothing for null

// The number of an edge. One that had none joins `added`, whose records the caller writes next.
int32_t numberOf(Context* context, const dglMSCurve* edge, std::vector<const dglMSCurve*>* added);
void writeEdges(Context* context, const std::vector<const dglMSCurve*>& edges);

// The face's loops as they are numbered: the first one is the outer one, if there is any.
std::vector<const dglLoop*> loopsOf(const dglFace* face);

// `flat`: in the parameters of a surface. The tables have the curves that the record refers to.
CurveForm curveForm(CurveTable* table, const dglCurve* curve, bool flat);
SurfaceForm surfaceForm(CurveTable* curves, const dglSurface* surface);  // none for null

// How records refer to an appearance: its place, -1 for none, -2 for "none, drawn as wireframe".
int32_t reference(const Context* context, const dappAppearance* appearance);

}  // namespace ol
