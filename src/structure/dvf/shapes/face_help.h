// Help for exact faces that the geometry kernel can't turn into triangles.
//
// The structure model optimises and writes shapes on its own. While it writes the shapes of a model
// that the host still has in memory, the converter provides this help. Without it such faces are
// lost, which is reported.
#pragma once

struct dglFace;

struct dvfFaceHelp {
  // Adds triangles for the face to the shape that contains it. Returns false if there are none.
  bool (*divide)(void* data, dglFace* face);
  void* data;
};
extern dvfFaceHelp dvfFaceHelper;
