// Inside the library: exact faces in the form that a shape file has.
//
// Loops run counter-clockwise in the parameters of their surface there, while those of the geometry
// kernel run clockwise seen from outside the face. Beside or in place of its own surface a face can
// have a NURB surface of the same shape.
#pragma once

#include <vector>

struct dglFace;
struct dglSettings;

namespace ol {

// The faces are as they were when this goes.
class FaceForms {
 public:
  FaceForms() = default;
  FaceForms(const FaceForms&) = delete;
  ~FaceForms();

  void turnLoops(dglFace* face);  // unless they run as the file wants them

  // Beside its own surface, if it can be made; in place of it.
  void addNurb(dglFace* face, const dglSettings& limits);
  void replaceByNurb(dglFace* face, const dglSettings& limits);

 private:
  struct Change {
    dglFace* face;
    void (*undo)(dglFace* face);
  };
  std::vector<Change> changes_;
};

}  // namespace ol
