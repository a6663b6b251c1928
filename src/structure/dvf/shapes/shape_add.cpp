/*
 * Adds geometry to the shape of a node under the control of the file's context. A record is
 * converted to the units and axes of the file, usually gets the current look, and then goes into a
 * container that is found from the context's body kind, body id, level of detail and container
 * index. Meshes take another path: vertices go straight into the shape's octree, and the
 * triangles, lines and texts that use them go into a group of a face's tessellation. The context
 * is read anew in each call, so changing it between two calls can send the next object to another
 * body, face or group. Vertices must come from the same node as the group that uses them.
 */
#include "structure/dvf/shapes/shape_add.h"

#include <algorithm>
#include <cassert>

#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/edge_style.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/transform.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/polygon.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape.h"

namespace {

dvfShape* shapeOf(dvfAssembly* node) {
  return node->shape ? node->shape : dvfAssemblyCreateShape(node);
}

const dpgAttrList* itemAttributes(const dvfFile* file) {
  return &file->attributeLists[DVF_ATTRIBUTES_ITEM];
}

// Gives a face, a curve, a point or another object the appearance and attributes that the converter
// has set in the structure file for new geometry (geometry_context.h).
template <class T>
void dress(const dvfFile* file, T* record) {
  // The appearance is overwritten, even if the context has none, whereas the attributes are merged
  // into those that the record already has.
  record->appearance = file->context.appearance;
  dpgAttrListMerge(&record->attributes, itemAttributes(file));
}

// Appearances are compared by address. Two separate appearance objects with equal values therefore
// count as different looks.
template <class T>
bool hasCurrentLook(const dvfFile* file, const T* record) {
  return record->appearance == file->context.appearance &&
         dpgAttrListCompare(&record->attributes, itemAttributes(file)) == 0;
}

// A point and a normal, converted from the units and axes of the model to those of the structure
// file.
struct Placed {
  // The point and the normal are converted by different functions, because a normal is only a
  // direction and the scale of the units has no meaning for it. Without a normal, `normal` stays
  // null and is passed on as such.
  Placed(const dvfFile* file, const float modelPoint[3], const float* modelNormal) {
    std::copy_n(modelPoint, 3, point);
    dvfFileScaleVector(file, point);
    if (!modelNormal) return;
    std::copy_n(modelNormal, 3, normalValues);
    dvfFileConvertDirectionF(file, normalValues);
    normal = normalValues;
  }

  float point[3];
  // Points into this same object once a normal is given. So a Placed has to be used where it was
  // constructed, because a copy would still refer to the array of the first one.
  const float* normal = nullptr;

 private:
  float normalValues[3];
};

// Returns whether a mesh belongs to `shape`. Faces and curves mustn't refer to meshes of another
// shape, because they are freed with that shape.
[[maybe_unused]] bool isIn(const dvfShape* shape, const dotLodSet* mesh) {
  // An object without a mesh passes. Otherwise the octree tells which shape the mesh belongs to,
  // since all meshes of a shape share its tree.
  return !mesh || mesh->octree == shape->octree;
}

// Creates the mesh of a face on first use and enters it in the shape's octree at once. A mesh that
// exists is returned without a check, so `face` must belong to this shape.
dotLodSet* tessellationOf(dvfShape* shape, dglFace* face) {
  if (!face->tessellation) {
    face->tessellation = dotLodSetCreate();
    dotOctreeAddLodSet(shape->octree, face->tessellation);
  }
  return face->tessellation;
}

}  // namespace

// Bodies are told apart by their own attribute list, not by the one that dress() merges into
// records. A change of the item attributes alone therefore doesn't lead to another body.
dvfBody* dvfAssemblyGetCurrentBody(dvfFile* file, dvfAssembly* node) {
  return dvfShapeFindBody(shapeOf(node), file->context.bodyKind, file->context.bodyId,
                          &file->attributeLists[DVF_ATTRIBUTES_BODY]);
}

// Goes down from shape to body, level of detail and container. When it returns, node->shape is
// set, and the functions below rely on that when they read the shape without a check.
dvfContainer* dvfAssemblyGetCurrentContainer(dvfFile* file, dvfAssembly* node) {
  dvfBodyLod* lod = dvfBodyGetLod(dvfAssemblyGetCurrentBody(file, node), file->context.lodIndex);
  return dvfBodyLodGetContainer(lod, file->context.containerIndex);
}

// ---- Records

void dvfAssemblyAddFace(dvfFile* file, dvfAssembly* node, dglFace* face) {
  dvfFileConvertFace(file, face);
  dress(file, face);
  dvfContainerAddFace(dvfAssemblyGetCurrentContainer(file, node), face);
  // This check has to come after the container was fetched, because that call may have created the
  // shape.
  assert(isIn(node->shape, face->tessellation));
}

// Takes over all the loops, including refused ones, which are deleted. The caller mustn't use its
// loop pointers afterwards without checking that the face has them. If `surface` is null,
// dvfAssemblyGetCurrentMeshGroup may later choose this face for loose triangles, since it looks
// for a face with the current look and no surface.
dglFace* dvfAssemblyAddFaceWithLoops(dvfFile* file, dvfAssembly* node, dglSurface* surface,
                                     dglLoop* loops) {
  dglFace* face = dglFaceCreate();
  if (surface) dglFaceSetSurface(face, surface);
  while (loops) {
    // The link is read first, because the loop is about to be taken out of its list and may even
    // be deleted.
    dglLoop* next = loops->next;
    dglLoopUnlink(loops);
    dglFaceAddLoop(face, loops);
    if (loops->face != face) dglLoopDelete(loops);  // the face has refused the loop
    loops = next;
  }
  // Surface and loops are attached by now, so the face is complete when it is converted and added.
  dvfAssemblyAddFace(file, node, face);
  return face;
}

dvfCurveArray* dvfAssemblyGetCurveArray(dvfFile* file, dvfAssembly* node) {
  dvfContainer* container = dvfAssemblyGetCurrentContainer(file, node);
  dvfCurveArray* array = dvfContainerFindCurveArray(container, file->context.appearance,
                                                    itemAttributes(file), file->context.lineStyle);
  if (array) return array;
  array = dvfCurveArrayCreate();
  // The new array gets the same three values by which the search above compares: appearance,
  // attributes and line style. So the next call with an unchanged context finds it.
  dress(file, array);
  dvfCurveArraySetStyle(array, file->context.lineStyle);
  dvfContainerAddCurveArray(container, array);
  return array;
}

// The curve itself gets no look, because the array carries it for all its curves. If
// `curve->curve` is null, there is nothing to convert and the record is added as it is.
void dvfAssemblyAddCurve(dvfFile* file, dvfAssembly* node, dglMSCurve* curve) {
  if (curve->curve) dvfFileConvertCurve(file, curve->curve);
  dvfCurveArrayAdd(dvfAssemblyGetCurveArray(file, node), curve);
}

dglEdgeList* dvfAssemblyGetEdgeList(dvfFile* file, dvfAssembly* node) {
  return dvfContainerGetEdgeList(dvfAssemblyGetCurrentContainer(file, node));
}

// Of the context, only the choice of body and container matters here. Appearance, item attributes
// and line style are applied neither to the edge nor to its list.
void dvfAssemblyAddEdge(dvfFile* file, dvfAssembly* node, dglMSCurve* curve) {
  if (curve->curve) dvfFileConvertCurve(file, curve->curve);
  dglEdgeListAdd(dvfAssemblyGetEdgeList(file, node), curve);
}

void dvfAssemblyAddPoint(dvfFile* file, dvfAssembly* node, dvfPoint* point) {
  dvfFileConvertPoint(file, point);
  dress(file, point);
  dvfContainerAddPoint(dvfAssemblyGetCurrentContainer(file, node), point);
}

void dvfAssemblyAddDatumAxis(dvfFile* file, dvfAssembly* node, dvfDatumAxis* axis) {
  dvfFileConvertDatumAxis(file, axis);
  dress(file, axis);
  dvfDatumAxisSetStyle(axis, file->context.lineStyle);
  dvfContainerAddDatumAxis(dvfAssemblyGetCurrentContainer(file, node), axis);
}

void dvfAssemblyAddDatumCsys(dvfFile* file, dvfAssembly* node, dvfDatumCsys* csys) {
  dvfFileConvertDatumCsys(file, csys);
  dress(file, csys);
  dvfContainerAddDatumCsys(dvfAssemblyGetCurrentContainer(file, node), csys);
}

void dvfAssemblyAddAnnotation(dvfFile* file, dvfAssembly* node, dvfMarkup* annotation) {
  dvfFileConvertMarkup(file, annotation);
  // Only the attributes are merged. The context's appearance isn't applied to annotations, which
  // is why dress() isn't used.
  dpgAttrListMerge(&annotation->attributes, itemAttributes(file));
  dvfContainerAddAnnotation(dvfAssemblyGetCurrentContainer(file, node), annotation);
  assert(dvfMarkupDrawType(annotation) == DVF_MARKUP_FLOATING ||
         isIn(node->shape, annotation->lodSet));
}

// ---- Meshes

dotVertex* dvfAssemblyAddVertex(dvfFile* file, dvfAssembly* node, uint32_t mask,
                                const float point[3], const float* normal, const float* colour,
                                const float* texture) {
  dotOctree* octree = shapeOf(node)->octree;
  const Placed placed(file, point, normal);
  // Only the low eight bits of the mask are kept, so 0x101 has the same effect as 0x1.
  const uint8_t format = static_cast<uint8_t>(mask);
  uint32_t bad = 0;
  dotVertex* vertex =
      dotOctreeAddVertexEx(octree, format, placed.point, placed.normal, colour, texture, &bad);
  // Points that aren't finite are usually left out. But a structure file that dvfFileInitSimple has
  // created takes shapes exactly as they are, so there such points are kept.
  if (bad && (file->optionFlags & DVF_OPTION_BORROWED_RECIPE)) {
    vertex = dotOctreeAddLooseVertex(octree, format, placed.point, placed.normal, colour, texture);
  }
  return vertex;
}

dotVertex* dvfAssemblyAddVertexEx(dvfFile* file, dvfAssembly* node, uint32_t mask,
                                  const float point[3], const float* normal, const float* colour,
                                  const float* texture, const float* extra) {
  const Placed placed(file, point, normal);
  return dotOctreeAddVertexFull(shapeOf(node)->octree, static_cast<uint8_t>(mask), placed.point,
                                placed.normal, colour, texture, extra);
}

dotGroup* dvfAssemblyGetFaceGroup(dvfFile* file, dvfAssembly* node, dglFace* face) {
  dotLodSet* set = tessellationOf(shapeOf(node), face);
  // The range from 0 to no far limit makes the mesh visible at any distance. The group depends on
  // the normal mode too, so switching that mode between two triangles puts them into different
  // groups of the same face.
  return dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr),
                        file->context.appearance, file->context.normalMode);
}

// Two calls with the same distances can share a level of detail, but each gets a group of its own.
// The group is filled in by hand here, because dotLodGetGroup could return one that exists.
dotGroup* dvfAssemblyAddFaceLodGroup(dvfFile* file, dvfAssembly* node, dglFace* face,
                                     float nearDistance, float farDistance) {
  dotLodSet* set = tessellationOf(shapeOf(node), face);
  dotGroup* group = dotGroupCreate();
  group->appearance = file->context.appearance;
  group->kind = file->context.normalMode;
  dotLodAddGroup(dotLodSetFindOrAddLod(set, nearDistance, farDistance, nullptr), group);
  return group;
}

// Faces with an exact surface are passed over, so that loose triangles don't end up in the mesh of
// such a surface. The search through the container's faces is repeated for each object added by
// the functions below.
dotGroup* dvfAssemblyGetCurrentMeshGroup(dvfFile* file, dvfAssembly* node) {
  dvfContainer* container = dvfAssemblyGetCurrentContainer(file, node);
  dglFace* face = container->faces;
  while (face && (face->surface || !hasCurrentLook(file, face))) face = face->next;
  if (!face) {
    face = dglFaceCreate();
    // Without the look, the next call wouldn't recognise this face and would create another one.
    dress(file, face);
    dvfContainerAddFace(container, face);
  }
  return dvfAssemblyGetFaceGroup(file, node, face);
}

int dvfAssemblyAddMeshPoint(dvfFile* file, dvfAssembly* node, dotVertex* vertex) {
  // The group must be fetched first, because this may create the shape whose octree the next line
  // reads. The same order holds in the functions below.
  dotGroup* group = dvfAssemblyGetCurrentMeshGroup(file, node);
  return dotGroupAddPoint(node->shape->octree, group, vertex) ? 0 : -1;
}

int dvfAssemblyAddMeshLine(dvfFile* file, dvfAssembly* node, dotVertex* const vertices[2]) {
  dotGroup* group = dvfAssemblyGetCurrentMeshGroup(file, node);
  return dotGroupAddLine(node->shape->octree, group, vertices[0], vertices[1]) ? 0 : -1;
}

int dvfAssemblyAddMeshTriangle(dvfFile* file, dvfAssembly* node, dotVertex* const vertices[3]) {
  dotGroup* group = dvfAssemblyGetCurrentMeshGroup(file, node);
  return dotGroupAddTriangle(node->shape->octree, group, vertices[0], vertices[1], vertices[2])
             ? 0
             : -1;
}

int dvfAssemblyAddMeshPolyline(dvfFile* file, dvfAssembly* node, int32_t count,
                               dotVertex* const* vertices) {
  dotGroup* group = dvfAssemblyGetCurrentMeshGroup(file, node);
  dotGroupAddPolyline(node->shape->octree, group, count, vertices);
  return 0;
}

int dvfAssemblyAddMeshTrifan(dvfFile* file, dvfAssembly* node, int32_t count,
                             dotVertex* const* vertices) {
  dotGroup* group = dvfAssemblyGetCurrentMeshGroup(file, node);
  dotGroupAddTrifan(node->shape->octree, group, count, vertices);
  return 0;
}

int dvfAssemblyAddMeshTristrip(dvfFile* file, dvfAssembly* node, int32_t count,
                               dotVertex* const* vertices) {
  dotGroup* group = dvfAssemblyGetCurrentMeshGroup(file, node);
  dotGroupAddTristrip(node->shape->octree, group, count, vertices);
  return 0;
}

int dvfAssemblyAddMeshPolygon(dvfFile* file, dvfAssembly* node, int32_t count,
                              dotVertex* const* vertices) {
  dotGroup* group = dvfAssemblyGetCurrentMeshGroup(file, node);
  // The new triangles aren't in the strips and fans that were made from the group's triangles
  // before. So the strips and fans are deleted.
  dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES);
  // The strips and fans are already gone at this point, even if the polygon then can't be cut and
  // -1 is returned.
  return dotPolygonTriangulate(node->shape->octree, 0, group, count, vertices, nullptr, nullptr,
                               nullptr);
}

dotText* dvfAssemblyAddMeshText(dvfFile* file, dvfAssembly* node, dotVertex* vertex,
                                const float widthAxis[3], const float heightAxis[3],
                                const char* text) {
  dotGroup* group = dvfAssemblyGetCurrentMeshGroup(file, node);
  // The axes are converted like points, not like normals, because their lengths give the size of
  // the text. With a scale of 0.001, an axis of length 5 becomes 0.005 long.
  const Placed width(file, widthAxis, nullptr);
  const Placed height(file, heightAxis, nullptr);
  return dotGroupAddText(node->shape->octree, group, vertex, width.point, height.point, text);
}
