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

// A reference from `user` to the element with this number. A number that no element has is reported
// at the end.
template <class T>
struct Use {
  T* user;
  int32_t number;
};

// The elements by number, in the order of the file. Those that nobody has taken in the end are
// deleted with this object.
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

// All references between elements. The users must live until resolveElements(). When a face may
// still be replaced by something else, add its references only once it is sure to stay.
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

  // The contents of section 0, by number.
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

// Returns a text of the file as a shared string in the system's character set. Null for a missing
// text.
const char* shareText(const Reader* reader, const Text& text);

void readAttributeUse(Reader* reader, dpgAttrList* attributes);
void readProperty(Reader* reader, dpgValueNode** properties);
dglEdgeLineStyle* readLineStyleRef(Reader* reader);  // null for a number that no style has

// Reads the meshes of a polyform into the shape's tree of vertices, in the order of the file.
// Returns null when the recipe wants no meshes. `texture` has coordinates for the vertices, or is
// null.
dotLodSet* readPolyform(Reader* reader, dvfTextureMesh* texture = nullptr);

// Return the separately stored texture coordinates for the next face's or body's mesh, or null when
// there are none. Their version is set in `attributes`.
dvfTextureMesh* findFaceTexture(const Reader* reader, dpgAttrList* attributes);
dvfTextureMesh* findBodyTexture(const Reader* reader, dpgAttrList* attributes);

// Gives the texture coordinates to the vertices at the same positions. False, without a change,
// when there are no such vertices.
bool addTexture(PolyformRecord* record, dvfTextureMesh* texture);

void readEdge(Reader* reader);  // of section 1, 2, 3 or 4

// Returns the appearance with this number. Null for -1 and, after a warning that begins with `user`
// (such as "Face"), for a number that no appearance has.
dappAppearance* appearanceAt(const Reader* reader, int32_t number, const char* user);

// ---- Sections. The input stands before the first record in them.

void readTables(Reader* reader);            // section 0
void readTopologySection(Reader* reader);   // section 1
void readWireframeSection(Reader* reader);  // section 2
void readGeometrySection(Reader* reader);   // sections 3 and 4

// ---- The end

// Connects the elements with the records that use them, and puts bodies, regions and shells into
// the order of the file.
void resolveElements(Reader* reader);

// Adds what files leave out for exact faces: loops round whole surfaces, and curves in the
// parameters of a surface that has a NURB form beside it.
void completeFaces(Reader* reader);

// Converts the parameters in which the file's curves are given into those of the surface.
struct TrimMap {
  std::array<double, 16> matrix;  // geometry/dgl/spaces/parameter_map.h
  bool reversed;
};

// Create a curve or a surface for resolveElements(). `members` and `curves` are those to which the
// form refers by number. The result has refCount 0, or is null after a reported problem. `map`
// becomes the identity unless the surface needs another one.
dglCurve* makeCurve(const CurveForm& form, bool flat, std::span<dglCurve* const> members);
dglSurface* makeSurface(const SurfaceForm& form, std::span<dglCurve* const, 2> curves,
                        TrimMap* map);

// ---- The whole

// An open shape file from which the magic has been read. It may be part of another file.
struct Source {
  dfuFile* stream;
  int64_t start;  // position of the magic
  int version;
  bool text;
};

// Reads the file into a new shape of `node`. False after it has reported an error with `name`; the
// node has no shape then. reader.h explains `edges`.
bool readShape(dvfFile* file, dvfAssembly* node, const char* name, const Source& source,
               std::vector<dglMSCurve*>* edges);

}  // namespace ol
