// Ownership of curves, edges, loops and faces: who holds what, and that all of it is freed.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"

namespace {

constexpr double kOrigin[3] = {0, 0, 0}, kX[3] = {1, 0, 0};

// Fails when a test leaves pooled records behind.
struct dglOwnership : testing::Test {
  uint32_t live[kPoolClasses];
  dglOwnership() {
    for (uint32_t i = 0; i < kPoolClasses; i++) live[i] = dpgPoolLiveCount(i);
  }
  // Runs after the test body, so whatever a test doesn't delete shows as a difference in its pool
  // class. Comparing with the counts at the start keeps records made before the test out of it.
  ~dglOwnership() override {
    for (uint32_t i = 0; i < kPoolClasses; i++) EXPECT_EQ(dpgPoolLiveCount(i), live[i]) << i;
  }
};

dglCurve* newLine() { return dglCurveCreateLine(kOrigin, kX); }

dglLoop* loopOf(std::initializer_list<dglEdge*> edges) {
  dglLoop* loop = dglLoopCreate();
  for (dglEdge* edge : edges) dglLoopAddEdge(loop, edge);
  return loop;
}

// The frame keeps the values that dpgPoolNew gives it; ACopiedFaceHasEverythingOfItsOwn needs its
// point to start at z = 0.
dglSurface* plane(uint32_t flags = 0) {
  dglSurface* surface = dpgPoolNew<dglSurface>();
  surface->type = DGL_SURFACE_PLANE;
  surface->data = dpgPoolNew<dglSurfaceFrame>();
  surface->flags = flags;
  return surface;
}

}  // namespace

TEST_F(dglOwnership, EdgesShareACurveInItsTwoSlots) {
  dglMSCurve* shared = dglMSCurveCreate(newLine());
  dglEdge* a = dglEdgeCreate(shared, 1, newLine());
  dglEdge* b = dglEdgeCreate(shared, 0, nullptr);
  EXPECT_EQ(shared->firstEdge, a);
  EXPECT_EQ(shared->secondEdge, b);
  EXPECT_EQ(shared->refCount, 2);

  // Setting the same curve again takes `a` out of its slot before it is added, so `b` moves up and
  // `a` comes second.
  dglEdgeSetMSCurve(a, shared);  // the edge already has this curve
  EXPECT_EQ(shared->firstEdge, b);
  EXPECT_EQ(shared->secondEdge, a);

  // A curve has room for two edges; further ones wait until one of them is removed.
  dglEdge* c = dglEdgeCreate(shared, 1, nullptr);
  dglEdge* d = dglEdgeCreate(shared, 1, nullptr);
  EXPECT_EQ(shared->secondEdge, a);
  // `a` moves up into the free first slot and `c`, the first to wait, into the second, while `d`
  // goes on waiting.
  dglEdgeDelete(b);
  EXPECT_EQ(shared->firstEdge, a);
  EXPECT_EQ(shared->secondEdge, c);
  EXPECT_EQ(shared->furtherEdges, d);
  dglEdgeDelete(d);
  dglEdgeDelete(c);
  EXPECT_EQ(shared->firstEdge, a);
  EXPECT_EQ(shared->secondEdge, nullptr);
  // The last edge has to take `shared` with it: nothing else here deletes the curve, and the
  // fixture would count it.
  dglEdgeDelete(a);
  dglEdgeDelete(dglEdgeCreate(nullptr, 0, nullptr));
}

TEST_F(dglOwnership, LoopsMoveEdgesAndTurnRound) {
  dglEdge* a = dglEdgeCreate(dglMSCurveCreate(newLine()), 1, newLine());
  dglEdge* b = dglEdgeCreate(dglMSCurveCreate(newLine()), 0, newLine());
  dglLoop* old = loopOf({a, b});
  // Takes `a` and all that follows it, which empties `old` but doesn't free it; hence its own
  // deletion below.
  dglLoop* loop = dglLoopCreateFromEdges(a);
  EXPECT_EQ(old->edges, nullptr);
  EXPECT_EQ(loop->edges, a);
  EXPECT_EQ(b->loop, loop);

  // Reversal changes the order and the senses: `b` was made with sense 0 and now has 1, and the
  // curves in the parameters turn too.
  dglLoopReverse(loop);
  EXPECT_EQ(loop->edges, b);
  EXPECT_EQ(b->edgeSense, 1);
  EXPECT_FALSE(dglCurveIsForward(a->primaryPSCurve));

  // Curves are only swapped when every edge has a secondary one.
  dglEdgeSetSecondaryPSCurve(b, newLine());
  dglCurve* primary = b->primaryPSCurve;
  // `b` comes first and is swapped, then `a` fails for lack of a second curve, so `b` has to be
  // swapped back.
  EXPECT_EQ(dglLoopSwapPSCurves(loop), -1);
  EXPECT_EQ(b->primaryPSCurve, primary);
  dglEdgeSetSecondaryPSCurve(a, newLine());
  EXPECT_EQ(dglLoopSwapPSCurves(loop), 0);
  EXPECT_EQ(b->secondaryPSCurve, primary);
  dglLoopDelete(old);
  dglLoopDelete(loop);
}

TEST_F(dglOwnership, FacesKnowWhetherTheyHaveABoundary) {
  dglFace* face = dglFaceCreate();
  EXPECT_EQ(face->defaultLoop, 1);
  dglFaceAddLoop(face, dglLoopCreate());
  EXPECT_EQ(face->defaultLoop, 1);

  dglLoop* refused = dglLoopCreate();
  // A second loop without edges is refused; it stays with the caller, who uses it again below and
  // deletes it.
  dglFaceAddLoop(face, refused);
  EXPECT_EQ(dpgErrorGetLastCode(), 9026);
  EXPECT_EQ(face->loops->next, nullptr);

  dglLoop* boundary = loopOf({dglEdgeAlloc()});
  dglFaceAddLoop(face, boundary);
  EXPECT_EQ(face->defaultLoop, 0);
  dglLoopDelete(face->loops);
  // dglLoopUnlink sets `defaultLoop` to 1 when it takes out the only loop, so adding it again has
  // to restore 0.
  dglFaceAddLoop(face, boundary);  // moves it to the end of the list
  EXPECT_EQ(face->defaultLoop, 0) << "of the only loop";
  EXPECT_EQ(face->loops, boundary);
  // Another loop has to remain when `boundary` goes: dglLoopUnlink clears DGL_SURFACE_FITTED only
  // while the face still has loops.
  dglFaceAddLoop(face, dglLoopCreate());
  dglFaceSetSurface(face, plane(DGL_SURFACE_FITTED));
  dglLoopDelete(boundary);
  EXPECT_EQ(face->surface->flags & DGL_SURFACE_FITTED, 0u);
  dglLoopDelete(face->loops);
  EXPECT_EQ(face->defaultLoop, 1);

  dglFaceSetSurface(face, plane(DGL_SURFACE_FRAMELESS));
  dglFaceAddLoop(face, refused);
  EXPECT_EQ(dpgErrorGetLastCode(), 9027);
  EXPECT_EQ(face->loops, nullptr);
  dglLoopDelete(refused);
  dglFaceDelete(face);
}

TEST_F(dglOwnership, FacesLeaveTheirOwnersListFromAnyPlace) {
  dglFace* list = nullptr;
  dglFace* faces[3];
  // Each face is linked in front of the earlier ones, so the list runs 2, 1, 0 and the deletions
  // hit the middle, the head and the last one.
  for (dglFace*& face : faces) dglFaceLink(&list, nullptr, face = dglFaceCreate());
  EXPECT_EQ(list, faces[2]);
  dglFaceDelete(faces[1]);
  EXPECT_EQ(list->next, faces[0]);
  dglFaceDelete(faces[2]);
  dglFaceDelete(faces[0]);
  EXPECT_EQ(list, nullptr);
}

TEST_F(dglOwnership, ACopiedFaceHasEverythingOfItsOwn) {
  dotOctree* octree = dotOctreeCreate();
  dglFace* face = dglFaceCreate();
  dglFaceSetSurface(face, plane());
  dglFaceAddLoop(face, loopOf({dglEdgeCreate(dglMSCurveCreate(newLine()), 0, newLine())}));
  face->kind = 2;

  dotLodSet* set = dotLodSetCreate();
  dotOctreeAddLodSet(octree, set);
  dotGroup* group = dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, -1, nullptr), nullptr, 0);
  const float corners[3][3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  dotVertex* v[3];
  for (int i = 0; i < 3; i++) {
    v[i] = dotOctreeAddVertex(octree, 0, corners[i], nullptr, nullptr, nullptr);
  }
  dotGroupAddTriangle(octree, group, v[0], v[1], v[2]);
  dglFaceSetTessellation(face, set);

  // Elements 12 to 14 are the shift, here 7 along z, so whatever lies at z = 0 in space must come
  // out at 7.
  const double up[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 7, 1};
  dglFace* copy = dglFaceCopy(octree, face, up);
  dglFaceDelete(face);

  EXPECT_EQ(copy->kind, 2);
  EXPECT_EQ(copy->defaultLoop, 0);
  EXPECT_EQ(static_cast<dglSurfaceFrame*>(copy->surface->data)->point[2], 7);
  const dglEdge* edge = copy->loops->edges;
  EXPECT_EQ(edge->edgeSense, 0);
  EXPECT_EQ(static_cast<dglCurveLine*>(edge->edge->curve->data)->point[2], 7);
  // Parameters don't move.
  EXPECT_EQ(static_cast<dglCurveLine*>(edge->primaryPSCurve->data)->point[2], 0);
  float box[6];
  EXPECT_EQ(dotLodSetGetBox(copy->tessellation, box), 0);
  EXPECT_EQ(box[2], 7);
  dglFaceDelete(copy);
  dotOctreeDelete(octree);
}

TEST_F(dglOwnership, EdgeListsHoldEachVisibleCurveOnce) {
  dglMSCurve* line = dglMSCurveCreate(newLine());
  dglMSCurve* point = dglMSCurveCreate(dglCurveCreateDegenerate(kOrigin));
  dglFace* face = dglFaceCreate();
  dglFaceAddLoop(face, loopOf({dglEdgeCreate(line, 1, nullptr), dglEdgeCreate(line, 0, nullptr),
                               dglEdgeCreate(point, 1, nullptr), dglEdgeAlloc()}));
  dglEdgeList* head = nullptr;
  dglEdgeList* list = dglEdgeListCreate();
  dglEdgeListLink(&head, nullptr, list);
  // Only `line` is added: its two edges give one entry, the degenerate curve doesn't count as
  // visible, and the last edge has no curve. The reference count of 3 is two edges and the list.
  dglEdgeListAddFaceEdges(list, face);
  ASSERT_EQ(list->count, 1);
  EXPECT_EQ(line->refCount, 3);

  // The list grows in blocks of 128, or from the reserved size.
  for (int i = 0; i < 128; i++) dglEdgeListAdd(list, dglMSCurveAlloc());
  EXPECT_EQ(list->count, 129);
  dglEdgeListRemove(list, line);
  EXPECT_EQ(list->count, 128);
  EXPECT_EQ(line->refCount, 2);

  dglEdgeList* copy = dglEdgeListCopy(nullptr, list, nullptr);
  EXPECT_EQ(copy->count, 128);
  EXPECT_NE(copy->curves[0], list->curves[0]);
  // The room is counted from the curves held, 128 + 10 = 138, and not rounded up to a block.
  dglEdgeListReserve(copy, 10);
  EXPECT_EQ(copy->capacity, 138);
  dglEdgeListAdd(copy, line);  // `line` isn't in a list any more
  EXPECT_EQ(copy->curves[128], line);

  // Without the face's two edges `line` lives on through `copy` alone, until that is deleted too.
  dglFaceDelete(face);
  dglEdgeListDelete(list);
  EXPECT_EQ(head, nullptr);
  dglEdgeListDelete(copy);
}
