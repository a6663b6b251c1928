// Help for exact faces that the geometry kernel can't turn into triangles.
//
// The structure model optimises and writes shapes on its own. While it writes the shapes of a model
// that the host program still has in memory, the converter provides this help. Without it such
// faces are lost, which is reported.
#pragma once

struct dglFace;

struct dvfFaceHelp {
  // Makes triangles for a face and adds them to the face's shape. Returns true on success, false if
  // there are none. Pass the member `data`, which follows here, as the first argument.
  bool (*divide)(void* data, dglFace* face);
  void* data;
};
extern dvfFaceHelp dvfFaceHelper;
