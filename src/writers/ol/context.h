// Inside the library: the data that the steps of writing a shape file share.
//
// prepare() comes first: it finds the appearances and line styles in use, collects all attributes
// in one table, converts exact faces to the form of the file, and decides which sections are
// necessary.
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

// All attributes of the shape, each with all its values. Every value is stored only once. Other
// records refer to attributes and values by their indices in this table.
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

// A table of curves, numbered in the order of their first use. The members of a composite curve
// come before it.
class CurveTable {
 public:
  int32_t numberOf(const dglCurve* curve);  // returns -1 for null
  const std::vector<const dglCurve*>& list() const { return curves_; }

 private:
  std::unordered_map<const dglCurve*, int32_t> numbers_;
  std::vector<const dglCurve*> curves_;
};

struct Context : File {
  dvfFile* file;
  dvfAssembly* node;
  dvfShape* shape;
  bool compact;            // vertices have only positions
  bool thumbnail = false;  // like `compact`, but the meshes also have a flag for it
  bool doubles;            // exact geometry is stored in double precision
  bool oneForm;            // planes, cylinders etc. get no equivalent NURB surface

  // The appearances in use. Their numbers are set when the table is written; the appearance of the
  // first face comes first.
  std::unordered_map<const dappAppearance*, int32_t> appearances;
  const dappAppearance* firstAppearance = nullptr;
  AttributeTable attributes;
  std::unordered_set<std::string> seenTexts;  // used by share()
  size_t startedSections = 0;
  // The line styles in use with their numbers, which are -1 until the table is written.
  std::unordered_map<const dglEdgeLineStyle*, int32_t> lineStyles;

  FaceForms faceForms;
  std::vector<const dvfContainer*> containers;  // all containers of the shape

  // The edges, numbered in the order of their first use.
  std::unordered_map<const dglMSCurve*, int32_t> edges;
  std::unordered_map<const dglSurface*, int32_t> surfaces;
  CurveTable curves;  // curves in space
  CurveTable trims;   // curves in the parameter planes of surfaces
};

void prepare(Context* context);

void writeTables(Context* context);      // section 0
void writeTopology(Context* context);    // section 1
void writeWireframes(Context* context);  // section 2
void writeGeometry(Context* context);    // section 3, or 4 with double precision

// For the datums and the markups of one container: the prepare... functions register what they need
// in the tables of section 0, the write... functions write their records into the current shell.
void prepareDatums(Context* context, const dvfContainer* container);
void writeDatums(Context* context, const dvfContainer* container);
void prepareMarkups(Context* context, const dvfContainer* container);
void writeMarkups(Context* context, const dvfContainer* container);

// Starts the next section and opens its record. Close the record with close(&output).
void startSection(Context* context);

// Called by prepare(): registers an appearance to which a record will refer.
void use(Context* context, const dappAppearance* appearance);

// Called by prepare(): registers a text that a record will contain as SharedText. Texts that occur
// more than once are stored only once in the file.
void share(Context* context, const Text& text);

Text text(const char* text);  // converts to the character set of the file; null becomes nullopt

void writeLineStyleUse(Context* context, const dglEdgeLineStyle* style);  // writes nothing for null

void writeMeshes(Context* context, const dotLodSet* set);  // writes nothing for null

// Returns the number of an edge. If the edge had no number yet, it is appended to `added`, and the
// caller must write the records of these edges next.
int32_t numberOf(Context* context, const dglMSCurve* edge, std::vector<const dglMSCurve*>* added);
void writeEdges(Context* context, const std::vector<const dglMSCurve*>& edges);

// Returns the loops of a face in the order of their numbers. The outer loop comes first if there is
// one.
std::vector<const dglLoop*> loopsOf(const dglFace* face);

// These functions convert a curve or surface to its form in the file. Curves to which the form
// refers are added to the table. `flat` is set for curves in the parameter plane of a surface.
CurveForm curveForm(CurveTable* table, const dglCurve* curve, bool flat);
// Returns an empty form for null.
SurfaceForm surfaceForm(CurveTable* curves, const dglSurface* surface);

// Returns the number by which records refer to an appearance: its index in the table, -1 for none,
// or -2 for the default appearance, which stands for wireframe.
int32_t reference(const Context* context, const dappAppearance* appearance);

}  // namespace ol
