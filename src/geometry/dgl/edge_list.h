// Edge lists: the curves in space that a container (the exact geometry of a body) has beside its
// faces, so that they are written to the output as edges.
#pragma once

#include <cstdint>

struct dglCurveCopies;
struct dglFace;
struct dglLoop;
struct dglMSCurve;
struct dotOctree;
struct dvfContainer;

struct dglEdgeList {
  dglEdgeList* next;
  dvfContainer* owner;  // null while unlinked
  dglEdgeList** list;   // the owner's list that contains this one
  dglMSCurve** curves;  // one reference on each
  int32_t count;
  int32_t capacity;  // size of `curves` after dglEdgeListReserve, else 0
};

dglEdgeList* dglEdgeListCreate();
void dglEdgeListDelete(dglEdgeList* list);

// A body can have curves in space beside its faces, which are written to the output as edges. They
// are in its edge lists. Appends `list` to the edge lists of the body `owner`, the first of which
// is *head. Removes it from any other owner before.
void dglEdgeListLink(dglEdgeList** head, dvfContainer* owner, dglEdgeList* list);
void dglEdgeListDetach(dglEdgeList* list);

// Returns the edge list of the body to which a face belongs: the curves in space that are written
// to the output as the body's edges. Returns null when the body has none.
dglEdgeList* dglFaceGetEdgeList(const dglFace* face);
// Returns the edge list of a container, the exact geometry of a body. The library that defines
// containers sets this function.
extern dglEdgeList* (*dglContainerGetEdgeList)(dvfContainer* container);

// An edge list has the curves that are written to the output as edges of a body. Adds the curve to
// the list, unless it is in an edge list already (DGL_MSCURVE_LISTED): a curve may be in only one.
void dglEdgeListAdd(dglEdgeList* list, dglMSCurve* curve);
void dglEdgeListAddFaceEdges(dglEdgeList* list, const dglFace* face);
void dglEdgeListAddLoopEdges(dglEdgeList* list, const dglLoop* loop);
void dglEdgeListRemove(dglEdgeList* list, const dglMSCurve* curve);

void dglEdgeListReserve(dglEdgeList* list, int32_t more);

// Copies a list with its curves, transformed by `matrix` unless that is null. The polylines of the
// copies go into `octree`, the mesh of the shape; when that is null, the copies have none. With the
// `copies` of a copied face (ms_curve.h), the new list shares its curves with that face.
dglEdgeList* dglEdgeListCopy(dotOctree* octree, const dglEdgeList* list, const double matrix[16],
                             dglCurveCopies* copies = nullptr);
