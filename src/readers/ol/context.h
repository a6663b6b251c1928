// Inside the library: the state that the readers of a shape file's records share.
//
// Records are described once, in writers/ol/records. For each kind there is one function, which
// reads the record's fields, creates the object that it describes, and reads the records within it.
// For example:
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
// So a new kind of record needs such a function, and a line in the function for the record that
// contains it.
//
// Functions don't return failures: once the input isn't good(), there are no more records, and in
// the end the file counts as unread. Anything that merely makes no sense, such as a number that no
// element has, is left out with a warning.
//
// Records refer to each other by number, and either may come first. So a reader stores what it has
// made in `elements`, and every reference in `uses`. resolveElements() connects them when the whole
// file has been read.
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

// A reference in the file: `user`, such as a face, refers to a loop or another element by this
// number. Numbers that no element has are reported when everything was read.
template <class T>
struct Use {
  T* user;
  int32_t number;
};

// The curves, surfaces, edges and other elements to which the file refers by number. Their order is
// that of the file. Elements to which nothing refers are deleted by deleteUnused() or together with
// this object.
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

  void deleteUnused();  // keeps all edges, whether or not they are in use
};

// All references in the file, until resolveElements() replaces them by pointers. Until then, the
// object `user` of each reference must not be deleted. The file stores some annotations as faces,
// and such a face is deleted: so add the references of a face only when it is certain that it is a
// real one.
struct Uses {
  struct Surface {
    dglFace* face;
    int32_t number;
    uint8_t sense;  // 0: the face looks against the surface's normal
  };
  struct Coedge {
    dglEdge* coedge;
    int32_t edge;  // -1: none, as in the next two
    int32_t primaryTrim;
    int32_t secondaryTrim;
  };
  std::vector<Use<dvfBody>> regions;
  std::vector<Use<dvfContainer>> wireframes;
  std::vector<Use<dglFace>> loops;
  std::vector<Use<dglLoop>> outerLoops;  // the user is the inner loop
  std::vector<Surface> surfaces;
  std::vector<Coedge> coedges;
  std::vector<Use<dglMSCurve>> curves;         // used by edges
  std::vector<Use<dvfCurveArray>> listCurves;  // used by curve lists
  std::vector<Use<dvfCurveArray>> listEdges;   // used by edge lists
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

  // The tables in section 0 of the file, to which other records refer by index.
  std::vector<dappMaterial*> materials = {};
  std::vector<dappTexture*> textures = {};
  std::vector<dappAppearance*> appearances = {};
  std::vector<dglEdgeLineStyle*> lineStyles = {};
  std::vector<Attribute> attributes = {};

  Elements elements = {};
  Uses uses = {};
};

// Returns true if the recipe asks for at least one of `outputs`. These are flags such as
// DVF_OUTPUT_ANALYTICAL, which stands for exact geometry.
inline bool wants(const Reader* reader, uint32_t outputs) {
  return (reader->file->outputFlags & outputs) != 0;
}

// ---- What records of all sections have within them

// Returns a text of the file as a shared string (dpgStringShare) in the system's character set, or
// null when the text is missing.
const char* shareText(const Reader* reader, const Text& text);

void readAttributeUse(Reader* reader, dpgAttrList* attributes);
void readProperty(Reader* reader, dpgValueNode** properties);
dglEdgeLineStyle* readLineStyleRef(Reader* reader);  // null for a number that no style has

// Reads the vertices of a mesh and its triangles and lines in all levels of detail. Returns null
// when the recipe wants no meshes. `texture`, unless it is null, has separately stored texture
// coordinates for the vertices.
dotLodSet* readPolyform(Reader* reader, dvfTextureMesh* texture = nullptr);

// Return the texture coordinates for the mesh of the next face or body, if the conversion driver
// has any for it (structure/dvf/shapes/texture_info.h), else null. If these coordinates have a
// version, it is added to `attributes`.
dvfTextureMesh* findFaceTexture(const Reader* reader, dpgAttrList* attributes);
dvfTextureMesh* findBodyTexture(const Reader* reader, dpgAttrList* attributes);

// Adds texture coordinates to the vertices in `record` that have the same positions as those in
// `texture`. Returns false and changes nothing when there are no such vertices.
bool addTexture(PolyformRecord* record, dvfTextureMesh* texture);

void readEdge(Reader* reader);  // of section 1, 2, 3 or 4

// Returns the appearance with this number, or null for -1. When there is no such appearance, prints
// a warning that begins with `user` (such as "Face") and returns null.
dappAppearance* appearanceAt(const Reader* reader, int32_t number, const char* user);

// ---- Sections. The input stands before the first record in them.

void readTables(Reader* reader);            // section 0
void readTopologySection(Reader* reader);   // section 1
void readWireframeSection(Reader* reader);  // section 2
void readGeometrySection(Reader* reader);   // sections 3 and 4

// ---- The end

// Replaces the numbers by which elements of the file refer to each other, such as faces to their
// surfaces, by pointers. Puts bodies, regions and shells into the order of the file.
void resolveElements(Reader* reader);

// Adds what files may leave out for exact faces. A face that covers its whole surface gets its
// border. If the file has the bounding curves of a face only in the parameters of the equivalent
// NURB surface, they are computed for the face's own surface.
void completeFaces(Reader* reader);

// Converts the curves that bound a face from the surface parameters that the file uses to those of
// the created surface.
struct TrimMap {
  std::array<double, 16> matrix;  // geometry/dgl/spaces/parameter_map.h
  bool reversed;
};

// Create a curve or surface from its record in the file. With `flat`, the curve lies in the
// parameter plane of a surface. `members` are the parts of a composite curve; `curves` are the one
// or two curves from which a surface is extruded, revolved or ruled. Both functions return an
// object that nobody owns yet (refCount 0), or null after reporting a problem. `map` receives the
// conversion from the file's parameters to those of the surface; usually it changes nothing.
dglCurve* makeCurve(const CurveForm& form, bool flat, std::span<dglCurve* const> members);
dglSurface* makeSurface(const SurfaceForm& form, std::span<dglCurve* const, 2> curves,
                        TrimMap* map);

// ---- The whole

// An open shape file whose first bytes, which tell its format, have been read. It may be part of a
// larger file.
struct Source {
  dfuFile* stream;
  int64_t start;  // position of the magic
  int version;
  bool text;
};

// Reads the shape from an open file into a new shape of `node`. `edges`, unless it is null,
// receives the shape's edges by their numbers in the file, with null for edges that nothing uses.
// Returns false after reporting an error, in which the file is called `name`; the node has no shape
// then.
bool readShape(dvfFile* file, dvfAssembly* node, const char* name, const Source& source,
               std::vector<dglMSCurve*>* edges);

}  // namespace ol
