// Adds geometry to a node, as converters need it. First set the file's context (appearance, body
// kind, attributes; geometry_context.h), then add. Shape, body and container are created on first
// use.
//
// Points are given in the units and axes of the model and stored in those of the file. A record is
// converted when it is added for the first time.
#pragma once

#include <cstdint>

struct dglEdgeList;
struct dglFace;
struct dglLoop;
struct dglMSCurve;
struct dglSurface;
struct dotGroup;
struct dotText;
struct dotVertex;
struct dvfAssembly;
struct dvfBody;
struct dvfContainer;
struct dvfCurveArray;
struct dvfDatumAxis;
struct dvfDatumCsys;
struct dvfFile;
struct dvfMarkup;
struct dvfPoint;

dvfBody* dvfAssemblyGetCurrentBody(dvfFile* file, dvfAssembly* node);
dvfContainer* dvfAssemblyGetCurrentContainer(dvfFile* file, dvfAssembly* node);

// ---- Records
//
// The node then owns the record. Geometry of a model that has a placement must be transformed
// before it is added (geometry/dgl/transform.h).

void dvfAssemblyAddFace(dvfFile* file, dvfAssembly* node, dglFace* face);

// Adds a new face with a surface and a chain of loops. Both may be null.
dglFace* dvfAssemblyAddFaceWithLoops(dvfFile* file, dvfAssembly* node, dglSurface* surface,
                                     dglLoop* loops);

// dvfAssemblyAddCurve adds a free-standing curve to the array with the current appearance,
// attributes and line style. dvfAssemblyAddEdge adds an edge to the edge list.
void dvfAssemblyAddCurve(dvfFile* file, dvfAssembly* node, dglMSCurve* curve);
void dvfAssemblyAddEdge(dvfFile* file, dvfAssembly* node, dglMSCurve* curve);
dvfCurveArray* dvfAssemblyGetCurveArray(dvfFile* file, dvfAssembly* node);
dglEdgeList* dvfAssemblyGetEdgeList(dvfFile* file, dvfAssembly* node);

void dvfAssemblyAddPoint(dvfFile* file, dvfAssembly* node, dvfPoint* point);
void dvfAssemblyAddDatumAxis(dvfFile* file, dvfAssembly* node, dvfDatumAxis* axis);
void dvfAssemblyAddDatumCsys(dvfFile* file, dvfAssembly* node, dvfDatumCsys* csys);

void dvfAssemblyAddAnnotation(dvfFile* file, dvfAssembly* node, dvfMarkup* annotation);

// Returns the first annotation with this id, or null.
dvfMarkup* dvfAssemblyFindAnnotationById(const dvfAssembly* node, const char* id);

// ---- Meshes
//
//   file->context.normalMode = 1;
//   dotVertex* corners[3];
//   corners[0] = dvfAssemblyAddVertex(file, node, 1, point, normal, nullptr, nullptr);
//   ...
//   dvfAssemblyAddMeshTriangle(file, node, corners);

// Returns a vertex of the shape; equal vertices are shared. `mask` says which values are given:
// normal (0x1), colour (0x2, four floats) and texture coordinate (0x4). Returns null for a point
// that isn't finite.
dotVertex* dvfAssemblyAddVertex(dvfFile* file, dvfAssembly* node, uint32_t mask,
                                const float point[3], const float* normal, const float* colour,
                                const float* texture);
dotVertex* dvfAssemblyAddVertexEx(dvfFile* file, dvfAssembly* node, uint32_t mask,
                                  const float point[3], const float* normal, const float* colour,
                                  const float* texture, const float* extra);

// Returns the mesh group with the current appearance, in the face with the current appearance and
// attributes. Both are created on first use.
dotGroup* dvfAssemblyGetCurrentMeshGroup(dvfFile* file, dvfAssembly* node);

// dvfAssemblyGetFaceGroup returns the group of `face` with the current appearance.
// dvfAssemblyAddFaceLodGroup always adds a new group, in the level of detail for the given
// distances.
dotGroup* dvfAssemblyGetFaceGroup(dvfFile* file, dvfAssembly* node, dglFace* face);
dotGroup* dvfAssemblyAddFaceLodGroup(dvfFile* file, dvfAssembly* node, dglFace* face,
                                     float nearDistance, float farDistance);

// These functions add to the current mesh group. They return 0 on success and -1 if the element is
// refused, such as a triangle with two corners at the same place.
int dvfAssemblyAddMeshPoint(dvfFile* file, dvfAssembly* node, dotVertex* vertex);
int dvfAssemblyAddMeshLine(dvfFile* file, dvfAssembly* node, dotVertex* const vertices[2]);
int dvfAssemblyAddMeshTriangle(dvfFile* file, dvfAssembly* node, dotVertex* const vertices[3]);

// These functions add to the current mesh group. They always return 0, even if parts of the element
// were refused.
int dvfAssemblyAddMeshPolyline(dvfFile* file, dvfAssembly* node, int32_t count,
                               dotVertex* const* vertices);
int dvfAssemblyAddMeshTrifan(dvfFile* file, dvfAssembly* node, int32_t count,
                             dotVertex* const* vertices);
int dvfAssemblyAddMeshTristrip(dvfFile* file, dvfAssembly* node, int32_t count,
                               dotVertex* const* vertices);

// Adds a plane polygon without holes, counter-clockwise when seen from outside. Returns 0 on
// success and -1 if it can't be cut into triangles.
int dvfAssemblyAddMeshPolygon(dvfFile* file, dvfAssembly* node, int32_t count,
                              dotVertex* const* vertices);

// Adds a text at `vertex`. The axes give the direction and the size of its width and height.
dotText* dvfAssemblyAddMeshText(dvfFile* file, dvfAssembly* node, dotVertex* vertex,
                                const float widthAxis[3], const float heightAxis[3],
                                const char* text);
