// Inside the library: converts exact faces to the form in which shape files store them.
//
// In a shape file, loops run counter-clockwise in the parameter plane of their surface. In the
// geometry kernel they run clockwise as seen from outside the face. In the file a face can also
// have a NURB surface of the same shape, beside its own surface or instead of it.
#pragma once

#include <vector>

struct dglFace;
struct dglSettings;

namespace ol {

// Changes faces for writing. The destructor restores them.
class FaceForms {
 public:
  FaceForms() = default;
  FaceForms(const FaceForms&) = delete;
  ~FaceForms();

  void turnLoops(dglFace* face);  // reverses the loops if the file needs it

  // addNurb adds a NURB surface beside the face's own surface, if it can be computed. replaceByNurb
  // makes it the main surface.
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
