// Reads two lists of a model file: "quilts", which are faces without a solid, and "facets", which
// are triangles without a surface.

#include <deque>

#include "host/standin/appearances.h"
#include "host/standin/faces.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/serve.h"

using namespace host;

namespace {

struct Quilt {
  Model* model;
  int id;
  bool isBackup, isZone;
};

struct Facet {
  std::array<Point, 3> corners;
};

struct FacetSet {
  int id;
  std::vector<Facet> facets;
};

// The quilts and sets of facets of a model. They never move in memory, since their addresses are
// handles.
struct Quilts {
  std::deque<Quilt> quilts;
  std::deque<FacetSet> facetSets;
};

const Quilt& quiltOf(ZemQuilt handle) { return *reinterpret_cast<const Quilt*>(handle); }
const Facet& facetOf(ZemFacet handle) { return *reinterpret_cast<const Facet*>(handle); }

}  // namespace

void host::readQuilts(JsonObject& json, Model* model) {
  Quilts& quilts = model->record<Quilts>();
  auto& appearances = model->record<Appearances>().faces;
  json.forEach("quilts", [&](JsonObject& item) {
    const int id = addItem(item, ZEM_ITEM_QUILT, quilts.quilts.size(), model);
    quilts.quilts.push_back({model, id, item.get("backup", false), item.get("zone", false)});
    const size_t first = model->faces.size();
    readFacesOf(item, id, model);
    readSolidsOf(item, id, model);
    if (model->faces.size() == first) item.fail("faces", "are missing");
    item.forEach("faces", [&](JsonObject& face) { readAppearanceOf(face, &appearances); });
    // The faces form a quilt, a group of surfaces that belongs to no solid. When the model file
    // doesn't say which feature has made a face, it is the feature that has made the quilt.
    auto& items = model->items[ZEM_ITEM_SURFACE];
    for (size_t i = first; i < model->faces.size(); i++) {
      int& feature = items[model->faces[i].id].feature;
      if (feature == 0) feature = model->findItem(ZEM_ITEM_QUILT, id)->feature;
    }
  });
}

// Reads "facets", sets of triangles without a surface. They share the ids of faces, because the
// plug-in asks for their appearance as if they were faces.
void host::readFacets(JsonObject& json, Model* model) {
  std::deque<FacetSet>& sets = model->record<Quilts>().facetSets;
  json.forEach("facets", [&](JsonObject& item) {
    constexpr size_t kNoFace = -1;
    FacetSet& set = sets.emplace_back();
    set.id = addItem(item, ZEM_ITEM_SURFACE, kNoFace, model);
    const auto points = item.get<std::vector<Point>>("points");
    for (const auto& [a, b, c] : readTriangles(item, points.size())) {
      set.facets.push_back({{points[a], points[b], points[c]}});
    }
    readAppearanceOf(item, &model->record<Appearances>().faces);
  });
}

namespace serve {

int ZemSolidQuiltVisit(ZemMdl model, ZemQuiltAction action, ZemQuiltFilter filter, void* data) {
  for (const Quilt& quilt : modelOf(model)->record<Quilts>().quilts) {
    if (!isPresent(*quilt.model, ZEM_ITEM_QUILT, quilt.id)) continue;
    if (int result = show(handleTo<ZemQuilt>(quilt), action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemQuiltToGeomitem(ZemMdl model, ZemQuilt quilt, ZemModelitem* item) {
  *item = {ZEM_ITEM_QUILT, quiltOf(quilt).id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemQuiltIsBackupgeometry(ZemQuilt quilt, int* flag) {
  return answer(quiltOf(quilt).isBackup, flag);
}
int ZemQuiltIsZone(ZemMdl, ZemQuilt quilt, int* flag) {
  return answer(quiltOf(quilt).isZone, flag);
}

int ZemQuiltSurfaceVisit(ZemQuilt quilt, ZemSurfaceAction action, ZemSurfaceFilter filter,
                         void* data) {
  for (const Face& face : quiltOf(quilt).model->faces) {
    if (face.body != quiltOf(quilt).id) continue;
    if (!isPresent(*face.model, ZEM_ITEM_SURFACE, face.id)) continue;
    if (int result = show(handleTo<ZemSurface>(face), action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemSolidFacetsetVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const FacetSet& set : modelOf(model)->record<Quilts>().facetSets) {
    if (!isPresent(*modelOf(model), ZEM_ITEM_SURFACE, set.id)) continue;
    const ZemModelitem item = {ZEM_ITEM_SURFACE, set.id, model};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemFacetsetFacetVisit(const ZemModelitem* item, ZemFacetAction action, ZemFacetFilter filter,
                          void* data) {
  for (const FacetSet& set : modelOf(item->owner)->record<Quilts>().facetSets) {
    if (set.id != item->id) continue;
    for (const Facet& facet : set.facets) {
      if (int result = show(handleTo<ZemFacet>(facet), action, filter, data)) return result;
    }
  }
  return ZEM_TK_NO_ERROR;
}

int ZemFacetVerticesGet(ZemFacet facet, ZemFacetVertex** vertices) {
  std::vector<ZemFacetVertex> corners;
  for (const Point& corner : facetOf(facet).corners) {
    corners.push_back(handleTo<ZemFacetVertex>(corner));
  }
  *vertices = handOut(corners);
  return ZEM_TK_NO_ERROR;
}

int ZemFacetNormalGet(ZemFacet facet, double* normal) {
  const auto& [a, b, c] = facetOf(facet).corners;
  const Point side = unit(cross(b - a, c - a));
  if (side == Point{0, 0, 0}) return ZEM_TK_GENERAL_ERROR;
  return answer(side, normal);
}

int ZemFacetvertexPointGet(ZemFacetVertex vertex, double* point) {
  return answer(*reinterpret_cast<const Point*>(vertex), point);
}

int ZemFacetverticesFree(ZemFacetVertex** vertices) {
  giveBack(*vertices);
  *vertices = nullptr;
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
