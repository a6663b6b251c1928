// Triangles for exact faces that the geometry kernel can't divide.
//
// A shape is optimised and written by itself, so the converter stands by while it writes those of a
// model that the host still has. Without it such faces are lost, and reported.
#pragma once

struct dglFace;

struct dvfFaceHelp {
  // Gives the face triangles in the shape that holds it; false when there are none.
  bool (*divide)(void* data, dglFace* face);
  void* data;
};
extern dvfFaceHelp dvfFaceHelper;
