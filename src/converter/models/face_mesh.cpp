// Gets the triangles of a face from the host and adds the face to the structure node.
#include <array>
#include <unordered_map>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/contours.h"
#include "converter/models/datum_label.h"
#include "converter/models/face.h"
#include "converter/models/face_texture.h"
#include "converter/models/item_id.h"
#include "converter/models/tessellation_input.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/transform.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/face_help.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

const char* modelName(const dtarnFile* job) { return job->model->fileName.c_str(); }

// Gets the triangles of a face from the host. Returns false if the host fails, with a warning, or
// if the triangles can't be used, without one.
bool tessellate(dtarnFile* job, int32_t faceId, ZemSurface surface,
                const dtarnItemAppearance* textured, dtarnMesh* mesh) {
  dtarnTessellationInput input;
  int status = input.allocate();
  if (status != 0) {
    dpgWarning(1, "Failed to Allocate input data for Tessellation for surface id %d: [err=%d]\n",
               faceId, status);
    return false;
  }
  input.setLimits(job);
  ZemSurfacetessellationinputStepsizeSet(input.handle, -1.0);
  if (textured) dtarnSetTextureProjection(job, input.handle, *textured);
  ZemTessellation tessellation = nullptr;
  status = ZemSurfaceTessellationGet(surface, input.handle, &tessellation);
  if (status != 0) {
    dpgWarning(1, "Failed to compute tesselation for %d: [err=%d]\n", faceId, status);
    return false;
  }
  const bool complete = mesh->read(tessellation, textured != nullptr);
  ZemTessellationFree(tessellation);
  return complete;
}

// Returns whether the triangles of a face must come from the host. The geometry kernel can compute
// them for exact faces, but only the host knows the texture coordinates.
bool wantsTriangles(const dtarnFile* job, const dglFace* face,
                    const dtarnItemAppearance* textured) {
  return (job->file->outputFlags & DVF_OUTPUT_TESSELLATION) &&
         job->model->currentFeatureType != ZEM_FEAT_DATUM_PLANE &&
         (job->useTarnTess != 0 || !face || textured);
}

// Adds the label of a datum plane. It stands at the corner of the plane where u is smallest and v
// is greatest.
void addPlaneLabel(dtarnFile* job, const dglFace* face, int32_t faceId) {
  double rangeU[2], rangeV[2], point[3];
  dglSurfaceGetRange(face->surface, rangeU, rangeV);
  const double corner[2] = {rangeU[0], rangeV[1]};
  if (dglSurfaceGetPoint(face->surface, corner, point) != 0) return;
  dtarnFileAddDatumLabel(job, job->model->datumLabel, DVF_MARKUP_PLANE_LABEL, point, "AL", faceId);
}

void setId(const dtarnModel* model, dglFace* face, int32_t faceId) {
  dpgAttrListSetId(&face->attributes, dtarnModelItemId(model, "A", faceId).c_str());
}

void addFace(dtarnFile* job, dglFace* face, int32_t faceId) {
  const dtarnModel* model = job->model;
  setId(model, face, faceId);
  if (model->currentFeatureType == ZEM_FEAT_DATUM_PLANE) {
    face->kind = DVF_FACE_DATUM;
    if (face->surface) addPlaneLabel(job, face, faceId);
  } else if (model->currentFeatureType == ZEM_FEAT_THREAD) {
    face->kind = DVF_FACE_COSMETIC;
  }
  dvfAssemblyAddFace(job->file, model->node, face);
  if (dpgMonitorIsOn(DPG_MONITOR_APPLICATION, DTARN_MONITOR_TEXTURE)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_TEXTURE, "Adding Face:\n");
    dglFaceDump(face, job->file->limits, 4);
  }
}

void addTriangles(dtarnFile* job, int32_t faceId, dglFace* face, dtarnMesh* mesh,
                  const dtarnItemAppearance* textured) {
  std::vector<std::array<float, 2>> texture;
  if (textured) texture = dtarnPlaceTexture(job, *textured, *mesh);
  dtarnFileAddMesh(job, face, "Face", faceId, mesh, texture);
}

// ---- Exact faces that the geometry kernel is to divide

struct Undivided {
  struct Face {
    ZemSurface surface;
    int32_t id;
    dvfAssembly* node;
    dappAppearance* appearance;
  };
  std::unordered_map<const dglFace*, Face> faces;
};

bool divideByHost(void* data, dglFace* face) {
  auto* job = static_cast<dtarnFile*>(data);
  dtarnModel* model = job->model;
  const auto& faces = model->record<Undivided>().faces;
  const auto found = faces.find(face);
  if (found == faces.end()) return false;
  const Undivided::Face& undivided = found->second;
  dtarnMesh mesh;
  if (!tessellate(job, undivided.id, undivided.surface, nullptr, &mesh) || mesh.isEmpty()) {
    return false;
  }
  dpgError(DTARN_ERROR_SURFACE, 1,
           "Face %d of %s takes the host's triangles, as its exact form can't be divided\n",
           undivided.id, modelName(job));
  job->file->context.appearance = undivided.appearance;
  dvfAssembly* node = std::exchange(model->node, undivided.node);
  addTriangles(job, undivided.id, face, &mesh, nullptr);
  model->node = node;
  return true;
}

// Returns whether faces without an exact surface need ids. They do if assemblies or the author's
// saved views (combined states) can give single faces a colour, because these refer to the faces by
// id. Linked files (`outputLink`) are shared with other products, whose assemblies can do so, too.
bool facesNeedIds(const dtarnFile* job) {
  const uint32_t flags = job->file->outputFlags;
  return dtarnState.facesArePainted || (flags & (DVF_OUTPUT_SINGLE_SHAPE | DVF_OUTPUT_LINK)) ||
         ((flags & DVF_OUTPUT_AUTHOR_STATE) && (job->stateFlags & DTARN_STATE_ALL));
}

}  // namespace

dtarnFaceHelp::dtarnFaceHelp(dtarnFile* job) : job_(job) { dvfFaceHelper = {divideByHost, job}; }

dtarnFaceHelp::~dtarnFaceHelp() {
  dvfFaceHelper = {};
  job_->model->record<Undivided>().faces.clear();
}

int dtarnFileTessellateFace(dtarnFile* job, int32_t faceId, ZemSurface surface, dglFace* face,
                            const dtarnItemAppearancePtr& appearance) {
  dvconProgressUpdate();
  const dtarnModel* model = job->model;
  const dtarnItemAppearance* textured =
      job->textureFlags && appearance && appearance->placement.projection ? appearance.get()
                                                                          : nullptr;
  dtarnMesh mesh;
  bool hasTriangles = false;
  if (wantsTriangles(job, face, textured)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Tessellating Surface id: %d\n",
               faceId);
    if ((textured && dtarnGetTexturedMesh(job, faceId, &mesh)) ||
        tessellate(job, faceId, surface, textured, &mesh)) {
      hasTriangles = !mesh.isEmpty();
      if (!hasTriangles && !face && !dtarnFaceIsNarrow(job, surface, dtarnGetChordHeight(job))) {
        dpgWarning(1, "The host has no triangles for face %d of %s: it is missing\n", faceId,
                   modelName(job));
      }
    } else if (face) {
      dpgError(56315, 3, "Tarn failed to generate a tessellation for face %d of %s\n", faceId,
               modelName(job));
    } else {
      dpgError(56225, 1, "Failed to generate an analytical or tessellated form for face %d of %s\n",
               faceId, modelName(job));
    }
  }
  if (!face && !hasTriangles) return 0;

  if (model->currentFeatureType == ZEM_FEAT_DATUM_PLANE) {
    dtarnColorToAppearance(job, nullptr, DTARN_COLOUR_DATUM);
  } else {
    job->file->context.appearance = dtarnFileAddAppearance(job, appearance.get());
  }
  if (face) {
    if (model->placed) dglFaceTransform(face, model->placement, DGL_PASS_PLACEMENT);
    addFace(job, face, faceId);
    if (job->useTarnTess == 0 && !hasTriangles && wantsTriangles(job, nullptr, nullptr)) {
      job->model->record<Undivided>().faces[face] = {surface, faceId, model->node,
                                                     job->file->context.appearance};
    }
  } else {
    face = dvfAssemblyAddFaceWithLoops(job->file, model->node, nullptr, nullptr);
    if (facesNeedIds(job)) {
      setId(model, face, faceId);
    } else {
      dtarnState.facesLackIds = true;
    }
  }
  if (hasTriangles) addTriangles(job, faceId, face, &mesh, textured);
  return 0;
}
