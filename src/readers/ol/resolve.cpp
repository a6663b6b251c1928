// The last step of reading: connects elements with the records that refer to them by number.
#include <algorithm>
#include <optional>
#include <utility>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/transform.h"
#include "mesh/dot/group.h"
#include "readers/ol/context.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/shape.h"

namespace ol {
namespace {

// How messages call a kind of element, such as "Curve".
struct Kind {
  const char* name;
  int32_t undefined;  // error code for a reference to a number that no element has
};
constexpr Kind kTrim = {"PSCurve", 11127}, kCurve = {"Curve", 11128}, kEdge = {"Edge", 11129},
               kSurface = {"Surface", 11130}, kLoop = {"Loop", 11131},
               kWireframe = {"Wireframe", 11132}, kRegion = {"Region", 11134};

// Remembers which elements of one kind, such as all curves of the file, are used by others. The
// destructor prints a warning about the unused ones.
class Usage {
 public:
  Usage(Kind kind, size_t count) : kind_(kind), used_(count) {}
  Usage(const Usage&) = delete;
  ~Usage() {
    for (size_t i = 0; i < used_.size(); i++) {
      if (!used_[i]) dpgWarning(1, "%s %zu not used - removing\n", kind_.name, i);
    }
  }

  // Marks the curve, surface or other element with this number as used. When the file has no such
  // element, reports an error and returns false.
  bool use(int32_t number) {
    if (number < 0 || static_cast<size_t>(number) >= used_.size()) {
      reportMissing(number);
      return false;
    }
    used_[number] = true;
    return true;
  }
  void reportMissing(int32_t number) const {
    dpgError(kind_.undefined, 1, "%s %d was not defined - removing references\n", kind_.name,
             number);
  }

 private:
  Kind kind_;
  std::vector<bool> used_;
};

// ---- Curves and surfaces, made when somebody uses them

class Curves {
 public:
  Curves(const std::vector<CurveForm>& forms, bool flat)
      : forms_(forms),
        flat_(flat),
        usage_(flat ? kTrim : kCurve, forms.size()),
        made_(forms.size()) {}
  ~Curves() {
    for (const Made& made : made_) dglCurveRelease(made.curve);
  }

  // Returns the curve with this number. All elements that refer to it share this curve. Returns
  // null, after reporting an error, when there is no such curve.
  dglCurve* find(int32_t number) { return find(number, 0); }

  // Returns the curve with this number to a caller that may change it. If the curve is used
  // elsewhere already, returns a copy, so that the change has no effect there.
  dglCurve* findOwn(int32_t number) {
    dglCurve* curve = find(number);
    return curve && curve->refCount > 1 ? dglCurveCopy(curve, nullptr) : curve;
  }

 private:
  // The maximum number of parts of a composite curve. Its members may be composite curves, too, and
  // occur several times, so a small file could otherwise describe a huge number of parts.
  static constexpr int64_t kMostPieces = 10000;

  struct Made {
    dglCurve* curve = nullptr;  // holds a reference
    int64_t pieces = 1;
    bool begun = false;
  };

  dglCurve* find(int32_t number, int depth) {
    if (!usage_.use(number)) return nullptr;
    Made& made = made_[number];
    if (!made.begun) {
      made.begun = true;
      made.curve = make(forms_[number], depth, &made.pieces);
      if (made.curve) made.curve->refCount++;
    }
    if (!made.curve) usage_.reportMissing(number);
    return made.curve;
  }

  dglCurve* make(const CurveForm& form, int depth, int64_t* pieces) {
    if (form.type == CurveForm::NONE || depth >= DGL_MAX_NESTING) return nullptr;
    std::vector<dglCurve*> members;
    for (const int32_t number : form.members) {
      dglCurve* member = find(number, depth + 1);  // null when the curve would contain itself
      if (!member) return nullptr;
      members.push_back(member);
      *pieces += made_[number].pieces;
      if (*pieces > kMostPieces) return nullptr;
    }
    return makeCurve(form, flat_, members);
  }

  const std::vector<CurveForm>& forms_;
  bool flat_;
  Usage usage_;
  std::vector<Made> made_;
};

struct MappedSurface {
  dglSurface* surface = nullptr;  // holds a reference
  TrimMap map = {};
};

struct SurfacePair {
  MappedSurface primary;
  MappedSurface secondary;
};

// The surfaces to which faces refer by number. A surface object also determines on which side its
// normal lies, so faces on opposite sides of a surface get different objects.
class Surfaces {
 public:
  Surfaces(const std::vector<SurfaceRecord>& records, Curves* curves)
      : records_(records), curves_(curves), usage_(kSurface, records.size()) {
    for (auto& side : made_) side.resize(records.size());
  }
  ~Surfaces() {
    for (const auto& side : made_) {
      for (const std::optional<SurfacePair>& pair : side) {
        if (!pair) continue;
        dglSurfaceRelease(pair->primary.surface);
        dglSurfaceRelease(pair->secondary.surface);
      }
    }
  }

  // Returns the surfaces of the record with this number: the surface itself and an equivalent NURB
  // surface. Their normals are reversed unless `forward` is set. Returns null, after reporting an
  // error, when both are missing.
  const SurfacePair* find(int32_t number, bool forward) {
    if (!usage_.use(number)) return nullptr;
    std::optional<SurfacePair>& pair = made_[forward][number];
    if (!pair) {
      const SurfaceRecord& record = records_[number];
      pair = {make(record.primary, forward), make(record.secondary, forward)};
    }
    if (pair->primary.surface || pair->secondary.surface) return &*pair;
    usage_.reportMissing(number);
    return nullptr;
  }

 private:
  MappedSurface make(const SurfaceForm& form, bool forward) {
    MappedSurface made;
    if (form.type == SurfaceForm::NONE) return made;
    std::array<dglCurve*, 2> curves = {};
    for (int i = 0; i < 2; i++) {
      if (form.curves[i] >= 0) curves[i] = curves_->find(form.curves[i]);
    }
    made.surface = makeSurface(form, curves, &made.map);
    if (!made.surface) return made;
    made.surface->refCount++;
    if (!forward) dglSurfaceFlipSense(made.surface);
    return made;
  }

  const std::vector<SurfaceRecord>& records_;
  Curves* curves_;
  Usage usage_;
  std::vector<std::optional<SurfacePair>> made_[2];
};

// ---- Edges

class Resolver {
 public:
  explicit Resolver(Reader* reader)
      : reader_(reader),
        elements_(reader->elements),
        uses_(reader->uses),
        curves_(elements_.curves, false),
        surfaces_(elements_.surfaces, &curves_) {}

  void run() {
    joinEdges();
    joinFaces();
    joinWireframes();
    joinRegions();
  }

 private:
  void joinEdges();
  void joinCoedge(const Uses::Coedge& use, Usage* edges, Curves* trims);
  void joinFaces();
  void joinWireframes();
  void joinRegions();

  Reader* reader_;
  const Elements& elements_;
  const Uses& uses_;
  Curves curves_;
  Surfaces surfaces_;
};

void Resolver::joinCoedge(const Uses::Coedge& use, Usage* edges, Curves* trims) {
  dglEdge* coedge = use.coedge;
  if (use.edge >= 0 && edges->use(use.edge)) {
    dglEdgeSetMSCurve(coedge, elements_.edges[use.edge]);
  }
  if (use.primaryTrim >= 0) dglEdgeSetPSCurve(coedge, trims->findOwn(use.primaryTrim));
  if (use.secondaryTrim >= 0) {
    dglEdgeSetSecondaryPSCurve(coedge, trims->findOwn(use.secondaryTrim));
  }
  // When an edge has an exact curve in space, a polyline in the parameter plane is only a rough
  // list of points along it. So such polylines get the type DGL_CURVE_PSLIST.
  const dglCurve* exact = coedge->edge ? coedge->edge->curve : nullptr;
  if (!exact || exact->type == DGL_CURVE_POLYLINE) return;
  for (dglCurve* trim : {coedge->primaryPSCurve, coedge->secondaryPSCurve}) {
    if (trim && trim->type == DGL_CURVE_POLYLINE) trim->type = DGL_CURVE_PSLIST;
  }
}

void Resolver::joinEdges() {
  for (const auto& [edge, number] : uses_.curves) {
    if (dglCurve* curve = curves_.find(number)) dvfMSCurveSetCurve(edge, curve);
  }
  for (const auto& [array, number] : uses_.listCurves) {
    if (dglCurve* curve = curves_.find(number)) dvfCurveArrayAdd(array, dglMSCurveCreate(curve));
  }
  Usage edges(kEdge, elements_.edges.size());
  for (const auto& [array, number] : uses_.listEdges) {
    if (edges.use(number)) dvfCurveArrayAdd(array, elements_.edges[number]);
  }
  for (const auto& [wireframe, number] : uses_.wireframeEdges) {
    if (edges.use(number)) dglEdgeListAdd(wireframe, elements_.edges[number]);
  }
  Curves trims(elements_.trims, true);
  for (const Uses::Coedge& use : uses_.coedges) joinCoedge(use, &edges, &trims);
}

// ---- Faces

void mapTrims(const dglFace* face, const TrimMap& map, dglCurve* dglEdge::*trim) {
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (edge->*trim) dglPSCurveTransform(edge->*trim, map.matrix.data());
    }
  }
}

// Converts the bounding curves of a face from the parameters in the file to those of its surfaces,
// and reverses the loops if necessary. In the file, loops run counter-clockwise in the parameters
// of the surface; in the model, clockwise when seen from outside the face.
void turnLoops(const dglFace* face, const SurfacePair& surfaces) {
  mapTrims(face, surfaces.secondary.map, &dglEdge::secondaryPSCurve);
  mapTrims(face, surfaces.primary.map, &dglEdge::primaryPSCurve);
  const MappedSurface& leading = surfaces.primary.surface ? surfaces.primary : surfaces.secondary;
  if (dglSurfaceIsForward(leading.surface) == leading.map.reversed) return;
  for (dglLoop* loop = face->loops; loop; loop = loop->next) dglLoopReverse(loop);
}

void Resolver::joinFaces() {
  for (const auto& [face, number, sense] : uses_.surfaces) {
    const SurfacePair* surfaces = surfaces_.find(number, sense != 0);
    if (!surfaces) continue;
    dglFaceSetSurface(face, surfaces->primary.surface);
    dglFaceSetSecondarySurface(face, surfaces->secondary.surface);
  }
  Usage loops(kLoop, elements_.loops.size());
  for (const auto& [face, number] : uses_.loops) {
    if (!loops.use(number)) continue;
    if (face->surface || face->secondarySurface) dglFaceAddLoop(face, elements_.loops[number]);
  }
  for (const auto& [loop, number] : uses_.outerLoops) {
    if (!loops.use(number)) continue;
    const bool inner = elements_.loops[number]->type == DGL_LOOP_INNER;
    loop->type = inner ? DGL_LOOP_OUTER : DGL_LOOP_INNER;
  }
  for (const auto& [face, number, sense] : uses_.surfaces) {
    if (face->surface || face->secondarySurface) {
      turnLoops(face, *surfaces_.find(number, sense != 0));
    }
  }
}

// ---- Wireframes and regions. Lists get the order of the file.

void Resolver::joinWireframes() {
  Usage wireframes(kWireframe, elements_.wireframes.size());
  for (const auto& [shell, number] : uses_.wireframes) {
    if (!wireframes.use(number)) continue;
    dglEdgeList* wireframe = elements_.wireframes[number];
    if (wireframe->owner) {
      dpgError(11133, 1, "Wireframe used multiple times (%d)\n", number);
    } else {
      dvfContainerAddEdgeList(shell, wireframe);
    }
  }
}

void Resolver::joinRegions() {
  Usage regions(kRegion, elements_.regions.size());
  for (const auto& [body, number] : uses_.regions) {
    if (!regions.use(number)) continue;
    dvfBodyLod* region = elements_.regions[number];
    if (region->owner) {
      dpgError(11135, 1, "Region used multiple times (%d)\n", number);
      continue;
    }
    dotListReverse(&region->containers);
    dvfBodyAddLod(body, region);
  }
  dotListReverse(&reader_->shape->bodies);
  for (dvfBody* body = reader_->shape->bodies; body; body = body->next) {
    dotListReverse(&body->lods);
  }
}

}  // namespace

void resolveElements(Reader* reader) { Resolver(reader).run(); }

void Elements::deleteUnused() {
  for (dglLoop* loop : std::exchange(loops, {})) {
    if (!loop->face) dglLoopDelete(loop);
  }
  for (dglEdgeList* wireframe : std::exchange(wireframes, {})) {
    if (!wireframe->owner) dglEdgeListDelete(wireframe);
  }
  for (dvfBodyLod* region : std::exchange(regions, {})) {
    if (!region->owner) dvfBodyLodDelete(region);
  }
}

Elements::~Elements() {
  deleteUnused();
  for (dglMSCurve* edge : edges) dglMSCurveRelease(edge);
}

}  // namespace ol
