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

// Changes faces of the model so that they can be written to a shape file: reverses their borders
// and adds NURB surfaces where necessary. The destructor undoes the changes.
class FaceForms {
 public:
  FaceForms() = default;
  FaceForms(const FaceForms&) = delete;
  ~FaceForms();

  void turnLoops(dglFace* face);  // reverses the loops if the file needs it

  // Give a face a second surface, a NURB surface of the same shape. With addNurb, the face's own
  // surface remains the first one; with replaceByNurb, the NURB surface becomes the first one.
  // Nothing changes if no NURB surface can be computed. `limits` are the allowed deviations.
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
