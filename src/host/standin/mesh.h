// Triangles of faces, as fine as they are wanted. Neighbours have the same points on their edge.
#pragma once

#include "host/standin/fineness.h"

namespace host {

// Triangles that the model's file gives stay as they are.
std::shared_ptr<const Face::Mesh> meshOf(const Face& face, const Fineness& fineness);

}  // namespace host
