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

double dtarnGetChordHeight(const dtarnFile* job) {
  const dvfFile* file = job->file;
  const bool limited =
      (file->toleranceFlags & DVF_TOLERANCE_CHORD_HEIGHT) && file->limits.maxChordHeight < kNoLimit;
  return limited ? dvfFileGetChordHeight(file) : 0;
}

// Tells the host how fine its triangles must be: the greatest distance from the surface in the
// model's length unit, and the greatest angle in radians.
void dtarnTessellationInput::setLimits(dtarnFile* job) {
  // The greatest angle between neighbouring triangles, in radians. It is used if the recipe limits
  // only their distance from the surface (chord height). Even the smallest hole gets 13 sides then.
  constexpr double kDefaultAngle = 0.5;
  const double chordHeight = dtarnGetChordHeight(job), maxAngle = job->file->limits.maxEdgeAngle;
  const double angle = maxAngle == 0 && chordHeight > 0 ? kDefaultAngle : maxAngle;
  const int angleStatus = ZemSurfacetessellationinputAnglecontrolSet(handle, angle);
  const int heightStatus = ZemSurfacetessellationinputChordheightSet(handle, chordHeight);
  const bool isRefused = (angle > 0 && angleStatus != 0) || (chordHeight > 0 && heightStatus != 0);
  if (isRefused && !std::exchange(job->record<RefusedLimits>().isReported, true)) {
    dpgWarning(1, "Meshes may be coarser than wanted: the host refuses the limits (err = %d, %d)\n",
               heightStatus, angleStatus);
  }
}
