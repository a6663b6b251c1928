#include "converter/models/face_texture.h"

#include <cmath>
#include <memory>
#include <unordered_map>

#include "converter/client/host.h"
#include "converter/entry/appearance.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dmd/vector.h"
#include "structure/dvf/file.h"

namespace {

// Reads an array from the host with its function `get`. If `array` has contents from an earlier
// attempt, they are freed. Returns false if the host fails.
template <class T>
bool getArray(int (*get)(ZemTessellation, T**), ZemTessellation tessellation,
              dtarnHostArray<T>* array) {
  if (array->data) ZemArrayFree(&array->data);
  array->count = 0;
  return get(tessellation, &array->data) == 0 && array->measure();
}

// The host's triangles for all textured faces of a model. The arrays have one entry for each face.
struct TexturedFaces {
  ZemMdl model = nullptr;                    // the model that was read last
  std::unordered_map<int32_t, int> indices;  // by face id; empty if the host fails
  ZemTessellation* tessellations = nullptr;
  ZemImage* images = nullptr;
  dtarnHostArray<void*> unknown;
  ZemTexturePlacement* placements = nullptr;

  TexturedFaces() = default;
  TexturedFaces(const TexturedFaces&) = delete;
  ~TexturedFaces() {
    if (tessellations) ZemTessellationArrayFree(&tessellations);
    if (images) ZemImageArrayFree(&images);
    if (placements) ZemTextureplacementArrayFree(&placements);
  }

  void read(const dtarnModel* of, int32_t faceId) {
    model = of->model;
    dtarnHostArray<int> path, ids;
    if (of->path.count > 0) {
      int status = ZemArrayAlloc(0, of->path.count, &path.data);
      if (status == 0) status = ZemArrayObjectAdd(&path.data, of->path.count, of->path.ids);
      if (status != 0) {
        dpgWarning(1,
                   "Failed to Allocate memory for component path for Tessellation for surface id "
                   "%d: [err=%d]\n",
                   faceId, status);
        return;
      }
    }
    if (ZemSolidTessellationTextureinfoGet(-1, path.data, &ids.data, &tessellations, &images,
                                           reinterpret_cast<void**>(&unknown.data),
                                           &placements) == 0 &&
        tessellations && ids.measure()) {
      for (int i = 0; i < ids.count; i++) indices.emplace(ids.data[i], i);
    }
  }

  ZemTessellation find(int32_t faceId) const {
    const auto found = indices.find(faceId);
    return found == indices.end() ? nullptr : tessellations[found->second];
  }
};

using TexturedModel = std::unique_ptr<TexturedFaces>;  // attached to the model with record()

// The host lists the corners of triangles either clockwise or counter-clockwise. Finds out which it
// is for this mesh: compares the direction of the first three vertices with the normal at the first
// one.
dtarnWinding findWinding(const dtarnMesh& mesh) {
  constexpr double kRounding = 1e-6;
  if (mesh.vertices.count < 3) return DTARN_WINDING_KEEP;
  const ZemPoint3d* p = mesh.vertices.data;
  const dmdVector normal = unit(cross(dmdVector(p[1]) - p[0], dmdVector(p[2]) - p[0]));
  const double cosine = dot(normal, mesh.normals.data[0]);
  if (std::fabs(cosine) > 1 + kRounding) {
    dpgWarning(2, "Tessellation point normal and triangle normal incorrect\n");
    return DTARN_WINDING_REVERSE;
  }
  if (cosine < 0) {
    dpgWarning(2, "Tessellation point normal and triangle vector normal opposite\n");
    return DTARN_WINDING_REVERSE;
  }
  return DTARN_WINDING_KEEP;
}

// An assembly that gives a component a texture may have another unit than the current model, whose
// faces get it. Returns the length of the assembly's unit in the model's.
double unitOf(const dtarnFile* job, const dtarnItemAppearance& appearance) {
  return appearance.unit / job->model->unitScale;
}

}  // namespace

bool dtarnMesh::read(ZemTessellation tessellation, bool withParameters) {
  return getArray(ZemTessellationVerticesGet, tessellation, &vertices) &&
         getArray(ZemTessellationNormalsGet, tessellation, &normals) &&
         getArray(ZemTessellationFacetsGet, tessellation, &triangles) &&
         (!withParameters || getArray(ZemTessellationParamsGet, tessellation, &parameters)) &&
         normals.count >= vertices.count;
}

void dtarnSetTextureProjection(const dtarnFile* job, ZemTessellationInput input,
                               const dtarnItemAppearance& appearance) {
  // The host's number for each way of projecting a texture. The index is
  // `ZemTexturePlacement::projection`.
  constexpr int kProjections[] = {4, 1, 3, 2, 0};
  constexpr int kOther = 4;
  const ZemTexturePlacement& placement = appearance.placement;
  const bool isKnown = placement.projection >= 0 && placement.projection <= 4;
  const double* p = placement.values;
  const double unit = unitOf(job, appearance);
  // `p` contains the x, y and z axis, one after the other, and then the origin. The host expects
  // the x components of the three axes first, then their y and z components, and then the origin.
  const double values[12] = {p[0], p[3], p[6], p[1],        p[4],         p[7],
                             p[2], p[5], p[8], unit * p[9], unit * p[10], unit * p[11]};
  ZemSurfacetessellationinputUvprojectionSet(
      input, isKnown ? kProjections[placement.projection] : kOther, values);
}

bool dtarnGetTexturedMesh(dtarnFile* job, int32_t faceId, dtarnMesh* mesh) {
  const dtarnModel* model = job->model;
  if (!dtarnModelIsPart(model) ||
      drcpFileGetInteger(job->file->recipe->adapter, "solidTessellationTextureInfoGet", 1) == 0) {
    return false;
  }
  TexturedModel& faces = job->model->record<TexturedModel>();
  if (!faces || faces->model != model->model) {
    faces = std::make_unique<TexturedFaces>();
    faces->read(model, faceId);
  }
  const ZemTessellation tessellation = faces->find(faceId);
  if (!tessellation) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_TEXTURE,
               "Failed to get texture info using Tessellation for surface id %d:\n", faceId);
    return false;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_TEXTURE,
             "Calcuating texture using ZemSolidTessellationTextureinfoGet for surface [%d], \n",
             faceId);
  if (!mesh->read(tessellation, true)) return false;
  mesh->winding = findWinding(*mesh);
  return true;
}

void dtarnForgetTexturedMeshes(dtarnFile* job) { job->model->record<TexturedModel>().reset(); }

bool dtarnGetTextureMatrix(const dtarnItemAppearance& appearance, ZemPoint3d matrix[3]) {
  // The appearance of a face has the item type of a part, but the host finds the texture matrix
  // only under the type of a surface.
  const int type = appearance.type == ZEM_ITEM_PART ? ZEM_ITEM_SURFACE : appearance.type;
  return ZemSurfpropsGetTextureMatrix(appearance.owner, type, appearance.id, 0, matrix) == 0;
}

std::vector<std::array<float, 2>> dtarnPlaceTexture(dtarnFile* job,
                                                    const dtarnItemAppearance& appearance,
                                                    const dtarnMesh& mesh) {
  std::vector<std::array<float, 2>> places;
  if (mesh.parameters.count < mesh.vertices.count) return places;
  ZemPoint3d a[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  if (!dtarnGetTextureMatrix(appearance, a)) {
    dpgError(56224, 1, "Call to ZemSurfpropsGetTextureMatrix failed\n");
  }
  const double unit = unitOf(job, appearance);
  for (int i = 0; i < mesh.vertices.count; i++) {
    const double *uv = mesh.parameters.data[i], u = uv[0] / unit, v = uv[1] / unit;
    places.push_back({static_cast<float>(u * a[0][0] + v * a[1][0] + a[2][0]),
                      static_cast<float>(u * a[0][1] + v * a[1][1] + a[2][1])});
    if (std::isfinite(places.back()[0]) && std::isfinite(places.back()[1])) continue;
    dpgError(DTARN_ERROR_LOOK, 1,
             "A texture of %s has places that are no numbers and is left out\n",
             job->model->fileName.c_str());
    return {};
  }
  return places;
}
