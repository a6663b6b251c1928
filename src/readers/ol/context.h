// Inside the library: what the readers of one shape file's records share.
//
// Records are described once, in writers/ol/records. One function reads one kind: it takes the
// record's fields, makes what it stands for and reads the records within it. For example:
//
//   void readShell(Reader* reader, dvfBodyLod* region) {
//     Input& input = reader->input;
//     ShellRecord record;
//     if (!input.read(&record)) return;
//     dvfContainer* shell = dvfContainerCreate();
//     dvfBodyLodAddContainer(region, shell);
//     while (input.next() != Tag::end) {
//       if (input.tag() == Tag::face) {
//         readFace(reader, shell);
//       } else {
//         input.skipUnexpected();
//       }
//     }
//   }
//
// So a new kind of record needs such a function and a line in the one that reads what it stands in.
//
// Nobody passes failures on: once the input isn't good() there are no more records, and in the end
// the file counts as unread. What only makes no sense, such as a number that nothing has, gets a
// warning and is left out.
//
// Records refer to each other by number, and either may come first. So a reader stores what it made
// in `elements` and who names what in `uses`; resolveElements() joins them when the whole file is
// read.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/dpg/attributes.h"
#include "structure/dvf/file.h"
#include "writers/ol/records/geometry.h"
#include "writers/ol/records/input.h"
#include "writers/ol/records/topology.h"

struct dappAppearance;
struct dappMaterial;
struct dappTexture;
struct dglCurve;
struct dglEdge;
struct dglEdgeLineStyle;
struct dglEdgeList;
struct dglFace;
struct dglLoop;
struct dglMSCurve;
struct dglSurface;
struct dotLodSet;
struct dpgValueNode;
struct dvfAssembly;
struct dvfBody;
struct dvfBodyLod;
struct dvfContainer;
struct dvfCurveArray;
struct dvfShape;
struct dvfTextureMesh;

namespace ol {

struct PolyformRecord;

// Somebody names the element with this number. What isn't a number of the file's is no use: it is
// reported at the end.
template <class T>
struct Use {
  T* user;
  int32_t number;
};

// By number, in the order of the file. What nobody took in the end goes with them.
struct Elements {
  std::vector<dvfBodyLod*> regions;
  std::vector<dglEdgeList*> wireframes;
  std::vector<dglLoop*> loops;
  std::vector<dglMSCurve*> edges;  // of all sections; each holds a reference
  std::vector<SurfaceRecord> surfaces;
  std::vector<CurveForm> curves;  // in space
  std::vector<CurveForm> trims;   // in the parameters of surfaces

  Elements() = default;
  Elements(const Elements&) = delete;
  ~Elements();
};

// The users must live until resolveElements(): for a face that may still become something else, note
// its uses once it is sure to stay.
struct Uses {
  struct Surface {
    dglFace* face;
    int32_t number;
    uint8_t sense;  // 0: the face looks against the surface's normal
  };
  struct Coedge {
    dglEdge* coedge;
    int32_t edge;  // -1: none, likewise below
    int32_t primaryTrim;
    int32_t secondaryTrim;
  };
  std::vector<Use<dvfBody>> regions;
  std::vector<Use<dvfContainer>> wireframes;
  std::vector<Use<dglFace>> loops;
  std::vector<Use<dglLoop>> outerLoops;  // by inner ones
  std::vector<Surface> surfaces;
  std::vector<Coedge> coedges;
  std::vector<Use<dglMSCurve>> curves;         // by edges
  std::vector<Use<dvfCurveArray>> listCurves;  // by curve lists
  std::vector<Use<dvfCurveArray>> listEdges;   // by edge lists
  std::vector<Use<dglEdgeList>> wireframeEdges;
};

struct Attribute {
  const dpgAttrKey* key;
  std::vector<const char*> values;  // shared strings
};

struct Reader {
  dvfFile* file;
  dvfAssembly* node;
  dvfShape* shape;
  Input& input;
  int version;  // of the magic, 6 to 9
  bool light;   // for a quick look: no appearances, and vertices aren't joined

  // Section 0, by number.
  std::vector<dappMaterial*> materials = {};
  std::vector<dappTexture*> textures = {};
  std::vector<dappAppearance*> appearances = {};
  std::vector<dglEdgeLineStyle*> lineStyles = {};
  std::vector<Attribute> attributes = {};

  Elements elements = {};
  Uses uses = {};
};

// Whether the recipe asks for any of these outputs (DVF_OUTPUT_...).
inline bool wants(const Reader* reader, uint32_t outputs) {
  return (reader->file->outputFlags & outputs) != 0;
}

// ---- What records of all sections have within them

// A text of the file as a shared string in the system's character set. Null for a missing one.
const char* shareText(const Reader* reader, const Text& text);

void readAttributeUse(Reader* reader, dpgAttrList* attributes);
void readProperty(Reader* reader, dpgValueNode** properties);
dglEdgeLineStyle* readLineStyleRef(Reader* reader);  // null for a number that no style has

// The meshes of a polyform, in the shape's tree of vertices and in the order of the file. Null when
// the recipe wants none. `texture`: coordinates for its vertices, or null.
dotLodSet* readPolyform(Reader* reader, dvfTextureMesh* texture = nullptr);

// What somebody has for the next mesh of a face or body, which gets to know its version; or null.
dvfTextureMesh* findFaceTexture(const Reader* reader, dpgAttrList* attributes);
dvfTextureMesh* findBodyTexture(const Reader* reader, dpgAttrList* attributes);

// Gives the coordinates to the vertices at the same places. False, with nothing done, when there are
// no such vertices.
bool addTexture(PolyformRecord* record, dvfTextureMesh* texture);

void readEdge(Reader* reader);  // of section 1, 2, 3 or 4

// The appearance with this number; null for -1 and, with a warning that begins with `user` ("Face"),
// for a number that none has.
dappAppearance* appearanceAt(const Reader* reader, int32_t number, const char* user);

// ---- Sections. The input stands before the first record in them.

void readTables(Reader* reader);            // section 0
void readTopologySection(Reader* reader);   // section 1
void readWireframeSection(Reader* reader);  // section 2
void readGeometrySection(Reader* reader);   // sections 3 and 4

// ---- The end

// Joins the elements with those who use them. Bodies, regions and shells get the order of the file.
void resolveElements(Reader* reader);

// Gives exact faces what files leave out: loops around whole surfaces, and curves in the parameters
// of a surface that has a NURB form beside it.
void completeFaces(Reader* reader);

// From the parameters that the file's curves run in to those of the surface.
struct TrimMap {
  std::array<double, 16> matrix;  // geometry/dgl/spaces/parameter_map.h
  bool reversed;
};

// For resolveElements(). What the forms name by number comes as `members` or `curves`. New ones
// without a holder; null, after a report, for what can't be made. `map` becomes the identity unless
// the surface needs another one.
dglCurve* makeCurve(const CurveForm& form, bool flat, std::span<dglCurve* const> members);
dglSurface* makeSurface(const SurfaceForm& form, std::span<dglCurve* const, 2> curves,
                        TrimMap* map);

// ---- The whole

// A shape file that is open, behind its magic. It may stand within another file.
struct Source {
  dfuFile* stream;
  int64_t start;  // of the magic
  int version;
  bool text;
};

// Fills a new shape of `node`. False, after a report with `name`, when the file can't be read: the
// node is without a shape then. `edges`: reader.h.
bool readShape(dvfFile* file, dvfAssembly* node, const char* name, const Source& source,
               std::vector<dglMSCurve*>* edges);

}  // namespace ol
