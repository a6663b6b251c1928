/*
 * Converts a surface of the geometry library into a SurfaceForm, the writer's own description of
 * it. surfaceForm first copies what surfaces of all types have, then chooses by type which
 * structure the untyped data pointer leads to and copies its fields, partly through the helpers.
 * Curves that generate a surface aren't copied: the form has the numbers that the curve table
 * returns for them. A null surface and an unknown type both give a default form, the latter after
 * an error message.
 */
#include "foundation/dpg/error.h"
#include "geometry/dgl/surface.h"
#include "geometry/dnrb/surface.h"
#include "writers/ol/context.h"

namespace ol {
namespace {

constexpr struct {
  dglSurfaceFlag flag;
  uint16_t bit;
} kFlags[] = {{DGL_SURFACE_OFFSET, SurfaceForm::OFFSET},
              {DGL_SURFACE_CLOSED_U, SurfaceForm::WHOLE_U},
              {DGL_SURFACE_CLOSED_V, SurfaceForm::WHOLE_V},
              {DGL_SURFACE_TRIMMED_U, SurfaceForm::RANGE_U},
              {DGL_SURFACE_TRIMMED_V, SurfaceForm::RANGE_V}};

void setFrame(SurfaceForm* form, const dglSurfaceFrame* frame) {
  form->point = std::to_array(frame->point);
  form->axisX = std::to_array(frame->axisX);
  form->axisY = std::to_array(frame->axisY);
  form->axisZ = std::to_array(frame->axisZ);
}

void setNurb(NurbSurface* form, const dnrbSurface* nurb) {
  const dnrbKnotVector *knotsU = nurb->knotsU, *knotsV = nurb->knotsV;
  const dnrbControlNet* net = nurb->net;
  form->rational = nurb->rational;
  form->orderU = static_cast<int32_t>(knotsU->order);
  form->knotsU.assign(knotsU->knots, knotsU->knots + knotsU->knotCount);
  form->orderV = static_cast<int32_t>(knotsV->order);
  form->knotsV.assign(knotsV->knots, knotsV->knots + knotsV->knotCount);
  form->countU = net->controlPointCountU;
  form->countV = net->controlPointCountV;
  // One copy takes the whole net, so all rows must follow each other in memory without gaps,
  // starting with the first. A point has 4 numbers, so a net of 4 by 3 points gives 48.
  const double* first = *net->rows[0];
  form->points.assign(first, first + 4 * static_cast<size_t>(form->countU) * form->countV);
}

// A torus has two sets of axes, so setFrame doesn't fit; the major axes go into the fields that
// setFrame fills for other types.
void setTorus(SurfaceForm* form, const dglSurfaceTorus* torus) {
  form->point = std::to_array(torus->point);
  form->axisX = std::to_array(torus->majorAxisX);
  form->axisY = std::to_array(torus->majorAxisY);
  form->axisZ = std::to_array(torus->majorAxisZ);
  form->minorAxisX = std::to_array(torus->minorAxisX);
  form->minorAxisY = std::to_array(torus->minorAxisY);
  form->minorAxisZ = std::to_array(torus->minorAxisZ);
}

// The cast checks nothing: Data must be the structure that belongs to surface->type.
template <class Data>
const Data* as(const dglSurface* surface) {
  return static_cast<const Data*>(surface->data);
}

// Types of surfaces are converted by a cast, so both enumerations must use the same numbers.
static_assert(SurfaceForm::CONE == int{DGL_SURFACE_CONE} &&
              SurfaceForm::TORUS == int{DGL_SURFACE_TORUS});

}  // namespace

SurfaceForm surfaceForm(CurveTable* curves, const dglSurface* surface) {
  SurfaceForm form;
  if (!surface) return form;
  form.type = surface->type;
  // Flags that aren't in kFlags are dropped here; the reversed normal is handled below, for
  // spheres only.
  for (const auto& [flag, bit] : kFlags) form.flags |= surface->flags & flag ? bit : 0;
  form.offset = surface->offset;
  form.rangeU = std::to_array(surface->rangeU);
  form.rangeV = std::to_array(surface->rangeV);
  switch (surface->type) {
    case DGL_SURFACE_CONE: {
      const auto* cone = as<dglSurfaceCone>(surface);
      setFrame(&form, &cone->frame);
      // The second number is the scale after adding the slope once: a scale of 2 with a slope of
      // -0.5 gives 2 and 1.5.
      form.scaleZ = {cone->scaleZ, cone->scaleZ + cone->slope};
      break;
    }
    case DGL_SURFACE_CYLINDER:
    case DGL_SURFACE_PLANE:
      setFrame(&form, as<dglSurfaceFrame>(surface));
      break;
    case DGL_SURFACE_EXTRUSION: {
      const auto* extrusion = as<dglSurfaceExtrusion>(surface);
      form.direction = std::to_array(extrusion->direction);
      form.curves[0] = curves->numberOf(extrusion->curve);
      break;
    }
    case DGL_SURFACE_NURB:
      setNurb(&form.nurb, as<dnrbSurface>(surface));
      break;
    case DGL_SURFACE_REVOLVE: {
      const auto* revolve = as<dglSurfaceRevolve>(surface);
      form.point = std::to_array(revolve->point);
      form.direction = std::to_array(revolve->axis);
      form.curves[0] = curves->numberOf(revolve->curve);
      break;
    }
    case DGL_SURFACE_RULED: {
      const auto* ruled = as<dglSurfaceRuled>(surface);
      form.curves = {curves->numberOf(ruled->curve1), curves->numberOf(ruled->curve2)};
      break;
    }
    case DGL_SURFACE_SPHERE:
      setFrame(&form, as<dglSurfaceFrame>(surface));
      // Readers let the normal point away from the centre, also when the sphere was mirrored.
      if (surface->flags & DGL_SURFACE_NORMAL_REVERSED) form.flags |= SurfaceForm::TURNED;
      break;
    case DGL_SURFACE_TORUS:
      setTorus(&form, as<dglSurfaceTorus>(surface));
      break;
    default:
      dpgError(11149, 1, "Unknown surface type %d\n", surface->type);
      // Returns a new form, so that the type, flags and ranges already copied don't reach the
      // caller.
      return {};
  }
  return form;
}

}  // namespace ol
