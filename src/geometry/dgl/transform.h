// Scales or transforms exact geometry in place.
//
// Faces and edges share curves and surfaces, and `mask` prevents a second change in the same pass:
// a curve or surface whose flags have a bit of the mask (such as DGL_PASS_UNITS) is skipped; any
// other is changed and gets the bits. With a mask of 0, it is always changed and gets no bits. The
// triangles of a face are never changed.
//
// Placing a model needs such a mask, since two faces share the curve of an edge, and an edge list
// may contain the curve too. DGL_PASS_PLACEMENT comes before DGL_PASS_UNITS, which runs when a
// record is added to a shape:
//
//   dglCurveTransform(curve, placement, DGL_PASS_PLACEMENT);  // of an edge, as soon as it is made
//   dglFaceTransform(face, placement, DGL_PASS_PLACEMENT);    // before the face is added
#pragma once

#include <cstdint>

struct dglCurve;
struct dglEdge;
struct dglFace;
struct dglLoop;
struct dglMSCurve;
struct dglSurface;

void dglCurveScale(dglCurve* curve, double scale, uint32_t mask);
void dglCurveTransform(dglCurve* curve, const double matrix[16], uint32_t mask);

void dglSurfaceScale(dglSurface* surface, double scale, uint32_t mask);
uint32_t dglSurfaceTransform(dglSurface* surface, const double matrix[16], uint32_t mask);

// Scale or transform the exact curves in space of one edge, of all edges of a loop, or of a
// dglMSCurve (a curve that several edges can use). Curves in a parameter plane are unchanged. A
// shared curve must be changed only once: a curve whose flags already have a bit of `mask` is left
// out, and all others get these bits.
void dglEdgeScale(dglEdge* edge, double scale, uint32_t mask);
void dglEdgeTransform(dglEdge* edge, const double matrix[16], uint32_t mask);
void dglLoopScale(dglLoop* loop, double scale, uint32_t mask);
void dglLoopTransform(dglLoop* loop, const double matrix[16], uint32_t mask);
void dglMSCurveScale(dglMSCurve* msCurve, double scale, uint32_t mask);
void dglMSCurveTransform(dglMSCurve* msCurve, const double matrix[16], uint32_t mask);

// Scale or transform a face: both of its surfaces, and the curves in space of all edges. When the
// transform mirrors, the loops are reversed too, so that the face keeps its outward side. Faces can
// share surfaces and curves, which must be changed only once: those whose flags already have a bit
// of `mask` are left out, and all others get these bits.
void dglFaceScale(dglFace* face, double scale, uint32_t mask);
void dglFaceTransform(dglFace* face, const double matrix[16], uint32_t mask);

// Transform curves in the parameter plane of a surface: a single curve, or those of a face's edges.
// `matrix` is a linear map from the old u and v to the new ones (spaces/parameter_map.h).
void dglPSCurveTransform(dglCurve* curve, const double matrix[16]);
void dglFaceTransformPSCurves(dglFace* face, const double matrix[16]);

// Scale or transform a datum, a reference point, axis or plane of the model. It is given by its
// fields, since another library defines its type. When bit 0 of `flags` is set, the length of the
// axes grows with the model; otherwise it is unchanged. The bits of `mask` mark what was already
// changed: nothing happens if `flags` has one of them; otherwise it gets them all.
void dglPointScale(double point[3], uint32_t* flags, double scale, uint32_t mask);
void dglPointTransform(double point[3], uint32_t* flags, const double matrix[16], uint32_t mask);
void dglDatumAxisScale(double point[3], double axis[3], uint32_t* flags, double scale,
                       uint32_t mask);
void dglDatumAxisTransform(double point[3], double axis[3], uint32_t* flags,
                           const double matrix[16], uint32_t mask);
void dglDatumCsysScale(double point[3], double axisX[3], double axisZ[3], uint32_t* flags,
                       double scale, uint32_t mask);
void dglDatumCsysTransform(double point[3], double axisX[3], double axisZ[3], uint32_t* flags,
                           const double matrix[16], uint32_t mask);
