// Bounding boxes of exact geometry.
//
// Boxes are the minimum x, y, z and the maximum x, y, z; an empty one has its minimum above its
// maximum (dglBoxClear). Everything here only widens the box it is given, and answers 0 when
// something contributed, else -1.
//
// How much is measured is the mode's affair, the same word as in structure/dvf/shapes/shape_box.h.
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
  DGL_BOX_MIDDLE = 0,      // one point of each curve or surface
  DGL_BOX_ENDS = 0x1,      // curves at their ends, surfaces at their corners
  DGL_BOX_CONICS = 0x2,    // the same, and circles and ellipses exactly
  DGL_BOX_QUARTERS = 0x8,  // curves at five places
  DGL_BOX_EXACT = 0x10,    // a box that holds the whole curve
  DGL_BOX_SAMPLES = 0xff,  // any of these: more than the middle
};

void dglBoxClear(double box[6]);
void dglBoxAddPoint(double box[6], const double point[3]);

int dglCurveGetBoundingBox(const dglCurve* curve, uint32_t mode, double box[6]);
int dglCurveGetBox(const dglCurve* curve, uint32_t mode, double box[6]);  // the same
int dglMSCurveAddBox(const dglMSCurve* msCurve, uint32_t mode, double box[6]);

// The surface at the middle and, with any of DGL_BOX_SAMPLES, at the corners of its ranges.
int dglSurfaceAddToBox(const dglSurface* surface, uint32_t mode, double box[6]);

// By the edges: their curves in space, or the surface along their curves in its parameters.
int dglLoopAddToBox(const dglFace* face, const dglLoop* loop, uint32_t mode, double box[6]);
int dglLoopAddBox(const dglLoop* loop, uint32_t mode, double box[6]);

// By the loops, or by the surface where they don't give anything.
int dglFaceAddBox(const dglFace* face, uint32_t mode, double box[6]);

// ---- By kind of curve, over its range

int dglBoxAddArc(const dglCurve* curve, double box[6]);  // circles and ellipses
int dglBoxAddLineCurve(const dglCurve* curve, double box[6]);
int dglBoxAddPointList(const dglCurve* curve, double box[6]);
int dglPointCurveAddBox(const dglCurve* curve, double box[6]);
int dglCompositeCurveCheckBoxes(const dglCurve* curve, double box[6]);

// Control points enclose their curve, but may lie far away from it.
int dglBoxAddNurbCurve(const dnrbCurve* curve, double box[6]);
void dglBoxAddControlPolygon(const dnrbControlPolygon* polygon, double box[6]);
