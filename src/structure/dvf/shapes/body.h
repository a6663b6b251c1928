// The three levels in which a shape stores its content: bodies, their levels of detail, and
// containers of records.
//
// Every record is in one list at a time, that of its owner. Adding a record removes it from its
// former list. The converter adds geometry through shape_add.h, which finds the right container.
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

// Faces and curve arrays are stored newest first until dvfAssemblyRestoreOrder, other records
// oldest first.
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

// Returns a copy whose meshes are in the vertex tree of `shape`. `transform` may be null. Faces and
// curve arrays of the copy are in reverse order. Pass the same `copies` (geometry/dgl/ms_curve.h)
// for everything that may share curves and has the same transform.
dvfContainer* dvfContainerCopy(dvfShape* shape, const dvfContainer* container,
                               const double transform[16], dglCurveCopies* copies);

void dvfContainerAddFace(dvfContainer* container, dglFace* face);
void dvfContainerAddCurveArray(dvfContainer* container, dvfCurveArray* array);
void dvfContainerAddEdgeList(dvfContainer* container, dglEdgeList* list);
// Returns the first edge list, which is created on first use.
dglEdgeList* dvfContainerGetEdgeList(dvfContainer* container);
// Set the annotation's id before this call. Annotations are found by their ids, so it mustn't
// change afterwards.
void dvfContainerAddAnnotation(dvfContainer* container, dvfMarkup* annotation);
void dvfContainerAddPoint(dvfContainer* container, dvfPoint* point);
void dvfContainerAddDatumAxis(dvfContainer* container, dvfDatumAxis* axis);
void dvfContainerAddDatumCsys(dvfContainer* container, dvfDatumCsys* csys);

// Sets the appearance of every face, curve array and mesh, except for meshes drawn as wireframe
// (dotDefaultAppearance).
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

// Adds a copy of everything in `source` to `target`. The copy is placed by the source's own
// transform and then by `transform`. `transform` and `appearance` may be null.
void dvfBodyMerge(dvfShape* shape, dvfBody* target, const dvfBody* source,
                  const double transform[16], dappAppearance* appearance, dglCurveCopies* copies);
