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
  dglEdgeList** list;   // the owner's list that holds it
  dglMSCurve** curves;  // one reference on each
  int32_t count;
  int32_t capacity;  // 0: the array grows by the count, in blocks of 128
};

dglEdgeList* dglEdgeListCreate();
void dglEdgeListDelete(dglEdgeList* list);

// To the end of an owner's edge lists, out of any other first; out of the list.
void dglEdgeListLink(dglEdgeList** head, dvfContainer* owner, dglEdgeList* list);
void dglEdgeListDetach(dglEdgeList* list);

// The one that takes the edges of a face: its owner's, or null. Owners belong to the structure
// model, which says where they have it.
dglEdgeList* dglFaceGetEdgeList(const dglFace* face);
extern dglEdgeList* (*dglContainerGetEdgeList)(dvfContainer* container);

// A curve is in one edge list at most: one that is listed (DGL_MSCURVE_LISTED) isn't added again.
void dglEdgeListAdd(dglEdgeList* list, dglMSCurve* curve);
void dglEdgeListAddFaceEdges(dglEdgeList* list, const dglFace* face);
void dglEdgeListAddLoopEdges(dglEdgeList* list, const dglLoop* loop);
void dglEdgeListRemove(dglEdgeList* list, const dglMSCurve* curve);

void dglEdgeListReserve(dglEdgeList* list, int32_t more);

// `octree` takes the copies of the polylines; it and `matrix` may be null. With `copies`
// (ms_curve.h) the list shares its curves with the faces that were copied.
dglEdgeList* dglEdgeListCopy(dotOctree* octree, const dglEdgeList* list, const double matrix[16],
                             dglCurveCopies* copies = nullptr);
