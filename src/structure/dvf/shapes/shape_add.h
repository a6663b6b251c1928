// Adding geometry to a node, the way a converter does it: set the file's context (appearance, body
// kind, attributes; geometry_context.h), then add. Shape, body and container are made on first use.
//
// Points are given in the units and axes of the model; they are stored in those of the file. A
// record is converted when it is added first.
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

// ---- Records. The node owns them afterwards. Those of a placed model are placed before they are
// added (geometry/dgl/transform.h).

void dvfAssemblyAddFace(dvfFile* file, dvfAssembly* node, dglFace* face);

// A new face of a surface and a chain of loops; both may be null.
dglFace* dvfAssemblyAddFaceWithLoops(dvfFile* file, dvfAssembly* node, dglSurface* surface,
                                     dglLoop* loops);

// Curves that stand for themselves go to the array of the current look, edges to the edge list.
void dvfAssemblyAddCurve(dvfFile* file, dvfAssembly* node, dglMSCurve* curve);
void dvfAssemblyAddEdge(dvfFile* file, dvfAssembly* node, dglMSCurve* curve);
dvfCurveArray* dvfAssemblyGetCurveArray(dvfFile* file, dvfAssembly* node);
dglEdgeList* dvfAssemblyGetEdgeList(dvfFile* file, dvfAssembly* node);

void dvfAssemblyAddPoint(dvfFile* file, dvfAssembly* node, dvfPoint* point);
void dvfAssemblyAddDatumAxis(dvfFile* file, dvfAssembly* node, dvfDatumAxis* axis);
void dvfAssemblyAddDatumCsys(dvfFile* file, dvfAssembly* node, dvfDatumCsys* csys);

void dvfAssemblyAddAnnotation(dvfFile* file, dvfAssembly* node, dvfMarkup* annotation);

// The first one with this id; null when there is none.
dvfMarkup* dvfAssemblyFindAnnotationById(const dvfAssembly* node, const char* id);

// ---- Meshes
//
//   file->context.normalMode = 1;
//   dotVertex* corners[3];
//   corners[0] = dvfAssemblyAddVertex(file, node, 1, point, normal, nullptr, nullptr);
//   ...
//   dvfAssemblyAddMeshTriangle(file, node, corners);

// A vertex of the shape, shared with an equal one. `mask` tells which of normal (0x1), colour (0x2,
// four floats) and texture coordinate (0x4) are given. Null for a point that isn't finite.
dotVertex* dvfAssemblyAddVertex(dvfFile* file, dvfAssembly* node, uint32_t mask,
                                const float point[3], const float* normal, const float* colour,
                                const float* texture);
dotVertex* dvfAssemblyAddVertexEx(dvfFile* file, dvfAssembly* node, uint32_t mask,
                                  const float point[3], const float* normal, const float* colour,
                                  const float* texture, const float* extra);

// The group of the current look in the face of the current look.
dotGroup* dvfAssemblyGetCurrentMeshGroup(dvfFile* file, dvfAssembly* node);

// The group of the current look in `face`; with distances a new one, in the level for them.
dotGroup* dvfAssemblyGetFaceGroup(dvfFile* file, dvfAssembly* node, dglFace* face);
dotGroup* dvfAssemblyAddFaceLodGroup(dvfFile* file, dvfAssembly* node, dglFace* face,
                                     float nearDistance, float farDistance);

// Into the current mesh group. 0 when done; -1 when refused, such as a triangle with two corners at
// one place.
int dvfAssemblyAddMeshPoint(dvfFile* file, dvfAssembly* node, dotVertex* vertex);
int dvfAssemblyAddMeshLine(dvfFile* file, dvfAssembly* node, dotVertex* const vertices[2]);
int dvfAssemblyAddMeshTriangle(dvfFile* file, dvfAssembly* node, dotVertex* const vertices[3]);

// Likewise, but 0 also when single pieces of them were refused.
int dvfAssemblyAddMeshPolyline(dvfFile* file, dvfAssembly* node, int32_t count,
                               dotVertex* const* vertices);
int dvfAssemblyAddMeshTrifan(dvfFile* file, dvfAssembly* node, int32_t count,
                             dotVertex* const* vertices);
int dvfAssemblyAddMeshTristrip(dvfFile* file, dvfAssembly* node, int32_t count,
                               dotVertex* const* vertices);

// A plane polygon, counter-clockwise seen from outside, without holes. 0, or -1 for one that can't be
// cut into triangles.
int dvfAssemblyAddMeshPolygon(dvfFile* file, dvfAssembly* node, int32_t count,
                              dotVertex* const* vertices);

// A text at `vertex`; the axes give direction and size of its width and height.
dotText* dvfAssemblyAddMeshText(dvfFile* file, dvfAssembly* node, dotVertex* vertex,
                                const float widthAxis[3], const float heightAxis[3],
                                const char* text);
