#include <vector>

#include "converter/entry/file.h"
#include "converter/models/face.h"
#include "geometry/dmd/matrix.h"
#include "mesh/dot/group.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shape.h"
#include "structure/dvf/shape_add.h"

int32_t dtarnFileAddTriangleSet(dtarnFile* job, dglFace* face, int32_t vertexCount,
                                ZemPoint3d* points, const ZemPoint3d* normals,
                                const float (*texture)[2], int32_t triangleCount,
                                const ZemTriangle* triangles, dtarnWinding winding) {
  dvfFile* file = job->file;
  const dtarnModel* model = job->model;
  dvfAssembly* node = model->node;
  const uint8_t format = texture ? DOT_VERTEX_NORMAL | DOT_VERTEX_UV : DOT_VERTEX_NORMAL;
  file->context.normalMode = format;

  std::vector<dotVertex*> vertices(static_cast<size_t>(vertexCount));
  for (int32_t i = 0; i < vertexCount; i++) {
    double direction[3] = {normals[i][0], normals[i][1], normals[i][2]};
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
  const int second = winding == DTARN_WINDING_REVERSE ? 2 : 1;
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
