// Edge lists: the model-space curves that a container publishes beside its faces.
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

// Appends `list` to the edge lists of an owner, after removing it from any other owner.
void dglEdgeListLink(dglEdgeList** head, dvfContainer* owner, dglEdgeList* list);
void dglEdgeListDetach(dglEdgeList* list);

// Returns the edge list that takes the edges of a face: that of the face's owner, or null.
dglEdgeList* dglFaceGetEdgeList(const dglFace* face);
// Returns the edge list of a container. The structure model sets this function.
extern dglEdgeList* (*dglContainerGetEdgeList)(dvfContainer* container);

// Adds the curve, unless it is in an edge list already (DGL_MSCURVE_LISTED): it may be in only one.
void dglEdgeListAdd(dglEdgeList* list, dglMSCurve* curve);
void dglEdgeListAddFaceEdges(dglEdgeList* list, const dglFace* face);
void dglEdgeListAddLoopEdges(dglEdgeList* list, const dglLoop* loop);
void dglEdgeListRemove(dglEdgeList* list, const dglMSCurve* curve);

void dglEdgeListReserve(dglEdgeList* list, int32_t more);

// Copies a list with its curves, transformed by `matrix` unless that is null. The polylines of the
// copies go into `octree`; when that is null, the copies have none. With the `copies` of a copied
// face (ms_curve.h), the new list shares its curves with that face.
dglEdgeList* dglEdgeListCopy(dotOctree* octree, const dglEdgeList* list, const double matrix[16],
                             dglCurveCopies* copies = nullptr);
