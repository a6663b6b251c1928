// Passes that scale or move exact geometry in place.
//
// Geometry is shared, so a pass marks what it has done: with a mask (DGL_PASS_UNITS), a record that
// carries one of its bits is left alone, and gets them otherwise. A mask of 0 always works and
// marks nothing. The triangles of a face aren't touched.
//
// Placing a model is such a pass, since two faces share the curve of an edge, and an edge list may
// have it too. It comes before the one for units, which runs when a record is added to a shape:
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

// The exact curves in space, where there are any.
void dglEdgeScale(dglEdge* edge, double scale, uint32_t mask);
void dglEdgeTransform(dglEdge* edge, const double matrix[16], uint32_t mask);
void dglLoopScale(dglLoop* loop, double scale, uint32_t mask);
void dglLoopTransform(dglLoop* loop, const double matrix[16], uint32_t mask);
void dglMSCurveScale(dglMSCurve* msCurve, double scale, uint32_t mask);
void dglMSCurveTransform(dglMSCurve* msCurve, const double matrix[16], uint32_t mask);

// Both surfaces and the curves of all edges. In a mirror the loops are turned round too, so that
// the face keeps its outward side.
void dglFaceScale(dglFace* face, double scale, uint32_t mask);
void dglFaceTransform(dglFace* face, const double matrix[16], uint32_t mask);

// Curves in the parameters of a surface, by a map of the parameter plane (parameter_map.h).
void dglPSCurveTransform(dglCurve* curve, const double matrix[16]);
void dglFaceTransformPSCurves(dglFace* face, const double matrix[16]);

// Datums belong to the structure model, which passes their fields. With bit 0 of `flags` the axes
// have a length that grows with the model; otherwise they keep theirs.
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
