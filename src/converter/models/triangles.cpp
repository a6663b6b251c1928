#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/models/face.h"
#include "converter/models/face_texture.h"
#include "converter/models/finite.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

bool isUsable(const dmdVector& v) {
  return dtarnFitsFloat(v.x) && dtarnFitsFloat(v.y) && dtarnFitsFloat(v.z);
}

// Replaces each vertex normal that has an infinite or too large component by the average normal of
// the triangles at this vertex. Returns the number of replaced normals.
int32_t mendNormals(std::vector<dmdVector>* normals, const ZemPoint3d* points,
                    int32_t triangleCount, const ZemTriangle* triangles, dtarnWinding winding) {
  std::vector<bool> bad(normals->size());
  int32_t count = 0;
  for (size_t i = 0; i < bad.size(); i++) {
    if (isUsable((*normals)[i])) continue;
    (*normals)[i] = {0, 0, 0};
    bad[i] = true;
    count++;
  }
  if (count == 0) return 0;
  const auto isVertex = [&](int32_t i) { return i >= 0 && static_cast<size_t>(i) < bad.size(); };
  for (int32_t t = 0; t < triangleCount; t++) {
    const int32_t* corners = triangles[t];
    if (!std::all_of(corners, corners + 3, isVertex)) continue;
    const dmdVector a = points[corners[0]], b = points[corners[1]], c = points[corners[2]];
    const dmdVector normal =
        winding == DTARN_WINDING_REVERSE ? cross(c - a, b - a) : cross(b - a, c - a);
    if (!isUsable(normal)) continue;
    for (int k = 0; k < 3; k++) {
      if (bad[corners[k]]) (*normals)[corners[k]] = (*normals)[corners[k]] + normal;
    }
  }
  for (size_t i = 0; i < bad.size(); i++) {
    if (bad[i]) (*normals)[i] = unit((*normals)[i]);
  }
  return count;
}

}  // namespace

int32_t dtarnFileAddTriangleSet(dtarnFile* job, dglFace* face, int32_t vertexCount,
                                ZemPoint3d* points, const ZemPoint3d* hostNormals,
                                const float (*texture)[2], int32_t triangleCount,
                                const ZemTriangle* triangles, dtarnWinding winding) {
  dvfFile* file = job->file;
  const dtarnModel* model = job->model;
  dvfAssembly* node = model->node;
  std::vector<dmdVector> normals(hostNormals, hostNormals + vertexCount);
  const int32_t mended = mendNormals(&normals, points, triangleCount, triangles, winding);
  if (mended > 0) {
    dpgError(DTARN_ERROR_LOOK, 1, "%d normals of a face of %s are no numbers and made anew\n",
             mended, model->fileName.c_str());
  }
  const uint8_t format = texture ? DOT_VERTEX_NORMAL | DOT_VERTEX_UV : DOT_VERTEX_NORMAL;
  file->context.normalMode = format;

  std::vector<dotVertex*> vertices(static_cast<size_t>(vertexCount));
  for (int32_t i = 0; i < vertexCount; i++) {
    double direction[3];
    normals[i].store(direction);
    if (model->placed) {
      dmdMatrixTransformPoint(points[i], points[i], model->placement);
      dmdMatrixTransformDirection(direction, direction, model->placement);
    }
    float point[3], normal[3];
    for (int k = 0; k < 3; k++) {
      point[k] = static_cast<float>(points[i][k]);
      normal[k] = static_cast<float>(direction[k]);
    }
    vertices[static_cast<size_t>(i)] = dvfAssemblyAddVertex(
        file, node, format, point, normal, nullptr, texture ? texture[i] : nullptr);
  }

  if (!node->shape) dvfAssemblyCreateShape(node);
  dotGroup* group = dvfAssemblyGetFaceGroup(file, node, face);
  const bool isMirrored = model->placed && dmdMatrixIsMirror(model->placement);
  const int second = (winding == DTARN_WINDING_REVERSE) != isMirrored ? 2 : 1;
  int32_t leftOut = 0;
  for (int32_t t = 0; t < triangleCount; t++) {
    dotVertex* corners[3];
    bool valid = true;
    for (int k = 0; k < 3; k++) {
      const int32_t index = triangles[t][k];
      corners[k] =
          index >= 0 && index < vertexCount ? vertices[static_cast<size_t>(index)] : nullptr;
      valid = valid && corners[k];
    }
    if (valid) {
      dotGroupAddTriangle(node->shape->octree, group, corners[0], corners[second],
                          corners[3 - second]);
    } else {
      leftOut++;
    }
  }
  return leftOut;
}

void dtarnFileAddMesh(dtarnFile* job, dglFace* face, const char* what, int32_t id, dtarnMesh* mesh,
                      const std::vector<std::array<float, 2>>& texture) {
  const auto* places =
      texture.empty() ? nullptr : reinterpret_cast<const float(*)[2]>(texture.data());
  const int32_t leftOut = dtarnFileAddTriangleSet(
      job, face, mesh->vertices.count, mesh->vertices.data, mesh->normals.data, places,
      mesh->triangles.count, mesh->triangles.data, mesh->winding);
  if (leftOut == 0) return;
  const auto isMissing = [mesh](int32_t corner) {
    return corner < 0 || corner >= mesh->vertices.count;
  };
  const ZemTriangle* triangles = mesh->triangles.data;
  const auto missing = static_cast<int32_t>(
      std::count_if(triangles, triangles + mesh->triangles.count,
                    [&](const ZemTriangle& t) { return std::any_of(t, t + 3, isMissing); }));
  const auto report = [&](int32_t count, const char* fault) {
    if (count == 0) return;
    dpgError(DTARN_ERROR_GEOMETRY, 1, "%s %d of %s has %d triangles with corners that %s\n", what,
             id, job->model->fileName.c_str(), count, fault);
  };
  report(missing, "don't exist");
  report(leftOut - missing, "are no numbers, or too far away for a shape file");
}
