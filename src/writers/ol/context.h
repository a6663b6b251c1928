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

// All attributes that occur in the shape, each with all its values. Every value is stored only
// once. Records of faces and other elements refer to attributes and values by their indices in this
// table.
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

// The curves to which records refer by number, in the order of their first use. A composite curve
// comes after the curves of which it consists.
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

  // The appearances in use, with their numbers. The numbers are set when the table is written; the
  // appearance of the first face comes first.
  std::unordered_map<const dappAppearance*, int32_t> appearances;
  const dappAppearance* firstAppearance = nullptr;
  AttributeTable attributes;
  std::unordered_set<std::string> seenTexts;  // used by share()
  size_t startedSections = 0;
  // The line styles in use, with their numbers, which are -1 until the table is written.
  std::unordered_map<const dglEdgeLineStyle*, int32_t> lineStyles;

  FaceForms faceForms;
  std::vector<const dvfContainer*> containers;  // all containers of the shape

  // The edges that have been written so far, with their numbers, which follow the order of their
  // first use.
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

// Functions for the annotations and datums (reference points, axes and coordinate systems) of a
// body, which are in its `container`. Call the prepare... functions first: they add everything to
// which the records will refer to the tables in Context. The write... functions write the records
// into the record that is open.
void prepareDatums(Context* context, const dvfContainer* container);
void writeDatums(Context* context, const dvfContainer* container);
void prepareMarkups(Context* context, const dvfContainer* container);
void writeMarkups(Context* context, const dvfContainer* container);

// Starts the next section of the shape file. The section is itself a record, which is left open so
// that others can be written into it. Close it with close(&output).
void startSection(Context* context);

// Adds an appearance to the table of appearances, to which the records of the file refer. Only
// prepare() calls this, which collects the contents of the tables before anything is written.
void use(Context* context, const dappAppearance* appearance);

// Tells the output about a text that a record will contain. Texts that occur more than once are
// stored only once in the file (SharedText), so they must be known before the first record is
// written. Only prepare() calls this.
void share(Context* context, const Text& text);

Text text(const char* text);  // converts to the character set of the file; null becomes nullopt

void writeLineStyleUse(Context* context, const dglEdgeLineStyle* style);  // writes nothing for null

void writeMeshes(Context* context, const dotLodSet* set);  // writes nothing for null

// Returns the number of an edge. An edge without a number gets the next one and is appended to
// `added`; the caller must then write the records of these edges.
int32_t numberOf(Context* context, const dglMSCurve* edge, std::vector<const dglMSCurve*>* added);
void writeEdges(Context* context, const std::vector<const dglMSCurve*>& edges);

// Returns the loops (closed borders) of a face in the order in which they are numbered: the outer
// loop first, if there is one.
std::vector<const dglLoop*> loopsOf(const dglFace* face);

// Convert a curve or surface to its form in the file. Curves to which the result refers by number
// are added to the table. `flat` is set for two-dimensional curves in the parameter plane of a
// surface.
CurveForm curveForm(CurveTable* table, const dglCurve* curve, bool flat);
// Converts a surface to its form in the file. Returns an empty form if `surface` is null.
SurfaceForm surfaceForm(CurveTable* curves, const dglSurface* surface);

// Returns the number by which records refer to an appearance: its index in the table, -1 for none,
// or -2 for the default appearance, which stands for wireframe.
int32_t reference(const Context* context, const dappAppearance* appearance);

}  // namespace ol
