// Converts quilts, which are sets of faces that don't enclose a solid, and facet sets, which
// consist of triangles.
#include <algorithm>
#include <string>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/appearance.h"
#include "converter/entry/monitor.h"
#include "converter/models/attributes.h"
#include "converter/models/face.h"
#include "converter/models/feature.h"
#include "converter/models/finite.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

// ---- Quilts

// Makes a quilt, a set of faces that don't enclose a solid, the current one. Faces that are
// converted next belong to it. If the recipe asks for it, also creates a structure node for the
// quilt. The destructor makes the model's own node the current one again.
class QuiltScope {
 public:
  // Saves the current node in node_ before anything changes. The model gets pointers to quilt_ and
  // feature_, which are members of this object, so they stay valid only as long as the scope
  // lives, whatever happens to the caller's item.
  QuiltScope(dtarnFile* job, const ZemModelitem& quilt)
      : job_(job), node_(job->model->node), quilt_(quilt) {
    dtarnModel* model = job->model;
    model->quiltItem = &quilt_;
    // A feature with id 0 counts as no feature, even if the host's call succeeded.
    const bool hasFeature = ZemGeomitemFeatureGet(&quilt_, &feature_) == 0 && feature_.id != 0;
    model->quiltFeature = hasFeature ? &feature_ : nullptr;
    int type = 0;
    // The type is 0 both for a quilt without a feature and for a feature whose type the host can't
    // tell.
    model->currentFeatureType = hasFeature && ZemFeatureTypeGet(&feature_, &type) == 0 ? type : 0;
    // Without this attribute, model->node stays as it was and the faces go into the model's own
    // node.
    if (dtarnAttributeFlags(job, DTARN_ATTR_QUILT) != 0) {
      dvfFileSetAttributeValue(job->file, job->attributes[DTARN_ATTR_QUILT],
                               std::to_string(quilt.id).c_str());
      model->node = dvfAssemblyCreateLevelPath(job->file, node_);
    }
  }
  // A copy would run the destructor a second time, and the model's pointers would still lead to
  // the members of the first object.
  QuiltScope(const QuiltScope&) = delete;
  QuiltScope& operator=(const QuiltScope&) = delete;
  ~QuiltScope() {
    dtarnModel* model = job_->model;
    // This runs even if the constructor set no value. The pointers are cleared next because quilt_
    // and feature_ cease to exist with this object.
    dvfFileDeleteAttributeValue(job_->file, job_->attributes[DTARN_ATTR_QUILT]);
    model->quiltItem = model->quiltFeature = nullptr;
    model->currentFeatureType = 0;
    model->node = node_;
  }

 private:
  dtarnFile* job_;
  dvfAssembly* node_;
  ZemModelitem quilt_;
  ZemFeature feature_ = {};
};

// Returns whether a quilt (a set of faces without a solid) isn't converted, because it is inactive
// or because it is a construction aid of the host that users don't see.
bool isLeftOut(const dtarnModel* model, ZemQuilt quilt, const ZemModelitem& item) {
  // The three queries share this flag, so it is read only after a query has succeeded. If one of
  // the first two fails, the quilt isn't left out for that reason and the next query decides.
  int flag = 0;
  if (ZemQuiltIsBackupgeometry(quilt, &flag) == 0 && flag == 1) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FACE,
               "Skipping conversion of Backup Geometry Quilts %d\n", item.id);
    return true;
  }
  if (ZemQuiltIsZone(model->model, quilt, &flag) == 0 && flag == 1) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FACE, "Skipping Zone Quilt %d\n", item.id);
    return true;
  }
  // If this query fails, the quilt is converted rather than lost.
  if (ZemGeomitemIsInactive(&item, &flag) != 0) {
    dpgWarning(1, "ZemGeomitemIsInactive failed in dtarnFileConvertSolidQuilt\n");
    return false;
  }
  return flag == 1;
}

// Returns false only if the visit of the faces broke off. A quilt without a usable item and one
// that is left out both return true, because they are no reason to give up the other quilts.
bool convertQuilt(dtarnFile* job, ZemQuilt quilt) {
  const dtarnModel* model = job->model;
  ZemModelitem item = {};
  if (ZemQuiltToGeomitem(model->model, quilt, &item) != 0 || item.id == 0) {
    dpgWarning(
        1, "ZemQuiltToGeomitem failed in dtarnFileConvertSolidQuilt: a quilt of %s is missing\n",
        model->fileName.c_str());
    return true;
  }
  if (isLeftOut(model, quilt, item)) return true;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FACE, "Converting Quilt %d\n", item.id);
  // The visit hands on nothing but the job, so the quilt reaches the function for its faces
  // through job->model. The scope must therefore exist before the visit and outlast it.
  const QuiltScope scope(job, item);
  const int status = ZemQuiltSurfaceVisit(quilt, dtarnFileConvertQuiltSurface, nullptr, job);
  if (!dtarnVisitIsBroken(job->model, "faces of quilts", status)) return true;
  dpgError(56229, 2, "ZemQuiltSurfaceVisit returned a general error\n");
  return false;
}

int dtarnFileConvertSolidQuilt(ZemQuilt quilt, int, void* data) {
  return dtarnVisitAnswer([=] { return convertQuilt(static_cast<dtarnFile*>(data), quilt); });
}

// ---- Sets of facets

struct FacetVertices {
  // The host allocates this array and the destructor frees it, so each early return in
  // convertFacet releases it too.
  ZemFacetVertex* data = nullptr;

  // Must be declared, because the deleted copy constructor suppresses the implicit default one.
  FacetVertices() = default;
  FacetVertices(const FacetVertices&) = delete;
  ~FacetVertices() {
    if (data) ZemFacetverticesFree(&data);
  }
};

// Adds one triangle to the current node. Every failure here costs at most this one facet: the
// function returns no status that could end the visit.
void convertFacet(dtarnFile* job, ZemFacet facet) {
  FacetVertices vertices;
  int count = 0;
  // The order matters: the size is asked only for an array that exists, and the count of exactly 3
  // keeps the index of the loop below within the array.
  if (ZemFacetVerticesGet(facet, &vertices.data) != 0 || !vertices.data ||
      ZemArraySizeGet(vertices.data, &count) != 0 || count != 3) {
    dpgWarning(1, "ZemFacetVerticesGet failed in dtarnFileConvertFacetset\n");
    return;
  }
  double direction[3];
  // The call comes first because direction is uninitialized until it succeeds. The components are
  // tested because they are narrowed to float below.
  const bool hasNormal = ZemFacetNormalGet(facet, direction) == 0 &&
                         std::all_of(direction, direction + 3, dtarnFitsFloat);
  if (!hasNormal) dpgWarning(1, "ZemFacetNormalGet failed in dtarnFileConvertFacetset\n");
  // Set anew for each facet, since one facet of a set may have a normal and the next may not.
  job->file->context.normalMode = hasNormal;
  dotVertex* corners[3];
  for (int i = 0; i < 3; i++) {
    double point[3];
    if (ZemFacetvertexPointGet(vertices.data[i], point) != 0) {
      dpgWarning(1, "ZemFacetvertexPointGet failed in dtarnFileConvertFacetset\n");
      return;
    }
    // All three corners get the normal of the facet: with (0, 0, 1), each corner has (0, 0, 1).
    // Without a normal the array is filled with zeros, so that no uninitialized value is read.
    float position[3], normal[3];
    for (int k = 0; k < 3; k++) {
      position[k] = static_cast<float>(point[k]);
      normal[k] = hasNormal ? static_cast<float>(direction[k]) : 0;
    }
    corners[i] = dvfAssemblyAddVertex(job->file, job->model->node, hasNormal ? 1 : 0, position,
                                      normal, nullptr, nullptr);
    // The triangle needs all three corners, so it is given up if one can't be created.
    if (!corners[i]) return;
  }
  dvfAssemblyAddMeshTriangle(job->file, job->model->node, corners);
}

int dtarnFileConvertFacetset(ZemFacet facet, int, void* data) {
  return dtarnVisitAnswer([=] { convertFacet(static_cast<dtarnFile*>(data), facet); });
}

// Converts a facet set, which consists of triangles. Returns false if the host fails with a general
// error.
bool convertFacetSet(dtarnFile* job, const ZemModelitem* set) {
  const dtarnModel* model = job->model;
  ZemFeature feature = {};
  if (ZemGeomitemFeatureGet(set, &feature) == 0) {
    dtarnFileSetLayerAttribute(job, &feature, false);
    dtarnFileFeatureGroupShown(job, &feature);
  } else {
    dtarnFileLeaveFeature(job);
  }
  dtarnItemAppearancePtr appearance = dtarnFaceLook(job, set->id);
  if (!appearance) {
    // The second attempt looks the set up as if it were a surface, with the same id and owner.
    const ZemModelitem item = {ZEM_ITEM_SURFACE, set->id, set->owner};
    appearance = dtarnItemAppearanceGet(job, ZEM_ITEM_SURFACE, set->id, &item);
  }
  // convertFacet takes no appearance, so it must be in the context before the visit starts. It is
  // the same for all facets of the set.
  job->file->context.appearance = dtarnFileAddSurfaceColour(job, appearance.get());
  const int status = ZemFacetsetFacetVisit(set, dtarnFileConvertFacetset, nullptr, job);
  // ZEM_TK_E_NOT_FOUND passes without a warning. Other failures are reported, but only a general
  // error makes the result false; after the rest, the sets that follow can still be converted.
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "Facets of item %d of %s are missing (err = %d)\n", set->id,
               model->fileName.c_str(), status);
  }
  return status != ZEM_TK_GENERAL_ERROR;
}

int dtarnFileConvertSolidFacetset(const ZemModelitem* set, int, void* data) {
  return dtarnVisitAnswer([=] { return convertFacetSet(static_cast<dtarnFile*>(data), set); });
}

}  // namespace

// Returns 0 if the output doesn't include quilts or if both visits went through, and otherwise the
// result of dpgError. If the visit of the quilts breaks off, the facet sets aren't visited.
int dtarnModelConvertQuilts(dtarnFile* job) {
  if (!(job->file->outputFlags & DVF_OUTPUT_DATUM_QUILT)) return 0;
  const ZemMdl model = job->model->model;
  const auto monitor = [](const char* line) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "%s\n", line);
  };
  monitor("Converting quilts");
  // Any value but 0 means yes: 1 and 2 both give DVF_BODY_DATUM, and 0 gives DVF_BODY_OTHER. The
  // kind is set once, before both visits, so it holds for facet sets as well as quilts.
  const bool asDatum = drcpFileGetInteger(job->file->recipe->adapter, "convQuiltAsDatum", 1) != 0;
  job->file->context.bodyKind = asDatum ? DVF_BODY_DATUM : DVF_BODY_OTHER;
  int status = ZemSolidQuiltVisit(model, dtarnFileConvertSolidQuilt, nullptr, job);
  if (dtarnVisitIsBroken(job->model, "quilts", status)) {
    return dpgError(56234, 2, "ZemSolidQuiltVisit returned a general error\n");
  }
  monitor("Converted quilts");
  monitor("Converting Faceted data");
  status = ZemSolidFacetsetVisit(model, dtarnFileConvertSolidFacetset, nullptr, job);
  if (dtarnVisitIsBroken(job->model, "sets of facets", status)) {
    return dpgError(56316, 2, "ZemSolidFacetsetVisit returned a general error\n");
  }
  monitor("Converted Faceted data");
  return 0;
}
