/*
 * Turns the triangles that the host supplies for a cable into meshes on one face of the current
 * node. Tessellations and colours come from two host calls and are paired by index, so their
 * counts are compared before anything is added. For each surface the chosen colour is put into the
 * file's context first, and then addSurface adds the mesh.
 */
#include "converter/models/cable_surfaces.h"

#include <array>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/models/face.h"
#include "converter/models/face_texture.h"
#include "converter/models/tessellation_input.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

// This destructor runs before that of the base, so the array can still be read while its elements
// are freed.
struct Tessellations : dtarnHostArray<ZemTessellation> {
  ~Tessellations() {
    for (int i = 0; i < count; i++) ZemTessellationFree(data[i]);
  }
};

void addSurface(dtarnFile* job, int32_t cable, dglFace* face, ZemTessellation tessellation) {
  dtarnMesh mesh;
  // The parameters only place a texture. Without them the cable is still shown.
  if (!mesh.read(tessellation, true) && !mesh.read(tessellation, false)) {
    dpgWarning(1, "A surface of cable %d of %s is missing: the host can't give its triangles\n",
               cable, job->model->fileName.c_str());
    return;
  }
  if (mesh.isEmpty()) return;
  std::vector<std::array<float, 2>> places;
  // Texture places are used only if there is one for each vertex. With 4 vertices and 3 pairs the
  // list stays empty.
  if (mesh.parameters.count >= mesh.vertices.count) {
    for (int i = 0; i < mesh.vertices.count; i++) {
      const double* uv = mesh.parameters.data[i];
      places.push_back({static_cast<float>(uv[0]), static_cast<float>(uv[1])});
    }
  }
  dtarnFileAddMesh(job, face, "Cable", cable, &mesh, places);
}

}  // namespace

bool dtarnFileConvertCableSurfaces(dtarnFile* job, const ZemFeature* cable,
                                   dappAppearance* appearance) {
  dtarnTessellationInput input;
  dtarnHostArray<ZemSurface> surfaces, colouredSurfaces;
  Tessellations tessellations;
  dtarnHostArray<ZemColor> colours;
  int status = input.allocate();
  if (status == 0) {
    input.setLimits(job);
    status =
        ZemCableSurfacesTessellationsGet(cable, input.handle, &surfaces.data, &tessellations.data);
  }
  // If only the measuring fails, the message shows status 0.
  if (status != 0 || !tessellations.measure()) {
    dpgError(56334, 1,
             "Failed to retrieve tessellation info of cable %d using "
             "ZemCableSurfacesTessellationsGet, error [%d].\n",
             cable->id, status);
    return false;
  }
  status = ZemCableSurfacesColorsGet(cable, &colouredSurfaces.data, &colours.data);
  if (status != 0) {
    dpgError(56339, 1, "Failed to get colors of cable %d, error [%d].\n", cable->id, status);
    return false;
  }
  // With 3 surfaces and 2 colours the loop below would read past the colours, so such a cable is
  // left out entirely.
  if (!surfaces.measure() || !colours.measure() || surfaces.count != colours.count ||
      surfaces.count != tessellations.count) {
    dpgWarning(1, "Number of  Colors and Number of surface do not match %d\n", cable->id);
    return false;
  }
  // Returning before the face is created keeps an empty face out of the node.
  if (surfaces.count == 0) return true;  // a bundle of cables has no surfaces of its own

  dappAppearance* painted = dtarnFileAddSurfaceColour(job, dtarnModelPaint(job->model).get());
  job->file->context.appearance = painted ? painted : appearance;
  dglFace* face = dvfAssemblyAddFaceWithLoops(job->file, job->model->node, nullptr, nullptr);
  for (int i = 0; i < surfaces.count; i++) {
    dappAppearance* own = dtarnColourAppearanceGet(job, &colours.data[i]);
    // The component's paint wins over the surface's own colour, and `appearance` is the last
    // resort. A red cable in a component painted green becomes green.
    job->file->context.appearance = painted ? painted : own ? own : appearance;
    addSurface(job, cable->id, face, tessellations.data[i]);
  }
  return true;
}
