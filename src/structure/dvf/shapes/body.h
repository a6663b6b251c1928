// How a shape stores its content: it has bodies, a body has levels of detail, and each level has
// containers. A container holds faces, curves, datums and annotations.
//
// Each of these objects is in one list at a time, that of its owner. Adding it to another one
// removes it from the former list. The converter adds geometry through shape_add.h, which finds the
// right container.
#pragma once

#include <cstdint>

#include "foundation/dpg/attributes.h"

template <class T>
struct dvfLookup;
struct dappAppearance;
struct dglCurveCopies;
struct dglEdgeList;
struct dglFace;
struct dotLodSet;
struct dvfBody;
struct dvfBodyLod;
struct dvfCurveArray;
struct dvfDatumAxis;
struct dvfDatumCsys;
struct dvfMarkup;
struct dvfPoint;
struct dvfShape;

enum dvfBodyKind : uint8_t {
  DVF_BODY_OTHER = 0,
  DVF_BODY_SOLID = 1,
  DVF_BODY_DATUM = 2,  // datums and annotations
};

enum dvfFaceKind : uint8_t { DVF_FACE_DATUM = 1, DVF_FACE_COSMETIC = 2 };  // dglFace.kind

// Holds the exact geometry, datums and annotations of a body. New faces and curve arrays are added
// at the front of their lists, and dvfAssemblyRestoreOrder reverses these lists at the end. All
// others are added at the end.
struct dvfContainer {
  dvfContainer* next;
  dvfBodyLod* owner;
  dglFace* faces;
  dvfCurveArray* curveArrays;
  dglEdgeList* edgeLists;
  dvfMarkup* annotations;
  dvfPoint* points;
  dvfDatumAxis* datumAxes;
  dvfDatumCsys* datumCsyses;
  dvfLookup<dvfCurveArray>* arraysByLook;  // index of the curve arrays if there are many, else null
  int32_t index;
};

struct dvfBodyLod {
  dvfBodyLod* next;
  dvfBody* owner;
  dvfContainer* containers;  // newest first
  int32_t index;
};

struct dvfBody {
  dvfBody* next;
  dvfShape* owner;
  dvfBodyLod* lods;        // newest first
  dpgAttrList attributes;  // a body is identified by its `id`, its `kind` and these
  dotLodSet* lodSet;       // meshes that were gathered from all elements of the body, else null
  float transform[16];     // placement of everything in the body; translation in the fourth row
  int32_t id;
  uint8_t kind;  // DVF_BODY_...
};

// ---- Containers

dvfContainer* dvfContainerCreate();
void dvfContainerDelete(dvfContainer* container);
void dvfContainerDetach(dvfContainer* container);

// A container holds the exact geometry, datums and annotations of a body. Returns a copy of it
// whose meshes belong to `shape`. `transform` places the copy and may be null. The lists of faces
// and curve arrays are in reverse order in the copy. `copies` remembers which curves were copied
// (geometry/dgl/ms_curve.h): pass the same object for all containers that may share curves and have
// the same transform.
dvfContainer* dvfContainerCopy(dvfShape* shape, const dvfContainer* container,
                               const double transform[16], dglCurveCopies* copies);

void dvfContainerAddFace(dvfContainer* container, dglFace* face);
void dvfContainerAddCurveArray(dvfContainer* container, dvfCurveArray* array);
void dvfContainerAddEdgeList(dvfContainer* container, dglEdgeList* list);
// Returns the first list of edges in the container, which holds the exact geometry of a body. If it
// has none, an empty one is created.
dglEdgeList* dvfContainerGetEdgeList(dvfContainer* container);
// Adds an annotation at the end. Set its id before: it is found by its id from now on, so the id
// mustn't change any more.
void dvfContainerAddAnnotation(dvfContainer* container, dvfMarkup* annotation);
void dvfContainerAddPoint(dvfContainer* container, dvfPoint* point);
void dvfContainerAddDatumAxis(dvfContainer* container, dvfDatumAxis* axis);
void dvfContainerAddDatumCsys(dvfContainer* container, dvfDatumCsys* csys);

// Gives every face, curve array and mesh this appearance. Meshes with dotDefaultAppearance keep it,
// since it isn't a colour but says that they are drawn as wireframe.
void dvfContainerSetAppearance(dvfContainer* container, dappAppearance* appearance);

// ---- Levels of detail of a body

dvfBodyLod* dvfBodyLodCreate();
void dvfBodyLodDelete(dvfBodyLod* lod);
void dvfBodyLodDetach(dvfBodyLod* lod);
dvfBodyLod* dvfBodyLodCopy(dvfShape* shape, const dvfBodyLod* lod, const double transform[16],
                           dglCurveCopies* copies);
dvfContainer* dvfBodyLodGetContainer(dvfBodyLod* lod, int32_t index);  // created on first use
void dvfBodyLodAddContainer(dvfBodyLod* lod, dvfContainer* container);
void dvfBodyLodSetAppearance(dvfBodyLod* lod, dappAppearance* appearance);

// ---- Bodies

int dvfMatrixSetIdentity(float matrix[16]);  // returns 0
dvfBody* dvfBodyCreate();
void dvfBodyDelete(dvfBody* body);
void dvfBodyDetach(dvfBody* body);
dvfBody* dvfBodyCopy(dvfShape* shape, const dvfBody* body, const double transform[16],
                     dglCurveCopies* copies);
dvfBodyLod* dvfBodyGetLod(dvfBody* body, int32_t index);  // created on first use
void dvfBodyAddLod(dvfBody* body, dvfBodyLod* lod);
dotLodSet* dvfBodyGetLodSet(dvfShape* shape, dvfBody* body);  // created on first use
void dvfBodySetLodSet(dvfBody* body, dotLodSet* set);
void dvfBodySetAppearance(dvfBody* body, dappAppearance* appearance);

// Adds a copy of everything in the body `source` to the body `target`, which belongs to `shape`.
// The copy is placed by the transform of `source` and then by `transform`. `appearance` replaces
// the copied appearances. `transform` and `appearance` may be null.
void dvfBodyMerge(dvfShape* shape, dvfBody* target, const dvfBody* source,
                  const double transform[16], dappAppearance* appearance, dglCurveCopies* copies);
