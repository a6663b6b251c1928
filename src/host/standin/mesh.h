// Triangles of faces, as fine as the plug-in wants them. Neighbouring faces have the same points on
// their common edge.
#pragma once

#include "host/standin/fineness.h"

namespace host {

// Returns the triangles of a face. Those that the model file gives are used as they are, unless a
// neighbour needs more points on a straight edge.
std::shared_ptr<const Face::Mesh> meshOf(const Face& face, const Fineness& fineness);

}  // namespace host
