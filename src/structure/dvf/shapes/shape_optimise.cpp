/*
 * Turns the exact geometry of a node's shape into meshes and then removes what the file doesn't
 * need. dvfShapeOptimise runs three stages: dvfShapeTessellate makes triangles, lines and leader
 * meshes, dvfAssemblyGenerateLods derives coarser levels from them, and dvfShapeTidy measures,
 * strips and sorts the result. The output flags of the file decide in each stage what is made or
 * dropped. The order matters, since stripping can remove the exact forms and meshes that earlier
 * steps read. It can also free the shape, so node->shape may be null afterwards.
 */
#include "structure/dvf/shapes/shape_optimise.h"

#include <algorithm>
#include <string>
#include <vector>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/error.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/text/text_stroke.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/file.h"
#include "structure/dvf/levels/lod_generate.h"
#include "structure/dvf/limits.h"
#include "structure/dvf/list.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/markup/markup_stroke.h"
#include "structure/dvf/shapes/datum_appearance.h"
#include "structure/dvf/shapes/face_help.h"
#include "structure/dvf/shapes/finite.h"
#include "structure/dvf/shapes/mass_properties.h"
#include "structure/dvf/shapes/shape_box.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

enum : int32_t { FACES_LOST = 11995, FORM_LOST = 11996 };

// ---- Limits

bool isTessellatedExactly(const dvfShape* shape) {
  // Looks only at the first face in the first container of each body's first level. This runs
  // before any triangles are made here, so a face with both a surface and triangles shows that the
  // triangles came with the shape.
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    const dvfContainer* container = body->lods ? body->lods->containers : nullptr;
    const dglFace* face = container ? container->faces : nullptr;
    if (face && face->surface && face->tessellation) return true;
  }
  return false;
}

// ---- Exact geometry

bool getHelp(dglFace* face) {
  // Without a registered function this returns false, and the callers then count the face as lost
  // or failed.
  return dvfFaceHelper.divide && dvfFaceHelper.divide(dvfFaceHelper.data, face);
}

// The messages print the name with %s, which must not get a null pointer.
const char* nameOf(const dvfAssembly* node) { return node->name ? node->name : ""; }

// Checks the exact surfaces of all faces. A face with a faulty one keeps only its triangles. If it
// has no triangles either, it is deleted. Returns the number of deleted faces.
int checkFaces(const dvfFile* file, dvfAssembly* node) {
  int lost = 0;
  dvfForEachContainer(node->shape, [&](dvfContainer* container) {
    // `next` is read first because the face may be deleted in this round.
    for (dglFace *face = container->faces, *next; face; face = next) {
      next = face->next;
      dpgDriver.progressUpdate();
      if (!face->surface || dglFaceCheck(face, file->limits) >= 0) continue;
      // The helper is asked only if the face has no triangles. If it succeeds, the face survives
      // without its surface.
      if (face->tessellation || getHelp(face)) {
        // The message appears only if exact forms were meant for the file. Otherwise the surface
        // would be stripped later anyway.
        if (file->outputFlags & DVF_OUTPUT_ANALYTICAL) {
          const char* id = dpgAttrListGetId(&face->attributes);
          dpgError(FORM_LOST, 1,
                   "Face %s of [%s] keeps its triangles alone: its exact form is wrong\n",
                   id ? id : "", nameOf(node));
        }
        dvfFaceDropSurface(face);
      } else {
        dglFaceDelete(face);
        lost++;
      }
    }
  });
  return lost;
}

void tessellateCurves(const dglSettings& limits, dvfShape* shape, dvfContainer* container) {
  // Serves curve arrays and edge lists alike, since both have `curves` and `count`. Lines of an
  // array take its appearance, while edges get none of their own.
  const auto tessellate = [&](auto* list, dappAppearance* appearance) {
    dpgDriver.progressUpdate();
    for (int32_t i = 0; i < list->count; i++) {
      dglMSCurveBuildTessellation(shape->octree, appearance, list->curves[i], limits);
    }
  };
  for (dvfCurveArray* array = container->curveArrays; array; array = array->next) {
    tessellate(array, array->appearance);
  }
  for (dglEdgeList* list = container->edgeLists; list; list = list->next) {
    tessellate(list, nullptr);
  }
}

// Makes triangles for all exact faces of a shape, and lines for its exact curves. Returns the
// number of faces for which that failed.
int tessellate(dvfFile* file, dvfAssembly* node) {
  int failed = 0;
  dvfForEachContainer(node->shape, [&](dvfContainer* container) {
    if (file->outputFlags & DVF_OUTPUT_TESSELLATION) {
      tessellateCurves(file->limits, node->shape, container);
    }
    for (dglFace* face = container->faces; face; face = face->next) {
      dpgDriver.progressUpdate();
      // Faces without a surface have nothing to divide and don't count as failed.
      if (!face->surface) continue;
      if (file->outputFlags & DVF_OUTPUT_TESSELLATION) {
        // Adds 1 only if both attempts fail. The helper is called only after the first attempt
        // returned false.
        failed += !dvfFaceTessellateForOutput(file, node, face) && !getHelp(face);
      }
      if (file->outputFlags & DVF_OUTPUT_ANALYTICAL) {
        dglFaceSetSurfacePSRange(face, file->limits.tolerance);
      }
    }
  });
  return failed;
}

// Deletes the edges of faces. This must happen before levels of detail are made. Otherwise far
// levels would show edges that near ones don't have.
void dropEdges(dvfShape* shape) {
  // The loop ends only because dglEdgeListDelete takes the list out of its container, which moves
  // container->edgeLists on.
  dvfForEachContainer(shape, [](dvfContainer* container) {
    while (container->edgeLists) dglEdgeListDelete(container->edgeLists);
  });
}

void setSides(const dvfFile* file, dvfShape* shape) {
  for (dvfBody* body = shape->bodies; body; body = body->next) {
    // The branches exclude each other, so a body changes at most once even if both flags are set.
    // Datum bodies keep their kind.
    if (body->kind == DVF_BODY_OTHER && (file->outputFlags & DVF_OUTPUT_SIDED_1)) {
      body->kind = DVF_BODY_SOLID;
    } else if (body->kind == DVF_BODY_SOLID && (file->outputFlags & DVF_OUTPUT_SIDED_2)) {
      body->kind = DVF_BODY_OTHER;
    }
  }
}

// ---- Bounding box

void setBoundingBox(dvfAssembly* node) {
  // A minimum x above the maximum x marks a box that is still empty. A box that the node already
  // has is kept.
  if (node->boundingBox[0] > node->boundingBox[3])
    dvfShapeGetMeshBox(node->shape, node->boundingBox);
}

// Leaders of annotations point to the meshes of their arrow heads. Clears the pointers to meshes
// that were deleted with their level of detail.
void forgetLostHeads(dvfShape* shape) {
  dvfForEachContainer(shape, [](dvfContainer* container) {
    for (dvfMarkup* markup = container->annotations; markup; markup = markup->next) {
      if (markup->leaderCount) dvfMarkupForgetLostHeads(markup);
    }
  });
}

// Sorts the bodies of a shape: first solids, then other geometry, then datums and annotations.
void orderBodies(dvfShape* shape) {
  const auto rank = [](const dvfBody* body) {
    return body->kind == DVF_BODY_SOLID ? 0 : body->kind == DVF_BODY_OTHER ? 1 : 2;
  };
  std::vector<dvfBody*> bodies;
  for (dvfBody* body = shape->bodies; body; body = body->next) bodies.push_back(body);
  // The sort is stable, so bodies of the same rank keep their order.
  std::stable_sort(bodies.begin(), bodies.end(),
                   [&](const dvfBody* a, const dvfBody* b) { return rank(a) < rank(b); });
  shape->bodies = nullptr;
  // dvfListPush puts a body at the front, so the sorted bodies are pushed from the last to the
  // first. For the order A, B, C the pushes are C, B, A.
  for (auto body = bodies.rbegin(); body != bodies.rend(); body++) {
    dvfListPush(&shape->bodies, *body);
  }
}

}  // namespace

dvfFaceHelp dvfFaceHelper = {};

// The flag is kept with the node, and it is what makes a second call harmless: without it,
// reversing again would bring back the wrong order. Only faces and curve arrays are turned round,
// and what is added after this call isn't sorted in.
void dvfAssemblyRestoreOrder(dvfAssembly* node) {
  if (node->secondFlags & DVF_ASSEMBLY_ORDER_RESTORED) return;
  node->secondFlags |= DVF_ASSEMBLY_ORDER_RESTORED;
  dvfForEachContainer(node->shape, [](dvfContainer* container) {
    container->faces = dvfListReverse(container->faces);
    dvfChainReverse(&container->curveArrays);
  });
}

bool dvfFaceTessellateForOutput(dvfFile* file, dvfAssembly* node, dglFace* face) {
  // Existing triangles count as success and are left alone, so the host's own division wins.
  if (face->tessellation) return true;
  const bool isDatum = face->kind == DVF_FACE_DATUM;
  uint32_t mode = DGL_TESSELLATE_FACETS;
  if (isDatum) {
    mode = DGL_TESSELLATE_OUTLINE;
    if (file->outputFlags & DVF_OUTPUT_DATUM_PLANE_FACE) mode |= DGL_TESSELLATE_FACETS;
  }
  const dotLodSet* set = dglFaceGetTessellation(node->shape->octree, face, file->limits, mode);
  // Ordinary faces are finished here. Only datum planes need the appearances below.
  if (!set || !isDatum) return set != nullptr;
  for (dotGroup* group = set->lods->groups; group; group = group->next) {
    // A group without lines has the filled area and gets the file's appearance for datum faces.
    // The outline takes the face's own appearance if there is one, else that for datum curves.
    if (!group->lines) {
      group->appearance = dvfFileGetDatumFaceAppearance(file);
    } else {
      group->appearance =
          face->appearance ? face->appearance : dvfFileGetDatumCurveAppearance(file);
    }
  }
  return true;
}

void dvfShapeSettleLimits(dvfFile* file, dvfAssembly* node) {
  // This comes before the early return, so the limits of the file are adapted even if the node
  // keeps the triangles it came with.
  if (file->outputFlags & DVF_OUTPUT_SINGLE_SHAPE) dvfAssemblyComputeModelSize(file, node);
  if (isTessellatedExactly(node->shape)) return;
  dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
  // Each limit is settled separately. Values from DVF_LIMIT_UNSET upwards count as unset, and
  // anything smaller was set for this node and stays.
  const auto settle = [](double* limit, double value) {
    if (*limit >= DVF_LIMIT_UNSET) *limit = value;
  };
  settle(&details->maxEdgeLength, file->limits.maxEdgeLength);
  settle(&details->maxEdgeAngle, file->limits.maxEdgeAngle);
  settle(&details->maxChordHeight, file->limits.maxChordHeight);
}

void dvfShapeOptimise(dvfFile* file, dvfAssembly* node) {
  dvfShapeTessellate(file, node);
  dvfAssemblyGenerateLods(file, node);
  dvfShapeTidy(file, node);
}

void dvfShapeDivide(dvfFile* file, dvfAssembly* node) {
  dvfShape* shape = node->shape;
  // This must be first, because a coordinate that isn't finite would spoil the model size and the
  // limits derived from it.
  if (const int count = dvfShapeDropInfinite(shape)) {
    dpgWarning(1, "Left out %d items of [%s] that aren't finite\n", count, nameOf(node));
  }
  // Relative tolerances need the size of the model, which is computed here unless it has been set
  // already.
  if ((file->toleranceFlags & DVF_TOLERANCE_RELATIVE) && !(file->stateFlags & DVF_STATE_SIZE_SET)) {
    dvfAssemblyComputeModelSize(file, node);
  }
  dvfShapeSettleLimits(file, node);
  dvfAssemblyRestoreOrder(node);

  const int lost = checkFaces(file, node);
  // Edges go before the division, so no lines are made for them in vain.
  if (!(file->outputFlags & DVF_OUTPUT_WIREFRAME)) dropEdges(shape);
  // Counts deleted faces and undivided ones together: 2 deleted by checkFaces() and 1 that failed
  // in tessellate() are reported as 3.
  if (const int failed = lost + tessellate(file, node)) {
    dpgError(FACES_LOST, 1, "Faces of [%s] that couldn't be divided into triangles: %d\n",
             nameOf(node), failed);
  }
}

void dvfShapeTessellate(dvfFile* file, dvfAssembly* node) {
  dvfShape* shape = node->shape;
  dvfShapeDivide(file, node);
  if (const std::string letters = dotOctreeFindUndrawable(shape->octree); !letters.empty()) {
    dpgWarning(
        1,
        "Annotations of [%s] are drawn with \"?\" for letters that the font for lines lacks, "
        "such as \"%s\": let the host draw them (useTarnPlanarAnnotTess=1, for notes "
        "useTarnPlanarNoteTess=1)\n",
        nameOf(node), letters.c_str());
  }
  dotOctreeStrokeTexts(shape->octree);
  dvfShapeTagDatums(file, shape);
  // The box is measured from the meshes, so it has to wait until the texts are stroked and
  // dvfShapeTagDatums has made the leaders.
  setBoundingBox(node);
}

void dvfShapeTidy(dvfFile* file, dvfAssembly* node) {
  dvfShape* shape = node->shape;
  forgetLostHeads(shape);
  // The mass properties are computed before dvfShapeStrip takes away geometry.
  if (file->outputFlags & DVF_OUTPUT_MASS_PROPS) dvfAssemblyCalcMassProps(file, node);
  setSides(file, shape);  // only now, because the mass properties depend on what is a solid

  dvfShapeStrip(file, shape);
  if (shape->bodies) {
    // A shape without bodies is kept only if mass properties are wanted and it has some. Otherwise
    // it is freed, and `shape` must not be used after that.
    orderBodies(shape);
  } else if (!(file->outputFlags & DVF_OUTPUT_MASS_PROPS) || !dvfShapeHasMassProperties(shape)) {
    dvfAssemblyDeleteShape(node);
  }
}
