// Reads section 1, regions with their shells, faces and edges, and section 2, wireframes.
#include "writers/ol/records/topology.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "foundation/dpg/driver_hooks.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "readers/ol/shell.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"

namespace ol {
namespace {

// Returns the name of the layer that says which kind of datum an object is, such as a datum plane.
// If there are several, returns the last one, or null if there is none.
const char* datumLayer(const dpgAttrList* attributes) {
  const dpgAttrEntry* layers = dpgAttrListGetValue(attributes, dpgLayerKey->name);
  // Runs backwards, so the last match wins: of "ksDatumFace" and "ksDatumCosmetic", in this order,
  // the second is returned. Without layers, `i` starts at -1 and the loop doesn't run.
  for (int32_t i = layers ? layers->count - 1 : -1; i >= 0; i--) {
    if (std::string_view(layers->values[i]).starts_with("ksDatum")) return layers->values[i];
  }
  return nullptr;
}

// A null layer, which datumLayer() returns if there is none, matches no name.
bool isOn(const char* layer, const char* name) { return layer && strcmp(layer, name) == 0; }

void readFace(Reader* reader, dvfContainer* shell) {
  Input& input = reader->input;
  FaceRecord record;
  if (!input.read(&record)) return;
  dglFace* face = dglFaceCreate();
  face->appearance = appearanceAt(reader, record.appearance, "Face");
  // Whether this is a real face is only known after all of its records have been read. Until then,
  // texts and leaders are collected here.
  MarkupParts parts;
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::attributeUse) {
      readAttributeUse(reader, &face->attributes);
    } else if (input.tag() == Tag::polyform) {
      // findFaceTexture() looks for the id in the attributes, so these must come before the mesh
      // in the file. Without an id the name is made from a counter, which also counts faces with
      // an id: if the first face has one and the second hasn't, the second is "!#F1".
      dglFaceSetTessellation(face,
                             readPolyform(reader, findFaceTexture(reader, &face->attributes)));
    } else if (!readMarkupPart(reader, &parts)) {
      input.skipUnexpected();
    }
  }
  // If this returns true, the face has been deleted and mustn't be used any more. That is why the
  // shell and `uses` only get it further down.
  if (becomeMarkup(reader, shell, face, &parts)) return;

  const char* layer = datumLayer(&face->attributes);
  if (isOn(layer, "ksDatumFace")) face->kind = DVF_FACE_DATUM;
  if (isOn(layer, "ksDatumCosmetic")) face->kind = DVF_FACE_COSMETIC;
  dvfContainerAddFace(shell, face);
  // The surface and the loops are only needed for analytical output; otherwise the face keeps just
  // its mesh.
  if (!wants(reader, DVF_OUTPUT_ANALYTICAL)) return;
  Uses& uses = reader->uses;
  // A negative number means that the face has no surface. Surfaces and loops are noted by number
  // here and connected to the face later.
  if (record.surface >= 0) uses.surfaces.push_back({face, record.surface, record.surfaceSense});
  for (const int32_t loop : record.loops) uses.loops.push_back({face, loop});
}

// Reads a list of curves or edges that look alike. `shell`, the part of the body to which the list
// belongs, finds its lists by their appearance and attributes. So the list is only added when it is
// complete.
void readCurveArray(Reader* reader, dvfContainer* shell) {
  Input& input = reader->input;
  // Both kinds of lists share this record, which needs its tag before it is read.
  EdgeListRecord record{.tag = input.tag(), .edges = {}};
  if (!input.read(&record)) return;
  const bool curves = record.tag == Tag::curveList;
  dvfCurveArray* array = dvfCurveArrayCreate();
  array->appearance = appearanceAt(reader, record.appearance, curves ? "CurveList" : "EdgeList");
  // The numbers of a curve list and those of an edge list refer to different things, so they are
  // noted in separate lists.
  auto& uses = curves ? reader->uses.listCurves : reader->uses.listEdges;
  for (const int32_t number : record.edges) uses.push_back({array, number});
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::attributeUse) {
      readAttributeUse(reader, &array->attributes);
    } else if (input.tag() == Tag::edgelinestyle) {
      if (dglEdgeLineStyle* style = readLineStyleRef(reader)) dvfCurveArraySetStyle(array, style);
    } else if (input.tag() == Tag::polyform) {
      input.skip();  // the edges have meshes of their own
    } else {
      input.skipUnexpected();
    }
  }
  // Can only be decided after the loop, when all attributes are known.
  array->cosmetic = isOn(datumLayer(&array->attributes), "ksDatumCosmetic");
  dvfContainerAddCurveArray(shell, array);
}

struct ShellItem {
  Tag tag;
  uint32_t outputs;  // the item is read when any of them is wanted; 0: always
  void (*read)(Reader* reader, dvfContainer* shell);
};

// Tells readShell() what to do with each kind of record. A tag that is missing here is treated as
// unexpected, while one whose outputs aren't wanted is skipped quietly. Tags are unique, so the
// order of the rows doesn't affect the result. Faces and most datum labels are read whatever the
// output.
constexpr ShellItem kShellItems[] = {
    {Tag::face, 0, readFace},
    {Tag::curveList, DVF_OUTPUT_CURVE, readCurveArray},
    {Tag::edgeList, DVF_OUTPUT_CURVE, readCurveArray},
    {Tag::geompoint, DVF_OUTPUT_DATUM_POINT, readGeomPoint},
    {Tag::datumPoint, DVF_OUTPUT_DATUM_POINT, readDatumPoint},
    {Tag::datumPointDouble, DVF_OUTPUT_DATUM_POINT, readDatumPoint},
    {Tag::datumAxis, DVF_OUTPUT_DATUM_AXIS, readDatumAxis},
    {Tag::datumAxisDouble, DVF_OUTPUT_DATUM_AXIS, readDatumAxis},
    {Tag::datumCsys, DVF_OUTPUT_DATUM_CSYS, readDatumCsys},
    {Tag::datumCsysDouble, DVF_OUTPUT_DATUM_CSYS, readDatumCsys},
    {Tag::note, DVF_OUTPUT_ANNOT_FLOAT, readAnnotation},
    {Tag::dimension, DVF_OUTPUT_ANNOT_FLOAT, readAnnotation},
    {Tag::tolerance, DVF_OUTPUT_ANNOT_FLOAT, readAnnotation},
    {Tag::surfaceFinish, DVF_OUTPUT_ANNOT_FLOAT, readAnnotation},
    {Tag::datumFaceLabel, DVF_OUTPUT_DATUM_PLANE, readAnnotation},
    {Tag::datumCurveLabel, 0, readAnnotation},
    {Tag::datumPointLabel, 0, readAnnotation},
    {Tag::datumAxisLabel, 0, readAnnotation},
    {Tag::datumCsysLabel, 0, readAnnotation},
};

void readShell(Reader* reader, dvfBodyLod* region) {
  Input& input = reader->input;
  ShellRecord record;
  if (!input.read(&record)) return;
  dvfContainer* shell = dvfContainerCreate();
  dvfBodyLodAddContainer(region, shell);
  // Wireframes are in a section of their own, so the shell only notes their numbers here.
  if (wants(reader, DVF_OUTPUT_WIREFRAME | DVF_OUTPUT_ANALYTICAL)) {
    for (const int32_t wireframe : record.wireframes) {
      reader->uses.wireframes.push_back({shell, wireframe});
    }
  }
  while (input.next() != Tag::end) {
    dpgDriver.progressUpdate();
    const auto item = std::find_if(std::begin(kShellItems), std::end(kShellItems),
                                   [&](const ShellItem& item) { return item.tag == input.tag(); });
    if (item == std::end(kShellItems)) {
      input.skipUnexpected();
    } else if (item->outputs && !wants(reader, item->outputs)) {
      input.skip();
    } else {
      item->read(reader, shell);
    }
  }
}

void readRegion(Reader* reader) {
  Input& input = reader->input;
  RegionRecord record;
  if (!input.read(&record)) return;
  dvfBodyLod* region = dvfBodyLodCreate();
  // The position in this list is the number by which readBody() refers to the region, so regions
  // must be added in the order of the file, even if they turn out to be empty.
  reader->elements.regions.push_back(region);
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::shell) {
      readShell(reader, region);
    } else {
      input.skipUnexpected();
    }
  }
}

void readWireframe(Reader* reader) {
  Input& input = reader->input;
  WireframeRecord record;
  if (!input.read(&record)) return;
  dglEdgeList* wireframe = dglEdgeListCreate();
  dglEdgeListReserve(wireframe, static_cast<int32_t>(record.edges.size()));
  reader->elements.wireframes.push_back(wireframe);
  // Edges are noted by number and put into the wireframe later. The space for them is reserved
  // above.
  for (const int32_t edge : record.edges) reader->uses.wireframeEdges.push_back({wireframe, edge});
  while (input.next() != Tag::end) input.skipUnexpected();
}

}  // namespace

// Both sections add their edges to the same list, `elements.edges`, in the order of reading. Other
// records refer to an edge by its number, so an edge without a curve or mesh must be added too.
void readEdge(Reader* reader) {
  Input& input = reader->input;
  EdgeRecord record;
  if (!input.read(&record)) return;
  dglMSCurve* edge = dglMSCurveCreate(nullptr);
  // Counts the reference that `elements.edges` holds, so the edge doesn't depend on being used by
  // a face or wireframe.
  edge->refCount++;
  reader->elements.edges.push_back(edge);
  if (record.curve >= 0 && wants(reader, DVF_OUTPUT_ANALYTICAL)) {
    reader->uses.curves.push_back({edge, record.curve});
  }
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::attributeUse) {
      readAttributeUse(reader, &edge->attributes);
    } else if (input.tag() == Tag::polyform) {
      // No texture mesh is passed on, as separate texture coordinates exist only for faces and
      // bodies.
      dvfMSCurveSetTessellation(edge, readPolyform(reader));
    } else {
      input.skipUnexpected();
    }
  }
}

void readTopologySection(Reader* reader) {
  Input& input = reader->input;
  constexpr uint32_t kWithEdges = DVF_OUTPUT_ANALYTICAL | DVF_OUTPUT_WIREFRAME | DVF_OUTPUT_CURVE;
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::region) {
      readRegion(reader);
    } else if (input.tag() != Tag::edge) {
      // Handles unexpected tags first, so that the two branches below deal with edges only: they
      // are read if an output needs them and skipped otherwise.
      input.skipUnexpected();
    } else if (wants(reader, kWithEdges)) {
      readEdge(reader);
    } else {
      input.skip();
    }
  }
}

void readWireframeSection(Reader* reader) {
  Input& input = reader->input;
  // Wireframes and edges can come in either order, because readWireframe() only notes the numbers
  // of its edges.
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::wireframe) {
      readWireframe(reader);
    } else if (input.tag() == Tag::edge) {
      readEdge(reader);
    } else {
      input.skipUnexpected();
    }
  }
}

}  // namespace ol
