#include "converter/models/contours.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_data.h"
#include "converter/entry/file.h"
#include "converter/models/curve.h"
#include "converter/models/item_id.h"
#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/segment.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

enum Traversal : int32_t { NONE = 0, OUTER = 1 };  // all other values mean an inner contour

// Returns whether the edge is a full circle. For other edges, the host supplies the curve as a list
// of points in surface parameters. For a full circle this list can't be used, because it doesn't
// start where our circle does, so the geometry kernel computes the curve.
bool isWholeCircle(const dglMSCurve* curve) {
  return curve && curve->curve && curve->curve->type == DGL_CURVE_CIRCLE &&
         curve->curve->flags & DGL_CURVE_CLOSED;
}

// ---- An edge

// Converts the curve of an edge in space. Returns null after it has reported an error.
dglCurve* dtarnFileConvertEdgeMSCurve(dtarnFile* job, ZemEdge edge) {
  dtarnHostData<ZemGeomitemdata> data;
  int status = ZemEdgeDataGet(edge, &data.record);
  if (status != 0 || !data.record) {
    dpgWarning(1, "Call to ZemEdgeDataGet failed for edge (err %d)\n", status);
  } else if (data.record->type != ZEM_ITEM_EDGE || !data.record->curve) {
    dpgWarning(1, "Data returned by ZemEdgeDataGet is not a curve (type %d)\n", data.record->type);
  } else if (dglCurve* curve = dtarnFileConvertZokCurve(job, data.record->curve)) {
    return curve;
  }

  dpgWarning(5, "Converting edge MS curve to NURB\n");
  dtarnHostData<ZemCurvedata> nurb;
  status = ZemEdgeToNURBS(edge, &nurb.record);
  if (status != 0 || !nurb.record) {
    dpgWarning(1, "Call to ZemEdgeToNURBS failed for edge (err %d)\n", status);
  } else if (dglCurve* curve = dtarnFileConvertZokCurve(job, nurb.record)) {
    return curve;
  }
  dpgError(56143, 1, "dtarnFileConvertEdgeMSCurve failed\n");
  return nullptr;
}

// Converts the curve of an edge in the parameters (u, v) of the face's surface. If `runsAlong` is
// false, the curve is reversed, because the face's contour passes the edge in the opposite
// direction. `mapping` converts the host's parameters to ours. Returns null after it has reported
// an error. Also returns null if the face lies on both sides of the edge, because the host doesn't
// say which curve belongs to which side.
dglCurve* dtarnFileConvertEdgePSCurve(ZemSurface surface, ZemEdge edge, bool runsAlong,
                                      const dtarnMapping& mapping) {
  ZemSurface neighbours[2] = {};
  dtarnHostArray<ZemPoint2d> lists[2];
  int status = ZemEdgeTessellationGet(edge, nullptr, &neighbours[0], &neighbours[1], &lists[0].data,
                                      &lists[1].data, nullptr);
  if (status != 0) {
    dpgError(56141, 1, "Call to ZemEdgeTessellationGet failed (err %d)\n", status);
    return nullptr;
  }
  if (neighbours[0] == neighbours[1]) return nullptr;
  const int side = neighbours[0] == surface ? 0 : 1;
  const ZemPoint2d* list = neighbours[side] == surface ? lists[side].data : nullptr;
  int count = 0;
  status = list ? ZemArraySizeGet(list, &count) : 0;
  std::vector<double> values(3 * static_cast<size_t>(std::max(count, 0)));
  auto* points = reinterpret_cast<double(*)[3]>(values.data());
  bool valid = status == 0 && count >= 2;
  for (int i = 0; i < count && valid; i++) {
    valid = dtarnMapParameters(surface, mapping, list[i], points[runsAlong ? i : count - 1 - i]);
  }
  if (!valid) {
    dpgError(56141, 1, "Invalid UV list returned by ZemEdgeTessellationGet (err %d)\n", status);
    return nullptr;
  }
  dglCurve* curve = dglCurveCreatePSList(count, points);
  if (!curve) dpgError(56142, 1, "dtarnFileConvertEdgePSCurve failed\n");
  return curve;
}

// Returns whether a curve, a list of points in surface parameters, leaves its edge between two points
// because it passes a pole, a side of the parameter rectangle that is one point in space. Straight
// pieces of the list run round the pole there. The first and the last piece don't count: edges may end
// at a pole, or beside it by a rounding error.
bool straysAtPole(const dglSurface* surface, const dglCurve* curve) {
  constexpr uint32_t kPoles = DGL_SURFACE_POLE_U_START | DGL_SURFACE_POLE_U_END |
                              DGL_SURFACE_POLE_V_START | DGL_SURFACE_POLE_V_END;
  // Relative to the length of a piece. An arc rises so far above its chord after 23 degrees, and the
  // host's points are nearer to each other.
  constexpr double kFar = 0.05;
  if (!(surface->flags & kPoles)) return false;
  const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
  dmdVector before;
  for (int32_t i = 1; i < list->pointCount - 1; i++) {
    const double* uv = list->points[i];
    double point[3], middle[3];
    if (dglSurfaceGetPoint(surface, uv, point)) return false;
    if (i > 1) {
      const double* last = list->points[i - 1];
      const double halfway[2] = {std::midpoint(last[0], uv[0]), std::midpoint(last[1], uv[1])};
      if (dglSurfaceGetPoint(surface, halfway, middle)) return false;
      const dmdVector chord = dmdVector(point) - before;
      if (length(dmdVector(middle) - before - 0.5 * chord) > kFar * length(chord)) return true;
    }
    before = point;
  }
  return false;
}

// ---- Outlines without seams

struct Outline {
  int32_t traversal;
  std::vector<int32_t> edges;  // edge ids, in the order of the contour
};

// Reads one contour of a face, a closed boundary, from the host's data. `number` is for messages.
// Returns false after it has printed a warning.
bool readOutline(const ZemContour& contour, int number, Outline* outline) {
  int count = 0;
  const int status = ZemArraySizeGet(contour.edgeIds, &count);
  if (status != 0 || count < 1) {
    dpgWarning(1, "Failed to get edge count for contour %d (err %d)\n", number, status);
    return false;
  }
  *outline = {contour.traversal, {contour.edgeIds, contour.edgeIds + count}};
  return true;
}

// Removes an edge at which the face touches itself from the outlines. If one outline contains the
// edge twice, it is split in two. If two outlines contain it once each, they are joined.
void removeSeam(int32_t id, std::vector<Outline>* outlines) {
  // Removes the edge from the first outline that contains it, and returns this outline, or null if
  // none contains it. An outline is closed, so it can start anywhere: it now starts with the edge
  // behind the removed one.
  const auto takeOut = [=]() -> Outline* {
    for (Outline& outline : *outlines) {
      std::vector<int32_t>& edges = outline.edges;
      const auto place = std::ranges::find(edges, id);
      if (place == edges.end()) continue;
      std::rotate(edges.begin(), place, edges.end());
      edges.erase(edges.begin());
      return &outline;
    }
    return nullptr;
  };
  Outline* first = takeOut();
  std::vector<int32_t>& edges = first->edges;
  const auto again = std::ranges::find(edges, id);
  if (again == edges.end()) {
    const std::vector<int32_t> others = std::exchange(takeOut()->edges, {});
    edges.insert(edges.end(), others.begin(), others.end());
  } else {
    const Outline second = {first->traversal, {again + 1, edges.end()}};
    edges.erase(again, edges.end());
    outlines->push_back(second);
  }
}

// Returns whether the surface is closed and has no boundary, like a sphere.
bool isEndless(const dglSurface* surface) {
  const auto has = [=](uint32_t flags) { return (surface->flags & flags) == flags; };
  const bool closedU = has(DGL_SURFACE_CLOSED_U), closedV = has(DGL_SURFACE_CLOSED_V);
  return (closedU && (closedV || has(DGL_SURFACE_POLE_V_START | DGL_SURFACE_POLE_V_END))) ||
         (closedV && has(DGL_SURFACE_POLE_U_START | DGL_SURFACE_POLE_U_END));
}

// Removes all seams from the outlines and returns their edge ids. A seam is an edge at which the
// face touches itself, such as the line along which a cylinder is cut open. The geometry kernel
// adds seams itself, and the host doesn't say which side of a seam a contour passes first.
std::vector<int32_t> takeSeams(const dglSurface* surface, std::vector<Outline>* outlines) {
  std::vector<int32_t> ids, seams;
  for (const Outline& outline : *outlines) {
    ids.insert(ids.end(), outline.edges.begin(), outline.edges.end());
  }
  std::ranges::sort(ids);
  for (auto id = ids.begin(), next = id; id != ids.end(); id = next) {
    next = std::upper_bound(id, ids.end(), *id);
    if (next - id == 2) seams.push_back(*id);
  }
  if (seams.empty()) return {};
  std::vector<Outline> rest = *outlines;
  for (const int32_t id : seams) removeSeam(id, &rest);
  std::erase_if(rest, [](const Outline& outline) { return outline.edges.empty(); });
  if (rest.empty() && !isEndless(surface)) return {};
  *outlines = std::move(rest);
  return seams;
}

// ---- All edges of a face

// Linked list of the edges of a loop (one closed boundary of a face), in order.
struct EdgeChain {
  dglEdge* first = nullptr;
  dglEdge** end = &first;

  void add(dglEdge* edge) {
    *end = edge;
    end = &edge->next;
  }
};

class Contours {
 public:
  Contours(dtarnFile* job, ZemSurface surface, dglFace* face, const dtarnMapping& mapping)
      : job_(job), model_(job->model), surface_(surface), face_(face), mapping_(mapping) {
    showEdges_ = model_->currentFeatureType != ZEM_FEAT_DATUM_PLANE &&
                 (job->file->outputFlags & DVF_OUTPUT_WIREFRAME);
    nameFeatures_ =
        face && (job->annotationFlags || (job->file->outputFlags & DVF_OUTPUT_DATUM_CURVE));
    model_->edges.start(model_->model, model_->variant);
  }

  bool isNeeded() const { return showEdges_ || face_; }

  bool convert(const Outline& outline, int number) {
    EdgeChain chain;
    bool complete = true;
    int place = 0;
    for (const int32_t id : outline.edges) {
      complete &= convertEdge(id, face_ ? &chain : nullptr, number, place++);
    }
    return face_ ? addLoop(chain.first, outline.traversal) && complete : complete;
  }

  // Converts a seam, an edge at which the face touches itself, such as the line along which a
  // cylinder is cut open. It is shown as a line but belongs to none of the face's boundaries.
  void convertSeam(int32_t id) {
    if (showEdges_) convertEdge(id, nullptr, -1, 0);
  }

 private:
  // Converts an edge and appends it to `chain`, the edges of a boundary. If `chain` is null, the
  // edge is only shown as a line. `contour` and `place` tell for messages which edge it is. Returns
  // false if the conversion fails.
  bool convertEdge(int32_t id, EdgeChain* chain, int contour, int place) {
    dglMSCurve* curve = model_->edges.find(id);
    if (curve && !chain) return true;
    ZemEdge edge = nullptr;
    const int status = ZemEdgeInit(model_->model, id, &edge);
    if (status != 0) {
      dpgWarning(1, "Call to ZemEdgeInit failed for loop %d edge %d (err %d)\n", contour, place,
                 status);
      return false;
    }
    if (!curve) curve = addCurve(edge, id);
    return chain ? addToChain(chain, edge, curve, contour, place) : curve != nullptr;
  }

  // Converts the curve of an edge and stores it in the model's table of edges. Returns null if the
  // conversion fails.
  dglMSCurve* addCurve(ZemEdge edge, int32_t id) {
    dglCurve* exact = dtarnFileConvertEdgeMSCurve(job_, edge);
    if (!exact) return nullptr;
    if (model_->placed) dglCurveTransform(exact, model_->placement, DGL_PASS_PLACEMENT);
    dglMSCurve* curve = dglMSCurveCreate(exact);
    dpgAttrListSetId(&curve->attributes, dtarnModelItemId(model_, "E", id).c_str());
    ZemModelitem item = {};
    ZemFeature feature = {};
    if (nameFeatures_ && ZemEdgeToGeomitem(model_->model, edge, &item) == 0 &&
        ZemGeomitemFeatureGet(&item, &feature) == 0) {
      dpgAttrListSetFId(&curve->attributes, dtarnModelItemId(model_, "F", feature.id).c_str());
    }
    model_->edges.add(id, curve);
    if (showEdges_) dvfAssemblyAddEdge(job_->file, model_->node, curve);
    return curve;
  }

  bool addToChain(EdgeChain* chain, ZemEdge edge, dglMSCurve* curve, int contour, int place) {
    int direction = 0;
    const int status = ZemEdgeDirGet(edge, surface_, &direction);
    if (status != 0) {
      dpgWarning(1, "Call to ZemEdgeDirGet failed for loop %d edge %d (err %d)\n", contour, place,
                 status);
      return false;
    }
    const bool runsAlong = direction > 0;
    dglCurve* inParameters = nullptr;
    if (!isWholeCircle(curve)) {
      inParameters = dtarnFileConvertEdgePSCurve(surface_, edge, runsAlong, mapping_);
    }
    if (curve && inParameters && straysAtPole(face_->surface, inParameters)) {
      dglCurveRelease(inParameters);
      inParameters = nullptr;  // the geometry kernel computes the curve
    }
    if (!curve && !inParameters) return false;
    chain->add(dglEdgeCreate(curve, runsAlong, inParameters));
    return true;
  }

  // Adds a boundary to the face. `first` is its first edge, and `traversal` is OUTER, INNER or, if
  // the host doesn't tell, NONE. The boundary is reversed, because the host's outer contours run
  // counter-clockwise, seen from outside, and those of the geometry kernel clockwise. Returns false
  // if the boundary is empty or the face doesn't accept it.
  bool addLoop(dglEdge* first, int32_t traversal) {
    if (!first) return false;
    dglLoop* loop = dglLoopCreateFromEdges(first);
    if (traversal == NONE) {
      dpgWarning(1, "Contour traversal set to NONE\n");
    } else {
      loop->type = traversal == OUTER ? DGL_LOOP_OUTER : DGL_LOOP_INNER;
    }
    dglLoopReverse(loop);
    dglFaceAddLoop(face_, loop);
    if (loop->face) return true;
    dglLoopDelete(loop);
    return false;
  }

  dtarnFile* job_;
  dtarnModel* model_;
  ZemSurface surface_;
  dglFace* face_;
  const dtarnMapping& mapping_;
  bool showEdges_;
  bool nameFeatures_;
};

}  // namespace

bool dtarnFileConvertFaceContours(dtarnFile* job, ZemSurface surface, const ZemGeomitemdata* data,
                                  dglFace* face, const dtarnMapping& mapping) {
  Contours contours(job, surface, face, mapping);
  if (!contours.isNeeded() || !data->contours) return true;
  int count = 0;
  const int status = ZemArraySizeGet(data->contours, &count);
  if (status != 0) {
    dpgWarning(1, "Failed to get contour count of a face (err %d)\n", status);
    return false;
  }
  bool complete = true;
  std::vector<Outline> outlines(std::max(count, 0));
  for (int i = 0; i < count; i++) complete &= readOutline(data->contours[i], i, &outlines[i]);
  std::erase_if(outlines, [](const Outline& outline) { return outline.edges.empty(); });
  if (face) {
    for (const int32_t id : takeSeams(face->surface, &outlines)) contours.convertSeam(id);
  }
  int number = 0;
  for (const Outline& outline : outlines) complete &= contours.convert(outline, number++);
  return complete;
}

// ---- Narrow faces

namespace {

using Polyline = std::vector<dmdVector>;

// Returns points of an edge's curve, or none if it can't be converted.
Polyline pointsOn(dtarnFile* job, int32_t edgeId) {
  constexpr int kSteps = 32;  // misses half a circle by a thousandth of its radius
  ZemEdge edge = nullptr;
  if (ZemEdgeInit(job->model->model, edgeId, &edge) != 0) return {};
  dglCurve* curve = dtarnFileConvertEdgeMSCurve(job, edge);
  if (!curve) return {};
  Polyline points;
  for (int i = 0; i <= kSteps; i++) {
    double point[3];
    const double t = std::lerp(curve->range[0], curve->range[1], double(i) / kSteps);
    if (dglCurveGetPoint(curve, t, point) == 0) points.push_back(point);
  }
  dglCurveRelease(curve);
  return points;
}

bool isNear(const dmdVector& point, const Polyline& line, double distance) {
  for (size_t i = 1; i < line.size(); i++) {
    if (dmdSquaredDistanceFromSegment(point, line[i - 1], line[i]) <= distance * distance) {
      return true;
    }
  }
  return false;
}

}  // namespace

bool dtarnFaceIsNarrow(dtarnFile* job, ZemSurface surface, double distance) {
  dtarnHostData<ZemGeomitemdata> data;
  int count = 0;
  if (!surface || !(distance > 0) || ZemSurfaceDataGet(surface, &data.record) != 0 ||
      !data.record || !data.record->contours ||
      ZemArraySizeGet(data.record->contours, &count) != 0) {
    return false;
  }
  std::map<int32_t, Polyline> edges;  // by id, so that a seam, which is passed twice, counts once
  for (int i = 0; i < count; i++) {
    Outline outline;
    if (!readOutline(data.record->contours[i], i, &outline)) return false;
    for (const int32_t id : outline.edges) {
      if (!edges.contains(id)) edges[id] = pointsOn(job, id);
    }
  }
  return !edges.empty() && std::ranges::all_of(edges, [&](const auto& edge) {
    return !edge.second.empty() && std::ranges::all_of(edge.second, [&](const dmdVector& point) {
      return std::ranges::any_of(edges, [&](const auto& other) {
        return other.first != edge.first && isNear(point, other.second, distance);
      });
    });
  });
}
