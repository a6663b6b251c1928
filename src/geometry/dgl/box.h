// Bounding boxes of exact geometry.
//
// A box is six numbers: the minimum x, y, z, then the maximum x, y, z. Begin with dglBoxClear,
// which makes an empty box (minimum above maximum). All other functions widen the given box. Those
// that return an int return 0 when they have added the shape, else -1.
//
// `mode` chooses how closely a shape is measured; structure/dvf/shapes/shape_box.h takes the same
// values.
#pragma once

#include <cstdint>

struct dglCurve;
struct dglFace;
struct dglLoop;
struct dglMSCurve;
struct dglSurface;
struct dnrbControlPolygon;
struct dnrbCurve;

enum dglBoxMode : uint32_t {
  DGL_BOX_MIDDLE = 0,      // the middle point of each curve or surface
  DGL_BOX_ENDS = 0x1,      // also the ends of curves and the corners of surfaces
  DGL_BOX_CONICS = 0x2,    // as DGL_BOX_ENDS, but circles and ellipses exactly
  DGL_BOX_QUARTERS = 0x8,  // curves at their ends, quarters and middle
  DGL_BOX_EXACT = 0x10,    // a box that encloses the whole curve
  DGL_BOX_SAMPLES = 0xff,  // mask: any bit that asks for more than the middle
};

void dglBoxClear(double box[6]);
void dglBoxAddPoint(double box[6], const double point[3]);

int dglCurveGetBoundingBox(const dglCurve* curve, uint32_t mode, double box[6]);
// Widens the box by a curve; this is another name of dglCurveGetBoundingBox. `mode` (DGL_BOX_...)
// chooses how closely the curve is measured. Returns 0, or -1 on failure.
int dglCurveGetBox(const dglCurve* curve, uint32_t mode, double box[6]);
int dglMSCurveAddBox(const dglMSCurve* msCurve, uint32_t mode, double box[6]);

// Widens the box by the middle point of the surface. Also adds the surface's four corners, unless
// `mode` is DGL_BOX_MIDDLE. Returns 0, or -1 when a point can't be computed.
int dglSurfaceAddToBox(const dglSurface* surface, uint32_t mode, double box[6]);

// Widens the box by the edges of the loop: each by its curve in space or, without one, by the
// surface points along its parameter curve. `mode` (DGL_BOX_...) chooses how closely they are
// measured. Returns 0, or -1 when no edge could be added.
int dglLoopAddToBox(const dglFace* face, const dglLoop* loop, uint32_t mode, double box[6]);
int dglLoopAddBox(const dglLoop* loop, uint32_t mode, double box[6]);

// Widens the box by the loops of the face or, when they add nothing, by its surface. `mode`
// (DGL_BOX_...) chooses how closely they are measured. Returns 0, or -1 when the surface can't be
// measured either.
int dglFaceAddBox(const dglFace* face, uint32_t mode, double box[6]);

// ---- By kind of curve, over its range

int dglBoxAddArc(const dglCurve* curve, double box[6]);  // circles and ellipses
int dglBoxAddLineCurve(const dglCurve* curve, double box[6]);
int dglBoxAddPointList(const dglCurve* curve, double box[6]);
int dglPointCurveAddBox(const dglCurve* curve, double box[6]);
int dglCompositeCurveCheckBoxes(const dglCurve* curve, double box[6]);

// Widens the box by all control points of the curve. They enclose the curve but may lie far away
// from it, so the box may be much too large. Always returns 0.
int dglBoxAddNurbCurve(const dnrbCurve* curve, double box[6]);
void dglBoxAddControlPolygon(const dnrbControlPolygon* polygon, double box[6]);
