// Where the next geometry of a structure file goes and how it looks. The converter sets it before
// it adds faces, curves and points (shape_add.h), together with the file's attribute lists for
// bodies and items (file_attributes.h).
#pragma once

#include <cstdint>

struct dappAppearance;
struct dglEdgeLineStyle;

struct dvfGeometryContext {
  dappAppearance* appearance;  // not owned, like the line style
  dglEdgeLineStyle* lineStyle;
  uint8_t normalMode;  // of meshes: 0 plain, 1 with normals, 5 with texture coordinates too
  uint8_t bodyKind;
  int32_t bodyId;
  int32_t lodIndex;
  int32_t containerIndex;
};
