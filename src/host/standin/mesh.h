// Triangles of faces, as fine as the plug-in wants them. Neighbouring faces have the same points on
// their common edge.
#pragma once

#include "host/standin/fineness.h"

namespace host {

// Returns the triangles of a face. If the model file gives triangles, these are returned. But when
// the neighbouring face has additional points on a common straight edge, new triangles with the
// same points are made, so that no gap can appear between the faces.
std::shared_ptr<const Face::Mesh> meshOf(const Face& face, const Fineness& fineness);

}  // namespace host
