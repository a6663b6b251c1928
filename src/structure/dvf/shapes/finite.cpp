/*
 * Tests the numbers of a shape and takes out what fails, counting each removal. Datums are
 * deleted, while curves and surfaces are only taken off the records that hold them, and mass
 * properties lose their valid flag. Exact geometry is judged by its parameter range and a few
 * sample points, so a bad value between the samples goes unnoticed.
 */
#include "structure/dvf/shapes/finite.h"

#include <array>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

constexpr double kPlaces[] = {0, 0.5, 1};  // places in a range that are tested

// Maps a place from 0 to 1 into the range: for {2, 6}, place 0.5 gives 4.
double at(const double range[2], double place) { return range[0] + place * (range[1] - range[0]); }

// The range is tested first, because the sample parameters are computed from it. A place where
// dglCurveGetPoint returns nonzero has no point to test and doesn't count against the curve.
bool isFinite(const dglCurve* curve) {
  return dvfAreFinite(curve->range) &&
         std::all_of(std::begin(kPlaces), std::end(kPlaces), [=](double place) {
           double point[3];
           return dglCurveGetPoint(curve, at(curve->range, place), point) != 0 ||
                  dvfAreFinite(point);
         });
}

// Tests a grid of 3 by 3 points, which includes the corners and the middle of the range. As with
// curves, places that can't be evaluated are passed over.
bool isFinite(const dglSurface* surface) {
  if (!dvfAreFinite(surface->rangeU, surface->rangeV)) return false;
  for (const double u : kPlaces) {
    for (const double v : kPlaces) {
      const double uv[] = {at(surface->rangeU, u), at(surface->rangeV, v)};
      double point[3];
      if (dglSurfaceGetPoint(surface, uv, point) == 0 && !dvfAreFinite(point)) return false;
    }
  }
  return true;
}

bool isFinite(const dvfPoint* p) { return dvfAreFinite(p->point); }
bool isFinite(const dvfDatumAxis* a) { return dvfAreFinite(a->point, a->axis); }
bool isFinite(const dvfDatumCsys* c) { return dvfAreFinite(c->point, c->axisX, c->axisZ); }

// The overloads of isFinite above choose the test for each kind of datum. `next` is read before
// the datum is freed.
template <class Datum>
int dropDatums(Datum* datum, void (*free)(Datum*)) {
  int count = 0;
  while (datum) {
    Datum* next = datum->next;
    if (!isFinite(datum)) {
      free(datum);
      count++;
    }
    datum = next;
  }
  return count;
}

// Only the exact curve is taken away; the dglMSCurve stays in its list. If the same record is
// reached again through another list, its curve is null and it isn't counted twice.
int dropCurve(dglMSCurve* curve) {
  if (!curve || !curve->curve || isFinite(curve->curve)) return 0;
  dvfMSCurveSetCurve(curve, nullptr);
  return 1;
}

template <class List>
int dropCurves(const List* list) {
  int count = 0;
  for (; list; list = list->next) {
    for (int32_t i = 0; i < list->count; i++) count += dropCurve(list->curves[i]);
  }
  return count;
}

// A bad surface counts as one item, and the curves of the face's edges aren't tested then. They
// are tested one by one only if the surface stays.
int dropExactForm(dglFace* face) {
  if (!face->surface) return 0;
  if (!isFinite(face->surface)) {
    dvfFaceDropSurface(face);
    return 1;
  }
  int count = 0;
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) count += dropCurve(edge->edge);
  }
  return count;
}

int dropMass(dvfMassProperties* mass) {
  // Clears the flag but leaves the number in its field, so readers must look at `valid` first. A
  // value that wasn't valid before isn't counted.
  const auto drop = [mass](uint8_t flag, const auto& values) {
    if (!(mass->valid & flag) || dvfAreFinite(values)) return 0;
    mass->valid &= static_cast<uint8_t>(~flag);
    return 1;
  };
  // dvfAreFinite expects ranges, so single numbers are wrapped in an array.
  return drop(DVF_MASS_AREA, std::array{mass->area}) +
         drop(DVF_MASS_VOLUME, std::array{mass->volume}) +
         drop(DVF_MASS_MASS, std::array{mass->mass}) +
         drop(DVF_MASS_DENSITY, std::array{mass->density}) + drop(DVF_MASS_CENTRE, mass->centre) +
         drop(DVF_MASS_INERTIA, mass->inertia);
}

}  // namespace

int dvfShapeDropInfinite(dvfShape* shape) {
  int count = dropMass(&shape->massProperties);
  dvfForEachContainer(shape, [&count](dvfContainer* container) {
    count += dropDatums(container->points, dvfPointDelete) +
             dropDatums(container->datumAxes, dvfDatumAxisDelete) +
             dropDatums(container->datumCsyses, dvfDatumCsysDelete) +
             dropCurves(container->curveArrays) + dropCurves(container->edgeLists);
    for (dglFace* face = container->faces; face; face = face->next) count += dropExactForm(face);
  });
  return count;
}
