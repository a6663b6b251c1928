// Hands out exact curves and surfaces to the plug-in, as records of the interface, and frees them.
#pragma once

#include "host/standin/geometry/exact_face.h"

namespace host {

ZemCurvedata* handOutCurve(const Curve& curve);
ZemGeomitemdata* handOutCurveItem(const Curve& curve);

ZemSurfacedata* handOutNurbs(const ExactFace& face);
ZemGeomitemdata* handOutFace(const ExactFace& face);

void giveBackCurve(ZemCurvedata* data);
void giveBackSurface(ZemSurfacedata* data);
void giveBackItem(ZemGeomitemdata* data);

}  // namespace host
