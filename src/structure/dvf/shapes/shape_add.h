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
// These functions add an object to the shape of the node, which then owns it. The object keeps its
// place. To move it, transform it first (geometry/dgl/transform.h).

void dvfAssemblyAddFace(dvfFile* file, dvfAssembly* node, dglFace* face);

// Creates a face and adds it to the node's shape. `surface` is its exact surface, and `loops` are
// the first of its borders and those linked to it. Both may be null.
dglFace* dvfAssemblyAddFaceWithLoops(dvfFile* file, dvfAssembly* node, dglSurface* surface,
                                     dglLoop* loops);

// dvfAssemblyAddCurve adds a curve that doesn't belong to a face. Such curves are stored in arrays
// of curves that look alike. This one goes to the array with the appearance, attributes and line
// style that are set in `file` for new geometry (geometry_context.h). dvfAssemblyAddEdge adds a
// curve that is an edge of faces.
void dvfAssemblyAddCurve(dvfFile* file, dvfAssembly* node, dglMSCurve* curve);
void dvfAssemblyAddEdge(dvfFile* file, dvfAssembly* node, dglMSCurve* curve);
dvfCurveArray* dvfAssemblyGetCurveArray(dvfFile* file, dvfAssembly* node);
dglEdgeList* dvfAssemblyGetEdgeList(dvfFile* file, dvfAssembly* node);

void dvfAssemblyAddPoint(dvfFile* file, dvfAssembly* node, dvfPoint* point);
void dvfAssemblyAddDatumAxis(dvfFile* file, dvfAssembly* node, dvfDatumAxis* axis);
void dvfAssemblyAddDatumCsys(dvfFile* file, dvfAssembly* node, dvfDatumCsys* csys);

void dvfAssemblyAddAnnotation(dvfFile* file, dvfAssembly* node, dvfMarkup* annotation);

// Returns the first annotation of the node's shape with this id, or null if there is none.
dvfMarkup* dvfAssemblyFindAnnotationById(const dvfAssembly* node, const char* id);

// ---- Meshes, for example a triangle with normals:
//
//   file->context.normalMode = 1;
//   dotVertex* corners[3];
//   corners[0] = dvfAssemblyAddVertex(file, node, 1, point, normal, nullptr, nullptr);
//   ...
//   dvfAssemblyAddMeshTriangle(file, node, corners);

// Returns a vertex for triangles, lines and points of the shape. If there is an equal vertex, that
// one is returned. `mask` says which values are given: normal (0x1), colour (0x2, four floats) and
// texture coordinate (0x4). Returns null for a point that isn't finite.
dotVertex* dvfAssemblyAddVertex(dvfFile* file, dvfAssembly* node, uint32_t mask,
                                const float point[3], const float* normal, const float* colour,
                                const float* texture);
dotVertex* dvfAssemblyAddVertexEx(dvfFile* file, dvfAssembly* node, uint32_t mask,
                                  const float point[3], const float* normal, const float* colour,
                                  const float* texture, const float* extra);

// Returns the group of triangles and lines to which the functions below add. It belongs to the face
// with the appearance and attributes that are set in `file` for new geometry (geometry_context.h).
// Both are created if they don't exist yet.
dotGroup* dvfAssemblyGetCurrentMeshGroup(dvfFile* file, dvfAssembly* node);

// dvfAssemblyGetFaceGroup returns the group of triangles and lines that belongs to `face` and has
// the appearance in file->context. dvfAssemblyAddFaceLodGroup always adds a new group. This one is
// shown while the viewer is between `nearDistance` and `farDistance`, in metres, away from it.
dotGroup* dvfAssemblyGetFaceGroup(dvfFile* file, dvfAssembly* node, dglFace* face);
dotGroup* dvfAssemblyAddFaceLodGroup(dvfFile* file, dvfAssembly* node, dglFace* face,
                                     float nearDistance, float farDistance);

// These functions add a point, a line or a triangle to the current mesh group, that of the face
// with the appearance and attributes that are set in `file` now. They return 0 on success, and -1
// if nothing was added, for example because two corners of a triangle are at the same place.
int dvfAssemblyAddMeshPoint(dvfFile* file, dvfAssembly* node, dotVertex* vertex);
int dvfAssemblyAddMeshLine(dvfFile* file, dvfAssembly* node, dotVertex* const vertices[2]);
int dvfAssemblyAddMeshTriangle(dvfFile* file, dvfAssembly* node, dotVertex* const vertices[3]);

// These functions add a polyline, or a fan or strip of triangles, to the current mesh group, that
// of the face with the appearance and attributes that are set in `file` now. Lines and triangles
// that make no sense, such as a triangle with two corners at the same place, may be left out. The
// result is always 0.
int dvfAssemblyAddMeshPolyline(dvfFile* file, dvfAssembly* node, int32_t count,
                               dotVertex* const* vertices);
int dvfAssemblyAddMeshTrifan(dvfFile* file, dvfAssembly* node, int32_t count,
                             dotVertex* const* vertices);
int dvfAssemblyAddMeshTristrip(dvfFile* file, dvfAssembly* node, int32_t count,
                               dotVertex* const* vertices);

// Adds a polygon, cut into triangles, to the current mesh group, that of the face with the
// appearance and attributes that are set in `file` now. The polygon must be plane and without
// holes, and its corners must be counter-clockwise when seen from outside. Returns 0 on success and
// -1 if it can't be cut into triangles.
int dvfAssemblyAddMeshPolygon(dvfFile* file, dvfAssembly* node, int32_t count,
                              dotVertex* const* vertices);

// Adds a text to the current mesh group, that of the face with the appearance and attributes that
// are set in `file` now. The position of the text is that of `vertex`. `widthAxis` and `heightAxis`
// give its directions and, by their lengths, its size.
dotText* dvfAssemblyAddMeshText(dvfFile* file, dvfAssembly* node, dotVertex* vertex,
                                const float widthAxis[3], const float heightAxis[3],
                                const char* text);
