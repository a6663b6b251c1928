#include "converter/models/tessellation_input.h"

#include <utility>

#include "converter/entry/file.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/file.h"
#include "structure/dvf/tolerance.h"

namespace {

struct RefusedLimits {
  bool isReported = false;
};

}  // namespace

// Tells the host how fine its triangles must be: the greatest distance from the surface in the
// model's length unit, and the greatest angle in radians.
void dtarnTessellationInput::setLimits(dtarnFile* job) {
  // The greatest angle between neighbouring triangles, in radians. It is used if the recipe limits
  // only their distance from the surface (chord height). Even the smallest hole gets 13 sides then.
  constexpr double kDefaultAngle = 0.5;
  const dvfFile* file = job->file;
  const bool limited =
      (file->toleranceFlags & DVF_TOLERANCE_CHORD_HEIGHT) && file->limits.maxChordHeight < kNoLimit;
  const double chordHeight = limited ? dvfFileGetChordHeight(file) : 0;
  const bool isOpen = file->limits.maxEdgeAngle == 0 && chordHeight > 0;
  const double angle = isOpen ? kDefaultAngle : file->limits.maxEdgeAngle;
  const int angleStatus = ZemSurfacetessellationinputAnglecontrolSet(handle, angle);
  const int heightStatus = ZemSurfacetessellationinputChordheightSet(handle, chordHeight);
  const bool isRefused = (angle > 0 && angleStatus != 0) || (chordHeight > 0 && heightStatus != 0);
  if (isRefused && !std::exchange(job->record<RefusedLimits>().isReported, true)) {
    dpgWarning(1, "Meshes may be coarser than wanted: the host refuses the limits (err = %d, %d)\n",
               heightStatus, angleStatus);
  }
}
