// The three levels in which a shape files its content: bodies, their levels of detail and
// containers of records.
//
// Every record is in one list at a time, that of its owner; adding takes it out of where it was.
// Ways to the container that the converter fills: shape_add.h.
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

// Faces and curve arrays stand newest first until dvfAssemblyRestoreOrder, the others oldest first.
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
  dvfLookup<dvfCurveArray>* arraysByLook;  // of many curve arrays, or null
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
  dpgAttrList attributes;  // with `id` and `kind` the key within the shape
  dotLodSet* lodSet;    // meshes gathered from all elements of the body; null until there are any
  float transform[16];  // moves everything in the body; rows, translation in the fourth
  int32_t id;
  uint8_t kind;  // DVF_BODY_...
};

// ---- Containers

dvfContainer* dvfContainerCreate();
void dvfContainerDelete(dvfContainer* container);
void dvfContainerDetach(dvfContainer* container);

// Copies below one shape: meshes go into its vertex tree. `transform` may be null. Faces and curve
// arrays of the copy stand in reverse order. `copies` (geometry/dgl/ms_curve.h) is there for all
// that may share curves and is placed alike.
dvfContainer* dvfContainerCopy(dvfShape* shape, const dvfContainer* container,
                               const double transform[16], dglCurveCopies* copies);

void dvfContainerAddFace(dvfContainer* container, dglFace* face);
void dvfContainerAddCurveArray(dvfContainer* container, dvfCurveArray* array);
void dvfContainerAddEdgeList(dvfContainer* container, dglEdgeList* list);
dglEdgeList* dvfContainerGetEdgeList(dvfContainer* container);  // the first one, made on first use
// An annotation keeps the id that it comes with: it is found by it.
void dvfContainerAddAnnotation(dvfContainer* container, dvfMarkup* annotation);
void dvfContainerAddPoint(dvfContainer* container, dvfPoint* point);
void dvfContainerAddDatumAxis(dvfContainer* container, dvfDatumAxis* axis);
void dvfContainerAddDatumCsys(dvfContainer* container, dvfDatumCsys* csys);

// Of every face, curve array and mesh, but not of meshes drawn as wireframe (dotDefaultAppearance).
void dvfContainerSetAppearance(dvfContainer* container, dappAppearance* appearance);

// ---- Levels of detail of a body

dvfBodyLod* dvfBodyLodCreate();
void dvfBodyLodDelete(dvfBodyLod* lod);
void dvfBodyLodDetach(dvfBodyLod* lod);
dvfBodyLod* dvfBodyLodCopy(dvfShape* shape, const dvfBodyLod* lod, const double transform[16],
                           dglCurveCopies* copies);
dvfContainer* dvfBodyLodGetContainer(dvfBodyLod* lod, int32_t index);  // made on first use
void dvfBodyLodAddContainer(dvfBodyLod* lod, dvfContainer* container);
void dvfBodyLodSetAppearance(dvfBodyLod* lod, dappAppearance* appearance);

// ---- Bodies

int dvfMatrixSetIdentity(float matrix[16]);  // returns 0
dvfBody* dvfBodyCreate();
void dvfBodyDelete(dvfBody* body);
void dvfBodyDetach(dvfBody* body);
dvfBody* dvfBodyCopy(dvfShape* shape, const dvfBody* body, const double transform[16],
                     dglCurveCopies* copies);
dvfBodyLod* dvfBodyGetLod(dvfBody* body, int32_t index);  // made on first use
void dvfBodyAddLod(dvfBody* body, dvfBodyLod* lod);
dotLodSet* dvfBodyGetLodSet(dvfShape* shape, dvfBody* body);  // made on first use
void dvfBodySetLodSet(dvfBody* body, dotLodSet* set);
void dvfBodySetAppearance(dvfBody* body, dappAppearance* appearance);

// Adds a copy of what `source` holds to `target`, placed by the source's transform and then by
// `transform`. `transform` and `appearance` may be null.
void dvfBodyMerge(dvfShape* shape, dvfBody* target, const dvfBody* source,
                  const double transform[16], dappAppearance* appearance, dglCurveCopies* copies);
