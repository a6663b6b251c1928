#include "converter/models/tessellation_input.h"

#include "geometry/dgl/settings.h"
#include "structure/dvf/file.h"
#include "structure/dvf/tolerance.h"

// Chord heights are in units of the model, and angles in radians.
void dtarnTessellationInput::setLimits(const dvfFile* file) {
  // When only the chord height is limited: even the smallest hole keeps 13 sides.
  constexpr double kDefaultAngle = 0.5;
  const bool limited =
      (file->toleranceFlags & DVF_TOLERANCE_CHORD_HEIGHT) && dglLimits.maxChordHeight < kNoLimit;
  const double chordHeight = limited ? dvfFileGetChordHeight(file) : 0;
  const bool isOpen = dglLimits.maxEdgeAngle == 0 && chordHeight > 0;
  ZemSurfacetessellationinputAnglecontrolSet(handle,
                                             isOpen ? kDefaultAngle : dglLimits.maxEdgeAngle);
  ZemSurfacetessellationinputChordheightSet(handle, chordHeight);
}
